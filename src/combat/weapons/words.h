// Reading the values of definition files ("ammo.def", "weapon.def"): numbers in the simulation's units, and words that
// stand for bits or numbers.
#pragma once
#include "core/math/fixed.h"
#include "core/text/names.h"
#include "game/ticks.h"
#include <cmath>
#include <cstdlib>

struct WordRow {
    const char* word;
    uint32_t value;
};

// Null: none of them, in any case.
template <size_t N> const WordRow* word_Find(const WordRow (&rows)[N], const char* word) {
    for (const WordRow& row : rows)
        if (name_Same(row.word, word)) return &row;
    return nullptr;
}

// Digits up to the first other character, with a sign or without; 0 when there are none.
inline int word_Int(const char* text) { return static_cast<int>(std::strtoll(text, nullptr, 10)); }
inline float word_Float(const char* text) {
    float value = std::strtof(text, nullptr);
    return std::isfinite(value) ? value : 0;
}

inline Angle word_Degrees(const char* text) {
    double degrees = std::strtod(text, nullptr);
    return std::isfinite(degrees) ? static_cast<Angle>(static_cast<int64_t>(std::fmod(degrees, 360) * ANGLE_DEGREE))
                                  : 0;
}
// Of seconds; no sign.
inline int word_Ticks(const char* text) {
    return static_cast<int>((int64_t{math_ParseFixed(text)} * TICKS_PER_SECOND + 0x8000) >> 16);
}
