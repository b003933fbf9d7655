// The motions of vehicles: one step of the world tick for each kind. items.def names them in `move_function`; the
// table of those names is world/objects/classes/classes.cpp.
//
// A motion turns the driver's controls, or what the AI record asks for, into a heading and a speed, moves the vehicle
// and hands it to its physics (vehicles/physics/). A vehicle without an AI record stays where it is.
#pragma once

struct DCB;
struct VehicleDcb;

void veh_MoveCar(DCB* vehicle);          // "cveh"
void veh_MoveTrain(DCB* vehicle);        // "ctrn"
void veh_MoveBoat(DCB* vehicle);         // "cbot"
void veh_MoveAmphibious(DCB* vehicle);   // "catv"
void veh_MoveBike(DCB* vehicle);         // "cbike"
void veh_MoveTank(DCB* vehicle);         // "ctank"
void veh_MoveAircraft(DCB* vehicle);     // "CHel" and "cpln"
void veh_MoveNothing(DCB* vehicle);      // "chld"

// Destroys what has been left alone, away from its home, for a minute: then it comes back there. Each motion calls it
// once per tick while nobody drives.
void veh_CheckAbandoned(VehicleDcb* vehicle);
