#include "world/sim/soldier/remote.h"
#include "combat/weapons/powerups/powerup.h"
#include "game/role.h"
#include "game/ticks.h"
#include "world/env/environment.h"
#include "world/models/animmap.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/dcb/poses.h"
#include "world/objects/items/itemdef.h"
#include "world/sim/collide/traces.h"
#include "world/sim/soldier/person.h"
#include "world/sim/soldier/steps.h"
#include "world/terrain/ground.h"
#include <algorithm>
#include <cstdlib>

static constexpr int AHEAD_MOST = 20;   // ticks for which they go on without a report: until a lost packet comes again
static constexpr int SHARE = 8;         // of the way to where they should be, taken in a tick
static constexpr int LOOK_SHARE = 4;
static constexpr Fixed CATCH_UP = FIXED_ONE / 20;   // metres a tick, beside one and a half times their own speed
static constexpr Fixed JUMP = 6 * FIXED_ONE;        // whoever is farther from there was put there

bool person_IsRemote(const PersonDcb& person) {
    if (!game_Role.network_game || &person == player_Local) return false;
    if (!game_Role.host) return true;
    return person.flags & DCB_PLAYER &&
           !(person.flags & DCB_DEAD);   // the dead report nothing: the host lets them fall
}

void person_MarkPlaced(PersonDcb* person) {
    if (game_Role.host) ++person->place_count;
    // What they stood on is elsewhere on their own machine, and so would they be.
    if (game_Role.host && person_IsRemote(*person) && !person->mounted_on) person->parent = person->support = nullptr;
    person->net_pose = person->pose;
    person->net_velocity = {};
    person->net_parent = DCB_NONE;
}

// --- Reports

static const VehicleDcb* CarrierOf(const PersonDcb& person) {
    const VehicleDcb* parent = dcb_AsVehicle(person.parent);
    return parent && parent->item_index ? parent : nullptr;
}

PersonReport person_Describe(const PersonDcb& person) {
    PersonReport report{.pose = person.pose,
                        .velocity = person.pose.position - person.previous.position,
                        .flags = person.flags & (DCB_AIRBORNE | DCB_IN_WATER),
                        .runs = person_IsRunning(person)};
    if (const VehicleDcb* parent = CarrierOf(person)) {
        FixedPose onParent;
        dcb_WorldToLocal(&onParent, person.pose, parent->pose);
        report.pose.position = onParent.position;
        report.parent = dcb_HandleOf(parent);
        report.velocity = person.velocity;
    }
    return report;
}

void person_TakeReport(PersonDcb* person, const PersonReport& report) {
    bool lands = (person->flags & DCB_AIRBORNE) && !((report.flags) & DCB_AIRBORNE);
    if (lands && game_Role.host && !(person->flags & DCB_DEAD)) {
        person->velocity.z = person->net_velocity.z;   // as they last fell
        person_Land(person);
    }
    person->flags = (person->flags & ~(DCB_AIRBORNE | DCB_IN_WATER)) | report.flags;
    person->parent = person->support = dcb_FromHandle(report.parent);
    person->net_parent = report.parent;
    person->net_pose = report.pose;
    person->net_velocity = report.velocity;
    person->net_runs = report.runs;
    person->net_age = 0;
}

// --- Following them

FixedVec person_Lifted(FixedVec place) {
    place.z = std::max(place.z, polytrn_GetGroundHeight(place.x, place.y));
    if (envState.waterLevel) place.z = std::max(place.z, envState.waterLevel - SWIM_DEPTH);
    return place;
}

static bool Drives(const DCB* object) {
    static constexpr Fixed CREEPS = FIXED_ONE / TICKS_PER_SECOND;   // on its springs, say
    return obj_IsVehicle(object) && math_Length(object->pose.position - object->previous.position) > CREEPS;
}

// Else who says that they run into a wall, or into a parked tank, would be in it or behind it for all others, and fire
// from before it. What drives is elsewhere on their own machine.
static FixedVec BeforeWall(const PersonDcb& person, FixedVec from, FixedVec to) {
    static constexpr FixedVec WAIST = {0, 0, FIXED_ONE / 2};
    FixedVec way = {to.x - from.x, to.y - from.y, 0};
    Fixed length = math_Length(way);
    if (!length) return to;
    FixedVec hit = to + WAIST + math_Shorten(way, PERSON_RADIUS), start = from + WAIST;
    const DCB* wall = geo_ClipSegmentToWorld(&person, start, &hit);
    if (!wall || Drives(wall)) return to;
    FixedVec free =
        math_Shorten(way, std::clamp(math_Length2D(hit.x - start.x, hit.y - start.y) - PERSON_RADIUS, 0, length));
    return {from.x + free.x, from.y + free.y, to.z};
}

FixedVec person_Foresee(const PersonDcb& person, int ticks) {
    FixedVec from = person.net_pose.position;
    if (person.parent) {
        FixedMatrix matrix;
        math_AnglesToMatrix(&matrix, person.parent->pose);
        math_TransformFixed(matrix, person.net_pose.position, &from);
    }
    FixedVec speed = person.net_velocity, there = from + FixedVec{speed.x * ticks, speed.y * ticks, speed.z * ticks};
    there = BeforeWall(person, from, there);
    if (from.z - there.z > PERSON_STEP) {   // a fall ends on a roof, too
        DCB* below;
        there.z = std::max(there.z, sim_GroundBelow(&person, {there.x, there.y, from.z + PERSON_STEP}, &below));
    }
    return person_Lifted(there);
}

static FixedVec WhereHeShouldBe(const PersonDcb& person) {
    return person_Foresee(person, std::min<int>(person.net_age, AHEAD_MOST));
}

// The last bit of a way is taken whole, so that they arrive.
static int32_t Step(int32_t way, int share) { return std::abs(int64_t{way}) < share ? way : way / share; }

void person_JumpToReport(PersonDcb* person) {
    person->pose = {WhereHeShouldBe(*person), person->net_pose.yaw, person->net_pose.pitch, 0};
    person->previous = person->pose;
    person->body_yaw = person->pose.yaw;
}

static void Glide(PersonDcb* person) {
    if (dcb_HandleOf(person->parent) != person->net_parent) return;   // what they stood on is gone
    FixedVec way = WhereHeShouldBe(*person) - person->pose.position;
    person->net_age = static_cast<int16_t>(std::min(person->net_age + 1, INT16_MAX));
    if (math_Length(way) > JUMP) return person_JumpToReport(person);
    FixedVec step = {Step(way.x, SHARE), Step(way.y, SHARE), Step(way.z, SHARE)};
    // After reports that were held up they run there, and do not leap; from far away faster, or they would stand where
    // nobody hits them for seconds.
    Fixed most = std::max(math_Length(person->net_velocity) * 3 / 2 + CATCH_UP, math_Length(step) / 4);
    person->velocity = math_Shorten(step, most);
    person->pose.position = person_Lifted(person->pose.position + person->velocity);
}

void person_FollowLook(PersonDcb* person) {
    if (person->flags & DCB_DEAD) return;
    person->pose.yaw += Step(person->net_pose.yaw - person->pose.yaw, LOOK_SHARE);
    person->pose.pitch += Step(person->net_pose.pitch - person->pose.pitch, LOOK_SHARE);
}

static bool IsWalk(int state, int first) { return state >= first && state < first + 8; }

// They are shown where they were a moment ago: their feet go on until they have stopped here, too, and whoever jumped
// lands when they are down.
static int ShownState(const PersonDcb& person) {
    static constexpr Fixed RUNS = 3 * FIXED_ONE / TICKS_PER_SECOND, WALKS = FIXED_ONE / TICKS_PER_SECOND;
    int state = person_ChooseState(person), before = person.body_state;
    Fixed speed = math_Length2D(person.velocity.x, person.velocity.y);
    bool stands = state == ANIM_IDLE || state == ANIM_TURN_LEFT || state == ANIM_TURN_RIGHT;
    bool crouches = state == ANIM_IDLE_CROUCH || state == ANIM_TURN_CROUCHED;
    bool walksOn = (stands && before == ANIM_RUN && speed > RUNS) ||
                   (stands && IsWalk(before, ANIM_WALK) && speed > WALKS) ||
                   (crouches && IsWalk(before, ANIM_CROUCH_WALK) && speed > WALKS);
    bool falls = before == ANIM_JUMP_LOOP && !(person.flags & DCB_IN_WATER) && person.velocity.z < -WALKS;
    if (falls) {
        DCB* below;
        FixedVec feet = person.pose.position;
        falls = feet.z - sim_GroundBelow(&person, feet + FixedVec{0, 0, PERSON_STEP}, &below) > FIXED_ONE / 8;
    }
    return walksOn || falls ? before : state;
}

void person_Follow(PersonDcb* person) {
    bool alive = !(person->flags & DCB_DEAD);
    Angle turn = dcb_RideParent(person);
    person->body_yaw += turn;
    person->net_pose.yaw += turn;
    if (alive) {
        person_TurnBody(person);
        person_RequestState(person, ShownState(*person));
    }
    animmap_AdvanceObject(/*motion=*/nullptr, person);
    Glide(person);
    if (alive) person_MoveEyes(person);
    if (!game_Role.host) return;
    FixedVec pushed = person->pose.position;   // their own program moves them out of the way; here it only hurts
    if (alive) person_PushFromObjects(person, &pushed);
    powerup_TouchNearby(person);
}
