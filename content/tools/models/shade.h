// How much of the sky each vertex of a model sees: corners, undersides and what stands close together are darker. It is
// worked out here once, and the shaders of content/effects/ take it from the second texture coordinates.
#pragma once
#include "plan.h"
#include "rays.h"

class ModelShade {
public:
    ModelShade(const ModelPlan& plan, size_t level);
    std::vector<float> Of(const MeshStrip& strip, Vec3 pivot) const;   // for each vertex; 1 in the open

private:
    float At(Vec3 place, Vec3 normal) const;
    float reach_;   // what is farther away throws no shade
    Blockers blockers_;
};
