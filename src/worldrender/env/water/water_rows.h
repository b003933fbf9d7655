// Water rows: where the water plane lies on the screen, row by row from the horizon. Pure arithmetic, for water.cpp and
// its tests.
#pragma once
#include "core/math/floatmath.h"
#include <vector>

// A view of the water. Renderer axes, metres; the viewport in pixels.
struct WaterView {
    Mat4 view, projection;
    float left, top, width, height;
    float level;   // of the water
};

// A line across the viewport on which the water is equally far away.
struct WaterRow {
    float x[3], y[3];   // left, middle, right
    Vec3 point[3];      // on the water
    float depth;        // along the view, metres
    float facing;       // 1 looking straight down on it, 0 along it
};
inline constexpr int WATER_ROWS = 1024;

// Empty when no water is in sight. Rows lie closer together the farther away they are.
std::vector<WaterRow> water_GetRows(const WaterView& view);
