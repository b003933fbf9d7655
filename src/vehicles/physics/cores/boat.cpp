#include "vehicles/physics/cores/cores.h"

// PENDING: all of it
void veh_PhysicsBoat(VehicleDcb*, MoveKind) {}
