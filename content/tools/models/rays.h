// Finds what stands in a ray's way among the triangles of a model.
#pragma once
#include "core/math/floatmath.h"
#include <vector>

struct Blocker {   // a triangle
    Vec3 corner, side, otherSide;
    float density;   // 0 to 1, the part of the light that it stops: leaves are half air
};

class Blockers {
public:
    explicit Blockers(std::vector<Blocker> blockers);
    // How much of the light that comes from `way` reaches a place, 0 to 1. What is near stops more; nothing beyond
    // `reach` stops any.
    float LightAt(Vec3 place, Vec3 way, float reach) const;

private:
    // Boxes within boxes, each parted in the middle of its longest side.
    struct Box {
        Vec3 low, high;
        int first, end;   // its blockers
        int inner = 0;    // the first of the two boxes in it; 0: none
    };
    Box Around(int first, int end) const;
    bool Part(Box* box);

    std::vector<Blocker> blockers_;
    std::vector<Box> boxes_;
};
