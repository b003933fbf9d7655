/*
 * Models a rounded body as a field of distances, negative inside, and turns it into a mesh. Limbs
 * and lumps are gathered first; Distance then blends them in the order they were added, and the
 * direction outward, the search along a line and the mesh all rest on it. For the mesh, Grid
 * samples the field at regular points, sets one corner in each cell that the surface crosses and
 * joins these corners into faces. Nothing is cached between calls, so bodies may be added at any
 * time before the next question.
 */
#include "flesh.h"
#include <algorithm>
#include <array>
#include <cmath>

// The chain needs at least one ball, as an empty one marks a lump. Middle and reach describe a
// sphere round the whole limb, by which Distance passes over bodies that are far off.
void Flesh::AddLimb(const std::vector<Ball>& chain, float blend) {
    Body body{chain, {}, {}, blend, 0, false};
    for (const Ball& ball : chain) body.middle = body.middle + ball.at * (1 / static_cast<float>(chain.size()));
    for (const Ball& ball : chain) body.reach = std::max(body.reach, math_Length(ball.at - body.middle) + ball.radius);
    bodies_.push_back(std::move(body));
}

// None of the radii may be 0, since DistanceTo divides by them. With takenAway the lump is a
// hollow in what was added before it.
void Flesh::AddLump(Vec3 at, Vec3 radii, float blend, bool takenAway) {
    bodies_.push_back({{}, at, radii, blend, std::max({radii.x, radii.y, radii.z}), takenAway});
}

float Flesh::DistanceTo(const Body& body, Vec3 at) {
    if (body.chain.empty()) {
        Vec3 r = body.radii, p = at - body.middle;
        p = {p.x / r.x, p.y / r.y, p.z / r.z};
        const float out = math_Length(p), slope = math_Length(Vec3{p.x / r.x, p.y / r.y, p.z / r.z});
        // Exact for a sphere and along the axes, an estimate elsewhere. With radii 2, 1, 1 and a
        // point 4 out along x, `out` is 2 and `slope` 1, which gives 2.
        return out * (out - 1) / std::max(slope, 1e-6f);
    }
    float nearest = 1e9f;
    // Runs at least once, so that a single ball is measured as a piece of no length from itself to
    // itself.
    for (size_t i = 0; i < std::max<size_t>(body.chain.size() - 1, 1); ++i) {
        const Ball &a = body.chain[i], &b = body.chain[std::min(i + 1, body.chain.size() - 1)];
        Vec3 way = b.at - a.at;
        float t = std::clamp(math_Dot(at - a.at, way) / std::max(math_Dot(way, way), 1e-9f), 0.0f, 1.0f);
        // The radius changes evenly along the piece: between balls of 0.10 and 0.06 it is 0.08
        // halfway.
        nearest = std::min(nearest, math_Length(at - a.at - way * t) - a.radius - (b.radius - a.radius) * t);
    }
    return nearest;
}

// The smaller of two distances, rounded off where they are alike.
static float Blend(float a, float b, float width) {
    // Takes off most where both are equal, a quarter of the width, and nothing once they differ by
    // the width or more. Two distances of 0.01 with a width of 0.04 give 0, so the surface swells
    // into the crease.
    float alike = std::max(width - std::abs(a - b), 0.0f);
    return std::min(a, b) - (width > 0 ? alike * alike / (4 * width) : 0);
}

float Flesh::Distance(Vec3 at) const {
    float distance = 1e3f;
    for (const Body& body : bodies_) {
        float least = math_Length(at - body.middle) - body.reach;
        if (body.takenAway) {
            // Taking away is blending with the signs turned: the larger of the distance and the
            // negated one of the hollow. At -0.05 in the flesh and -0.02 in the hollow, without
            // blending, the result is 0.02, thus outside.
            if (least < body.blend - distance) distance = -Blend(-distance, DistanceTo(body, at), body.blend);
        } else if (least < distance + body.blend) {
            distance = Blend(distance, DistanceTo(body, at), body.blend);
        }
    }
    return distance;
}

// The way in which the distance grows fastest, from differences to both sides on each axis; this
// costs six calls of Distance.
Vec3 Flesh::Outward(Vec3 at) const {
    constexpr float STEP = 0.0005f;
    auto along = [&](Vec3 way) { return Distance(at + way * STEP) - Distance(at - way * STEP); };
    return math_Normalize({along({1, 0, 0}), along({0, 1, 0}), along({0, 0, 1})});
}

// Goes from `from` towards `to` in steps as long as the distance allows, and gives the first point
// at the surface. It gives `from` itself when that is inside already, when nothing is met before
// `to`, or when the steps run out.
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

// Hollows only make the body smaller and are left out. The swelling from blending is not counted;
// Grid has spare cells round the box.
void Flesh::Extent(Vec3* low, Vec3* high) const {
    *low = {1e9f, 1e9f, 1e9f}, *high = {-1e9f, -1e9f, -1e9f};
    auto take = [&](Vec3 at, Vec3 r) {
        *low = {std::min(low->x, at.x - r.x), std::min(low->y, at.y - r.y), std::min(low->z, at.z - r.z)};
        *high = {std::max(high->x, at.x + r.x), std::max(high->y, at.y + r.y), std::max(high->z, at.z + r.z)};
    };
    for (const Body& body : bodies_) {
        if (body.takenAway) continue;
        if (body.chain.empty()) take(body.middle, body.radii);
        for (const Ball& ball : body.chain) take(ball.at, {ball.radius, ball.radius, ball.radius});
    }
}

namespace {

// Cells in which the surface may lie. Each that it passes through has one corner of the mesh, drawn onto the surface;
// each edge of the grid that it crosses gives a face between the four cells round it.
class Grid {
public:
    Grid(const Flesh& flesh, float size) : flesh_(flesh), size_(size) {
        Vec3 high;
        flesh.Extent(&low_, &high);
        Vec3 extent = high - low_;
        longest_ = std::max({extent.x, extent.y, extent.z});
        const float sides[3] = {extent.x, extent.y, extent.z};
        // Counts points, not cells: a side of 1 with a size of 0.25 has 4 + 4 + 1 = 9, from -0.5
        // to 1.5.
        for (size_t axis = 0; axis < 3; ++axis) count_[axis] = static_cast<int>(sides[axis] / size) + 2 * MARGIN + 1;
        distances_.resize(Index({0, 0, count_[2]}));
        corners_.resize(distances_.size());
        // All distances have to be there before the first corner is placed, and all corners before
        // Faces. The rim of 1 lets the later steps look at neighbours without leaving the grid.
        Each(0, [this](Cell c) { distances_[Index(c)] = flesh_.Distance(Place(c)); });
        Each(1, [this](Cell c) { PlaceCorner(c); });
    }
    Mesh Faces() {
        Mesh mesh;
        Each(1, [&](Cell c) {
            for (size_t axis = 0; axis < 3; ++axis) AddFace(c, axis, &mesh);
        });
        return mesh;
    }

private:
    using Cell = std::array<int, 3>;
    static constexpr int MARGIN = 2;
    const Flesh& flesh_;
    float size_, longest_;
    Vec3 low_;
    Cell count_;
    std::vector<float> distances_;   // of the cells' lower corners
    std::vector<Vec3> corners_;

    size_t Index(Cell c) const { return static_cast<size_t>((c[2] * count_[1] + c[1]) * count_[0] + c[0]); }
    Vec3 Place(Cell c) const {
        auto along = [this](int steps) { return static_cast<float>(steps - MARGIN) * size_; };
        return low_ + Vec3{along(c[0]), along(c[1]), along(c[2])};
    }
    // `rim`: so many cells at each side are left out.
    template <class F> void Each(int rim, F&& visit) {
        for (int z = rim; z < count_[2] - rim; ++z)
            for (int y = rim; y < count_[1] - rim; ++y)
                for (int x = rim; x < count_[0] - rim; ++x) visit({x, y, z});
    }

    void PlaceCorner(Cell c) {
        Vec3 sum;
        int crossings = 0;
        for (size_t axis = 0; axis < 3; ++axis)
            for (int side = 0; side < 4; ++side) {
                Cell from = c;
                // The two bits of `side` pick the four edges of the cell that run along this axis,
                // twelve in all.
                from[(axis + 1) % 3] += side & 1, from[(axis + 2) % 3] += side >> 1;
                Cell to = from;
                ++to[axis];
                const float a = distances_[Index(from)], b = distances_[Index(to)];
                if ((a < 0) == (b < 0)) continue;
                // Where the distance would be 0 if it changed evenly: -0.02 and 0.06 cross at a
                // quarter of the edge. The signs differ, so the divisor is not 0.
                sum = sum + Place(from) + (Place(to) - Place(from)) * (a / (a - b));
                ++crossings;
            }
        if (!crossings) return;
        Vec3 at = sum * (1 / static_cast<float>(crossings));
        // The mean of the crossings lies only near the surface, so it is drawn there twice, each
        // time by at most a third of a cell.
        for (int i = 0; i < 2; ++i)
            at = at - flesh_.Outward(at) * std::clamp(flesh_.Distance(at), -size_ / 3, size_ / 3);
        corners_[Index(c)] = at;
        // Two corners side by side are one, or the faces between them would be slivers.
        constexpr float CLOSE = 0.45f;
        for (size_t axis = 0; axis < 3; ++axis) {
            Cell before = c;
            --before[axis];
            // Each goes upwards on all axes, so the cell before has its corner already. The copy
            // is exact, by which AddFace finds the double.
            if (math_Length(corners_[Index(before)] - at) < CLOSE * size_) corners_[Index(c)] = corners_[Index(before)];
        }
    }

    void AddFace(Cell c, size_t axis, Mesh* mesh) {
        Cell next = c;
        ++next[axis];
        const bool inside = distances_[Index(c)] < 0;
        if (inside == (distances_[Index(next)] < 0)) return;
        MeshFace face;
        // In this order the four cells go round the edge, so the outline does not cross itself.
        for (auto [a, b] : {std::pair{1, 1}, {0, 1}, {0, 0}, {1, 0}}) {
            Cell cell = c;
            cell[(axis + 1) % 3] -= a, cell[(axis + 2) % 3] -= b;
            Vec3 at = corners_[Index(cell)];
            bool isKnown = std::ranges::any_of(face.corners, [&](const MeshCorner& known) { return known.at == at; });
            if (!isKnown) face.corners.push_back({at});
        }
        // Merged corners may leave a triangle, which is kept, or less, which has no area.
        if (face.corners.size() < 3) return;
        // The order suits an edge that leaves the body; for one that enters it, it is turned, so
        // that each face looks outward.
        if (!inside) std::reverse(face.corners.begin(), face.corners.end());
        Map(&face);
        mesh->push_back(std::move(face));
    }

    void Map(MeshFace* face) const {
        // Lays the texture on from the axis that the face looks along most. Dividing by the
        // longest side for all axes keeps its scale the same in each direction.
        Vec3 way = flesh_.Outward((face->corners[0].at + face->corners[2].at) * 0.5f);
        way = {std::abs(way.x), std::abs(way.y), std::abs(way.z)};
        const bool fromFront = way.x > way.y && way.x > way.z, fromAbove = !fromFront && way.z > way.y;
        for (MeshCorner& corner : face->corners) {
            Vec3 p = (corner.at - low_) * (1 / longest_);
            corner.u = fromFront ? p.y : p.x;
            corner.v = fromAbove ? p.y : p.z;
        }
    }
};

}   // namespace

Mesh Flesh::Cut(float size) const { return Grid(*this, size).Faces(); }
