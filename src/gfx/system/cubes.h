// The cube maps of the graphics system: the surroundings for reflections, a highlight for the sun's glint, and the
// lookup that normalises vectors. They exist with a mission's graphics or a menu screen that shows models.
#pragma once
#include "gfx/ghw/resource/cube.h"
#include <string_view>

struct GsysCubes {
    GTexCube* environment = nullptr;
    GTexCube* specular = nullptr;
    GTexCube* normalizer = nullptr;
};
extern GsysCubes gsys_Cubes;

void gsys_CreateCubeMaps();
void gsys_RefillCubeMaps();   // after a device reset; the surroundings are drawn anew face by face
void gsys_FreeCubeMaps();

// The environment cube from a file is left as it is from then on.
void gsys_LoadEnvCubeMap(std::string_view name);
// One face a call, so six of them make it new.
void gsys_UpdateEnvCubeMap(float x, float y, float z, const GTexCube::DrawFunction& draw);
