/*
 * Keeps gsys_State, the render state that drawing code shares, and passes parts of it on to the
 * device and to Ghw. The fog functions and gsys_CreateLookupTextures also raise dirty flags, so
 * that effects know their copies are old. The device is looked up at each call, and device work is
 * skipped when there is none. gsys_SetShaderOverrides, which gsys_Init calls, has to come before
 * gsys_ResetRenderState, as that reads the caps filled in there.
 */
#include "gfx/system/gsys.h"
#include "gfx/ghw/device/device.h"
#include "gfx/ghw/frame/draw2d.h"
#include "gfx/ghw/frame/renderstate.h"
#include "gfx/ghw/material/material.h"
#include "gfx/system/cubes.h"
#include <algorithm>
#include <cmath>

GsysState gsys_State;

void gsys_Init(int farDistance) {
    // At least 1, so that a zero or negative distance still leaves the far plane beyond the near
    // one.
    gsys_State.farPlane = static_cast<float>(std::max(farDistance, 1));
    gsys_State.nearPlane = 0.2f;
    // Hands the present mask back in: the caps are fetched anew and overrides chosen earlier stay
    // in force.
    gsys_SetShaderOverrides(gsys_State.overrideMask);
    Ghw::SetClearDepth(FAR_DEPTH);
    gsys_State.textureOverride = nullptr;
    Ghw::textureMatrices[0] = Ghw::textureMatrices[1] = math_FloatIdentity();
}

void gsys_Shutdown() {
    gsys_FreeCubeMaps();
    gsys_FreeLookupTextures();
}

void gsys_SetShaderOverrides(uint32_t mask) {
    gsys_State.overrideMask = mask;
    // The caps are fetched afresh before any are cleared, so a bit taken out of the mask gives its
    // capability back. Bit i belongs to FLAGS[i], which must therefore keep the order of
    // ShaderOverride: mask 5 clears transform and light and pixel shaders.
    Ghw::GetEffectiveCaps(&gsys_State.caps);
    static constexpr int32_t FLAGS[] = {CAPS_TRANSFORM_LIGHT, CAPS_VERTEX_SHADERS, CAPS_PIXEL_SHADERS,
                                        CAPS_PALETTE_SKINNING};
    for (int i = 0; i < 4; ++i)
        if (mask >> i & 1) gsys_State.caps.flags &= ~FLAGS[i];
}

void gsys_SetCubeMapSize(int level) { gsys_State.cubeMapSizeLevel = std::clamp(level, 0, 2); }

void gsys_ResetRenderState() {
    GpuDevice* gpu = Ghw::GetDevice();
    if (!gpu) return;
    int stages = gsys_State.caps.flags & CAPS_PIXEL_SHADERS ? 4 : 2;
    for (int i = 0; i < stages; ++i) Ghw::SetTexCoordGen(i, Ghw::COORDS_OWN, &Ghw::textureMatrices[0]);
    gpu->SetRenderState(RS_DIFFUSEMATERIALSOURCE, MCS_MATERIAL);
    gpu->SetRenderState(RS_AMBIENTMATERIALSOURCE, MCS_MATERIAL);
    gpu->SetRenderState(RS_EMISSIVEMATERIALSOURCE, MCS_MATERIAL);
    gpu->SetRenderState(RS_AMBIENT, 0x00ffffff);
    gpu->SetRenderState(RS_LIGHTING, 1);
    gpu->SetMaterial({.diffuse = {1, 1, 1, 1}});
    Ghw::SelectMaterial(Ghw::GetDefaultMaterial(MATERIAL_OPAQUE), 0);
}

void gsys_DisableLighting() {
    if (GpuDevice* gpu = Ghw::GetDevice()) gpu->SetRenderState(RS_LIGHTING, 0);
}

void gsys_DisableLights() {
    if (GpuDevice* gpu = Ghw::GetDevice())
        for (int i = 0; i < 4; ++i) gpu->LightEnable(i, /*on=*/false);
}

void gsys_SetWorldMatrix(const Mat4& world) {
    if (GpuDevice* gpu = Ghw::GetDevice()) gpu->SetTransform(TS_WORLD, world);
}

static void SetViewport(const GpuViewport& viewport) {
    // Stored before the device is looked up, so the state knows the viewport without one too.
    gsys_State.viewport = viewport;
    if (GpuDevice* gpu = Ghw::GetDevice()) gpu->SetViewport(viewport);
}
void gsys_SetViewport(int x, int y, int width, int height) { SetViewport({x, y, width, height, 0, FAR_DEPTH}); }
// Depths are squeezed into 0 to 0.1, in front of whatever the world left deeper than that.
void gsys_SetViewportNear(int x, int y, int width, int height) { SetViewport({x, y, width, height, 0, 0.1f}); }
void gsys_SetViewportFar(int x, int y, int width, int height) { SetViewport({x, y, width, height, 0.98f, FAR_DEPTH}); }

// ---- Fog and colour ----

void gsys_SetFog(float start, float end, int type, float haze) {
    // With haze 0.25 and end 1000, clear is 0.75: type 2 starts at 0.5 * 0.75 * 1000 = 375 and
    // type 3 at 187.5. Both ignore the start passed in. Haze of 1 or more puts their start at 0.
    float clear = std::clamp(1 - haze, 0.0f, 1.0f);
    if (type == FOG_TYPE_HALF) start = 0.5f * clear * end;
    if (type == FOG_TYPE_QUARTER) start = 0.25f * clear * end;
    gsys_State.fogStart = start;
    gsys_State.fogEnd = end;
    gsys_State.cameraDirty = true;   // effects get the fog with the camera
    Ghw::SetFogRange(start, end, type != FOG_TYPE_EXPONENTIAL);
    Ghw::SetFogMode(-1);
}

void gsys_ResetFog() {
    Ghw::SetFogMode(-1);
    Ghw::SetFogMode(0);
    gsys_State.globalsDirty = gsys_State.cameraDirty = true;
}

void gsys_SetColorScale(uint32_t color) {
    // The shifts 16, 8 and 0 pick red, green and blue. 0x40 gives 64 / 64 = 1, and 0xff nearly 4.
    // The fourth factor is left alone.
    for (int i = 0; i < 3; ++i) gsys_State.colorScale[i] = static_cast<float>(color >> (16 - 8 * i) & 255) / 64;
}

// ---- Lookup textures ----

void gsys_CreateLookupTextures() {
    uint32_t clip[16], gray[16];
    for (int i = 0; i < 16; ++i) {
        // Bit 1 of the index is set in columns 2 and 3 of each row of four, so the left half has
        // alpha 0 and the right half 255.
        clip[i] = (i & 2 ? 0xff000000 : 0) | 0x7f7f7f;   // a cut half way across
        gray[i] = 0xff808080;
    }
    gsys_State.clipTexture = Ghw::CreateTexture("GSysClip", clip, PIXELS_A8R8G8B8, 4, 4,
                                                TEX_TRUE_COLOR | TEX_ONE_LEVEL | TEX_POINT | TEX_CLAMP);
    gsys_State.grayTexture = Ghw::CreateTexture("GSysGray", gray, PIXELS_A8R8G8B8, 4, 4, 0);

    // Rows: the 4th, 16th and 64th power; columns: the column itself.
    std::vector<uint32_t> phong(256 * 256);
    // The colour depends on the row alone and is worked out once for each. Row 128 gives 16, 0 and
    // 0, as u is about 0.502; row 255 gives 255 in all three.
    for (uint32_t row = 0; row < 256; ++row) {
        float u = static_cast<float>(row) / 255;
        auto power = [u](float exponent) { return static_cast<uint32_t>(255 * std::pow(u, exponent)); };
        uint32_t color = power(4) << 16 | power(16) << 8 | power(64);
        for (uint32_t column = 0; column < 256; ++column) phong[row * 256 + column] = column << 24 | color;
    }
    gsys_State.phongTexture =
        Ghw::CreateTexture("gsys_phong", phong.data(), PIXELS_A8R8G8B8, 256, 256, TEX_TRUE_COLOR | TEX_CLAMP);
    gsys_State.globalsDirty = true;
}

void gsys_FreeLookupTextures() {
    for (GTexture** t : {&gsys_State.phongTexture, &gsys_State.clipTexture, &gsys_State.grayTexture}) {
        // An override that points at a texture about to be freed is dropped first, or models would
        // go on using it.
        if (gsys_State.textureOverride == *t) gsys_State.textureOverride = nullptr;
        Ghw::FreeTexture(*t);
        *t = nullptr;
    }
}

void gsys_ToggleGrayOverride() {
    // Takes away whatever override is set, not just the gray one. Before the lookup textures exist
    // the gray one is null, and nothing changes.
    gsys_State.textureOverride = gsys_State.textureOverride ? nullptr : gsys_State.grayTexture;
}

void gsys_DarkenScreen(int width, int height) {
    GpuDevice* gpu = Ghw::GetDevice();
    if (!gpu) return;
    Ghw::SelectMaterial(Ghw::GetDefaultMaterial(MATERIAL_BLENDED), MODE_OVER_ALL);
    // Source times destination, with nothing added: the quad darkens the picture instead of
    // covering it.
    gpu->SetRenderState(RS_SRCBLEND, BLEND_DESTCOLOR);
    gpu->SetRenderState(RS_DESTBLEND, BLEND_ZERO);
    float w = static_cast<float>(width), h = static_cast<float>(height);
    constexpr uint32_t SHADE = 0xff606060;
    GhwVertex2D corners[4] = {
        {0, 0, 0.5f, 1, SHADE}, {w, 0, 0.5f, 1, SHADE}, {0, h, 0.5f, 1, SHADE}, {w, h, 0.5f, 1, SHADE}};
    Ghw::DrawPrimitive(PT_TRIANGLESTRIP, corners, 4);
    // Render states outlive the call, so the usual alpha blending is put back for what is drawn
    // next.
    gpu->SetRenderState(RS_SRCBLEND, BLEND_SRCALPHA);
    gpu->SetRenderState(RS_DESTBLEND, BLEND_INVSRCALPHA);
}

// ---- Counters ----

void gsys_EndFrameStats() {
    gsys_State.lastStats = gsys_State.stats;
    gsys_State.stats = {};
}
// There is one slot, not a stack: a second push before the pop overwrites the first, so pairs must
// not nest.
void gsys_PushDrawStats() { gsys_State.savedStats = gsys_State.stats; }
void gsys_PopDrawStats() { gsys_State.stats = gsys_State.savedStats; }

static void CopyStats(const DrawStats& s, int* first, int* second, int* third) {
    *first = s.draws, *second = s.vertices, *third = s.primitives;
}
void gsys_GetLastDrawStats(int* first, int* second, int* third) {
    CopyStats(gsys_State.lastStats, first, second, third);
}
void gsys_GetDrawStats(int* first, int* second, int* third) { CopyStats(gsys_State.stats, first, second, third); }
