#include "shell/start/graphics.h"
#include "core/math/floatmath.h"
#include "game/game.h"
#include "game/settings/switches.h"
#include "gfx/boxes/framedbox.h"
#include "gfx/effects/effects.h"
#include "gfx/ghw/device/device.h"
#include "gfx/ghw/frame/renderstate.h"
#include "gfx/pools/pools.h"
#include "gfx/system/c4fx.h"
#include "gfx/system/camera.h"
#include "gfx/system/cubes.h"
#include "gfx/system/gsys.h"
#include "gfx/text/gamefonts.h"
#include "render/faces/faces.h"
#include "render/lights/lights.h"
#include "render/manager/manager.h"
#include "render/models/graphics.h"
#include "render/models/materials.h"
#include "render/optics/optics.h"
#include "render/post/framefx.h"
#include "render/queue/queue.h"
#include "render/screen/screen.h"
#include "render/screen/tints.h"
#include "render/weapon/weaponview.h"
#include "world/env/environment.h"
#include "world/models/models.h"
#include "worldrender/effects/marks/marks.h"
#include "worldrender/effects/shadows/shadows.h"
#include "worldrender/env/sky/sky.h"
#include "worldrender/env/water/water.h"
#include "worldrender/terrain/draw/frame.h"
#include "worldrender/terrain/draw/pictures/detailcache.h"
#include "worldrender/terrain/draw/pictures/textures.h"
#include <cstdio>

// ---- From start-up to the end ----

static void CreateDeviceObjects() {
    RenderQueue::ReserveLists();
    pool_CreateBuffers();
    modelgpm_CreateDeviceObjects();
    gfx_Manager.ReloadEffects();
    framefx_Init();
}

static void ReleaseDeviceObjects() {
    fx_ReleaseAll();
    modelgpm_ReleaseDeviceObjects();
    pool_ReleaseBuffers();
    RenderQueue::FreeLists();
}

// ---- For a mission ----

static void Create(LoadProgress progress) {
    framefx_CreateTargets();
    progress(0);
    gsys_CreateCubeMaps();
    polytrn_CreateDetailTargets();
    progress(1);
    shadow_CreateTargets();
    progress(2);
    water_CreateTarget();
    progress(5);
    optics_CreateTargets();   // PENDING: cine_CreatePipTarget, 7, before this
    progress(8);
    face_CreateTargets();
    progress(9);
}

static void Restore(LoadProgress progress) {
    polytrn_RestoreDeviceObjects();
    progress(0);
    shadow_CreateBuffers();
    progress(1);
    sky_CreateBuffers();
    progress(2);
    sky_SetHeight(math_ToFloat(envState.SkyHeight.current));
    progress(3);
    c4fx_CreateBuffers();   // PENDING: ptl_RestoreGfx, 6, before this
    progress(8);
    // PENDING: wake_RestoreGfx without a number
    framefx_RestoreVertexBuffer();
}

static void Load(LoadProgress progress, bool reloadOnly) {
    progress(0);   // PENDING: net_LoadNetIcons, before this
    if (reloadOnly) {
        polytrn_LoadTextures();
        progress(5);
        modelgpm_ReloadAllMaterials([] { gfx_Manager.RedrawLoadingProgress(); });
        progress(10);
        return;
    }
    gsys_CreateLookupTextures();   // PENDING: wake_LoadGfx, before this
    progress(1);
    polytrn_LoadTextures();
    progress(2);
    shadow_LoadTextures();
    progress(3);
    sky_Load();
    progress(5);
    water_Load();
    progress(7);
    modelgpm_ReloadAllMaterials([] { gfx_Manager.RedrawLoadingProgress(); });
    progress(8);
    scar_CreateTextures();   // PENDING: ptl_LoadGfx, 9, before this
    progress(10);
    optics_LoadMedia();   // PENDING: hud_LoadTextures, 11, before this
    progress(12);
    face_LoadMedia();
    progress(13);
    // PENDING: trail_LoadGfx, 15; weather_LoadGfx without a number
    render_LoadVignette();
    framefx_LoadShaders();
    // PENDING: mrclippy_LoadGraphics
}

static void Unload(bool keep) {
    if (!keep) {
        framefx_UnloadShaders();
        render_FreeVignette();
        face_FreeMedia();
        optics_FreeMedia();
        player_FreeAmmoHud();
        scar_FreeTextures();
        modelgpm_FreeChecksumList();
        water_Free();
        light_Release();
        sky_Free();
        shadow_FreeTextures();
        polytrn_FreeTextures();
        gsys_FreeLookupTextures();
    }
    // PENDING: net_FreeNetIcons
}

static void Invalidate() {
    framefx_ReleaseVertexBuffer();
    c4fx_ReleaseBuffers();
    sky_ReleaseBuffers();
    shadow_ReleaseBuffers();
    polytrn_ReleaseDeviceObjects();
}

static void Destroy() {
    face_ReleaseTargets();
    optics_DestroyTargets();
    water_FreeTarget();
    shadow_DestroyTargets();
    polytrn_ReleaseDetailTargets();
    gsys_FreeCubeMaps();
    framefx_DestroyTargets();
}

void main_ApplyVideoOptions() {
    gsys_SetShaderOverrides(0);
    gsys_SetCubeMapSize(game_Video.object_texdetail);
    gsys_Init(1024);
    gsys_SetViewport(0, 0, scr_Main.width, scr_Main.height);   // whatever was drawn last: the aspect is taken from it
    // For screens whose pixels are not square. 0, the start's, leaves the picture as it is, however wide the window.
    gsys_SetAspectType(game_Video.display_16x9 > 0 ? game_Video.display_16x9 : -1);
    modelgpm_SetTextureQuality(game_Video.object_texdetail);
    TerrainOptions options;
    options.detail = static_cast<float>(game_Video.terrain_polydetail + 1) * 0.25f;
    options.shadows = game_Video.shadow_quality;
    options.textures = game_Video.terrain_texdetail;
    polytrn_SetOptions(options);
}

void main_LoadMissionGraphics() {
    if (!Ghw::GetDevice()) return;
    Ghw::SetResetCallbacks(gfxmgr_PreResetGame, gfxmgr_PostResetGame);
    text_LoadFonts(scr_Main.width);
    box_BuildTextures(box_Create("stdbox"), "border.tga", "boxtile.tga", "monogram.tga", false);

    gfx_Manager.CreateModules(52);
    gfx_Manager.RestoreModules(62);
    gfx_Manager.LoadModules(72, false);
}

void main_FreeMissionGraphics() {
    if (!Ghw::GetDevice()) return;
    box_FreeAll();
    text_FreeFonts();
    fx_UnbindTextures();
    Ghw::DestroyAllObjects();
    Ghw::SetResetCallbacks(gfxmgr_PreResetMenu, gfxmgr_PostResetMenu);
}

// ---- Around a device reset ----

void gfxmgr_PreResetMenu() {
    fx_UnbindTextures();
    modelgpm_OnDeviceLost();
}

void gfxmgr_PostResetMenu() {
    modelgpm_OnDeviceReset();
    gsys_RefillCubeMaps();
    pool_DropAllBlocks();
}

void gfxmgr_PreResetGame() {
    fx_UnbindTextures();
    fx_OnLostDevice();
    framefx_ReleaseAltBuffer();
    modelgpm_OnDeviceLost();
}

void gfxmgr_PostResetGame() {
    gfxmgr_PostResetMenu();
    framefx_RestoreAltBuffer();
    fx_OnResetDevice();
    polytrn_OnDeviceReset();
    sky_SetHeight(math_ToFloat(envState.SkyHeight.current));   // which builds its mesh
    face_OnDeviceReset();
    shadow_RefillIndices();
    // PENDING: the meshes of wakes
    gsys_ResetRenderState();
}

// ---- The loading bar ----

static void DrawLoadingBar(int shown, int asked) {
    ScreenRect bar{368, 732, 368 + 286, 732 + 15};
    scr_VirtualRectToScreen(scr_Main, &bar);
    int width = bar.right - bar.left, height = bar.bottom - bar.top;
    scr_DrawProgressBar(bar.left, bar.top, width, height, 0, shown, 0xFFEB0000);
    if (!main_Switches.loadBarDigits) return;
    int digitWidth = 6, digitHeight = 12;
    scr_VirtualToScreen(scr_Main, &digitWidth, &digitHeight);
    scr_DrawDigits(bar.left + width / 2 - digitHeight, bar.top + height / 2 - digitWidth + 2, digitWidth, digitHeight,
                   asked);
}

void main_IntroduceGraphicsModules() {
    gfx_Modules = {.createDeviceObjects = CreateDeviceObjects,
                   .releaseDeviceObjects = ReleaseDeviceObjects,
                   .effectsReloaded = modelgpm_BindEffects,
                   .create = Create,
                   .restore = Restore,
                   .load = Load,
                   .unload = Unload,
                   .invalidate = Invalidate,
                   .destroy = Destroy,
                   .resized =
                       [](int width, int height) {
                           scr_Main.width = width;
                           scr_Main.height = height;
                           scr_ResetClip(&scr_Main);   // PENDING: the HUD's view band
                       },
                   .drawLoadingBar = DrawLoadingBar};
}

// ---- Start-up ----

// The first start asks a device what this machine can do.
static void TestVideo() {
    if (Ghw::Init(gpu_Window(), cfg_Settings.hw3d_deviceno, 640, 480, 1, true, CLASS_C32_D32, 0, false) != 0) return;
    gfx_Manager.GetPresetOptions(&cfg_Settings, PRESET_DEFAULT);
    gfx_Manager.GetRecommendedOptions(&cfg_RecommendedVideo);
    for (size_t i = 0; i < std::size(MODE_KEYS); ++i) {
        int width, height;
        bool fits = std::sscanf(MODE_KEYS[i], "hw3d_res%dx%d", &width, &height) == 2 &&
                    width <= gfx_Manager.desktopWidth && height <= gfx_Manager.desktopHeight;
        int device = cfg_Settings.hw3d_deviceno;
        if (fits && Ghw::ValidateDisplayMode(device, width, height, CLASS_C32_D32) == GHW_MODE_USABLE)
            cfg_Settings.hw3d_modes |= 1u << i;
    }
}

bool main_OpenGraphics(bool firstStart) {
    gfx_Manager.windowed = main_Switches.windowed;
    if (!gfx_Manager.InitHardware()) return false;
    if (firstStart) TestVideo();
    gfx_Manager.requestedAaMode = cfg_Settings.antialias_mode;
    if (!gfx_Manager.SetDisplayMode(cfg_Settings.video_width, cfg_Settings.video_height)) return false;
    gfx_Manager.SizeBufferPools();
    gfx_Manager.CreateDeviceObjects();
    return true;
}

void main_CloseGraphics() {
    gfx_Manager.ReleaseDeviceObjects();
    gfx_Manager.ShutdownHardware();
}
