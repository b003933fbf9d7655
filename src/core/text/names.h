// Names that people write, of files, keys, models and the like: compared without regard to the case of A to Z.
#pragma once
#include <string_view>

constexpr char name_Lower(char c) { return c >= 'A' && c <= 'Z' ? static_cast<char>(c + 32) : c; }
bool name_Same(std::string_view a, std::string_view b);
bool name_Begins(std::string_view name, std::string_view beginning);
bool name_Before(std::string_view a, std::string_view b);   // for sorted lists

struct NameOrder {   // the same for std::map
    bool operator()(std::string_view a, std::string_view b) const { return name_Before(a, b); }
};
