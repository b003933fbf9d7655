#include "render/manager/manager.h"
#include "game/game.h"
#include "game/settings/settings.h"
#include "game/text/gametext.h"
#include "gfx/effects/effects.h"
#include "gfx/ghw/device/device.h"
#include "gfx/ghw/frame/renderstate.h"
#include "gfx/ghw/frame/scene.h"
#include "gfx/pools.h"
#include "gfx/system/camera.h"
#include "gfx/system/cubes.h"
#include "gfx/system/gsys.h"
#include "menu/cache/caches.h"
#include "platform/desktop/window.h"
#include "render/manager/modules.h"
#include "render/models/materials.h"
#include "render/screen/screen.h"
#include <algorithm>

_GraphicsManagerStd gfx_Manager;

static constexpr int ALPHA_REFERENCE = 128;

// ---- Hardware ----

static void ShowFailure(const char* key) {
    win_ShowMessage(text_GetGameString("Vidtest", "INIT3DHWDEVICELIST"), text_GetGameString("Vidtest", key));
}

bool _GraphicsManagerStd::InitHardware() {
    DisplayMode desktop = win_DesktopMode();
    desktopWidth = desktop.width;
    desktopHeight = desktop.height;
    int result = Ghw::Startup();
    if (result == 0) return true;
    ShowFailure(result == GHW_WRONG_VERSION ? "GHWINIT_ERR_D3DVERSION" : "GHWINIT_ERR");
    return false;
}

int _GraphicsManagerStd::ShutdownHardware() {
    mnu_FlushCaches();
    Ghw::Shutdown();
    return Ghw::Close();
}

int _GraphicsManagerStd::ReleaseHardware() { return ShutdownHardware(); }

// ---- The display mode ----

// Both pictures of the swap chain start black.
static void ClearDisplay() {
    Ghw::SetClearColor(0);
    for (int i = 0; i < 2; ++i) {
        Ghw::Clear(/*rect=*/nullptr, CLEAR_TARGET | CLEAR_ZBUFFER);
        Ghw::Present();
    }
}

bool _GraphicsManagerStd::SetDisplayMode(int newWidth, int newHeight) {
    if (windowed && win_IsMinimised()) win_Raise();
    mnu_FlushCaches();
    Ghw::Shutdown();
    int asked = requestedAaMode ? requestedAaMode : cfg_Settings.antialias_mode;
    struct Attempt {
        int width, height, aa;
        bool sensible;
    };
    const Attempt attempts[] = {{newWidth, newHeight, asked, true},
                                {newWidth, newHeight, 0, asked != 0},
                                {1024, 768, 0, newWidth > 1024},
                                {desktopWidth, desktopHeight, 0, true}};
    auto works = [this](const Attempt& a) {
        return a.sensible && Ghw::Init(gpu_Window(), cfg_Settings.hw3d_deviceno, a.width, a.height, 1, windowed,
                                       CLASS_C32_D32, a.aa, cfg_Settings.force_vsync != 0) == 0;
    };
    const Attempt* used = std::find_if(std::begin(attempts), std::end(attempts), works);
    if (used == std::end(attempts)) {
        ShowFailure("GHWINIT_ERR");
        return false;
    }
    aaMode = used->aa;
    if (windowed) win_Centre();

    Ghw::SetClearDepth(FAR_DEPTH);
    Ghw::SetAlphaTest(ALPHA_REFERENCE);
    Ghw::SetGamma(cfg_Settings.gamma);
    PublishSize();
    ClearDisplay();
    ApplyShaderLevel();
    return true;
}

void _GraphicsManagerStd::PublishSize() {
    width = Ghw::device.presentation.width;
    height = Ghw::device.presentation.height;
    scr_Main.width = width;
    scr_Main.height = height;
    scr_ResetClip(&scr_Main);
    scr_ViewBand = {.bottom = height};
    UpdateAspect();
}

void _GraphicsManagerStd::UpdateAspect() {
    gsys_SetViewport(0, 0, scr_Main.width, scr_Main.height);   // whatever was drawn last: the aspect is taken from it
    // For screens whose pixels are not square. 0, the start's, leaves the picture as it is, however wide the window.
    gsys_SetAspectType(game_Video.display_16x9 > 0 ? game_Video.display_16x9 : -1);
}

void _GraphicsManagerStd::ApplyShaderLevel() {
    int level = cfg_Settings.shader_usage_level;
    Ghw::SetShaderLimits(0x101, level == 0 ? 0 : level == 1 ? 0x101 : 0x104);
    int textures = cfg_Settings.texture_usage_level;
    Ghw::SetTextureLimits(textures < 2 ? 2 : 0, textures > 0);
}

// ---- What everybody shares ----

void _GraphicsManagerStd::SizeBufferPools() {
    constexpr int64_t KB = 1024, MB = 1024 * KB;
    int64_t video = Ghw::device.textureMemory;
    auto share = [](int64_t total, int64_t bufferSize, int64_t most) {
        int64_t count = std::min(total / bufferSize, most);
        return PoolConfig::Share{static_cast<int>(count), static_cast<int>(total / count)};
    };
    PoolConfig config;
    config.systemVertices = {4, 2 * MB};
    config.vertices = share(std::max(video / 8, 8 * MB), 2 * MB, 8);
    config.systemIndices = {3, MB};
    config.indices = share(std::max(video / 64, 1536 * KB), 512 * KB, 4);
    pool_Configure(config);
}

void _GraphicsManagerStd::CreateDeviceObjects() {
    if (Ghw::GetDevice()) gfxmgr_CreateSharedObjects();
}

void _GraphicsManagerStd::ReleaseDeviceObjects() {
    if (Ghw::GetDevice()) gfxmgr_ReleaseSharedObjects();
}

void _GraphicsManagerStd::ReloadEffects() {
    if (!Ghw::GetDevice()) return;
    int level = std::clamp(cfg_Settings.texfilter_level, 0, 3);
    Ghw::SetFilterQuality(level + 1);
    fx_ReleaseAll();
    fx_SetFilterLevel(std::min(level, 2));
    fx_LoadAll(".", "");
    modelgpm_BindEffects();   // the records are new: materials look for theirs again
}

// ---- The modules of a mission ----

void _GraphicsManagerStd::CreateModules(int first) {
    if (Ghw::GetDevice()) gfxmgr_CreateTargets(first);
}

void _GraphicsManagerStd::RestoreModules(int first) {
    if (Ghw::GetDevice()) gfxmgr_RestoreBuffers(first);
}

void _GraphicsManagerStd::LoadModules(int first, bool reloadOnly) {
    if (Ghw::GetDevice()) gfxmgr_LoadMedia(first, reloadOnly);
}

void _GraphicsManagerStd::DestroyModules() {
    if (Ghw::GetDevice()) gfxmgr_DestroyTargets();
}

void _GraphicsManagerStd::InvalidateModules() {
    if (Ghw::GetDevice()) gfxmgr_InvalidateBuffers();
}

void _GraphicsManagerStd::UnloadModules(bool keep) {
    if (Ghw::GetDevice()) gfxmgr_UnloadMedia(keep);
}
