#include "world/sim/view/camera.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/rules.h"
#include "world/sim/collide/traces.h"
#include "worldrender/terrain/ground.h"
#include <algorithm>
#include <cstdlib>

ViewCamera cam_View;
Fixed sim_FrameFraction = FIXED_ONE;

static constexpr Fixed CHASE_DISTANCE = 7 * FIXED_ONE / 2;   // 3.5 m behind a person
static constexpr Fixed CHASE_RISE = FIXED_ONE / 3;
static constexpr Fixed JUMPED = 8 * FIXED_ONE;               // farther in a tick: it was put somewhere else

static Fixed Between(Fixed from, Fixed to) { return from + static_cast<Fixed>(int64_t{to - from} * sim_FrameFraction >> 16); }

static FixedVec Between(FixedVec from, FixedVec to) {
    return {Between(from.x, to.x), Between(from.y, to.y), Between(from.z, to.z)};
}

FixedPose sim_GetDrawPose(const DCB* object) {
    const FixedPose &a = object->previous, &b = object->pose;
    FixedVec moved = b.position - a.position;
    if (std::abs(moved.x) > JUMPED || std::abs(moved.y) > JUMPED || std::abs(moved.z) > JUMPED) return b;
    return {Between(a.position, b.position), Between(a.yaw, b.yaw), Between(a.pitch, b.pitch), Between(a.roll, b.roll)};
}

void cam_SetTarget(DCB* object, int mode) {
    if (object != cam_View.target && object) {
        cam_View.target = object;
        cam_View.chaseYaw = object->pose.yaw;
        cam_View.chasePitch = object->pose.pitch;
        cam_View.chaseDistance = 0;
    }
    cam_View.mode = mode;
    if (mode != CAMERA_BEHIND || !object) return;
    FixedPose level = object->pose;
    level.pitch = 0;
    FixedVec at = math_PointAhead(level, -6 * FIXED_ONE);
    at.z = std::max(polytrn_GetGroundHeight(at.x, at.y) + FIXED_ONE, object->pose.position.z);
    cam_View.pose = {at, level.yaw, 0, 0};
}

void cam_TickChase() {
    for (Fixed* shake : {&cam_View.shake.x, &cam_View.shake.y, &cam_View.shake.z}) *shake -= *shake / 8;
    const DCB* target = cam_View.target;
    if (!target) return;
    cam_View.chaseYaw += (target->pose.yaw - cam_View.chaseYaw) / 6;
    cam_View.chasePitch += (target->pose.pitch - cam_View.chasePitch) / 6;
}

static FixedVec EyesOf(const DCB* target, const FixedPose& pose) {
    const PersonDcb* person = dcb_AsPerson(target);
    if (!person) return pose.position + FixedVec{0, 0, target->size};
    return pose.position + Between(person->previous_eyes, person->eye_offset);
}

// Behind and above, and closer when something stands in the way.
static void Chase(const DCB* target, const FixedPose& pose) {
    FixedVec eyes = EyesOf(target, pose);
    Fixed wanted = dcb_AsPerson(target) ? CHASE_DISTANCE : std::max(target->size * 3, CHASE_DISTANCE);
    FixedPose behind{{eyes.x, eyes.y, eyes.z + CHASE_RISE}, pose.yaw, cam_View.chasePitch, 0};
    FixedVec at = math_PointAhead(behind, -wanted), reached = at;
    geo_ClipSegmentToWorld(target, behind.position, &reached);
    Fixed clear = std::max(math_Length(reached - behind.position) - FIXED_ONE / 4, 0);
    // In at once, out again gently.
    cam_View.chaseDistance = std::min(clear, cam_View.chaseDistance + (wanted - cam_View.chaseDistance) / 8 + 0x100);
    cam_View.pose = {math_PointAhead(behind, -cam_View.chaseDistance), pose.yaw, cam_View.chasePitch, 0};
}

// Holds still and looks at the body.
static void WatchBody(const DCB* target) {
    FixedVec body = target->pose.position, at = cam_View.pose.position;
    if (math_Length(body - at) < FIXED_ONE) {
        at = body + FixedVec{0, 0, 2 * FIXED_ONE};
        FixedPose back = target->pose;
        back.position = at;
        back.pitch = 0;
        at = math_PointAhead(back, -2 * FIXED_ONE);
    }
    FixedVec d = body - at;
    Angle pitch = math_FixedAtan2(d.z, math_Length2D(d.x, d.y));
    cam_View.pose = {at, math_FixedAtan2(d.y, d.x), pitch, 0};
}

void cam_UpdateView() {
    ViewCamera& c = cam_View;
    if (c.free) return;
    if (!c.target || !player_Local) {
        c.pose = {};
        return;
    }
    FixedPose pose = sim_GetDrawPose(c.target);
    switch (c.mode) {
    case CAMERA_CHASE: Chase(c.target, pose); break;
    case CAMERA_BEHIND: break;
    case CAMERA_DEAD: WatchBody(c.target); break;
    default: {
        const PersonDcb* person = dcb_AsPerson(c.target);
        c.pose = {EyesOf(c.target, pose), pose.yaw, pose.pitch, pose.roll};
        // A leaning head tilts by up to eight degrees.
        if (person) c.pose.roll -= static_cast<Angle>(int64_t{person->lean} * 0x05B00000 >> 16);
        break;
    }
    }
    c.pose.position = c.pose.position + c.shake;
}
