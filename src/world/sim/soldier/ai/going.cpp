// Where a soldier goes: along his route, after a noise, or away from it.
#include "game/ticks.h"
#include "missions/events/facts/relations.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/mission/tables.h"
#include "world/sim/soldier/ai/mind.h"
#include "world/sim/soldier/soldier.h"
#include <algorithm>
#include <cstdlib>

static constexpr Fixed REACHED = FIXED_ONE;   // a corner of a path
static constexpr int STEP_TICKS = 5 * TICKS_PER_SECOND, DETOUR_TICKS = 2 * TICKS_PER_SECOND;

void soldier_Halt(PersonDcb* p) { p->control &= ~(CONTROL_MOVE | CONTROL_DIRECTION | CONTROL_JUMP); }

bool soldier_Stays(const PersonDcb& p) { return p.flags & DCB_MOUNTED || p.flags2 & DCB2_HOLD; }

void soldier_Kneel(PersonDcb* p, bool down) {
    p->control = (p->control & ~CONTROL_STANCE) | (down ? uint32_t{CONTROL_CROUCH} : 0);
}

void soldier_LookAt(const PersonDcb& p, Mind* mind, FixedVec point) {
    FixedVec way = point - soldier_Eyes(p);
    mind->heading = math_FixedAtan2(way.y, way.x);
    mind->pitch = math_FixedAtan2(way.z, math_Length2D(way.x, way.y));
}

static Fixed Apart(FixedVec a, FixedVec b) { return math_Length2D(b.x - a.x, b.y - a.y); }

static FixedVec NextCorner(const Mind& mind, FixedVec goal) {
    return mind.path_at + 1 < mind.path_count ? mind.path[mind.path_at + 1] : goal;
}

// A corner may be cut, but not where a door's frame is in the way.
static bool HasPassed(FixedVec at, FixedVec corner, FixedVec next) {
    constexpr Fixed THERE = FIXED_ONE / 4;
    Fixed distance = Apart(at, corner);
    return distance < THERE || (distance <= REACHED && path_IsWalkable(at, next));
}

static void FindPath(Mind* mind, FixedVec at, FixedVec goal) {
    mind->path_goal = goal;
    mind->path_at = 0;
    mind->path_count = path_IsWalkable(at, goal) ? 0 : path_Find(at, goal, mind->path);
}

// --- Detours

static void TakeDetour(Mind* mind, FixedVec place) {
    mind->detour = place;
    mind->detour_ticks = DETOUR_TICKS;
}

// He keeps to the place that he has chosen, or he would tremble between two.
static bool IsOnDetour(Mind* mind, FixedVec at, FixedVec goal) {
    if (mind->detour_ticks <= 0) return false;
    mind->detour_ticks -= SOLDIER_THINK;
    if (mind->detour_ticks > 0 && Apart(at, mind->detour) > FIXED_ONE / 2) return true;
    mind->detour_ticks = 0;
    FindPath(mind, at, goal);
    return false;
}

// Something holds him that he cannot see: a few steps anywhere, and on from there.
static void StepAnywhere(Mind* mind, FixedVec at) {
    for (int tries = 0; tries < 6; ++tries) {
        Angle way = static_cast<Angle>(math_RandomB() << 16);
        FixedVec place = math_PointAhead({at, way}, soldier_Dice(2, 5) * FIXED_ONE);
        if (path_IsWalkable(at, place)) return TakeDetour(mind, place);
    }
}

// --- The way to a goal

static bool IsStuck(const PersonDcb& p, Mind* mind) {
    FixedVec at = p.pose.position;
    if (Apart(at, mind->last_place) >= FIXED_ONE / 8)
        mind->stuck = 0;
    else if (p.control & CONTROL_MOVE)   // he may also have turned on the spot
        ++mind->stuck;
    mind->last_place = at;
    return mind->stuck > SOLDIER_LAST_TRY;
}

// Looks for a new way when the goal has moved, or he has not.
static void KeepPath(const PersonDcb& p, Mind* mind, FixedVec goal) {
    FixedVec at = p.pose.position;
    if (IsStuck(p, mind)) {
        mind->stuck = 0;
        if (Apart(at, mind->stuck_at) < FIXED_ONE) StepAnywhere(mind, at);
        mind->stuck_at = at;
        FindPath(mind, at, goal);
    } else if (Apart(goal, mind->path_goal) > 2 * FIXED_ONE) {
        FindPath(mind, at, goal);
    }
    while (mind->path_at < mind->path_count && HasPassed(at, mind->path[mind->path_at], NextCorner(*mind, goal)))
        ++mind->path_at;
}

static FixedVec NextPlace(const PersonDcb& p, Mind* mind, FixedVec goal) {
    FixedVec at = p.pose.position;
    KeepPath(p, mind, goal);
    if (IsOnDetour(mind, at, goal)) return mind->detour;
    FixedVec next = mind->path_at < mind->path_count ? mind->path[mind->path_at] : goal,
             round = path_StepRound(&p, next);
    if (round != next) TakeDetour(mind, round);
    return round;
}

// Round what is in the way.
bool soldier_GoTo(PersonDcb* p, Mind* mind, FixedVec goal, Fixed near) {
    constexpr Fixed TIGHT_CORNER = 5 * FIXED_ONE / 4;
    FixedVec at = p->pose.position;
    soldier_Kneel(p, /*down=*/false);
    if (Apart(at, goal) <= near) {
        mind->path_count = 0;
        soldier_Halt(p);
        return true;
    }
    FixedVec next = NextPlace(*p, mind, goal);
    mind->heading = soldier_HeadingTo(at, next);
    mind->pitch = 0;
    // Turns on the spot first when the way lies behind.
    soldier_Halt(p);
    if (std::abs(int64_t{mind->heading - p->pose.yaw}) < ANGLE_QUARTER / 2) p->control |= CONTROL_MOVE;
    // A run would carry him past a corner that he must not cut, or a small goal, and back, for ever.
    if ((next != goal || near < REACHED) && Apart(at, next) < TIGHT_CORNER) p->moving_ticks = 0;
    sim_OpenDoor(p);
    return false;
}

void soldier_PlanSteps(Mind* mind, FixedVec place) {
    mind->step_goal = place;
    mind->step_ticks = STEP_TICKS;
    mind->off_post = true;
}

bool soldier_TakesSteps(PersonDcb* p, Mind* mind) {
    if (mind->step_ticks <= 0) return false;
    bool there = soldier_GoTo(p, mind, mind->step_goal, FIXED_ONE / 4);
    mind->step_ticks = there ? 0 : mind->step_ticks - SOLDIER_THINK;
    return !there;
}

// --- What he has to do

bool soldier_SearchesOn(PersonDcb* p, Mind* mind) {
    if ((mind->searching -= SOLDIER_THINK) > 0) return true;
    mind->hiding = 0;
    p->ai->alert = p->ai->calm_alert;
    soldier_Kneel(p, /*down=*/false);
    return false;
}

// One without a route goes back to where the mission put him, and looks where it wants him to.
static void KeepPost(PersonDcb* p, Mind* mind) {
    // Down a slope, or in a vehicle: he would try to get back there for ever.
    bool wasMoved = !mind->off_post && Apart(p->pose.position, p->ai->start) > 2 * REACHED;
    if (wasMoved) p->ai->start = p->pose.position;
    if (mind->off_post && !soldier_Stays(*p) && !soldier_GoTo(p, mind, p->ai->start, REACHED)) return;
    mind->off_post = false;
    mind->heading = p->ai->start_heading;
    mind->pitch = 0;
    soldier_Halt(p);
}

void soldier_TakePost(const PersonDcb& p) {
    p.ai->start = p.pose.position;
    p.ai->start_heading = p.pose.yaw;
}

void soldier_FollowRoute(PersonDcb* p, Mind* mind) {
    MissionAiRecord& ai = *p->ai;
    if (mind->searching > 0) soldier_SearchesOn(p, mind);
    if (soldier_Follows(*p)) return soldier_FollowLeader(p, mind);
    bool goes = ai.route_mode == 1 && !soldier_Stays(*p);
    const DCB* point = goes ? mission_GetRoutePoint(ai.route, ai.route_point) : nullptr;
    if (!point) return KeepPost(p, mind);
    if (ai.waiting[0] > 0) {
        ai.waiting[0] -= SOLDIER_THINK;
        return soldier_Halt(p);
    }
    if (!soldier_GoTo(p, mind, point->pose.position, std::max(point->size, REACHED))) return;
    evt_MarkGroupWaypoint(p->mission_group, ai.route, ai.route_point);
    evt_MarkSsnWaypoint(p->ssn, ai.route, ai.route_point);
    if (const MarkerDcb* marker = dcb_AsMarker(point)) ai.waiting[0] = marker->wait;
    const MissionRoute& route = mission_Routes[ai.route];
    bool last = ai.route_point + 1 >= static_cast<int>(route.count);
    if (!last || (!(route.flags & ROUTE_ENDS) && route.count >= 2)) {
        ai.route_point = last ? 0 : ai.route_point + 1;
        return;
    }
    ai.route_mode = 0;
    soldier_TakePost(*p);
}

static void LookRound(PersonDcb* p, Mind* mind) {
    constexpr int GLANCE_TICKS = 2 * TICKS_PER_SECOND;
    constexpr Angle GLANCE = 0x28000000;
    soldier_Halt(p);
    mind->pitch = 0;
    if (mind->searching % GLANCE_TICKS < SOLDIER_THINK)
        mind->heading = p->pose.yaw + (soldier_Dice(0, 1) ? GLANCE : -GLANCE);
}

void soldier_Hide(PersonDcb* p, Mind* mind, const DCB* shooter) {
    constexpr int SHORTEST = 3 * TICKS_PER_SECOND, LONGEST = 6 * TICKS_PER_SECOND;
    mind->staring = 0;
    if (mind->hiding <= 0 && shooter && !soldier_Stays(*p)) {
        FixedVec place;
        if (soldier_FindCover(*p, *shooter, &place)) soldier_PlanSteps(mind, place);
    }
    mind->hiding = soldier_Dice(SHORTEST, LONGEST);
}

// Behind something or flat on the ground. Then he goes to look for who it was, but not for a marksman far out of his
// sight. Who stays at his post also has to look out: lying behind sandbags he sees nobody.
static void StayDown(PersonDcb* p, Mind* mind) {
    if (soldier_TakesSteps(p, mind)) return;
    bool isTooFar = Apart(p->pose.position, mind->clue) / 2 > p->ai->vision;   // even in a fight
    if (!isTooFar) mind->hiding -= soldier_Stays(*p) ? SOLDIER_THINK / 2 : SOLDIER_THINK;
    soldier_Halt(p);
    soldier_LookAt(*p, mind, mind->clue);
    p->control = (p->control & ~CONTROL_STANCE) | CONTROL_PRONE;
}

// He looks towards the clue, goes there unless he stands guard, and looks round.
void soldier_Search(PersonDcb* p, Mind* mind) {
    constexpr Fixed NEAR_CLUE = 4 * FIXED_ONE;
    if (!soldier_SearchesOn(p, mind)) return;
    if (mind->hiding > 0) return StayDown(p, mind);
    if (mind->staring > 0) {
        mind->staring -= SOLDIER_THINK;
        soldier_Halt(p);
        return soldier_LookAt(*p, mind, mind->clue + FixedVec{0, 0, FIXED_ONE});
    }
    if (!mind->arrived && !soldier_Stays(*p)) {
        mind->off_post = true;
        mind->arrived = soldier_GoTo(p, mind, mind->clue, NEAR_CLUE);
        return;
    }
    p->ai->alert = ALERT_YELLOW;
    LookRound(p, mind);
}

// Straight away from the clue, as far as the ground lets him; then he cowers.
void soldier_Flee(PersonDcb* p, Mind* mind) {
    constexpr Fixed SAFE = 40 * FIXED_ONE, LEAP = 10 * FIXED_ONE;
    if (!soldier_SearchesOn(p, mind)) return;
    FixedVec at = p->pose.position;
    Angle away = soldier_HeadingTo(mind->clue, at);
    for (Angle turn : {0, ANGLE_QUARTER / 2, -ANGLE_QUARTER / 2, ANGLE_QUARTER, -ANGLE_QUARTER}) {
        FixedVec goal = math_PointAhead({at, away + turn}, LEAP);
        if (math_Length(at - mind->clue) > SAFE || soldier_Stays(*p) || !path_IsWalkable(at, goal)) continue;
        mind->off_post = true;
        soldier_GoTo(p, mind, goal, REACHED);
        return;
    }
    soldier_Halt(p);
    soldier_Kneel(p, /*down=*/true);
}
