#include "combat/rounds/traces/hittest.h"
#include "combat/weapons/ammo/ammodef.h"
#include "core/log/assert.h"
#include "world/env/environment.h"
#include "world/models/pose/person.h"
#include "world/objects/dcb/poses.h"
#include "world/sim/collide/parts.h"
#include "world/sim/near/proximity.h"
#include "world/terrain/ground.h"
#include "world/terrain/surfaces.h"
#include <algorithm>
#include <cstdlib>

static constexpr uint32_t UNTOUCHABLE = DCB_HIDDEN | DCB_IMMUNE;

// --- Segments

bool Segment::Set(FixedVec from, FixedVec to) {
    start = from;
    end = to;
    length = math_Length(to - from);
    FixedBox box = sim_BoxOf(from, to);
    low = box.min;
    high = box.max;
    ClearHit();
    if (length < SHORTEST_SEGMENT) return false;
    direction = math_Normalized(to - from);
    return true;
}

void Segment::ClearHit() {
    hit = false;
    hit_distance = length;
    hit_dcb = nullptr;
    hit_subowner = -1;
}

bool Segment::Ignores(const DCB* object) const { return std::ranges::find(ignored, object) != std::end(ignored); }

FixedVec Segment::At(Fixed distance) const { return start + math_Scale(direction, distance); }

bool Segment::BoxTouches(FixedVec center, Fixed radius) const {
    auto touches = [radius](int64_t at, Fixed from, Fixed to) { return at + radius >= from && at - radius <= to; };
    return touches(center.x, low.x, high.x) && touches(center.y, low.y, high.y) && touches(center.z, low.z, high.z);
}

bool Segment::LineTouches(FixedVec center, Fixed radius) const {
    FixedVec off = center - At(math_Dot(center - start, direction));
    if (std::max({std::abs(off.x), std::abs(off.y), std::abs(off.z)}) > radius) return false;
    auto square = [](int64_t v) { return static_cast<uint64_t>(v * v); };
    return square(off.x) + square(off.y) + square(off.z) <= square(radius);
}

int rounds_HitSegmentSetup(HitSegment* segment, FixedVec start, FixedVec end) {
    *segment = {};
    return segment->Set(start, end) ? 0 : 1;
}

static TestResult ResultOf(const Segment& segment) { return segment.hit ? TEST_HIT : TEST_CLEAR; }

// A gunner hits neither their gun nor the other guns of its vehicle.
static bool IsOfShootersSet(const DCB* object, const Segment& segment) {
    return object->group && segment.ignored[1] && object->group == segment.ignored[1]->group;
}

// --- Ground and water

TestResult rounds_HitTestTerrain(HitSegment* segment) {
    if (polytrn.heights.empty()) return TEST_CLEAR;
    FixedVec start = segment->start, end = segment->end, point;
    Fixed groundAtEnd = polytrn_GetGroundHeight(end.x, end.y);
    bool reported = polytrn_SegmentHitExt(start, end, &point) == 0;
    if (reported) segment->hit_distance = math_Length(point - start);
    if (end.z >= groundAtEnd) return reported ? TEST_HIT : TEST_CLEAR;
    if (reported && segment->hit_distance <= segment->length) return TEST_HIT;
    // The terrain tests whole metres and never the end, so slow rounds would sink into it.
    int64_t above = std::max(start.z - polytrn_GetGroundHeight(start.x, start.y), 0), below = groundAtEnd - end.z;
    segment->hit_distance = static_cast<Fixed>(segment->length * above / (above + below));
    return TEST_HIT;
}

TestResult rounds_WaterCrossing(HitSegment* segment) {
    Fixed level = envState.waterLevel;
    if (!level || segment->low.z >= level || segment->high.z <= level) return TEST_CLEAR;
    segment->hit_distance = math_Div(level - segment->start.z, segment->direction.z);
    return TEST_HIT;
}

// --- Models

static bool Overlap(const FixedBox& a, const FixedBox& b) {
    return a.min.x <= b.max.x && a.max.x >= b.min.x && a.min.y <= b.max.y && a.max.y >= b.min.y && a.min.z <= b.max.z &&
           a.max.z >= b.min.z;
}

// Positive in front of the face.
static int64_t HeightOver(const CVertex& plane, FixedVec p) {
    return ((int64_t{plane.x} * p.x + int64_t{plane.y} * p.y + int64_t{plane.z} * p.z) >> 14) + plane.w * 256;
}

static bool CanHit(const CFace& face, const HitSegment& segment, bool fromFront, Sides sides) {
    if (face.flags & CFACE_NOT_HIT || (face.surface == TSD_FOLIAGE && segment.flags & AMMO_IGNORE_FOLIAGE))
        return false;
    return fromFront || face.flags & CFACE_TWO_SIDED || (sides == BOTH_SIDES && !(face.flags & CFACE_FRONT_ONLY));
}

// `a` and `b` are the segment's ends in the part's frame.
static void TestPart(DCB* object, const CModel& model, int index, FixedVec a, FixedVec b, HitSegment* segment,
                     Sides sides) {
    const CObject& part = model.objects[static_cast<size_t>(index)];
    FixedBox box = sim_BoxOf(a, b);
    for (int i = 0; i < part.faceCount; ++i) {
        const CFace& face = model.faces[static_cast<size_t>(part.firstFace + i)];
        if (!Overlap(face.bounds, box)) continue;
        const CVertex& plane = model.normals[static_cast<size_t>(part.firstNormal + face.normal)];
        int64_t from = HeightOver(plane, a), to = HeightOver(plane, b);
        if ((from > 0) == (to > 0) || !CanHit(face, *segment, from > 0, sides)) continue;
        auto share = [&](int64_t whole) { return static_cast<Fixed>(whole * from / (from - to)); };
        Fixed distance = share(segment->length);
        if (distance > segment->hit_distance) continue;
        FixedVec point = a + FixedVec{share(b.x - a.x), share(b.y - a.y), share(b.z - a.z)};
        if (!geo_PointInPolygon(point, face, model.vertices, part)) continue;
        segment->hit = true;
        segment->hit_flags = face.flags;
        segment->hit_material = face.surface;
        segment->hit_distance = distance;
        segment->hit_dcb = object;
        segment->hit_subowner = index;
        segment->hit_ssubowner = i;
    }
}

static FixedMatrix PartMatrix(DCB* object, const CModel& model, int part) {
    FixedMatrix matrix = sim_GetObjectMatrix(object), pose;
    if (sim_GetPartPose(object, model, part, &pose)) math_MulFixedMatrix(matrix, pose, &matrix);
    return matrix;
}

// A segment as a part of a model has it.
struct LocalSegment {
    FixedVec start, end;
    bool inBounds;
};

static LocalSegment ToLocal(const Segment& segment, const FixedMatrix& frame, Fixed scale, const CModel& model) {
    FixedMatrix inverse;
    math_InvertFixedScaled(frame, scale, &inverse);
    LocalSegment local;
    geo_TransformPoint(inverse, segment.start, &local.start);
    geo_TransformPoint(inverse, segment.end, &local.end);
    local.inBounds = Overlap(model.bounds, sim_BoxOf(local.start, local.end));
    return local;
}

void rounds_HitTestModel(DCB* object, HitSegment* segment, Sides sides) {
    ASSERT(segment->IsSetUp());
    const GpmModel* shown = sim_GetShownModel(object);
    if (!shown || !object->size || IsOfShootersSet(object, *segment)) return;
    const CModel& model = shown->collision;
    Fixed scale = dcb_GetScale(object);
    LocalSegment whole = ToLocal(*segment, sim_GetObjectMatrix(object), scale, model);
    bool hasDoors = object->first_fader >= 0;
    if (!whole.inBounds && !hasDoors) return;
    for (int i = 0; i < static_cast<int>(model.objects.size()); ++i) {
        if (i < 32 && object->hidden_parts >> i & 1) continue;
        LocalSegment local = hasDoors ? ToLocal(*segment, PartMatrix(object, model, i), scale, model) : whole;
        if (local.inBounds) TestPart(object, model, i, local.start, local.end, segment, sides);
    }
}

static bool CanBeHit(const DCB* object, const Segment& segment) {
    return object->item_index && !(object->flags & UNTOUCHABLE) && !segment.Ignores(object);
}

TestResult rounds_HitTestOne(DCB* object, HitSegment* segment, Sides sides) {
    segment->ClearHit();
    if (CanBeHit(object, *segment)) rounds_HitTestModel(object, segment, sides);
    return ResultOf(*segment);
}

static void TestPool(int pool, HitSegment* segment, Sides sides) {
    for (DCB* object : sim_FindAlong(pool, segment->start, segment->end, 0))
        if (CanBeHit(object, *segment)) rounds_HitTestModel(object, segment, sides);
}

TestResult rounds_HitTestObjects(int pool, HitSegment* segment, Sides sides) {
    segment->ClearHit();
    TestPool(pool, segment, sides);
    return ResultOf(*segment);
}

TestResult rounds_HitTestThings(HitSegment* segment, Sides sides) {
    rounds_HitTestObjects(POOL_STATIC, segment, sides);
    TestPool(POOL_MOVING, segment, sides);
    return ResultOf(*segment);
}

DCB* rounds_HitTestSegment(const DCB* ignored, FixedVec from, FixedVec* to) {
    HitSegment segment;
    if (rounds_HitSegmentSetup(&segment, from, *to)) return nullptr;
    segment.ignored[0] = ignored;
    if (rounds_HitTestThings(&segment, BOTH_SIDES) == TEST_HIT) *to = segment.At(segment.hit_distance);
    return segment.hit_dcb;
}

// --- People

// A bone's own sphere holds all of its part, and so much air: it is taken smaller.
static Fixed TestRadius(int bone, Fixed radius, Fixed extra) {
    constexpr int RIGHT_HAND = 15, LEFT_HAND = 16;
    constexpr Fixed MARGIN = FIXED_ONE / 20, LARGEST_HAND = 0x3000;
    auto size = static_cast<Fixed>(extra + MARGIN + int64_t{radius} * (bone == PART_HEAD ? 65 : 45) / 100);
    return bone == RIGHT_HAND || bone == LEFT_HAND ? std::min(size, LARGEST_HAND) : size;
}

TestResult rounds_HitTestBones(DCB* object, HitSegment* segment, Fixed extraRadius) {
    ASSERT(segment->IsSetUp());
    const PersonDcb* person = dcb_AsPerson(object);
    if (!person || !person->model || person->flags & DCB_HIDDEN || IsOfShootersSet(person, *segment)) return TEST_CLEAR;
    segment->ClearHit();
    const CModel& body = person->model->collision;
    Mat4 posed[MODEL_SUB_OBJECTS];
    person_PoseCollision(*person, body, posed);
    for (int bone = static_cast<int>(body.objects.size()) - 1; bone >= 0; --bone) {
        if (bone < 32 && person->hidden_parts >> bone & 1) continue;
        const CObject& part = person_GetPart(*person, bone);
        FixedVec centre = person_GetPartCentre(*person, posed, bone);
        Fixed along = math_Dot(centre - segment->start, segment->direction);
        if (along < 0 || along > segment->length) continue;
        if (!segment->LineTouches(centre, TestRadius(bone, part.radius, extraRadius))) continue;
        segment->last_part = bone;
        if (segment->hit) continue;
        segment->hit = true;
        segment->hit_flags = part.extra1;
        segment->hit_material = TSD_FLESH;
        segment->hit_distance = along - part.radius / 2;
        segment->hit_dcb = object;
        segment->hit_subowner = bone;
    }
    return ResultOf(*segment);
}

TestResult rounds_HitTestPeople(HitSegment* segment, Fixed extraRadius) {
    segment->ClearHit();
    for (DCB* person : sim_FindAlong(POOL_PEOPLE, segment->start, segment->end, extraRadius))
        if (CanBeHit(person, *segment) && rounds_HitTestBones(person, segment, extraRadius) == TEST_HIT) break;
    return ResultOf(*segment);
}

// --- Bouncing

FixedVec rounds_GetHitNormal(const Segment& segment) {
    DCB* object = segment.hit_dcb;
    const GpmModel* shown = object && !dcb_AsPerson(object) ? sim_GetShownModel(object) : nullptr;
    if (!shown || static_cast<size_t>(segment.hit_subowner) >= shown->collision.objects.size()) return {};
    const CModel& model = shown->collision;
    const CObject& part = model.objects[static_cast<size_t>(segment.hit_subowner)];
    if (segment.hit_ssubowner < 0 || segment.hit_ssubowner >= part.faceCount) return {};
    const CFace& face = model.faces[static_cast<size_t>(part.firstFace + segment.hit_ssubowner)];
    const CVertex& plane = model.normals[static_cast<size_t>(part.firstNormal + face.normal)];
    FixedVec normal;
    geo_RotatePoint(PartMatrix(object, model, segment.hit_subowner), {plane.x * 4, plane.y * 4, plane.z * 4}, &normal);
    return math_Normalized(normal);
}

// No mirror: the new direction is the old one plus the normal, so a head-on throw drops at the wall's foot.
void rounds_BounceOffNormal(DCB* object, FixedVec normal) {
    constexpr Fixed KEPT = math_ToFixed(0.35);   // of the level speed
    FixedVec v = object->velocity;
    Fixed into = math_Dot(normal, v), level = math_Length2D(v.x, v.y);
    if (level >= 1) v = math_Normalized(v);
    v = v - math_Scale(normal, into) + math_Scale(normal, FIXED_ONE - std::abs(into));
    object->velocity = math_Scale(v, math_Mul(KEPT, level));
}

void rounds_BounceOrdnance(DCB* object, const HitSegment& segment, const DCB* struck, FixedVec* normal) {
    *normal = struck ? rounds_GetHitNormal(segment) : FixedVec{};
    if (*normal == FixedVec{}) *normal = -math_Normalized(object->velocity);
    rounds_BounceOffNormal(object, *normal);
}

void rounds_DumpHitSegment(std::FILE* file, const HitSegment& s) {
    std::fprintf(file, "X1[0] = %i\nX1[1] = %i\nX1[2] = %i\n", s.start.x, s.start.y, s.start.z);
    std::fprintf(file, "X2[0] = %i\nX2[1] = %i\nX2[2] = %i\n", s.end.x, s.end.y, s.end.z);
    std::fprintf(file, "hit = %i\nhit_distance = %i\n", s.hit, s.hit_distance);
    std::fprintf(file, "hit_dcb = %08x\n", unsigned{dcb_HandleOf(s.hit_dcb)});
    std::fprintf(file, "hit_subowner = %i\nhit_ssubowner = %i\n", s.hit_subowner, s.hit_ssubowner);
}
