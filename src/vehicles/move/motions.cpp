#include "vehicles/move/motions.h"

// PENDING: the motions, and the end of abandoned vehicles
void veh_MoveCar(DCB*) {}
void veh_MoveTrain(DCB*) {}
void veh_MoveBoat(DCB*) {}
void veh_MoveAmphibious(DCB*) {}
void veh_MoveBike(DCB*) {}
void veh_MoveTank(DCB*) {}
void veh_MoveAircraft(DCB*) {}
void veh_MoveNothing(DCB*) {}
void veh_CheckAbandoned(VehicleDcb*) {}
