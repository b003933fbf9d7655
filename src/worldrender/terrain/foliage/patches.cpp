// Patches of plants round something far away. They are not seen themselves: they fill the depth buffer in the shape of
// plants, so that the ground shows where plants would hide what is drawn next.
#include "gfx/ghw/device/device.h"
#include "gfx/ghw/frame/renderstate.h"
#include "gfx/ghw/resource/buffers.h"
#include "gfx/system/camera.h"
#include "world/terrain/data/description.h"
#include "worldrender/terrain/foliage/foliage.h"
#include "worldrender/terrain/foliage/layers.h"
#include "worldrender/terrain/foliage/placement.h"
#include <algorithm>
#include <cmath>

// No key can equal this, as both halves of a key are cut to 15 bits.
static constexpr uint32_t FREE = 0xffffffff;
static constexpr int PATCHES = 21;   // in one draw: four constants each
static constexpr int SETS = 1000;
static constexpr float NEAREST = 38;   // metres; nearer than that whole plants are drawn

// A flat square of plants, laid over the ground: its corners, and how its edges bend between them.
struct Patch {
    // Corner c lies where the shader's at.x is c & 1 and its at.y is c >> 1. For each pair of
    // opposite edges, bend holds the mean of their rises and half the difference.
    float v[4], height[4], u[4], bend[4];
};
struct PatchSet {
    uint32_t key = FREE;
    uint32_t lastUsed = 0;
    int cornerV = 0, cornerU = 0;   // metres in the world
    std::vector<Patch> patches;
};
struct PatchBuffers {
    std::vector<PatchSet> sets;
    GStaticVB vertices;   // the model so many times, each copy with its number
    GStaticIB indices;
};
static PatchBuffers buffers[FOLIAGE_LAYERS];
static uint32_t frame;
// Null unless foliage_CreatePatches got its shader; foliage_DrawPatches then draws nothing.
static GMaterial* cover;
static GpuShaderRef bend;

// Lays a copy of the model over its patch's ground. c[0] to c[3]: to clip space; from c[4] on each patch's u, height, v
// and bend.
static constexpr int FIRST_PATCH = 4;
// The 4 in the text has to equal FIRST_PATCH. In the middle of a patch each corner counts a
// quarter and edge is (1, 0, 1, 0). Halfway along an edge only that edge's own rise is added, so
// the copy meets the ground there.
static constexpr const char* BEND_TEXT = R"(
void vertex() {
    int first = 4 + 4 * int(diffuse.r * 255.0 + 0.5);   // the copy's number is its colour
    vec2 at = position.xz;                              // 0 to 1 over the patch

    // How much each corner counts there, and how much the bends of the edges.
    vec4 corner = vec4((1.0 - at.x) * (1.0 - at.y), at.x * (1.0 - at.y), (1.0 - at.x) * at.y, at.x * at.y);
    vec2 side = 2.0 * at - 1.0, arch = 1.0 - side * side;
    vec4 edge = vec4(arch.y, arch.y * side.x, arch.x, arch.x * side.y);

    float height = dot(corner, c[first + 1]) + dot(edge, c[first + 3]) + position.y;
    vec4 place = vec4(dot(corner, c[first]), height, dot(corner, c[first + 2]), 1.0);
    oPosition = transformed(place, 0);
    oDiffuse = vec4(0.0, 0.0, 0.0, 1.0);
    oCoord[0] = vec4(coord[0].xy, 0.0, 1.0);
}
)";

void foliage_FillPatches() {
    for (int i = 0; i < FOLIAGE_LAYERS; ++i) {
        const PlantLayer& layer = foliage_Layers[i];
        PatchBuffers& b = buffers[i];
        void* data = nullptr;
        if (b.sets.empty() || b.vertices.Lock(0, 0, &data) != 0) continue;
        auto* vertex = static_cast<FoliageVertex*>(data);
        // The longer side of the footprint is scaled to run from 0 to 1: with a half size of 2, x
        // from -2 to 2 round the centre becomes 0 to 1. Heights are halved. A model without width
        // takes a fixed scale, as there is nothing to divide by.
        float scale = layer.halfSize > 0 ? 0.5f / layer.halfSize : 0.5f;
        for (uint32_t n = 0; n < PATCHES; ++n)
            for (const PlantVertex& v : layer.vertices) {
                Vec3 p = v.position - layer.centre;
                *vertex++ = {
                    {p.x * scale + 0.5f, v.position.y * 0.5f, p.z * scale + 0.5f}, v.normal, n * 0x1010101, v.u, v.v};
            }
        b.vertices.Unlock();
        if (b.indices.Lock(0, 0, &data) != 0) continue;
        auto* index = static_cast<uint16_t*>(data);
        // Each copy's indices are moved on past the vertices of the copies before it: with 100
        // vertices, index 7 of copy 2 becomes 207.
        for (size_t n = 0; n < PATCHES; ++n)
            for (uint16_t k : layer.indices) *index++ = static_cast<uint16_t>(k + n * layer.vertices.size());
        b.indices.Unlock();
    }
}

void foliage_CreatePatches() {
    if (!Ghw::CreateShader(GpuShaderKind::Vertex, BEND_TEXT, &bend, "plant patch shader")) return;
    cover = Ghw::CreateSlotMaterial(1, MODE_COLOR_PRODUCT | MODE_ALPHA_TEXTURE | MODE_UNSEEN | MODE_ALPHATEST |
                                           MODE_NO_CULL);
    for (int i = 0; i < FOLIAGE_LAYERS; ++i) {
        const PlantLayer& layer = foliage_Layers[i];
        PatchBuffers& b = buffers[i];
        size_t vertices = PATCHES * layer.vertices.size();
        // Indices have 16 bits, so 21 copies allow a model of at most 3120 vertices; a larger one
        // gets no patches.
        if (!layer.HasModel() || vertices > 0xffff) continue;
        if (b.vertices.Init(static_cast<uint32_t>(vertices * sizeof(FoliageVertex)), /*inSystemMemory=*/false) == 0 &&
            b.indices.Init(static_cast<uint32_t>(PATCHES * layer.indices.size() * 2), /*inSystemMemory=*/false) == 0)
            b.sets.resize(SETS);
    }
    foliage_FillPatches();
}

void foliage_FreePatches() {
    for (PatchBuffers& b : buffers) {
        b.sets.clear();
        b.vertices.Release();
        b.indices.Release();
    }
    Ghw::FreeMaterial(cover);
    cover = nullptr;
    bend = nullptr;
}

// The count gives the sets their age and the rhythm in which foliage_DrawPatches lays them out
// again, so it has to advance once a frame.
void foliage_NextFrame() { ++frame; }

// Turns a square by `angle` round x, y and reads the ground at its corners and at the middles of
// its edges. World y runs against u, hence the minus. With angle 0, bit 0 of c leads to higher v
// and bit 1 to higher u.
static Patch LayOut(float x, float y, float angle, float half) {
    Patch p{};
    auto height = [](float px, float py) {
        return math_ToFloat(polytrn_GetGroundHeight(math_ToFixed(px), math_ToFixed(py)));
    };
    float sine = std::sin(angle), cosine = std::cos(angle), cx[4], cy[4];
    for (int c = 0; c < 4; ++c) {
        float first = c & 2 ? half : -half, second = c & 1 ? half : -half;
        cx[c] = x + second * cosine - first * sine;
        cy[c] = y - second * sine - first * cosine;
        p.v[c] = cx[c], p.u[c] = -cy[c], p.height[c] = height(cx[c], cy[c]);
    }
    auto between = [&](int a, int b) {   // how far the ground rises over the straight edge
        return height((cx[a] + cx[b]) / 2, (cy[a] + cy[b]) / 2) - (p.height[a] + p.height[b]) / 2;
    };
    float d02 = between(0, 2), d13 = between(1, 3), d01 = between(0, 1), d23 = between(2, 3);
    // Mean and half difference of opposite edges: rises of 1 and 3 give 2 and 1, from which the
    // shader gets 2 - 1 and 2 + 1 back.
    p.bend[0] = (d02 + d13) / 2, p.bend[1] = (d13 - d02) / 2, p.bend[2] = (d01 + d23) / 2, p.bend[3] = (d23 - d01) / 2;
    return p;
}

// The key and corner in `set` must be filled in before. Of the cell's places it keeps those inside
// a square, not a circle, that reaches `radius` to each side of `place`, and there only where the
// map grows this layer.
static void BuildSet(int layerNumber, const FixedVec& place, Fixed radius, PatchSet* set) {
    PlantPlace places[CELL_PLANTS];
    foliage_GetPlaces(set->key, places);
    set->patches.clear();
    float half = 0.75f * foliage_Layers[layerNumber].halfSize;
    for (const PlantPlace& plant : places) {
        float x = static_cast<float>(set->cornerV) + plant.v, y = -static_cast<float>(set->cornerU) - plant.u;
        Fixed fx = math_ToFixed(x), fy = math_ToFixed(y);
        if (std::abs(fx - place.x) > radius || std::abs(fy - place.y) > radius) continue;
        if (!(polytrn_Desc.foliage[layerNumber].flags & FOLIAGE_FORCE_ON) &&
            polytrn_NearTileData(fx, fy, 2 * FIXED_ONE))
            continue;
        // Each layer has its own bit in the value: 5 lets layers 0 and 2 grow.
        if (!(polytrn_GetFoliageValue(fx, fy) >> layerNumber & 1)) continue;
        set->patches.push_back(LayOut(x, y, plant.angle, half));
        // DrawSet has constants for no more than this, so later ones of the 36 places are left
        // out.
        if (set->patches.size() == PATCHES) break;
    }
}

static void DrawSet(int layerNumber, const PatchSet& set, int alphaReference) {
    PatchBuffers& b = buffers[layerNumber];
    const PlantLayer& layer = foliage_Layers[layerNumber];
    GpuDevice& gpu = *Ghw::GetDevice();
    float c[FIRST_PATCH + 4 * PATCHES][4] = {};
    for (int row = 0; row < 4; ++row)
        for (int i = 0; i < 4; ++i) c[i][row] = gsys_Camera.viewProjection.m[row][i];
    for (size_t n = 0; n < set.patches.size(); ++n) {
        const Patch& p = set.patches[n];
        // The shader finds these by position, so the order must match its c[first] to c[first +
        // 3].
        const float(*rows[4])[4] = {&p.u, &p.height, &p.v, &p.bend};
        for (int i = 0; i < 4; ++i) std::copy_n(*rows[i], 4, c[FIRST_PATCH + 4 * n + i]);
    }
    int count = static_cast<int>(set.patches.size());
    Ghw::textureSlots[1] = layer.texture;
    Ghw::SetFogMode(0);
    Ghw::SelectMaterial(cover, MODE_NO_LIGHTING);
    Ghw::SetAlphaTest(alphaReference);
    gpu.SetVertexShaderConstantF(0, c[0], FIRST_PATCH + 4 * count);
    gpu.SetFVF(FOLIAGE_FORMAT);
    gpu.SetVertexShader(bend);
    gpu.SetStreamSource(b.vertices.buffer, 0, sizeof(FoliageVertex));
    gpu.SetIndices(b.indices.buffer);
    gpu.DrawIndexedPrimitive(PT_TRIANGLELIST, 0, 0, count * static_cast<int>(layer.vertices.size()), 0,
                             count * static_cast<int>(layer.indices.size()) / 3);
    gpu.SetVertexShader(nullptr);
    Ghw::SetAlphaTest(128);
}

void foliage_DrawPatches(int layerNumber, const FixedVec& place, Fixed radius, int alphaReference) {
    if (layerNumber < 0 || layerNumber >= FOLIAGE_LAYERS || !cover) return;
    PatchBuffers& b = buffers[layerNumber];
    if (b.sets.empty() || gsys_ViewDepth(math_FixedToFloatVec(place)) < NEAREST) return;
    // The points 8 m to each side fall into four different cells, which together cover at least 8
    // m all round: at x = 100 these are the cells from 80 and from 96.
    for (int i = 0; i < 4; ++i) {
        // Shift and mask both round down, below zero too: -3.5 m gives -4 and then -16.
        auto corner = [](Fixed at) { return (at >> 16) & ~15; };
        int v = corner(place.x + (i & 1 ? 8 : -8) * FIXED_ONE), u = corner(-place.y + (i & 2 ? 8 : -8) * FIXED_ONE);
        uint32_t key = static_cast<uint32_t>(v & 0x7fff) << 16 | static_cast<uint32_t>(u & 0x7fff);
        auto set = std::find_if(b.sets.begin(), b.sets.end(), [key](const PatchSet& s) { return s.key == key; });
        bool found = set != b.sets.end();
        // The set unused for longest is given up. Ages are unsigned differences, so they stay
        // right when the frame count wraps round.
        if (!found)
            set = std::max_element(b.sets.begin(), b.sets.end(), [](const PatchSet& a, const PatchSet& c) {
                return frame - a.lastUsed < frame - c.lastUsed;
            });
        set->lastUsed = frame;
        // A set that was found is laid out again every eighth frame: layer 0 at frame 8, layer 1
        // at 6, layer 2 at 4 and layer 3 at 2, so that the layers share out the work.
        if (!found || ((frame + 2 * static_cast<uint32_t>(layerNumber)) & 7) == 0) {   // what it hides may have moved
            set->key = key, set->cornerV = v, set->cornerU = u;
            BuildSet(layerNumber, place, radius, &*set);
        }
        if (!set->patches.empty()) DrawSet(layerNumber, *set, alphaReference);
    }
}
