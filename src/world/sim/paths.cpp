#include "world/sim/paths.h"
#include "world/env/environment.h"
#include "world/objects/dcb/poses.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/items/unittypes.h"
#include "world/objects/mission/tables.h"
#include "world/sim/collide/hulls.h"
#include "world/sim/near/proximity.h"
#include "world/sim/soldier/person.h"
#include "world/terrain/ground.h"
#include <algorithm>
#include <cstdlib>
#include <queue>
#include <span>

static constexpr Fixed LONGEST = 60 << 16;   // between two nodes, and to the first and the last
static constexpr Fixed RING = FIXED_ONE;     // from a building's walls
static constexpr Fixed SAME_PLACE = FIXED_ONE / 2;
static constexpr Fixed STEEPEST_STEP = 0xE000;   // 0.875 m on a metre

struct Bridge {
    DCB* object;
    FixedVec at;
    Fixed reach;            // no deck is farther from there
    bool Stands() const {   // a script may remove it, and its record may become something else
        return object->item && object->item->unit_type == UNIT_BRIDGE && !(object->flags & DCB_DEAD);
    }
};
static std::vector<PathNode> nodes;
static std::vector<Bridge> bridges;

static Fixed Distance(FixedVec a, FixedVec b) { return math_Length2D(b.x - a.x, b.y - a.y); }

WayOffset path_OffsetOf(FixedVec place, FixedVec from, FixedVec to) {
    FixedVec way = to - from, off = place - from;
    int64_t length = std::max(math_Length2D(way.x, way.y), 1);
    return {length, (int64_t{off.x} * way.x + int64_t{off.y} * way.y) / length,
            (int64_t{off.x} * way.y - int64_t{off.y} * way.x) / length};
}

// The ground, or the deck of a bridge that stands.
static Fixed FloorAt(Fixed x, Fixed y) {
    constexpr Fixed ABOVE_DECK = FIXED_ONE / 2;
    Fixed floor = polytrn_GetGroundHeight(x, y);
    for (const Bridge& bridge : bridges) {
        auto [object, at, reach] = bridge;
        if (std::abs(at.x - x) > reach || std::abs(at.y - y) > reach || !bridge.Stands()) continue;
        Fixed top = at.z + ABOVE_DECK;
        HullHit hit;
        if (top > floor && hull_TraceSegment(object, {x, y, top}, {x, y, floor}, &hit))
            floor = top - static_cast<Fixed>(int64_t{top - floor} * hit.distance >> 16);
    }
    return floor;
}

static void AddNode(FixedVec at) {
    at.z = FloorAt(at.x, at.y);
    for (const PathNode& node : nodes)
        if (std::abs(node.at.x - at.x) < SAME_PLACE && std::abs(node.at.y - at.y) < SAME_PLACE) return;
    nodes.push_back({at, {}});
}

static bool GroundIsWalkable(FixedVec from, FixedVec to, Fixed distance) {
    int steps = std::max(distance >> 16, 1);
    Fixed last = FloorAt(from.x, from.y);
    for (int i = 1; i <= steps; ++i) {
        auto at = [&](Fixed a, Fixed b) { return a + static_cast<Fixed>(int64_t{b - a} * i / steps); };
        Fixed height = FloorAt(at(from.x, to.x), at(from.y, to.y));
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

// How much room a way needs on either side of its middle. Between two nodes there is some to spare: who leaves the line
// by a hand's breadth would else find no way on.
static constexpr Fixed NO_ROOM = 0, BODY = PERSON_RADIUS, ROOM_TO_SPARE = PERSON_RADIUS + FIXED_ONE / 8;

// The middle of a body and its sides, at the height of the knees. The middle counts where somebody stands close to a
// wall: then one of the sides begins within it, and finds nothing in its way.
struct WalkLines {
    FixedVec from[3], to[3];
    WalkLines(FixedVec a, FixedVec b, Fixed room) {
        int64_t distance = std::max(math_Length2D(b.x - a.x, b.y - a.y), 1);
        auto aside = [&](Fixed d) { return static_cast<Fixed>(int64_t{d} * room / distance); };
        FixedVec side{aside(a.y - b.y), aside(b.x - a.x), 0};
        Fixed knees = PERSON_STEP + PERSON_RADIUS / 2;
        a.z = FloorAt(a.x, a.y) + knees;
        b.z = FloorAt(b.x, b.y) + knees;
        for (int i : {0, 1, 2}) {
            FixedVec off = i == 0 ? FixedVec{} : i == 1 ? side : FixedVec{-side.x, -side.y, 0};
            from[i] = a + off;
            to[i] = b + off;
        }
    }
};

// The part of a way that passes a place no farther off than the radius; false: none. Over a whole way the ground rises
// and falls, and a straight line would not stay at the height of the knees.
static bool ClipToPlace(FixedVec* from, FixedVec* to, FixedVec place, Fixed radius) {
    FixedVec start = *from, way = *to - start;
    WayOffset off = path_OffsetOf(place, *from, *to);
    if (std::abs(off.right) > radius || off.ahead < -radius || off.ahead > off.length + radius) return false;
    auto at = [&](int64_t distance) {
        distance = std::clamp<int64_t>(distance, 0, off.length);
        auto part = [&](Fixed v) { return static_cast<Fixed>(v * distance / off.length); };
        return FixedVec{start.x + part(way.x), start.y + part(way.y), 0};
    };
    *from = at(off.ahead - radius);
    *to = at(off.ahead + radius);
    return true;
}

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

static bool Blocks(DCB* object, FixedVec from, FixedVec to, Fixed room = BODY) {
    if (!ClipToPlace(&from, &to, object->pose.position, dcb_GetReach(object) + room)) return false;
    WalkLines way(from, to, room);
    for (int i = 0; i < (room ? 3 : 1); ++i)
        if (BlocksLine(object, way.from[i], way.to[i])) return true;
    return false;
}

static bool IsWalkable(FixedVec from, FixedVec to, Fixed room) {
    Fixed distance = math_Length2D(to.x - from.x, to.y - from.y);
    if (distance < 0x1000) return true;
    if (!GroundIsWalkable(from, to, distance)) return false;
    return std::ranges::none_of(sim_FindAlong(POOL_STATIC, from, to, room),
                                [&](DCB* object) { return Blocks(object, from, to, room); });
}

bool path_IsWalkable(FixedVec from, FixedVec to) { return IsWalkable(from, to, BODY); }

bool path_IsDrivable(const DCB* vehicle, FixedVec from, FixedVec to, Fixed room) {
    constexpr Fixed BETWEEN_LINES = FIXED_ONE / 3;   // thinner posts are overlooked
    FixedVec way = to - from;
    int64_t distance = std::max(math_Length2D(way.x, way.y), 1);
    for (Fixed off = -room; off <= room; off += BETWEEN_LINES) {
        FixedVec aside{static_cast<Fixed>(-int64_t{way.y} * off / distance),
                       static_cast<Fixed>(int64_t{way.x} * off / distance), 0};
        FixedVec a = from + aside, b = to + aside;
        auto blocks = [&](DCB* object) {
            return object != vehicle && object->parent != vehicle && Blocks(object, a, b, NO_ROOM);
        };
        if (!IsWalkable(a, b, NO_ROOM) || std::ranges::any_of(sim_FindAlong(POOL_MOVING, a, b, 0), blocks))
            return false;
    }
    return true;
}

FixedVec path_StepRound(const DCB* walker, FixedVec to) {
    constexpr Fixed ANOTHER_CORNER = 4 * FIXED_ONE;
    static std::vector<DCB*> things;
    things.clear();
    for (int i = 0; i < walker->nearby_count; ++i)
        if (dcb_AsVehicle(walker->nearby[i]) && sim_GetShownModel(walker->nearby[i]))
            things.push_back(walker->nearby[i]);
    auto isFree = [](FixedVec a, FixedVec b) {
        return std::ranges::none_of(things, [&](DCB* thing) { return Blocks(thing, a, b); });
    };
    FixedVec from = walker->pose.position, best = to;
    if (isFree(from, to)) return to;

    // The corner of one of them, a step away from it, over which the way is shortest.
    int64_t shortest = INT64_MAX;
    for (DCB* thing : things) {
        const FixedBox& box = sim_GetShownModel(thing)->collision.lowerFootprint;
        for (Fixed x : {box.min.x - RING, box.max.x + RING})
            for (Fixed y : {box.min.y - RING, box.max.y + RING}) {
                FixedVec corner;
                math_TransformFixed(sim_GetObjectMatrix(thing), {x, y, 0}, &corner);
                Fixed there = Distance(from, corner);
                int64_t whole = int64_t{there} + Distance(corner, to);
                if (there < SAME_PLACE || whole >= shortest || !isFree(from, corner)) continue;
                if (!isFree(corner, to)) whole += ANOTHER_CORNER;
                if (whole >= shortest || !path_IsWalkable(from, corner)) continue;
                shortest = whole;
                best = corner;
            }
    }
    return best;
}

// Doorways without a leaf: portals that begin at the floor. Windows have a sill.
static void AddDoorways(const GpmModel& model, auto add) {
    for (const Occluder& portal : model.occluders) {
        bool opening = portal.kind == PORTAL_OUTSIDE || portal.kind == PORTAL_ROOMS;
        if (!opening || portal.vertices.empty()) continue;
        Vec3 low = portal.vertices[0], high = low;   // right, up, ahead
        for (const Vec3& v : portal.vertices) {
            low = {std::min(low.x, v.x), std::min(low.y, v.y), std::min(low.z, v.z)};
            high = {std::max(high.x, v.x), std::max(high.y, v.y), std::max(high.z, v.z)};
        }
        if (low.y > math_ToFloat(PERSON_STEP)) continue;
        Fixed x = math_ToFixed((low.z + high.z) / 2), y = math_ToFixed(-(low.x + high.x) / 2);
        bool alongX = high.z - low.z > high.x - low.x;
        for (Fixed off : {-RING, RING}) add(x + (alongX ? 0 : off), y + (alongX ? off : 0));
    }
}

// Corners and middles of the sides of what a building covers, and a point on either side of each doorway.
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
    AddDoorways(*model, add);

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

// Between a fence and a wall a marker or a corner may have no room for a body: nobody would ever arrive.
static bool IsTight(const PathNode& node) {
    for (Angle way : {0, ANGLE_QUARTER, INT32_MIN, -ANGLE_QUARTER})
        if (!path_IsWalkable(node.at, math_PointAhead({node.at, way}, PERSON_RADIUS))) return true;
    return false;
}

void path_Clear() {
    nodes.clear();
    bridges.clear();
}

void path_Build() {
    path_Clear();
    auto buildings = std::span(sim_Near.fixed.objects).first(static_cast<size_t>(sim_Near.fixed.buildings));
    for (DCB* building : buildings)
        if (building->item->unit_type == UNIT_BRIDGE)
            bridges.push_back({building, building->pose.position, dcb_GetReach(building)});
    for (const MissionRoute& route : mission_Routes)
        for (uint32_t i = 0; i < route.count && i < ROUTE_POINTS; ++i)
            if (const DCB* marker = dcb_GetObjectChecked(POOL_MARKERS, static_cast<int>(route.points[i])))
                AddNode(marker->pose.position);
    for (DCB* building : buildings) AddBuilding(building);

    std::erase_if(nodes, IsTight);
    for (size_t a = 0; a < nodes.size(); ++a)
        for (size_t b = a + 1; b < nodes.size(); ++b) {
            FixedVec d = nodes[b].at - nodes[a].at;
            if (math_Length2D(d.x, d.y) > LONGEST || !IsWalkable(nodes[a].at, nodes[b].at, ROOM_TO_SPARE)) continue;
            nodes[a].next.push_back(static_cast<int>(b));
            nodes[b].next.push_back(static_cast<int>(a));
        }
}

// To somebody who leans against a wall the last step is narrower than a body.
static bool LeadsTo(FixedVec from, FixedVec to) {
    Fixed distance = Distance(from, to);
    if (distance > LONGEST) return false;
    if (distance <= RING) return IsWalkable(from, to, NO_ROOM);
    auto before = [&](Fixed a, Fixed b) { return b - static_cast<Fixed>(int64_t{b - a} * RING / distance); };
    FixedVec near{before(from.x, to.x), before(from.y, to.y), to.z};
    return IsWalkable(from, near, BODY) && IsWalkable(near, to, NO_ROOM);
}

// The nodes know the bridges that stood when the mission began.
static bool LeadsOverFallenBridge(FixedVec from, FixedVec to) {
    return std::ranges::any_of(bridges, [&](const Bridge& bridge) {
        if (bridge.Stands()) return false;
        auto [length, ahead, right] = path_OffsetOf(bridge.at, from, to);
        return ahead > 0 && ahead < length && std::abs(right) < bridge.reach;
    });
}

int path_Find(FixedVec from, FixedVec to, FixedVec (&points)[PATH_POINTS]) {
    struct Mark {
        int64_t cost = INT64_MAX;
        int from = -1;
        bool done = false;
    };
    if (LeadsTo(from, to)) {
        points[0] = to;
        return 1;
    }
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
    // The corners up to a node, as many as there is space for.
    auto trace = [&](int last) {
        int count = 0;
        for (int i = last; i >= 0; i = marks[static_cast<size_t>(i)].from) ++count;
        int at = count;
        for (int i = last; i >= 0; i = marks[static_cast<size_t>(i)].from)
            if (--at < PATH_POINTS) points[at] = nodes[static_cast<size_t>(i)].at;
        return std::min(count, PATH_POINTS);
    };

    int nearest = -1;
    Fixed left = Distance(from, to);   // from the nearest node on
    while (!open.empty()) {
        int node = open.top().second;
        open.pop();
        Mark& mark = marks[static_cast<size_t>(node)];
        if (mark.done) continue;
        mark.done = true;
        const PathNode& here = nodes[static_cast<size_t>(node)];
        if (LeadsTo(here.at, to)) {
            int count = trace(node);
            if (count < PATH_POINTS) points[count++] = to;
            return count;
        }
        if (Fixed d = Distance(here.at, to); d < left) left = d, nearest = node;
        for (int next : here.next) {
            FixedVec there = nodes[static_cast<size_t>(next)].at;
            if (!LeadsOverFallenBridge(here.at, there)) reach(next, mark.cost + Distance(here.at, there), node);
        }
    }
    return trace(nearest);
}
