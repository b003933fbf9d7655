// Traces: is the way between two points clear, does one object see another, what would a shot hit first. They test
// convex hulls, not polygons, and keep no state. For AI, weapons, the HUD, sound and drawing.
// Safe without a device.
#pragma once
#include "combat/rounds/traces/hittest.h"

// A hit shortens it to the point where it passes the object's middle.
struct TraceSegment : Segment {
    Fixed inflation = 0;   // added to every radius and hull when above 0
};

// Objects with DCB_NO_TARGET: walls, fences, crates.
enum Flagged { WITHOUT_FLAGGED, WITH_FLAGGED };
// What blocks a line of sight. Only with ALL_KINDS do flagged objects.
enum SightKinds { ONLY_BUILDINGS, ALL_KINDS };

int trace_SetupSegment(TraceSegment* segment, FixedVec start, FixedVec end, Fixed inflation);   // 1: too short
TestResult trace_SegmentVsObjects(DCB* const* objects, int count, TraceSegment* segment, Flagged flagged);
TestResult trace_SegmentVsPool(int pool, TraceSegment* segment, Flagged flagged);

// Things and people, not the ground; `to` is moved to the hit. Null: none.
DCB* trace_FindHitObject(const DCB* shooter, FixedVec from, FixedVec* to, Flagged flagged);
DCB* trace_FindHitObjectPlain(const DCB* shooter, FixedVec from, FixedVec* to);
DCB* trace_FirstObjectHit(FixedVec from, FixedVec to);   // static or moving, by the polygons that face `from`

// The objects at both ends may be null. `lift` lowers both points for the ground's test, and inflates the objects.
bool trace_IsPathClear(const DCB* a, const DCB* b, FixedVec from, FixedVec to, Fixed lift);   // ground and all things
bool trace_AimPathClear(const DCB* a, const DCB* b);
// The ground, and only what is on a's nearby list.
bool trace_LineOfSight(const DCB* a, const DCB* b, FixedVec from, FixedVec to, Fixed lift, SightKinds kinds);
bool trace_TerrainSight(const DCB* a, const DCB* b, FixedVec from, FixedVec to, Fixed lift);
bool trace_ObjectSight(const DCB* a, const DCB* b, FixedVec from, FixedVec to, Fixed lift, SightKinds kinds);

// By the polygons of a pool's models: the first with front sides only, the second with both, and people by their
// bones. They shorten the segment to the very hit.
TestResult geo_TracePoolModels(TraceSegment* segment, int pool);
TestResult geo_TracePoolModelsEx(TraceSegment* segment, int pool);
