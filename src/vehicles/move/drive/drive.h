// Drive steps: how orders become movement, one function for each kind of vehicle. Each steers, changes `drive_speed`,
// makes a velocity of it, moves the vehicle and hands it to its physics; then it plays what is heard of that.
//
// What the kinds share stands in drive.cpp and sounds.cpp.
#pragma once
#include "vehicles/move/frame/frame.h"
#include "vehicles/physics/cores/cores.h"

// Called by motions.cpp between the two halves of the move frame.
void veh_DriveWheeled(const VehicleMove& m, MoveKind kind);
void veh_DriveBike(const VehicleMove& m, MoveKind kind);
void veh_DriveBoat(const VehicleMove& m, MoveKind kind);
void veh_DriveTracked(const VehicleMove& m, MoveKind kind);
void veh_DrivePlainWheeled(const VehicleMove& m, MoveKind kind);   // the last two: plain/moves.cpp
void veh_DrivePlainBoat(const VehicleMove& m, MoveKind kind);

// --- Shared steps

int32_t veh_Limit(int64_t value, int64_t most);   // to plus or minus `most`; 0 when that is negative

void veh_SteerToGoal(const VehicleMove& m);                      // the front wheels turn to where the goal lies
Fixed veh_GetTurningRadius(const VehicleMove& m, Fixed speed);   // of its tightest turn at this speed
Angle veh_GetYawRate(const VehicleDcb& vehicle);                 // as the steering and the speed give it
Fixed veh_OnSlope(Fixed speed, const VehicleDcb&);               // what is left of it uphill and downhill
bool veh_IsTowed(const VehicleDcb& vehicle);                     // it rolls freely behind something
void veh_LimitDrive(const VehicleMove& m, Fixed target);         // `drive_accel` on firm ground
void veh_Accelerate(VehicleDcb* vehicle, Fixed target);          // `drive_speed` by `drive_accel`
void veh_SpinWheels(const VehicleMove& m, Fixed target);

// Tyres that slide along `brake_axis`: young slides brake, old ones swing back to the hull.
bool veh_IsSliding(const VehicleDcb& vehicle);
void veh_BrakeSlide(const VehicleMove& m);
void veh_KeepSlide(const VehicleMove& m);              // without traction: it may go on later
FixedVec veh_GetSlideVelocity(const VehicleMove& m);   // ends it when it is over
void veh_StopOverturned(VehicleDcb* vehicle);          // nearly still: a wreck

void veh_SinkInWater(VehicleDcb* vehicle);    // drags, and drowns the engine
void veh_FollowMuzzle(AiVehicleRecord* ai);   // the turret turns to where it is to aim
void veh_Advance(VehicleDcb* vehicle);        // position by velocity

// --- What is heard

void veh_PlayEngineStart(const VehicleMove& m);   // and its stop; before the engine, which waits for the starter
void veh_PlayEngine(const VehicleMove& m, Fixed speed, bool longInAir, Fixed trackSpeed = 0);
void veh_PlayReverse(const VehicleMove& m);
void veh_PlayHighRevs(const VehicleMove& m, int32_t* ticks, bool longInAir);
void veh_PlaySkid(const VehicleMove& m, bool skids);
bool veh_IsHeardSliding(const VehicleDcb& vehicle);
void veh_PlayHorn(const VehicleMove& m);
void veh_FinishDrive(const VehicleMove& m, bool engineHeard);   // cars and bikes: all of these, and the spinning part
inline constexpr int LONG_IN_AIR = 30;                          // ticks
