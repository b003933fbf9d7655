// Proximity lists: who is near whom. Flat arrays of positions and radii let every query throw out what is far away
// before it looks at a single record; each person and each moving object also keeps a short list of what it could
// touch.
// Rebuilt whole at mission start and after big changes (sim_ResetProximity); the world tick refreshes the moving
// parts, and an eighth of the short lists every tick. A removed object stays in the lists as a cleared record until
// the next tick, so that one may remove objects while walking through a list: readers test `item`.
#pragma once
#include "world/objects/dcb/pools.h"
#include "world/sim/near/grid.h"
#include <vector>

inline constexpr int NEARBY_MOST = 64;           // entries of one object's short list
inline constexpr Fixed NEARBY_REACH = 6 << 16;   // beyond the two radii: more than eight ticks of any movement

// Whole metres: a static object never moves, and its place is only compared.
struct StaticProximity {
    std::vector<DCB*> objects;   // buildings first
    int buildings = 0;
    std::vector<int16_t> x, y, z, radius;
    Fixed largest = 0;   // radius
    GroundGrid grid;
    bool stale = false;
};
struct MovingProximity {
    std::vector<DCB*> objects;
    std::vector<FixedVec> positions;
    std::vector<Fixed> radii;
    Fixed largest = 0;
    GroundGrid grid;
};
struct ProximityLists {
    StaticProximity fixed;
    MovingProximity moving;
    MovingProximity people;
};
extern ProximityLists sim_Near;

void sim_BuildStaticList();
void sim_BuildMovingList();   // moving objects
void sim_BuildPeopleList();
void sim_BuildNearbyLists();   // of every person and moving object
void sim_ResetProximity();     // all of them, in this order

void sim_MarkStaticListStale();   // a static object came or went: the next tick builds all lists anew

// For the world tick: takes over where things have moved to, and rebuilds the short lists whose turn it is.
void sim_RefreshProximity(int tick);

// Those of a pool that a segment, thickened by the margin, may touch; in the order of their list, and some may have
// been removed in this tick. The list is the caller's own: whoever walks it may search again.
std::vector<DCB*> sim_FindAlong(int pool, FixedVec from, FixedVec to, Fixed margin);
