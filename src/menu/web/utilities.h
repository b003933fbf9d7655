// Small routines that the web client and the menu windows share.
// The game itself does not call web_UrlDecode.
#pragma once
#include <algorithm>
#include <cstdint>
#include <string>
#include <string_view>

bool web_ReadLocalFile(std::string_view name, std::string* text);   // in the game's search order
uint32_t web_Crc32(std::string_view bytes);

// In any letter case: * any run, + one or more, ? one character, # a digit, @ a letter. The text only has to begin so.
bool web_WildcardMatch(std::string_view text, std::string_view pattern);

std::string web_UrlEncode(std::string_view text);   // all but letters, digits and "-._~" as %XX
std::string web_UrlDecode(std::string_view text);

// From where the name stands in the text, in any letter case; empty: nowhere. For an address's options such as
// "external_browser=1"; a header is found by its line.
std::string_view web_FindHeaderValue(std::string_view text, std::string_view name);

// `compare` gives less than, exactly or more than 0. Equal records keep their order.
template <typename Records, typename Compare> void web_QuickSort(Records& records, Compare compare) {
    std::stable_sort(records.begin(), records.end(), [&](const auto& a, const auto& b) { return compare(a, b) < 0; });
}
