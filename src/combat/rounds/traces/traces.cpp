#include "combat/rounds/traces/traces.h"
#include "core/log/assert.h"
#include "game/game.h"
#include "world/objects/dcb/poses.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/sides.h"
#include "world/sim/collide/hulls.h"
#include "world/sim/near/proximity.h"
#include "world/terrain/ground.h"
#include <algorithm>

static constexpr Fixed COMRADE_RANGE = 3 * FIXED_ONE;   // one's own side is not in the way so close

int trace_SetupSegment(TraceSegment* segment, FixedVec start, FixedVec end, Fixed inflation) {
    *segment = {};
    segment->inflation = inflation;
    return segment->Set(start, end) ? 0 : 1;
}

// Its direction stays, however short it gets.
static void EndAt(TraceSegment* segment, DCB* object, Fixed distance) {
    FixedVec direction = segment->direction;
    segment->Set(segment->start, segment->At(distance));
    segment->direction = direction;
    segment->hit = true;
    segment->hit_dcb = object;
}

// --- By hulls

static bool IsPassedOver(const DCB* object, const TraceSegment& segment, Flagged flagged) {
    if (!object->item || object->flags & DCB_HIDDEN || !object->size || segment.Ignores(object)) return true;
    if (object->flags & DCB_NO_TARGET && flagged == WITHOUT_FLAGGED) return true;
    return object->parent && (object->parent == segment.ignored[0] || object->parent == segment.ignored[1]);
}

// People are spheres here. The dead lie below theirs.
static bool IsInTheWay(const DCB* person, FixedVec middle, Fixed along, const TraceSegment& segment) {
    bool comrade = AreComrades(segment.ignored[0], person) && along < COMRADE_RANGE;
    if (comrade || along < 0 || person->flags & DCB_DEAD) return false;
    Fixed radius = person->size + std::max(segment.inflation, 0);
    return segment.BoxTouches(middle, radius) && segment.LineTouches(middle, radius);
}

static void TestObject(DCB* object, TraceSegment* segment) {
    Fixed inflation = std::max(segment->inflation, 0), reach = dcb_GetReach(object) + inflation;
    FixedVec middle = object->pose.position;
    if (!segment->BoxTouches(middle, reach) || !segment->LineTouches(middle, reach)) return;
    dcb_GetCenterPoint(&middle, object);
    Fixed along = math_Dot(middle - segment->start, segment->direction);
    bool hit = object->item->kind == KIND_PERSON ? IsInTheWay(object, middle, along, *segment)
                                                 : hull_TouchesSegment(object, segment->start, segment->end, inflation);
    if (hit) EndAt(segment, object, std::clamp(along, 0, segment->length));
}

TestResult trace_SegmentVsObjects(DCB* const* objects, int count, TraceSegment* segment, Flagged flagged) {
    ASSERT(segment->IsSetUp());
    segment->ClearHit();
    for (DCB* object : std::span(objects, static_cast<size_t>(count)))
        if (!IsPassedOver(object, *segment, flagged)) TestObject(object, segment);
    return segment->hit ? TEST_HIT : TEST_CLEAR;
}

TestResult trace_SegmentVsPool(int pool, TraceSegment* segment, Flagged flagged) {
    std::vector<DCB*> near = sim_FindAlong(pool, segment->start, segment->end, std::max(segment->inflation, 0));
    return trace_SegmentVsObjects(near.data(), static_cast<int>(near.size()), segment, flagged);
}

// --- By polygons and bones

static TestResult TraceModels(TraceSegment* segment, int pool, Sides sides) {
    HitSegment exact;
    static_cast<Segment&>(exact) = *segment;
    bool bones = pool == POOL_PEOPLE && sides == BOTH_SIDES;
    if ((bones ? rounds_HitTestPeople(&exact, 0) : rounds_HitTestObjects(pool, &exact, sides)) == TEST_CLEAR)
        return TEST_CLEAR;
    EndAt(segment, exact.hit_dcb, std::max(exact.hit_distance, 0));
    segment->hit_flags = exact.hit_flags;
    segment->hit_material = exact.hit_material;
    segment->hit_subowner = exact.hit_subowner;
    segment->hit_ssubowner = exact.hit_ssubowner;
    return TEST_HIT;
}

TestResult geo_TracePoolModels(TraceSegment* segment, int pool) { return TraceModels(segment, pool, FRONT_SIDES); }
TestResult geo_TracePoolModelsEx(TraceSegment* segment, int pool) { return TraceModels(segment, pool, BOTH_SIDES); }

DCB* trace_FindHitObject(const DCB* shooter, FixedVec from, FixedVec* to, Flagged flagged) {
    TraceSegment segment;
    if (trace_SetupSegment(&segment, from, *to, 0)) return nullptr;
    segment.ignored[0] = shooter;
    segment.ignored[1] = shooter ? shooter->mounted_on : nullptr;
    segment.ignored[2] = segment.ignored[1] ? segment.ignored[1]->parent : nullptr;
    DCB* found = nullptr;
    // Every hit shortens the segment, so a later one is a nearer one.
    for (int pool : {POOL_STATIC, POOL_MOVING, POOL_PEOPLE}) {
        bool exact = pool == POOL_PEOPLE || game_DebugFlags & DEBUG_TRACE_MODELS;
        if ((exact ? geo_TracePoolModelsEx(&segment, pool) : trace_SegmentVsPool(pool, &segment, flagged)) == TEST_HIT)
            found = segment.hit_dcb;
    }
    if (found) *to = segment.end;
    return found;
}

DCB* trace_FindHitObjectPlain(const DCB* shooter, FixedVec from, FixedVec* to) {
    return trace_FindHitObject(shooter, from, to, WITHOUT_FLAGGED);
}

DCB* trace_FirstObjectHit(FixedVec from, FixedVec to) {
    TraceSegment segment;
    if (trace_SetupSegment(&segment, from, to, 0)) return nullptr;
    geo_TracePoolModels(&segment, POOL_STATIC);
    geo_TracePoolModels(&segment, POOL_MOVING);   // the segment is shorter now, so what it meets is nearer
    return segment.hit_dcb;
}

// --- Paths and sight

static bool IsGroundClear(FixedVec from, FixedVec to, Fixed lift) {
    from.z -= lift;
    to.z -= lift;
    return polytrn.heights.empty() || polytrn_LineOfSight(from, to);
}

// In a cellar or a tunnel, where the ground does not count.
static bool IsUnderground(FixedVec point) { return point.z < polytrn_GetSampleHeight(point.x, point.y); }

static bool AreBothCarried(const DCB* a, const DCB* b) { return a && b && a->flags & b->flags & DCB_CARRIED; }

// False: too short for anything to be in the way.
static bool SetUpBetween(TraceSegment* segment, const DCB* a, const DCB* b, FixedVec from, FixedVec to, Fixed lift) {
    if (trace_SetupSegment(segment, from, to, lift)) return false;
    auto held = [](const DCB* object) {
        return !object ? nullptr : object->mounted_on ? object->mounted_on : object->carried;
    };
    std::ranges::copy(std::initializer_list<const DCB*>{a, b, held(a), held(b)}, segment->ignored);
    return true;
}

bool trace_TerrainSight(const DCB* a, const DCB* b, FixedVec from, FixedVec to, Fixed lift) {
    return AreBothCarried(a, b) || IsUnderground(from) || IsUnderground(to) || IsGroundClear(from, to, lift);
}

bool trace_IsPathClear(const DCB* a, const DCB* b, FixedVec from, FixedVec to, Fixed lift) {
    bool overGround =
        a && b ? AreBothCarried(a, b) || IsGroundClear(from, to, lift) : trace_TerrainSight(a, b, from, to, lift);
    if (!overGround) return false;
    TraceSegment segment;
    if (!SetUpBetween(&segment, a, b, from, to, lift)) return true;
    return trace_SegmentVsPool(POOL_STATIC, &segment, WITHOUT_FLAGGED) == TEST_CLEAR &&
           trace_SegmentVsPool(POOL_MOVING, &segment, WITHOUT_FLAGGED) == TEST_CLEAR;
}

bool trace_AimPathClear(const DCB* a, const DCB* b) {
    FixedVec from, to;
    dcb_GetAimPoint(&from, a);
    dcb_GetAimPoint(&to, b);
    return trace_IsPathClear(a, b, from, to, 0);
}

bool trace_ObjectSight(const DCB* a, const DCB* b, FixedVec from, FixedVec to, Fixed lift, SightKinds kinds) {
    TraceSegment segment;
    if (!a || !SetUpBetween(&segment, a, b, from, to, lift)) return true;
    for (DCB* object : std::span(a->nearby, static_cast<size_t>(a->nearby_count))) {
        if (!object->item || (kinds == ONLY_BUILDINGS && object->item->kind != KIND_BUILDING)) continue;
        if (trace_SegmentVsObjects(&object, 1, &segment, kinds == ALL_KINDS ? WITH_FLAGGED : WITHOUT_FLAGGED) ==
            TEST_HIT)
            return false;
    }
    return true;
}

bool trace_LineOfSight(const DCB* a, const DCB* b, FixedVec from, FixedVec to, Fixed lift, SightKinds kinds) {
    return trace_TerrainSight(a, b, from, to, lift) && trace_ObjectSight(a, b, from, to, lift, kinds);
}
