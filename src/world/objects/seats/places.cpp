/*
 * Gathers the mission's spawn-point objects into one list sorted by zone number, and answers
 * lookups by place in it. The list holds pointers into the object pools, so it has to be built
 * again whenever those are refilled. Between builds no entry leaves it; the lookups ask IsThere
 * each time instead.
 */
#include "world/objects/seats/places.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include <algorithm>
#include <vector>

static std::vector<DCB*> points;   // by rising zone number

// A script may remove one, and its record may become something else. The others keep their numbers and letters.
static bool IsThere(const DCB* point) { return point->item && point->item->attrib & ITEM_SPAWN_POINT; }

void dcb_BuildInsertionPoints() {
    points.clear();
    auto take = [](DCB& object) {
        if (IsThere(&object)) points.push_back(&object);
    };
    for (DCB& object : dcb_Static()) take(object);
    for (DCB& object : dcb_Moving()) take(object);
    // Stable, so points of equal zone keep pool order, static before moving.
    std::stable_sort(points.begin(), points.end(), [](const DCB* a, const DCB* b) { return a->zone < b->zone; });
}

bool dcb_HasInsertionPoints() { return !points.empty(); }
int dcb_GetInsertionCount() { return static_cast<int>(points.size()); }
DCB* dcb_GetInsertionPoint(int n) {
    static DCB removed;   // stands for each of them
    // With 3 points, n = 3 reads points[2] and n = 4 gives null.
    if (n < 1 || n > dcb_GetInsertionCount()) return nullptr;
    DCB* point = points[static_cast<size_t>(n) - 1];
    return IsThere(point) ? point : &removed;
}

int dcb_FindInsertionPoint(const DCB* object) {
    auto found = std::find(points.begin(), points.end(), object);
    // Add 1 before handing this to dcb_GetInsertionPoint.
    return found == points.end() || !IsThere(object) ? -1 : static_cast<int>(found - points.begin());
}

void dcb_GetInsertionDefaults(FixedVec* low, FixedVec* high) {
    // Starting from a real point keeps the origin from stretching the box.
    auto first = std::ranges::find_if(points, IsThere);
    *low = *high = first == points.end() ? FixedVec{} : (*first)->pose.position;
    for (const DCB* point : points) {
        if (!IsThere(point)) continue;
        FixedVec p = point->pose.position;
        *low = {std::min(low->x, p.x), std::min(low->y, p.y), std::min(low->z, p.z)};
        *high = {std::max(high->x, p.x), std::max(high->y, p.y), std::max(high->z, p.z)};
    }
}
