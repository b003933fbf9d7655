#include "vehicles/move/rotors.h"

// PENDING: rotors
bool veh_UpdateRotor(VehicleDcb*, AiVehicleRecord*, bool) { return false; }
void veh_SpinGroundRotor(VehicleDcb*, AiVehicleRecord*) {}
void veh_SetRotorSpeed(VehicleDcb*, Angle) {}
Angle veh_GetRotorAccel(const VehicleDcb*) { return 0; }
int veh_GetMuzzlePart(const DCB*, int*) { return -1; }
void veh_SetupGunAndRotor(VehicleDcb*, AiVehicleRecord*) {}
