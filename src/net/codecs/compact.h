// Compact values: 32 bits in 16, for positions and motion in messages. The steps grow with the value.
//
//     | bit 0: sign | 1 to 3: shift - 1 | 4 to 15: the mantissa, in place |
#pragma once
#include <cstdint>

uint16_t net_PackValue16(int32_t value);
int32_t net_UnpackValue16(uint16_t packed);
