// Key/value text with "[section]" headers, as the online service sends it: each line becomes one fixed record.
#pragma once
#include <cstdint>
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
int kv_Parse(std::string_view text, KvList* list);   // 0 on success; surplus lines are dropped
