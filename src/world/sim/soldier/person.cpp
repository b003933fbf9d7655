#include "world/sim/soldier/person.h"
#include "combat/player/player.h"
#include "combat/rules/spectator.h"
#include "combat/weapons/classes/charattr.h"
#include "combat/weapons/mounts/mounts.h"
#include "combat/weapons/powerups/powerup.h"
#include "combat/wounds/death.h"
#include "core/bytes/scramble.h"
#include "game/role.h"
#include "game/ticks.h"
#include "vehicles/move/impact.h"
#include "vehicles/move/seats.h"
#include "world/env/environment.h"
#include "world/models/animmap.h"
#include "world/models/gpm.h"
#include "world/models/pose/person.h"
#include "world/objects/dcb/life.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/dcb/poses.h"
#include "world/objects/items/itemdef.h"
#include "world/sim/collide/hulls.h"
#include "world/sim/collide/traces.h"
#include "world/sim/soldier/hands.h"
#include "world/sim/soldier/remote.h"
#include "world/sim/soldier/soldier.h"
#include "world/sim/soldier/steps.h"
#include "world/sim/view/camera.h"
#include "world/terrain/ground.h"
#include "worldrender/effects/rotorwash/rotorwash.h"
#include <algorithm>
#include <cstdlib>
#include <span>

int sim_FallSpeedLimit = 11, sim_ForcedAnimation = 0;

static constexpr Fixed JUMP_SPEED = 4300;                  // a tick; lifts the feet by 0.84 m
static constexpr Fixed FLOAT_DEPTH = 0x3000;               // 0.19 m: the dead float at the surface
static constexpr int32_t STEEPEST = 560;                   // ground that rises more over 2 m (in 1/256 m) is slid down
static constexpr Fixed AIR_SPEED = 2097, AIR_PUSH = 100;   // 2 m/s a tick; what one gains of it in the air each tick
static constexpr Fixed HEAD_CLEARANCE = FIXED_ONE / 4;     // round the eyes
static constexpr int SETTLE_TICKS = 2 * TICKS_PER_SECOND;

// Keys turn the view at a steady speed, a joystick at its own.
static void TurnByKeys(PersonDcb* p) {
    constexpr Angle SPEED = 0x01000000, STEEPEST_LOOK = 80 * ANGLE_DEGREE;   // SPEED: 1.4 degrees a tick
    auto pair = [p](uint32_t plus, uint32_t minus) { return !!(p->control & plus) - !!(p->control & minus); };
    p->pose.yaw += pair(CONTROL_TURN_LEFT, CONTROL_TURN_RIGHT) * SPEED - p->axis_turn * (SPEED / 127);
    int look = pair(CONTROL_LOOK_UP, CONTROL_LOOK_DOWN);
    if (look) p->pose.pitch = std::clamp(p->pose.pitch + look * SPEED, -STEEPEST_LOOK, STEEPEST_LOOK);
}

// A joystick walks in the direction in which it is pushed.
static void WalkByAxes(PersonDcb* p) {
    if (p->control & CONTROL_MOVE || std::max(std::abs(p->axis_forward), std::abs(p->axis_strafe)) < 32) return;
    Angle direction = math_FixedAtan2(p->axis_strafe * FIXED_ONE, -p->axis_forward * FIXED_ONE);
    p->control |= CONTROL_MOVE | (static_cast<uint32_t>(direction) + 0x10000000u) >> 29;
}

// --- Collision ---------------------------------------------------------------------------------------------

// Whom another program moves is seen where they were a moment ago. Would both of two such people make way, each could
// find the other behind them, and they would slide on for ever. So one of them is only kept from walking on.
static FixedVec OnlyStop(const PersonDcb& p, FixedVec at, FixedVec push) {
    FixedVec step{at.x - p.pose.position.x, at.y - p.pose.position.y, 0};
    if (int64_t{step.x} * push.x + int64_t{step.y} * push.y >= 0) return {};
    Fixed length = math_Length2D(push.x, push.y), most = std::min(length, math_Length2D(step.x, step.y));
    return {static_cast<Fixed>(int64_t{push.x} * most / length), static_cast<Fixed>(int64_t{push.y} * most / length),
            0};
}

static void PushFromPeople(const PersonDcb& p, DCB* other, FixedVec* at) {
    if (other->flags & (DCB_DEAD | DCB_HIDDEN) || other->mounted_on) return;
    Fixed dx = at->x - other->pose.position.x, dy = at->y - other->pose.position.y;
    constexpr Fixed APART = PERSON_RADIUS * 2;
    if (std::abs(dx) >= APART || std::abs(dy) >= APART || std::abs(at->z - other->pose.position.z) > 2 * FIXED_ONE)
        return;
    Fixed distance = math_Length2D(dx, dy);
    if (distance >= APART) return;
    // Two in one place part along the heading of whoever is tested.
    if (distance == 0) {
        dx = math_Cos(p.pose.yaw) >> 6;
        dy = math_Sin(p.pose.yaw) >> 6;
        distance = FIXED_ONE;
    }
    Fixed push = (APART - distance) / 2;
    FixedVec way{static_cast<Fixed>(int64_t{dx} * push / distance), static_cast<Fixed>(int64_t{dy} * push / distance),
                 0};
    if (person_IsRemote(*dcb_AsPerson(other)) && dcb_HandleOf(&p) < dcb_HandleOf(other)) way = OnlyStop(p, *at, way);
    at->x += way.x;
    at->y += way.y;
}

// Knees and chest, each a sphere. What is lower than a step does not stop anybody.
void person_PushFromObjects(PersonDcb* p, FixedVec* at) {
    Stance stance = person_GetStance(*p);
    Fixed knee = PERSON_STEP + PERSON_RADIUS;
    Fixed chest = stance == STANCE_STAND ? 0x15000 : stance == STANCE_CROUCH ? 0xE000 : knee;
    for (int i = 0; i < p->nearby_count; ++i) {
        DCB* other = p->nearby[i];
        if (!other->item) continue;
        if (other->item->kind == KIND_PERSON) {
            PushFromPeople(*p, other, at);
            continue;
        }
        Fixed reach = dcb_GetReach(other) + PERSON_RADIUS;
        if (std::abs(at->x - other->pose.position.x) > reach || std::abs(at->y - other->pose.position.y) > reach)
            continue;
        for (Fixed height : {knee, chest}) {
            FixedVec push;
            if (!sim_TraceModelParts(p, {at->x, at->y, at->z + height}, PERSON_RADIUS, other, &push, /*flags=*/nullptr))
                continue;
            at->x += push.x;
            at->y += push.y;
            if (obj_IsVehicle(other)) veh_HitPerson(p, other, push);
            if (knee == chest) break;
        }
    }
}

static bool IsWall(const DCB* object) {
    return object && object->item && object->item->kind != KIND_PERSON && !obj_IsVehicle(object);
}

// Out of a wall's surface, or back to this side of a thin one.
static FixedVec PushFromWalls(PersonDcb* p, FixedVec feet, FixedVec point) {
    static constexpr Fixed RADIUS = FIXED_ONE / 5, WAIST = FIXED_ONE / 2;
    FixedVec from = feet + FixedVec{0, 0, WAIST}, before = point, clipped = point;
    if (IsWall(geo_ClipSegmentToWorld(p, from, &clipped))) point = clipped;
    for (DCB* other : std::span(p->nearby, static_cast<size_t>(p->nearby_count))) {
        FixedVec push;
        if (IsWall(other) && sim_TraceModelParts(p, point, RADIUS, other, &push, /*flags=*/nullptr))
            point = point + push;
    }
    return {point.x - before.x, point.y - before.y, 0};
}

// Who falls against a wall comes to lie before it: their feet make way for their head and their chest, as fast as they
// fall.
static void PushFallenFromWalls(PersonDcb* p, FixedVec* at) {
    static constexpr int FALL_TICKS = 3 * TICKS_PER_SECOND;
    static constexpr Fixed STEP = FIXED_ONE / 20;   // a tick
    if (game_TickCount - p->death_tick > FALL_TICKS || !p->model) return;
    const CModel& body = p->model->collision;
    Mat4 posed[MODEL_SUB_OBJECTS];
    person_PoseCollision(*p, body, posed);
    for (int part : {PART_HEAD, PART_CHEST}) {
        if (part >= std::ssize(body.objects)) continue;
        FixedVec centre = person_GetPartCentre(*p, posed, part) + (*at - p->pose.position);
        *at = *at + math_Shorten(PushFromWalls(p, *at, centre), STEP);
    }
}

// Ground too steep to stand on carries a person down along its fall line.
static void SlideDown(FixedVec* at) {
    int32_t dx = 0, dy = 0;
    polytrn_GetSlope(at->x, at->y, &dx, &dy);
    int32_t steep = std::max(std::abs(dx), std::abs(dy));
    if (steep <= STEEPEST) return;
    int32_t speed = std::min(steep - STEEPEST, 600) * 8;
    at->x -= static_cast<Fixed>(int64_t{dx} * speed / steep);
    at->y += static_cast<Fixed>(int64_t{dy} * speed / steep);
}

// The air below a helicopter blows away from its axis: one walks against it more slowly. Who lies down escapes it.
static void WalkInRotorWash(const PersonDcb& p, FixedVec* at) {
    constexpr Fixed REACH = 8 * FIXED_ONE, PUSH = 800;   // 0.75 m/s at full strength
    if (!(p.control & CONTROL_MOVE) || person_GetStance(p) == STANCE_PRONE) return;
    const RotorWashVolume* wash = rotorwash_QueryPush(*at, REACH);
    if (!wash) return;
    int64_t dx = at->x - wash->centre.x, dy = at->y - wash->centre.y;
    Fixed distance = math_Length2D(static_cast<Fixed>(dx), static_cast<Fixed>(dy));
    if (distance < FIXED_ONE) return;
    Fixed push = math_Mul(PUSH, wash->strength);
    at->x += static_cast<Fixed>(dx * push / distance);
    at->y += static_cast<Fixed>(dy * push / distance);
}

// --- Up and down -------------------------------------------------------------------------------------------

void person_Land(PersonDcb* p) {
    int speed = static_cast<int>(int64_t{-p->velocity.z} * TICKS_PER_SECOND >> 16);   // metres a second
    p->flags &= ~DCB_AIRBORNE;
    p->velocity.z = 0;
    if (speed <= sim_FallSpeedLimit) return;
    int most = std::max(dcb_GetMaxHealth(p), 1);
    p->flags2 |= DCB2_LANDS_HARD;
    if (game_Role.host)
        person_Hurt(p, most * (speed - sim_FallSpeedLimit) / std::max(sim_FallSpeedLimit, 1) + 1, ANIM_DEATH_BULLET);
    if (!(p->flags & DCB_DEAD)) p->flags2 &= ~DCB2_LANDS_HARD;   // of the dead it says what killed them
    if (p == player_Local) player_OnHitFeedback(p, p->pose.position);
}

// A jump ends under a ceiling.
static void StopAtCeiling(PersonDcb* p) {
    if (p->velocity.z <= 0) return;
    FixedVec chest = p->pose.position + FixedVec{0, 0, FIXED_ONE}, top = chest;
    top.z = p->pose.position.z + p->eye_offset.z + HEAD_CLEARANCE + p->velocity.z;
    if (geo_ClipSegmentToWorld(p, chest, &top)) p->velocity.z = 0;
}

// `stepped`: what they stood or stand on is no bare ground, which has slopes but no steps.
static void MoveUpAndDown(PersonDcb* p, Fixed ground, bool stepped) {
    Fixed& z = p->pose.position.z;
    if (p->flags & DCB_AIRBORNE) {
        StopAtCeiling(p);
        p->velocity.z -= GRAVITY;
        z += p->velocity.z;
        if (z > ground) return;
        z = ground;
        person_Land(p);
    } else if (ground >= z - PERSON_STEP) {
        // The eyes follow a step or a kerb more gently than the feet, and so does what others see.
        Fixed rise = ground - z;
        if (stepped && std::abs(rise) > 0x1800) {
            p->eye_offset.z -= rise;
            p->step -= rise;
        }
        z = ground;
    } else {
        p->flags |= DCB_AIRBORNE;
        p->velocity.z = 0;
    }
}

// Where the feet are when the water carries them.
static Fixed AfloatHeight(const PersonDcb& p) {
    return envState.waterLevel - (p.flags & DCB_DEAD ? FLOAT_DEPTH : SWIM_DEPTH);
}

static bool IsAfloat(const PersonDcb& p, Fixed ground) {
    Fixed afloat = AfloatHeight(p);
    return envState.waterLevel != 0 && ground < afloat && p.pose.position.z <= afloat + 0x4000;
}

static void Swim(PersonDcb* p, Fixed ground) {
    Fixed& z = p->pose.position.z;
    Fixed step = p->flags & DCB_DEAD ? 0x400 : 0x1000;   // a tick
    z = std::max(z + std::clamp(AfloatHeight(*p) - z, -step, step), ground);
    p->velocity.z = 0;
}

// How much less far to lean, so that the eyes keep off the walls that they come to at a slant.
static Fixed FindWallShare(PersonDcb* p, FixedVec eyes, FixedVec offset) {
    Fixed length = math_Length2D(offset.x, offset.y), share = 0;
    if (!length) return 0;
    for (DCB* other : std::span(p->nearby, static_cast<size_t>(p->nearby_count))) {
        FixedVec push;
        if (!IsWall(other) || !sim_TraceModelParts(p, eyes + offset, EYES_OFF_WALLS, other, &push, /*flags=*/nullptr))
            continue;
        int64_t against = -(int64_t{push.x} * offset.x + int64_t{push.y} * offset.y) / length;
        if (against <= 0) continue;
        int64_t depth = int64_t{push.x} * push.x + int64_t{push.y} * push.y;
        share = std::max(share, static_cast<Fixed>(std::min<int64_t>(depth / against, length)));
    }
    return share;
}

// Half a metre to the side, and a little down; less where a wall is in the way.
static void Lean(PersonDcb* p) {
    Fixed lean = p->control & CONTROL_LEAN_LEFT    ? -FIXED_ONE
                 : p->control & CONTROL_LEAN_RIGHT ? FIXED_ONE
                                                   : p->axis_lean * 512;
    if (person_GetStance(*p) == STANCE_PRONE || p->control & CONTROL_MOVE || p->flags & DCB_IN_WATER) lean = 0;
    p->lean += (lean - p->lean) / 6;
    int32_t s = math_Sin(p->pose.yaw), c = math_Cos(p->pose.yaw);
    if (std::abs(p->lean) > 0x400) {
        Fixed reach = p->lean / 2 + (p->lean > 0 ? HEAD_CLEARANCE : -HEAD_CLEARANCE);
        FixedVec eyes = p->pose.position + FixedVec{0, 0, p->eye_offset.z},
                 to = eyes + FixedVec{math_Mul22(reach, s), -math_Mul22(reach, c), 0};
        geo_ClipSegmentToWorld(p, eyes, &to);
        Fixed clearance = std::max(math_Length2D(to.x - eyes.x, to.y - eyes.y) - HEAD_CLEARANCE, 0) * 2;
        p->lean = std::clamp(p->lean, -clearance, clearance);
        Fixed less = 2 * FindWallShare(p, eyes, {math_Mul22(p->lean / 2, s), -math_Mul22(p->lean / 2, c), 0});
        p->lean += p->lean > 0 ? -less : less;
    }
    p->eye_offset.x = math_Mul22(p->lean / 2, s);
    p->eye_offset.y = -math_Mul22(p->lean / 2, c);
}

void person_MoveEyes(PersonDcb* p) {
    Fixed target = p->flags & DCB_IN_WATER ? SWIM_DEPTH + 0x3000 : person_GetEyeHeight(person_GetStance(*p));
    p->eye_offset.z += (target - p->eye_offset.z) / 8;
    Lean(p);
}

// In the air one can still push a little: enough to come down on what one jumped at.
static void PushInAir(PersonDcb* p) {
    if (!(p->control & CONTROL_MOVE)) return;
    Angle heading = p->pose.yaw + person_GetMovingAngle(*p);
    int32_t s = math_Sin(heading), c = math_Cos(heading);
    Fixed push = std::min(AIR_SPEED - math_Mul22(p->velocity.x, c) - math_Mul22(p->velocity.y, s), AIR_PUSH);
    if (push <= 0) return;
    p->velocity.x += math_Mul22(push, c);
    p->velocity.y += math_Mul22(push, s);
}

// The animation's step, for this person's class.
static Fixed Stride(const PersonDcb& p, Fixed step) {
    if (p.flags & DCB_IN_WATER) return charattr_Has(&p, CHARATTR_WATER_GIRL) ? step + step / 2 : step;
    return person_IsRunning(p) ? charattr_ScaleRun(&p, step) : step;
}

static void Walk(PersonDcb* p, const AnimMotion& motion) {
    FixedVec at = p->pose.position;
    Fixed dx, dy;
    if (p->flags & DCB_AIRBORNE) {
        PushInAir(p);
        dx = p->velocity.x;
        dy = p->velocity.y;
    } else if (p->flags & DCB_DEAD) {   // shot at a run, he does not stop dead: half a metre more
        dx = p->velocity.x * 7 / 8;
        dy = p->velocity.y * 7 / 8;
    } else {
        int32_t s = math_Sin(p->body_yaw), c = math_Cos(p->body_yaw);
        Fixed forward = Stride(*p, motion.forward), right = Stride(*p, motion.right);
        dx = math_Mul22(forward, c) + math_Mul22(right, s);
        dy = math_Mul22(forward, s) - math_Mul22(right, c);
    }
    at.x += dx;
    at.y += dy;
    if (!(p->flags & (DCB_AIRBORNE | DCB_IN_WATER))) {
        if (!p->support) SlideDown(&at);
        WalkInRotorWash(*p, &at);
    }
    person_PushFromObjects(p, &at);
    bool dead = p->flags & DCB_DEAD;
    if (dead) PushFallenFromWalls(p, &at);
    // What makes room for the dead gives them no speed: it carried them off roofs, and far.
    p->velocity.x = dead ? dx : at.x - p->pose.position.x;
    p->velocity.y = dead ? dy : at.y - p->pose.position.y;
    p->pose.position = at;

    const DCB* before = p->support;
    Fixed ground = sim_GroundBelow(p, {at.x, at.y, at.z + PERSON_STEP}, &p->support);
    p->parent = p->support;
    bool deep = IsAfloat(*p, ground);
    p->flags = deep ? (p->flags | DCB_IN_WATER) & ~DCB_AIRBORNE : p->flags & ~DCB_IN_WATER;
    if (deep)
        Swim(p, ground);
    else
        MoveUpAndDown(p, ground, before || p->support);
}

bool person_IsOnBareGround(const PersonDcb& p) {
    if (p.mounted_on || p.flags & DCB_IN_WATER) return false;
    if (!person_IsRemote(p)) return !p.support;
    DCB* below;   // of those whom others move only a vehicle below them is known
    sim_GroundBelow(&p, p.pose.position + FixedVec{0, 0, PERSON_STEP}, &below);
    return !below;
}

bool person_JumpsNow(const PersonDcb& p) {
    return p.control & CONTROL_JUMP && !p.mounted_on && !(p.flags & (DCB_AIRBORNE | DCB_IN_WATER)) &&
           person_GetStance(p) == STANCE_STAND;
}

Fixed person_GetEyeHeight(Stance stance) {
    static constexpr Fixed HEIGHTS[] = {0x1A800, 0x11800, 0x5800};   // 1.66, 1.09 and 0.34 m
    return HEIGHTS[stance];
}

// For what hits them, and what is attached to them.
static void SetMatrix(PersonDcb* p) {
    FixedPose standing = person_GetBodyPose(*p, p->pose.position + FixedVec{0, 0, p->step});
    if (veh_IsSeated(*p)) veh_GetSeatPose(*p, p->mounted_on->pose, &standing);
    math_AnglesToMatrix(&p->matrix, standing);
    p->flags |= DCB_MATRIX_SET;
}

void sim_UpdatePerson(PersonDcb* p) {
    p->previous = p->pose;
    p->previous_eyes = p->eye_offset;
    p->previous_step = p->step;
    p->step -= p->step / 6;
    if (p->on_event && --p->think < 1) p->on_event(p, 0, 0);
    if (p == player_Local && spectator_State.allowed) {
        TurnByKeys(p);
        WalkByAxes(p);
        return spectator_MoveBody(p);
    }
    if (p->flags & DCB_HIDDEN) return;

    AnimMotion motion;
    bool alive = !(p->flags & DCB_DEAD);
    bool remote = person_IsRemote(*p);
    if (alive)
        person_TickHands(p);
    else
        person_TurnFallen(p);
    if (remote) person_FollowLook(p);
    if (p->mount_kind == MOUNT_GUNNER) {
        if (!remote) TurnByKeys(p);
        wpn_OperateGun(p);
        bool onVehicle = p->mounted_on && p->mounted_on->parent;
        if (alive) person_RequestState(p, onVehicle ? ANIM_EMPLACED_2 : ANIM_EMPLACED);
        animmap_AdvanceObject(&motion, p);
    } else if (veh_IsSeated(*p)) {
        if (!remote) TurnByKeys(p);
        veh_TickSeated(p);
        if (alive) person_RequestState(p, p->mount_kind == MOUNT_PASSENGER ? ANIM_SIT : ANIM_DRIVE);
        animmap_AdvanceObject(&motion, p);
    } else if (remote) {
        person_Follow(p);
    } else {
        bool held = p->flags2 & DCB2_HOLD;   // he turns and shoots, but stays where he is
        if (!held) p->body_yaw += dcb_RideParent(p);
        if (alive) {
            TurnByKeys(p);
            WalkByAxes(p);
            if (held) p->control &= ~(CONTROL_MOVE | CONTROL_JUMP);
            p->moving_ticks = p->control & CONTROL_MOVE ? p->moving_ticks + 1 : 0;
            person_TurnBody(p);
            if (person_JumpsNow(*p)) {
                p->flags |= DCB_AIRBORNE;
                p->velocity.z = JUMP_SPEED;
            }
            person_RequestState(p, person_ChooseState(*p));
        }
        animmap_AdvanceObject(&motion, p);
        if (!held) Walk(p, alive ? motion : AnimMotion{});
        if (alive) person_MoveEyes(p);
        powerup_TouchNearby(p);
    }
    SetMatrix(p);
}

void sim_AttachAnimation(DCB* object) {
    if (!object->item || !object->model) return;
    const char* map = object->item->animation_map;
    animmap_LoadMap(*map ? map : object->model->fileName.c_str(), KEY_WEAPONS, /*channel=*/nullptr);
    animmap_AttachToObject(object);
    animmap_BindModelBones(object->model);
}

void sim_ResetMotionState(DCB* object) {
    PersonDcb* p = dcb_AsPerson(object);
    if (!p) return;
    person_MarkPlaced(p);
    p->velocity = {};
    p->flags &= ~(DCB_AIRBORNE | DCB_IN_WATER);
    p->control &= ~(CONTROL_STANCE | CONTROL_MOVE);
    p->body_yaw = p->pose.yaw;
    p->previous = p->pose;
    p->lean = p->step = p->previous_step = 0;
    p->recoil = p->aim_error = p->attack_animation = p->hit_animation = 0;
    p->moving_ticks = 0;
    p->eye_offset = p->previous_eyes = {0, 0, person_GetEyeHeight(STANCE_STAND)};
    p->deferred_body = 0;
    p->requested_body = p->body_state = person_ChooseState(*p);
    if (p->body_channel) animmap_SetAnimation(p->body_channel, p->body_state);   // or a run would carry it on
}

void sim_SettleAnimation(DCB* object) {
    PersonDcb* p = dcb_AsPerson(object);
    if (!p || !p->body_channel) return;
    for (int i = 0; i < SETTLE_TICKS; ++i) animmap_AdvanceObject(/*motion=*/nullptr, p);
    SetMatrix(p);
}
