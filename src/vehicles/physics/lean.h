// Boats heel and bikes lean into a turn: the controllers set the roll rate in `spin_rate`. What they follow is the
// steering, which the core leaves in `lean_angle`; how far the body leans already is `lean`, the height of its left
// axis (16.16). A right turn steers by a positive angle and raises the left side.
// The game itself does not call veh_LeanPush.
#pragma once
#include "core/math/fixed.h"

struct VehicleDcb;

void veh_LeanBoat(VehicleDcb* vehicle, Fixed lean);
// `rate` in degrees a tick and `scale` replace the item's when they are not 0.
void veh_LeanBike(VehicleDcb* vehicle, Fixed lean, float rate = 0, float scale = 0);
void veh_LeanPush(VehicleDcb* vehicle, bool oneCorner);   // pushes the corners sideways as far as it steers
