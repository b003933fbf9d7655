#include "missions/wac/language/vocabulary.h"
#include "core/text/names.h"

const char* const wac_TypeNames[WAC_TYPES] = {
    "null",      "value", "number", "red",  "green", "blue",   "distance", "heading", "seconds",  "hour",
    "meters",    "ssn",   "group",  "team", "area",  "target", "wplist",   "text",    "filename", "soundset",
    "texttoken", "face",  "fx",     "ammo", "anim",  "cheat",  "ifname",   "variable"};

int wac_FindKeyword(std::string_view name) {
    std::span<const WacKeyword> rows = wac_Keywords();
    for (size_t i = 0; i < rows.size(); ++i)
        if (name_Same(rows[i].name, name)) return static_cast<int>(i);
    return -1;
}

int wac_FirstRowOfHandler(int number) {
    std::span<const WacKeyword> rows = wac_Keywords();
    int first = 0;
    while (rows[static_cast<size_t>(first)].handler != rows[static_cast<size_t>(number)].handler) ++first;
    return first;
}

std::string wac_KeywordUsage(int number) {
    const WacKeyword& keyword = wac_Keywords()[static_cast<size_t>(number)];
    std::string usage = "  " + std::string(keyword.name) + " (";
    for (int i = 0; i < keyword.Count(); ++i) usage += std::string(i ? ", " : "") + wac_TypeNames[keyword.types[i]];
    return usage + ")";
}
