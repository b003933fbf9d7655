// 16-byte identifiers: every protocol has one, and only programs with the same one see each other.
// The game itself does not call ToText.
#pragma once
#include "vexa/text/str.h"
#include <array>

struct VexaGuid {
    std::array<uint8_t, 16> bytes{};   // as they travel: the first three parts little-endian, then eight bytes

    static VexaGuid FromParts(uint32_t data1, uint16_t data2, uint16_t data3, std::array<uint8_t, 8> data4);
    static VexaGuid FromText(VexaText text);   // pairs of hex digits; whatever stands between them is skipped
    std::string ToText() const;                // "B074D646-81F9-475F-92DA-DEA7247F1468"
    bool IsNull() const { return *this == VexaGuid{}; }
    auto operator<=>(const VexaGuid&) const = default;
};
