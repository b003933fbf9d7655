// Shots that rock a vehicle: its own, and those that hit it. The tilt takes 40 ticks to go back.
#pragma once
#include "core/math/fixed.h"

struct VehicleDcb;

// A tank's gun fires; `direction` is against the muzzle's. `strength` is the weapon action's value.
void veh_ApplyRecoilTilt(VehicleDcb* vehicle, int32_t strength, FixedVec direction);
void veh_ApplyHitTilt(VehicleDcb* vehicle, int32_t strength, FixedVec direction, FixedVec impact);
