// Mounted guns: how a person takes the controls of a gun that stands on the ground or on a vehicle.
#pragma once

struct PersonDcb;
struct VehicleDcb;

// `seat` is the gun's userpoint, from 1. Without `force` a player who has no weapon in hand is refused.
bool wpn_MountGun(PersonDcb* gunner, VehicleDcb* gun, int seat, bool force);
