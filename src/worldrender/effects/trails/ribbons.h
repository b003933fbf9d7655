// Draws trails, and any other list of points, as ribbons that face the camera.
#pragma once
#include "core/math/fixed.h"
#include "worldrender/effects/halves.h"
#include <span>
#include <vector>

struct TrailPreset;

struct TrailPoint {
    FixedVec position;
    float width_factor = 1;
};

struct Trail {
    bool in_use = false;
    bool started = false;   // it was given its first position, which is not kept
    bool ended = false;
    const TrailPreset* preset = nullptr;
    std::vector<TrailPoint> points;   // the oldest first
    int age = 0;                      // ticks since the last one came
};
std::span<const Trail> trail_All();

void trail_LoadGfx();
void trail_DrawPass(bool cameraBelow, WorldHalf half);   // all of them, in the half that lies above the water
// With the look of a TrailType, the first point as its oldest. More than that type holds are cut off.
void trail_DrawPoints(std::span<const TrailPoint> points, int type);
// For the heat effect: those that make the air shimmer.
bool trail_AnySecondPass();
void trail_DrawSecondPass();
void trail_UnloadGfx();
