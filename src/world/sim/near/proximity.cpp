#include "world/sim/near/proximity.h"
#include "core/log/assert.h"
#include "world/objects/dcb/poses.h"
#include "world/objects/items/itemdef.h"
#include "world/sim/collide/traces.h"
#include <algorithm>
#include <cstdlib>
#include <memory>

ProximityLists sim_Near;

// Storage of the nearby lists: an object's list keeps its place for the whole mission.
static struct { std::unique_ptr<DCB*[][NEARBY_MOST]> people, moving; } nearbyStorage;

static bool InUse(const DCB& object) { return object.item_index && object.item; }

void sim_BuildStaticList() {
    StaticProximity& list = sim_Near.fixed;
    list = {};
    auto add = [&list](DCB* object) {
        list.objects.push_back(object);
        auto metres = [](Fixed v) { return static_cast<int16_t>(v >> 16); };
        list.x.push_back(metres(object->pose.position.x));
        list.y.push_back(metres(object->pose.position.y));
        list.z.push_back(metres(object->pose.position.z));
        // Rounded up, with one for the cut-off fractions of the position.
        list.radius.push_back(static_cast<int16_t>(metres(dcb_GetReach(object) + 0xFFFF) + 1));
        list.largest = std::max(list.largest, Fixed{list.radius.back()} << 16);
    };
    for (StaticDcb& object : dcb_Static())
        if (InUse(object) && object.item->kind == KIND_BUILDING) add(&object);
    list.buildings = static_cast<int>(list.objects.size());
    for (StaticDcb& object : dcb_Static())
        if (InUse(object) && object.item->kind != KIND_BUILDING) add(&object);
    list.grid.Build(list.objects.size(), [&list](size_t i) { return list.objects[i]->pose.position; });
}

template <typename Pool> static void Build(MovingProximity* list, Pool pool) {
    list->objects.clear();
    list->positions.clear();
    list->radii.clear();
    list->largest = 0;
    for (auto& object : pool)
        if (InUse(object)) {
            list->objects.push_back(&object);
            list->positions.push_back(object.pose.position);
            list->radii.push_back(dcb_GetReach(&object));
            list->largest = std::max(list->largest, list->radii.back());
        }
    list->grid.Build(list->objects.size(), [list](size_t i) { return list->positions[i]; });
}

void sim_BuildMovingList() { Build(&sim_Near.moving, dcb_Moving()); }
void sim_BuildPeopleList() { Build(&sim_Near.people, dcb_People()); }

static bool Touches(FixedVec a, FixedVec b, Fixed reach) {
    return std::abs(a.x - b.x) <= reach && std::abs(a.y - b.y) <= reach && std::abs(a.z - b.z) <= reach;
}

// Which rooms an object is in decides whose lamps shine on it and from where it is seen.
static void KeepRooms(DCB* object, DCB* const* near, int count) {
    constexpr Fixed ABOVE_FLOOR = 0x6000;
    constexpr Fixed BY_THE_WALL = FIXED_ONE / 5;   // a room's air ends up to so far from its boards
    FixedVec at = object->pose.position + FixedVec{0, 0, ABOVE_FLOOR};
    RoomList list;
    for (Fixed reach : {0, BY_THE_WALL})
        for (int i = 0; i < count && !(reach && list.count) && list.count < 4; ++i)
            if (InUse(*near[i]) && near[i]->item->kind == KIND_BUILDING) sim_AddRoomsAt(at, reach, near[i], &list);
    std::copy(std::begin(list.rooms), std::end(list.rooms), object->rooms);
}

// Static things first, then what moves, then people, each in the order of their lists: every machine meets them alike.
// What can be picked up comes last: where many have fallen their weapons would fill the list, and one would run through
// people and cars.
static void BuildNearby(DCB* object, DCB** nearby) {
    int count = 0;
    Fixed reach = dcb_GetReach(object) + NEARBY_REACH;
    FixedVec at = object->pose.position;
    static std::vector<size_t> found, pickups;
    auto take = [&](const std::vector<DCB*>& objects) {
        std::sort(found.begin(), found.end());
        for (size_t i : found)
            if (objects[i] != object && count < NEARBY_MOST) nearby[count++] = objects[i];
        found.clear();
    };

    const StaticProximity& fixed = sim_Near.fixed;
    int metres = (reach >> 16) + 1, x = at.x >> 16, y = at.y >> 16, z = at.z >> 16;
    fixed.grid.Near(at, reach + fixed.largest, [&](size_t i) {
        int r = metres + fixed.radius[i];
        if (std::abs(fixed.x[i] - x) <= r && std::abs(fixed.y[i] - y) <= r && std::abs(fixed.z[i] - z) <= r)
            found.push_back(i);
    });
    take(fixed.objects);
    for (const MovingProximity* list : {&sim_Near.moving, &sim_Near.people}) {
        list->grid.Near(at, reach + list->largest, [&](size_t i) {
            if (Touches(at, list->positions[i], reach + list->radii[i]))
                (list->objects[i]->powerup.def ? pickups : found).push_back(i);
        });
        take(list->objects);
    }
    found.swap(pickups);
    take(sim_Near.moving.objects);
    object->nearby = nearby;
    object->nearby_count = count;
    KeepRooms(object, nearby, count);
}

static void BuildNearbyOf(int first, int step) {
    if (!nearbyStorage.people) {
        nearbyStorage.people = std::make_unique<DCB*[][NEARBY_MOST]>(PEOPLE_MOST);
        nearbyStorage.moving = std::make_unique<DCB*[][NEARBY_MOST]>(MOVING_MOST);
    }
    auto build = [&](auto pool, auto& lists) {
        for (size_t i = static_cast<size_t>(first); i < pool.size(); i += static_cast<size_t>(step))
            if (InUse(pool[i])) BuildNearby(&pool[i], lists[i]);
    };
    build(dcb_People(), nearbyStorage.people);
    build(dcb_Moving(), nearbyStorage.moving);
}

void sim_BuildNearbyLists() { BuildNearbyOf(0, 1); }

void sim_ResetProximity() {
    sim_BuildStaticList();
    sim_BuildMovingList();
    sim_BuildPeopleList();
    sim_BuildNearbyLists();
    const StaticProximity& fixed = sim_Near.fixed;
    for (size_t i = static_cast<size_t>(fixed.buildings); i < fixed.objects.size(); ++i)
        KeepRooms(fixed.objects[i], fixed.objects.data(), fixed.buildings);
}

void sim_MarkStaticListStale() { sim_Near.fixed.stale = true; }

void sim_RefreshProximity(int tick) {
    if (sim_Near.fixed.stale) return sim_ResetProximity();
    sim_BuildMovingList();
    sim_BuildPeopleList();
    BuildNearbyOf(tick & 7, 8);
}

std::vector<DCB*> sim_FindAlong(int pool, FixedVec from, FixedVec to, Fixed margin) {
    ASSERT(pool == POOL_PEOPLE || pool == POOL_MOVING || pool == POOL_STATIC);
    FixedVec way = to - from, middle = from + FixedVec{way.x / 2, way.y / 2, way.z / 2};
    int64_t halfX = std::abs(way.x) / 2 + int64_t{margin}, halfY = std::abs(way.y) / 2 + int64_t{margin};
    int64_t length = math_Length2D(way.x, way.y);
    static std::vector<size_t> found;
    found.clear();
    // Seen from above: in the box round the segment, and near its line.
    auto offer = [&](size_t i, int64_t x, int64_t y, int64_t radius) {
        x -= middle.x;
        y -= middle.y;
        bool inBox = std::max(std::abs(x) - halfX, std::abs(y) - halfY) <= radius;
        if (inBox && std::abs(x * way.y - y * way.x) <= (radius + margin) * (length + 1)) found.push_back(i);
    };
    auto reach = [&](Fixed largest) {
        return static_cast<Fixed>(std::min<int64_t>(std::max(halfX, halfY) + largest, 1 << 29));
    };

    const StaticProximity& fixed = sim_Near.fixed;
    const MovingProximity& moving = pool == POOL_PEOPLE ? sim_Near.people : sim_Near.moving;
    if (pool == POOL_STATIC) {
        fixed.grid.Near(middle, reach(fixed.largest), [&](size_t i) {
            offer(i, fixed.x[i] * FIXED_ONE + FIXED_ONE / 2, fixed.y[i] * FIXED_ONE + FIXED_ONE / 2,
                  fixed.radius[i] * FIXED_ONE);
        });
    } else if (pool == POOL_PEOPLE || pool == POOL_MOVING) {
        moving.grid.Near(middle, reach(moving.largest),
                         [&](size_t i) { offer(i, moving.positions[i].x, moving.positions[i].y, moving.radii[i]); });
    }
    std::sort(found.begin(), found.end());
    std::vector<DCB*> objects;
    objects.reserve(found.size());
    for (size_t i : found) objects.push_back(pool == POOL_STATIC ? fixed.objects[i] : moving.objects[i]);
    return objects;
}
