// The physics state of a vehicle, whose fields stand in VehicleDcb.
#pragma once

struct VehicleDcb;

void veh_ClearMotionState(VehicleDcb* vehicle);   // when it is set up: it does not spin
