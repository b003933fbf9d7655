// Mounted guns: how a person takes the controls of a gun that stands on the ground or on a vehicle, turns it and leaves
// it. The gun follows the operator's view, within its limits; its model turns by the registers VEHICLE_GUNYAW and
// VEHICLE_GUNPITCH, and its userpoints say where they stand ("UseGun") and where their eyes are ("CAMERA").
// The game itself does not call wpn_GetOccupantGunIndex.
#pragma once
#include "core/math/fixed.h"

struct DCB;
struct PersonDcb;
struct VehicleDcb;
struct WeaponSlot;

void wpn_SetupGun(VehicleDcb* gun);   // by mission_SetupObject: its weapon, muzzles and points

// `seat` is the gun's userpoint, from 1. Without `force` a player who has no weapon in hand is refused.
bool wpn_MountGun(PersonDcb* gunner, VehicleDcb* gun, int seat, bool force);
void wpn_SwitchSeatWeapon(PersonDcb* gunner, bool toVehicles);   // on a turret: its gun, or the seat's own
void wpn_TakeVehicleGun(PersonDcb* user, VehicleDcb* vehicle);   // of their seat: its driver fires it, or they have it
void wpn_LeaveGun(PersonDcb* gunner, VehicleDcb* gun);           // by dcb_Dismount: their own weapon comes back

// From the gun's own heading and level.
struct AimLimits {
    Angle yaw_up = 0, yaw_down = 0, pitch_up = 0, pitch_down = 0;
};
AimLimits wpn_GetGunAimLimits(const WeaponSlot* state, const DCB* gun);   // `gun` may be null: the weapon's own
bool wpn_ClampAim(Angle* angle, Angle upper, Angle lower);                // true: it was at or near a limit

void wpn_OperateGun(PersonDcb* gunner);   // every tick, in place of their walk: turns the gun, and them with it
void wpn_PlaceOperatorAtGun(PersonDcb* gunner, VehicleDcb* gun);
void wpn_GetMountedViewPose(FixedPose* out, const PersonDcb* gunner);
int wpn_GetOccupantGunIndex(const PersonDcb* occupant);   // the number that the vehicle's item gives the gun of a seat

// The guns of a vehicle share its object set.
void wpn_RemoveFromArmoryGroup(DCB* object);    // its guns go with it
void wpn_ReleaseVehicleTurrets(DCB* vehicle);   // it has been destroyed
