#include "hud/map/footprints.h"
#include "world/models/gpm.h"
#include <algorithm>
#include <cmath>
#include <map>

namespace {

using Polygon = std::vector<GhwPointF>;   // convex, anticlockwise

constexpr float ROOF_STEEPEST = 0.5f;   // the upward part of its normal
constexpr float TOUCHING = 0.05f;       // metres

std::map<const GpmModel*, Footprint> footprints;

GhwPointF Between(GhwPointF a, GhwPointF b, float part) { return {a.x + (b.x - a.x) * part, a.y + (b.y - a.y) * part}; }

// How far a point lies to the right of the way from a to b, which is outside for a polygon's edge.
float Outside(GhwPointF a, GhwPointF b, GhwPointF p) {
    return ((b.y - a.y) * (p.x - a.x) - (b.x - a.x) * (p.y - a.y)) / std::hypot(b.x - a.x, b.y - a.y);
}

// Keeps what lies where a x + b y + c is not above 0.
Polygon Cut(const Polygon& polygon, float a, float b, float c) {
    Polygon kept;
    auto keep = [&kept](GhwPointF p) {
        auto same = [p](GhwPointF q) { return std::hypot(p.x - q.x, p.y - q.y) < 0.01f; };
        if (std::ranges::none_of(kept, same)) kept.push_back(p);
    };
    for (size_t i = 0; i < polygon.size(); ++i) {
        GhwPointF p = polygon[i], q = polygon[(i + 1) % polygon.size()];
        float atP = a * p.x + b * p.y + c, atQ = a * q.x + b * q.y + c;
        if (atP <= 0) keep(p);
        if ((atP < 0) != (atQ < 0) && atP != atQ) keep(Between(p, q, atP / (atP - atQ)));
    }
    return kept;
}

struct Plane {
    float right, ahead, up, distance;
    explicit Plane(const CPlane& p)
        : right(p.normal[1] / -16384.0f), ahead(p.normal[0] / 16384.0f), up(p.normal[2] / 16384.0f),
          distance(math_ToFloat(p.distance)) {}
};

// The face that one plane gives a volume, from above: its height there is put into each of the other planes.
Polygon FaceFromAbove(const CVolume& volume, std::span<const CPlane> planes, const CPlane& face) {
    float left = -math_ToFloat(volume.bounds.max.y), right = -math_ToFloat(volume.bounds.min.y);
    float back = math_ToFloat(volume.bounds.min.x), front = math_ToFloat(volume.bounds.max.x);
    Polygon polygon = {{left, back}, {right, back}, {right, front}, {left, front}};
    Plane roof(face);
    for (const CPlane& other : planes) {
        if (&other == &face) continue;
        Plane p(other);
        float share = p.up / roof.up;
        polygon = Cut(polygon, p.right - share * roof.right, p.ahead - share * roof.ahead,
                      p.distance - share * roof.distance);
    }
    return polygon;
}

std::vector<Polygon> FindRoofs(const CModel& model) {
    std::vector<Polygon> roofs;
    for (const CVolume& volume : model.volumes) {
        if (volume.kind != VOLUME_SOLID && volume.kind != VOLUME_FOOTPRINT) continue;
        auto planes = std::span(model.planes)
                          .subspan(static_cast<size_t>(volume.firstPlane), static_cast<size_t>(volume.planeCount));
        for (const CPlane& plane : planes) {
            if (Plane(plane).up <= ROOF_STEEPEST) continue;
            if (Polygon roof = FaceFromAbove(volume, planes, plane); roof.size() >= 3) roofs.push_back(roof);
        }
    }
    return roofs;
}

// From where to where, in parts of its length, the way from a to b lies in a polygon; nowhere when from >= to.
struct Stretch {
    float from = 0, to = 1;
    auto operator<=>(const Stretch&) const = default;
};
Stretch StretchWithin(GhwPointF a, GhwPointF b, const Polygon& polygon, float margin) {
    Stretch within;
    for (size_t i = 0; i < polygon.size(); ++i) {
        GhwPointF p = polygon[i], q = polygon[(i + 1) % polygon.size()];
        float atA = Outside(p, q, a) - margin, atB = Outside(p, q, b) - margin;
        if (atA > 0 && atB > 0) return {0, 0};
        if (atA > 0) within.from = std::max(within.from, atA / (atA - atB));
        if (atB > 0) within.to = std::min(within.to, atA / (atA - atB));
    }
    return within;
}

// The parts of a way that none of the roofs covers.
std::vector<Stretch> Uncovered(GhwPointF a, GhwPointF b, std::span<const Polygon> roofs, float margin) {
    std::vector<Stretch> covered = {{1, 1}}, open;
    for (const Polygon& roof : roofs)
        if (Stretch s = StretchWithin(a, b, roof, margin); s.from < s.to) covered.push_back(s);
    std::sort(covered.begin(), covered.end());
    float reached = 0, least = 2 * TOUCHING / std::hypot(b.x - a.x, b.y - a.y);
    for (Stretch s : covered) {
        if (s.from - reached > least) open.push_back({reached, s.from});
        reached = std::max(reached, s.to);
    }
    return open;
}

float Area(const Polygon& polygon) {
    float twice = 0;
    for (size_t i = 0; i < polygon.size(); ++i) {
        GhwPointF p = polygon[i], q = polygon[(i + 1) % polygon.size()];
        twice += p.x * q.y - q.x * p.y;
    }
    return twice / 2;
}

// Floors, sills and steps lie under the roof. A face goes when larger ones cover all of its edges.
std::vector<Polygon> WithoutCovered(std::vector<Polygon> roofs) {
    std::ranges::stable_sort(roofs, std::greater(), Area);
    std::vector<Polygon> kept;
    for (const Polygon& roof : roofs) {
        bool shows = false;
        for (size_t i = 0; i < roof.size() && !shows; ++i)
            shows = kept.empty() || !Uncovered(roof[i], roof[(i + 1) % roof.size()], kept, TOUCHING).empty();
        if (shows) kept.push_back(roof);
    }
    return kept;
}

// An edge is part of the outline where no roof lies just outside it.
void AddOutline(GhwPointF a, GhwPointF b, std::span<const Polygon> roofs, Footprint* footprint) {
    float out = TOUCHING / std::hypot(b.x - a.x, b.y - a.y);
    GhwPointF step = {(b.y - a.y) * out, (a.x - b.x) * out};
    for (Stretch s : Uncovered({a.x + step.x, a.y + step.y}, {b.x + step.x, b.y + step.y}, roofs, 0))
        footprint->outline.insert(footprint->outline.end(), {Between(a, b, s.from), Between(a, b, s.to)});
}

Footprint WorkOut(const CModel& model) {
    Footprint footprint;
    if (std::ranges::count(model.volumes, uint32_t{VOLUME_FOOTPRINT}, &CVolume::kind) == 0) return footprint;
    std::vector<Polygon> roofs = WithoutCovered(FindRoofs(model));
    for (const Polygon& roof : roofs) {
        for (size_t i = 2; i < roof.size(); ++i)
            footprint.triangles.insert(footprint.triangles.end(), {roof[0], roof[i - 1], roof[i]});
        for (size_t i = 0; i < roof.size(); ++i) AddOutline(roof[i], roof[(i + 1) % roof.size()], roofs, &footprint);
    }
    return footprint;
}

}   // namespace

const Footprint& hud_GetFootprint(const GpmModel& model) {
    auto [entry, isNew] = footprints.try_emplace(&model);
    if (isNew) entry->second = WorkOut(model.collision);
    return entry->second;
}

void hud_ForgetFootprints() { footprints.clear(); }
