// How large a vehicle is for its physics, in its own frame (x forward, y left, z up) and at its scale.
#pragma once
#include "core/math/fixed.h"

struct VehicleDcb;

struct VehicleBox {
    Fixed rear = 0, front = 0, right = 0, left = 0, bottom = 0, top = 0;      // the body
    Fixed wheel_rear = 0, wheel_front = 0, wheel_right = 0, wheel_left = 0;   // what it stands on

    Fixed Length() const { return front - rear; }
    Fixed Width() const { return left - right; }
    Fixed Height() const { return top - bottom; }
};

VehicleBox veh_GetBox(const VehicleDcb* vehicle);   // all 0 without a model
bool veh_HasWheelBox(const VehicleDcb* vehicle);    // false: its model's bounds serve
