// Draws the wake rings: one flat disc for each, whose ripples scroll outwards under a picture that fades them out.
#include "game/ticks.h"
#include "gfx/ghw/device/device.h"
#include "gfx/ghw/material/material.h"
#include "gfx/ghw/resource/buffers.h"
#include "gfx/system/c4fx.h"
#include "gfx/system/camera.h"
#include "gfx/system/gsys.h"
#include "gfx/variants/variants.h"
#include "world/env/environment.h"
#include "worldrender/effects/stages.h"
#include "worldrender/effects/wakes/wakes.h"
#include <cmath>
#include <numbers>

static constexpr int BANDS = 8, SECTORS = 18, CIRCLE = SECTORS + 1;   // a circle's last vertex repeats its first
static constexpr int VERTICES = (BANDS + 1) * CIRCLE, TRIANGLES = 2 * BANDS * SECTORS;
static constexpr float BAND_WIDTH = 2.5f;   // metres

static struct {
    GTexture *ripples, *fade;
    GMaterial* material;
} looks;
static GStaticVB vertexBuffer;
static GStaticIB indexBuffer;

void wake_LoadGfx() {
    wake_UnloadGfx();
    if (!Ghw::GetDevice()) return;
    looks.ripples = gsys_LoadTexture("wake5.tga", /*variant=*/0, TEX_MIPPED);
    looks.fade = gsys_LoadTexture("wakegrad.tga", /*variant=*/0, TEX_CLAMP);
    if (!looks.ripples || !looks.fade) return;
    GhwStageSetup setup{2,
                        {BLEND_SRCALPHA, BLEND_INVSRCALPHA, /*on=*/1},
                        {stage_Make({TOP_MODULATE2X, TA_TEXTURE, TA_DIFFUSE}, STAGE_TEXTURED),
                         stage_Make(STAGE_KEEP, {TOP_MODULATE, TA_TEXTURE, TA_CURRENT})}};
    looks.material =
        Ghw::CreateCustomMaterial2(looks.ripples, looks.fade, &setup, MODE_FOG | MODE_NO_DEPTH_WRITE | MODE_NO_CULL);
    looks.material->SetLighting(/*on=*/1, MCS_MATERIAL, MCS_MATERIAL, MCS_MATERIAL);
}

void wake_UnloadGfx() {
    Ghw::FreeMaterial(looks.material);
    Ghw::FreeTexture(looks.ripples);
    Ghw::FreeTexture(looks.fade);
    looks = {};
}

static void FillVertices(C4fxVertex* vertex) {
    for (int circle = 0; circle <= BANDS; ++circle)
        for (int step = 0; step < CIRCLE; ++step) {
            float out = static_cast<float>(circle) / BANDS, round = static_cast<float>(step) / SECTORS;
            float radius = (static_cast<float>(circle) + 0.1f) * BAND_WIDTH,
                  angle = round * 2 * std::numbers::pi_v<float>;
            *vertex++ = {
                radius * std::sin(angle), 0, radius * std::cos(angle), 0xFF606060, 0, 4 * round, 2 * out, round, out};
        }
}

static void FillIndices(uint16_t* index) {
    for (int band = 0; band < BANDS; ++band)
        for (int sector = 0; sector < SECTORS; ++sector)
            for (int corner : {0, CIRCLE, CIRCLE + 1, 0, CIRCLE + 1, 1})
                *index++ = static_cast<uint16_t>(band * CIRCLE + sector + corner);
}

template <typename Element> static void MakeBuffer(auto& buffer, uint32_t count, void (*fill)(Element*)) {
    auto bytes = static_cast<uint32_t>(count * sizeof(Element));
    void* memory;
    if (buffer.Init(bytes, /*inSystemMemory=*/false) != 0 || buffer.Lock(0, bytes, &memory) != 0) return;
    fill(static_cast<Element*>(memory));
    buffer.Unlock();
}

void wake_RestoreGfx() {
    wake_InvalidateGfx();
    if (!Ghw::GetDevice()) return;
    MakeBuffer(indexBuffer, 3 * TRIANGLES, FillIndices);
    MakeBuffer(vertexBuffer, VERTICES, FillVertices);
}

void wake_InvalidateGfx() {
    if (vertexBuffer.created) vertexBuffer.Release();
    if (indexBuffer.created) indexBuffer.Release();
}

static Mat4 RippleScroll() {
    Mat4 scroll = math_FloatIdentity();
    scroll.m[2][0] = static_cast<float>(game_WorldTicks % 512) / 512;
    scroll.m[2][1] = static_cast<float>(game_WorldTicks % 1024) * -12 / 1024;
    return scroll;
}

// A little above the water, and more so from afar, or it would flicker into the surface.
static Mat4 PlaceOf(const WakeRing& ring) {
    Vec3 centre = math_FixedToFloatVec({ring.x, ring.y, envState.waterLevel});
    float lift = 1.0f / 32 + math_Length(centre - gsys_CameraPosition()) / 2048;
    return math_FloatTranslation(centre.x, centre.y + lift, centre.z);
}

void wake_DrawAll() {
    if (!looks.material || !vertexBuffer.buffer || !indexBuffer.buffer || !wake_Rings[0].in_use) return;
    GpuDevice& gpu = *Ghw::GetDevice();
    gpu.SetRenderState(RS_AMBIENT, 0x00FFFFFF);
    Ghw::SelectMaterial(looks.material, 0);
    Mat4 scroll = RippleScroll();
    Ghw::SetTexCoordGen(0, Ghw::COORDS_OWN_MATRIX, &scroll);
    gpu.SetVertexShader(nullptr);
    gpu.SetFVF(C4FX_FORMAT);
    gpu.SetStreamSource(vertexBuffer.buffer, 0, sizeof(C4fxVertex));
    gpu.SetIndices(indexBuffer.buffer);
    for (const WakeRing& ring : wake_Rings) {
        if (!ring.in_use) break;
        gsys_SetWorldMatrix(PlaceOf(ring));
        gpu.SetMaterial({.diffuse = {0, 0, 0, ring.alpha}, .ambient = {0.4f, 0.4f, 0.4f, 0}});
        gpu.DrawIndexedPrimitive(PT_TRIANGLELIST, 0, 0, VERTICES, 0, TRIANGLES);
    }
    gsys_SetWorldMatrix(math_FloatIdentity());
    gsys_ResetRenderState();
    gsys_DisableLighting();
}
