#include "core/lists/lists.h"
#include "core/memory.h"
#include <algorithm>
#include <cstring>
#include <numeric>
#include <utility>
#include <vector>

void bbuf_Init(ByteBuffer* buffer) { buffer->data.clear(); }

bool bbuf_Write(ByteBuffer* buffer, size_t offset, const void* piece, size_t size) {
    if (offset > BBUF_MOST || size > BBUF_MOST - offset) return false;
    if (buffer->data.size() < offset + size) buffer->data.resize(offset + size);
    if (size > 0) std::memcpy(buffer->data.data() + offset, piece, size);
    return true;
}

void bbuf_Truncate(ByteBuffer* buffer, size_t size) {
    if (size < buffer->data.size()) buffer->data.resize(size);
}

const uint8_t* bbuf_GetData(const ByteBuffer& buffer) { return buffer.data.data(); }
size_t bbuf_GetSize(const ByteBuffer& buffer) { return buffer.data.size(); }

PairList* pairs_New(int capacity) {
    size_t pairs = static_cast<size_t>(std::max(capacity, 0));
    auto* list = static_cast<PairList*>(mem_Alloc(sizeof(PairList) + pairs * sizeof(Pair), 4, 0, "Pairs"));
    if (!list) return nullptr;
    *list = {0, static_cast<int>(pairs), reinterpret_cast<Pair*>(list + 1)};
    return list;
}

void pairs_Free(PairList** list) { *list = static_cast<PairList*>(mem_Free(*list)); }
void pairs_Clear(PairList* list) { list->count = 0; }

Pair* pairs_Add(PairList* list, int32_t key, int32_t value) {
    if (list->count >= list->capacity) return nullptr;
    Pair* pair = &list->pairs[list->count++];
    *pair = {key, value};
    return pair;
}

void pairs_SortShell(PairList* list) {
    int gap = 1;
    while (gap < list->count / 3) gap = 3 * gap + 1;
    for (; gap > 0; gap /= 3)
        for (int i = gap; i < list->count; ++i) {
            Pair moving = list->pairs[i];
            int j = i;
            for (; j >= gap && list->pairs[j - gap].key > moving.key; j -= gap) list->pairs[j] = list->pairs[j - gap];
            list->pairs[j] = moving;
        }
}

LabelNode* lpool_FindByKey(LabelPool* pool, int32_t key) {
    auto found = pool->nodes.find(key);
    return found == pool->nodes.end() ? nullptr : &found->second;
}

LabelNode* lpool_SetEntry(LabelPool* pool, int32_t key, std::string_view name, std::string_view text) {
    LabelNode* node = &pool->nodes[key];
    *node = {std::string(name.substr(0, 64)), std::string(text.substr(0, 8))};
    return node;
}

void lpool_Free(LabelPool* pool) { pool->nodes.clear(); }

static void Reorder(void* array, size_t size, const std::vector<size_t>& order) {
    auto* bytes = static_cast<uint8_t*>(array);
    Bytes old(bytes, bytes + order.size() * size);
    for (size_t i = 0; i < order.size(); ++i) std::memcpy(bytes + i * size, &old[order[i] * size], size);
}

bool util_SortWithCompanion(void* array, void* companion, int count, int size, int companionSize, SortCompare compare,
                            void* user) {
    static constexpr int LARGEST = 64;
    if (size > LARGEST || (companion && companionSize > LARGEST)) return false;
    if (count <= 1 || size <= 0) return true;
    std::vector<size_t> order(static_cast<size_t>(count));
    std::iota(order.begin(), order.end(), size_t{0});
    auto* bytes = static_cast<const uint8_t*>(array);
    auto step = static_cast<size_t>(size);
    std::stable_sort(order.begin(), order.end(),
                     [&](size_t a, size_t b) { return compare(bytes + a * step, bytes + b * step, user) < 0; });
    Reorder(array, step, order);
    if (companion && companionSize > 0) Reorder(companion, static_cast<size_t>(companionSize), order);
    return true;
}
