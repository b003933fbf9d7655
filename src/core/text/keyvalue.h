// Key/value text with "[section]" headers, as the online service and the menu's cookies carry it. Each value becomes
// one fixed record:
//     [GAME.CATEGORY]NAME=12&NAME=3[GAME]NAME=7
// Line ends and ";" separate values too. A header without a point has an empty category.
#pragma once
#include <cstdint>
#include <string>
#include <string_view>

struct KvRecord {
    char game[32];
    char category[32];
    char name[32];
    int32_t value;
};
struct KvList {
    int count;
    int capacity;
    KvRecord* records;
};
int kv_Parse(std::string_view text, KvList* list);   // 0 on success; surplus values are dropped
std::string kv_Write(const KvList& list);
