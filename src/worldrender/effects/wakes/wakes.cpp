#include "worldrender/effects/wakes/wakes.h"
#include <algorithm>

WakeRing wake_Rings[WAKE_RINGS];

static constexpr int FULL_AGE = 11, LAST_AGE = 31;   // ticks
static constexpr Fixed GRID = 2 * FIXED_ONE;

void wake_Add(Fixed x, Fixed y, float intensity) {
    if (WakeRing* ring = wake_FindFree()) wake_Start(ring, x & ~(GRID - 1), y & ~(GRID - 1), intensity);
}

WakeRing* wake_FindFree() {
    for (WakeRing& ring : wake_Rings)
        if (!ring.in_use) return &ring;
    return nullptr;
}

void wake_Start(WakeRing* ring, Fixed x, Fixed y, float intensity) {
    *ring = {.in_use = true, .x = x, .y = y, .intensity = intensity};
}

void wake_Tick() {
    WakeRing* kept = wake_Rings;
    for (WakeRing ring : wake_Rings) {
        if (!ring.in_use || ring.age >= LAST_AGE) continue;
        if (ring.age < FULL_AGE)
            ring.alpha = ring.intensity * static_cast<float>(ring.age + 1) / (FULL_AGE + 1);
        else
            ring.alpha = ring.intensity * static_cast<float>(LAST_AGE - ring.age) / (LAST_AGE - FULL_AGE);
        ++ring.age;
        *kept++ = ring;
    }
    std::fill(kept, wake_Rings + WAKE_RINGS, WakeRing{});
}
