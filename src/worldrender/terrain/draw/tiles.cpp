// Draws the tiles that a view has prepared.
#include "gfx/ghw/device/device.h"
#include "gfx/ghw/frame/renderstate.h"
#include "gfx/system/camera.h"
#include "render/lights/looks.h"
#include "worldrender/env/water/water.h"
#include "worldrender/terrain/draw/lodcache.h"
#include "worldrender/terrain/draw/pictures/detailcache.h"
#include "worldrender/terrain/draw/pictures/textures.h"
#include "worldrender/terrain/draw/view.h"

static constexpr uint32_t TILE_FORMAT = FVF_XYZ | FVF_DIFFUSE | FVF_TEX2;
static constexpr int TILE_LIGHTS = 16;
static constexpr float CLIP_MARGIN = 0.1f;   // metres below the view's floor: the shore and its mirror image must meet

// From a tile's picture to its part of the quarter's map of weights.
static Mat4 WeightsMatrix(const TerrainDrawEntry& tile) {
    if (tile.key & FILLER) return math_FloatIdentity();
    constexpr float SIDE = SECTOR_METRES;
    constexpr int WITHIN = SECTOR_METRES - 1;
    float half = lod.pictureSide ? 0.5f / static_cast<float>(lod.pictureSide) : 0;   // as in lod_DecodeTile
    float scale = static_cast<float>(tile.node->size) / SIDE / (1 - 2 * half);
    Mat4 matrix = math_FloatScale(scale, scale, 1);
    matrix.m[2][0] = static_cast<float>(tile.node->v & WITHIN) / SIDE - half * scale;
    matrix.m[2][1] = static_cast<float>(tile.node->u & WITHIN) / SIDE - half * scale;
    return matrix;
}

static void SetDetailMatrices(const TerrainDrawEntry& tile, bool underwater) {
    float density = static_cast<float>(std::max(polytrn_Desc.detailDensity, 1));
    float second = underwater ? 8 : static_cast<float>(polytrn_Desc.detailDensity2);
    Ghw::textureMatrices[MATRIX_BLEND] = WeightsMatrix(tile);
    Ghw::textureMatrices[MATRIX_DETAIL2] = math_FloatScale(second / density, second / density, 1);
}

static void BindTextures(const TerrainDrawEntry& tile, bool underwater) {
    const TerrainTextures& t = polytrn_Textures;
    int quarter = static_cast<int>(2 * (tile.key >> 25 & 1) + (tile.key >> 9 & 1));
    GTexture** slots = Ghw::textureSlots;
    slots[SLOT_TILE] = polytrn_GetDetailTile(tile.depth, tile.key, tile.sectorU, tile.sectorV);
    slots[SLOT_DETAIL] = t.details[0];
    slots[SLOT_BLEND] = t.blends[quarter];
    GTexture* waves = underwater ? water_GetColourTexture() : nullptr;
    slots[SLOT_DETAIL2] = waves ? waves : t.detail2;
    slots[SLOT_DETAIL_B] = t.details[1];
    slots[SLOT_DETAIL_C] = t.details[2];
    slots[SLOT_NORMALS] = t.farDetail;
}

// The lamps and fires whose light reaches a tile.
static std::vector<LightHandle> LightsOn(const TerrainDrawEntry& tile) {
    std::vector<LightHandle> lights;
    if (tile.key & FILLER) return lights;
    const TerrainNode& n = *tile.node;
    auto metres = [](float v) { return static_cast<Fixed>(v * 65536); };
    int column = tile.sectorV + n.v % SECTOR_METRES, row = tile.sectorU + n.u % SECTOR_METRES;
    light_SetOwnerFilter(/*object=*/nullptr, 0);
    for (LightHandle light :
         light_FindInBox({column * FIXED_ONE, -(row + n.size) * FIXED_ONE, metres(n.low)},
                         {(column + n.size) * FIXED_ONE, -row * FIXED_ONE, metres(n.high)}, TILE_LIGHTS))
        if (LightShaderParams shining;
            light_PassesOwnerFilter(light) && light_LightsTerrain(light) && light_GetShaderParams(light, &shining))
            lights.push_back(light);
    return lights;
}

// Takes out the lights that shine on a large part of the view: the ground's own shader adds those. Small ones are
// cheaper in passes of their own, which touch only their surroundings.
static std::vector<LightHandle> TakeLarge(std::vector<LightHandle>* lights) {
    constexpr float LARGE = 0.2f;
    std::vector<LightHandle> large;
    std::erase_if(*lights, [&](LightHandle light) {
        bool taken = large.size() < TILE_LAMPS && LightWindow(light).share > LARGE;
        if (taken) large.push_back(light);
        return taken;
    });
    return large;
}

static int DrawTile(const TerrainDrawEntry& tile, const TerrainViewParams& view) {
    bool underwater = view.underwater;
    LodDraw mesh;
    if (!lod_GetTileDraw(tile.depth, tile.key, tile.band, &mesh)) return 0;
    GpuDevice& gpu = *Ghw::GetDevice();
    gpu.SetTransform(TS_WORLD,
                     math_FloatTranslation(static_cast<float>(tile.sectorU), 0, static_cast<float>(tile.sectorV)));
    gpu.SetStreamSource(mesh.vertices, 0, sizeof(LodVertex));
    gpu.SetIndices(mesh.indices);
    BindTextures(tile, underwater);
    SetDetailMatrices(tile, underwater);
    int triangles = mesh.strip ? mesh.indexCount - 2 : mesh.indexCount / 3;
    auto draw = [&] {
        gpu.DrawIndexedPrimitive(mesh.strip ? PT_TRIANGLESTRIP : PT_TRIANGLELIST, mesh.baseVertex, 0, mesh.vertexCount,
                                 mesh.startIndex, triangles);
    };
    bool reachesBelow = tile.node->low < view.floor;
    std::vector<LightHandle> lights = LightsOn(tile);
    std::vector<LightHandle> lamps;
    if (!reachesBelow && !underwater && polytrn_CanAddLamps()) lamps = TakeLarge(&lights);
    if (lamps.empty())
        polytrn_SelectTileMaterial(underwater, reachesBelow ? std::optional(view.floor - CLIP_MARGIN) : std::nullopt);
    else
        polytrn_SelectLitTileMaterial(lamps);
    draw();
    for (LightHandle light : lights) {
        LightWindow window(light);
        if (!window.inSight) continue;
        Ghw::SetFogMode(2);   // towards black: it is added
        light_SelectShaderPass(light, /*first=*/false);
        draw();
        Ghw::SetFogMode(0);
    }
    return triangles;
}

void polytrn_DrawTerrain(const TerrainViewParams& params) {
    GpuDevice* gpu = Ghw::GetDevice();
    if (!gpu || !polytrn_Textures.Ready()) return;
    Ghw::SetCullFlip(true);
    Ghw::textureMatrices[MATRIX_CAMERA] = gsys_Camera.viewInverse;
    gpu->SetVertexShader(nullptr);
    gpu->SetFVF(TILE_FORMAT);
    for (const TerrainDrawEntry& tile : polytrn_View.draw) {
        int triangles = DrawTile(tile, params);
        polytrn_View.triangles += triangles;
        polytrn_View.tiles += triangles > 0;
    }
    Ghw::SetCullFlip(false);
    gpu->SetTransform(TS_WORLD, math_FloatIdentity());
    Ghw::ResetStateCache();
    Ghw::SelectMaterial(Ghw::GetDefaultMaterial(MATERIAL_OPAQUE), 0);
}
