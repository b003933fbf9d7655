// Cuts the large walls of houses near their corners and feet, as shade is kept at vertices and changes most there.
#include "plan.h"
#include <algorithm>

using Axis = float Vec3::*;

// Starts inside out, so that the first value taken sets both ends.
struct Range {
    float low = 1e9f, high = -1e9f;
    void Take(float v) {
        low = std::min(low, v);
        high = std::max(high, v);
    }
};

static Range RangeOf(const std::vector<MeshFace>& faces, Axis axis) {
    Range range;
    for (const MeshFace& face : faces)
        for (const MeshCorner& c : face.corners) range.Take(c.at.*axis);
    return range;
}

// The ends must lie on different sides of the plane, or the division fails. Position and texture
// coordinates share one t: from 0 to 4 m, a cut at 1 m gives t = 0.25.
static MeshCorner Between(MeshCorner a, MeshCorner b, Axis axis, float at) {
    if (a.at.*axis > b.at.*axis) std::swap(a, b);   // the very same point for both neighbours
    float t = (at - a.at.*axis) / (b.at.*axis - a.at.*axis);
    return {a.at + (b.at - a.at) * t, a.u + (b.u - a.u) * t, a.v + (b.v - a.v) * t};
}

// Walks round the face once. Each corner goes to its own side, and where an edge crosses the plane
// the new point goes to both, so the two pieces keep the direction of turning. A corner right on
// the plane counts as above.
static void CutFace(const MeshFace& face, Axis axis, float at, Mesh* out) {
    MeshFace below = face, above = face;
    below.corners.clear();
    above.corners.clear();
    for (size_t i = 0; i < face.corners.size(); ++i) {
        const MeshCorner &a = face.corners[i], &b = face.corners[(i + 1) % face.corners.size()];
        bool isBelow = a.at.*axis < at;
        (isBelow ? below : above).corners.push_back(a);
        if (isBelow == (b.at.*axis < at)) continue;
        MeshCorner c = Between(a, b, axis, at);
        below.corners.push_back(c);
        above.corners.push_back(c);
    }
    out->push_back(below);
    out->push_back(above);
}

// All faces at the same plane, so that neighbours still meet.
static void Cut(Mesh* mesh, Axis axis, float at) {
    constexpr float LEAST = 0.12f;   // metres
    Mesh out;
    for (const MeshFace& face : *mesh) {
        Range range = RangeOf({face}, axis);
        // Both pieces must be more than LEAST wide, or the face stays whole; this avoids slivers.
        bool isLarge = range.low < at - LEAST && range.high > at + LEAST;
        // CutFace makes one piece for each side, which a hollow outline could not be sure of.
        bool isConvex = face.corners.size() <= 4;
        if (isLarge && isConvex && !face.isBall)
            CutFace(face, axis, at, &out);
        else
            out.push_back(face);
    }
    *mesh = std::move(out);
}

void model_CutWalls(ModelPlan* plan) {
    constexpr float BORDER = 0.55f;   // metres
    if (plan->transformTag != obj_Tag("bldg")) return;
    for (PlanPart& part : plan->parts) {
        Mesh& nearest = part.levels[0];
        for (Axis axis : {&Vec3::x, &Vec3::y, &Vec3::z}) {
            // Measured over the whole part before its cuts on this axis: from 0 to 6 m, the planes
            // lie at 0.55 and 5.45.
            Range range = RangeOf(nearest, axis);
            // What reaches below the ground does not count, so the lower cut stays 0.55 m above
            // it.
            if (axis == &Vec3::z) range.low = std::max(range.low, 0.0f);   // the ground
            Cut(&nearest, axis, range.low + BORDER);
            Cut(&nearest, axis, range.high - BORDER);
        }
    }
}
