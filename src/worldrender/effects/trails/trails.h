// Trails: the ribbons behind tracers and rockets. A round takes one, gives it its position each tick and ends it; the
// ribbon then shrinks away and frees itself. Owns 256 of them, ticked after the world. Drawing is in ribbons.h.
// A trail that could not be had is null, and every call accepts null. After trail_End the holder lets go of it.
// Safe without a device.
#pragma once
#include "core/math/fixed.h"

struct Trail;

// Ammunition files give the number; one that is not listed looks like TRAIL_RED.
enum TrailType : int {
    TRAIL_RED = 1,
    TRAIL_GREEN = 2,
    TRAIL_SMOKE_WIDE = 3,
    TRAIL_SMOKE = 4,
    TRAIL_SMOKE_THIN = 5,
    TRAIL_RED_SHORT = 6,
    TRAIL_GREEN_SHORT = 7,
    TRAIL_LASER = 8,
    TRAIL_HEAT_RED = 9,   // mostly a shimmer of the air
    TRAIL_HEAT_GREEN = 10,
    TRAIL_RED_FINE = 11,
    TRAIL_GREEN_FINE = 12,
};

void trail_Init();              // at a mission's start: frees them all
Trail* trail_Alloc(int type);   // null when all are in use
// The first position is not kept, and the ribbon shows from the fourth.
void trail_AddPoint(Trail* trail, FixedVec position);
void trail_End(Trail* trail);
void trail_Tick();   // rests in a pause
void trail_FreeBuffers();
