#include "render/models/graphics.h"
#include "gfx/effects/effects.h"
#include "gfx/ghw/device/device.h"
#include "gfx/system/gsys.h"
#include "render/models/debugview.h"
#include "world/models/models.h"
#include <algorithm>

static struct {
    int32_t flags = CAPS_TRANSFORM_LIGHT | CAPS_VERTEX_SHADERS | CAPS_PIXEL_SHADERS;   // GhwCapsFlags in force
    GpuVertexDeclarationRef oneTexture;   // segmented, with one set of coordinates: no model file has it
    GpuVertexDeclarationRef segmented, segmentedTangents, skinned, skinnedTangents;
} graphics;

void modelgpm_UnloadAll(uint32_t options) {
    modelgpm_FreeAll();
    GhwCaps caps{};
    Ghw::GetEffectiveCaps(&caps);
    graphics.flags = caps.flags;
    if (options & NO_TRANSFORM_LIGHT) graphics.flags &= ~CAPS_TRANSFORM_LIGHT;
    if (options & NO_VERTEX_SHADERS) graphics.flags &= ~CAPS_VERTEX_SHADERS;
    if (options & NO_PIXEL_SHADERS) graphics.flags &= ~CAPS_PIXEL_SHADERS;
    if (options & NO_PALETTE_SKINNING) graphics.flags &= ~CAPS_PALETTE_SKINNING;
}

// ---- Vertex layouts ----

static void CreateDeclarations() {
    GpuDevice* gpu = Ghw::GetDevice();
    if (!gpu) return;
    std::vector<GpuElement> plain = {{0, DECL_FLOAT3, USE_POSITION},
                                     {12, DECL_FLOAT3, USE_NORMAL},
                                     {24, DECL_FLOAT2, USE_TEXCOORD, 0},
                                     {32, DECL_FLOAT2, USE_TEXCOORD, 1}},
                            skin = {{0, DECL_FLOAT3, USE_POSITION},      {12, DECL_FLOAT3, USE_BLENDWEIGHT},
                                    {24, DECL_UBYTE4, USE_BLENDINDICES}, {28, DECL_FLOAT3, USE_NORMAL},
                                    {40, DECL_FLOAT2, USE_TEXCOORD, 0},  {48, DECL_FLOAT2, USE_TEXCOORD, 1}};
    auto withTangents = [](std::vector<GpuElement> elements, int at) {
        elements.push_back({at, DECL_FLOAT3, USE_TANGENT});
        elements.push_back({at + 12, DECL_FLOAT3, USE_BINORMAL});
        return elements;
    };
    gpu->CreateVertexDeclaration(std::vector(plain.begin(), plain.end() - 1), &graphics.oneTexture);
    gpu->CreateVertexDeclaration(plain, &graphics.segmented);
    gpu->CreateVertexDeclaration(withTangents(plain, 40), &graphics.segmentedTangents);
    gpu->CreateVertexDeclaration(skin, &graphics.skinned);
    gpu->CreateVertexDeclaration(withTangents(skin, 56), &graphics.skinnedTangents);
}

void modelgpm_OnDeviceLost() {
    graphics.oneTexture = nullptr;
    graphics.segmented = graphics.segmentedTangents = graphics.skinned = graphics.skinnedTangents = nullptr;
}

void modelgpm_OnDeviceReset() {
    modelgpm_ForEach([](GpmModel& model) {
        for (RModel& level : model.levels) level.graphics = nullptr;
    });
    CreateDeclarations();
}

void modelgpm_CreateDeviceObjects() {
    CreateDeclarations();
    modelgpm_CreateDebugBuffers();
}
void modelgpm_ReleaseDeviceObjects() {
    modelgpm_ReleaseDebugBuffers();
    modelgpm_OnDeviceLost();
}

void modelgpm_GetVertexFormat(const RModel& level, int* stride, GpuVertexDeclarationRef* declaration) {
    bool tangents = level.tangents && graphics.flags & CAPS_TRANSFORM_LIGHT;
    *stride = level.skinned ? (tangents ? 80 : 56) : (tangents ? 64 : 40);
    *declaration = level.skinned ? (tangents ? graphics.skinnedTangents : graphics.skinned)
                                 : (tangents ? graphics.segmentedTangents : graphics.segmented);
}

// ---- Geometry ----

enum Placement { PLACE_NONE, PLACE_SYSTEM, PLACE_VIDEO };

static bool UsesVertexShaders(const GpmModel& model) {
    return std::any_of(model.materials.begin(), model.materials.end(),
                       [](const GpmMaterial& m) { return m.effect && m.effect->anyVertexShader; });
}

// Where each of the two bindings lies.
static std::array<Placement, 2> PlacementsOf(const RModel& level) {
    bool lights = graphics.flags & CAPS_TRANSFORM_LIGHT, shaders = graphics.flags & CAPS_VERTEX_SHADERS;
    if (level.skinned) return shaders ? std::array{PLACE_VIDEO, PLACE_VIDEO} : std::array{PLACE_SYSTEM, PLACE_SYSTEM};
    if (!lights) return {PLACE_SYSTEM, PLACE_SYSTEM};
    if (shaders) return {PLACE_VIDEO, PLACE_VIDEO};
    return {PLACE_VIDEO, UsesVertexShaders(*level.owner) ? PLACE_SYSTEM : PLACE_NONE};
}

// The pools want the place back: the next upload finds another.
static void Forget(PoolOwner* owner, PoolBlock* block) {
    auto* g = static_cast<LevelGraphics*>(owner);
    for (int i = 0; i < 4; ++i) {
        if (g->blocks[i] != block) continue;
        g->blocks[i] = nullptr;
        bool system = i == LevelGraphics::SYSTEM_VERTICES || i == LevelGraphics::SYSTEM_INDICES;
        for (LevelBinding& b : g->bindings)
            if (b.system == system) (i & 1 ? b.indices : b.vertices) = nullptr;
    }
}
LevelGraphics::LevelGraphics() { released = Forget; }
LevelGraphics::~LevelGraphics() { pool_FreeOwner(this); }

static PoolBlock* Fill(LevelGraphics* g, int kind, const void* data, int count, int from, int to) {
    PoolBlock* block = pool_Alloc(kind, count * to, to, g);
    void* out = nullptr;
    if (!block ||
        block->buffer->Buffer().Lock(static_cast<uint32_t>(block->start), static_cast<uint32_t>(count * to), &out) != 0)
        return block;
    auto* source = static_cast<const uint8_t*>(data);
    if (from == to)
        std::copy_n(source, count * to, static_cast<uint8_t*>(out));
    else   // tangents that this machine does not use stay behind
        for (int i = 0; i < count; ++i) std::copy_n(source + i * from, to, static_cast<uint8_t*>(out) + i * to);
    block->buffer->Buffer().Unlock();
    return block;
}

static void Upload(RModel* level, LevelGraphics* g, bool system, const std::array<Placement, 2>& placements) {
    int stride;
    GpuVertexDeclarationRef declaration;
    modelgpm_GetVertexFormat(*level, &stride, &declaration);
    PoolBlock*& vertices = g->blocks[system ? LevelGraphics::SYSTEM_VERTICES : LevelGraphics::VERTICES];
    PoolBlock*& indices = g->blocks[system ? LevelGraphics::SYSTEM_INDICES : LevelGraphics::INDICES];
    if (!vertices)
        vertices = Fill(g, system ? POOL_SYSTEM_VERTICES : POOL_VERTICES, level->vertices.data(), level->vertexCount,
                        level->stride, stride);
    if (!indices)
        indices = Fill(g, system ? POOL_SYSTEM_INDICES : POOL_INDICES, level->indices.data(),
                       static_cast<int>(level->indices.size()), 2, 2);
    pool_Touch(vertices);
    pool_Touch(indices);
    for (size_t i = 0; i < 2; ++i) {
        if (placements[i] != (system ? PLACE_SYSTEM : PLACE_VIDEO)) continue;
        LevelBinding& b = g->bindings[i];
        if (b.vertices && b.indices) continue;
        b = {};
        b.system = system;
        if (vertices) b.vertices = vertices->buffer->Buffer().buffer, b.baseVertex = vertices->start / stride;
        if (indices) b.indices = indices->buffer->Buffer().buffer, b.startIndex = indices->start / 2;
        b.stride = stride;
        b.declaration = declaration;
    }
}

LevelGraphics* modelgpm_UploadLod(RModel* level) {
    if (!Ghw::GetDevice()) return nullptr;
    if (!level->graphics) level->graphics = std::make_shared<LevelGraphics>();
    std::array<Placement, 2> placements = PlacementsOf(*level);
    for (Placement place : {PLACE_SYSTEM, PLACE_VIDEO})
        if (placements[0] == place || placements[1] == place)
            Upload(level, level->graphics.get(), place == PLACE_SYSTEM, placements);
    return level->graphics.get();
}

void modelgpm_GetGeometryBytes(int* vertexBytes, int* indexBytes) {
    *vertexBytes = *indexBytes = 0;
    modelgpm_ForEach([&](GpmModel& model) {
        for (const RModel& level : model.levels) {
            *vertexBytes += static_cast<int>(level.vertices.size());
            *indexBytes += static_cast<int>(level.indices.size()) * 2;
        }
    });
}

void modelgpm_GetVideoBufferBytes(int* vertexBytes, int* indexBytes) { *vertexBytes = *indexBytes = 0; }
void modelgpm_GetSystemBufferBytes(int* vertexBytes, int* indexBytes) { *vertexBytes = *indexBytes = 0; }
