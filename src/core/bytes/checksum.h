// The quick checksum of pictures and terrain data.
#pragma once
#include <cstddef>
#include <cstdint>

// The sum of the bytes of the first half.
inline uint32_t util_SumFirstHalf(const void* data, size_t size) {
    auto* bytes = static_cast<const uint8_t*>(data);
    uint32_t sum = 0;
    for (size_t i = 0; i < size / 2; ++i) sum += bytes[i];
    return sum;
}
