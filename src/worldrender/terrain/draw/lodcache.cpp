#include "worldrender/terrain/draw/lodcache.h"
#include <algorithm>

static constexpr uint32_t KEY_BITS = 0x83ff03ff;   // the store repeats: sectors further on share its tiles
static constexpr uint32_t EMPTY = 0xffffffff;
static constexpr int MOST_VERTICES = 0xffff;   // of a buffer: indices have 16 bits

struct LodSlot {
    uint32_t key = EMPTY;
    uint32_t lastUsed = 0;
    LodList lists[LOD_LISTS];
};

struct LodCache {
    std::vector<LodSlot> slots;
    GStaticVB vertices;
    GStaticIB indices;
};
static LodCache caches[LOD_LEVELS];
static uint32_t stamp;   // counts the calls of lod_FillLevel

static void InitLevel(int number, int budget) {
    const LodLevel& level = lod.levels[number];
    LodCache& cache = caches[number];
    cache.slots.clear();
    cache.vertices.Release();
    cache.indices.Release();
    if (level.maxVertices == 0) return;
    int slots = std::min({3 << (2 * number), budget, (MOST_VERTICES - 1) / level.maxVertices});
    if (slots == 0 ||
        cache.indices.Init(static_cast<uint32_t>(slots * level.maxIndices) * 2, /*inSystemMemory=*/false,
                           /*asDynamic=*/true) != 0 ||
        cache.vertices.Init(static_cast<uint32_t>(slots * level.maxVertices) * sizeof(LodVertex),
                            /*inSystemMemory=*/false, /*asDynamic=*/true) != 0)
        return;
    cache.slots.resize(static_cast<size_t>(slots));
}

void lod_SetDetailFactor(float factor) {
    int budget = 20 + static_cast<int>(36 * std::clamp(factor, 0.0f, 1.25f));
    for (int i = 0; i < LOD_LEVELS; ++i) InitLevel(i, budget);
}

void lod_InvalidateAll() {
    for (LodCache& cache : caches)
        for (LodSlot& slot : cache.slots) slot = {};
}

void lod_ReleaseAll() {
    for (LodCache& cache : caches) {
        cache.vertices.Release();
        cache.indices.Release();
        cache.slots.clear();
    }
}

static LodSlot* FindSlot(LodCache& cache, uint32_t key) {
    for (LodSlot& slot : cache.slots)
        if (slot.key == key) return &slot;
    return nullptr;
}

static bool LoadTile(int number, LodSlot* slot, uint32_t key) {
    const LodLevel& level = lod.levels[number];
    LodCache& cache = caches[number];
    auto at = static_cast<uint32_t>(slot - cache.slots.data());
    uint32_t vertexBytes = static_cast<uint32_t>(level.maxVertices) * sizeof(LodVertex);
    uint32_t indexBytes = static_cast<uint32_t>(level.maxIndices) * 2;
    void *vertices = nullptr, *indices = nullptr;
    slot->key = EMPTY;
    if (cache.vertices.Lock(at * vertexBytes, vertexBytes, &vertices) != 0) return false;
    if (cache.indices.Lock(at * indexBytes, indexBytes, &indices) == 0) {
        if (lod_DecodeTile(number, key, static_cast<LodVertex*>(vertices), static_cast<uint16_t*>(indices),
                           slot->lists))
            slot->key = key;
        cache.indices.Unlock();
    }
    cache.vertices.Unlock();
    return slot->key == key;
}

int lod_FillLevel(int level, std::span<const uint32_t> keys, int limit) {
    if (level < 0 || level >= LOD_LEVELS || caches[level].slots.empty()) return 0;
    LodCache& cache = caches[level];
    ++stamp;
    std::vector<uint32_t> missing;
    for (uint32_t key : keys) {
        key &= KEY_BITS;
        if (LodSlot* slot = FindSlot(cache, key))
            slot->lastUsed = stamp;
        else if (std::find(missing.begin(), missing.end(), key) == missing.end())
            missing.push_back(key);
    }
    int loaded = 0;
    for (uint32_t key : missing) {
        if (loaded == limit) break;
        auto oldest = std::min_element(cache.slots.begin(), cache.slots.end(), [](const LodSlot& a, const LodSlot& b) {
            return stamp - a.lastUsed > stamp - b.lastUsed;
        });
        ++loaded;
        LoadTile(level, &*oldest, key);
        oldest->lastUsed = stamp;
    }
    return loaded;
}

bool lod_GetTileDraw(int level, uint32_t key, int band, LodDraw* out) {
    if (level < 0 || level >= LOD_LEVELS) return false;
    LodCache& cache = caches[level];
    LodSlot* slot = FindSlot(cache, key & KEY_BITS);
    if (!slot) return false;
    int at = static_cast<int>(slot - cache.slots.data());
    const LodList& list = slot->lists[std::clamp(band * LOD_LISTS / 16, 0, LOD_LISTS - 1)];
    *out = {cache.vertices.buffer,
            cache.indices.buffer,
            at * lod.levels[level].maxVertices,
            list.vertices,
            at * lod.levels[level].maxIndices + list.first,
            list.count,
            list.strip};
    return true;
}
