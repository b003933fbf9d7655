// What decals and scars share. For the files of this folder.
#pragma once
#include "core/math/floatmath.h"
#include "worldrender/effects/marks/marks.h"
#include <array>
#include <functional>

struct GpmModel;
struct RModel;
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

// --- The surface (surface.cpp), in the renderer's axes, where its part is at rest

using MarkTriangle = std::array<Vec3, 3>;
struct MarkCorner {
    Vec3 position, normal;
};
struct MarkSpot {
    Vec3 place, normal;
};
// What is drawn of a part; and whether it stands in a strip.
void mark_ForTriangles(const RModel& mesh, size_t part,
                       const std::function<void(const MarkCorner (&corners)[3], bool inStrip)>& use);
float mark_Cross(const MarkTriangle& t, Vec3 from, Vec3 way);   // as a part of the way; negative: nowhere
// Moves a mark from the shape that rounds hit to the surface that is drawn. False: there is none that it would lie on
// to its rim, `size` metres from its middle.
bool mark_LayOnSurface(const GpmModel& model, size_t part, float size, MarkSpot* spot);

void mark_DrawScars();
void mark_FreeAllScars();
