#include "render/frame/frame.h"
#include "audio/voices/radio.h"
#include "cine/cine.h"
#include "cine/editor/editor.h"
#include "cine/player.h"
#include "cine/views.h"
#include "combat/player/player.h"
#include "core/system.h"
#include "game/game.h"
#include "game/role.h"
#include "game/state.h"
#include "gfx/ghw/device/device.h"
#include "gfx/ghw/frame/draw2d.h"
#include "gfx/ghw/frame/renderstate.h"
#include "gfx/ghw/frame/scene.h"
#include "gfx/ghw/material/material.h"
#include "gfx/pools.h"
#include "gfx/system/camera.h"
#include "gfx/system/gsys.h"
#include "hud/elements/elements.h"
#include "hud/frame.h"
#include "hud/hud.h"
#include "hud/map/map.h"
#include "hud/overlays/neticons.h"
#include "hud/overlays/panels/panels.h"
#include "menu/ingame.h"
#include "menu/screens/screens.h"
#include "net/client/client.h"
#include "platform/system/timer.h"
#include "render/faces/faces.h"
#include "render/frame/inset.h"
#include "render/frame/screenshot.h"
#include "render/frame/view.h"
#include "render/frame/world.h"
#include "render/lights/lights.h"
#include "render/optics/optics.h"
#include "render/post/framefx.h"
#include "render/queue/queue.h"
#include "render/screen/screen.h"
#include "render/screen/tints.h"
#include "render/weapon/weaponview.h"
#include "world/env/environment.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/mission/tables.h"
#include "world/sim/view/camera.h"
#include "world/sim/view/frustum.h"
#include "worldrender/env/fog.h"
#include "worldrender/env/sky/celestial.h"
#include "worldrender/env/sky/sky.h"
#include "worldrender/particles/draw/passes.h"
#include "worldrender/terrain/draw/frame.h"
#include <algorithm>
#include <utility>

CameraFrustum render_Camera;

static constexpr float NEAR_PLANE = 0.2f;
static constexpr uint32_t LONGEST_WAIT = 500;   // milliseconds, for the graphics processor

// --- The camera

static void BuildCamera(const FrameView& view) {
    ViewRecord record{view.pose,        scr_Main.width,     scr_Main.height,     scr_Main.clipLeft,
                      scr_Main.clipTop, scr_Main.clipRight, scr_Main.clipBottom, view.fov};
    geo_BuildFrustum(&render_Camera, record);
}

static void SendViewport() {
    const ViewRecord& v = render_Camera.view;
    gsys_SetViewport(v.left, v.top, v.right - v.left + 1, v.bottom - v.top + 1);
}
void render_SendCamera() {
    SendViewport();
    gsys_SetCameraFov(render_Camera.viewMatrix, math_ToFloat(render_Camera.view.fov));
}
void render_SendCamera(float scaleY) {
    SendViewport();
    gsys_SetCamera(render_Camera.viewMatrix, math_ToFloat(render_Camera.view.fov), 1, scaleY);
}

// --- Before the scene

static void PrepareNight(const FrameView& view) {
    static bool before = false;
    bool changed = std::exchange(before, player_State.night_vision) != player_State.night_vision;
    if (!view.night) return;
    if (view.binoculars || view.spectating)
        optics_PrepareNight(view.pose, changed, /*weapon=*/false);
    else if (view.scope)
        optics_PrepareScopeNight(view.pose, changed);
    else if (view.sight)
        optics_PrepareSightNight(view.pose, changed);
    else
        optics_PrepareNight(view.pose, changed, /*weapon=*/true);
}

static void Prepare(const FrameView& view) {
    env_ApplyFog(/*underwater=*/false, view.thermal);
    geo_ViewRange = envState.FogDist.current;
    gsys_SetFarPlane(static_cast<float>((geo_ViewRange >> 16) + 1));
    gsys_SetNearPlane(NEAR_PLANE);
    if (view.cinematic) cine_DrawViews();
    BuildCamera(view);
    polytrn_FramePrepare(render_Camera);
    face_RenderAll();
    PrepareNight(view);
    BuildCamera(view);
    render_SendCamera();
    if (view.terrain) polytrn_PrepareFrameView(render_Camera, view.scope);
}

static bool BeginScene() {
    if (Ghw::BeginScene() != 0) return false;
    if (cfg_Settings.reduce_mouselag) Ghw::IssueGpuFence();
    gsys_ResetFog();
    scr_ResetClip(&scr_Main);
    light_DisableAllHardwareLights();
    light_SetHardwareLights();
    light_BeginFrame();
    return true;
}

// --- The world

static void ClearTo(uint32_t color) {
    Ghw::SetClearColor(color);
    Ghw::SetClearDepth(FAR_DEPTH);
    Ghw::Clear(/*rect=*/nullptr, CLEAR_TARGET | CLEAR_ZBUFFER);
}

static void DrawNight(const FrameView& view) {
    ClearTo(0);
    gsys_DisableLighting();
    if (view.scope && !view.binoculars) return optics_DrawScopePicture();
    optics_DrawNightVision(!view.spectating);
    if (view.binoculars && !view.spectating) optics_DrawBinocularOverlay();
}

// Filters on the finished picture: wounds or death, glow, and the looks of thermal and monitor weapons.
static void DrawEffects(const FrameView& view) {
    const PersonDcb& player = *player_Local;
    bool hurt = player_State.hurt && cam_View.mode != CAMERA_BEHIND;
    if (player.flags & DCB_DEAD) {
        int since = std::clamp(game_TickCount - player.death_tick - 30, 0, 200);
        framefx_Apply(POST_DEATH, static_cast<float>(since) / 15);
    } else if (hurt) {
        framefx_Apply(POST_DAMAGE, static_cast<float>(player_State.hurt) / 120);
    }
    if (framefx_HasAltBuffer()) framefx_Apply(POST_GLOW, 0);
    if (view.thermal) framefx_ApplyLate(POST_THERMAL, 0);
    if (view.monitor) framefx_ApplyLate(POST_MONITOR, 0);
}

static void DrawOptics(const FrameView& view) {
    if (view.spectating) return;
    if (view.binoculars) return optics_DrawBinocularOverlay();
    if (!view.sight && !view.scope) return;
    bool reticle = !player_DrawAmmoHud();   // unless the weapon's own pictures have one
    if (!view.sight) optics_DrawScopeOverlay(reticle);
}

// The sky last, only where all else has left space: every pixel counts.
static void DrawGroundAndSky(const FrameView& view) {
    if (view.terrain && view.cinematic)
        polytrn_RenderCinematicPass(render_Camera);
    else if (view.terrain)
        polytrn_RenderMainPass(render_Camera, view.scope || view.binoculars);
    if (view.sky) {
        gsys_ResetRenderState();
        render_SendCamera();
        const ViewRecord& v = render_Camera.view;
        gsys_SetViewportFar(v.left, v.top, v.right - v.left + 1, v.bottom - v.top + 1);
        sky_Draw(view.thermal, /*depthTest=*/true);
    }
    render_SendCamera();
}

static void DrawWorldOf(const FrameView& view) {
    bool below = envState.waterLevel && view.pose.position.z < envState.waterLevel;
    ClearTo(view.thermal ? 0x808080 : below ? envState.waterColour : envState.Fog.current);
    if (view.weapon) player_DrawWeaponView();
    render_SendCamera();
    ptl_SetDetailScale(ptl_GetDensityScale());
    render_DrawWorld(&render_Camera, /*mainView=*/true, view.thermal, [&] { DrawGroundAndSky(view); });
    if (!view.weapon) return;
    player_DrawWeaponFire();
    render_SendCamera();
}

static void DrawNormalView(const FrameView& view) {
    DrawWorldOf(view);
    bool deadInNetwork = game_Role.network_game && player_Local->flags & DCB_DEAD;
    if (!deadInNetwork && (player_State.hurt == 0 || cam_View.mode == CAMERA_BEHIND)) framefx_Apply(POST_HEAT, 0);
    if (view.inset && !view.binoculars) {
        render_DrawInsetScope(view.terrain, view.sky);
        BuildCamera(view);
        render_SendCamera();
    }
    gsys_DisableLighting();
    DrawEffects(view);
    DrawOptics(view);
}

// --- Over it

static void DrawHud(const FrameView& view) {
    bool dead = player_Local->flags & DCB_DEAD;
    bool comesBack = dead && (game_Role.network_game || (mission_Header.map_flags & MAP_SP_RESPAWN));
    mainmenu_OfferDeathMenu(comesBack || client_State.choosing_insertion);
    bool drives = player_Local->mount_kind == MOUNT_DRIVER || player_Local->mount_kind == MOUNT_DRIVER_ONLY;
    bool ownView = cam_View.mode == CAMERA_EYES || view.spectating;
    bool shown = ownView ? !dead && !game_Session.text_screen : cam_View.mode == CAMERA_CHASE && drives;
    bool drawn = shown && !client_State.choosing_insertion && hud_DrawFrame();
    bool covered = hud_MapCoversView() || game_Session.game_over || deathscr_CoversView();   // these draw it themselves
    if (!drawn && game_Role.network_game && !covered) hud_DrawMessageLog();                  // others go on talking
}

static void DrawMapAndTips() {
    if (game_Options.map_view && (player_Local->flags & DCB_DEAD)) {
        game_Options.map_view = 0;
        return;
    }
    if (game_Options.map_view) {
        gsys_DisableLighting();
        hud_DrawMapView();
        if (hud_MapCoversView()) {
            hud_DrawNoticesOver();
            hud_DrawTalkOver(hud_Layout.system_log);
        }
    }
    mrclippy_Draw(/*overMap=*/game_Options.map_view != 0);
}

static void DrawTints(const FrameView& view) {
    if (view.spectating) return;
    auto alpha = [](int level) { return static_cast<uint32_t>(level) << 24; };
    if (int flash = player_State.flash) render_DrawScreenTint(alpha(flash) + 0xFFFFFF, TINT_BLEND);
    if (int hurt = player_State.hurt; hurt && cam_View.mode != CAMERA_BEHIND)
        render_DrawScreenTint(alpha(std::min(hurt, 192)) + 0xFF0000, TINT_VIGNETTE);
    if (int fade = player_State.fade)
        render_DrawScreenTint(0xFFFFFFFF - static_cast<uint32_t>(fade >> 1) * 0x10100, TINT_MULTIPLY);
}

static void DrawView(const FrameView& view) {
    if (hud_MapCoversView()) {
        ClearTo(0);
        DrawHud(view);   // draws nothing, but keeps its subject and its timers going
        return;
    }
    if (view.night)
        DrawNight(view);
    else
        DrawNormalView(view);
    if (!view.spectating) render_DrawObjectLabels(render_Camera);
    celestial_ApplyFlare();   // before the HUD, which stays legible against the sun
    if (!cineed_IsOpen()) DrawHud(view);
    DrawTints(view);
}

// A dark line round the picture hides what the filters leave at its rim.
static void DrawBorder() {
    Ghw::SelectMaterial(Ghw::GetDefaultMaterial(MATERIAL_OPAQUE), MODE_OVER_ALL);
    Ghw::SetColor(0);
    Ghw::SetDrawDepth(0.9f);
    int right = scr_Main.width - 1, bottom = scr_Main.height - 1;
    Ghw::MoveTo(0, 0);
    for (GhwPoint p : {GhwPoint{right, 0}, {right, bottom}, {0, bottom}, {0, 0}}) Ghw::LineTo(p);
}

static void DrawOverAll() {
    DrawBorder();
    gsys_EndFrameStats();
    cine_DrawOverlay();
    light_EndFrame();
    overlay_DrawInfo();
    if (game_Role.network_game && mainmenu_IsInGameMenu("WEAPON")) overlay_DrawClassRoster();
    if (mainmenu_IsInGameMenuUp()) mainmenu_DrawInGameMenu();
    overlay_DrawGame();
    cineed_Draw();
    if (game_Options.hud_detail != DECLUTTER_ALL) net_DrawNetIcon(ICONS_BY_LAYOUT);
    if (game_Session.black_frames > 0) {
        Ghw::SetClearColor(0);
        Ghw::SetClearDepth(FAR_DEPTH);
        Ghw::Clear(/*rect=*/nullptr, CLEAR_TARGET);
    }
}

// --- The frame

// A cinematic takes the place of the player's view and of all that lies over it. False: there is no scene.
static bool DrawViewOrCinematic() {
    FrameView view = cine_IsPlaying() ? view_ChooseCinematic() : view_Choose();
    Prepare(view);
    if (!BeginScene()) return false;
    if (view.cinematic) {
        DrawWorldOf(view);
        gsys_DisableLighting();
        if (cine_Player.epilog == EPILOG_FAILED) DrawEffects(view), DrawTints(view);   // death goes on
    } else {
        DrawView(view);
        DrawMapAndTips();
    }
    return true;
}

// The command map covers all of it.
static bool DrawNothing() {
    if (!BeginScene()) return false;
    ClearTo(0);
    gsys_DisableLighting();
    return true;
}

// So that the device is never several frames behind the input.
static void WaitForGpu() {
    constexpr int BETWEEN_MESSAGES = 4;   // milliseconds
    uint32_t start = time_TickMs();
    while (!Ghw::WaitForGpu(BETWEEN_MESSAGES) && time_TickMs() - start <= LONGEST_WAIT) {
        sys_PumpMessages();
        if (sys_CloseAsked()) break;
    }
}

void render_DrawFrame() {
    if (Ghw::CheckDeviceLost() != 0 || !Ghw::GetDevice() || !player_Local || game_Session.save_load_pending) return;
    hud_LoadFonts(scr_Main.width, scr_Main.height);   // the display mode may have changed
    RenderQueue::Reset();
    pool_Tick();
    Ghw::ResetStateCache();
    radio_Update();   // cinematics speak over it, too

    if (!(mainmenu_IsInGameMenu("CMAP") ? DrawNothing() : DrawViewOrCinematic())) return;
    DrawOverAll();
    Ghw::EndScene();
    main_WriteScreenshot();
    Ghw::Present();
    if (cfg_Settings.reduce_mouselag) WaitForGpu();

    if (game_Session.black_frames > 0) {
        --game_Session.black_frames;
        state_SetSlowDraw();
    }
    RenderQueue::EndFrame();
}
