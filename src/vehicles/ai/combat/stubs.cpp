/*
 * Gives the combat functions bodies that do nothing or return null or false, so that callers link
 * and run without combat. Only the taking of a target and the query for it do real work, on the
 * same record. Combat.cpp, flares.cpp and targets.cpp define many of the same functions, so a
 * program can link just one of the two sets.
 */
#include "vehicles/ai/combat/combat.h"
#include "vehicles/ai/states/table.h"
#include "world/objects/mission/airecord.h"
#include <algorithm>

// PENDING: combat
DCB* ai_FindTarget(VehicleDcb*) { return nullptr; }
void ai_SetTarget(DCB* vehicle, DCB* target) {
    AiVehicleRecord* record = vehicle->vehicle_ai;
    // Taking the same target twice must not count its attacker twice.
    if (!record || !vehicle->ai || record->target == target) return;
    if (record->target) record->target->attackers = std::max<int16_t>(record->target->attackers - 1, 0);
    record->target = vehicle->ai->target = target;
    if (target) ++target->attackers;
}
void ai_TakeTarget(VehicleDcb*, DCB*) {}
void ai_DropFlares(VehicleDcb*) {}
void ai_StopFiring(VehicleDcb*) {}
void air_EnterCombat(VehicleDcb*) {}
void air_UpdateCombat(VehicleDcb*) {}
void ground_EnterCombat(VehicleDcb*) {}
void ground_UpdateCombat(VehicleDcb*) {}
bool air_AttackRun(VehicleDcb*) { return false; }
bool air_PlaneAttackRun(VehicleDcb*) { return false; }
DCB* ai_ReselectTarget(VehicleDcb*) { return nullptr; }
DCB* ai_GetTargetPose(const DCB* vehicle, FixedPose* pose) {
    DCB* target = vehicle->vehicle_ai ? vehicle->vehicle_ai->target : nullptr;
    if (pose && target) *pose = target->pose;
    return target;
}
