// The surface that marks lie on: the triangles that are drawn. Rounds hit a coarser shape round them.
#include "core/bytes/bytes.h"
#include "world/models/gpm.h"
#include "worldrender/effects/marks/parts.h"
#include <algorithm>
#include <cmath>

static MarkCorner ReadCorner(const RModel& mesh, int index) {
    ByteReader in(mesh.vertices);
    in.Skip(static_cast<size_t>(index) * static_cast<size_t>(mesh.stride));
    auto three = [&in] { return Vec3{in.F32(), in.F32(), in.F32()}; };
    Vec3 position = three();
    return {position, three()};
}

void mark_ForTriangles(const RModel& mesh, size_t part, const std::function<void(const MarkCorner (&)[3], bool)>& use) {
    if (part >= mesh.subObjects.size()) return;
    const RModelSubObj& o = mesh.subObjects[part];
    for (int s = o.firstStrip; s < o.firstStrip2 + o.stripCount2; ++s) {   // the second group follows the first
        const RModelStrip& strip = mesh.strips[static_cast<size_t>(s)];
        for (uint32_t i = 0; i + 2 < strip.indexCount; i += strip.isStrip ? 1 : 3) {
            int at[3];
            for (uint32_t k = 0; k < 3; ++k) at[k] = mesh.indices[strip.firstIndex + i + k] + strip.firstVertex;
            if (at[0] == at[1] || at[1] == at[2] || at[0] == at[2]) continue;
            if (strip.isStrip && i & 1) std::swap(at[1], at[2]);
            use({ReadCorner(mesh, at[0]), ReadCorner(mesh, at[1]), ReadCorner(mesh, at[2])}, strip.isStrip);
        }
    }
}

float mark_Cross(const MarkTriangle& t, Vec3 from, Vec3 way) {
    Vec3 e1 = t[1] - t[0], e2 = t[2] - t[0], p = math_Cross(way, e2);
    float det = math_Dot(e1, p);
    if (std::abs(det) < 1e-9f) return -1;
    Vec3 s = from - t[0], q = math_Cross(s, e1);
    float u = math_Dot(s, p) / det, v = math_Dot(way, q) / det;
    return u < 0 || v < 0 || u + v > 1 ? -1 : math_Dot(e2, q) / det;
}

// Not when all corners lie beyond one side of a cube round the place.
static bool IsNear(const MarkTriangle& t, Vec3 place, float reach) {
    auto beyond = [reach](float a, float b, float c, float middle) {
        return std::min({a, b, c}) > middle + reach || std::max({a, b, c}) < middle - reach;
    };
    return !beyond(t[0].x, t[1].x, t[2].x, place.x) && !beyond(t[0].y, t[1].y, t[2].y, place.y) &&
           !beyond(t[0].z, t[1].z, t[2].z, place.z);
}

static constexpr float REACH = 0.3f;   // metres between the surface and the shape that was hit
using Triangles = std::vector<MarkTriangle>;

// Straight before or behind the hit, the nearest that looks the same way. Its normal is zero: there is none.
static MarkSpot FindSurface(const Triangles& triangles, const MarkSpot& hit) {
    constexpr float FACING = 0.3f;   // a cosine; others are the sides of something
    Vec3 from = hit.place + hit.normal * REACH, way = hit.normal * (-2 * REACH);
    MarkSpot found;
    float nearest = 1;
    for (const MarkTriangle& t : triangles) {
        Vec3 normal = math_Normalize(math_Cross(t[1] - t[0], t[2] - t[0]));
        float facing = math_Dot(normal, hit.normal), along = mark_Cross(t, from, way), away = std::abs(along - 0.5f);
        if (along < 0 || along > 1 || std::abs(facing) < FACING || away >= nearest) continue;
        nearest = away;
        found = {from + way * along, normal * (facing < 0 ? -1.0f : 1.0f)};
    }
    return found;
}

static bool ReachesTheRim(const Triangles& triangles, const MarkSpot& spot, float size) {
    constexpr float BULGE = 0.035f;   // metres by which it may bend away under a mark
    Vec3 n = spot.normal, side = math_Normalize(math_Cross(n, std::abs(n.y) < 0.7f ? Vec3{0, 1, 0} : Vec3{1, 0, 0}));
    Vec3 up = math_Cross(n, side);
    return std::ranges::all_of(std::array{side, side * -1, up, up * -1}, [&](Vec3 rim) {
        return std::ranges::any_of(triangles, [&](const MarkTriangle& t) {
            float along = mark_Cross(t, spot.place + rim * size + n * BULGE, n * (-2 * BULGE));
            return along >= 0 && along <= 1;
        });
    });
}

// The house itself or one of its rooms, each of which has its own side of the walls.
static bool Stands(const CModel& model, size_t part) {
    return part == 0 || (part < model.objects.size() && model.objects[part].roomVolume >= 0);
}

bool mark_LayOnSurface(const GpmModel& model, size_t part, float size, MarkSpot* spot) {
    if (model.levels.empty()) return false;
    Triangles near;
    for (size_t i = 0; i < model.levels[0].subObjects.size(); ++i) {
        if (i != part && !(Stands(model.collision, part) && Stands(model.collision, i))) continue;
        mark_ForTriangles(model.levels[0], i, [&](const MarkCorner(&c)[3], bool) {
            MarkTriangle t{c[0].position, c[1].position, c[2].position};
            if (IsNear(t, spot->place, REACH)) near.push_back(t);
        });
    }
    MarkSpot found = FindSurface(near, *spot);
    if (found.normal == Vec3{} || !ReachesTheRim(near, found, size)) return false;
    *spot = found;
    return true;
}
