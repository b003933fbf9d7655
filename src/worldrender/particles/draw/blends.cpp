#include "worldrender/particles/draw/blends.h"
#include "gfx/ghw/device/device.h"
#include "gfx/ghw/frame/renderstate.h"
#include "gfx/ghw/material/material.h"
#include "worldrender/effects/stages.h"
#include "worldrender/particles/draw/pages.h"
#include "worldrender/particles/draw/shaders.h"

static constexpr int PAGE_SLOT = 1;   // of Ghw::textureSlots

struct BlendRow {
    int32_t source, dest;   // GpuBlend
    FogTint fog;            // the colour that changes nothing in this blend
};

static constexpr BlendRow BLENDS[PTL_BLEND_MODES] = {
    /* blend    */ {BLEND_SRCALPHA, BLEND_INVSRCALPHA, FOG_TO_SCENE},
    /* additive */ {BLEND_ONE, BLEND_INVSRCALPHA, FOG_TO_BLACK},
    /* premult  */ {BLEND_ONE, BLEND_INVSRCALPHA, FOG_TO_BLACK},
    /* bump     */ {BLEND_SRCALPHA, BLEND_INVSRCALPHA, FOG_TO_SCENE},
    /* mod      */ {BLEND_DESTCOLOR, BLEND_ZERO, FOG_TO_WHITE},
    /* mod2x    */ {BLEND_DESTCOLOR, BLEND_SRCCOLOR, FOG_TO_GREY},
    /* bumpadd  */ {BLEND_SRCALPHA, BLEND_ONE, FOG_TO_BLACK},
    /* distort  */ {BLEND_SRCALPHA, BLEND_INVSRCALPHA, FOG_TO_SCENE},
};

static GMaterial* CreateMaterial(const GhwStageSetup& setup, int slot1, int slot2, int mode) {
    GMaterial* material = Ghw::CreateCustomSlotMaterial(PAGE_SLOT, slot1, slot2, 0, &setup, mode);
    if (material) material->SetLightingPacked(nullptr);
    return material;
}

static GMaterial* CreateDistortMaterial(GhwBlend blend) {
    GhwStageSetup setup{2, blend, {stage_Make(STAGE_DIFFUSE, STAGE_TEXTURED), stage_Make(STAGE_TEXTURE, STAGE_KEEP)}};
    setup.pixelShader = ptl_Shaders.distort_pixel;
    bool shaded = setup.pixelShader != nullptr;
    GMaterial* material = CreateMaterial(setup, SCENE_COPY_SLOT, shaded ? SCENE_COPY_SLOT : 0, /*mode=*/0);
    if (material && !shaded) material->SetTexCoordGen(1, Ghw::COORDS_POSITION_PROJECTED, SCENE_COPY_MATRIX);
    return material;
}

// The vertex's diffuse colour is the light's direction; its real colour is added as the specular one.
static GMaterial* CreateBumpMaterial(GhwBlend blend) {
    constexpr StageFormula LIT{TOP_DOTPRODUCT3, TA_TEXTURE, TA_DIFFUSE};
    GhwStageSetup setup{2, blend, {stage_Make(LIT, LIT), stage_Make(STAGE_KEEP, STAGE_TEXTURED)}};
    GMaterial* material = CreateMaterial(setup, PAGE_SLOT, 0, MODE_SPECULAR);
    if (material) material->SetTexCoordGen(1, Ghw::COORDS_SET0, 0);
    return material;
}

static GMaterial* CreatePlainMaterial(GhwBlend blend, StageFormula color) {
    return CreateMaterial({1, blend, {stage_Make(color, STAGE_TEXTURED)}}, 0, 0, MODE_FOG);
}

void ptl_CreateMaterials(ParticleTexturePage* page) {
    ParticleBlend mode = page->blend;
    GhwBlend blend{BLENDS[mode].source, BLENDS[mode].dest, /*on=*/1};
    if (mode == PTL_DISTORT)
        page->material = CreateDistortMaterial(blend);
    else if (mode == PTL_BUMP || mode == PTL_BUMPADD)
        page->material = CreateBumpMaterial(blend);
    else
        page->material = CreatePlainMaterial(blend, STAGE_TEXTURED);

    // The thermal picture is drawn as a negative.
    constexpr StageFormula NEGATIVE{TOP_MODULATE, TA_TEXTURE | TA_COMPLEMENT, TA_DIFFUSE | TA_COMPLEMENT};
    if (mode == PTL_BLEND) page->thermal_material = CreatePlainMaterial(blend, NEGATIVE);
    if (mode == PTL_ADDITIVE || mode == PTL_PREMULT)
        page->thermal_material = CreatePlainMaterial({BLEND_ZERO, BLEND_INVSRCCOLOR, /*on=*/1}, STAGE_TEXTURED);
}

void ptl_FreeMaterials(ParticleTexturePage* page) {
    Ghw::FreeMaterial(page->material);
    Ghw::FreeMaterial(page->thermal_material);
    page->material = page->thermal_material = nullptr;
}

void ptl_SelectPage(const ParticleTexturePage* page, bool thermal) {
    constexpr uint32_t SEE_THROUGH = MODE_NO_DEPTH_WRITE | MODE_NO_CULL;
    if (page) {
        Ghw::SetFogMode(BLENDS[page->blend].fog);
        Ghw::textureSlots[PAGE_SLOT] = page->texture;
        Ghw::SelectMaterial2(thermal && page->thermal_material ? page->thermal_material : page->material, SEE_THROUGH);
    } else {
        Ghw::SelectMaterial2(Ghw::GetDefaultMaterial(MATERIAL_BLENDED), SEE_THROUGH | MODE_NO_LIGHTING);
    }
    Ghw::GetDevice()->SetVertexShader(page && page->blend == PTL_DISTORT ? ptl_Shaders.distort_vertex : nullptr);
}
