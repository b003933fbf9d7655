// Model view: 3D models in a window that a screen draws itself. The front end's screens bring a renderer up while they
// are shown; over a mission its own one serves them.
#pragma once
#include "core/math/floatmath.h"
#include "menu/core/grid.h"
#include <cstdint>
#include <span>

struct GpmModel;

void modelview_Open(int farDistance);   // metres; frees every loaded model
void modelview_Close();                 // likewise

// Around what is drawn in a window, whose place is in pixels.
void modelview_Begin(const MenuRect& pixels, uint32_t clearFlags);   // GpuClear
void modelview_End();

// One piece of what is on show: a vehicle, or the gun that stands on it.
struct ShownModel {
    GpmModel* model = nullptr;   // null: nothing
    Vec3 place{};                // renderer axes, metres
    uint32_t hiddenParts = 0;    // bit n: part n
};
enum MovingParts { PARTS_STAND = 0, PARTS_OF_CARS = 1, PARTS_OF_HELICOPTERS = 2 };   // a mask

// The whole of it, on a dark ground and turning once in 16 seconds.
void modelview_DrawTurning(const MenuRect& pixels, std::span<const ShownModel> models, int movingParts);
