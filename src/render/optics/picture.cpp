// The pictures of night vision, made before the frame.
#include "combat/player/hands/view.h"
#include "combat/player/player.h"
#include "gfx/ghw/device/device.h"
#include "gfx/ghw/frame/renderstate.h"
#include "gfx/ghw/frame/scene.h"
#include "gfx/system/camera.h"
#include "gfx/system/gsys.h"
#include "render/frame/frame.h"
#include "render/frame/world.h"
#include "render/optics/optics.h"
#include "render/optics/record.h"
#include "render/screen/screen.h"
#include "render/weapon/weaponview.h"
#include "world/env/daytime.h"
#include "world/env/environment.h"
#include "world/sim/view/frustum.h"
#include "worldrender/env/fog.h"
#include "worldrender/env/sky/sky.h"
#include "worldrender/particles/draw/passes.h"
#include "worldrender/terrain/draw/frame.h"
#include <algorithm>
#include <utility>

namespace {

constexpr Fixed WIDE = 80 << 16, BINOCULARS = 20 << 16;   // degrees

struct NightPicture {
    Fixed fov;
    float scaleY;   // the target has another shape than what it shows
    bool zoomed = false, weapon = false, sight = false;
};

// Overwrites the shared render_Camera, which the terrain's preparation and DrawWorld read
// afterwards. The right and bottom edges are inclusive: a width of 512 gives 511.
void BuildCamera(const FixedPose& view, Fixed fov) {
    ViewRecord record;
    record.pose = view;
    record.width = optics.width, record.height = optics.height;
    record.right = optics.width - 1, record.bottom = optics.height - 1;
    record.fov = fov;
    geo_BuildFrustum(&render_Camera, record);
}

// Needs the camera built, the target selected and a scene begun. The sky comes first and without a
// depth test, so everything after it may cover it.
void DrawWorld(const NightPicture& p, bool below) {
    bool terrain = !(render_Flags & RENDER_NO_TERRAIN);
    render_SendCamera(p.scaleY);
    gsys_ResetRenderState();
    Ghw::SetFogMode(0);
    gsys_SetFog(0.5f, math_ToFloat(env_GetFogDistance(below)), envState.fogType, 0);
    sky_Draw(/*grey=*/false, /*depthTest=*/false);
    if (p.weapon) player_DrawWeaponModel(p.scaleY);
    Ghw::SetFogMode(0);
    env_ApplyFog(below, /*grey=*/false);
    Ghw::SelectMaterial(Ghw::GetDefaultMaterial(MATERIAL_OPAQUE), 0);
    if (terrain) polytrn_RenderSnapshotPass(render_Camera, 1, p.scaleY);
    // Sent again after the weapon and the terrain, so that the world does not depend on the camera
    // state they leave.
    render_SendCamera(p.scaleY);
    ptl_SetDetailScale(ptl_GetDensityScale() / 2);
    render_DrawWorld(&render_Camera, /*mainView=*/true, /*thermal=*/false);
}

// Makes scr_Main as large as the target for the duration of the call, because the sight is laid
// out by it. The clip must be reset to the new size, and the old screen put back before anything
// else is drawn.
void DrawSight() {
    RenderScreen screen = std::exchange(scr_Main, {optics.width, optics.height});
    scr_ResetClip(&scr_Main);
    player_DrawAmmoHud();
    scr_Main = screen;
}

// Brightens the simple form's picture, which would come out too dark.
void DrawTint() {
    // Comes after the sight and in the same scene, so the sight is brightened along with the
    // world.
    if (optics.shaders || optics.noDot3) return;
    Ghw::SelectMaterial(Ghw::GetDefaultMaterial(MATERIAL_BLENDED), MODE_OVER_ALL);
    Ghw::SetColor(0x80FFFFFF);
    Ghw::SetDrawDepth(0.5f);
    Ghw::DrawQuad({0, 0, 1, 1}, {0, 0, static_cast<float>(optics.width - 1), static_cast<float>(optics.height - 1)});
}

// What lies round the edge of the picture's circle, unrolled into a strip: the inside of a scope's tube mirrors it.
void DrawRim() {
    // Reads the picture as a texture, so the picture must be finished and deselected as a target
    // first.
    Ghw::SelectTarget(optics.rim, 0xFFFF0000, FAR_DEPTH);
    Ghw::BeginScene();
    optics_Select(optics.rimStrip, optics.picture, MODE_OVER_ALL | MODE_NO_CULL);
    for (int layer = 0; layer < 8; ++layer) {
        // The alphas are 255, 127, 85 and so on down to 31. Under alpha blending, a layer of
        // weight 1/n over n - 1 earlier ones leaves a plain average, here an eighth for each.
        uint32_t color = static_cast<uint32_t>(255 / (layer + 1)) << 24 | 0x3F3F3F;
        auto u = static_cast<float>(layer);
        optics_DrawRing([&](Angle, int part, int outer) {
            // Half a part forward and a whole part back, then an eighth of a part more per layer:
            // the layers spread from -1/2 to +3/8 of a part, which blurs the strip along its
            // length.
            Angle a = static_cast<Angle>(0x2000000u + static_cast<uint32_t>(layer) * 0x800000u) +
                      optics_RingAngle(part) - optics_RingAngle(1);
            // Layer 0 reads from 0.48, where the last ring of LENS stops, out to 0.5. Layer 7
            // reads from 0.41 to 0.465, so the blur also runs inwards.
            float radius = outer ? 0.5f - 0.005f * u : 0.48f - 0.01f * u;
            float s = 0.5f + radius * optics_Cos(a), t = 0.5f - radius * optics_Sin(a);
            return GhwVertex2D{static_cast<float>(part), outer ? 16.0f : 0.0f, 0.5f, 1, color, 0, s, t, s, t};
        });
    }
    Ghw::EndScene();
    Ghw::DeselectTarget(optics.rim);
}

// The fields must follow the order of GLOW_FORMAT: position with rhw, colour, then four pairs of
// texture coordinates, 52 bytes in all.
struct GlowVertex {
    float x, y, z, rhw;
    uint32_t color;
    float tap[4][2];
};
constexpr uint32_t GLOW_FORMAT = FVF_XYZRHW | FVF_DIFFUSE | FVF_TEX4;

// Bright things leave trails: the afterglow fades a little in each frame, and what is bright now is added to it.
void DrawAfterglow(bool changed) {
    if (!optics.shaders || Ghw::BeginScene() != 0) return;
    // The target carries the trails from one frame to the next, hence KEEP_COLOR unless the view
    // has just been switched.
    Ghw::SelectTarget(optics.afterglow, changed ? 0x0000FF00 : KEEP_COLOR, FAR_DEPTH);
    optics_Select(optics.glow, optics.picture, MODE_NO_CULL);
    GpuDevice& gpu = *Ghw::GetDevice();
    // After the material has been selected, the vertex shader is taken out again: these vertices
    // are already in screen coordinates.
    gpu.SetVertexShader(nullptr);
    gpu.SetFVF(GLOW_FORMAT);
    static constexpr float DIAGONAL[4][2] = {{-1, -1}, {1, -1}, {-1, 1}, {1, 1}},
                           STRAIGHT[4][2] = {{-1, 0}, {1, 0}, {0, -1}, {0, 1}};
    for (int pass = 0; pass < 2; ++pass) {
        // The first pass reads at 1.5 / 512, or 0.75 texels, along the diagonals; the second at
        // 1.5 texels along the axes. Together they read eight points round each texel.
        float step = 1.5f * static_cast<float>(pass + 1) / (2 * GLOW_WIDTH);
        GlowVertex v[4];
        for (int i = 0; i < 4; ++i) {
            auto s = static_cast<float>(i & 1), t = static_cast<float>(i >> 1);
            v[i] = {s * static_cast<float>(GLOW_WIDTH),
                    t * static_cast<float>(optics.GlowHeight()),
                    0.5f,
                    0.5f,
                    0xFFFFFFFF,
                    {}};
            for (int tap = 0; tap < 4; ++tap) {
                const float* offset = pass ? STRAIGHT[tap] : DIAGONAL[tap];
                v[i].tap[tap][0] = s + step * offset[0], v[i].tap[tap][1] = t + step * offset[1];
            }
        }
        gpu.DrawPrimitiveUP(PT_TRIANGLESTRIP, 2, v, sizeof v[0]);
    }
    Ghw::DeselectTarget(optics.afterglow);
    Ghw::EndScene();
}

// Makes the picture and then what is derived from it. If the target is missing or cannot be
// selected, it returns before anything is drawn, and rim and afterglow keep their last content.
void Prepare(const FixedPose& view, bool changed, const NightPicture& p) {
    if (!optics.picture || !optics.picture->texture) return;
    BuildCamera(view, p.fov);
    Fixed height = view.position.z;
    // A water level of 0 counts as no water.
    bool below = envState.waterLevel && height < envState.waterLevel;
    if (!(render_Flags & RENDER_NO_TERRAIN)) polytrn_PrepareNightView(render_Camera, p.zoomed);
    // The target is cleared to the colour of the fog or the water, so that what the world leaves
    // uncovered matches the distance.
    uint32_t background = below ? envState.waterColour : envState.Fog.current;
    Ghw::SetClearColor(background);
    Ghw::SetClearDepth(FAR_DEPTH);
    if (Ghw::SelectTarget(optics.picture, background, FAR_DEPTH) != 0) return;
    Ghw::BeginScene();
    DrawWorld(p, below);
    if (p.sight) DrawSight();
    DrawTint();
    Ghw::EndScene();
    Ghw::DeselectTarget(optics.picture);
    // Both read the picture, so they follow its deselection.
    DrawRim();
    DrawAfterglow(changed);
}

}   // namespace

void optics_PrepareNight(const FixedPose& view, bool changed, bool weapon) {
    Prepare(view, changed,
            {.fov = player_State.binoculars ? BINOCULARS : WIDE,
             .scaleY = gsys_GetAspect() * optics.Aspect(),
             .weapon = weapon});
}

void optics_PrepareScopeNight(const FixedPose& view, bool changed) {
    // A magnification below 1 counts as 1, which also prevents a division by zero.
    float part = 1 / static_cast<float>(std::max(player_GetScopeMag(), 1));
    // 10485760 is 160 degrees in 16.16 form. With an aspect of 0.75 and a magnification of 4 this
    // gives 0.75 * 160 / 4 / 2 = 15 degrees.
    auto fov = static_cast<Fixed>(gsys_GetAspect() * 10485760.0f * part * 0.5f);
    Prepare(view, changed, {.fov = fov, .scaleY = optics.Aspect(), .zoomed = true});
}

// Narrows the view as render_IsViewingThroughOptics does: 5242880 is 80 degrees, so a
// magnification of 4 gives 20. The sight itself is drawn into the picture and turns green with it.
void optics_PrepareSightNight(const FixedPose& view, bool changed) {
    float part = 1 / static_cast<float>(std::max(player_GetScopeMag(), 1));
    Prepare(
        view, changed,
        {.fov = static_cast<Fixed>(part * 5242880.0f), .scaleY = gsys_GetAspect() * optics.Aspect(), .sight = true});
}
