// Laser beams: night vision shows where the others' weapons point.
#pragma once
#include "worldrender/effects/trails/ribbons.h"

struct PersonDcb;

// From the weapon on, a quarter of a metre apart, for 8 m or up to what is in the way. Empty: it shows no beam.
std::vector<TrailPoint> render_GetLaserBeam(const PersonDcb& person);
void render_DrawLaserBeams();   // of the people in the visible set
