#include "shapes.h"
#include <algorithm>
#include <cmath>
#include <numbers>
#include <set>

static constexpr float TURN = 2 * std::numbers::pi_v<float>;

// A point by its coordinates along an axis and along the two others.
static Vec3 AlongAxis(int axis, float along, float a, float b) {
    if (axis == 0) return {along, a, b};
    return axis == 1 ? Vec3{a, along, b} : Vec3{a, b, along};
}
static bool RunsClockwise(int axis) { return axis == 1; }   // from a to b, as the axis comes towards one

// Until shape_Finish, a face's material tells what its texture coordinates are.
enum { FLAT = 0, ROUND = -1, CORNERS = -2 };

// A region fills a quad from its first, lower left corner on.
Mesh shape_Face(const std::vector<Vec3>& corners) {
    MeshFace face;
    for (Vec3 at : corners) face.corners.push_back({at});
    if (corners.size() != 4) return {face};
    face.material = CORNERS;
    for (size_t i = 0; i < 4; ++i) {
        face.corners[i].u = i == 1 || i == 2;
        face.corners[i].v = i < 2;
    }
    return {face};
}

Mesh shape_Box(Vec3 low, Vec3 high, Vec3 taper, Vec3 lean, const BoxSides& sides) {
    Vec3 middle = (low + high) * 0.5f;
    auto corner = [&](bool front, bool left, bool top) {
        Vec3 p = {front ? high.x : low.x, left ? high.y : low.y, top ? high.z : low.z};
        if (top) {
            p.x = middle.x + (p.x - middle.x) * taper.x;
            p.y = middle.y + (p.y - middle.y) * taper.y;
            p = p + lean;
        }
        return MeshCorner{p};
    };
    Mesh mesh;
    auto add = [&](bool wanted, MeshCorner a, MeshCorner b, MeshCorner c, MeshCorner d) {
        if (wanted) mesh.push_back({{a, b, c, d}});
    };
    add(sides.front, corner(1, 0, 0), corner(1, 1, 0), corner(1, 1, 1), corner(1, 0, 1));
    add(sides.back, corner(0, 1, 0), corner(0, 0, 0), corner(0, 0, 1), corner(0, 1, 1));
    add(sides.left, corner(1, 1, 0), corner(0, 1, 0), corner(0, 1, 1), corner(1, 1, 1));
    add(sides.right, corner(0, 0, 0), corner(1, 0, 0), corner(1, 0, 1), corner(0, 0, 1));
    add(sides.top, corner(0, 0, 1), corner(1, 0, 1), corner(1, 1, 1), corner(0, 1, 1));
    add(sides.bottom, corner(0, 1, 0), corner(1, 1, 0), corner(1, 0, 0), corner(0, 0, 0));
    return mesh;
}

// Takes away what lies beyond a plane, and closes the gap.
static void Break(Mesh* mesh, Vec3 normal, float distance) {
    Mesh left;
    std::vector<Vec3> rim;
    for (const MeshFace& face : *mesh) {
        MeshFace kept;
        for (size_t i = 0; i < face.corners.size(); ++i) {
            Vec3 a = face.corners[i].at, b = face.corners[(i + 1) % face.corners.size()].at;
            float overA = math_Dot(a, normal) - distance, overB = math_Dot(b, normal) - distance;
            if (overA <= 0) kept.corners.push_back({a});
            if ((overA <= 0) == (overB <= 0)) continue;
            Vec3 cut = a + (b - a) * (overA / (overA - overB));
            kept.corners.push_back({cut});
            rim.push_back(cut);
        }
        if (kept.corners.size() > 2) left.push_back(std::move(kept));
    }
    if (rim.size() < 3) return;
    Vec3 middle, right = math_Normalize(math_Cross(std::abs(normal.z) > 0.9f ? Vec3{1, 0, 0} : Vec3{0, 0, 1}, normal));
    for (Vec3 at : rim) middle = middle + at * (1 / static_cast<float>(rim.size()));
    Vec3 up = math_Cross(normal, right);
    auto turn = [&](Vec3 at) { return std::atan2(math_Dot(at - middle, up), math_Dot(at - middle, right)); };
    std::ranges::sort(rim, {}, turn);
    MeshFace scar;
    for (Vec3 at : rim)   // each twice, once for either face that meets there
        if (scar.corners.empty() || math_Length(at - scar.corners.back().at) > 1e-4f) scar.corners.push_back({at});
    if (math_Length(scar.corners.front().at - scar.corners.back().at) < 1e-4f) scar.corners.pop_back();
    if (scar.corners.size() > 2) left.push_back(std::move(scar));
    *mesh = std::move(left);
}

Mesh shape_Rock(Vec3 low, Vec3 high, int cuts, uint32_t seed) {
    Mesh mesh = shape_Box(low, high, {1, 1, 1}, {}, {});
    Vec3 middle = (low + high) * 0.5f, half = (high - low) * 0.5f;
    for (int i = 0; i < cuts; ++i) {
        // Evenly round about, most of them from above, and each as it comes.
        uint32_t h = (seed * 97 + static_cast<uint32_t>(i)) * 0x9e3779b1u;
        h ^= h >> 15, h *= 0x85ebca6bu, h ^= h >> 13;
        auto dice = [h](int bits) { return static_cast<float>(h >> bits & 255) / 255; };
        float around = 2.39996f * static_cast<float>(i) + 0.9f * dice(0), rise = 0.95f * dice(8);
        float across = std::sqrt(1 - rise * rise);
        Vec3 way{across * std::cos(around), across * std::sin(around), rise};
        // Between the box's corner in this direction and the ball within it.
        float corner = std::abs(way.x) + std::abs(way.y) + std::abs(way.z),
              reach = 1 + (corner - 1) * (0.4f * dice(16));
        Vec3 normal{way.x / half.x, way.y / half.y, way.z / half.z};
        float length = math_Length(normal);
        normal = normal * (1 / length);
        Break(&mesh, normal, math_Dot(normal, middle) + reach / length);
    }
    return mesh;
}

// From 0 to 1, the same for the same place. The rocks' beds have their looks from these very numbers.
static float Chance(int x, int y, int z) {
    uint32_t h = static_cast<uint32_t>(x) * 0x9e3779b1u ^ static_cast<uint32_t>(y) * 0x85ebca6bu ^
                 static_cast<uint32_t>(z) * 0xc2b2ae35u;
    h ^= h >> 15, h *= 0x2c1b3c6du, h ^= h >> 12, h *= 0x297a2d39u, h ^= h >> 15;
    return static_cast<float>(h & 0xffff) / 0xffff;
}
static float Noise(Vec3 at) {
    Vec3 cell{std::floor(at.x), std::floor(at.y), std::floor(at.z)}, in = at - cell;
    float sum = 0;
    for (int corner = 0; corner < 8; ++corner) {
        int x = corner & 1, y = corner >> 1 & 1, z = corner >> 2;
        auto share = [](float t, int far) { return far ? t * t * (3 - 2 * t) : 1 - t * t * (3 - 2 * t); };
        sum += share(in.x, x) * share(in.y, y) * share(in.z, z) *
               Chance(static_cast<int>(cell.x) + x, static_cast<int>(cell.y) + y, static_cast<int>(cell.z) + z);
    }
    return sum;
}

// A place on a face or over it, with the face's texture.
static MeshCorner OnFace(const MeshFace& face, Vec3 at) {
    const MeshCorner &a = face.corners[0], &b = face.corners[1], &c = face.corners[2];
    Vec3 cross = math_Cross(b.at - a.at, c.at - a.at), in = at - a.at;
    float area = math_Dot(cross, cross);
    float toB = math_Dot(math_Cross(in, c.at - a.at), cross) / area;
    float toC = math_Dot(math_Cross(b.at - a.at, in), cross) / area;
    return {at, a.u + toB * (b.u - a.u) + toC * (c.u - a.u), a.v + toB * (b.v - a.v) + toC * (c.v - a.v)};
}
// The face through which a way from the middle leaves a convex body, and where.
static const MeshFace& FaceToward(const Mesh& body, Vec3 middle, Vec3 way) {
    auto nearness = [&](const MeshFace& face) {
        Vec3 normal = mesh_Normal(face);
        return math_Dot(normal, way) / math_Dot(normal, face.corners[0].at - middle);
    };
    return *std::ranges::max_element(body, {}, nearness);
}
static Vec3 Surface(const Mesh& body, Vec3 middle, Vec3 way) {
    const MeshFace& face = FaceToward(body, middle, way);
    Vec3 normal = mesh_Normal(face);
    return middle + way * (math_Dot(normal, face.corners[0].at - middle) / math_Dot(normal, way));
}

// Of what is closed.
static float Volume(const Mesh& mesh, Vec3 middle) {
    float sum = 0;
    for (const MeshFace& face : mesh)
        for (size_t i = 2; i < face.corners.size(); ++i)
            sum += math_Dot(face.corners[0].at - middle,
                            math_Cross(face.corners[i - 1].at - middle, face.corners[i].at - middle)) /
                   6;
    return sum;
}

// A quarter of the way round has so many faces.
static Mesh Weathered(const Mesh& body, Vec3 middle, float radius, int steps) {
    constexpr float DEEP = 0.32f;   // of the radius
    // Beds that lie nearly level, and what has come off them.
    auto weather = [&](MeshCorner c, Vec3 way) {
        float bulge = Noise(c.at * (3 / radius)), bed = Noise({c.at.x * 1.2f, c.at.y * 1.2f, c.at.z * 3});
        float above = std::max(way.z, 0.0f);   // where one can stand it stays as it is
        c.at = c.at - way * (DEEP * radius * (1 - 0.8f * above) * (0.5f * bulge + 0.5f * bed - 0.5f));
        return c;
    };
    Mesh mesh;
    for (int octant = 0; octant < 8; ++octant) {
        Vec3 side{octant & 1 ? -1.0f : 1.0f, octant & 2 ? -1.0f : 1.0f, octant & 4 ? -1.0f : 1.0f};
        const bool mirrored = side.x * side.y * side.z < 0;
        auto wayTo = [&](int i, int k) {
            return math_Normalize({side.x * static_cast<float>(i), side.y * static_cast<float>(k),
                                   side.z * static_cast<float>(steps - i - k)});
        };
        auto add = [&](Vec3 a, Vec3 b, Vec3 c) {
            if (mirrored) std::swap(b, c);
            const MeshFace& under = FaceToward(body, middle, math_Normalize(a + b + c));
            MeshFace face = under;
            face.corners.clear();
            for (Vec3 way : {a, b, c}) face.corners.push_back(weather(OnFace(under, Surface(body, middle, way)), way));
            mesh.push_back(std::move(face));
        };
        for (int i = 0; i < steps; ++i)
            for (int k = 0; i + k < steps; ++k) {
                add(wayTo(i, k), wayTo(i + 1, k), wayTo(i, k + 1));
                if (i + k + 1 < steps) add(wayTo(i + 1, k), wayTo(i + 1, k + 1), wayTo(i, k + 1));
            }
    }
    return mesh;
}

void shape_Weather(Mesh* mesh, float size) {
    constexpr int FINE = 8;
    const Mesh body = std::move(*mesh);
    Vec3 middle;
    float corners = 0, radius = 0;
    for (const MeshFace& face : body)
        for (const MeshCorner& c : face.corners) middle = middle + c.at, ++corners;
    middle = middle * (1 / corners);
    for (const MeshFace& face : body)
        for (const MeshCorner& c : face.corners) radius += math_Length(c.at - middle) / corners;

    const int steps = std::max(2, static_cast<int>(std::lround(1.6f * radius / size)));
    *mesh = Weathered(body, middle, radius, steps);
    if (steps >= FINE) return;
    // Large faces cut through what small ones go round: a rock would shrink as one goes away. With the same volume its
    // corners would stand out, so this is half the way there.
    float fuller = Volume(Weathered(body, middle, radius, FINE), middle) / Volume(*mesh, middle);
    float grown = std::pow(fuller, 1.0f / 6);
    for (MeshFace& face : *mesh)
        for (MeshCorner& c : face.corners) c.at = middle + (c.at - middle) * grown;
}

// Joins rings of corners. u runs round, v from the last ring (0) to the first (1), both in parts.
static Mesh Join(const std::vector<std::vector<Vec3>>& rings, LoftCaps caps) {
    Mesh mesh;
    size_t sides = rings[0].size();
    std::vector<float> along = {0};
    for (size_t i = 1; i < rings.size(); ++i) {
        float step = 0;
        for (size_t k = 0; k < sides; ++k)
            step += math_Length(rings[i][k] - rings[i - 1][k]) / static_cast<float>(sides);
        along.push_back(along.back() + std::max(step, 1e-5f));
    }
    for (size_t i = 0; i + 1 < rings.size(); ++i)
        for (size_t k = 0; k < sides; ++k) {
            float round = (static_cast<float>(k) + 0.5f) / static_cast<float>(sides);
            if (round < caps.from || round > caps.to) continue;
            auto corner = [&](size_t ring, size_t side) {
                return MeshCorner{rings[ring][side % sides], static_cast<float>(side) / static_cast<float>(sides),
                                  1 - along[ring] / along.back()};
            };
            MeshFace face{{corner(i, k), corner(i, k + 1), corner(i + 1, k + 1), corner(i + 1, k)}, ROUND};
            // Where a ring is a point, its side is a triangle.
            for (size_t c = 0; c < face.corners.size() && face.corners.size() > 2;) {
                const MeshCorner &here = face.corners[c], &next = face.corners[(c + 1) % face.corners.size()];
                if (math_Length(here.at - next.at) < 1e-5f)
                    face.corners.erase(face.corners.begin() + static_cast<int>(c));
                else
                    ++c;
            }
            if (face.corners.size() > 2) mesh.push_back(std::move(face));
        }
    auto isPoint = [](const std::vector<Vec3>& ring) { return math_Length(ring[0] - ring[1]) < 1e-5f; };
    MeshFace cap;
    if (caps.first && !isPoint(rings.front())) {
        for (size_t k = sides; k-- > 0;) cap.corners.push_back({rings.front()[k]});
        mesh.push_back(cap);
    }
    if (caps.last && !isPoint(rings.back())) {
        cap.corners.clear();
        for (Vec3 at : rings.back()) cap.corners.push_back({at});
        mesh.push_back(cap);
    }
    return mesh;
}

Mesh shape_Loft(int axis, int sides, const std::vector<Ring>& rings, float power, LoftCaps caps, const Flesh& flesh) {
    std::vector<std::vector<Vec3>> out;
    for (const Ring& ring : rings) {
        std::vector<Vec3>& corners = out.emplace_back();
        for (int k = 0; k < sides; ++k) {
            // The seam lies behind; flat sides look forward and sideways.
            float angle =
                TURN * (static_cast<float>(k) + 0.5f * static_cast<float>(sides % 2 == 0)) / static_cast<float>(sides);
            angle += caps.dense * std::sin(angle) + TURN / 2;
            if (RunsClockwise(axis)) angle = -angle;
            float c = std::cos(angle), s = std::sin(angle);
            float r = std::pow(std::pow(std::abs(c), power) + std::pow(std::abs(s), power), -1 / power);
            Vec3 at = AlongAxis(axis, ring.along, ring.offA + ring.a * c * r, ring.offB + ring.b * s * r);
            corners.push_back(flesh.Empty() ? at : flesh.Reach(at, AlongAxis(axis, ring.along, ring.offA, ring.offB)));
        }
    }
    if (rings.front().along > rings.back().along) {
        std::reverse(out.begin(), out.end());
        std::swap(caps.first, caps.last);
    }
    Mesh mesh = Join(out, caps);
    for (MeshFace& face : mesh)
        if (caps.hollow) std::reverse(face.corners.begin(), face.corners.end());
    return mesh;
}

Mesh shape_Flesh(const Flesh& flesh, float size) {
    Mesh mesh = flesh.Cut(size);
    for (MeshFace& face : mesh) face.material = ROUND;
    return mesh;
}

Mesh shape_Tube(int sides, const std::vector<Vec3>& path, float firstRadius, float lastRadius, bool roundEnd) {
    std::vector<std::vector<Vec3>> rings;
    Vec3 right;
    for (size_t i = 0; i < path.size(); ++i) {
        Vec3 before = i ? math_Normalize(path[i] - path[i - 1]) : Vec3{},
             after = i + 1 < path.size() ? math_Normalize(path[i + 1] - path[i]) : Vec3{};
        Vec3 way = math_Normalize(before + after);
        if (i == 0) right = std::abs(way.z) > 0.9f ? Vec3{0, 1, 0} : Vec3{0, 0, 1};
        right = math_Normalize(right - way * math_Dot(right, way));
        Vec3 up = math_Cross(way, right);
        // Bends keep the tube's width.
        float width = i && i + 1 < path.size() ? 1 / std::max(0.4f, math_Dot(before, way)) : 1;
        float t = static_cast<float>(i) / static_cast<float>(path.size() - 1);
        float radius = firstRadius + (lastRadius - firstRadius) * t;
        Vec3 bend = math_Normalize(after - before);
        std::vector<Vec3>& ring = rings.emplace_back();
        for (int k = 0; k < sides; ++k) {
            float angle = TURN * (static_cast<float>(k) + 0.5f) / static_cast<float>(sides);
            Vec3 out = right * std::cos(angle) + up * std::sin(angle);
            out = out + bend * (math_Dot(out, bend) * (width - 1));
            ring.push_back(path[i] + out * radius);
        }
    }
    if (roundEnd) {
        Vec3 end = path.back(), way = math_Normalize(end - path[path.size() - 2]);
        std::vector<Vec3> tip;
        for (Vec3 at : rings.back()) tip.push_back(end + (at - end) * 0.6f + way * (lastRadius * 0.6f));
        rings.push_back(std::move(tip));
    }
    return Join(rings, {});
}

Mesh shape_Plate(int axis, float from, float to, const std::vector<PlatePoint>& outline, float bevel) {
    float area = 0;
    for (size_t i = 0; i < outline.size(); ++i) {
        const PlatePoint &p = outline[i], &q = outline[(i + 1) % outline.size()];
        area += p.a * q.b - q.a * p.b;
    }
    bool clockwise = RunsClockwise(axis);
    std::vector<PlatePoint> round = outline;
    if (area < 0) std::reverse(round.begin(), round.end());
    if (from > to) std::swap(from, to);

    // The outline moved inwards, for the narrow ends of a bevelled plate.
    std::vector<PlatePoint> inset = round;
    for (size_t i = 0; i < round.size() && bevel > 0; ++i) {
        const PlatePoint &p = round[(i + round.size() - 1) % round.size()], &q = round[i],
                         &r = round[(i + 1) % round.size()];
        auto inward = [](const PlatePoint& a, const PlatePoint& b) {
            float length = std::hypot(b.a - a.a, b.b - a.b);
            return PlatePoint{-(b.b - a.b) / length, (b.a - a.a) / length};
        };
        PlatePoint n = inward(p, q), m = inward(q, r);
        float scale = bevel / std::max(0.3f, 1 + n.a * m.a + n.b * m.b);
        inset[i] = {q.a + (n.a + m.a) * scale, q.b + (n.b + m.b) * scale};
    }
    std::vector<std::vector<Vec3>> rings;
    auto add = [&](float depth, const std::vector<PlatePoint>& points) {
        std::vector<Vec3>& ring = rings.emplace_back();
        for (const PlatePoint& p : points) ring.push_back(AlongAxis(axis, depth, p.a, p.b));
        if (clockwise) std::reverse(ring.begin(), ring.end());
    };
    if (bevel > 0) add(from, inset);
    add(from + bevel, round);
    add(to - bevel, round);
    if (bevel > 0) add(to, inset);
    Mesh mesh = Join(rings, {});
    for (MeshFace& face : mesh) face.material = FLAT;
    return mesh;
}

// --- Walls -------------------------------------------------------------------------------------------------

namespace {

struct WallPanel {
    float left, right, bottom, top;
};

// The wall without its holes, as few rectangles.
std::vector<WallPanel> Panels(float length, const Wall& wall) {
    std::set<float> edges = {0, length};
    for (const Hole& h : wall.holes) edges.insert({h.left, h.right});
    std::vector<WallPanel> panels;
    for (auto left = edges.begin(), right = std::next(left); right != edges.end(); ++left, ++right) {
        std::vector<WallPanel> column;
        float middle = (*left + *right) / 2, floor = 0;
        std::vector<Hole> above;
        for (const Hole& h : wall.holes)
            if (h.left < middle && h.right > middle) above.push_back(h);
        std::sort(above.begin(), above.end(), [](const Hole& a, const Hole& b) { return a.bottom < b.bottom; });
        above.push_back({0, 0, wall.height, wall.height});
        for (const Hole& h : above) {
            if (h.bottom > floor) column.push_back({*left, *right, floor, h.bottom});
            floor = std::max(floor, h.top);
        }
        for (const WallPanel& p : column) {
            auto before = std::find_if(panels.begin(), panels.end(), [&](const WallPanel& b) {
                return b.right == p.left && b.bottom == p.bottom && b.top == p.top;
            });
            if (before != panels.end())
                before->right = p.right;
            else
                panels.push_back(p);
        }
    }
    return panels;
}

struct WallFrame {
    Vec3 from, along, inward;
    float length;
    explicit WallFrame(const Wall& wall) : from(wall.from) {
        length = math_Length(wall.to - wall.from);
        along = math_Normalize(wall.to - wall.from);
        inward = math_Cross({0, 0, 1}, along);
    }
    Vec3 At(float side, float up, float deep) const { return from + along * side + Vec3{0, 0, up} + inward * deep; }
};

}   // namespace

Mesh shape_Wall(const Wall& wall) {
    WallFrame f(wall);
    Mesh mesh;
    auto add = [&](Vec3 a, Vec3 b, Vec3 c, Vec3 d) { mesh.push_back({{{a}, {b}, {c}, {d}}}); };
    for (WallPanel p : Panels(f.length, wall)) {
        if (wall.inner) {   // ends where the next walls' inner sides begin
            p.left = std::max(p.left, wall.thickness);
            p.right = std::min(p.right, f.length - wall.thickness);
            float d = wall.thickness;
            add(f.At(p.right, p.bottom, d), f.At(p.left, p.bottom, d), f.At(p.left, p.top, d), f.At(p.right, p.top, d));
        } else {
            add(f.At(p.left, p.bottom, 0), f.At(p.right, p.bottom, 0), f.At(p.right, p.top, 0), f.At(p.left, p.top, 0));
        }
    }
    for (const Hole& h : wall.holes) {
        if (!wall.jambs) break;
        float d = wall.thickness;
        add(f.At(h.left, h.bottom, 0), f.At(h.left, h.bottom, d), f.At(h.left, h.top, d), f.At(h.left, h.top, 0));
        add(f.At(h.right, h.bottom, d), f.At(h.right, h.bottom, 0), f.At(h.right, h.top, 0), f.At(h.right, h.top, d));
        add(f.At(h.left, h.top, 0), f.At(h.left, h.top, d), f.At(h.right, h.top, d), f.At(h.right, h.top, 0));
        add(f.At(h.left, h.bottom, d), f.At(h.left, h.bottom, 0), f.At(h.right, h.bottom, 0),
            f.At(h.right, h.bottom, d));
    }
    return mesh;
}

std::vector<Mesh> shape_WallSolids(const Wall& wall) {
    WallFrame f(wall);
    std::vector<Mesh> solids;
    for (const WallPanel& p : Panels(f.length, wall)) {
        Mesh box = shape_Box({0, 0, 0}, {1, 1, 1}, {1, 1, 0}, {}, {});
        for (MeshFace& face : box)
            for (MeshCorner& c : face.corners)
                c.at = f.At(c.at.x ? p.right : p.left, c.at.z ? p.top : p.bottom, c.at.y * wall.thickness);
        solids.push_back(box);
    }
    return solids;
}

// --- Places and textures -----------------------------------------------------------------------------------

// To the right and up, for somebody who looks at a face.
static void FaceAxes(Vec3 normal, Vec3* right, Vec3* up) {
    *right = std::abs(normal.z) > 0.97f ? Vec3{0, normal.z > 0 ? -1.0f : 1.0f, 0}
                                        : math_Normalize(math_Cross({0, 0, 1}, normal));
    *up = math_Cross(normal, *right);
}

static void MapFlat(MeshFace* face, const ShapeStyle& style) {
    Vec3 right, up;
    FaceAxes(math_Normalize(mesh_Normal(*face)), &right, &up);
    float low[2] = {1e9f, 1e9f}, high[2] = {-1e9f, -1e9f};
    for (MeshCorner& c : face->corners) {
        c.u = math_Dot(c.at, right);
        c.v = -math_Dot(c.at, up);
        if (style.turned) std::swap(c.u, c.v);
        low[0] = std::min(low[0], c.u), high[0] = std::max(high[0], c.u);
        low[1] = std::min(low[1], c.v), high[1] = std::max(high[1], c.v);
    }
    for (MeshCorner& c : face->corners) {
        if (style.mapping == ShapeStyle::TILE) {
            c.u /= style.tile, c.v /= style.tile;
        } else {
            c.u = (c.u - low[0]) / std::max(high[0] - low[0], 1e-5f);
            c.v = (c.v - low[1]) / std::max(high[1] - low[1], 1e-5f);
        }
    }
}

// The texture goes round a whole number of times, so that no seam shows.
static void MapRound(Mesh* mesh, const ShapeStyle& style) {
    float round = 0, along = 0;
    int sides = 0;
    for (const MeshFace& face : *mesh) {
        if (face.material != ROUND || face.corners.size() != 4) continue;
        const auto& c = face.corners;
        round += math_Length(c[1].at - c[0].at) / (c[1].u - c[0].u);
        along += math_Length(c[3].at - c[0].at) / std::max(c[0].v - c[3].v, 1e-4f);
        ++sides;
    }
    if (!sides) return;
    float across = std::max(1.0f, std::round(round / static_cast<float>(sides) / style.tile));
    float down = along / static_cast<float>(sides) / style.tile;
    for (MeshFace& face : *mesh)
        for (MeshCorner& c : face.corners)
            if (face.material == ROUND) {
                if (style.turned) std::swap(c.u, c.v);
                c.u *= style.turned ? down : across;
                c.v *= style.turned ? across : down;
            }
}

void shape_Finish(Mesh* mesh, const ShapeStyle& style) {
    using Map = ShapeStyle::Mapping;
    for (MeshFace& face : *mesh)
        if (face.material == FLAT || (face.material == CORNERS && style.mapping == Map::TILE)) MapFlat(&face, style);
    if (style.mapping == Map::TILE) MapRound(mesh, style);
    const auto& m = style.place.m;
    Vec3 x{m[0][0], m[0][1], m[0][2]}, y{m[1][0], m[1][1], m[1][2]}, z{m[2][0], m[2][1], m[2][2]};
    bool mirrored = math_Dot(math_Cross(x, y), z) < 0;
    for (MeshFace& face : *mesh) {
        for (MeshCorner& c : face.corners) {
            if (style.mapping == Map::PROJECT) {
                float side = style.projectAxis == 0 ? c.at.y : style.projectAxis == 1 ? -c.at.x : -c.at.y;
                float up = style.projectAxis == 2 ? c.at.x : c.at.z;
                c.u = (side - style.window[0]) / (style.window[2] - style.window[0]);
                c.v = (up - style.window[1]) / (style.window[3] - style.window[1]);
                // What looks over the rectangle's edge goes on in the edge's colour.
                constexpr float EDGE = 0.01f;
                c.u = std::clamp(c.u, EDGE, 1 - EDGE), c.v = std::clamp(c.v, EDGE, 1 - EDGE);
            }
            if (style.mapping != Map::TILE) {
                c.u = style.region[0] + (style.region[2] - style.region[0]) * c.u;
                c.v = style.region[1] + (style.region[3] - style.region[1]) * c.v;
            }
            c.at = math_TransformFloat(style.place, c.at);
        }
        if (mirrored) std::reverse(face.corners.begin(), face.corners.end());
        face.material = style.material;
        face.crease = style.crease;
        face.isBall = style.isBall;
        face.middle = style.middle;
    }
}
