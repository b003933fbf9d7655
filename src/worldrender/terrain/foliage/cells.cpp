// Whole plants, within 42 m of the camera.
#include "gfx/ghw/device/device.h"
#include "gfx/ghw/frame/renderstate.h"
#include "gfx/ghw/resource/buffers.h"
#include "gfx/system/camera.h"
#include "platform/system/timer.h"
#include "render/lights/lights.h"
#include "world/env/environment.h"
#include "world/models/gpm.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include "world/sim/near/proximity.h"
#include "world/terrain/data/description.h"
#include "worldrender/terrain/draw/pictures/detailcache.h"
#include "worldrender/terrain/draw/pictures/textures.h"
#include "worldrender/terrain/draw/view.h"
#include "worldrender/terrain/foliage/foliage.h"
#include "worldrender/terrain/foliage/layers.h"
#include "worldrender/terrain/foliage/placement.h"
#include <algorithm>
#include <cmath>

static constexpr uint32_t FREE = 0xffffffff;
static constexpr int CELLS_MOST = 128, MOST_VERTICES = 65535;
static constexpr float NEAR = 33, FADE_FROM = 20, FADE = 0.045454547f;
static constexpr int SOLID_ALPHA = 180, SOFT_ALPHA = 8;   // of 255: the least that each pass draws

struct FoliageCell {
    uint32_t key = FREE;
    uint32_t lastUsed = 0;
    int plants = 0;
};
struct CellBuffers {
    std::vector<FoliageCell> cells;
    GStaticVB vertices;
    GStaticIB indices;
};
static CellBuffers buffers[FOLIAGE_LAYERS];
static uint32_t stamp;

// Near plants are drawn twice: their solid inside first, then their soft edges.
static GMaterial *solid, *soft;
static GpuShaderRef sway;

static constexpr int CELL_CONSTANTS = 10;   // before those of the lamps

// Moves a plant in the wind and lights it as the ground below it, by the sky, the sun and the lamps near by. A vertex's
// `normal` holds the plant's own shade, its red how far it sways, its green the height above the ground.
static constexpr const char* SWAY_TEXT = R"(
// From SendConstants. c[0] to c[3]: to clip space.
#define SECTOR          c[4].xyz    // its corner in the world
#define WIND            c[4].w
#define DETAIL          c[5].rgb    // the mean of the ground's fine picture
#define ALPHA           c[5].a
#define PICTURE_CORNER  c[6].xy     // of the ground's picture, in the sector
#define PICTURE_SCALE   c[6].z
#define SKY_LIGHT       c[7].rgb
#define FOG_END         c[7].w
#define SUNLIGHT        c[8].rgb
#define FOG_SCALE       c[8].w      // 1 / metres from the fog's start to its end
#define CAMERA          c[9].xyz
// From SendLamps.
#define LAMPS           int(c[10].x)
#define LAMP_PLACE(i)   c[11 + 2 * (i)]   // w: 1 / radius
#define LAMP_COLOUR(i)  c[12 + 2 * (i)].rgb

vec3 skyAndLamps(vec3 place) {
    vec3 light = SKY_LIGHT;
    for (int i = 0; i < LAMPS; ++i) {
        vec3 way = (LAMP_PLACE(i).xyz - place) * LAMP_PLACE(i).w;
        light += LAMP_COLOUR(i) * exp2(-5.77 * dot(way, way));
    }
    return light;
}

void vertex() {
    vec3 place = position.xyz + SECTOR;
    vec3 swayed = position.xyz;
    swayed.z += sin(position.x + WIND) * diffuse.r * 0.03;
    oPosition = transformed(vec4(swayed, 1.0), 0);
    oFog = (FOG_END - distance(place, CAMERA)) * FOG_SCALE;

    vec3 shade = 16.0 * DETAIL * min(normal, 1.0);
    oCoord[0] = vec4(coord[0].xy, (position.zx - PICTURE_CORNER) * PICTURE_SCALE);
    oCoord[1] = vec4(shade * skyAndLamps(place), ALPHA);
    float above = diffuse.g * 2.0 - 0.5;   // metres
    oCoord[2] = vec4(shade * SUNLIGHT, above * 40.0);
}
)";

// The colour of the ground below each pixel, scorch marks included, and as much of the sun as falls there.
static constexpr const char* COLOUR_TEXT = R"(
vec4 pixel() {
    vec4 plant = texture(s0, coord[0].xy);
    vec4 ground = texture(s1, coord[0].zw);
    vec3 light = coord[1].rgb + ground.a * coord[2].rgb;
    float root = clamp(coord[2].a, 0.0, 1.0);   // it comes out of the ground without a hard line
    return vec4(plant.rgb * ground.rgb * light, plant.a * coord[1].a * root);
}
)";

static GMaterial* CreatePlantMaterial(const GpuShaderRef& pixel, GhwBlend blend, int mode) {
    GhwStageSetup setup{};
    setup.count = 2;
    setup.blend = blend;
    setup.pixelShader = pixel;
    GMaterial* material = Ghw::CreateCustomSlotMaterial(SLOT_DETAIL, SLOT_TILE, 0, 0, &setup,
                                                        mode | MODE_FOG | MODE_ALPHATEST | MODE_NO_CULL);
    if (material) material->SetLightingPacked(nullptr);
    return material;
}

void foliage_CreateCells() {
    GpuShaderRef pixel;
    if (!Ghw::CreateShader(GpuShaderKind::Vertex, SWAY_TEXT, &sway, "plant shader") ||
        !Ghw::CreateShader(GpuShaderKind::Pixel, COLOUR_TEXT, &pixel, "plant shader"))
        return;
    solid = CreatePlantMaterial(pixel, {BLEND_ONE, BLEND_ZERO, 0}, 0);
    soft = CreatePlantMaterial(pixel, {BLEND_SRCALPHA, BLEND_INVSRCALPHA, 1}, MODE_NO_DEPTH_WRITE);
    for (int i = 0; i < FOLIAGE_LAYERS; ++i) {
        const PlantLayer& layer = foliage_Layers[i];
        if (!layer.HasModel()) continue;
        int vertices = CELL_PLANTS * static_cast<int>(layer.vertices.size());
        int count = std::min(CELLS_MOST, (MOST_VERTICES - 1) / vertices);   // none for a model of too many vertices
        if (count == 0 ||
            buffers[i].vertices.Init(static_cast<uint32_t>(count * vertices) * sizeof(FoliageVertex),
                                     /*inSystemMemory=*/false, /*asDynamic=*/true) != 0 ||
            buffers[i].indices.Init(static_cast<uint32_t>(count * CELL_PLANTS) * layer.indices.size() * 2,
                                    /*inSystemMemory=*/false,
                                    /*asDynamic=*/true) != 0)
            continue;
        buffers[i].cells.resize(count);
    }
}

void foliage_FreeCells() {
    for (CellBuffers& b : buffers) {
        b.cells.clear();
        b.vertices.Release();
        b.indices.Release();
    }
    Ghw::FreeMaterial(solid);
    Ghw::FreeMaterial(soft);
    solid = soft = nullptr;
    sway = nullptr;
}

void foliage_ResetCells() {
    for (CellBuffers& b : buffers)
        for (FoliageCell& cell : b.cells) cell = {};
}

// --- Growing a cell

static Fixed ToFixed(float v) { return static_cast<Fixed>(v * 65536); }

enum PlantColourOption { COLOUR_OF_GROUND, COLOUR_PALER, COLOUR_GREY };

// What the layer asks for, as multiples of the ground's colour there: a tint of both would cancel out.
static Vec3 PlantShade(int option, float column, float row) {
    Vec3 ground{0.001f, 0.001f, 0.001f};
    for (int i = 0; i < 4; ++i) {
        uint32_t c =
            polytrn_GetColorRaw(ToFixed(column + (i & 1 ? 0.5f : -0.5f)), ToFixed(row + (i & 2 ? 0.5f : -0.5f)));
        auto channel = [c](int shift) { return static_cast<float>(c >> shift & 255) / (4 * 255); };
        ground = ground + Vec3{channel(16), channel(8), channel(0)};
    }
    // Plants on sand are no sand: the less green the ground is, the darker and greener they are than it.
    float sand = std::clamp((ground.x / ground.y - 0.8f) * 4, 0.0f, 1.0f);
    Vec3 plant{ground.x * (1 - 0.36f * sand), ground.y * (1 - 0.28f * sand), ground.z * (1 - 0.55f * sand)};
    if (option == COLOUR_PALER) plant = plant * 0.5f + Vec3{0.25f, 0.25f, 0.25f};
    if (option == COLOUR_GREY) plant = Vec3{1, 1, 1} * ((plant.x + plant.y + plant.z) / 3);
    return {plant.x / ground.x, plant.y / ground.y, plant.z / ground.z};
}

// Buildings that may stand on a cell. Nothing grows in them, or it would come up through their floors.
class CoveredGround {
public:
    explicit CoveredGround(FixedVec middle) {
        constexpr Fixed REACH = 13 * FIXED_ONE;   // to the cell's corners, and over them as far as a plant does
        for (const DCB* object : sim_FindAlong(POOL_STATIC, middle, middle, REACH)) {
            if (!object->item || object->item->kind != KIND_BUILDING || !object->model) continue;
            Building building{object->model->collision.lowerFootprint};
            FixedMatrix toWorld;
            math_AnglesToMatrix(&toWorld, object->pose);
            math_InvertFixed(toWorld, &building.fromWorld);
            buildings_.push_back(building);
        }
    }
    bool Has(FixedVec place) const {
        return std::ranges::any_of(buildings_, [place](const Building& building) {
            FixedVec at;
            geo_TransformPoint(building.fromWorld, place, &at);
            const FixedBox& box = building.covered;
            return at.x > box.min.x && at.x < box.max.x && at.y > box.min.y && at.y < box.max.y;
        });
    }

private:
    struct Building {
        FixedBox covered;
        FixedMatrix fromWorld{};
    };
    std::vector<Building> buildings_;
};

static void GrowCell(int layerNumber, const NearCell& near, FoliageCell* cell, FoliageVertex* vertices,
                     uint16_t* indices) {
    const PlantLayer& layer = foliage_Layers[layerNumber];
    const FoliageLayer& wishes = polytrn_Desc.foliage[layerNumber];
    PlantPlace places[CELL_PLANTS];
    foliage_GetPlaces(near.key, places);
    *cell = {near.key, stamp, 0};
    constexpr int HALF = 8;   // metres of a cell
    CoveredGround covered({(near.sectorV + near.node->v % SECTOR_METRES + HALF) * FIXED_ONE,
                           -(near.sectorU + near.node->u % SECTOR_METRES + HALF) * FIXED_ONE, 0});
    std::vector<bool> hidden(layer.vertices.size());
    for (const PlantPlace& place : places) {
        // In the store, where the heights and maps are, and from there into the sector.
        float column = static_cast<float>(near.node->v) + place.v, row = static_cast<float>(near.node->u) + place.u;
        float toSectorV = static_cast<float>(near.node->v & ~(SECTOR_METRES - 1)),
              toSectorU = static_cast<float>(near.node->u & ~(SECTOR_METRES - 1));
        Fixed x = ToFixed(column - toSectorV) + near.sectorV * FIXED_ONE,
              y = -(ToFixed(row - toSectorU) + near.sectorU * FIXED_ONE);
        if (!(wishes.flags & FOLIAGE_FORCE_ON) && polytrn_NearTileData(x, y, 2 * FIXED_ONE)) continue;
        if (!(polytrn_GetFoliageValueRaw(ToFixed(column), -ToFixed(row)) >> layerNumber & 1)) continue;

        float sine = std::sin(place.angle), cosine = std::cos(place.angle);
        // Roots stand in the shade of the rest, and no two plants are alike.
        float vary = 1 + 0.15f * std::sin(7 * place.angle);
        Vec3 lower = PlantShade(wishes.colorLower, column, row) * (0.36f * vary);
        Vec3 upper = PlantShade(wishes.colorUpper, column, row) * (0.74f * vary);
        for (const PlantVertex& v : layer.vertices) {
            float c = column + v.position.x * cosine - v.position.z * sine,
                  r = row + v.position.x * sine + v.position.z * cosine;
            float height = math_ToFloat(polytrn_GetBufferHeight(ToFixed(c), ToFixed(r))) + 0.5f * v.position.y;
            hidden[static_cast<size_t>(&v - layer.vertices.data())] =
                covered.Has({ToFixed(c - toSectorV) + near.sectorV * FIXED_ONE,
                             -(ToFixed(r - toSectorU) + near.sectorU * FIXED_ONE), 0});
            auto byte = [](float value) { return static_cast<uint32_t>(std::clamp(static_cast<int>(value), 0, 255)); };
            uint32_t weight = byte(v.position.y * 128), above = byte((0.5f * v.position.y + 0.5f) * 127.5f);
            *vertices++ = {{r - toSectorU, height, c - toSectorV},
                           v.position.y > 0.125f ? upper : lower,
                           weight << 16 | above << 8,
                           v.u,
                           v.v};
        }
        size_t first = static_cast<size_t>(cell->plants++) * layer.vertices.size();
        for (size_t i = 0; i < layer.indices.size(); i += 3) {
            const uint16_t* corners = &layer.indices[i];
            bool grows = std::none_of(corners, corners + 3, [&hidden](uint16_t corner) { return hidden[corner]; });
            for (int k = 0; k < 3; ++k) *indices++ = static_cast<uint16_t>(first + corners[grows ? k : 0]);
        }
    }
}

static void UpdateLayer(int layerNumber) {
    CellBuffers& b = buffers[layerNumber];
    if (b.cells.empty()) return;
    auto find = [&b](uint32_t key) {
        return std::find_if(b.cells.begin(), b.cells.end(), [key](const FoliageCell& cell) { return cell.key == key; });
    };
    for (const NearCell& near : polytrn_View.nearCells)
        if (auto cell = find(near.key); cell != b.cells.end()) cell->lastUsed = stamp;
    const PlantLayer& layer = foliage_Layers[layerNumber];
    auto vertexBytes = static_cast<uint32_t>(CELL_PLANTS * layer.vertices.size() * sizeof(FoliageVertex));
    auto indexBytes = static_cast<uint32_t>(CELL_PLANTS * layer.indices.size() * 2);
    for (const NearCell& near : polytrn_View.nearCells) {
        if (near.key & FILLER || find(near.key) != b.cells.end()) continue;
        auto oldest = std::max_element(b.cells.begin(), b.cells.end(), [](const FoliageCell& a, const FoliageCell& c) {
            return stamp - a.lastUsed < stamp - c.lastUsed;
        });
        auto at = static_cast<uint32_t>(oldest - b.cells.begin());
        void *vertices = nullptr, *indices = nullptr;
        if (b.vertices.Lock(at * vertexBytes, vertexBytes, &vertices) != 0) return;
        if (b.indices.Lock(at * indexBytes, indexBytes, &indices) == 0) {
            GrowCell(layerNumber, near, &*oldest, static_cast<FoliageVertex*>(vertices),
                     static_cast<uint16_t*>(indices));
            b.indices.Unlock();
        }
        b.vertices.Unlock();
    }
}

void foliage_UpdateCells() {
    if (!sway || polytrn_View.nearCells.empty()) return;
    ++stamp;
    for (int i = 0; i < FOLIAGE_LAYERS; ++i) UpdateLayer(i);
}

// --- Drawing

// The lamps and fires whose light reaches a cell.
static void SendLamps(const NearCell& near) {
    constexpr int MOST = 4, AROUND = 2;   // metres that plants stand over the edge
    float c[1 + 2 * MOST][4] = {};
    const TerrainNode& n = *near.node;
    int column = near.sectorV + n.v % SECTOR_METRES, row = near.sectorU + n.u % SECTOR_METRES, count = 0;
    light_SetOwnerFilter(/*object=*/nullptr, 0);
    FixedVec low{(column - AROUND) * FIXED_ONE, -(row + n.size + AROUND) * FIXED_ONE, ToFixed(n.low)};
    FixedVec high{(column + n.size + AROUND) * FIXED_ONE, -(row - AROUND) * FIXED_ONE, ToFixed(n.high + 1)};
    Vec3 surroundings = light_GetEnvironmentColor() * 0.66f;
    for (LightHandle light : light_FindInBox(low, high, MOST)) {
        LightShaderParams lamp;
        if (!light_PassesOwnerFilter(light) || !light_LightsTerrain(light) || !light_GetShaderParams(light, &lamp))
            continue;
        std::copy(std::begin(lamp.position), std::end(lamp.position), c[1 + 2 * count]);
        float* colour = c[2 + 2 * count++];
        colour[0] = lamp.color[0] * surroundings.x, colour[1] = lamp.color[1] * surroundings.y;
        colour[2] = lamp.color[2] * surroundings.z;
    }
    c[0][0] = static_cast<float>(count);
    Ghw::GetDevice()->SetVertexShaderConstantF(CELL_CONSTANTS, c[0], 1 + 2 * count);
}

static void SendConstants(const NearCell& near, const DetailPlace& ground, float alpha) {
    GpuDevice& gpu = *Ghw::GetDevice();
    auto sectorU = static_cast<float>(near.sectorU), sectorV = static_cast<float>(near.sectorV);
    Mat4 all = math_MulFloatMatrix4(
        math_MulFloatMatrix4(math_FloatTranslation(sectorU, 0, sectorV), gpu.GetTransform(TS_VIEW)),
        gpu.GetTransform(TS_PROJECTION));
    float c[CELL_CONSTANTS][4] = {};
    for (int row = 0; row < 4; ++row)
        for (int i = 0; i < 4; ++i) c[i][row] = all.m[row][i];
    constexpr uint32_t WIND_PERIOD_MS = 2094395;   // a thousand swings: floats stay exact enough
    float wind =
        static_cast<float>(time_TickMs() % WIND_PERIOD_MS) * 0.003f + math_ToFloat(envState.swayRing[0]) * 0.1f;
    auto set = [&c](int i, Vec3 v, float w) { c[i][0] = v.x, c[i][1] = v.y, c[i][2] = v.z, c[i][3] = w; };
    Ghw::FogRange fog = Ghw::GetFogRange();   // exponential fog is the device's own work
    set(4, {sectorU, 0, sectorV}, wind);
    set(5, polytrn_Textures.averageDetail, alpha);
    set(6, {ground.v - sectorV, ground.u - sectorU, 1 / ground.size}, 0);
    set(7, polytrn_Light.sky, fog.end);
    set(8, polytrn_Light.sun, 1 / std::max(fog.end - fog.start, 0.001f));
    set(9, gsys_CameraPosition(), 0);
    gpu.SetVertexShaderConstantF(0, c[0], CELL_CONSTANTS);
}

// The same at every setting: thinner cover would be an advantage in a network game.
static void DrawCell(int layerNumber, const NearCell& near, const DetailPlace& ground, bool faint) {
    CellBuffers& b = buffers[layerNumber];
    const PlantLayer& layer = foliage_Layers[layerNumber];
    auto cell =
        std::find_if(b.cells.begin(), b.cells.end(), [&near](const FoliageCell& c) { return c.key == near.key; });
    if (cell == b.cells.end() || cell->plants == 0) return;
    int at = static_cast<int>(cell - b.cells.begin());
    int each = static_cast<int>(layer.indices.size());
    GpuDevice& gpu = *Ghw::GetDevice();
    float alpha = near.distance > FADE_FROM ? 1 - (near.distance - FADE_FROM) * FADE : 1;
    SendConstants(near, ground, faint ? alpha * 0.1f : alpha);
    gpu.SetStreamSource(b.vertices.buffer, 0, sizeof(FoliageVertex));
    gpu.SetIndices(b.indices.buffer);
    Ghw::textureSlots[SLOT_TILE] = ground.picture;
    Ghw::textureSlots[SLOT_DETAIL] = layer.texture;
    auto draw = [&](GMaterial* material, int reference, int test) {
        Ghw::SetZFunc(test);
        Ghw::SelectMaterial(material, 0);
        Ghw::SetAlphaTest(reference);
        gpu.SetVertexShader(sway);
        gpu.DrawIndexedPrimitive(PT_TRIANGLELIST, at * CELL_PLANTS * static_cast<int>(layer.vertices.size()), 0,
                                 cell->plants * static_cast<int>(layer.vertices.size()),
                                 at * CELL_PLANTS * static_cast<int>(layer.indices.size()), each * cell->plants / 3);
    };
    bool close = near.distance < NEAR && !faint;
    bool fadedOut = alpha * 255 < SOLID_ALPHA - 1;   // no pixel could pass the first pass's test
    if (close && !fadedOut) draw(solid, SOLID_ALPHA, CMP_LESSEQUAL);
    draw(soft, SOFT_ALPHA, close ? CMP_LESS : CMP_LESSEQUAL);
}

void polytrn_DrawDetailObjects(int side, bool cameraBelowWater, bool faint) {
    if (!sway || !solid || !soft) return;
    auto& cells = polytrn_View.nearCells;
    std::stable_sort(cells.begin(), cells.end(),
                     [](const NearCell& a, const NearCell& b) { return a.distance < b.distance; });
    GpuDevice& gpu = *Ghw::GetDevice();
    Ghw::ResetStateCache();
    Ghw::SetFogMode(0);
    gpu.SetFVF(FOLIAGE_FORMAT);
    float water = math_ToFloat(envState.waterLevel);
    for (const NearCell& near : cells) {
        bool above = near.node->high > water, sameSide = above != cameraBelowWater;
        DetailPlace ground;
        if (near.key & FILLER || sameSide != (side != 0)) continue;
        uint32_t place = static_cast<uint32_t>(near.node->v) << 16 | static_cast<uint32_t>(near.node->u);
        if (!polytrn_FindDetailTile(place, near.sectorU, near.sectorV, &ground)) continue;
        SendLamps(near);
        for (int i = 0; i < FOLIAGE_LAYERS; ++i) DrawCell(i, near, ground, faint);
    }
    gpu.SetVertexShader(nullptr);
    Ghw::SetAlphaTest(128);
    Ghw::ResetStateCache();
    Ghw::SelectMaterial(Ghw::GetDefaultMaterial(MATERIAL_OPAQUE), 0);
}
