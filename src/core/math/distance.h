// Distances between places that may lie farther apart than a 16.16 difference can say.
#pragma once
#include "core/math/fixed.h"
#include <algorithm>
#include <cstdlib>

inline constexpr Fixed DISTANCE_MOST = 32767 * FIXED_ONE;

// Over the ground, at most DISTANCE_MOST.
inline Fixed math_Distance2D(FixedVec a, FixedVec b) {
    auto apart = [](Fixed p, Fixed q) {
        return static_cast<Fixed>(std::min<int64_t>(std::abs(int64_t{p} - q), DISTANCE_MOST));
    };
    return std::min(math_Length2D(apart(a.x, b.x), apart(a.y, b.y)), DISTANCE_MOST);
}
