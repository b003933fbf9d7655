// The physics cores: each takes a vehicle on by one tick, after its move function has applied the controls, set
// `drive_speed` and `velocity` and added the velocity to the position. A core keeps the vehicle out of the ground and
// of other objects, runs its springs or its buoyancy and its crash states, and leaves the height, the pitch and the
// roll (the yaw too while it lies overturned) in the pose. For items with a `physics` value; tanks, bikes and aircraft
// always have them.
#pragma once

struct VehicleDcb;

enum MoveKind { MOVE_LAND = 0, MOVE_BOAT = 1, MOVE_AMPHIBIOUS = 2 };

void veh_PhysicsWheeled(VehicleDcb* vehicle, MoveKind kind);
void veh_PhysicsTracked(VehicleDcb* vehicle, MoveKind kind);
void veh_PhysicsBike(VehicleDcb* vehicle, MoveKind kind);
void veh_PhysicsHelicopter(VehicleDcb* vehicle);            // planes too
void veh_PhysicsBoat(VehicleDcb* vehicle, MoveKind kind);   // an amphibious vehicle in water
