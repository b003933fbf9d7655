// What vehicles know of each other: alerts among neighbours, assigned targets, and the debug page.
#include "vehicles/ai/combat/combat.h"
#include "vehicles/ai/states/table.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/mission/tables.h"
#include "world/objects/sides.h"
#include <algorithm>
#include <cstdio>

static void SetAlert(VehicleDcb* vehicle, AiAlert level) {
    if (vehicle->ai) vehicle->ai->alert = level;
    vehicle->vehicle_ai->alert = vehicle->vehicle_ai->pending_alert = level;
}

void ai_CalmDown(VehicleDcb* vehicle) { SetAlert(vehicle, ALERT_GREEN); }

void ai_RaiseAlarm(VehicleDcb* vehicle) {
    SetAlert(vehicle, ALERT_RED);
    mission_SetGroupEngaged(vehicle->mission_group);
    ai_AlertNearby(vehicle);
}

static bool IsWithin(FixedVec a, FixedVec b, int64_t reach) {
    int64_t x = int64_t{a.x} - b.x, y = int64_t{a.y} - b.y, z = int64_t{a.z} - b.z;
    auto far = [reach](int64_t d) { return d > reach || d < -reach; };
    return !far(x) && !far(y) && !far(z) && x * x + y * y + z * z <= reach * reach;
}

void ai_AlertNearby(const VehicleDcb* vehicle) {
    static constexpr int64_t REACH = 100 * int64_t{FIXED_ONE};
    if (!vehicle->vehicle_ai || !vehicle->ai) return;
    for (VehicleDcb& other : dcb_Moving()) {
        bool hears = other.item_index && &other != vehicle && AreComrades(&other, vehicle) && other.health > 0 &&
                     !(other.flags & (DCB_DEAD | DCB_PLAYER));
        if (!hears || !IsWithin(vehicle->pose.position, other.pose.position, REACH)) continue;
        vehicle->ai->alert = ALERT_RED;
        if (other.vehicle_ai) other.vehicle_ai->pending_alert = ALERT_RED;
    }
}

void ai_ForgetDead(const DCB* object) {
    for (VehicleDcb& vehicle : dcb_Moving()) {
        AiVehicleRecord* record = vehicle.vehicle_ai;
        if (!record) continue;
        if (record->target == object) ai_SetTarget(&vehicle, /*target=*/nullptr);
        for (DCB** link : {&record->assigned_target, &record->last_attacker})
            if (*link == object) *link = nullptr;
    }
}

void ai_ForgetObject(const DCB* object) {
    ai_ForgetDead(object);
    auto forget = [object](DCB* other) {
        if (!other->vehicle_ai && other->ai && other->ai->target == object) other->ai->target = nullptr;
    };
    for (PersonDcb& person : dcb_People()) forget(&person);
    for (VehicleDcb& vehicle : dcb_Moving()) forget(&vehicle);
}

void ai_AssignTargetBySsn(AiVehicleRecord* record, int ssn) {
    record->assigned_target = nullptr;
    if (ssn == 0) return;
    for (int pool : {POOL_PEOPLE, POOL_MOVING, POOL_STATIC})
        if (DCB* object = obj_FindBySsn(pool, ssn)) {
            bool isDeadPerson = pool == POOL_PEOPLE && object->flags & DCB_DEAD;
            if (!isDeadPerson) record->assigned_target = object;
            return;
        }
}

int ai_DebugText(const DCB* vehicle, char (&lines)[AI_DEBUG_LINES][AI_DEBUG_LINE]) {
    const AiVehicleRecord* record = vehicle->vehicle_ai;
    if (!record) return 0;
    const AiSteerTarget& steer = record->steer;
    auto print = [&lines](int line, auto... args) { std::snprintf(lines[line], AI_DEBUG_LINE, args...); };
    print(0, "AI Def:     %s", record->profile->name);
    print(1, "State:      %s  (%i)", ai_StateName(record->state), record->think_count);
    if (steer.kind)
        print(2, "Waypoint: %i:%i     dist:%im", steer.route, steer.point, steer.distance >> 16);
    else
        print(2, "%s", "Waypoint: None");
    print(3, "%s", "");
    print(4, "Msg Queue:    %i entries", ai_CountMessages());
    return AI_DEBUG_LINES;
}
