/*
 * Turns the model that the terrain's description names for each layer into bare triangles, a
 * footprint and a texture. It keeps them in foliage_Layers, from which the drawing buffers are
 * then built. Loading therefore fills the layers first and creates the buffers last, while freeing
 * goes the other way round. A device reset leaves the layers as they are.
 */
#include "worldrender/terrain/foliage/layers.h"
#include "core/files/lastextension.h"
#include "gfx/ghw/device/device.h"
#include "gfx/image/image.h"
#include "render/models/materials.h"
#include "world/models/models.h"
#include "world/terrain/data/description.h"
#include "worldrender/terrain/foliage/foliage.h"
#include <algorithm>

PlantLayer foliage_Layers[FOLIAGE_LAYERS];

// The finest level of a model, as triangles.
static void TakeMesh(const GpmModel& model, PlantLayer* layer) {
    // Each vertex is read as eight floats, 32 bytes, which this stride guarantees. A model refused
    // here leaves the layer empty and HasModel() false.
    if (model.levels.empty() || model.levels[0].stride < 40) return;
    const RModel& mesh = model.levels[0];
    ByteReader in(mesh.vertices);
    for (int i = 0; i < mesh.vertexCount; ++i) {
        ByteReader v = in.Part(static_cast<size_t>(mesh.stride));
        auto three = [&v] { return Vec3{v.F32(), v.F32(), v.F32()}; };
        Vec3 position = three(), normal = three();
        layer->vertices.push_back({position, normal, v.F32(), v.F32()});
    }
    for (const RModelStrip& strip : mesh.strips) {
        auto index = [&](uint32_t i) {
            return static_cast<uint16_t>(mesh.indices[strip.firstIndex + i] + strip.firstVertex);
        };
        // A strip starts a triangle at each index, a list at each third: five strip indices give
        // three triangles. Fewer than three give none.
        for (uint32_t i = 0; i + 2 < strip.indexCount; i += strip.isStrip ? 1 : 3) {
            uint16_t a = index(i), b = index(i + 1), c = index(i + 2);
            if (a == b || b == c || a == c) continue;
            // Odd triangles of a strip wind the other way, so two corners change places: 0 1 2 3
            // becomes 0 1 2 and 1 3 2. The test uses i, so dropped triangles do not upset it.
            bool turned = strip.isStrip && (i & 1);
            layer->indices.insert(layer->indices.end(), {a, turned ? c : b, turned ? b : c});
        }
    }
}

// Only x and z count: x from -1 to 3 and z from 0 to 2 give the centre (1, 0, 1) and a half size
// of 2.
static void Measure(PlantLayer* layer) {
    Vec3 low{1000, 0, 1000}, high{-1000, 0, -1000};
    for (const PlantVertex& v : layer->vertices) {
        low.x = std::min(low.x, v.position.x), high.x = std::max(high.x, v.position.x);
        low.z = std::min(low.z, v.position.z), high.z = std::max(high.z, v.position.z);
    }
    layer->centre = (low + high) * 0.5f;
    layer->halfSize = std::max(high.x - low.x, high.z - low.z) / 2;
}

// The plant takes its colour from the ground it stands on; its own picture only gives the shape.
static GTexture* CreateSilhouette(const std::string& name) {
    GImageRecord image;
    if (ImportTGAFromPff32(&image, name) != 0 &&
        DecompressDDSFromPff32(&image, file_SetLastExtension(name, "dds")) != 0)
        return nullptr;
    int width = image.width, height = image.height;
    std::vector<uint32_t> soft;
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x) {
            // The masks wrap neighbours round to the opposite edge, which needs sides that are
            // powers of two.
            auto alpha = [&](int dx, int dy) {
                return image.pixels[((y + dy) & (height - 1)) * width + ((x + dx) & (width - 1))] >> 24;
            };
            uint32_t corners = alpha(-1, -1) + alpha(1, -1) + alpha(-1, 1) + alpha(1, 1);
            uint32_t edges = alpha(-1, 0) + alpha(1, 0) + alpha(0, -1) + alpha(0, 1);
            // The weights 4, 4 * 2 and 4 * 1 add up to 16, so alpha stays within 255. A lone
            // opaque texel keeps 63 and gives 31 to its diagonal neighbours.
            soft.push_back((4 * alpha(0, 0) + 2 * corners + edges) / 16 << 24 | 0x808080);
        }
    return Ghw::CreateTexture(name + ":fd", soft.data(), PIXELS_A8R8G8B8, width, height, TEX_MIPPED);
}

void foliage_LoadLayers() {
    foliage_FreeLayers();
    if (!Ghw::GetDevice()) return;
    for (int i = 0; i < FOLIAGE_LAYERS; ++i) {
        const std::string& name = polytrn_Desc.foliage[i].graphic;
        if (name.empty()) continue;
        modelgpm_SetLoadFlags(0x40000, 0x30000f);
        GpmModel* model = modelgpm_GetModel(name);
        if (!model) continue;
        modelgpm_ExcludeFromChecksums(model);   // a server, which draws nothing, does not load it
        PlantLayer& layer = foliage_Layers[i];
        TakeMesh(*model, &layer);
        Measure(&layer);
        if (model->materials.empty() || model->materials[0].layers.empty()) continue;
        const MaterialLayer& picture = model->materials[0].layers[0];
        layer.texture = CreateSilhouette(picture.textureName);
        // Records who owns the texture: foliage_FreeLayers frees a silhouette but leaves the
        // model's own alone.
        layer.hasSilhouette = layer.texture != nullptr;
        if (!layer.hasSilhouette) layer.texture = modelgpm_LoadLayerTexture(picture);
    }
    modelgpm_SetLoadFlags(0, 0);
    foliage_CreateCells();
    foliage_CreatePatches();
}

void foliage_FreeLayers() {
    foliage_FreeCells();
    foliage_FreePatches();
    for (PlantLayer& layer : foliage_Layers) {
        if (layer.hasSilhouette) Ghw::FreeTexture(layer.texture);
        layer = {};
    }
}

void foliage_ResetLayers() {
    foliage_ResetCells();
    foliage_FillPatches();
}
