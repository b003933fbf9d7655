#include "shade.h"
#include <algorithm>
#include <array>
#include <cmath>
#include <map>

static bool Glows(const GpmMaterial& m) {
    return m.effectTag.find("_A") != std::string::npos || m.effectTag.find("LUM") != std::string::npos;
}

static bool StandsOnGround(const ModelPlan& plan) {
    return plan.transformTag == obj_Tag("bldg") || plan.transformTag == obj_Tag("tree") ||
           plan.transformTag == obj_Tag("palm");
}

static std::vector<Blocker> BlockersOf(const ModelPlan& plan, size_t level) {
    constexpr float LEAVES = 0.3f;
    std::vector<Blocker> blockers;
    for (const PlanPart& part : plan.parts)
        for (const MeshFace& face : part.levels[level]) {
            const GpmMaterial& m = plan.materials[static_cast<size_t>(face.material)];
            if (Glows(m)) continue;
            float density = m.flags & MATERIAL_ALPHA_TEST ? LEAVES : 1;
            std::vector<int> corners = mesh_Triangulate(face.corners);
            auto at = [&](size_t i) { return face.corners[static_cast<size_t>(corners[i])].at + part.pivot; };
            for (size_t i = 0; i < corners.size(); i += 3)
                blockers.push_back({at(i), at(i + 1) - at(i), at(i + 2) - at(i), density});
        }
    if (!blockers.empty() && StandsOnGround(plan)) {
        constexpr float FAR = 30, GRASS = 0.8f;
        blockers.push_back({{-FAR, -FAR, 0}, {4 * FAR, 0, 0}, {0, 4 * FAR, 0}, GRASS});
    }
    return blockers;
}

// Small things throw shade as far as they are large, without the fire at a muzzle, which waits far behind it.
static float ReachOf(const ModelPlan& plan, size_t level) {
    Vec3 low{1e9f, 1e9f, 1e9f}, high{-1e9f, -1e9f, -1e9f};
    for (const PlanPart& part : plan.parts)
        for (const MeshFace& face : part.levels[level]) {
            if (Glows(plan.materials[static_cast<size_t>(face.material)])) continue;
            for (const MeshCorner& corner : face.corners) {
                Vec3 p = corner.at + part.pivot;
                low = {std::min(low.x, p.x), std::min(low.y, p.y), std::min(low.z, p.z)};
                high = {std::max(high.x, p.x), std::max(high.y, p.y), std::max(high.z, p.z)};
            }
        }
    return std::clamp(0.22f * math_Length(high - low), 0.05f, StandsOnGround(plan) ? 1.4f : 0.9f);
}

ModelShade::ModelShade(const ModelPlan& plan, size_t level)
    : reach_(ReachOf(plan, level)), blockers_(BlockersOf(plan, level)) {}

// Evenly over the whole sphere.
static constexpr int WAYS = 64;
static std::array<Vec3, WAYS> Ways() {
    std::array<Vec3, WAYS> ways;
    for (int i = 0; i < WAYS; ++i) {
        constexpr float GOLDEN_ANGLE = 2.39996f;
        float z = 1 - (2 * static_cast<float>(i) + 1) / WAYS, across = std::sqrt(1 - z * z);
        float turn = GOLDEN_ANGLE * static_cast<float>(i);
        ways[static_cast<size_t>(i)] = {across * std::cos(turn), across * std::sin(turn), z};
    }
    return ways;
}

float ModelShade::At(Vec3 place, Vec3 normal) const {
    constexpr float LEAST_FACING = 0.05f, DARKEST = 0.35f, STRENGTH = 0.85f;
    static const std::array<Vec3, WAYS> ways = Ways();
    float light = 0, most = 0.01f;
    for (Vec3 way : ways) {
        float facing = math_Dot(way, normal);
        if (facing < LEAST_FACING) continue;
        light += facing * blockers_.LightAt(place + normal * (0.02f * reach_), way, reach_);
        most += facing;
    }
    return std::clamp(1 - STRENGTH * (1 - light / most), DARKEST, 1.0f);
}

// A vertex gets the mean of the triangles round it, by their size: the corners of a far model's walls stand for the
// whole wall. Within a large triangle it is the place near the vertex that counts. Vertices that differ only in their
// texture coordinates are one here, or the shade would show where a texture ends.
std::vector<float> ModelShade::Of(const MeshStrip& strip, Vec3 pivot) const {
    std::vector<size_t> place(strip.vertices.size());
    std::map<std::array<float, 6>, size_t> places;
    for (size_t i = 0; i < place.size(); ++i) {
        const auto& [at, n, u, v] = strip.vertices[i];
        place[i] = places.try_emplace({at.x, at.y, at.z, n.x, n.y, n.z}, places.size()).first->second;
    }
    std::vector<float> sums(places.size()), weights(places.size()), shades;
    for (size_t i = 0; i < strip.indices.size(); i += 3) {
        const MeshVertex* v[3];
        for (size_t k = 0; k < 3; ++k) v[k] = &strip.vertices[strip.indices[i + k]];
        auto inside = [&](float a, float b, float c) {
            return At(v[0]->at * a + v[1]->at * b + v[2]->at * c + pivot,
                      math_Normalize(v[0]->normal * a + v[1]->normal * b + v[2]->normal * c));
        };
        float area = math_Length(math_Cross(v[1]->at - v[0]->at, v[2]->at - v[0]->at)) + 1e-5f;
        bool isSmall = area < 0.25f * reach_ * reach_;
        float middle = inside(1 / 3.0f, 1 / 3.0f, 1 / 3.0f);
        for (size_t k = 0; k < 3; ++k) {
            float near = isSmall ? middle : inside(k == 0 ? 0.7f : 0.15f, k == 1 ? 0.7f : 0.15f, k == 2 ? 0.7f : 0.15f);
            sums[place[strip.indices[i + k]]] += area * (near + middle) / 2;
            weights[place[strip.indices[i + k]]] += area;
        }
    }
    for (size_t i : place) shades.push_back(weights[i] > 0 ? sums[i] / weights[i] : 1);
    return shades;
}
