// The maps that some effects need, from the heights of a painted texture that repeats.
#pragma once
#include "../maker.h"
#include "canvas.h"

// For effects/bump.fx: NAME_n.tga with the heights as alpha, of which the game makes normals; NAME.hrz, the horizons;
// NAME.aoc, the occlusion.
void relief_Add(const Canvas& canvas, const std::string& name, const MakeSource& source, MakeContent* content);

// For effects/face.fx: the normals, 0xAARRGGBB; the alpha is how bright the place was painted.
std::vector<uint32_t> relief_Normals(const Canvas& canvas);
