// What the states do, for the table in machine.cpp, and what they share.
#pragma once
#include "vehicles/ai/states/states.h"

// --- Aircraft
void air_EnterLanding(VehicleDcb* vehicle);
void air_UpdateLanding(VehicleDcb* vehicle);
void air_UpdateRoute(VehicleDcb* vehicle);
void air_EnterEvading(VehicleDcb* vehicle);
void air_UpdateEvading(VehicleDcb* vehicle);
void air_EnterDying(VehicleDcb* vehicle);
void air_UpdateDying(VehicleDcb* vehicle);
void air_UpdateParked(VehicleDcb* vehicle);
void air_EnterDead(VehicleDcb* vehicle);
void air_UpdateDead(VehicleDcb* vehicle);
void air_EnterCombat(VehicleDcb* vehicle);
void air_UpdateCombat(VehicleDcb* vehicle);
void air_StopSliding(VehicleDcb* vehicle);

// --- On land and water
void ground_UpdateRoute(VehicleDcb* vehicle);
void ground_EnterEvading(VehicleDcb* vehicle);
void ground_UpdateEvading(VehicleDcb* vehicle);
void ground_EnterDying(VehicleDcb* vehicle);
void ground_UpdateDying(VehicleDcb* vehicle);
void ground_UpdateParked(VehicleDcb* vehicle);
void ground_EnterDead(VehicleDcb* vehicle);
void ground_UpdateDead(VehicleDcb* vehicle);
void ground_EnterCombat(VehicleDcb* vehicle);
void ground_UpdateCombat(VehicleDcb* vehicle);

// --- Both
void ai_CalmDown(VehicleDcb* vehicle);     // alert green
void ai_RaiseAlarm(VehicleDcb* vehicle);   // alert red, its group fights, its neighbours hear of it
void ai_StopFiring(VehicleDcb* vehicle);

// Steers along the route; in combat as fast as that allows.
void ai_FollowRouteAir(VehicleDcb* vehicle);
void ai_FollowRouteGround(VehicleDcb* vehicle);
// Drops flares while the countermeasure timer runs, and lowers it by a think's ticks.
void ai_RunCountermeasures(VehicleDcb* vehicle);
void ai_ReturnFromEvading(VehicleDcb* vehicle);   // to combat, or to what it did before

// Manoeuvres of aircraft, by the numbers that saves have for them.
enum AiManoeuvreId : uint32_t {
    MANOEUVRE_QUARTER_TURN = 0,
    MANOEUVRE_BREAK = 1,   // away, then round to the attacker
    MANOEUVRE_HALF_TURN = 2,
    MANOEUVRE_HOVER = 3,
    MANOEUVRE_HOLD = 4,
    MANOEUVRE_ATTACK = 0x10000,
    MANOEUVRE_PLANE_ATTACK = 0x10005,
};
void ai_StartManoeuvre(AiVehicleRecord* record, AiManoeuvreId id);
int ai_FindManoeuvre(uint32_t id);   // its row, as AiManoeuvre has it; 0: there is no such
uint32_t ai_GetManoeuvreId(int row);
bool ai_StepManoeuvre(VehicleDcb* vehicle);   // false: it is over
bool air_AttackRun(VehicleDcb* vehicle);
bool air_PlaneAttackRun(VehicleDcb* vehicle);

// Posts that the vehicle, whose health is gone, dies or is dead. Aircraft die in the air, others while they roll.
void air_PostDeath(VehicleDcb* vehicle);
void ground_PostDeath(VehicleDcb* vehicle);
Fixed ai_LevelSpeed(const DCB* object);   // over the ground

void ai_BecomeDead(VehicleDcb* vehicle);   // what both kinds of death have in common
// Counts the thinks of a dead vehicle, and brings it back after so many. The vehicle may be gone afterwards.
void ai_CountToRespawn(VehicleDcb* vehicle, int thinks);

// 0 ahead to 128 behind, in 1/256 of a turn.
int ai_FoldBearing(Angle relative);
Angle ai_HeadingTo(const DCB* from, FixedVec to);
