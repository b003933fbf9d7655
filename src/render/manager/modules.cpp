#include "render/manager/modules.h"
#include "cine/views.h"
#include "gfx/effects/effects.h"
#include "gfx/pools.h"
#include "gfx/system/c4fx.h"
#include "gfx/system/cubes.h"
#include "gfx/system/gsys.h"
#include "hud/overlays/neticons.h"
#include "hud/overlays/panels/panels.h"
#include "hud/toolkit/textures.h"
#include "render/faces/faces.h"
#include "render/lights/lights.h"
#include "render/manager/manager.h"
#include "render/models/graphics.h"
#include "render/models/materials.h"
#include "render/optics/optics.h"
#include "render/post/framefx.h"
#include "render/queue/queue.h"
#include "render/screen/tints.h"
#include "render/weapon/weaponview.h"
#include "world/env/environment.h"
#include "world/models/models.h"
#include "worldrender/effects/marks/marks.h"
#include "worldrender/effects/shadows/shadows.h"
#include "worldrender/effects/trails/ribbons.h"
#include "worldrender/effects/wakes/wakes.h"
#include "worldrender/effects/weather/weather.h"
#include "worldrender/env/sky/celestial.h"
#include "worldrender/env/sky/sky.h"
#include "worldrender/env/water/water.h"
#include "worldrender/particles/draw/passes.h"
#include "worldrender/terrain/draw/frame.h"
#include "worldrender/terrain/draw/pictures/detailcache.h"
#include "worldrender/terrain/draw/pictures/textures.h"

// ---- From start-up to the end ----

void gfxmgr_CreateSharedObjects() {
    RenderQueue::ReserveLists();
    pool_CreateBuffers();
    modelgpm_CreateDeviceObjects();
    gfx_Manager.ReloadEffects();
    framefx_Init();
}

void gfxmgr_ReleaseSharedObjects() {
    fx_ReleaseAll();
    modelgpm_ReleaseDeviceObjects();
    pool_ReleaseBuffers();
    RenderQueue::FreeLists();
}

// ---- For a mission ----

static void ShowProgress(int percent) { gfx_Manager.DrawLoadingProgress(percent); }

void gfxmgr_CreateTargets(int first) {
    framefx_CreateTargets();
    ShowProgress(first);
    gsys_CreateCubeMaps();
    polytrn_CreateDetailTargets();
    ShowProgress(first + 1);
    shadow_CreateTargets();
    ShowProgress(first + 2);
    water_CreateTargets();
    ShowProgress(first + 5);
    cine_CreatePipTarget();
    ShowProgress(first + 7);
    optics_CreateTargets();
    ShowProgress(first + 8);
    face_CreateTargets();
    ShowProgress(first + 9);
}

void gfxmgr_RestoreBuffers(int first) {
    polytrn_RestoreDeviceObjects();
    ShowProgress(first);
    shadow_CreateBuffers();
    ShowProgress(first + 1);
    sky_CreateBuffers();
    ShowProgress(first + 2);
    sky_SetHeight(math_ToFloat(envState.SkyHeight.current));
    ShowProgress(first + 3);
    ptl_RestoreGfx();
    ShowProgress(first + 6);
    c4fx_CreateBuffers();
    ShowProgress(first + 8);
    wake_RestoreGfx();
    framefx_RestoreVertexBuffer();
}

void gfxmgr_LoadMedia(int first, bool reloadOnly) {
    net_LoadNetIcons();
    ShowProgress(first);
    if (reloadOnly) {
        polytrn_LoadTextures();
        ShowProgress(first + 5);
        modelgpm_ReloadAllMaterials([] { gfx_Manager.RedrawLoadingProgress(); });
        ShowProgress(first + 10);
        return;
    }
    wake_LoadGfx();
    gsys_CreateLookupTextures();
    ShowProgress(first + 1);
    polytrn_LoadTextures();
    ShowProgress(first + 2);
    shadow_LoadTextures();
    ShowProgress(first + 3);
    sky_Load();
    ShowProgress(first + 5);
    water_Load();
    ShowProgress(first + 7);
    modelgpm_ReloadAllMaterials([] { gfx_Manager.RedrawLoadingProgress(); });
    ShowProgress(first + 8);
    ptl_LoadGfx();
    ShowProgress(first + 9);
    scar_CreateTextures();
    ShowProgress(first + 10);
    hud_LoadTextures();
    ShowProgress(first + 11);
    optics_LoadMedia();
    ShowProgress(first + 12);
    face_LoadMedia();
    ShowProgress(first + 13);
    trail_LoadGfx();
    ShowProgress(first + 15);
    weather_LoadGfx();
    render_LoadVignette();
    framefx_LoadShaders();
    celestial_LoadMedia();
    mrclippy_LoadGraphics();
}

void gfxmgr_UnloadMedia(bool keep) {
    if (!keep) {
        mrclippy_FreeGraphics();
        celestial_FreeMedia();
        framefx_UnloadShaders();
        render_FreeVignette();
        weather_UnloadGfx();
        trail_UnloadGfx();
        face_FreeMedia();
        optics_FreeMedia();
        wake_UnloadGfx();
        hud_FreeImages();
        player_FreeAmmoHud();
        scar_FreeTextures();
        ptl_UnloadGfx();
        modelgpm_FreeChecksumList();
        water_Free();
        light_Release();
        sky_Free();
        shadow_UnloadTextures();
        polytrn_FreeTextures();
        gsys_FreeLookupTextures();
    }
    net_FreeNetIcons();
}

void gfxmgr_InvalidateBuffers() {
    framefx_ReleaseVertexBuffer();
    wake_InvalidateGfx();
    c4fx_ReleaseBuffers();
    ptl_InvalidateGfx();
    sky_ReleaseBuffers();
    shadow_ReleaseBuffers();
    polytrn_ReleaseDeviceObjects();
}

void gfxmgr_DestroyTargets() {
    face_ReleaseTargets();
    optics_DestroyTargets();
    cine_FreePipTarget();
    water_FreeTargets();
    shadow_DestroyTargets();
    polytrn_ReleaseDetailTargets();
    gsys_FreeCubeMaps();
    framefx_DestroyTargets();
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
    framefx_CreateTargets();   // the screen may have another size
    fx_OnResetDevice();
    polytrn_OnDeviceReset();
    sky_SetHeight(math_ToFloat(envState.SkyHeight.current));   // which builds its mesh
    face_OnDeviceReset();
    shadow_RefillIndices();
    wake_RestoreGfx();
    gsys_ResetRenderState();
}
