/*
 * Converts 16-byte identifiers to and from hex text, with one table, PLACES, giving the byte order
 * for both directions.
 */
#include "vexa/text/guid.h"
#include "core/text/format.h"

// Where each byte of the text form lies.
static constexpr int PLACES[16] = {3, 2, 1, 0, 5, 4, 7, 6, 8, 9, 10, 11, 12, 13, 14, 15};

VexaGuid VexaGuid::FromParts(uint32_t data1, uint16_t data2, uint16_t data3, std::array<uint8_t, 8> data4) {
    // Goes through text so that FromText alone places the bytes; it skips the spaces that HexDump
    // puts in.
    return FromText(text_Format("%8.8X%4.4X%4.4X", data1, data2, data3) + VexaStr::HexDump(data4));
}

VexaGuid VexaGuid::FromText(VexaText text) {
    VexaGuid guid;
    int digits = 0;
    for (char c : text) {
        int digit = c >= '0' && c <= '9'   ? c - '0'
                    : c >= 'A' && c <= 'F' ? c - 'A' + 10
                    : c >= 'a' && c <= 'f' ? c - 'a' + 10
                                           : -1;
        if (digit < 0) continue;
        // Digits beyond 32 are ignored; with fewer, the bytes not reached stay 0.
        if (digits == 32) break;
        uint8_t& byte = guid.bytes[static_cast<size_t>(PLACES[digits++ / 2])];
        // The first digit of a pair moves to the high half when the second arrives: "B0" ends in
        // bytes[3] as 0xB0.
        byte = static_cast<uint8_t>(byte << 4 | digit);
    }
    return guid;
}

std::string VexaGuid::ToText() const {
    std::string text;
    for (int i = 0; i < 16; ++i) {
        if (i == 4 || i == 6 || i == 8 || i == 10) text += '-';
        text += text_Format("%2.2X", bytes[static_cast<size_t>(PLACES[i])]);
    }
    return text;
}
