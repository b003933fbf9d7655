#include "vehicles/move/motions.h"
#include "vehicles/move/drive/drive.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"

using DriveFunction = void (*)(VehicleDcb* vehicle, MoveKind kind);

static void Move(DCB* object, MoveKind kind, DriveFunction physics, DriveFunction plain) {
    VehicleDcb* vehicle = dcb_AsVehicle(object);
    if (vehicle && vehicle->item) (vehicle->item->physics ? physics : plain)(vehicle, kind);
}

void veh_MoveCar(DCB* v) { Move(v, MOVE_LAND, veh_MoveWheeledPhysics, veh_MoveWheeledLegacy); }
void veh_MoveTrain(DCB* v) { Move(v, MOVE_LAND, veh_MoveWheeledPhysics, veh_MoveWheeledLegacy); }
void veh_MoveBoat(DCB* v) { Move(v, MOVE_BOAT, veh_MoveBoatPhysics, veh_MoveBoatLegacy); }
void veh_MoveAmphibious(DCB* v) {
    if (v->flags & DCB_IN_WATER)
        Move(v, MOVE_AMPHIBIOUS, veh_MoveBoatPhysics, veh_MoveBoatLegacy);
    else
        Move(v, MOVE_AMPHIBIOUS, veh_MoveWheeledPhysics, veh_MoveWheeledLegacy);
}
void veh_MoveBike(DCB* v) { Move(v, MOVE_LAND, veh_MoveBikePhysics, veh_MoveBikePhysics); }
void veh_MoveTank(DCB* v) { Move(v, MOVE_LAND, veh_MoveTrackedPhysics, veh_MoveTrackedPhysics); }
void veh_MoveNothing(DCB*) {}
