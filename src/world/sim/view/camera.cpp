#include "world/sim/view/camera.h"
#include "audio/banks/sets.h"
#include "cine/cine.h"
#include "game/role.h"
#include "vehicles/move/seats.h"
#include "vehicles/physics/body/box.h"
#include "world/models/gpm.h"
#include "world/models/pose/person.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include "world/sim/collide/traces.h"
#include "world/sim/near/proximity.h"
#include "world/terrain/ground.h"
#include <algorithm>
#include <cstdlib>
#include <utility>

ViewCamera cam_View;
Fixed sim_FrameFraction = FIXED_ONE;

static constexpr Fixed CHASE_DISTANCE = 7 * FIXED_ONE / 2;   // 3.5 m behind a person
static constexpr Fixed CHASE_RISE = FIXED_ONE / 3;
static constexpr Fixed FARTHEST = 1000 * FIXED_ONE;
static constexpr Fixed JUMPED = 8 * FIXED_ONE;   // farther in a tick: it was put somewhere else

static Fixed Interpolate(Fixed from, Fixed to) {
    return from + static_cast<Fixed>(int64_t{to - from} * sim_FrameFraction >> 16);
}

static FixedVec Interpolate(FixedVec from, FixedVec to) {
    return {Interpolate(from.x, to.x), Interpolate(from.y, to.y), Interpolate(from.z, to.z)};
}

FixedPose sim_GetDrawPose(const DCB* object) { return sim_GetDrawPose(object->previous, object->pose); }

static bool WasPut(FixedVec from, FixedVec to) {
    FixedVec moved = to - from;
    return std::abs(moved.x) > JUMPED || std::abs(moved.y) > JUMPED || std::abs(moved.z) > JUMPED;
}

FixedPose sim_GetDrawPose(const FixedPose& a, const FixedPose& b) {
    if (WasPut(a.position, b.position)) return b;
    return {Interpolate(a.position, b.position), Interpolate(a.yaw, b.yaw), Interpolate(a.pitch, b.pitch),
            Interpolate(a.roll, b.roll)};
}

static bool IsOwnView(int mode) { return mode == CAMERA_EYES || mode == CAMERA_CHASE; }

// From the body, where WatchBody looks for a new place.
static void StepBackAnew(const DCB* body) { cam_View.pose.position = body->pose.position; }

void cam_SetTarget(DCB* object, int mode) {
    if (object != cam_View.target) {
        cam_View.chaseYaw = cam_View.previousYaw = object ? object->pose.yaw : 0;
        cam_View.followYaw = cam_View.followedYaw = cam_View.chaseYaw;
        cam_View.chasePitch = cam_View.previousPitch = object ? object->pose.pitch : 0;
    }
    // It steps back from one's own eyes, and is behind others at once.
    if (object != cam_View.target || mode != cam_View.mode)
        cam_View.chaseDistance = cam_View.previousDistance = mode == CAMERA_SPECTATOR ? FARTHEST : 0;
    if (object && mode == CAMERA_DEAD && IsOwnView(cam_View.mode) && !cam_View.free) StepBackAnew(object);
    cam_View.target = object;
    cam_View.mode = mode;
    if (mode != CAMERA_DEAD) cam_View.killer.reset();
    if (mode != CAMERA_BEHIND || !object) return;
    FixedPose level = object->pose;
    level.pitch = 0;
    FixedVec at = math_PointAhead(level, -6 * FIXED_ONE);
    at.z = std::max(polytrn_GetGroundHeight(at.x, at.y) + FIXED_ONE, object->pose.position.z);
    cam_View.pose = {at, level.yaw, 0, 0};
}

// What they sit in: a gun's is the vehicle that carries it. Null: they are on foot, or at a gun on the ground.
static const DCB* VehicleOf(const DCB* target) {
    const DCB* mount = target->mounted_on;
    if (mount && mount->parent && obj_IsVehicle(mount->parent)) mount = mount->parent;
    return obj_IsVehicle(mount) ? mount : nullptr;
}

static Fixed WantedDistance(const DCB* target) {
    if (const DCB* vehicle = VehicleOf(target)) return std::max(vehicle->size * 3, CHASE_DISTANCE);
    return dcb_AsPerson(target) ? CHASE_DISTANCE : std::max(target->size * 3, CHASE_DISTANCE);
}

void cam_TickChase() {
    for (Fixed* shake : {&cam_View.shake.x, &cam_View.shake.y, &cam_View.shake.z}) *shake -= *shake / 8;
    const DCB* target = cam_View.target;
    if (!target) return;
    // Whoever comes back elsewhere is seen from behind at once: the view would swing round them.
    if (WasPut(std::exchange(cam_View.targetPlace, target->pose.position), target->pose.position)) {
        cam_View.chaseYaw = target->pose.yaw;
        cam_View.chasePitch = target->pose.pitch;
    }
    cam_View.previousYaw = cam_View.chaseYaw;
    cam_View.chaseYaw += (target->pose.yaw - cam_View.chaseYaw) / 6;
    cam_View.previousPitch = cam_View.chasePitch;
    cam_View.chasePitch += (target->pose.pitch - cam_View.chasePitch) / 6;
    cam_View.previousDistance = cam_View.chaseDistance;
    Fixed further = cam_View.room - cam_View.chaseDistance;
    cam_View.chaseDistance += further / (further < 0 ? 2 : 8);
}

static FixedVec EyesOf(const DCB* target, const FixedPose& pose) {
    const PersonDcb* person = dcb_AsPerson(target);
    if (!person) return pose.position + FixedVec{0, 0, target->size};
    if (veh_IsSeated(*person)) {
        FixedPose seat;
        veh_GetSeatPose(*person, sim_GetDrawPose(person->mounted_on), &seat);
        return seat.position + veh_GetSeatedEyes(seat);
    }
    return pose.position + Interpolate(person->previous_eyes, person->eye_offset);
}

// What lies along its way has been cut off; this is for the walls beside it.
static FixedVec KeepOffWalls(FixedVec at) {
    for (DCB* object : sim_FindAlong(POOL_STATIC, at, at, EYES_OFF_WALLS)) {
        FixedVec push;
        if (sim_TraceModelParts(/*mover=*/nullptr, at, EYES_OFF_WALLS, object, &push, /*flags=*/nullptr))
            at = at + push;
    }
    return at;
}

// Over the roof: from behind, a lorry's load would be all that one sees.
static FixedVec LookOut(const DCB* target, FixedVec eyes) {
    FixedVec out{eyes.x, eyes.y, eyes.z + CHASE_RISE};
    if (const VehicleDcb* vehicle = dcb_AsVehicle(VehicleOf(target)); vehicle && vehicle->model)
        out.z = std::max(out.z, sim_GetDrawPose(vehicle).position.z + veh_GetBox(vehicle).top + FIXED_ONE / 2);
    Fixed wanted = out.z;
    geo_ClipSegmentToWorld(target, eyes, &out);
    if (out.z < wanted) out.z = std::max(out.z - FIXED_ONE / 4, eyes.z);   // a ceiling
    return out;
}

struct Way {
    Fixed clear;   // as far as the camera can stand back
    bool house;    // which ends it
};

static Way FindWay(const DCB* target, const FixedPose& line, Fixed wanted) {
    FixedVec reached = math_PointAhead(line, -wanted);
    const DCB* hit = geo_ClipSegmentToAll(target, line.position, &reached);
    return {std::clamp(math_Length(reached - line.position) - FIXED_ONE / 4, 0, wanted),
            hit && hit->item->kind == KIND_BUILDING};
}

struct Room {
    Fixed now, soon;
};

// How far the camera may stand back from the eyes. A house that is about to come between brings it closer already, the
// more the nearer it has come: so the camera is there before the house would cut it off, and need not leap. What is as
// thin as a tree only passes by.
static Room FindRoom(const DCB* target, const FixedPose& line, Fixed wanted) {
    static constexpr int ASIDE[] = {-72, -58, -46, -35, -25, -15, -6, 0, 6, 15, 25, 35, 46, 58, 72};   // degrees
    static constexpr int COUNT = std::size(ASIDE), MIDDLE = COUNT / 2, WHOLE = MIDDLE - 2;
    Way ways[COUNT];
    for (int i = 0; i < COUNT; ++i)
        ways[i] = FindWay(target, {line.position, line.yaw + ASIDE[i] * ANGLE_DEGREE, line.pitch, 0}, wanted);
    auto clear = [&](int i) {
        return ways[i].house ? ways[i].clear : std::max(ways[i].clear, std::min(ways[i - 1].clear, ways[i + 1].clear));
    };
    Fixed soon = wanted;
    for (int i = 1; i < COUNT - 1; ++i) {
        int share = std::min(MIDDLE - std::abs(i - MIDDLE), WHOLE);
        Fixed cut = std::max(wanted - clear(i), 0);
        soon = std::min(soon, wanted - cut / WHOLE * share);
    }
    return {clear(MIDDLE), soon};
}

static Fixed DistanceBehind(const DCB* target, const FixedPose& line, Fixed wanted) {
    Room room = FindRoom(target, line, wanted);
    cam_View.room = room.soon;
    cam_View.chaseDistance = std::min(cam_View.chaseDistance, room.now);
    return std::min(Interpolate(cam_View.previousDistance, cam_View.chaseDistance), room.now);
}

// Behind and above, and closer when something stands in the way.
static void Chase(const DCB* target, const FixedPose& pose) {
    Angle pitch = Interpolate(cam_View.previousPitch, cam_View.chasePitch);
    FixedPose behind{LookOut(target, EyesOf(target, pose)), pose.yaw, pitch, 0};
    Fixed distance = DistanceBehind(target, behind, WantedDistance(target));
    cam_View.pose = {KeepOffWalls(math_PointAhead(behind, -distance)), pose.yaw, pitch, 0};
}

// It turns with them, from whichever side they are watched, so that one sees what they look at. Whom a vehicle carries
// is followed from outside of it.
static void Follow(const DCB* target, const FixedPose& pose) {
    Angle heading = Interpolate(cam_View.previousYaw, cam_View.chaseYaw);   // their own comes in jerks over the network
    cam_View.followYaw += heading - std::exchange(cam_View.followedYaw, heading);
    const DCB* vehicle = VehicleOf(target);
    Fixed distance = cam_View.followDistance + (vehicle ? vehicle->size * 2 : 0);
    FixedPose eyes{EyesOf(target, pose), cam_View.followYaw, cam_View.followPitch, 0};
    FixedVec at = math_PointAhead(eyes, -DistanceBehind(target, eyes, distance));
    cam_View.pose = {KeepOffWalls(at), eyes.yaw, eyes.pitch, 0};
}

static Angle HeadingOf(FixedVec way) { return math_FixedAtan2(way.y, way.x); }
static Angle PitchOf(FixedVec way) { return math_FixedAtan2(way.z, math_Length2D(way.x, way.y)); }

void cam_WatchKiller(FixedVec place) {
    static constexpr Fixed APART = 2 * FIXED_ONE;
    cam_View.killer.reset();
    if (!player_Local || math_Length(place - player_Local->pose.position) < APART) return;
    cam_View.killer = place;
    if (cam_View.mode == CAMERA_DEAD && !cam_View.free) StepBackAnew(player_Local);
}

// Out of the dead eyes the camera steps back, facing the heading: as far as the walls let it, which may be too near.
static FixedVec StepBack(const DCB* target, FixedVec body, Angle heading) {
    FixedPose back{body + FixedVec{0, 0, FIXED_ONE}, heading, -0x10000000, 0};
    FixedVec at = math_PointAhead(back, -3 * FIXED_ONE);
    geo_ClipSegmentToWorld(target, back.position, &at);
    at = at + FixedVec{(back.position.x - at.x) / 8, (back.position.y - at.y) / 8, (back.position.z - at.z) / 8};
    return KeepOffWalls(at);
}

// With its back to a wall it steps to a side, or to the other one of the body.
static FixedVec FindPlaceToWatch(const DCB* target, FixedVec body, Angle heading) {
    static constexpr int EIGHTHS[] = {0, 1, -1, 2, -2, 4};   // of a turn
    static constexpr Fixed ENOUGH = 2 * FIXED_ONE;
    FixedVec best;
    Fixed farthest = -1;
    for (int aside : EIGHTHS) {
        FixedVec at = StepBack(target, body, heading + aside * (ANGLE_QUARTER / 2));
        Fixed away = math_Length2D(at.x - body.x, at.y - body.y);
        if (away > farthest) best = at, farthest = away;
        if (away >= ENOUGH) break;
    }
    return best;
}

// What of whoever falls is kept in sight: below their chest, which comes down with them, and to lie a metre from their
// feet.
static FixedVec MiddleOf(const DCB* target, const FixedPose& pose) {
    const PersonDcb* person = dcb_AsPerson(target);
    if (!person || !person->model || PART_CHEST >= std::ssize(person->model->collision.objects)) return pose.position;
    Mat4 posed[MODEL_SUB_OBJECTS];
    person_PoseCollision(*person, person->model->collision, posed);
    FixedVec chest = person_GetPartCentre(*person, posed, PART_CHEST) - math_GetFixedTranslation(person->matrix);
    return pose.position + FixedVec{chest.x, chest.y, chest.z / 3};
}

// Who is shot falls towards the camera, and a blast may throw them at it: it steps back before them.
static FixedVec GiveWay(const DCB* target, FixedVec body, FixedVec at) {
    static constexpr Fixed NEAREST = 12 * FIXED_ONE / 5;
    Fixed away = math_Length2D(at.x - body.x, at.y - body.y);
    if (away >= NEAREST) return at;
    FixedVec to = math_PointAhead({at, HeadingOf(at - body)}, NEAREST - away);
    geo_ClipSegmentToWorld(target, at, &to);
    return KeepOffWalls(to);
}

// A step aside or back may have led into a hillside. In a cellar the ground does not count.
static FixedVec KeepAboveGround(const DCB* target, FixedVec at) {
    if (!target->rooms[0]) at.z = std::max(at.z, polytrn_GetGroundHeight(at.x, at.y) + EYES_OFF_WALLS);
    return at;
}

// Holds still and looks at the body, and past it at whoever fired.
static void WatchBody(const DCB* target, const FixedPose& pose) {
    FixedVec feet = pose.position, body = MiddleOf(target, pose), at = cam_View.pose.position;
    const std::optional<FixedVec>& killer = cam_View.killer;
    if (math_Length2D(feet.x - at.x, feet.y - at.y) < FIXED_ONE / 2)
        at = FindPlaceToWatch(target, feet, killer ? HeadingOf(*killer - feet) : pose.yaw);
    at = KeepAboveGround(target, GiveWay(target, body, at));
    Angle pitch = PitchOf(body - at);
    if (killer) pitch += (PitchOf(*killer - at) - pitch) / 2;
    cam_View.pose = {at, HeadingOf(body - at), pitch, 0};
}

void cam_UpdateView() {
    ViewCamera& c = cam_View;
    sndtrig_SetConditions(c.mode == CAMERA_EYES && !c.free ? LAYER_FIRST_PERSON : LAYER_OUTSIDE_VIEW);
    if (c.free) {
        if (cine_IsCameraActive()) c.pose = cine_GetCameraPose();
        return;
    }
    if (!c.target || !player_Local) {
        c.pose = {};
        return;
    }
    // Around a dead driver there is no car any more. So it holds still until it is told to watch the body.
    if (c.target == player_Local && IsOwnView(c.mode) && c.target->flags & DCB_DEAD) return;
    FixedPose pose = sim_GetDrawPose(c.target);
    if (c.mode == CAMERA_SPECTATOR && c.target != player_Local) return Follow(c.target, pose);
    switch (c.mode) {
    case CAMERA_CHASE:
        Chase(c.target, pose);
        break;
    case CAMERA_BEHIND:
        return;   // it stands where it was put
    case CAMERA_DEAD:
        WatchBody(c.target, pose);
        return;
    default: {
        const PersonDcb* person = dcb_AsPerson(c.target);
        c.pose = {EyesOf(c.target, pose), pose.yaw, pose.pitch, pose.roll};
        // A leaning head tilts by up to eight degrees, to the side that it leans to.
        if (person) c.pose.roll += static_cast<Angle>(int64_t{person->lean} * 0x05B00000 >> 16);
        break;
    }
    }
    c.pose.position = c.pose.position + c.shake;
}
