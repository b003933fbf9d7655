#include "render/frame/frame.h"
#include "gfx/ghw/device/device.h"
#include "gfx/ghw/frame/draw2d.h"
#include "gfx/ghw/frame/renderstate.h"
#include "gfx/ghw/frame/scene.h"
#include "gfx/ghw/material/material.h"
#include "gfx/pools/pools.h"
#include "gfx/system/camera.h"
#include "gfx/system/gsys.h"
#include "render/frame/world.h"
#include "render/lights/lights.h"
#include "render/queue/queue.h"
#include "render/screen/screen.h"
#include "render/screen/tints.h"
#include "shell/game/game.h"
#include "shell/loop/gameloop.h"
#include "shell/menus/ingame.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/mission/tables.h"
#include "world/objects/rules.h"
#include "world/sim/view/camera.h"
#include "world/sim/view/frustum.h"
#include "worldrender/env/environment.h"
#include "worldrender/env/fog.h"
#include "worldrender/env/sky.h"
#include "worldrender/terrain/frame.h"

CameraFrustum render_Camera;

static constexpr uint32_t MAP_NO_TERRAIN = 0x10;
static constexpr float NEAR_PLANE = 0.2f;

struct FrameView {
    bool terrain, sky;
    bool zoomed;                   // through a scope or binoculars
    Fixed fov;
};

static bool ChooseView(FrameView* view) {
    if (mission_Header.map_flags & MAP_NO_TERRAIN) render_Flags |= RENDER_NO_TERRAIN;
    bool above = envState.waterLevel == 0 || render_Camera.view.pose.position.z > envState.waterLevel;
    view->terrain = !(render_Flags & RENDER_NO_TERRAIN);
    view->sky = !(render_Flags & RENDER_NO_SKY) && above;

    // PENDING: the third-person toggle in vehicles, spectators, the scope, the binoculars and night vision
    int mode = player_Local->flags & DCB_DEAD ? CAMERA_DEAD : CAMERA_EYES;
    if (game_Session.outsideView && mode == CAMERA_EYES) mode = CAMERA_CHASE;
    if (cam_View.target != player_Local || cam_View.mode != mode) cam_SetTarget(player_Local, mode);
    cam_UpdateView();
    view->zoomed = false;
    view->fov = envState.FOV.current;
    return true;
}

static void SetCamera(const FrameView& view) {
    ViewRecord record;
    record.pose = cam_View.pose;
    record.width = scr_Main.width;
    record.height = scr_Main.height;
    record.left = scr_Main.clipLeft;
    record.top = scr_Main.clipTop;
    record.right = scr_Main.clipRight;
    record.bottom = scr_Main.clipBottom;
    record.fov = view.fov;
    geo_ViewRange = envState.FogDist.current;
    geo_BuildFrustum(&render_Camera, record);
}

static void SendCamera() {
    const ViewRecord& v = render_Camera.view;
    gsys_SetViewport(v.left, v.top, v.right - v.left + 1, v.bottom - v.top + 1);
    gsys_SetCameraFov(render_Camera.viewMatrix, math_ToFloat(v.fov));
}

static void DrawNormalView(const FrameView& view) {
    bool below = envState.waterLevel && cam_View.pose.position.z < envState.waterLevel;
    Ghw::SetClearColor(below ? envState.waterColour : envState.Fog.current);
    Ghw::SetClearDepth(FAR_DEPTH);
    Ghw::Clear(nullptr, CLEAR_TARGET | CLEAR_ZBUFFER);
    if (view.sky) {
        gsys_ResetRenderState();
        SendCamera();
        sky_Draw(false, false);
    }
    // PENDING: player_DrawWeaponView, before the world and nearer than all of it
    env_ApplyFog(below, false);
    if (view.terrain) polytrn_RenderMainPass(render_Camera, view.zoomed);
    SendCamera();
    // PENDING: ptl_SetDetailScale
    render_DrawWorld(&render_Camera, true, false);
    // PENDING: post effects, the inset scope, the optics' overlays
    gsys_DisableLighting();
}

static void DrawTints() {
    // PENDING: the levels of flash, damage and fade come with combat
    if (game_Session.blackFrames > 0) {
        Ghw::SetClearColor(0);
        Ghw::Clear(nullptr, CLEAR_TARGET);
    }
}

// A dark line round the picture hides what the filters leave at its rim.
static void DrawBorder() {
    Ghw::SelectMaterial(Ghw::GetDefaultMaterial(1), MODE_NO_DEPTH_WRITE | MODE_NO_DEPTH_TEST);
    Ghw::SetColor(0);
    Ghw::SetDrawDepth(0.9f);
    int right = scr_Main.width - 1, bottom = scr_Main.height - 1;
    Ghw::MoveTo(0, 0);
    for (GhwPoint p : {GhwPoint{right, 0}, {right, bottom}, {0, bottom}, {0, 0}}) Ghw::LineTo(p);
}

void render_DrawFrame() {
    if (Ghw::CheckDeviceLost() != 0 || !Ghw::GetDevice() || !player_Local || game_Session.saveLoadPending) return;
    RenderQueue::Reset();
    pool_Tick();
    Ghw::ResetStateCache();
    scr_ResetClip(&scr_Main);

    FrameView view;
    ChooseView(&view);
    SetCamera(view);
    env_ApplyFog(false, false);
    gsys_SetFarPlane(static_cast<float>((geo_ViewRange >> 16) + 1));
    gsys_SetNearPlane(NEAR_PLANE);
    if (view.terrain) polytrn_FramePrepare(render_Camera);
    SetCamera(view);
    SendCamera();
    if (view.terrain) polytrn_PrepareFrameView(render_Camera, view.zoomed);

    if (Ghw::BeginScene() != 0) return;
    gsys_ResetFog();
    light_BeginFrame();
    DrawNormalView(view);
    render_DrawObjectLabels(render_Camera);
    // PENDING: hud_DrawFrame, the death menu, the map, the tips
    DrawTints();
    DrawBorder();
    gsys_EndFrameStats();
    if (mainmenu_IsInGameMenuUp()) mainmenu_DrawInGameMenu();
    Ghw::EndScene();
    main_WriteScreenshot();
    Ghw::Present();
    if (game_Session.blackFrames > 0) {
        --game_Session.blackFrames;
        state_SetSlowDraw();
    }
    light_EndFrame();
    RenderQueue::EndFrame();
}
