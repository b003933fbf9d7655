// Footprints: a building as the map shows it, worked out once for each model from its solid collision volumes.
#pragma once
#include "gfx/clip2d.h"
#include <vector>

struct GpmModel;

// In metres of the model: x to its right, y ahead.
struct Footprint {
    std::vector<GhwPointF> triangles;   // of all that faces the sky, three corners each
    std::vector<GhwPointF> outline;     // of them together, two ends each
};
const Footprint& hud_GetFootprint(const GpmModel& model);   // empty: it has none
void hud_ForgetFootprints();                                // before the models are freed
