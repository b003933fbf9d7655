// Brushes for what has no outline: smoke and fire. Each replaces what the canvas's area holds.
#pragma once
#include "canvas.h"

// A round billow that thins out to nothing at the edge. `ragged` 0 is a smooth ball, 1 hardly holds together;
// its bulges are lighter by `relief`.
void paint_Cloud(Canvas* canvas, Colour colour, float ragged, float relief, uint32_t seed);
// Tongues of fire with their root at the top, where a particle's lower edge is. Premultiplied. Phase 1 is phase 0.
void paint_Flame(Canvas* canvas, Colour core, Colour rim, float phase);
void paint_Premultiply(Canvas* canvas, float keptAlpha);
