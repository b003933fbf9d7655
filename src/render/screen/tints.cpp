#include "render/screen/tints.h"
#include "gfx/ghw/frame/draw2d.h"
#include "gfx/ghw/frame/scene.h"
#include "gfx/ghw/material/material.h"
#include "gfx/text/gamefonts.h"
#include "gfx/variants/variants.h"
#include "render/screen/screen.h"
#include "world/objects/dcb/pools.h"
#include "world/sim/view/frustum.h"

static GMaterial* vignette;

// With the current material, of which a texture would cover it whole.
static void DrawQuad(const GpuRect& r, uint32_t color, float depth) {
    auto left = static_cast<float>(r.left), top = static_cast<float>(r.top), right = static_cast<float>(r.right),
         bottom = static_cast<float>(r.bottom);
    GhwVertex2D v[] = {{left, top, depth, 1, color, 0, 0, 0, 0, 0},
                       {right, top, depth, 1, color, 0, 1, 0, 0, 0},
                       {left, bottom, depth, 1, color, 0, 0, 1, 0, 0},
                       {right, bottom, depth, 1, color, 0, 1, 1, 0, 0}};
    Ghw::DrawPrimitive(PT_TRIANGLESTRIP, v, 4);
}

void render_CoverView(uint32_t color, float depth) {
    GpuRect view;
    Ghw::GetViewportRect(&view);
    DrawQuad(view, color, depth);
}

void render_DrawScreenTint(uint32_t color, int mode) {
    GMaterial* materials[] = {Ghw::GetDefaultMaterial(MATERIAL_MULTIPLIED), Ghw::GetDefaultMaterial(MATERIAL_BLENDED),
                              Ghw::GetDefaultMaterial(MATERIAL_BLENDED), vignette};
    bool known = mode >= 0 && mode <= TINT_VIGNETTE;
    if (known && !materials[mode]) return;
    if (known) Ghw::SelectMaterial(materials[mode], MODE_OVER_ALL);
    render_CoverView(color, 0.5f);
}

void render_DrawScreenQuad(int left, int top, int right, int bottom, uint32_t color) {
    Ghw::SelectMaterial(Ghw::GetDefaultMaterial(MATERIAL_MULTIPLIED), MODE_OVER_ALL);
    DrawQuad({left, top, right, bottom}, color, 0.5f);
}

void render_LoadVignette() {
    GTexture* texture = gsys_LoadTextureWithAlpha("vignette.tga", "", 0, TEX_TRUE_COLOR);
    vignette = texture ? Ghw::CreateMaterial(texture, MODE_COLOR_VERTEX | MODE_ALPHA_PRODUCT | MODE_BLENDED) : nullptr;
}

void render_FreeVignette() {
    if (!vignette) return;
    GTexture* texture = vignette->texture[0];
    Ghw::FreeMaterial(vignette);
    Ghw::FreeTexture(texture);
    vignette = nullptr;
}

void render_DrawObjectLabels(const CameraFrustum& camera) {
    constexpr Fixed NEAR_DISTANCE = 0x3333;
    for (const MarkerDcb& object : dcb_Waypoints()) {
        if (!object.item_index || !object.label || !*object.name) continue;
        FixedVec p = geo_ToView(camera, object.pose.position);
        if (p.x < NEAR_DISTANCE) continue;
        Fixed scale = static_cast<Fixed>((int64_t{camera.focalX} << 16) / p.x);   // pixels a metre
        int x = camera.centerX - (math_Mul(p.y, scale) >> 16), y = camera.centerY - (math_Mul(p.z, scale) >> 16);
        int top = y - (scale >> 16);
        scr_DrawLine(scr_Main, x, y, x, top, 0xFFAFAFAF);
        font_DrawTextCentred(text_Fonts.plain, x, top - 15, object.name, 0xAFAFAF);
    }
}
