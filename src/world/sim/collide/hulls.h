// Points, spheres and segments against the solid parts of one object: convex hulls, each a box and its planes.
// What stands around an object is found first (near/proximity.h); these do the exact test.
#pragma once
#include "world/sim/collide/parts.h"
#include "world/sim/collide/traces.h"
#include <span>

struct HullHit {
    int part = -1;        // collision object
    Fixed distance = 0;   // along the segment, as a fraction of it
};

// The first hull that the segment enters from outside. A segment that begins inside one does not hit that one.
bool hull_TraceSegment(DCB* object, FixedVec from, FixedVec to, HullHit* hit);

// Does any of the segment lie in a hull, or within `inflation` of its planes?
bool hull_TouchesSegment(DCB* object, FixedVec from, FixedVec to, Fixed inflation);

// Moves spheres out of whatever they touch. All those of a vehicle go at once: few of a house's hulls are near any.
struct PushedSphere {
    FixedVec center;
    Fixed radius = 0;
    // The answers.
    FixedVec push;   // how far, in the world
    bool touches = false;
    uint32_t kinds = 0;   // bit n for every VolumeKind n that it touched
};
void hull_PushSpheres(DCB* object, std::span<PushedSphere> spheres, TraceKind trace);

// Numbers of the rooms (VOLUME_ROOM) that hold the point, or come within the radius of it, as a bit mask.
uint32_t hull_FindRooms(DCB* object, FixedVec point, Fixed radius);
