// Rotors and propellers: their speed, sound and wash; and the muzzle that a vehicle fired from last.
#pragma once
#include "core/math/fixed.h"

struct AiVehicleRecord;
struct DCB;
struct VehicleDcb;

inline constexpr Angle ROTOR_FULL_SPEED = 18 * ANGLE_DEGREE;   // a tick

// An aircraft's rotor, once per tick. False on the host until it has its full speed: it cannot lift yet. `wash`: the
// air below moves with it.
bool veh_UpdateRotor(VehicleDcb* aircraft, AiVehicleRecord* ai, bool wash);
void veh_SpinGroundRotor(VehicleDcb* vehicle, AiVehicleRecord* ai);   // of what does not fly

void veh_SetRotorSpeed(VehicleDcb* vehicle, Angle speed);
Angle veh_GetRotorAccel(const VehicleDcb* vehicle);   // 0: it stands still, or slows down
void veh_StartRotor(VehicleDcb* vehicle);             // at its full speed at once

// The model part of the muzzle last used; -1: none. `entry` (may be null) gets its place in the list of muzzles.
int veh_GetMuzzlePart(const DCB* object, int* entry);

void veh_SetupGunAndRotor(VehicleDcb* vehicle, AiVehicleRecord* ai);   // when a helicopter is set up
// For those who join: DCB::state_byte as they are to find it.
uint8_t veh_DescribeEngine(const VehicleDcb& vehicle);
