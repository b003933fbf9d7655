// Permutations: the concrete stage setup of a mode word. The first use of a mode tries its formulations on the device
// until one validates; the answer is kept until all materials are freed.
#pragma once
#include "gfx/ghw/material/material.h"

inline constexpr int MAX_PERMUTATIONS = 1024;

namespace Ghw {

// Null when the cache is full. The pointers stay good until FreeAllPermutations.
const GhwPermutation* FindPermutation(int mode);
const GhwPermutation* FindPermutation2(int mode, int code);
const GhwPermutation* FindCustomPermutation(const GhwStageSetup* setup);
void FreeAllPermutations();

// The searches behind them. They leave the accepted setup on the device.
GhwStageSetup BuildPermutation(int mode);
GhwStageSetup BuildPermutation2(int mode, int code);

}   // namespace Ghw
