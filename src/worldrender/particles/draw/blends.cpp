#include "worldrender/particles/draw/blends.h"
#include "game/ticks.h"
#include "gfx/ghw/device/device.h"
#include "gfx/ghw/device/log.h"
#include "gfx/ghw/frame/renderstate.h"
#include "gfx/ghw/machine/caps.h"
#include "gfx/ghw/material/material.h"
#include "worldrender/effects/stages.h"
#include "worldrender/particles/draw/pages.h"
#include <cmath>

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

// --- Distortion: the scene's copy, looked up a little to the side that the page's normal map says

enum Constant { TO_CLIP = 0, WOBBLE = 8, TO_SCENE = 16 };   // registers of the vertex shader

static constexpr const char* DISTORT_VERTEX = R"(
vec4 transformed(int first) {
    return vec4(dot(position, c[first]), dot(position, c[first + 1]), dot(position, c[first + 2]),
                dot(position, c[first + 3]));
}
void vertex() {
    oPosition = transformed(0);
    vec4 scene = transformed(16);
    oCoord[0] = coord[0];
    oCoord[1] = vec4(c[8].xy * diffuse.a, scene.x / scene.z, 1.0);
    oCoord[2] = vec4(c[8].yz * diffuse.a, scene.y / scene.z, 1.0);
}
)";

static constexpr const char* DISTORT_PIXEL = R"(
vec4 pixel() {
    vec4 page = texture(s0, coord[0].xy);
    vec3 normal = bx2(page).xyz;
    vec3 scene = texture(s2, vec2(dot(coord[1].xyz, normal), dot(coord[2].xyz, normal))).rgb;
    return vec4(scene, diffuse.a * page.a);
}
)";

static struct { GpuShaderRef vertex, pixel; } distort;

void ptl_CreateShaders() {
    GhwCaps caps{};
    Ghw::GetEffectiveCaps(&caps);
    if (!(caps.flags & CAPS_VERTEX_SHADERS) || !(caps.flags & CAPS_PIXEL_SHADERS)) return;
    GpuDevice& gpu = *Ghw::GetDevice();
    std::string errors;
    if (gpu.CreateShader(GpuShaderKind::Vertex, DISTORT_VERTEX, &distort.vertex, &errors) == GPU_OK &&
        gpu.CreateShader(GpuShaderKind::Pixel, DISTORT_PIXEL, &distort.pixel, &errors) == GPU_OK)
        return;
    Ghw::LogF("The particles' distortion shaders failed: %s\n", errors.c_str());
    ptl_ReleaseShaders();
}

void ptl_ReleaseShaders() { distort = {}; }

static void SendTransposed(int first, const Mat4& matrix) {
    Mat4 transposed;
    for (int row = 0; row < 4; ++row)
        for (int column = 0; column < 4; ++column) transposed.m[row][column] = matrix.m[column][row];
    Ghw::GetDevice()->SetVertexShaderConstantF(first, transposed.Data(), 4);
}

void ptl_SetDistortionConstants(const Mat4& viewToScene) {
    constexpr float REACH = 0.01953125f;   // of the picture's width
    constexpr double RADIANS_PER_SECOND = 4;
    GpuDevice& gpu = *Ghw::GetDevice();
    Mat4 view = gpu.GetTransform(TS_VIEW);
    SendTransposed(TO_CLIP, math_MulFloatMatrix4(view, gpu.GetTransform(TS_PROJECTION)));
    SendTransposed(TO_SCENE, math_MulFloatMatrix4(view, viewToScene));
    double turn = RADIANS_PER_SECOND * game_StepTicks / TICKS_PER_REAL_SECOND;   // stands still in a pause
    auto sine = static_cast<float>(std::sin(turn)), cosine = static_cast<float>(std::cos(turn));
    const float wobble[4] = {REACH * sine, REACH * cosine, -REACH * sine, 0};
    gpu.SetVertexShaderConstantF(WOBBLE, wobble, 1);
}

// --- Materials

static GMaterial* CreateMaterial(const GhwStageSetup& setup, int slot1, int slot2, int mode) {
    GMaterial* material = Ghw::CreateCustomSlotMaterial(PAGE_SLOT, slot1, slot2, 0, &setup, mode);
    if (material) material->SetLightingPacked(nullptr);
    return material;
}

static GMaterial* CreateDistortMaterial(GhwBlend blend) {
    GhwStageSetup setup{2, blend, {stage_Make(STAGE_DIFFUSE, STAGE_TEXTURED), stage_Make(STAGE_TEXTURE, STAGE_KEEP)}};
    setup.pixelShader = distort.pixel;
    GMaterial* material = CreateMaterial(setup, SCENE_COPY_SLOT, distort.pixel ? SCENE_COPY_SLOT : 0, /*mode=*/0);
    if (material && !distort.pixel) material->SetTexCoordGen(1, Ghw::COORDS_POSITION_PROJECTED, SCENE_COPY_MATRIX);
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
        Ghw::SelectMaterial2(Ghw::GetDefaultMaterial(2), SEE_THROUGH | MODE_NO_LIGHTING);
    }
    Ghw::GetDevice()->SetVertexShader(page && page->blend == PTL_DISTORT ? distort.vertex : nullptr);
}
