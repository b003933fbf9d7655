// Soft bodies that flow into each other: hands, heads, shoulders. A body is described by its distance from any place,
// and either cut into faces of even size or wrapped by the rings of a loft.
#pragma once
#include "mesh.h"

class Flesh {
public:
    struct Ball {
        Vec3 at;
        float radius;
    };
    // `blend`: how far a body flows into those before it, in metres.
    void AddLimb(const std::vector<Ball>& chain, float blend);   // balls and what lies between them
    void AddLump(Vec3 at, Vec3 radii, float blend, bool takenAway);
    bool Empty() const { return bodies_.empty(); }

    float Distance(Vec3 at) const;   // negative inside
    Vec3 Outward(Vec3 at) const;
    void Extent(Vec3* low, Vec3* high) const;   // without what its bodies bulge where they meet
    // From a place outside towards another one, up to the surface; the place itself when there is none on the way.
    Vec3 Reach(Vec3 from, Vec3 to) const;

    // Faces of about this size. Each shows its texture as seen along the axis that it faces most; the longest side of
    // the whole body fills it.
    Mesh Cut(float size) const;

private:
    struct Body {
        std::vector<Ball> chain;   // none: a lump
        Vec3 middle, radii;
        float blend, reach;   // all of it lies so near to its middle
        bool takenAway;
    };
    static float DistanceTo(const Body& body, Vec3 at);
    std::vector<Body> bodies_;
};
