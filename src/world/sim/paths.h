// Pathfinding: ways round what stands in the way. At mission start a graph of nodes is made from the routes' markers,
// both sides of every doorway and a ring about each building, joined wherever one can walk straight. Soldiers ask it
// only when the straight way is blocked. Built by path_Build after the proximity lists; read by the soldiers' thinking.
#pragma once
#include "core/math/fixed.h"
#include <vector>

struct DCB;

struct PathNode {
    FixedVec at;
    std::vector<int> next;   // nodes that one can walk to
};
inline constexpr int PATH_POINTS = 16;

// Where a place lies by a straight way, seen from above. A distance each; `length` is never 0.
struct WayOffset {
    int64_t length, ahead, right;   // ahead of the start
};
WayOffset path_OffsetOf(FixedVec place, FixedVec from, FixedVec to);

void path_Build();
void path_Clear();

// Can a person walk straight from here to there? Steep ground, deep water and solid things say no; doors open, and
// bridges that stand lead over water.
bool path_IsWalkable(FixedVec from, FixedVec to);

// Can this vehicle drive straight from here to there, with so much room on either side of its middle? Other vehicles
// are in its way, too.
bool path_IsDrivable(const DCB* vehicle, FixedVec from, FixedVec to, Fixed room);

// Vehicles and crates are nowhere in the graph, since they move: where to walk first, to get round one that is near and
// in the way. The place itself when the way is free.
FixedVec path_StepRound(const DCB* walker, FixedVec to);

// The corners of the shortest way, the end included. When none leads there, those of the way that comes nearest: then
// the last is not the end, and 0 says that he is nearest where he stands.
int path_Find(FixedVec from, FixedVec to, FixedVec (&points)[PATH_POINTS]);
