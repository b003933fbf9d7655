// The physics state of a vehicle: its resets, and what all physics cores share. The fields stand in VehicleDcb, the
// tuning values of a type in ItemDef.
#pragma once
#include "world/objects/dcb/vehicledcb.h"

struct ItemDef;

inline constexpr Fixed susp_travel = 0xFFFF;   // full travel of a wheel's suspension

// Where the springs stop while nothing pushes them: `spring_comp` percent of the travel is taken up at rest.
Fixed veh_GetSuspRest(const ItemDef& item);

void veh_ClearMotionState(VehicleDcb* vehicle);    // when it is set up: it does not spin
void veh_ResetPhysicsState(VehicleDcb* vehicle);   // the same, and no tilt locks its corners

// Toward zero, and within the range: the damage and spring formulas compute in floating point.
int32_t veh_ToInt(double value);

// Something outside the physics moves it: it does not rest for the next 200 ticks.
void veh_MarkMoved(DCB* object);
