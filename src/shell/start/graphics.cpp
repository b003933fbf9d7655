#include "shell/start/graphics.h"
#include "core/log/log.h"
#include "core/system/system.h"
#include "gfx/ghw/device/device.h"
#include "gfx/ghw/frame/renderstate.h"
#include "gfx/system/camera.h"
#include "gfx/system/gsys.h"
#include "gfx/text/gamefonts.h"
#include "platform/gpu/gpu.h"
#include "render/screen/screen.h"
#include "render/screen/tints.h"
#include "shell/game/game.h"
#include "worldrender/effects/shadows/shadows.h"
#include "worldrender/env/sky.h"
#include "worldrender/env/water.h"
#include "worldrender/terrain/draw/detailcache.h"
#include "worldrender/terrain/draw/textures.h"
#include "worldrender/terrain/frame.h"

bool main_OpenGraphics() {
    int width = cfg_Settings.video_width, height = cfg_Settings.video_height;
    if (Ghw::Startup() != 0 || Ghw::Init(gpu_Window(), 0, width, height, 32, true, CLASS_C32_D32, 0, cfg_Settings.force_vsync != 0) != 0) {
        log_Problem("There is no usable graphics device");
        return false;
    }
    scr_Main.width = width;
    scr_Main.height = height;
    scr_ResetClip(&scr_Main);
    Ghw::SetFilterQuality(2);
    return true;
}

void main_LoadMissionGraphics() {
    if (!Ghw::GetDevice()) return;
    text_LoadFonts(scr_Main.width);
    gsys_Init(1024);
    gsys_SetAspectType(-1);
    gsys_CreateLookupTextures();
    render_LoadVignette();
    TerrainOptions options;
    options.textures = game_Video.terrain_texdetail;
    polytrn_SetOptions(options);
    polytrn_LoadTextures();
    polytrn_CreateDetailTargets();
    polytrn_RestoreDeviceObjects();
    sky_Load();
    sky_CreateBuffers();
    water_Load();
    water_CreateTarget();
    shadow_CreateTargets();
    shadow_CreateBuffers();
    shadow_LoadTextures();
}

void main_FreeMissionGraphics() {
    if (!Ghw::GetDevice()) return;
    shadow_FreeTextures();
    shadow_ReleaseBuffers();
    shadow_DestroyTargets();
    water_FreeTarget();
    water_Free();
    sky_ReleaseBuffers();
    sky_Free();
    polytrn_ReleaseDeviceObjects();
    polytrn_ReleaseDetailTargets();
    polytrn_FreeTextures();
    render_FreeVignette();
    gsys_Shutdown();
    text_FreeFonts();
}

void main_CloseGraphics() {
    Ghw::Shutdown();
    Ghw::Close();
}
