// The maps that effects/bump.fx needs, from the heights of a painted texture that repeats.
#pragma once
#include "../maker.h"
#include "canvas.h"

// NAME_n.tga with the heights as alpha, of which the game makes normals; NAME.hrz, the horizons; NAME.aoc, the
// occlusion.
void relief_Add(const Canvas& canvas, const std::string& name, const MakeSource& source, MakeContent* content);
