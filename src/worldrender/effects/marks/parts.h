// What decals and scars share. For the files of this folder.
#pragma once
#include "core/math/floatmath.h"
#include "worldrender/effects/marks/marks.h"

struct GpmModel;
struct CFace;

// Position, daylight and texture.
struct MarkVertex {
    Vec3 position;
    uint32_t colour;
    float u, v;
};
inline constexpr uint32_t MARK_FORMAT = 0x142;

// The face that was hit; null for one that the model does not have or that takes no marks.
const CFace* mark_FindFace(const GpmModel* model, const MarkHit& hit);
FixedVec mark_FaceNormal(const GpmModel& model, const MarkHit& hit, const CFace& face);   // 16.16, in the part's space
FixedMatrix mark_PartMatrix(DCB* object, int part, bool asDrawn);                         // part to world
bool mark_IsVisible(const DCB* object);   // in the view that is gathered

void mark_DrawScars();
void mark_FreeAllScars();
