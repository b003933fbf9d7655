// The attitude step, near the end of every core's tick: the four corners, which the wheels, springs and contacts have
// moved, give the body's rotation and its height. A vehicle that is tipping over, tumbling or lying on its side is
// turned by pushes on its corners instead.
#pragma once
#include "vehicles/physics/body/spin.h"

// How deep each point of the body lies in something; 0 = it touches nothing. The wheels, then the roof from the front
// to the rear.
using Depths = std::array<Fixed, 7>;
enum DepthPoint { ROOF_FRONT = 4, ROOF_MIDDLE, ROOF_REAR };

struct Attitude {
    FixedMatrix* body;   // in and out
    Fixed height;        // in and out: of the vehicle's origin
};

// `touching` is null while nothing touches. True: the vehicle stands on its corners.
bool veh_AttitudeTracked(VehicleDcb* vehicle, const Corners& corners, const Depths* touching, Attitude* result);
bool veh_AttitudeStandard(VehicleDcb* vehicle, const Corners& corners, const Depths* touching, Attitude* result);
void veh_AttitudeBoat(VehicleDcb* vehicle, const Corners& corners, const Depths* touching, Attitude* result);
// Upright corners. The points are the front and rear wheel, three of the body, and one above them.
void veh_AttitudeBike(VehicleDcb* vehicle, const Corners& corners, const Depths& points, Attitude* result);
