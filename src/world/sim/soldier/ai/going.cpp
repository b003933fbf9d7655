// Where a soldier goes: along his route, after a noise, or away from it.
#include "game/ticks.h"
#include "missions/events/relations.h"
#include "missions/wac/wac.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/dcb/poses.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/mission/fader.h"
#include "world/objects/mission/tables.h"
#include "world/sim/soldier/ai/mind.h"
#include "world/sim/soldier/soldier.h"
#include <algorithm>
#include <cstdlib>

static constexpr Fixed REACHED = FIXED_ONE;   // a corner of a path
static constexpr int LAST_TRY = 4;            // thoughts without getting on, before he looks for another path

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

static void OpenDoorsAhead(PersonDcb* p) {
    for (int i = 0; i < p->nearby_count; ++i) {
        DCB* other = p->nearby[i];
        if (other->item && other->item->door_count && other->first_fader >= 0 && !obj_IsDoorOpen(other)) sim_UseDoor(p);
    }
}

static FixedVec NextCorner(const Mind& mind, FixedVec goal) {
    return mind.path_at + 1 < mind.path_count ? mind.path[mind.path_at + 1] : goal;
}

// A corner may be cut, but not where a door's frame is in the way.
static bool HasPassed(FixedVec at, FixedVec corner, FixedVec next) {
    constexpr Fixed THERE = FIXED_ONE / 4;
    Fixed distance = math_Length2D(corner.x - at.x, corner.y - at.y);
    return distance < THERE || (distance <= REACHED && path_IsWalkable(at, next));
}

// Looks for a new way when the goal has moved, or he has not.
static void KeepPath(const PersonDcb& p, Mind* mind, FixedVec goal) {
    FixedVec at = p.pose.position, moved = at - mind->last_place, goalMoved = goal - mind->path_goal;
    mind->stuck = math_Length2D(moved.x, moved.y) < 0x2000 && p.control & CONTROL_MOVE ? mind->stuck + 1 : 0;
    mind->last_place = at;
    if (math_Length2D(goalMoved.x, goalMoved.y) > 2 * FIXED_ONE || mind->stuck > LAST_TRY) {
        mind->stuck = 0;
        mind->path_goal = goal;
        mind->path_at = 0;
        mind->path_count = path_IsWalkable(at, goal) ? 0 : path_Find(at, goal, mind->path);
    }
    while (mind->path_at < mind->path_count && HasPassed(at, mind->path[mind->path_at], NextCorner(*mind, goal)))
        ++mind->path_at;
}

// Round what is in the way.
bool soldier_GoTo(PersonDcb* p, Mind* mind, FixedVec goal, Fixed near) {
    FixedVec at = p->pose.position;
    soldier_Kneel(p, false);
    if (math_Length2D(goal.x - at.x, goal.y - at.y) <= near) {
        mind->path_count = 0;
        soldier_Halt(p);
        return true;
    }
    KeepPath(*p, mind, goal);
    FixedVec next = mind->path_at < mind->path_count ? mind->path[mind->path_at] : goal;
    mind->heading = soldier_HeadingTo(at, path_StepRound(p, next));
    mind->pitch = 0;
    // Turns on the spot first when the way lies behind.
    soldier_Halt(p);
    if (std::abs(int64_t{mind->heading - p->pose.yaw}) < ANGLE_QUARTER / 2) p->control |= CONTROL_MOVE;
    OpenDoorsAhead(p);
    return false;
}

// False: it is over, and he is calm again.
static bool CountSearchDown(PersonDcb* p, Mind* mind) {
    if ((mind->searching -= SOLDIER_THINK) > 0) return true;
    p->ai->alert = p->ai->calm_alert;
    soldier_Kneel(p, false);
    return false;
}

// One without a route goes back to where the mission put him, and looks where it wants him to.
static void KeepPost(PersonDcb* p, Mind* mind) {
    if (mind->off_post && !soldier_Stays(*p) && !soldier_GoTo(p, mind, p->ai->start, REACHED)) return;
    mind->off_post = false;
    mind->heading = p->ai->start_heading;
    mind->pitch = 0;
    soldier_Halt(p);
}

static void TakePost(const PersonDcb& p) {
    p.ai->start = p.pose.position;
    p.ai->start_heading = p.pose.yaw;
}

bool soldier_Follows(const PersonDcb& p) { return p.ai->route == ROUTE_FOLLOW && !soldier_Stays(p); }

// He closes up to the leader, and then lets him get a few steps ahead. What can be boarded he boards.
static void FollowLeader(PersonDcb* p, Mind* mind) {
    constexpr Fixed BESIDE = FIXED_ONE, LEFT_BEHIND = 3 * FIXED_ONE, LOST = 10 * FIXED_ONE;
    DCB* leader = p->ai->leader ? p->ai->leader : dcb_FindBySsn(p->ai->route_point);   // a saved game has the number
    TakePost(*p);
    if (!leader || leader->flags & DCB_DEAD) return soldier_Halt(p);
    p->ai->leader = leader;
    bool person = dcb_AsPerson(leader) != nullptr;
    Fixed hull = person ? 0 : dcb_GetReach(leader);
    FixedVec way = leader->pose.position - p->pose.position;
    if (math_Length2D(way.x, way.y) > hull + LEFT_BEHIND) mind->at_leader = false;
    if (!mind->at_leader) mind->at_leader = soldier_GoTo(p, mind, leader->pose.position, hull + BESIDE);
    // Where the leader has jumped down from stairs or over a wall, no path leads on.
    if (mind->stuck == LAST_TRY && math_Length2D(way.x, way.y) > hull + LOST) p->control |= CONTROL_JUMP;
    if (!mind->at_leader) return;
    soldier_Halt(p);
    if (!person) wac_Use(p);
}

void soldier_FollowRoute(PersonDcb* p, Mind* mind) {
    MissionAiRecord& ai = *p->ai;
    if (mind->searching > 0) CountSearchDown(p, mind);
    if (soldier_Follows(*p)) return FollowLeader(p, mind);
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
    TakePost(*p);
}

static void LookRound(PersonDcb* p, Mind* mind) {
    constexpr int GLANCE_TICKS = 2 * TICKS_PER_SECOND;
    constexpr Angle GLANCE = 0x28000000;
    soldier_Halt(p);
    mind->pitch = 0;
    if (mind->searching % GLANCE_TICKS < SOLDIER_THINK)
        mind->heading = p->pose.yaw + (soldier_Dice(0, 1) ? GLANCE : -GLANCE);
}

// He looks towards the clue, goes there unless he stands guard, and looks round.
void soldier_Search(PersonDcb* p, Mind* mind) {
    constexpr Fixed NEAR_CLUE = 4 * FIXED_ONE;
    if (!CountSearchDown(p, mind)) return;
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
    if (!CountSearchDown(p, mind)) return;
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
    soldier_Kneel(p, true);
}
