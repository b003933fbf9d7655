// Combat of AI vehicles: whom they see, whom they choose, how they aim and fire. The states of combat themselves are
// declared with the others (states/table.h).
#pragma once
#include "game/ticks.h"
#include "vehicles/ai/record.h"

// A target that it cannot shoot at is given up after so many ticks.
inline constexpr int AI_PATIENCE = 10 * TICKS_PER_SECOND, AI_PLANE_PATIENCE = 15 * TICKS_PER_SECOND;

// The best visible target of the profile's categories; null: none.
DCB* ai_FindTarget(VehicleDcb* vehicle);
// Only here is a target taken or left: each object counts who attacks it.
void ai_SetTarget(DCB* vehicle, DCB* target);
// Takes a target that was found: events learn of it, and the crew needs its time to react.
void ai_TakeTarget(VehicleDcb* vehicle, DCB* target);
// Every four seconds it looks for a better one. The result of the look; null when it was not the time.
DCB* ai_ReselectTarget(VehicleDcb* vehicle);

void ai_DropFlares(VehicleDcb* vehicle);

// The query of the vehicles' classes: whom does it attack, and where is he? `pose` may be null.
DCB* ai_GetTargetPose(const DCB* vehicle, FixedPose* pose);

// --- Weapons

enum AiWeaponNumber : int32_t { WEAPON_NONE_FIRED, WEAPON_PRIMARY, WEAPON_SECONDARY };
enum AimForm { AIM_CHECKED, AIM_AGAIN };   // the second trusts that the way to the target is still clear

// Could it hit its target now?
bool ai_HasLineOfFire(VehicleDcb* vehicle);
// Turns the turret, if the weapon has one, and finds where a shot starts and goes. False: it cannot fire now.
bool ai_AimWeapon(VehicleDcb* vehicle, int weapon, AimForm form, FixedPose* shot);
void ai_TurnAttachedGun(const VehicleDcb* vehicle);   // a turret that is an item of its own follows the record's
