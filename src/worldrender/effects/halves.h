// A view is drawn in two halves: what lies beyond the water's surface, then the surface, then the camera's own side.
#pragma once

enum WorldHalf { HALF_FAR = 0, HALF_NEAR = 1 };

constexpr bool render_IsHalfUnderWater(bool cameraBelow, WorldHalf half) { return cameraBelow == (half == HALF_NEAR); }
