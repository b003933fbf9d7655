#include "world/sim/collide/traces.h"
#include "world/objects/dcb/poses.h"
#include "world/objects/items/itemdef.h"
#include "world/sim/collide/hulls.h"
#include "world/sim/near/proximity.h"
#include "world/terrain/ground.h"
#include <algorithm>
#include <cstdlib>

static constexpr Fixed ROOM_REACH = FIXED_ONE / 2;   // half a unit round the camera's point

static bool Touchable(const DCB* object) {
    return object->item_index && !(object->flags & DCB_HIDDEN) && sim_GetShownModel(object);
}

static FixedVec Along(FixedVec from, FixedVec to, Fixed t) {
    auto at = [t](Fixed a, Fixed b) { return a + static_cast<Fixed>((int64_t{b} - a) * t >> 16); };
    return {at(from.x, to.x), at(from.y, to.y), at(from.z, to.z)};
}

// --- Heights -----------------------------------------------------------------------------------------------

// Raises `best` to the object's surface below the point, when that is higher.
static void RaiseTo(DCB* object, FixedVec point, Fixed* best, DCB** hit) {
    Fixed r = dcb_GetReach(object);
    FixedVec center = object->pose.position;
    if (std::abs(center.x - point.x) > r || std::abs(center.y - point.y) > r || center.z + r < *best ||
        center.z - r > point.z)
        return;
    HullHit hull;
    FixedVec down{point.x, point.y, *best};
    if (down.z >= point.z || !hull_TraceSegment(object, point, down, &hull)) return;
    *best = Along(point, down, hull.distance).z;
    if (hit) *hit = object;
}

Fixed sim_TraceSegment(FixedVec point, const DCB* ignore, DCB** hit, bool noTerrain) {
    if (hit) *hit = nullptr;
    DCB* found = nullptr;
    Fixed best = std::min(0, point.z - FIXED_ONE);
    auto test = [&](DCB* object) {
        if (object != ignore && Touchable(object)) RaiseTo(object, point, &best, &found);
    };
    for (int pool : {POOL_STATIC, POOL_MOVING})
        for (DCB* object : sim_FindAlong(pool, point, point, 0)) test(object);
    Fixed height = found ? best : point.z;
    if (!noTerrain) {
        Fixed ground = polytrn_GetGroundHeight(point.x, point.y);
        if (!found || ground > height) {
            found = nullptr;
            height = ground;
        }
    }
    if (hit) *hit = found;
    return height;
}

Fixed sim_GroundBelow(const DCB* object, FixedVec point, DCB** hit) {
    *hit = nullptr;
    Fixed best = polytrn_GetGroundHeight(point.x, point.y);
    for (int i = 0; i < object->nearby_count; ++i) {
        DCB* other = object->nearby[i];
        if (other->item && other->item->kind != KIND_PERSON && other->mounted_on != object && Touchable(other))
            RaiseTo(other, point, &best, hit);
    }
    return best;
}

static Fixed RayDown(DCB* object, FixedVec offset, Fixed length, DCB** hit) {
    FixedVec from = object->pose.position + offset;
    Fixed ground = sim_GroundBelow(object, from, hit);
    return std::max(ground, from.z - length);
}

Fixed geo_RayCastFromObject(DCB* object, Fixed dx, Fixed dy, Fixed dz, Fixed length) {
    return RayDown(object, {dx, dy, dz}, length, &object->support);
}

Fixed geo_RayCastNoSupport(DCB* object, Fixed dx, Fixed dy, Fixed dz, Fixed length) {
    DCB* ignored;
    return RayDown(object, {dx, dy, dz}, length, &ignored);
}

Fixed sim_GroundUnderFourPoints(const DCB* object, Angle* pitch, Angle* roll) {
    constexpr Fixed AHEAD = 11 * FIXED_ONE / 2, ASIDE = 11 * FIXED_ONE / 8;
    constexpr Fixed MOST_PITCH = 10 * FIXED_ONE, MOST_ROLL = 5 * FIXED_ONE / 2;
    int32_t s = math_Sin(object->pose.yaw), c = math_Cos(object->pose.yaw);
    auto height = [&](Fixed forward, Fixed left) {
        auto turned = [](int64_t a, int64_t b) { return static_cast<Fixed>((a + b) >> 22); };
        return polytrn_GetGroundHeight(object->pose.position.x + turned(int64_t{c} * forward, -int64_t{s} * left),
                                       object->pose.position.y + turned(int64_t{s} * forward, int64_t{c} * left));
    };
    Fixed front = height(AHEAD, 0), back = height(-AHEAD, 0), left = height(0, ASIDE), right = height(0, -ASIDE);
    *pitch = std::clamp(front - back, -MOST_PITCH, MOST_PITCH) << 10;
    *roll = std::clamp(left - right, -MOST_ROLL, MOST_ROLL) << 12;
    Fixed mean = static_cast<Fixed>((int64_t{front} + back + left + right) >> 2);
    const GpmModel* model = sim_GetShownModel(object);
    return model ? mean - static_cast<Fixed>(int64_t{model->collision.bounds.min.z} * 15 >> 4) : mean;
}

// --- Segments ----------------------------------------------------------------------------------------------

// The vehicle for a gun on it.
static const DCB* WholeOf(const DCB* object) {
    return object && obj_IsVehicle(object->parent) && !dcb_AsPerson(object) ? object->parent : object;
}

// The nearest of the list that the segment enters, but for `a`, and `b` with all that is mounted on it; shortens it to
// there.
static DCB* ClipToObjects(DCB* const* list, int count, const DCB* a, const DCB* b, FixedVec from, FixedVec* to) {
    DCB* found = nullptr;
    for (int i = 0; i < count; ++i) {
        DCB* object = list[i];
        if (object == a || (b && WholeOf(object) == b) || !Touchable(object) || object->item->kind == KIND_PERSON)
            continue;
        Fixed r = dcb_GetReach(object);
        FixedVec p = object->pose.position;
        if (p.x + r < std::min(from.x, to->x) || p.x - r > std::max(from.x, to->x) ||
            p.y + r < std::min(from.y, to->y) || p.y - r > std::max(from.y, to->y) ||
            p.z + r < std::min(from.z, to->z) || p.z - r > std::max(from.z, to->z))
            continue;
        HullHit hull;
        if (!hull_TraceSegment(object, from, *to, &hull)) continue;
        *to = Along(from, *to, hull.distance);
        found = object;
    }
    return found;
}

DCB* geo_ClipSegmentToWorld(const DCB* object, FixedVec from, FixedVec* to) {
    FixedVec ground;
    if (!(object->flags & DCB_CARRIED) && polytrn_SegmentHitRefined(from, *to, &ground) == 0) *to = ground;
    return ClipToObjects(object->nearby, object->nearby_count, object, WholeOf(object->mounted_on), from, to);
}

DCB* geo_ClipSegmentToAll(const DCB* object, FixedVec from, FixedVec* to) {
    FixedVec ground;
    if (polytrn_SegmentHitRefined(from, *to, &ground) == 0) *to = ground;
    DCB* found = nullptr;
    for (int pool : {POOL_STATIC, POOL_MOVING}) {
        std::vector<DCB*> list = sim_FindAlong(pool, from, *to, 0);
        DCB* hit =
            ClipToObjects(list.data(), static_cast<int>(list.size()), object, WholeOf(object->mounted_on), from, to);
        if (hit) found = hit;
    }
    return found;
}

int sim_TraceModelParts(DCB*, FixedVec center, Fixed radius, DCB* object, FixedVec* push, uint32_t* flags,
                        TraceKind kind) {
    PushedSphere sphere{.center = center, .radius = radius};
    if (Touchable(object)) hull_PushSpheres(object, {&sphere, 1}, kind);
    *push = sphere.push;
    if (flags) *flags = sphere.kinds;
    return sphere.touches;
}

int sim_TraceLineOfSight(const DCB* from, FixedVec eye, const DCB* target, FixedVec point) {
    if (!polytrn_LineOfSight(eye, point)) return 0;
    FixedVec end = point;
    auto blocked = [&](int pool) {
        std::vector<DCB*> list = sim_FindAlong(pool, eye, point, 0);
        return ClipToObjects(list.data(), static_cast<int>(list.size()), from, target, eye, &end) != nullptr;
    };
    return !blocked(POOL_STATIC) && !blocked(POOL_MOVING);
}

// --- Rooms -------------------------------------------------------------------------------------------------

void sim_AddRoomsAt(FixedVec point, Fixed radius, DCB* building, RoomList* list) {
    Fixed r = dcb_GetReach(building) + radius;
    FixedVec away = point - building->pose.position;
    if (std::abs(away.x) > r || std::abs(away.y) > r || std::abs(away.z) > r) return;
    uint32_t rooms = hull_FindRooms(building, point, radius);
    for (int room = 0; rooms && list->count < 4; ++room, rooms >>= 1)
        if (rooms & 1) list->rooms[list->count++] = dcb_MakeRoomRef(building, room);
}

RoomList sim_FindRoomsAt(FixedVec point) {
    RoomList list;
    for (int i = 0; i < sim_Near.fixed.buildings && list.count < 4; ++i)
        sim_AddRoomsAt(point, ROOM_REACH, sim_Near.fixed.objects[static_cast<size_t>(i)], &list);
    return list;
}

// --- Support -----------------------------------------------------------------------------------------------

void sim_UpdateSupport(DCB* object, Fixed headroom) {
    FixedVec& position = object->pose.position;
    Fixed ground = sim_TraceSegment({position.x, position.y, position.z + headroom}, object, &object->support,
                                    /*noTerrain=*/false);
    if (position.z < ground || !(object->flags & DCB_AIRBORNE)) position.z = ground;
}
