#include "world/sim/paths/paths.h"
#include "world/env/environment.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/mission/tables.h"
#include "world/sim/collide/hulls.h"
#include "world/sim/near/proximity.h"
#include "world/sim/soldier/person.h"
#include "world/terrain/ground.h"
#include <algorithm>
#include <cstdlib>
#include <queue>

static constexpr Fixed LONGEST = 60 << 16;   // between two nodes, and to the first and the last
static constexpr Fixed RING = FIXED_ONE;     // from a building's walls
static constexpr Fixed SAME_PLACE = FIXED_ONE / 2;
static constexpr Fixed STEEPEST_STEP = 0xE000;   // 0.875 m on a metre

static std::vector<PathNode> nodes;

static void AddNode(FixedVec at) {
    at.z = polytrn_GetGroundHeight(at.x, at.y);
    for (const PathNode& node : nodes)
        if (std::abs(node.at.x - at.x) < SAME_PLACE && std::abs(node.at.y - at.y) < SAME_PLACE) return;
    nodes.push_back({at, {}});
}

static bool GroundIsWalkable(FixedVec from, FixedVec to, Fixed distance) {
    int steps = std::max(distance >> 16, 1);
    Fixed last = polytrn_GetGroundHeight(from.x, from.y);
    for (int i = 1; i <= steps; ++i) {
        auto at = [&](Fixed a, Fixed b) { return a + static_cast<Fixed>(int64_t{b - a} * i / steps); };
        Fixed height = polytrn_GetGroundHeight(at(from.x, to.x), at(from.y, to.y));
        if (std::abs(height - last) > STEEPEST_STEP) return false;
        if (envState.waterLevel && height < envState.waterLevel - FIXED_ONE) return false;
        last = height;
    }
    return true;
}

static bool IsDoorPart(const DCB* object, int part) {
    int door = part - std::max(object->item->first_door - 1, 0) + 1;
    return object->first_fader >= 0 && door >= 1 && door <= object->item->door_count;
}

// The sides of a body and its middle, at the height of the knees. The middle counts where somebody stands close to a
// wall: then one of the sides begins within it, and finds nothing in its way.
struct WalkLines {
    FixedVec from[3], to[3];
    WalkLines(FixedVec a, FixedVec b, Fixed distance) {
        auto aside = [&](Fixed d) { return static_cast<Fixed>(int64_t{d} * PERSON_RADIUS / std::max(distance, 1)); };
        FixedVec side{aside(a.y - b.y), aside(b.x - a.x), 0};
        Fixed knees = PERSON_STEP + PERSON_RADIUS;
        a.z = polytrn_GetGroundHeight(a.x, a.y) + knees;
        b.z = polytrn_GetGroundHeight(b.x, b.y) + knees;
        for (int i : {0, 1, 2}) {
            FixedVec off = i == 0 ? side : i == 1 ? FixedVec{-side.x, -side.y, 0} : FixedVec{};
            from[i] = a + off;
            to[i] = b + off;
        }
    }
};

// Doors open, but there may be a wall behind them.
static bool BlocksLine(DCB* object, FixedVec from, FixedVec to) {
    HullHit hit;
    for (int doors = 0; doors < 4 && hull_TraceSegment(object, from, to, &hit); ++doors) {
        if (!IsDoorPart(object, hit.part)) return true;
        FixedVec way = to - from;
        Fixed length = math_Length(way),
              on = std::min(hit.distance + static_cast<Fixed>((int64_t{0x400} << 16) / std::max(length, 0x400)),
                            FIXED_ONE);
        auto part = [on](Fixed v) { return static_cast<Fixed>(int64_t{v} * on >> 16); };
        from = from + FixedVec{part(way.x), part(way.y), part(way.z)};   // into the leaf, which then is not hit again
    }
    return false;
}

static bool Blocks(DCB* object, const WalkLines& way) {
    Fixed r = std::max(object->bounds_radius, object->size) + PERSON_RADIUS;
    FixedVec p = object->pose.position, a = way.from[0], b = way.to[0];
    if (p.x + r < std::min(a.x, b.x) || p.x - r > std::max(a.x, b.x) || p.y + r < std::min(a.y, b.y) ||
        p.y - r > std::max(a.y, b.y))
        return false;
    for (int i : {0, 1, 2})
        if (BlocksLine(object, way.from[i], way.to[i])) return true;
    return false;
}

bool path_IsWalkable(FixedVec from, FixedVec to) {
    Fixed distance = math_Length2D(to.x - from.x, to.y - from.y);
    if (distance < 0x1000) return true;
    if (!GroundIsWalkable(from, to, distance)) return false;
    WalkLines way(from, to, distance);
    return std::none_of(sim_Near.fixed.objects.begin(), sim_Near.fixed.objects.end(),
                        [&](DCB* object) { return Blocks(object, way); });
}

// The corner of what the object covers, a step away from it, over which the way is shortest.
static FixedVec CornerOnTheWay(DCB* object, FixedVec from, FixedVec to) {
    const FixedBox& box = sim_GetShownModel(object)->collision.lowerFootprint;
    FixedVec best = to;
    int64_t shortest = INT64_MAX;
    for (Fixed x : {box.min.x - RING, box.max.x + RING})
        for (Fixed y : {box.min.y - RING, box.max.y + RING}) {
            FixedVec corner;
            math_TransformFixed(sim_GetObjectMatrix(object), {x, y, 0}, &corner);
            Fixed there = math_Length2D(corner.x - from.x, corner.y - from.y);
            int64_t whole = int64_t{there} + math_Length2D(to.x - corner.x, to.y - corner.y);
            if (there < SAME_PLACE || whole >= shortest || Blocks(object, WalkLines(from, corner, there))) continue;
            shortest = whole;
            best = corner;
        }
    return best;
}

FixedVec path_StepRound(const DCB* walker, FixedVec to) {
    FixedVec from = walker->pose.position;
    WalkLines way(from, to, math_Length2D(to.x - from.x, to.y - from.y));
    for (int i = 0; i < walker->nearby_count; ++i) {
        DCB* object = walker->nearby[i];
        if (dcb_AsVehicle(object) && sim_GetShownModel(object) && Blocks(object, way))
            return CornerOnTheWay(object, from, to);
    }
    return to;
}

// Corners and middles of the sides of what a building covers, and a point on either side of each door.
static void AddBuilding(DCB* building) {
    const GpmModel* model = sim_GetShownModel(building);
    if (!model) return;
    const FixedMatrix& matrix = sim_GetObjectMatrix(building);
    auto add = [&](Fixed x, Fixed y) {
        FixedVec at;
        math_TransformFixed(matrix, {x, y, 0}, &at);
        AddNode(at);
    };
    const FixedBox& box = model->collision.lowerFootprint;
    Fixed x0 = box.min.x - RING, x1 = box.max.x + RING, y0 = box.min.y - RING, y1 = box.max.y + RING;
    if (x0 < x1 && y0 < y1)
        for (Fixed x : {x0, x0 / 2 + x1 / 2, x1})
            for (Fixed y : {y0, y0 / 2 + y1 / 2, y1})
                if (x == x0 || x == x1 || y == y0 || y == y1) add(x, y);

    for (int door = 1; door <= building->item->door_count && building->first_fader >= 0; ++door) {
        auto part = static_cast<size_t>(std::max(building->item->first_door - 1, 0) + door - 1);
        if (part >= model->collision.objects.size()) break;
        const CObject& leaf = model->collision.objects[part];
        if (!leaf.volumeCount) continue;
        const FixedBox& b = model->collision.volumes[static_cast<size_t>(leaf.firstVolume)].bounds;
        Fixed cx = b.min.x / 2 + b.max.x / 2, cy = b.min.y / 2 + b.max.y / 2;
        bool alongX = b.max.x - b.min.x > b.max.y - b.min.y;
        for (Fixed off : {-RING, RING}) add(cx + (alongX ? 0 : off), cy + (alongX ? off : 0));
    }
}

void path_Clear() { nodes.clear(); }

void path_Build() {
    nodes.clear();
    for (const MissionRoute& route : mission_Routes)
        for (uint32_t i = 0; i < route.count && i < ROUTE_POINTS; ++i)
            if (const DCB* marker = dcb_GetObjectChecked(POOL_MARKERS, static_cast<int>(route.points[i])))
                AddNode(marker->pose.position);
    for (int i = 0; i < sim_Near.fixed.buildings; ++i) AddBuilding(sim_Near.fixed.objects[static_cast<size_t>(i)]);

    for (size_t a = 0; a < nodes.size(); ++a)
        for (size_t b = a + 1; b < nodes.size(); ++b) {
            FixedVec d = nodes[b].at - nodes[a].at;
            if (math_Length2D(d.x, d.y) > LONGEST || !path_IsWalkable(nodes[a].at, nodes[b].at)) continue;
            nodes[a].next.push_back(static_cast<int>(b));
            nodes[b].next.push_back(static_cast<int>(a));
        }
}

static Fixed Distance(FixedVec a, FixedVec b) { return math_Length2D(b.x - a.x, b.y - a.y); }

int path_Find(FixedVec from, FixedVec to, FixedVec (&points)[PATH_POINTS]) {
    struct Mark {
        int64_t cost = INT64_MAX;
        int from = -1;
        bool done = false;
    };
    std::vector<Mark> marks(nodes.size());
    // Equal estimates are taken in the order of the nodes, so that every machine finds the same way.
    using Open = std::pair<int64_t, int>;
    std::priority_queue<Open, std::vector<Open>, std::greater<>> open;
    auto reach = [&](int node, int64_t cost, int before) {
        Mark& mark = marks[static_cast<size_t>(node)];
        if (cost >= mark.cost) return;
        mark.cost = cost;
        mark.from = before;
        open.push({cost + Distance(nodes[static_cast<size_t>(node)].at, to), node});
    };
    for (size_t i = 0; i < nodes.size(); ++i) {
        Fixed d = Distance(from, nodes[i].at);
        if (d <= LONGEST && path_IsWalkable(from, nodes[i].at)) reach(static_cast<int>(i), d, -1);
    }

    while (!open.empty()) {
        int node = open.top().second;
        open.pop();
        Mark& mark = marks[static_cast<size_t>(node)];
        if (mark.done) continue;
        mark.done = true;
        const PathNode& here = nodes[static_cast<size_t>(node)];
        if (Distance(here.at, to) <= LONGEST && path_IsWalkable(here.at, to)) {
            int count = 0;
            for (int i = node; i >= 0; i = marks[static_cast<size_t>(i)].from) ++count;
            if (count >= PATH_POINTS) return 0;
            points[count] = to;
            int at = count;
            for (int i = node; i >= 0; i = marks[static_cast<size_t>(i)].from)
                points[--at] = nodes[static_cast<size_t>(i)].at;
            return count + 1;
        }
        for (int next : here.next)
            reach(next, mark.cost + Distance(here.at, nodes[static_cast<size_t>(next)].at), node);
    }
    return 0;
}
