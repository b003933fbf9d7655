// Sub-object matrices: where the parts of a segmented model are. Whoever draws or asks gives one base matrix for each
// sub-object; the model's own animation turns, scales and slides them from there, and the world matrix places the
// whole.
// Element 15 of a matrix is the part's visibility: 0 hides it, and posed parts have 1 there.
// The game itself does not call gsys_GetSubObjectMatrices.
#pragma once
#include "world/models/gpm.h"

// The final matrices: the base ones themselves when nothing changes them, else the workspace, which the next call
// overwrites. `world` may be null.
const Mat4* gsys_EvaluateSubObjects(const RModel& level, const Mat4* base, const Mat4* world);
Mat4* gsys_GetSubObjectMatrices();   // the workspace, MODEL_SUB_OBJECTS of them

// Every sub-object at the same place, visible.
const Mat4* gsys_SameMatrix(const RModel& level, const Mat4& matrix);
