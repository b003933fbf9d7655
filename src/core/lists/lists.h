// Small lists: a byte buffer that grows as pieces arrive, sortable pairs, and a pool of named records found by key.
// The game itself does not call bbuf_Truncate, pairs_Clear and util_SortWithCompanion.
#pragma once
#include "core/bytes/bytes.h"
#include <cstdint>
#include <map>
#include <string>
#include <string_view>

// Filled piece by piece by a sender that names the offsets.
inline constexpr size_t BBUF_MOST = 4u << 20;
struct ByteBuffer {
    Bytes data;
};
void bbuf_Init(ByteBuffer* buffer);
bool bbuf_Write(ByteBuffer* buffer, size_t offset, const void* piece, size_t size);   // false: would pass BBUF_MOST
void bbuf_Truncate(ByteBuffer* buffer, size_t size);
const uint8_t* bbuf_GetData(const ByteBuffer& buffer);
size_t bbuf_GetSize(const ByteBuffer& buffer);

struct Pair {
    int32_t key, value;
};
struct PairList {
    int count, capacity;
    Pair* pairs;
};
PairList* pairs_New(int capacity);   // null: no memory
void pairs_Free(PairList** list);    // and clears the pointer
void pairs_Clear(PairList* list);
Pair* pairs_Add(PairList* list, int32_t key, int32_t value);   // null: full
void pairs_SortShell(PairList* list);   // by rising key; equal keys in any order, the same one on every machine

// Walk `nodes` for all records in the order of their keys.
struct LabelNode {
    std::string name, text;   // at most 64 and 8 characters
};
struct LabelPool {
    std::map<int32_t, LabelNode> nodes;
};
LabelNode* lpool_FindByKey(LabelPool* pool, int32_t key);
LabelNode* lpool_SetEntry(LabelPool* pool, int32_t key, std::string_view name, std::string_view text);
void lpool_Free(LabelPool* pool);

// Sorts the array and moves the companion's elements along with it; the companion may be null. The comparator gives
// a negative value, zero or a positive one. False: an element is larger than 64 bytes.
using SortCompare = int (*)(const void* a, const void* b, void* user);
bool util_SortWithCompanion(void* array, void* companion, int count, int size, int companionSize, SortCompare compare,
                            void* user);
