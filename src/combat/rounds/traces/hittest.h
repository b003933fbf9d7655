// Hit tests: the exact polygon of a model, or the bone of a person, that a segment meets first. For rounds, thrown
// things and whoever needs the very spot; traces.h has the cheaper questions.
// They read the proximity lists, so they know the world as of the start of this tick.
// The game itself does not call rounds_HitTestOne and rounds_DumpHitSegment.
#pragma once
#include "core/math/fixed.h"
#include <cstdio>

struct DCB;

inline constexpr Fixed SHORTEST_SEGMENT = 16;

// What both kinds of segment, this one and TraceSegment, begin with.
struct Segment {
    FixedVec start, end;
    FixedVec direction;   // 16.16, of length 1
    Fixed length = 0;
    FixedVec low, high;   // the box round it
    const DCB* ignored[4] = {};

    uint32_t hit_flags = 0;   // CFaceFlags
    int hit_material = 0;     // SurfaceType
    bool hit = false;
    Fixed hit_distance = 0;
    DCB* hit_dcb = nullptr;
    int hit_subowner = -1;   // model part or bone
    int hit_ssubowner = 0;   // polygon of the part

    bool Set(FixedVec from, FixedVec to);                      // false: too short to have a direction
    bool IsSetUp() const { return direction != FixedVec{}; }   // also when a hit at its start has left no length
    void ClearHit();
    bool Ignores(const DCB* object) const;
    FixedVec At(Fixed distance) const;
    bool BoxTouches(FixedVec center, Fixed radius) const;
    bool LineTouches(FixedVec center, Fixed radius) const;   // the whole line, beyond the ends too
};

struct HitSegment : Segment {
    uint32_t flags = 0;   // AmmoFlag
    int last_part = 0;    // the lowest bone that was met: it decides the damage
};

// The results of the tests. Mind that a hit is 0.
enum TestResult { TEST_HIT = 0, TEST_CLEAR = 1 };
enum Sides { FRONT_SIDES, BOTH_SIDES };

int rounds_HitSegmentSetup(HitSegment* segment, FixedVec start, FixedVec end);   // 1: too short, and not set up

// `pool` is POOL_PEOPLE, POOL_MOVING or POOL_STATIC. These three forget the segment's earlier hit.
TestResult rounds_HitTestObjects(int pool, HitSegment* segment, Sides sides);
TestResult rounds_HitTestOne(DCB* object, HitSegment* segment, Sides sides);
TestResult rounds_HitTestPeople(HitSegment* segment, Fixed extraRadius);   // the first in the pool, not the nearest
void rounds_HitTestModel(DCB* object, HitSegment* segment, Sides sides);   // replaces only a farther hit
TestResult rounds_HitTestBones(DCB* person, HitSegment* segment, Fixed extraRadius);
// Static and moving objects, the nearer hit winning.
TestResult rounds_HitTestThings(HitSegment* segment, Sides sides);
// These two set hit_distance alone.
TestResult rounds_HitTestTerrain(HitSegment* segment);
TestResult rounds_WaterCrossing(HitSegment* segment);

// The first static or moving object on the way, with `to` moved there; null leaves it.
DCB* rounds_HitTestSegment(const DCB* ignored, FixedVec from, FixedVec* to);

FixedVec rounds_GetHitNormal(const Segment& segment);        // of the polygon, in the world; zero without one
void rounds_BounceOffNormal(DCB* object, FixedVec normal);   // turns the velocity of what struck such a surface
// The same for what struck the segment's polygon of `struck`; it gives the normal. Without one the object stops dead.
void rounds_BounceOrdnance(DCB* object, const HitSegment& segment, const DCB* struck, FixedVec* normal);

void rounds_DumpHitSegment(std::FILE* file, const HitSegment& segment);   // a line for each value
