// What drives and swims: following the route, turning about under attack, being parked, dying.
#include "combat/rounds/flight/damage.h"
#include "server/senders.h"
#include "vehicles/ai/combat/combat.h"
#include "vehicles/ai/states/table.h"
#include "vehicles/move/wrecks.h"
#include "world/env/environment.h"
#include "world/objects/dcb/life.h"
#include "world/objects/items/itemdef.h"
#include <algorithm>
#include <cstdlib>

static constexpr Fixed ROLLING = 1056;   // 1 m/s: what dies at this speed or below dies where it is

Fixed ai_LevelSpeed(const DCB* object) { return math_Length2D(object->velocity.x, object->velocity.y); }

void ground_PostDeath(VehicleDcb* vehicle) {
    ai_Post(vehicle, ai_LevelSpeed(vehicle) > ROLLING ? AI_MESSAGE_DYING : AI_MESSAGE_DEAD);
}

// --- Following the route

void ground_UpdateRoute(VehicleDcb* vehicle) {
    AiVehicleRecord* record = vehicle->vehicle_ai;
    if (vehicle->health < 1) return ground_PostDeath(vehicle);
    DCB* target = record->profile->combat_flags & AI_NO_ACTION ? nullptr : ai_FindTarget(vehicle);
    ai_RunCountermeasures(vehicle);
    if (!target) return ai_FollowRouteGround(vehicle);
    ai_TakeTarget(vehicle, target);
    record->requested_state = GROUND_COMBAT;
}

// --- Evading: it turns about

static constexpr Angle ABOUT = 0x7FFFFFFF;

void ground_EnterEvading(VehicleDcb* vehicle) {
    AiVehicleRecord* record = vehicle->vehicle_ai;
    uint32_t flags = record->profile->evade_flags;
    ai_RaiseAlarm(vehicle);
    if (flags & AI_FOLLOW_WP) {
        record->requested_state = record->target ? GROUND_COMBAT : GROUND_FOLLOWWP;
        return;
    }
    if (flags & AI_FLEE) {
        record->requested_state = GROUND_COMBAT;
        return;
    }
    if (vehicle->health < 1) return ground_PostDeath(vehicle);
    record->manoeuvre = {.row = 1, .turn = ABOUT, .turning = 1};
    record->goal.yaw = vehicle->pose.yaw + ABOUT;
    record->goal.pitch = record->goal.roll = 0;
    record->speed = record->combat_speed;
}

void ground_UpdateEvading(VehicleDcb* vehicle) {
    AiVehicleRecord* record = vehicle->vehicle_ai;
    if (vehicle->health < 1) return ground_PostDeath(vehicle);
    ai_RunCountermeasures(vehicle);
    if (!record->manoeuvre.turning) return ai_ReturnFromEvading(vehicle);
    int64_t left = std::abs(int64_t{Angle{record->goal.yaw - vehicle->pose.yaw}});
    if (left < vehicle->item->turn_rate) record->manoeuvre.turning = 0;
}

// --- Parked

void ground_UpdateParked(VehicleDcb* vehicle) {
    AiVehicleRecord* record = vehicle->vehicle_ai;
    bool isBoat = record->profile->subtype == SUBTYPE_BOAT;
    if (vehicle->health <= 0) return ai_Post(vehicle, isBoat ? AI_MESSAGE_DYING : AI_MESSAGE_DEAD_PARKED);
    if (!isBoat) return;
    record->goal = vehicle->pose;
    record->goal.position.z = envState.waterLevel;
}

// --- The end

static void Destroy(VehicleDcb* vehicle) {
    if (vehicle->flags & DCB_WRECK) return;
    veh_OnDestroyed(vehicle, DESTROY_LOUD);
    server_SendObjectEvent(vehicle, 0);
}

static void KillTurrets(const VehicleDcb* vehicle) {
    for (const AiTurretChild& child : vehicle->vehicle_ai->children) {
        VehicleDcb* gun = child.object;
        if (!gun || gun->health <= 0) continue;
        rounds_GetDamageInfo()->damage = 0;
        gun->health = 0;
        if (gun->on_event) gun->on_event(gun, EVENT_ROUND, 0);
    }
}

void ground_EnterDying(VehicleDcb* vehicle) {
    dcb_ForgetRenderEffects(vehicle);
    Destroy(vehicle);
    if (vehicle->item->carries_turrets) KillTurrets(vehicle);
    ai_RaiseAlarm(vehicle);
    if (ai_LevelSpeed(vehicle) <= ROLLING) ai_Post(vehicle, AI_MESSAGE_DEAD);
}

void ground_UpdateDying(VehicleDcb* vehicle) {
    AiVehicleRecord* record = vehicle->vehicle_ai;
    FixedVec before = vehicle->previous.position;
    ai_SettleWreck(vehicle);
    FixedVec step = vehicle->pose.position - before;
    bool moved = std::max({std::abs(step.x), std::abs(step.y), std::abs(step.z)}) > 1023;
    if (!moved || ai_LevelSpeed(vehicle) <= ROLLING) return ai_Post(vehicle, AI_MESSAGE_DEAD);
    record->speed = record->current_speed = 0;
    record->goal.pitch = record->goal.roll = 0;
}

void ground_EnterDead(VehicleDcb* vehicle) {
    Destroy(vehicle);
    ai_BecomeDead(vehicle);
}

void ground_UpdateDead(VehicleDcb* vehicle) {
    ai_SettleWreck(vehicle);
    ai_CountToRespawn(vehicle, 16);
}
