// What the simulation tells the cache of the ground's pictures (detailcache.h).
// Safe without a device.
#pragma once
#include "core/math/fixed.h"

// The ground's look has changed in this rectangle of the world: the tiles over it are painted anew when next seen.
void polytrn_InvalidateDetailArea(Fixed west, Fixed south, Fixed east, Fixed north);

// What stands for ever has its shadow in those pictures. Something of this radius looks otherwise now, or is gone.
inline constexpr int SHADOW_LENGTH_MOST = 4;   // times the height of what casts it, however low the sun is
void polytrn_InvalidateShadow(FixedVec at, Fixed radius);
