#include "world/sim/soldier/soldier.h"
#include "combat/rounds/flight/damage.h"
#include "combat/wounds/death.h"
#include "game/role.h"
#include "game/ticks.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/mission/fader.h"
#include "world/objects/sides.h"
#include "world/sim/collide/parts.h"
#include "world/sim/collide/traces.h"
#include "world/sim/near/proximity.h"
#include "world/sim/soldier/ai/mind.h"
#include "world/sim/soldier/person.h"
#include <algorithm>
#include <cstdlib>

static constexpr Angle TURN_SPEED = 0x02800000;   // a tick: half a turn in a second

static Mind minds[PEOPLE_MOST];

static Mind* MindOf(const DCB* soldier) { return &minds[dcb_GetIndex(POOL_PEOPLE, soldier)]; }

static bool Thinks(const PersonDcb& p) {
    return game_Role.host && p.item_index && p.ai && !(p.flags & (DCB_DEAD | DCB_HIDDEN | DCB_PLAYER | DCB_DISABLED));
}

// Without a target: what he sees comes before what he hears.
static void Watch(PersonDcb* p, Mind* mind) {
    DCB* enemy = soldier_FindTarget(p, mind);
    FixedVec noise;
    if (enemy && !(p->ai->flags & AI_COWARD))
        soldier_TakeTarget(p, mind, enemy);
    else if (enemy)
        soldier_StartSearch(p, mind, enemy->pose.position);
    else if (soldier_Listen(*p, &noise))
        soldier_StartSearch(p, mind, noise);
}

static bool Drives(const PersonDcb& p) {
    return p.mounted_on && p.mount_kind != MOUNT_GUNNER && p.mount_kind != MOUNT_PASSENGER;
}

// At a gun, or beside a driver with his own: he turns to whom he fights, or to where he has heard something, and stays.
static void ThinkInSeat(PersonDcb* p, Mind* mind) {
    if (!p->ai->target) Watch(p, mind);
    if (p->ai->target) {
        soldier_Fight(p, mind);
    } else if (mind->searching > 0 && soldier_SearchesOn(p, mind)) {
        soldier_LookAt(*p, mind, mind->clue);
    } else if (const DCB* hull = p->mount_kind == MOUNT_GUNNER ? p->mounted_on->parent : p->mounted_on) {
        mind->heading = hull->pose.yaw;   // ahead, wherever it turns
        mind->pitch = 0;
    }
    soldier_Halt(p);
    soldier_Kneel(p, /*down=*/false);
}

// An event or a script has turned him: from now on he looks that way at his post.
static void ObeyTurn(PersonDcb* p, Mind* mind) {
    if (p->turn_target == mind->ordered_turn) return;
    mind->ordered_turn = mind->heading = p->ai->start_heading = p->turn_target;
}

static void Think(PersonDcb* p) {
    Mind* mind = MindOf(p);
    ObeyTurn(p, mind);
    bool coward = p->ai->flags & AI_COWARD;
    if (Drives(*p) || (p->mounted_on && coward)) return soldier_Halt(p);   // the vehicle has a mind of its own
    if (p->mounted_on) return ThinkInSeat(p, mind);
    if (coward) p->ai->target = nullptr;
    if (!p->ai->target) Watch(p, mind);
    if (p->ai->target)
        soldier_Fight(p, mind);
    else if (mind->searching <= 0 || (soldier_Follows(*p) && !coward))
        soldier_FollowRoute(p, mind);
    else if (coward)
        soldier_Flee(p, mind);
    else
        soldier_Search(p, mind);
}

void soldier_Alarm(DCB* person, FixedVec source) {
    PersonDcb* p = dcb_AsPerson(person);
    if (!p || !Thinks(*p) || (p->ai->target && !p->ai->target_counter)) return;   // he has one before his eyes
    Mind* mind = MindOf(p);
    p->ai->target = nullptr;
    mind->searching = 0;
    soldier_StartSearch(p, mind, source);
    mind->heading = soldier_HeadingTo(p->pose.position, source);
}

static void TakeFire(PersonDcb* p, const DCB* shooter, FixedVec source) {
    soldier_Alarm(p, source);
    Mind* mind = MindOf(p);
    if (p->mounted_on) return;   // there is nowhere to hide
    if (mind->searching > 0 && !p->ai->target && !soldier_Follows(*p)) soldier_Hide(p, mind, shooter);
}

// Who did it, or else where the round came from.
static FixedVec SourceOfWound(const PersonDcb& p, int code) {
    if (p.last_attacker) return p.last_attacker->pose.position;
    return code == EVENT_ROUND ? p.pose.position - rounds_GetDamageInfo()->velocity : p.pose.position;
}

// Who sees a comrade hit knows that there is an enemy. A knife is silent.
static void AlarmComrades(const PersonDcb& p, FixedVec source) {
    constexpr Fixed NOTICED = 25 * FIXED_ONE;
    for (PersonDcb& other : dcb_People()) {
        if (&other == &p || !Thinks(other) || other.ai->alert == ALERT_RED || !AreComrades(&p, &other)) continue;
        if (math_Length(other.pose.position - p.pose.position) > NOTICED) continue;
        if (sim_TraceLineOfSight(&other, soldier_Eyes(other), &p, soldier_Eyes(p)))
            TakeFire(&other, p.last_attacker, source);
    }
}

void soldier_HearRound(const DCB* shooter, FixedVec from, FixedVec to) {
    constexpr Fixed CLOSE = 3 * FIXED_ONE, OWN_MUZZLE = 10 * FIXED_ONE;
    if (!game_Role.host || !shooter || math_Length(from - shooter->pose.position) < OWN_MUZZLE) return;
    for (DCB* object : sim_FindAlong(POOL_PEOPLE, from, to, CLOSE)) {
        PersonDcb* p = dcb_AsPerson(object);
        if (!p || !Thinks(*p) || p->ai->target || MindOf(p)->hiding > 0 || !AreEnemies(p, shooter)) continue;
        if (soldier_Follows(*p)) continue;   // each round would turn him off his way
        auto [length, ahead, right] = path_OffsetOf(p->pose.position, from, to);
        bool passes = ahead > -CLOSE && ahead < length + CLOSE && std::abs(right) < CLOSE;
        if (passes && std::abs(from.z - soldier_Eyes(*p).z) < 2 * CLOSE) TakeFire(p, shooter, shooter->pose.position);
    }
}

static void ResetMind(const PersonDcb& p) {
    Mind* mind = MindOf(&p);
    *mind = {};
    mind->heading = p.pose.yaw;
    mind->ordered_turn = p.turn_target;
    mind->last_place = p.pose.position;
}

static void BeginAnew(PersonDcb* p) {
    p->turn_target = p->pose.yaw;
    ResetMind(*p);
}

static bool IsDueBack(const PersonDcb& p) {
    if (!game_Role.host || !(p.flags & DCB_DEAD) || p.flags & DCB_PLAYER || !p.ai) return false;
    bool hasLives = p.spawn_count != 1;
    return hasLives && p.ai->respawn_time > 0 && game_TickCount - p.death_tick >= p.ai->respawn_time;
}

// At his post, and knowing nothing of the fight.
static void Respawn(PersonDcb* p) {
    person_Resurrect(p);
    p->pose = {p->ai->start, p->ai->start_heading};
    p->ai->alert = p->ai->calm_alert;
    if (p->spawn_count > 1) --p->spawn_count;
    sim_ResetMotionState(p);
    BeginAnew(p);
}

void soldier_Event(DCB* object, int code, int argument) {
    PersonDcb* p = dcb_AsPerson(object);
    if (!p) return;
    person_Event(p, code, argument);
    if (code == EVENT_ROUND || code == EVENT_BLAST || code == EVENT_KNIFE) {
        FixedVec source = SourceOfWound(*p, code);
        if (Thinks(*p)) TakeFire(p, p->last_attacker, source);
        if (code != EVENT_KNIFE) AlarmComrades(*p, source);
    }
    if (code != EVENT_THINK) return;
    p->think = SOLDIER_THINK;
    if (IsDueBack(*p)) Respawn(p);
    if (Thinks(*p)) Think(p);
}

void soldier_Join(PersonDcb* p) {
    BeginAnew(p);
    // Spread over the ticks, so that no tick thinks for all of them.
    p->think = 1 + dcb_GetIndex(POOL_PEOPLE, p) % SOLDIER_THINK;
}

void soldier_ResetMinds() {
    for (Mind& mind : minds) mind = {};
    for (PersonDcb& p : dcb_People())
        if (p.item_index) soldier_Join(&p);
}

// Nobody knows any more what he was after: he looks round.
static void CalmDown(const PersonDcb& p) {
    constexpr Fixed AHEAD = 20 * FIXED_ONE;
    Mind* mind = MindOf(&p);
    mind->clue = math_PointAhead({soldier_Eyes(p), p.pose.yaw}, AHEAD);
    mind->searching = 10 * TICKS_PER_SECOND;
    mind->arrived = true;
}

void soldier_RestoreMinds() {
    for (const PersonDcb& p : dcb_People()) {
        ResetMind(p);
        MindOf(&p)->off_post = !p.mounted_on;   // who stands there already stays
        if (p.item_index && p.ai && p.ai->target) soldier_ResumeFight(p, MindOf(&p));   // or all would fire at once
        if (p.item_index && p.ai && p.ai->alert != p.ai->calm_alert) CalmDown(p);
    }
}

void sim_SteerSoldiers() {
    for (PersonDcb& p : dcb_People()) {
        if (!Thinks(p) || Drives(p)) continue;
        const Mind* mind = MindOf(&p);
        p.pose.yaw += std::clamp(mind->heading - p.pose.yaw, -TURN_SPEED, TURN_SPEED);
        p.pose.pitch += std::clamp(mind->pitch - p.pose.pitch, -TURN_SPEED, TURN_SPEED);
    }
}

static bool OperateDoor(DCB* person, bool mayClose) {
    constexpr Fixed ARM = 9 * FIXED_ONE / 4;
    for (int i = 0; i < person->nearby_count; ++i) {
        DCB* object = person->nearby[i];
        const GpmModel* model = object->item && object->item->door_count ? sim_GetShownModel(object) : nullptr;
        if (!model || object->first_fader < 0 || (!mayClose && obj_IsDoorOpen(object))) continue;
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

bool sim_UseDoor(DCB* person) { return OperateDoor(person, /*mayClose=*/true); }
bool sim_OpenDoor(DCB* person) { return OperateDoor(person, /*mayClose=*/false); }
