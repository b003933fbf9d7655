#include "worldrender/particles/draw/passes.h"
#include "game/game.h"
#include "gfx/ghw/device/device.h"
#include "gfx/ghw/frame/renderstate.h"
#include "gfx/system/gsys.h"
#include "worldrender/effects/stages.h"
#include "worldrender/particles/draw/order.h"
#include "worldrender/particles/draw/pages.h"
#include "worldrender/particles/draw/quads.h"
#include "worldrender/particles/draw/shaders.h"
#include "worldrender/particles/manager.h"
#include <utility>

static struct {
    bool visible = true;
    ParticleOrder order;   // these two are kept for their memory
    QuadPass quads;
    ParticleDrawCounts drawn;
} drawing;

// --- With the device

void ptl_PrepareMission() {
    if (_ParticleManager* manager = ptl_GetManager()) ptl_BuildPages(&manager->library);
}

void _ParticleManager::InitGfx() {
    if (!ptl_InitQuadBuffers()) return;
    for (const ParticleEffect* effect : live_)
        for (const auto& system : effect->systems) system->RestoreGfx();
}

void _ParticleManager::ReleaseGfx() {
    ptl_ReleaseQuadBuffers();
    for (const ParticleEffect* effect : live_)
        for (const auto& system : effect->systems) system->InvalidateGfx();
}

void ptl_RestoreGfx() {
    if (_ParticleManager* manager = ptl_GetManager()) manager->InitGfx();
}

void ptl_LoadGfx() {
    _ParticleManager* manager = ptl_GetManager();
    if (!manager) return;
    manager->library.ResolveAll();
    ptl_BuildPages(&manager->library);
}

void ptl_UnloadGfx() {
    if (ptl_Manager) ptl_FreePages(&ptl_Manager->library);
}

void ptl_InvalidateGfx() {
    if (ptl_Manager) ptl_Manager->ReleaseGfx();
}

// --- Settings

bool ptl_ToggleVisible() {
    drawing.visible = !drawing.visible;
    return drawing.visible;
}

void ptl_SetDetailScale(float scale) {
    if (ptl_Manager) ptl_Manager->detail_scale = scale;
}

float ptl_GetDensityScale() {
    static constexpr float SCALES[] = {0.25f, 0.5f, 1};
    return SCALES[std::clamp(game_Video.particle_density, 0, 2)];
}

// --- Passes

static bool IsInPass(const _ParticleSystem& system, uint32_t mask) {
    if (system.Distorts()) return mask & PTL_PASS_DISTORT;
    if (mask & PTL_PASS_BELOW_WATER) return system.IsUnderWater();
    if (mask & PTL_PASS_ABOVE_WATER) return !system.IsUnderWater();
    return mask == PTL_PASS_ALL;
}

static void Draw(uint32_t mask, bool thermal) {
    _ParticleManager* manager = ptl_GetManager();
    GpuDevice* gpu = Ghw::GetDevice();
    if (!manager || !gpu || !drawing.visible) return;
    for (const ParticleEffect* effect : manager->LiveEffects())
        for (const auto& system : effect->systems)
            if (effect->visible && IsInPass(*system, mask)) system->CullAndQueue(&drawing.order);
    if (drawing.order.IsEmpty()) return;

    Ghw::SetFogMode(FOG_TO_SCENE);
    gsys_SetWorldMatrix(math_FloatIdentity());
    ptl_SetViewConstants();
    drawing.quads.Begin(gpu->GetTransform(TS_VIEW), manager->detail_scale, thermal);
    drawing.order.Draw(drawing.quads, gpu->GetTransform(TS_PROJECTION));
    drawing.quads.Flush();
    drawing.drawn.calls += drawing.quads.draw_calls;
    drawing.drawn.quads += drawing.quads.quads_drawn;
    gpu->SetVertexShader(nullptr);
    Ghw::SetFogMode(FOG_TO_SCENE);
}

void ptl_DrawPass(uint32_t mask) { Draw(mask, /*thermal=*/false); }

void ptl_RenderPass(bool cameraBelow, WorldHalf half, bool thermal) {
    if (!Ghw::GetDevice() || ptl_CountEffects() == 0) return;
    Ghw::ResetStateCache();
    Draw(render_IsHalfUnderWater(cameraBelow, half) ? PTL_PASS_BELOW_WATER : PTL_PASS_ABOVE_WATER, thermal);
}

ParticleDrawCounts ptl_TakeDrawCounts() { return std::exchange(drawing.drawn, {}); }

// Each frame with one costs two copies of the picture, so only those in view count.
bool ptl_HasDistortEffects() {
    _ParticleManager* manager = ptl_GetManager();
    if (!manager || !drawing.visible) return false;
    for (const ParticleEffect* effect : manager->LiveEffects())
        for (const auto& system : effect->systems)
            if (effect->visible && system->Distorts() && system->HasParticlesInView()) return true;
    return false;
}

void ptl_DrawDistortPass(const Mat4& matrix) {
    if (!Ghw::GetDevice()) return;
    ptl_SetDistortionConstants(matrix);
    ptl_DrawPass(PTL_PASS_DISTORT);
}
