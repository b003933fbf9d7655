// Helicopters and planes: landing, following the route, being parked, dying.
#include "combat/weapons/ammo/ammodef.h"
#include "server/senders.h"
#include "vehicles/ai/combat/combat.h"
#include "vehicles/ai/states/table.h"
#include "vehicles/move/wrecks.h"
#include "world/objects/dcb/life.h"
#include "world/objects/mission/airecord.h"
#include <algorithm>

void air_StopSliding(VehicleDcb* vehicle) {
    vehicle->vehicle_ai->side_speed = 0;
    ai_StopFiring(vehicle);
}

void air_PostDeath(VehicleDcb* vehicle) {
    bool flies = vehicle->pose.position.z >= ai_GroundHeightBelow(vehicle, 0);
    ai_Post(vehicle, flies ? AI_MESSAGE_DYING : AI_MESSAGE_DEAD);
}

void ai_RunCountermeasures(VehicleDcb* vehicle) {
    AiVehicleRecord* record = vehicle->vehicle_ai;
    if (record->counter_timer >= 1 && record->profile->evade_flags & AI_COUNTER) ai_DropFlares(vehicle);
    record->counter_timer = std::max(record->counter_timer - record->think_interval, 0);
}

// --- Landing

static constexpr Fixed GENTLE_CLIMB = 2114;   // 2 m/s

void air_EnterLanding(VehicleDcb* vehicle) {
    AiVehicleRecord* record = vehicle->vehicle_ai;
    ai_CalmDown(vehicle);
    record->climb_rate = record->profile->patrol_climb >> 1;
    record->goal = vehicle->pose;
    record->goal.pitch = record->goal.roll = 0;
    record->speed = record->side_speed = 0;
    if (vehicle->pose.position.z < ai_GroundHeightBelow(vehicle, 0) - 0x4000) ai_Post(vehicle, AI_MESSAGE_DEAD);
}

// An aircraft sinks by a sixteenth of the way to its goal in a tick: a goal on the ground itself would let it crash. So
// the goal goes down before it.
void air_UpdateLanding(VehicleDcb* vehicle) {
    static constexpr Fixed INTO_GROUND = 0x2000;   // until it stands
    AiVehicleRecord* record = vehicle->vehicle_ai;
    Fixed height = vehicle->pose.position.z, ground = ai_GroundHeightBelow(vehicle, 0), above = height - ground;
    record->speed = 0;
    if (above > 0 && vehicle->flags & DCB_AIRBORNE) {
        record->climb_rate = above >= 5 * FIXED_ONE ? record->profile->patrol_climb >> 1 : GENTLE_CLIMB;
        record->goal.position.z =
            std::max(height - (16 + record->think_interval) * record->climb_rate, ground - INTO_GROUND);
        return;
    }
    vehicle->pose.position.z = std::max(height, ground);
    record->goal.position.z = ground;
    record->climb_rate = 0;
    record->requested_state = HELO_PRETTY;
}

// --- Following the route

void air_UpdateRoute(VehicleDcb* vehicle) {
    AiVehicleRecord* record = vehicle->vehicle_ai;
    if (vehicle->health < 1) return air_PostDeath(vehicle);
    DCB* target = record->profile->combat_flags & AI_NO_ACTION ? nullptr : ai_FindTarget(vehicle);
    ai_RunCountermeasures(vehicle);
    if (!target) return ai_FollowRouteAir(vehicle);
    ai_TakeTarget(vehicle, target);
    record->requested_state = HELO_COMBAT;
}

// --- Parked

void air_UpdateParked(VehicleDcb* vehicle) {
    if (vehicle->health <= 0) ai_Post(vehicle, AI_MESSAGE_DEAD_PARKED);
}

// --- The end

// A mission can mark an aircraft by this ammunition: it dies without a crash.
static bool DiesQuietly(const VehicleDcb* vehicle) {
    return vehicle->ai && ammo_GetDef(vehicle->ai->ammo)->name == "20mm";
}

static void Crash(VehicleDcb* vehicle, bool falls) {
    veh_HeliCrashStart(vehicle, falls, DESTROY_LOUD);
    server_SendObjectEvent(vehicle, 0);
}

static constexpr Fixed FALL = 1336;   // 1.3 m/s faster at each think

void air_EnterDying(VehicleDcb* vehicle) {
    AiVehicleRecord* record = vehicle->vehicle_ai;
    dcb_ForgetRenderEffects(vehicle);
    Fixed ground = ai_GroundHeightBelow(vehicle, 0);
    bool flies = ground < vehicle->pose.position.z;
    if (flies && !DiesQuietly(vehicle) && !(vehicle->flags & DCB_WRECK)) Crash(vehicle, /*falls=*/true);
    ai_RaiseAlarm(vehicle);
    record->climb_rate = FALL;
    if (vehicle->pose.position.z < ground) ai_Post(vehicle, AI_MESSAGE_DEAD);
}

void air_UpdateDying(VehicleDcb* vehicle) {
    AiVehicleRecord* record = vehicle->vehicle_ai;
    bool rests = vehicle->pose.position == vehicle->previous.position;
    if (rests || ai_GroundHeightBelow(vehicle, 0) >= vehicle->pose.position.z) {
        vehicle->velocity.z = 0;
        return ai_Post(vehicle, AI_MESSAGE_DEAD);
    }
    record->climb_rate += FALL;
    record->goal.position.z = -1000 * FIXED_ONE;
    record->goal.yaw = vehicle->pose.yaw + 0x7FFFFFFF;
    record->goal.pitch = record->goal.roll = 0;
    record->speed = record->patrol_speed;
}

void air_EnterDead(VehicleDcb* vehicle) {
    if (!(vehicle->flags & DCB_WRECK)) {
        bool isBuried = vehicle->pose.position.z < ai_GroundHeightBelow(vehicle, 0) - 0x4000;
        Crash(vehicle, /*falls=*/!isBuried);
    }
    ai_BecomeDead(vehicle);
}

void air_UpdateDead(VehicleDcb* vehicle) { ai_CountToRespawn(vehicle, 31); }
