#include "worldrender/effects/trails/trails.h"

// PENDING: the trails and their ribbons
Trail* trail_Alloc(int) { return nullptr; }
void trail_AddPoint(Trail*, FixedVec) {}
void trail_End(Trail*) {}
