// Comrades: they come along behind their leader, and give him room where he stands.
#include "game/ticks.h"
#include "missions/wac/wac.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/dcb/poses.h"
#include "world/objects/mission/tables.h"
#include "world/objects/seats/seats.h"
#include "world/sim/soldier/ai/mind.h"
#include "world/sim/soldier/person.h"
#include "world/sim/soldier/soldier.h"
#include <algorithm>
#include <cstdlib>

static constexpr Fixed APART = 11 * FIXED_ONE / 4;   // from the leader

bool soldier_Follows(const PersonDcb& p) { return p.ai->route == ROUTE_FOLLOW && !soldier_Stays(p); }

static Fixed Apart(FixedVec a, FixedVec b) { return math_Length2D(b.x - a.x, b.y - a.y); }
static Fixed DistanceTo(const PersonDcb& p, const DCB& other) { return Apart(p.pose.position, other.pose.position); }

// A vehicle needs room to turn and to reverse.
static Fixed HullOf(const DCB& leader) { return leader.mounted_on ? dcb_GetReach(leader.mounted_on) : 0; }

// Farther off than this he follows again.
static Fixed FollowsFrom(const DCB& leader, int rank = 0) {
    return 9 * FIXED_ONE / 2 + HullOf(leader) + rank / 2 * 2 * FIXED_ONE;
}

// How many who follow the same leader take their places before him. Even: his place is on the left.
static int RankOf(const PersonDcb& p) {
    int rank = 0;
    for (const PersonDcb& other : dcb_People()) {
        if (&other == &p) break;
        bool follows = other.ai && !(other.flags & (DCB_DEAD | DCB_HIDDEN)) && soldier_Follows(other);
        rank += follows && other.ai->leader == p.ai->leader;
    }
    return rank;
}

// Behind the leader's shoulders, in pairs.
static FixedVec PlaceBehind(const DCB& leader, int rank) {
    constexpr Angle ASIDE = 0x64000000;   // 140 degrees from where he looks
    return math_PointAhead({leader.pose.position, leader.pose.yaw + (rank % 2 ? -ASIDE : ASIDE)},
                           APART + HullOf(leader) + rank / 2 * 2 * FIXED_ONE);
}

// Who comes from ahead goes round the leader, not through him. A wall between them has a way round of its own.
static FixedVec RoundLeader(FixedVec at, const DCB& leader, FixedVec place) {
    const Fixed TOO_CLOSE = 2 * FIXED_ONE + HullOf(leader);
    auto [length, ahead, right] = path_OffsetOf(leader.pose.position, at, place);
    if (ahead < 0 || ahead > length || std::abs(right) > TOO_CLOSE || !path_IsWalkable(at, place)) return place;
    Angle aside = right > 0 ? ANGLE_QUARTER : -ANGLE_QUARTER;
    FixedVec round =
        math_PointAhead({leader.pose.position, soldier_HeadingTo(at, place) + aside}, APART + HullOf(leader));
    return path_IsWalkable(at, round) ? round : place;
}

// True: he has closed up.
static bool ClosesUp(PersonDcb* p, Mind* mind, const PersonDcb& leader, int rank) {
    FixedVec there = leader.pose.position, place = PlaceBehind(leader, rank);
    // In a house or before a wall from wherever he comes; he runs on for half a metre.
    if (!path_IsWalkable(there, place)) return soldier_GoTo(p, mind, there, APART + HullOf(leader) + FIXED_ONE / 2);
    FixedVec next = RoundLeader(p->pose.position, leader, place);
    return soldier_GoTo(p, mind, next, FIXED_ONE / 2) && next == place;
}

// Who stands before the leader's eyes, or touches him, steps aside: round him on the nearer side, or else back.
static void GiveRoom(const PersonDcb& p, Mind* mind, const DCB& leader) {
    constexpr Angle IN_SIGHTS = 0x10000000;                    // 22 degrees
    constexpr Angle ASIDE = 0x38000000, BEHIND = 0x58000000;   // 79 and 124
    FixedVec at = p.pose.position, eyes = leader.pose.position;
    Angle way = soldier_HeadingTo(eyes, at), off = way - leader.pose.yaw;
    bool touches = DistanceTo(p, leader) < HullOf(leader) + 4 * PERSON_RADIUS;
    if (std::abs(int64_t{off}) > IN_SIGHTS && !touches) return;
    auto takes = [&](FixedVec place) {
        if (!path_IsWalkable(at, place) || soldier_IsTaken(p, place)) return false;
        soldier_PlanSteps(mind, place);
        return true;
    };
    Angle side = off < 0 ? -1 : 1;
    for (Angle turn : {side * ASIDE, side * BEHIND, -side * ASIDE, -side * BEHIND})
        if (takes(math_PointAhead({eyes, leader.pose.yaw + turn}, APART + HullOf(leader)))) return;
    if (DistanceTo(p, leader) < FollowsFrom(leader)) takes(math_PointAhead({at, way}, APART));
}

// Between walls, or with a vehicle in the way, his place may be out of reach: near a leader who stands he soon makes do
// with where he is.
static bool MakesDo(const PersonDcb& p, Mind* mind, const PersonDcb& leader) {
    constexpr int PATIENCE = 3 * TICKS_PER_SECOND;
    bool waits =
        DistanceTo(p, leader) < FollowsFrom(leader) && Apart(leader.pose.position, mind->leader_at) < FIXED_ONE / 4;
    mind->leader_at = leader.pose.position;
    mind->settling = waits ? mind->settling + SOLDIER_THINK : 0;
    return mind->settling > PATIENCE;
}

// Players need room, to see and to shoot.
static void FollowPlayer(PersonDcb* p, Mind* mind, const PersonDcb& leader) {
    constexpr Angle WATCHED = 0x38000000;   // to the side on which he stands
    int rank = RankOf(*p);
    // Who has given room in a doorway stays out there, or he would come and go for ever.
    bool hasMoved = Apart(leader.pose.position, mind->leader_at) > FIXED_ONE;
    if (hasMoved && DistanceTo(*p, leader) > FollowsFrom(leader, rank)) mind->at_leader = false;
    if (!mind->at_leader) {
        mind->step_ticks = 0;
        mind->at_leader = ClosesUp(p, mind, leader, rank) || MakesDo(*p, mind, leader);
        if (!mind->at_leader) return;
        mind->settling = 0;
        mind->leader_at = leader.pose.position;
        mind->heading = leader.pose.yaw + (rank % 2 ? -WATCHED : WATCHED);
    }
    if (soldier_TakesSteps(p, mind)) return;
    soldier_Halt(p);
    soldier_Kneel(p, person_GetStance(leader) != STANCE_STAND);
    if (mind->searching > 0) soldier_LookAt(*p, mind, mind->clue + FixedVec{0, 0, FIXED_ONE});
    GiveRoom(*p, mind, leader);
}

// Computer soldiers are followed within arm's reach, for instance by who fetches one.
static void FollowClosely(PersonDcb* p, Mind* mind, const DCB& leader) {
    constexpr Fixed BESIDE = FIXED_ONE, LEFT_BEHIND = 3 * FIXED_ONE;
    if (DistanceTo(*p, leader) > LEFT_BEHIND) mind->at_leader = false;
    if (!mind->at_leader) mind->at_leader = soldier_GoTo(p, mind, leader.pose.position, BESIDE);
    if (mind->at_leader) soldier_Halt(p);
}

// What can be boarded he boards: from beside the seat. Where no way leads there, from as near as he has come after the
// time that it takes to walk round a house.
static void BoardLeader(PersonDcb* p, Mind* mind, VehicleDcb* vehicle) {
    constexpr int PATIENCE = 10 * TICKS_PER_SECOND;
    constexpr Fixed WAY_ROUND = 4 * FIXED_ONE;
    Fixed near = dcb_GetReach(vehicle) + FIXED_ONE;
    if (DistanceTo(*p, *vehicle) > near + WAY_ROUND) {
        mind->settling = 0;
        soldier_GoTo(p, mind, vehicle->pose.position, near);
        return;
    }
    mind->settling += SOLDIER_THINK;
    bool onDeck = p->support == vehicle;   // the player has taken his seat: no way leads from there to a door
    bool waits = mind->settling < PATIENCE && !onDeck;
    if (waits && !soldier_GoTo(p, mind, dcb_FindDoor(p, vehicle), FIXED_ONE / 2)) return;
    soldier_Halt(p);
    wac_Use(p);
}

void soldier_FollowLeader(PersonDcb* p, Mind* mind) {
    constexpr Fixed LOST = 10 * FIXED_ONE;
    MissionAiRecord& ai = *p->ai;
    soldier_TakePost(*p);
    if (!ai.leader) ai.leader = dcb_FindBySsn(ai.route_point);   // a saved game has the number
    if (!ai.leader || ai.leader->flags & DCB_DEAD) return soldier_Halt(p);
    if (ai.leader->flags & DCB_PLAYER)
        FollowPlayer(p, mind, *dcb_AsPerson(ai.leader));
    else if (VehicleDcb* vehicle = dcb_AsVehicle(ai.leader))
        BoardLeader(p, mind, vehicle);
    else
        FollowClosely(p, mind, *ai.leader);
    // Where the leader has jumped down from stairs or over a wall, no path leads on.
    if (mind->stuck == SOLDIER_LAST_TRY && DistanceTo(*p, *ai.leader) > LOST) p->control |= CONTROL_JUMP;
}

void soldier_Support(PersonDcb* p, Mind* mind) {
    constexpr Fixed FREE = 25 * FIXED_ONE;
    constexpr Angle ASIDE = 0x10000000;   // 22 degrees
    FixedVec enemy = mind->clue, leader = p->ai->leader->pose.position;
    Angle way = soldier_HeadingTo(enemy, leader) + (RankOf(*p) % 2 ? ASIDE : -ASIDE);
    FixedVec place = math_PointAhead({enemy, way}, p->ai->max_attack / 8 * 7);
    if (math_Length2D(place.x - leader.x, place.y - leader.y) > FREE) return soldier_FollowLeader(p, mind);
    soldier_GoTo(p, mind, place, FIXED_ONE);
}

bool soldier_IsLeftBehind(const PersonDcb& p, Mind* mind) {
    constexpr Fixed FAR = 35 * FIXED_ONE, NEAR = 12 * FIXED_ONE;
    const DCB* leader = soldier_Follows(p) ? p.ai->leader : nullptr;
    mind->left_behind =
        leader && !(leader->flags & DCB_DEAD) && DistanceTo(p, *leader) > (mind->left_behind ? NEAR : FAR);
    return mind->left_behind;
}
