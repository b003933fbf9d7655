#include "vehicles/physics/body/tilt.h"

// PENDING: all of it
void veh_ApplyRecoilTilt(VehicleDcb*, int32_t, FixedVec) {}
void veh_ApplyHitTilt(VehicleDcb*, int32_t, FixedVec, FixedVec) {}
