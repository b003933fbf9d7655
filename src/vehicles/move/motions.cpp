#include "vehicles/move/motions.h"
#include "vehicles/move/drive/drive.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"

namespace {

struct Drive {
    MoveStyle style;
    void (*step)(const VehicleMove& move, MoveKind kind);
};

constexpr Drive WHEELED = {STYLE_WHEELED, veh_DriveWheeled}, BIKE = {STYLE_BIKE, veh_DriveBike},
                TRACKED = {STYLE_TRACKED, veh_DriveTracked}, BOAT = {STYLE_BOAT, veh_DriveBoat},
                PLAIN_WHEELED = {STYLE_PLAIN_WHEELED, veh_DrivePlainWheeled},
                PLAIN_BOAT = {STYLE_PLAIN_BOAT, veh_DrivePlainBoat};

void Move(DCB* object, MoveKind kind, const Drive& physics, const Drive& plain) {
    VehicleDcb* vehicle = dcb_AsVehicle(object);
    if (!vehicle || !vehicle->item) return;
    const Drive& drive = vehicle->item->physics ? physics : plain;
    VehicleMove m = veh_StartMove(vehicle, drive.style);
    if (veh_BeginMove(&m)) {
        veh_TakeControls(&m);
        drive.step(m, kind);
    }
    veh_EndMove(vehicle);
}

}   // namespace

void veh_MoveCar(DCB* v) { Move(v, MOVE_LAND, WHEELED, PLAIN_WHEELED); }
void veh_MoveTrain(DCB* v) { Move(v, MOVE_LAND, WHEELED, PLAIN_WHEELED); }
void veh_MoveBoat(DCB* v) { Move(v, MOVE_BOAT, BOAT, PLAIN_BOAT); }
void veh_MoveAmphibious(DCB* v) {
    bool swims = v->flags & DCB_IN_WATER;
    Move(v, MOVE_AMPHIBIOUS, swims ? BOAT : WHEELED, swims ? PLAIN_BOAT : PLAIN_WHEELED);
}
void veh_MoveBike(DCB* v) { Move(v, MOVE_LAND, BIKE, BIKE); }
void veh_MoveTank(DCB* v) { Move(v, MOVE_LAND, TRACKED, TRACKED); }
void veh_MoveNothing(DCB*) {}
