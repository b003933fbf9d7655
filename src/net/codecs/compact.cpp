#include "net/codecs/compact.h"
#include <algorithm>
#include <bit>
#include <cstdlib>

static constexpr uint32_t MANTISSA = 0xFFF0, SHIFT = 0xE, SIGN = 0x1;
static constexpr int64_t ERROR_MOST = FIXED_ONE / 4 - 1;

uint16_t net_PackValue16(int32_t value) {
    auto magnitude = static_cast<uint32_t>(value < 0 ? ~value : value);
    int highest = static_cast<int>(std::bit_width(magnitude)) - 1;
    uint32_t shift = highest < 15 ? 1 : static_cast<uint32_t>(highest - 15) | 1;
    uint32_t rounded = std::min((magnitude + (8u << shift)) >> shift, 0xFFFFu);
    return static_cast<uint16_t>((rounded & MANTISSA) | (shift & SHIFT) | (value < 0 ? SIGN : 0));
}

int32_t net_UnpackValue16(uint16_t packed) {
    auto magnitude = static_cast<int32_t>((packed & MANTISSA) << ((packed & SHIFT) | 1));
    return packed & SIGN ? ~magnitude : magnitude;
}

bool net_CanPackVector16(const FixedVec* position, const FixedVec* base) {
    if (!position) return false;
    FixedVec way = base ? *position - *base : *position;
    int64_t error = 0;
    for (Fixed axis : {way.x, way.y, way.z})
        error += std::abs(int64_t{axis} - net_UnpackValue16(net_PackValue16(axis)));
    return error <= ERROR_MOST;
}
