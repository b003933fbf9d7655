// What the simulation tells the cache of the ground's pictures (detailcache.h).
// Safe without a device.
#pragma once
#include "core/math/fixed.h"

// The ground's look has changed in this rectangle of the world: the tiles over it are painted anew when next seen.
void polytrn_InvalidateDetailArea(Fixed west, Fixed south, Fixed east, Fixed north);
