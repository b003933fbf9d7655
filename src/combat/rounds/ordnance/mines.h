// Mine sensors: does somebody, or some vehicle, set a placed mine off? Asked by the mines' thinks, on the host.
// The range is 16.16; the angle is half the opening, round the mine's heading.
#pragma once
#include "core/math/fixed.h"

struct DCB;

bool mine_ClaymoreSensor(const DCB* mine, Fixed range, Angle halfAngle);
bool mine_VehicleMineSensor(const DCB* mine, Fixed range, Angle halfAngle);
