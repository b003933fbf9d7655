#include "flesh.h"
#include <algorithm>
#include <array>
#include <cmath>

void Flesh::AddLimb(const std::vector<Ball>& chain, float blend) {
    Body body{chain, {}, {}, blend, 0, false};
    for (const Ball& ball : chain) body.middle = body.middle + ball.at * (1 / static_cast<float>(chain.size()));
    for (const Ball& ball : chain) body.reach = std::max(body.reach, math_Length(ball.at - body.middle) + ball.radius);
    bodies_.push_back(std::move(body));
}

void Flesh::AddLump(Vec3 at, Vec3 radii, float blend, bool takenAway) {
    bodies_.push_back({{}, at, radii, blend, std::max({radii.x, radii.y, radii.z}), takenAway});
}

float Flesh::DistanceTo(const Body& body, Vec3 at) {
    if (body.chain.empty()) {
        Vec3 r = body.radii, p = at - body.middle;
        p = {p.x / r.x, p.y / r.y, p.z / r.z};
        const float out = math_Length(p), slope = math_Length(Vec3{p.x / r.x, p.y / r.y, p.z / r.z});
        return out * (out - 1) / std::max(slope, 1e-6f);
    }
    float nearest = 1e9f;
    for (size_t i = 0; i < std::max<size_t>(body.chain.size() - 1, 1); ++i) {
        const Ball &a = body.chain[i], &b = body.chain[std::min(i + 1, body.chain.size() - 1)];
        Vec3 way = b.at - a.at;
        float t = std::clamp(math_Dot(at - a.at, way) / std::max(math_Dot(way, way), 1e-9f), 0.0f, 1.0f);
        nearest = std::min(nearest, math_Length(at - a.at - way * t) - a.radius - (b.radius - a.radius) * t);
    }
    return nearest;
}

// The smaller of two distances, rounded off where they are alike.
static float Blend(float a, float b, float width) {
    float alike = std::max(width - std::abs(a - b), 0.0f);
    return std::min(a, b) - (width > 0 ? alike * alike / (4 * width) : 0);
}

float Flesh::Distance(Vec3 at) const {
    float distance = 1e3f;
    for (const Body& body : bodies_) {
        float least = math_Length(at - body.middle) - body.reach;
        if (body.takenAway) {
            if (least < body.blend - distance) distance = -Blend(-distance, DistanceTo(body, at), body.blend);
        } else if (least < distance + body.blend) {
            distance = Blend(distance, DistanceTo(body, at), body.blend);
        }
    }
    return distance;
}

Vec3 Flesh::Outward(Vec3 at) const {
    constexpr float STEP = 0.0005f;
    auto along = [&](Vec3 way) { return Distance(at + way * STEP) - Distance(at - way * STEP); };
    return math_Normalize({along({1, 0, 0}), along({0, 1, 0}), along({0, 0, 1})});
}

Vec3 Flesh::Reach(Vec3 from, Vec3 to) const {
    constexpr float CLOSE = 0.0002f, SAFE = 0.7f;   // a lump's distance is not exact
    Vec3 way = math_Normalize(to - from);
    float length = math_Length(to - from), gone = 0;
    for (int step = 0; step < 100 && gone < length; ++step) {
        float distance = Distance(from + way * gone);
        if (distance < CLOSE) return from + way * gone;
        gone += distance * SAFE;
    }
    return from;
}

// Where the surface passes through a cell of a grid, the cell has one corner of the mesh, drawn onto the surface. Each
// edge that the surface crosses gives a face between the four cells round it.
Mesh Flesh::Cut(float size) const {
    Vec3 low{1e9f, 1e9f, 1e9f}, high{-1e9f, -1e9f, -1e9f};
    for (const Body& body : bodies_) {
        if (body.takenAway) continue;
        std::vector<std::pair<Vec3, Vec3>> extents;
        for (const Ball& ball : body.chain) extents.push_back({ball.at, {ball.radius, ball.radius, ball.radius}});
        if (body.chain.empty()) extents.push_back({body.middle, body.radii});
        for (const auto& [at, r] : extents) {
            low = {std::min(low.x, at.x - r.x), std::min(low.y, at.y - r.y), std::min(low.z, at.z - r.z)};
            high = {std::max(high.x, at.x + r.x), std::max(high.y, at.y + r.y), std::max(high.z, at.z + r.z)};
        }
    }
    Vec3 extent = high - low;
    const float longest = std::max({extent.x, extent.y, extent.z});
    const Vec3 corner = low - Vec3{1, 1, 1} * (2 * size);
    const int count[3] = {static_cast<int>(extent.x / size) + 5, static_cast<int>(extent.y / size) + 5,
                          static_cast<int>(extent.z / size) + 5};
    auto index = [&](int x, int y, int z) { return static_cast<size_t>((z * count[1] + y) * count[0] + x); };
    auto place = [&](int x, int y, int z) {
        return corner + Vec3{static_cast<float>(x), static_cast<float>(y), static_cast<float>(z)} * size;
    };
    const size_t nodes = index(0, 0, count[2]);
    std::vector<float> distances(nodes);
    std::vector<Vec3> corners(nodes);
    for (int z = 0; z < count[2]; ++z)
        for (int y = 0; y < count[1]; ++y)
            for (int x = 0; x < count[0]; ++x) distances[index(x, y, z)] = Distance(place(x, y, z));

    constexpr float CLOSE = 0.45f;
    for (int z = 1; z + 1 < count[2]; ++z)
        for (int y = 1; y + 1 < count[1]; ++y)
            for (int x = 1; x + 1 < count[0]; ++x) {
                Vec3 sum;
                int crossings = 0;
                for (int axis = 0; axis < 3; ++axis)
                    for (int side = 0; side < 4; ++side) {
                        int from[3] = {}, to[3];
                        from[(axis + 1) % 3] = side & 1, from[(axis + 2) % 3] = side >> 1;
                        std::copy_n(from, 3, to);
                        to[axis] = 1;
                        float a = distances[index(x + from[0], y + from[1], z + from[2])],
                              b = distances[index(x + to[0], y + to[1], z + to[2])];
                        if ((a < 0) == (b < 0)) continue;
                        Vec3 start = place(x + from[0], y + from[1], z + from[2]);
                        sum = sum + start + (place(x + to[0], y + to[1], z + to[2]) - start) * (a / (a - b));
                        ++crossings;
                    }
                if (!crossings) continue;
                Vec3 at = sum * (1 / static_cast<float>(crossings));
                for (int i = 0; i < 2; ++i) at = at - Outward(at) * std::clamp(Distance(at), -size / 3, size / 3);
                // Two corners side by side are one, or the faces between them would be slivers.
                corners[index(x, y, z)] = at;
                for (size_t before : {index(x - 1, y, z), index(x, y - 1, z), index(x, y, z - 1)})
                    if (math_Length(corners[before] - at) < CLOSE * size) corners[index(x, y, z)] = corners[before];
            }

    Mesh mesh;
    for (int z = 1; z + 1 < count[2]; ++z)
        for (int y = 1; y + 1 < count[1]; ++y)
            for (int x = 1; x + 1 < count[0]; ++x)
                for (int axis = 0; axis < 3; ++axis) {
                    int next[3] = {x, y, z};
                    ++next[axis];
                    bool inside = distances[index(x, y, z)] < 0;
                    if (inside == (distances[index(next[0], next[1], next[2])] < 0)) continue;
                    MeshFace face;
                    for (auto [a, b] : {std::pair{1, 1}, {0, 1}, {0, 0}, {1, 0}}) {
                        int cell[3] = {x, y, z};
                        cell[(axis + 1) % 3] -= a, cell[(axis + 2) % 3] -= b;
                        Vec3 at = corners[index(cell[0], cell[1], cell[2])];
                        bool isKnown =
                            std::ranges::any_of(face.corners, [&](const MeshCorner& c) { return c.at == at; });
                        if (!isKnown) face.corners.push_back({at});
                    }
                    if (face.corners.size() < 3) continue;
                    if (!inside) std::reverse(face.corners.begin(), face.corners.end());
                    Vec3 way = Outward((face.corners[0].at + face.corners[2].at) * 0.5f);
                    way = {std::abs(way.x), std::abs(way.y), std::abs(way.z)};
                    for (MeshCorner& c : face.corners) {
                        Vec3 p = (c.at - low) * (1 / longest);
                        bool fromFront = way.x > way.y && way.x > way.z, fromAbove = !fromFront && way.z > way.y;
                        c.u = fromFront ? p.y : p.x;
                        c.v = fromAbove ? p.y : p.z;
                    }
                    mesh.push_back(std::move(face));
                }
    return mesh;
}
