#include "core/bytes/crc.h"
#include <array>

// Row k holds what a byte becomes after k more zero bytes: eight bytes then take eight lookups that do not wait for
// each other.
static constexpr auto TABLES = [] {
    std::array<std::array<uint32_t, 256>, 8> tables{};
    for (uint32_t i = 0; i < 256; ++i) {
        uint32_t c = i << 24;
        for (int bit = 0; bit < 8; ++bit) c = c & 0x80000000 ? c << 1 ^ 0x04C11DB7 : c << 1;
        tables[0][i] = c;
    }
    for (size_t k = 1; k < 8; ++k)
        for (size_t i = 0; i < 256; ++i) tables[k][i] = tables[k - 1][i] << 8 ^ tables[0][tables[k - 1][i] >> 24];
    return tables;
}();

uint32_t crc_Continue(uint32_t crc, const void* data, size_t size) {
    auto* b = static_cast<const uint8_t*>(data);
    for (; size >= 8; size -= 8, b += 8) {
        crc = TABLES[7][crc >> 24 ^ b[0]] ^ TABLES[6][(crc >> 16 & 255) ^ b[1]] ^ TABLES[5][(crc >> 8 & 255) ^ b[2]] ^
              TABLES[4][(crc & 255) ^ b[3]] ^ TABLES[3][b[4]] ^ TABLES[2][b[5]] ^ TABLES[1][b[6]] ^ TABLES[0][b[7]];
    }
    for (; size > 0; --size, ++b) crc = crc << 8 ^ TABLES[0][crc >> 24 ^ *b];
    return crc;
}

uint32_t crc_Compute(const void* data, size_t size) { return crc_Continue(CRC_START, data, size); }
