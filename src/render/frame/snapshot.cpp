#include "render/frame/snapshot.h"
#include "combat/player/hands/view.h"
#include "combat/player/player.h"
#include "core/files/files.h"
#include "core/log/log.h"
#include "gfx/ghw/device/device.h"
#include "gfx/ghw/frame/renderstate.h"
#include "gfx/ghw/frame/scene.h"
#include "gfx/ghw/resource/target.h"
#include "gfx/image/image.h"
#include "gfx/system/gsys.h"
#include "platform/files/diskfile.h"
#include "render/frame/frame.h"
#include "render/frame/world.h"
#include "render/optics/optics.h"
#include "render/queue/queue.h"
#include "render/screen/screen.h"
#include "render/weapon/weaponview.h"
#include "world/env/environment.h"
#include "world/sim/view/camera.h"
#include "world/sim/view/frustum.h"
#include "worldrender/env/sky/sky.h"
#include "worldrender/terrain/draw/frame.h"
#include <algorithm>
#include <functional>
#include <utility>

static constexpr int SIZE = 128;          // pixels, both ways ...
static constexpr float SCALE_Y = 0.75f;   // ... though it shows what a 4:3 screen does

struct SnapshotView {
    bool scope = false, sight = false, binoculars = player_State.binoculars;
};

static void BuildCamera(const SnapshotView& view) {
    ViewRecord record{cam_View.pose, SIZE, SIZE, 0, 0, SIZE - 1, SIZE - 1, envState.FOV.current};
    if (view.scope || view.sight) record.fov = (80 << 16) / std::max(player_GetScopeMag(), 1);
    if (view.binoculars) {
        record.fov = 20 << 16;
        record.pose.yaw += player_State.sway.x;
        record.pose.pitch += player_State.sway.y;
    }
    geo_BuildFrustum(&render_Camera, record);
}

static void DrawNight(const SnapshotView& view) {
    optics_DrawNightVision(true);
    if (view.binoculars)
        optics_DrawBinocularOverlay();
    else if (view.scope)
        optics_DrawScopeOverlay(true);
}

static void DrawWorld() {
    if (!(render_Flags & RENDER_NO_TERRAIN)) polytrn_RenderSnapshotPass(render_Camera, 1, SCALE_Y);
    render_SendCamera(SCALE_Y);
    render_DrawWorld(&render_Camera, /*mainView=*/true, /*thermal=*/false);
    gsys_DisableLighting();
}

static void DrawDay(const SnapshotView& view) {
    bool through = view.scope || view.sight || view.binoculars;
    sky_Draw(/*grey=*/false, /*depthTest=*/false);
    if (cam_View.target == player_Local && cam_View.mode == CAMERA_EYES && !through) {
        player_DrawWeaponModel(SCALE_Y);
        render_SendCamera(SCALE_Y);
    }
    DrawWorld();
    if (view.binoculars) return optics_DrawBinocularOverlay();
    if (!view.sight && !view.scope) return;
    bool reticle = !player_DrawAmmoHud();
    if (!view.sight) optics_DrawScopeOverlay(reticle);
}

// With the camera that has been built; `scaleY` stretches the picture.
static bool DrawInto(GTexRT* target, float scaleY, const std::function<void()>& draw) {
    Ghw::SetClearColor(envState.Fog.current);
    Ghw::SetClearDepth(FAR_DEPTH);
    if (Ghw::SelectTarget(target, envState.Fog.current, FAR_DEPTH) != 0) return false;
    Ghw::BeginScene();
    render_SendCamera(scaleY);
    gsys_ResetRenderState();
    Ghw::SetFogMode(0);
    RenderScreen screen =
        std::exchange(scr_Main, {target->width, target->height});   // what is laid over it fits the target
    scr_ResetClip(&scr_Main);
    float aspect = std::exchange(gsys_State.aspect, scaleY);
    draw();
    scr_Main = screen;
    gsys_State.aspect = aspect;
    Ghw::EndScene();
    return Ghw::DeselectTarget(target) == 0;
}

static bool Draw(GTexRT* target) {
    SnapshotView view;
    if (render_IsViewingThroughOptics()) view.scope = player_GetScopedZoom(), view.sight = player_GetSightedZoom();
    BuildCamera(view);
    if (!(render_Flags & RENDER_NO_TERRAIN)) polytrn_PrepareFrameView(render_Camera, /*zoomed=*/false);
    return DrawInto(target, SCALE_Y, [&view] { player_State.night_vision ? DrawNight(view) : DrawDay(view); });
}

void render_DrawSmallView(GTexRT* target, const FixedPose& pose, Fixed fov, float aspect) {
    int width = target->width, height = target->height;
    float scaleY = aspect * static_cast<float>(width) / static_cast<float>(height);
    geo_BuildFrustum(&render_Camera, {pose, width, height, 0, 0, width - 1, height - 1, fov});
    bool terrain = !(render_Flags & RENDER_NO_TERRAIN);
    if (terrain) polytrn_PrepareSmallView(render_Camera);
    RenderQueue::SetCollectGlow(false);
    DrawInto(target, scaleY, [=] {
        sky_Draw(/*grey=*/false, /*depthTest=*/true);
        if (terrain) polytrn_RenderCinematicPassScaled(render_Camera, 1, scaleY);
        render_SendCamera(scaleY);
        render_DrawSmallWorld(&render_Camera);
    });
    RenderQueue::SetCollectGlow(true);
}

// Viewers of old show the palette's ramp in place of colours that they lack.
static Bytes Encode(const GImageRecord& picture) {
    constexpr size_t PALETTE = 16, ENTRIES = 16;
    Bytes file = EncodePCX32(picture);
    for (size_t i = 0; i < 3 * ENTRIES; ++i) file[PALETTE + i] = static_cast<uint8_t>(15 - i / 3);
    return file;
}

void render_WriteSnapshotPCX(std::string_view fileName) {
    if (!Ghw::GetDevice() || !player_Local) return;
    std::string path = file_SetExtension(fileName, "pcx");
    GImageRecord picture;
    GTexRT* target = Ghw::CreateTarget(SIZE, SIZE);
    gsys_PushDrawStats();
    bool taken = AllocImage32(&picture, SIZE, SIZE) && Draw(target) &&
                 target->GetSnapshot(/*rect=*/nullptr, picture.pixels.get(), SIZE * SIZE, 1) == 0;
    gsys_PopDrawStats();
    Ghw::FreeTarget(target);
    if (taken && file_Replace(path, Encode(picture))) return;
    disk_Delete(path);   // rather none than that of the game saved there before
    log_Problem("%s: the picture of the saved game could not be made", path.c_str());
}
