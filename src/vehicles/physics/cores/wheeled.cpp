#include "vehicles/physics/cores/cores.h"

// PENDING: all of it
void veh_PhysicsWheeled(VehicleDcb*, MoveKind) {}
