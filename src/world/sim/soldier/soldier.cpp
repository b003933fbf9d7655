#include "world/sim/soldier/soldier.h"
#include "combat/weapons/slots/soldiers.h"
#include "combat/wounds/death.h"
#include "core/math/random.h"
#include "missions/events/relations.h"
#include "world/objects/classes/classes.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/dcb/poses.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/mission/fader.h"
#include "world/objects/mission/tables.h"
#include "world/objects/rules.h"
#include "world/sim/collide/parts.h"
#include "world/sim/collide/traces.h"
#include "world/sim/paths/paths.h"
#include "world/sim/soldier/person.h"
#include <algorithm>
#include <cstdlib>

namespace {

// What a soldier has in mind between two thoughts. Not kept by saves: it is found again within seconds.
struct Mind {
    FixedVec path[PATH_POINTS];
    int pathCount = 0, pathAt = 0;
    FixedVec pathGoal;
    FixedVec lastPlace;
    int stuck = 0;       // thoughts without getting on
    Angle heading = 0;   // to be turned to
    Angle pitch = 0;
    int lookRound = 0;   // ticks left
    int lostSight = 0;   // ticks since the target was seen
    int fireWait = 0;
};
Mind minds[PEOPLE_MOST];

constexpr Angle TURN_SPEED = 0x02800000;   // a tick: half a turn in a second
constexpr Angle HALF_VIEW = 0x2C000000;    // eyes see 62 degrees to either side
constexpr Fixed REACHED = FIXED_ONE;       // a corner of a path
constexpr Fixed HEARS = 8 << 16;           // notices somebody behind it who is not crouched
constexpr int GIVES_UP = 620;              // ticks after losing sight

Mind& MindOf(const DCB* soldier) { return minds[dcb_GetIndex(POOL_PEOPLE, soldier)]; }

FixedVec Eyes(const PersonDcb& p) { return p.pose.position + p.eye_offset; }

Angle HeadingTo(FixedVec from, FixedVec to) { return math_FixedAtan2(to.y - from.y, to.x - from.x); }

// --- Seeing ------------------------------------------------------------------------------------------------

bool Sees(const PersonDcb& soldier, const PersonDcb& other, Fixed range) {
    FixedVec d = other.pose.position - soldier.pose.position;
    Fixed distance = math_Length(d);
    if (distance > range) return false;
    bool ahead =
        std::abs(int64_t{HeadingTo(soldier.pose.position, other.pose.position) - soldier.pose.yaw}) < HALF_VIEW;
    bool heard = distance < HEARS && other.control & CONTROL_MOVE && person_GetStance(other) == STANCE_STAND;
    if (!ahead && !heard) return false;
    // A crawling man is seen from a third of the way.
    if (person_GetStance(other) == STANCE_PRONE && distance > range / 3) return false;
    FixedVec chest;
    dcb_GetAimPoint(&chest, &other);
    return sim_TraceLineOfSight(&soldier, Eyes(soldier), &other, chest) != 0;
}

// PENDING: trace_BlastQuery, which also weighs vehicles, heat and a mission's preferred targets
DCB* FindTarget(const PersonDcb& soldier) {
    const MissionAiRecord& ai = *soldier.ai;
    if (ai.flags & AI_BLIND) return nullptr;
    DCB* best = nullptr;
    Fixed nearest = INT32_MAX;
    for (PersonDcb& other : dcb_People()) {
        if (!other.item_index || other.flags & (DCB_DEAD | DCB_HIDDEN | DCB_NO_TARGET) || &other == &soldier) continue;
        if (other.team == soldier.team && !(ai.flags & AI_ATTACK_ALL)) continue;
        Fixed distance = math_Length(other.pose.position - soldier.pose.position);
        if (distance < nearest && Sees(soldier, other, ai.vision)) {
            nearest = distance;
            best = &other;
        }
    }
    return best;
}

// --- Going -------------------------------------------------------------------------------------------------

void Stand(PersonDcb* p) { p->control &= ~(CONTROL_MOVE | CONTROL_DIRECTION); }

void OpenDoorsAhead(PersonDcb* p) {
    for (int i = 0; i < p->nearby_count; ++i) {
        DCB* other = p->nearby[i];
        if (other->item && other->item->door_count && other->first_fader >= 0 && !obj_IsDoorOpen(other)) sim_UseDoor(p);
    }
}

// Walks towards a place, round what is in the way. True once it is there.
bool GoTo(PersonDcb* p, Mind& mind, FixedVec goal, Fixed near) {
    FixedVec at = p->pose.position;
    if (math_Length2D(goal.x - at.x, goal.y - at.y) <= near) {
        mind.pathCount = 0;
        Stand(p);
        return true;
    }
    FixedVec moved = at - mind.lastPlace;
    mind.stuck = math_Length2D(moved.x, moved.y) < 0x2000 && p->control & CONTROL_MOVE ? mind.stuck + 1 : 0;
    mind.lastPlace = at;

    FixedVec goalMoved = goal - mind.pathGoal;
    bool otherGoal = math_Length2D(goalMoved.x, goalMoved.y) > 2 * FIXED_ONE;
    if (otherGoal || mind.stuck > 4) {
        mind.stuck = 0;
        mind.pathGoal = goal;
        mind.pathAt = 0;
        mind.pathCount = path_IsWalkable(at, goal) ? 0 : path_Find(at, goal, mind.path);
    }
    while (mind.pathAt < mind.pathCount) {
        FixedVec d = mind.path[mind.pathAt] - at;
        if (math_Length2D(d.x, d.y) > REACHED) break;
        ++mind.pathAt;
    }
    FixedVec next = mind.pathAt < mind.pathCount ? mind.path[mind.pathAt] : goal;
    mind.heading = HeadingTo(at, path_StepRound(p, next));
    mind.pitch = 0;
    // Turns on the spot first when the way lies behind.
    bool facing = std::abs(int64_t{mind.heading - p->pose.yaw}) < 0x20000000;
    p->control = (p->control & ~CONTROL_DIRECTION & ~CONTROL_MOVE) | (facing ? uint32_t{CONTROL_MOVE} : 0);
    OpenDoorsAhead(p);
    return false;
}

void FollowRoute(PersonDcb* p, Mind& mind) {
    MissionAiRecord& ai = *p->ai;
    // PENDING: routes above the mission's own, which follow somebody
    const DCB* point = ai.route_mode == 1 ? mission_GetRoutePoint(ai.route, ai.route_point) : nullptr;
    if (!point) {
        Stand(p);
        return;
    }
    if (ai.waiting[0] > 0) {
        ai.waiting[0] -= SOLDIER_THINK;
        Stand(p);
        return;
    }
    if (!GoTo(p, mind, point->pose.position, std::max(point->size, REACHED))) return;
    evt_MarkGroupWaypoint(p->mission_group, ai.route, ai.route_point);
    evt_MarkSsnWaypoint(p->ssn, ai.route, ai.route_point);
    const MissionRoute& route = mission_Routes[ai.route];
    bool last = ai.route_point + 1 >= static_cast<int>(route.count);
    if (last && (route.flags & ROUTE_ENDS || route.count < 2))
        ai.route_mode = 0;
    else
        ai.route_point = last ? 0 : ai.route_point + 1;
}

// --- Fighting ----------------------------------------------------------------------------------------------

void Engage(PersonDcb* p, Mind& mind, PersonDcb* target) {
    MissionAiRecord& ai = *p->ai;
    bool seen = Sees(*p, *target, ai.vision);
    mind.lostSight = seen ? 0 : mind.lostSight + SOLDIER_THINK;
    if ((target->flags & (DCB_DEAD | DCB_HIDDEN | DCB_NO_TARGET)) || mind.lostSight > GIVES_UP) {
        ai.target = nullptr;
        ai.alert = ALERT_YELLOW;
        mind.lookRound = GIVES_UP / 2;
        return;
    }
    FixedVec d = target->pose.position - p->pose.position;
    Fixed distance = math_Length(d);
    if (!seen || distance > ai.max_attack) {
        GoTo(p, mind, target->pose.position, 2 * FIXED_ONE);
        return;
    }
    Stand(p);
    FixedVec chest;
    dcb_GetAimPoint(&chest, target);
    FixedVec aim = chest - Eyes(*p);
    mind.heading = math_FixedAtan2(aim.y, aim.x);
    mind.pitch = math_FixedAtan2(aim.z, math_Length2D(aim.x, aim.y));
    if ((mind.fireWait -= SOLDIER_THINK) > 0 || std::abs(int64_t{mind.heading - p->pose.yaw}) > 0x04000000) return;
    mind.fireWait = std::max(ai.fire_timer, SOLDIER_THINK);
    // The worse the aim, the wider the shot goes: up to a tenth of the distance.
    Fixed spread = static_cast<Fixed>(int64_t{distance} * (100 - std::clamp(ai.hit_chance, 0, 100)) / 1000);
    auto off = [spread] {
        return static_cast<Fixed>(int64_t{spread} * (static_cast<int>(math_RandomB()) - 0x8000) >> 15);
    };
    Fixed x = off(), y = off(), z = off();
    wpn_FireAt(p, chest + FixedVec{x, y, z});
}

void Notice(PersonDcb* p, Mind& mind, DCB* target) {
    MissionAiRecord& ai = *p->ai;
    ai.target = target;
    ai.alert = ALERT_RED;
    mind.lostSight = 0;
    mind.fireWait = std::max(ai.fire_timer, 31);   // half a second to understand what it sees
    mission_SetGroupEngaged(p->mission_group);
    evt_MarkSpots(p, target);
    evt_MarkTargets(p, target);
}

void LookRound(PersonDcb* p, Mind& mind) {
    Stand(p);
    mind.lookRound -= SOLDIER_THINK;
    if (mind.lookRound % 120 < SOLDIER_THINK)
        mind.heading = p->pose.yaw + (math_RandomB() & 1 ? 0x28000000 : -0x28000000);
    mind.pitch = 0;
    if (mind.lookRound <= 0) p->ai->alert = ALERT_GREEN;
}

void ThinkOf(PersonDcb* p) {
    p->think = SOLDIER_THINK;
    if (!game_Rules.host || !p->ai || p->flags & (DCB_DEAD | DCB_PLAYER | DCB_DISABLED)) return;
    Mind& mind = MindOf(p);
    MissionAiRecord& ai = *p->ai;
    if (!ai.target)
        if (DCB* found = FindTarget(*p)) Notice(p, mind, found);
    PersonDcb* target = ai.target ? dcb_AsPerson(ai.target) : nullptr;
    if (target)
        Engage(p, mind, target);
    else if (ai.alert == ALERT_YELLOW)
        LookRound(p, mind);
    else
        FollowRoute(p, mind);
}

}   // namespace

void soldier_Event(DCB* object, int code, int) {
    PersonDcb* p = dcb_AsPerson(object);
    person_Event(object, code, 0);
    if (p && code == EVENT_THINK) ThinkOf(p);
}

void soldier_Alarm(DCB*, FixedVec) {}   // PENDING: he turns there and searches

void soldier_ResetMinds() {
    for (Mind& mind : minds) mind = {};
    for (PersonDcb& p : dcb_People())
        if (p.item_index) {
            Mind& mind = MindOf(&p);
            mind.heading = p.pose.yaw;
            mind.lastPlace = p.pose.position;
            // Spread over the ticks, so that no tick thinks for all of them.
            p.think = 1 + dcb_GetIndex(POOL_PEOPLE, &p) % SOLDIER_THINK;
        }
}

void sim_SteerSoldiers() {
    if (!game_Rules.host) return;
    for (PersonDcb& p : dcb_People()) {
        if (!p.item_index || !p.ai || p.flags & (DCB_DEAD | DCB_PLAYER)) continue;
        const Mind& mind = MindOf(&p);
        p.pose.yaw += std::clamp(mind.heading - p.pose.yaw, -TURN_SPEED, TURN_SPEED);
        p.pose.pitch += std::clamp(mind.pitch - p.pose.pitch, -TURN_SPEED, TURN_SPEED);
    }
}

bool sim_UseDoor(DCB* person) {
    constexpr Fixed ARM = 9 * FIXED_ONE / 4;
    for (int i = 0; i < person->nearby_count; ++i) {
        DCB* object = person->nearby[i];
        const GpmModel* model = object->item && object->item->door_count ? sim_GetShownModel(object) : nullptr;
        if (!model || object->first_fader < 0) continue;
        for (int door = 0; door < object->item->door_count; ++door) {
            auto part = static_cast<size_t>(std::max(object->item->first_door - 1, 0) + door);
            if (part >= model->collision.objects.size()) break;
            FixedVec hinge;
            math_TransformFixed(sim_GetObjectMatrix(object), model->collision.objects[part].pivot, &hinge);
            FixedVec d = hinge - person->pose.position;
            if (math_Length2D(d.x, d.y) > ARM || std::abs(d.z) > 3 * FIXED_ONE) continue;
            obj_OperateDoor(object, obj_IsDoorOpen(object) ? EVENT_DOOR_CLOSE : EVENT_DOOR_OPEN);
            return true;
        }
    }
    return false;
}
