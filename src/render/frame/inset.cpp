#include "render/frame/inset.h"
#include "combat/player/hands/view.h"
#include "game/text/colours.h"
#include "gfx/ghw/frame/draw2d.h"
#include "gfx/ghw/frame/renderstate.h"
#include "gfx/ghw/frame/scene.h"
#include "gfx/ghw/material/material.h"
#include "gfx/system/camera.h"
#include "gfx/system/gsys.h"
#include "hud/elements/elements.h"
#include "hud/subject.h"
#include "net/client/client.h"
#include "render/frame/frame.h"
#include "render/frame/view.h"
#include "render/frame/world.h"
#include "render/lights/lights.h"
#include "render/queue/queue.h"
#include "render/screen/screen.h"
#include "world/env/environment.h"
#include "world/sim/view/camera.h"
#include "world/sim/view/frustum.h"
#include "worldrender/env/fog.h"
#include "worldrender/env/sky/sky.h"
#include "worldrender/particles/draw/passes.h"
#include "worldrender/terrain/draw/frame.h"
#include <algorithm>
#include <cmath>
#include <utility>

namespace {

constexpr float NEAR_EYE = 0.000001f, FAR_OFF = 0.999996f;
// The depth that the window leaves: behind all that is laid over the frame, before what would glow through it.
constexpr float PANE = 0.9f;
constexpr float WINDOW = 160;   // its radius on the virtual screen: it magnifies alike on every real one
constexpr uint32_t GREEN = 0xFF00FF00, RED = 0xFFFF0000;

struct InsetWindow {
    int left, top, right, bottom, x, y;   // pixels
    float radius, width, scaleX;
    InsetWindow() {
        float across = static_cast<float>(scr_Main.width) / 1024;
        radius = WINDOW * across;
        width = std::max(2 * across, 1.0f);
        scaleX = gsys_GetAspectScale();
        right = 960, top = 224;
        scr_VirtualToScreen(scr_Main, &right, &top);
        left = static_cast<int>(static_cast<float>(right) - 2 * radius * scaleX);
        bottom = static_cast<int>(static_cast<float>(top) + 2 * radius);
        x = (left + right) >> 1, y = (top + bottom) >> 1;
    }
};

void BuildCamera(const InsetWindow& w) {
    cam_UpdateView();
    ViewRecord record{cam_View.pose, scr_Main.width, scr_Main.height, w.left - 1,
                      w.top - 1,     w.right + 1,    w.bottom + 1,    0};
    view_FollowZeroing(&record.pose);
    float part = WINDOW * 0.0017578125f / static_cast<float>(std::max(player_GetScopeMag(), 1));
    record.fov = static_cast<Fixed>(part * static_cast<float>(envState.FOV.current));
    geo_BuildFrustum(&render_Camera, record);
}

// A strip round the window, from one part of its radius to another.
struct Band {
    float inner, outer;
    uint32_t innerColour, outerColour;
};
void DrawBand(const InsetWindow& w, const Band& band, float z, int material, uint32_t flags) {
    constexpr int STEPS = 64;
    GhwVertex2D v[2 * (STEPS + 1)];
    for (int i = 0; i <= STEPS; ++i) {
        float angle = 6.2831853f * static_cast<float>(i) / STEPS;
        int at = 2 * i;
        for (auto [part, color] : {std::pair{band.inner, band.innerColour}, {band.outer, band.outerColour}})
            v[at++] = {static_cast<float>(w.x) + std::cos(angle) * w.radius * part * w.scaleX,
                       static_cast<float>(w.y) + std::sin(angle) * w.radius * part,
                       z,
                       1,
                       color,
                       0,
                       0,
                       0,
                       0,
                       0};
    }
    Ghw::SelectMaterial(Ghw::GetDefaultMaterial(material), flags);
    Ghw::DrawPrimitive(PT_TRIANGLESTRIP, v, static_cast<int>(std::size(v)));
}

// Masks the view by depth: round its circle lies something very near, so that only the inside can be drawn on.
void CutCircle(const InsetWindow& w, uint32_t background) {
    Ghw::SetClearColor(background);
    Ghw::SetClearDepth(FAR_DEPTH);
    Ghw::Clear(/*rect=*/nullptr, CLEAR_ZBUFFER);
    gsys_DisableLighting();
    constexpr uint32_t WRITE_DEPTH = MODE_NO_DEPTH_TEST | MODE_NO_CULL;
    DrawBand(w, {1, 2, 0, 0}, NEAR_EYE, MATERIAL_ADDED, WRITE_DEPTH);   // black, added: only its depth counts
    background |= 0xFF000000;
    DrawBand(w, {0, 1, background, background}, FAR_OFF, MATERIAL_OPAQUE, WRITE_DEPTH);
}

// The shade that the scope's tube throws on the glass.
void DrawShade(const InsetWindow& w) {
    DrawBand(w, {0.8f, 1, 0, 0xB0000000}, 0.5f, MATERIAL_BLENDED, MODE_OVER_ALL | MODE_NO_CULL);
}

// The end of the tube, lit on its edge. It lies round the window, so the whole screen must be free to draw on.
void DrawRim(const InsetWindow& w) {
    constexpr Band BANDS[] = {{1.005f, 1.035f, 0xFF08090A, 0xFF1C1E20},
                              {1.035f, 1.05f, 0xFF46494C, 0xFF2A2C2E},
                              {1.05f, 1.09f, 0xFF1E2022, 0xFF0C0D0E},
                              {1.09f, 1.11f, 0x80000000, 0}};
    for (const Band& band : BANDS) DrawBand(w, band, 0.5f, MATERIAL_BLENDED, MODE_OVER_ALL | MODE_NO_CULL);
}

void DrawCross(const InsetWindow& w) {
    scr_DrawRing({static_cast<float>(w.x), static_cast<float>(w.y), 0.5f, w.radius, w.width, 0, GREEN, w.scaleX},
                 MODE_OVER_ALL);
    int across = (w.right - w.left + 2) >> 3, down = (w.bottom - w.top + 2) >> 3;
    uint32_t colour = client_State.hit_notice > 0 ? COLOUR_TEAM_2 : GREEN;
    for (int side : {-1, 1}) {
        scr_DrawLineAlpha(scr_Main, w.x + side * across, w.y, w.x + 2 * side * across, w.y, colour, 255);
        scr_DrawLineAlpha(scr_Main, w.x, w.y + side * down, w.x, w.y + 2 * side * down, colour, 255);
    }
    if (!hud_AimsAtFriend()) return;
    for (int dx : {-across, across})
        for (int dy : {-down, down})
            scr_DrawLineAlpha(scr_Main, w.x + dx, w.y + dy, w.x + 2 * dx, w.y + 2 * dy, RED, 255);
    scr_DrawTextPxAlpha(w.x, w.y, hud_GetPersonNameText(hud_Subject.target).c_str(), text_Fonts.plain, RED,
                        ALIGN_CENTRED);
}

}   // namespace

void render_DrawInsetScope(bool terrain, bool sky) {
    InsetWindow window;
    env_ApplyFog(/*underwater=*/false, /*grey=*/false);
    Ghw::ResetStateCache();
    BuildCamera(window);
    Ghw::EndScene();   // what the view needs is prepared between two scenes
    // Shadows, faces and the surroundings go by where the eye is, so those that the frame has made serve here too.
    if (terrain) polytrn_PrepareFrameView(render_Camera, /*zoomed=*/false);
    Ghw::BeginScene();
    gsys_ResetFog();
    scr_ResetClip(&scr_Main);
    light_DisableAllHardwareLights();
    light_SetHardwareLights();
    light_BeginFrame();

    bool below = envState.waterLevel && render_Camera.view.pose.position.z < envState.waterLevel;
    render_SendCamera();
    CutCircle(window, below ? envState.waterColour : envState.Fog.current);
    gsys_ResetRenderState();
    if (sky) sky_Draw(/*grey=*/false, /*depthTest=*/true);
    env_ApplyFog(below, /*grey=*/false);
    if (terrain) polytrn_RenderMainPass(render_Camera, /*zoomed=*/true);
    render_SendCamera();
    ptl_SetDetailScale(ptl_GetDensityScale());
    RenderQueue::SetCollectGlow(false);   // the glow is drawn with the frame's camera, and has its sources already
    render_DrawWorld(&render_Camera, /*mainView=*/false, /*thermal=*/false);
    RenderQueue::SetCollectGlow(true);
    gsys_DisableLighting();
    DrawShade(window);
    DrawCross(window);
    Ghw::SetClearDepth(PANE);
    Ghw::Clear(/*rect=*/nullptr, CLEAR_ZBUFFER);
    Ghw::SetClearDepth(FAR_DEPTH);
    gsys_SetViewport(0, 0, scr_Main.width, scr_Main.height);
    DrawRim(window);
}
