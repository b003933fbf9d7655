/*
 * Compares names character by character with A to Z folded; name_Same tests the lengths and leaves
 * the rest to name_Begins.
 */
#include "core/text/names.h"
#include <algorithm>

bool name_Same(std::string_view a, std::string_view b) { return a.size() == b.size() && name_Begins(a, b); }

bool name_Begins(std::string_view name, std::string_view beginning) {
    return name.size() >= beginning.size() && std::equal(beginning.begin(), beginning.end(), name.begin(),
                                                         [](char a, char b) { return name_Lower(a) == name_Lower(b); });
}

bool name_Before(std::string_view a, std::string_view b) {
    auto before = [](char x, char y) {
        // Unsigned, so that bytes from 128 up sort after ASCII whether or not char is signed.
        return static_cast<unsigned char>(name_Lower(x)) < static_cast<unsigned char>(name_Lower(y));
    };
    return std::lexicographical_compare(a.begin(), a.end(), b.begin(), b.end(), before);
}
