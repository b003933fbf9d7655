// Points, spheres and segments against the solid parts of one object: convex hulls, each a box and its planes.
// What stands around an object is found first (near/proximity.h); these do the exact test.
#pragma once
#include "world/sim/collide/parts.h"
#include "world/sim/collide/traces.h"
#include <span>

struct HullHit {
    int part = -1;   // collision object
    int volume = -1;
    FixedVec normal;       // 16.16, world
    Fixed distance = 0;    // along the segment, as a fraction of it
    uint8_t surface = 0;   // of the part's faces
    uint32_t kinds = 0;    // of a sphere: bit n for every VolumeKind n that it touched
};

// The first hull that the segment enters from outside. A segment that begins inside one does not hit that one.
bool hull_TraceSegment(DCB* object, FixedVec from, FixedVec to, HullHit* hit);

// Does any of the segment lie in a hull, or within `inflation` of its planes?
bool hull_TouchesSegment(DCB* object, FixedVec from, FixedVec to, Fixed inflation);

// Moves a sphere out of whatever it touches: `push` is how far, in the world. `hit` may be null.
bool hull_PushSphere(DCB* object, FixedVec center, Fixed radius, FixedVec* push, HullHit* hit,
                     TraceKind trace = TRACE_PERSON);

// The same for all spheres of a vehicle at once: few of a house's hulls are near any of them.
struct PushedSphere {
    FixedVec center;
    Fixed radius = 0;
    // The answers.
    FixedVec push;
    bool touches = false;
    uint32_t kinds = 0;   // as in HullHit
};
void hull_PushSpheres(DCB* object, std::span<PushedSphere> spheres, TraceKind trace);

// Numbers of the rooms (VOLUME_ROOM) that hold the point, or come within the radius of it, as a bit mask.
uint32_t hull_FindRooms(DCB* object, FixedVec point, Fixed radius);
