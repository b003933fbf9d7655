// Vehicles that were left alone, away from their home.
#include "game/role.h"
#include "vehicles/move/motions.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/dcb/poses.h"
#include <algorithm>

static constexpr int SCAN_TICKS = 16, FIRST_SCAN = 32;
static constexpr int GRACE_TICKS = 3410, END_TICKS = 3720;   // 55 and 60 seconds
static constexpr Fixed REACH = 12 * FIXED_ONE;
static constexpr Fixed NUDGE = 1024;

static bool IsWithin(FixedVec a, FixedVec b, int64_t reach) {
    int64_t dx = int64_t{a.x} - b.x, dy = int64_t{a.y} - b.y, dz = int64_t{a.z} - b.z;
    if (std::max({std::abs(dx), std::abs(dy), std::abs(dz)}) > reach) return false;
    return double(dx) * double(dx) + double(dy) * double(dy) + double(dz) * double(dz) <= double(reach) * double(reach);
}

static bool IsAttended(const VehicleDcb& v) {
    auto people = dcb_People();
    return std::any_of(people.begin(), people.end(), [&v](const PersonDcb& person) {
        return person.item_index && !(person.flags & (DCB_HIDDEN | DCB_DEAD)) &&
               IsWithin(person.pose.position, v.pose.position, int64_t{person.size} + v.size + REACH);
    });
}

// Also true when the carrier that its home is on has gone: then there is nowhere to come back to.
static bool IsHome(const VehicleDcb& v) {
    FixedPose home = v.home_pose;
    if (v.home_parent) {
        if (v.home_parent->flags & DCB_DEAD) return true;
        dcb_LocalToWorld(&home, v.home_pose, v.home_parent->pose);
    }
    return IsWithin(v.pose.position, home.position, REACH);
}

void veh_CheckAbandoned(VehicleDcb* v) {
    static constexpr int NO_RESPAWN_LEFT = 1;
    if (v->respawns_left == NO_RESPAWN_LEFT) return;
    ++v->abandon_ticks;
    if (!game_Role.host || v->abandon_ticks % SCAN_TICKS) return;
    if (v->abandon_ticks > FIRST_SCAN && IsAttended(*v)) v->abandon_ticks = 0;
    if (v->abandon_ticks <= GRACE_TICKS || IsHome(*v)) return;
    if (v->abandon_ticks <= END_TICKS) {
        v->velocity.z += NUDGE;
        return;
    }
    v->health = 0;
    v->last_attacker = nullptr;
}
