#include "shell/start/graphics.h"
#include "game/game.h"
#include "game/settings/switches.h"
#include "gfx/effects/effects.h"
#include "gfx/framedbox.h"
#include "gfx/ghw/device/device.h"
#include "gfx/ghw/machine/speed.h"
#include "gfx/system/gsys.h"
#include "gfx/text/gamefonts.h"
#include "hud/toolkit/textures.h"
#include "menu/cache/caches.h"
#include "render/manager/manager.h"
#include "render/manager/modules.h"
#include "render/manager/presets.h"
#include "render/models/graphics.h"
#include "render/models/materials.h"
#include "render/screen/screen.h"
#include "worldrender/terrain/draw/pictures/textures.h"
#include <cmath>
#include <cstdio>

void main_ApplyVideoOptions() {
    gsys_SetShaderOverrides(0);
    gsys_SetCubeMapSize(game_Video.object_texdetail);
    gsys_Init(1024);
    gfx_Manager.UpdateAspect();
    modelgpm_SetTextureQuality(game_Video.object_texdetail, game_Video.texcompression_level);
    TerrainOptions options;
    options.detail = static_cast<float>(game_Video.terrain_polydetail + 1) * 0.25f;
    options.shadows = game_Video.shadow_quality;
    options.textures = game_Video.terrain_texdetail;
    polytrn_SetOptions(options);
}

void main_LoadMissionGraphics() {
    if (!Ghw::GetDevice()) return;
    Ghw::SetResetCallbacks(gfxmgr_PreResetGame, gfxmgr_PostResetGame);
    hud_LoadFonts(scr_Main.width, scr_Main.height);
    box_BuildTextures(box_Create("stdbox"), "border.tga", "boxtile.tga", "monogram.tga", /*stretchCentre=*/false);

    gfx_Manager.CreateModules(52);
    gfx_Manager.RestoreModules(62);
    gfx_Manager.LoadModules(72, /*reloadOnly=*/false);
}

void main_FreeMissionGraphics() {
    mnu_FlushCaches();
    if (!Ghw::GetDevice()) return;
    box_FreeAll();
    text_FreeFonts();
    fx_UnbindTextures();
    Ghw::DestroyAllObjects();
    Ghw::SetResetCallbacks(gfxmgr_PreResetMenu, gfxmgr_PostResetMenu);
}

// ---- Start-up ----

// The first start asks a device what this machine can do.
static void TestVideo() {
    if (Ghw::Init(gpu_Window(), cfg_Settings.hw3d_deviceno, 640, 480, 1, /*windowed=*/true, CLASS_C32_D32, 0,
                  /*vsync=*/false) != 0)
        return;
    HardwareClass machine = gfxmgr_ClassifyHardware();
    double speed = machine.software ? 0 : Ghw::MeasureSpeed();
    DisplayMode desktop = win_DesktopMode();
    double window = 1280 * 720 * win_PixelsPerPoint() * win_PixelsPerPoint();
    FirstChoice first = gfxmgr_ChooseFirst(machine, speed, desktop, gfx_Manager.windowed ? window : HUGE_VAL);
    gfx_Manager.GetPresetOptions(&cfg_Settings, first.preset);
    gfx_Manager.GetRecommendedOptions(&cfg_RecommendedVideo);
    if (desktop.height > 0) {
        cfg_Settings.video_width = first.mode.width;
        cfg_Settings.video_height = first.mode.height;
    }
}

// Which of the common modes the menu offers; the screen may be another one than last time.
static void TestModes() {
    cfg_Settings.hw3d_modes = 0;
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
    // The settings may have come from a machine with more cards.
    if (cfg_Settings.hw3d_deviceno >= Ghw::GetAdapterCount()) cfg_Settings.hw3d_deviceno = 0;
    Ghw::device.presentMode = main_Switches.force30 ? 2 : 0;   // every second vertical blank, or as "force_vsync" says
    if (firstStart) TestVideo();
    gfx_Manager.requestedAaMode = cfg_Settings.antialias_mode;
    if (!gfx_Manager.SetDisplayMode(cfg_Settings.video_width, cfg_Settings.video_height)) return false;
    TestModes();
    gfx_Manager.SizeBufferPools();
    gfx_Manager.CreateDeviceObjects();
    return true;
}

void main_CloseGraphics() {
    gfx_Manager.ReleaseDeviceObjects();
    gfx_Manager.ShutdownHardware();
}
