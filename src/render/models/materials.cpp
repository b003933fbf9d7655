#include "render/models/materials.h"
#include "core/text/format.h"
#include "gfx/effects/effects.h"
#include "gfx/ghw/device/device.h"
#include "gfx/variants/variants.h"
#include "world/models/models.h"
#include "world/objects/classes/ctrlreg.h"

// How large textures are stored: of the first layer, of the second, of normal maps.
static struct { uint32_t diffuse1 = 0, diffuse2 = 0, normals = 0; } quality;

void modelgpm_SetTextureQuality(int level, int compression) {
    constexpr uint32_t H = TEX_HALF, Q = TEX_QUARTER;
    static constexpr uint32_t LEVELS[4][3] = {{Q, Q, Q}, {H, H, Q}, {0, H, H}, {0, 0, 0}};
    const auto& l = LEVELS[level >= 0 && level < 3 ? level : 3];
    quality = {l[0], l[1], l[2]};
    if (!quality.diffuse1) return;   // memory is not short
    if (compression <= 1) quality.diffuse2 |= TEX_COMPRESS_FINE;
    if (compression <= 0) quality.diffuse1 |= TEX_COMPRESS_FINE;
}

GTexture* modelgpm_MakeCheckerTexture(int width, int height, int number) {
    std::string name = text_Format("S%dW%dH%d", number, width, height);
    if (GTex2D* known = Ghw::FindTexture(name)) return known;
    std::vector<uint32_t> pixels;
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x) pixels.push_back((x ^ y) & 4 ? 0xff505050 : 0xff303030);
    return Ghw::CreateTexture(name, pixels.data(), PIXELS_A8R8G8B8, width, height, 0);
}

// MaterialLayer::loadMode, as model files have it. The ones that end in _TOO mean the same as their namesakes.
enum LayerLoadMode {
    LOAD_PLAIN = 0,
    LOAD_MASK = 1,
    LOAD_TRUE_COLOR = 2,
    LOAD_BUMPS = 4,
    LOAD_BUMPS_TOO = 5,
    LOAD_HORIZON_FROM_HEIGHTS = 6,
    LOAD_OCCLUSION_FROM_HEIGHTS = 7,
    LOAD_TRUE_COLOR_TOO = 8,
    LOAD_NORMALS = 16,
    LOAD_HORIZON = 17,
    LOAD_OCCLUSION = 18,
};

GTexture* modelgpm_LoadLayerTexture(const MaterialLayer& layer) {
    constexpr float NORMAL_SCALE = 0.015625f;
    uint32_t flags = layer.slot == SLOT_DIFFUSE1                                ? quality.diffuse1
                     : layer.slot == SLOT_DIFFUSE2                              ? quality.diffuse2
                     : layer.slot == SLOT_NORMAL1 || layer.slot == SLOT_NORMAL2 ? quality.normals
                                                                                : 0;
    const std::string& file = layer.textureName;
    GTexture* texture = nullptr;
    switch (layer.loadMode) {
    case LOAD_PLAIN:
        texture = gsys_LoadTexture(file, 0, flags);
        break;
    case LOAD_MASK:
        texture = gsys_LoadTextureMask(file, 0, flags | 0x200000);
        break;
    case LOAD_TRUE_COLOR:
    case LOAD_TRUE_COLOR_TOO:
        texture = gsys_LoadTexture(file, 0, flags | TEX_TRUE_COLOR);
        break;
    case LOAD_BUMPS:
    case LOAD_BUMPS_TOO:
        texture = gsys_LoadTextureBA(file, file, 0, flags | TEX_MAX_512, NORMAL_SCALE);
        break;
    case LOAD_HORIZON_FROM_HEIGHTS:
        texture = gsys_LoadTextureHZ(file, 0, flags | TEX_MAX_512);
        break;
    case LOAD_OCCLUSION_FROM_HEIGHTS:
        texture = gsys_LoadTextureAO(file, 0, flags | TEX_MAX_512);
        break;
    case LOAD_NORMALS:
        texture = gsys_LoadNormalMap(file, flags);
        break;
    case LOAD_HORIZON:
        texture = gsys_LoadHorizonMap(file, flags);
        break;
    case LOAD_OCCLUSION:
        texture = gsys_LoadOcclusionMap(file, flags);
        break;
    }
    return texture ? texture : modelgpm_MakeCheckerTexture(128, 128, 0);
}

static void BindEffect(GpmMaterial* material) {
    material->effect = fx_Get(std::max(fx_FindByTag(material->effectTag), 0));   // an unknown tag takes the first
}

void modelgpm_ReloadMaterials(GpmModel* model) {
    if (!Ghw::GetDevice()) return;
    for (GpmMaterial& material : model->materials) {
        for (MaterialLayer& layer : material.layers)
            layer.texture = layer.slot != SLOT_NONE ? modelgpm_LoadLayerTexture(layer) : nullptr;
        BindEffect(&material);
    }
    model->checksum[1] = 0;
}

void modelgpm_BindEffects() {
    modelgpm_ForEach([](GpmModel& model) {
        for (GpmMaterial& material : model.materials) BindEffect(&material);
    });
}

void modelgpm_ReloadAllMaterials(void (*progress)()) {
    modelgpm_ForEach([progress](GpmModel& model) {
        modelgpm_ReloadMaterials(&model);
        if (progress) progress();
    });
    modelgpm_BuildChecksumList();
}

int modelgpm_CurrentFrame(const GpmMaterial& m, uint32_t milliseconds) {
    if (m.frameCount == 0) return 0;
    if (!m.framesByRegister) return static_cast<int>(milliseconds / m.framePeriod % m.frameCount);
    const ControlRegister& r = ctrlreg_Values[m.framePeriod & 255];
    if (r.kind == 1) return (r.value % m.frameCount + m.frameCount) % m.frameCount;
    return std::clamp(static_cast<int>(int64_t{m.frameCount} * r.value >> 16), 0, m.frameCount - 1);
}
