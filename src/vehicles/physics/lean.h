// Boats heel and bikes lean into a turn: the controllers set the roll rate in `spin_rate`, from how far the vehicle
// leans already. `steer` is the height of its left axis (16.16).
#pragma once
#include "core/math/fixed.h"

struct VehicleDcb;

void veh_LeanBoat(VehicleDcb* vehicle, Fixed steer);
// `rate` in degrees a tick and `scale` replace the item's when they are not 0.
void veh_LeanBike(VehicleDcb* vehicle, Fixed steer, float rate = 0, float scale = 0);
void veh_LeanPush(VehicleDcb* vehicle, bool oneCorner);   // pushes the corners sideways as far as it leans
