#include "core/bytes/crc.h"
#include <array>

static constexpr auto TABLE = [] {
    std::array<uint32_t, 256> table{};
    for (uint32_t i = 0; i < 256; ++i) {
        uint32_t c = i << 24;
        for (int bit = 0; bit < 8; ++bit) c = c & 0x80000000 ? c << 1 ^ 0x04C11DB7 : c << 1;
        table[i] = c;
    }
    return table;
}();

uint32_t crc_Continue(uint32_t crc, const void* data, size_t size) {
    auto* bytes = static_cast<const uint8_t*>(data);
    for (size_t i = 0; i < size; ++i) crc = crc << 8 ^ TABLE[crc >> 24 ^ bytes[i]];
    return crc;
}

uint32_t crc_Compute(const void* data, size_t size) { return crc_Continue(CRC_START, data, size); }
