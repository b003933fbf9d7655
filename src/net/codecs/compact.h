// Compact values: 32 bits in 16, for positions and motion in messages. The steps grow with the value.
//
//     | bit 0: sign | 1 to 3: shift - 1 | 4 to 15: the mantissa, in place |
// The game itself does not call net_CanPackVector16.
#pragma once
#include "core/math/fixed.h"

uint16_t net_PackValue16(int32_t value);
int32_t net_UnpackValue16(uint16_t packed);

// Does it come back within a quarter of a metre? From `base`, when one is given.
bool net_CanPackVector16(const FixedVec* position, const FixedVec* base);
