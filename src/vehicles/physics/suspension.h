// Wheel springs. Landing and rough ground store energy in a wheel and in the vehicle (`bounce_energy`); compressing the
// springs spends it, and what was compressed swings back in a damped wave.
// The physics cores call these for each wheel. Each gives the change of the wheel's compression.
// The game itself does not call veh_CornerSpreadCheck.
#pragma once
#include "vehicles/physics/body/spin.h"

Fixed veh_SpringCompress(VehicleDcb* vehicle, int wheel, Fixed amount);
Fixed veh_SpringCompressLinear(VehicleDcb* vehicle, int wheel, Fixed amount);   // tracked vehicles
Fixed veh_SpringSwing(VehicleDcb* vehicle, int wheel);
Fixed veh_SpringSwingSlow(VehicleDcb* vehicle, int wheel);               // tracked vehicles
Fixed veh_SpringRelax(VehicleDcb* vehicle, int wheel, Fixed step = 0);   // 0: a 128th of the travel

// A resting boat rocks on wheel 0's wave: how high it lifts the hull now. Raises the corners, if there are any.
Fixed veh_HullBob(VehicleDcb* vehicle, Corners* corners = nullptr);

// True when the corners stand too unevenly; the vehicle then loses half its speed.
bool veh_CornerSpreadCheck(VehicleDcb* vehicle, const Corners& corners);
