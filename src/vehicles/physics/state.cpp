#include "vehicles/physics/state.h"
#include "world/objects/dcb/vehicledcb.h"

void veh_ClearMotionState(VehicleDcb* vehicle) { math_FixedIdentity(&vehicle->spin_matrix); }
