// The ground on the overhead map, and where things stand on it. Each draw sets the map that the other functions
// speak of; they keep it until the next.
#pragma once
#include "core/math/floatmath.h"
#include "gfx/ghw/frame/draw2d.h"

struct MapTerrain {
    FixedVec centre;              // of the map, in the world
    GhwRectF screen;              // pixels
    float scale = 1;              // metres a pixel
    Angle heading = 0x40000000;   // what points up; a quarter turn is north
    bool hud = false;             // over the game's picture rather than in a menu
    uint32_t colour = 0x808080;
    bool water = true;
};
void polytrn_DrawMapTerrain(const MapTerrain& map);

// x and y in pixels; z is the height in the map's scale, from the world's zero.
Vec3 polytrn_MapPoint(const FixedVec& world);
Vec3 polytrn_MapPointFromWorld(const FixedVec& world, float cosine, float sine);   // for another heading
float polytrn_MapDistance(Fixed distance);
