// Small plants on the ground: grass, ferns, reeds. None is stored: each cell of 16 m grows the same ones from its own
// key every time, on every machine. The terrain's description says which models grow where (data/description.h).
//
// Round the camera whole plants are drawn (cells). Farther away, where people lie in the grass, patches of it hide
// them: the scene asks for those while it draws objects.
#pragma once
#include "core/math/fixed.h"

void foliage_LoadLayers();   // device objects and models; after polytrn_LoadDescription
void foliage_FreeLayers();
void foliage_ResetLayers();   // after a device reset: the buffers are empty

void foliage_NextFrame();
void foliage_UpdateCells();   // for the near cells of the view that was prepared last

// Side 0 is beyond the water surface, 1 the camera's own. Faint: nearly transparent, as through optics.
void polytrn_DrawDetailObjects(int side, bool cameraBelowWater, bool faint);
// Hides what is drawn next within `radius` of a place on the ground, when that lies farther away than plants are drawn.
void foliage_DrawPatches(int layer, const FixedVec& place, Fixed radius, int alphaReference);
