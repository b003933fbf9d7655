// How a soldier fights: in short bursts from a halt, behind cover where there is some, and otherwise every few bursts
// from another place.
// Whether a shot is meant to hit is decided here by his chance; the round then flies like anybody's.
#include "combat/weapons/defs/weapondef.h"
#include "combat/weapons/slots/slots.h"
#include "combat/weapons/slots/soldiers.h"
#include "game/ticks.h"
#include "net/client/client.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/mission/tables.h"
#include "world/sim/soldier/ai/mind.h"
#include "world/sim/soldier/person.h"
#include "world/sim/soldier/soldier.h"
#include <algorithm>
#include <cstdlib>

static constexpr int USUAL_REACTION = TICKS_PER_SECOND / 2, USUAL_SEARCH = 20 * TICKS_PER_SECOND;
static constexpr int WAITS_FOR_TARGET = 2 * TICKS_PER_SECOND;   // to show itself again, before he goes to look
static constexpr int BURSTS_IN_ONE_PLACE = 3;
static constexpr Angle AIMED = 0x04000000;   // 5.6 degrees

void soldier_StartSearch(PersonDcb* p, Mind* mind, FixedVec clue) {
    if (mind->searching <= 0 || mind->arrived) mind->staring = soldier_Dice(TICKS_PER_SECOND, 3 * TICKS_PER_SECOND);
    mind->clue = clue;
    mind->searching = p->ai->search_timer ? p->ai->search_timer : USUAL_SEARCH;
    mind->arrived = false;
    p->ai->alert = ALERT_RED;
}

// --- Moving

// Behind something, or else some steps aside and a little nearer.
static void ChangePlace(PersonDcb* p, Mind* mind) {
    mind->bursts = 1;
    mind->kneels = soldier_Dice(0, 1);
    if (mind->covered || soldier_Stays(*p)) return;
    FixedVec place;
    if (soldier_FindCover(*p, *p->ai->target, &place)) return soldier_PlanSteps(mind, place);
    Angle side = mind->heading + (soldier_Dice(0, 1) ? 1 : -1) * (ANGLE_QUARTER / 4 * 3);
    place = math_PointAhead({p->pose.position, side}, soldier_Dice(3, 7) * FIXED_ONE);
    if (path_IsWalkable(p->pose.position, place)) soldier_PlanSteps(mind, place);
}

void soldier_TakeTarget(PersonDcb* p, Mind* mind, DCB* target) {
    MissionAiRecord& ai = *p->ai;
    ai.target = target;
    ai.target_counter = 0;
    ai.alert = ALERT_RED;
    mind->clue = target->pose.position;
    mind->fire_wait = ai.reaction_timer ? ai.reaction_timer : USUAL_REACTION;
    mind->burst = mind->bursts = mind->step_ticks = mind->hiding = 0;
    mind->kneels = soldier_Dice(0, 1);
    mind->covered = soldier_IsCover(*p, p->pose.position, *target);
    FixedVec place;
    if (!mind->covered && !soldier_Stays(*p) && !soldier_Follows(*p) && soldier_FindCover(*p, *target, &place))
        soldier_PlanSteps(mind, place);
    mission_SetGroupEngaged(p->mission_group);
}

// --- Shooting

// Percent. The mission's value holds at the usual distance: who is near is hit several times as often, and who is far
// off seldom.
static int HitChance(const MissionAiRecord& ai, const Mind& mind, const DCB& target, Fixed distance) {
    constexpr Fixed USUAL = 20 * FIXED_ONE, CLOSE = 5 * FIXED_ONE;
    constexpr int64_t SURE = 80;
    int64_t chance = target.flags & DCB_PLAYER ? ai.hit_chance : ai.second_hit_chance;
    if (chance >= 100) return 100;
    chance = std::min(chance * USUAL / std::max(distance, CLOSE), std::max(chance, SURE));
    if (const PersonDcb* person = dcb_AsPerson(&target)) {
        if (person->control & CONTROL_MOVE) chance = chance * 2 / 3;
        if (person->control & CONTROL_STANCE) chance = chance * 2 / 3;
    }
    return static_cast<int>(mind.bursts == 0 ? chance / 3 : chance);   // the first burst is mostly a warning
}

// A miss passes close enough to be heard and to raise dust, the closer the better his accuracy.
static FixedVec MissOf(const PersonDcb& p, const DCB& target) {
    constexpr Fixed CLOSEST = 3 * FIXED_ONE / 4, WIDEST = 2 * FIXED_ONE;
    Fixed accuracy = std::clamp(target.flags & DCB_PLAYER ? p.ai->accuracy : p.ai->second_accuracy, 0, FIXED_ONE);
    Fixed off = CLOSEST + math_Mul(math_Mul(WIDEST, FIXED_ONE - accuracy), static_cast<Fixed>(math_RandomB()));
    FixedVec miss = math_PointAhead({{}, p.pose.yaw + (soldier_Dice(0, 1) ? ANGLE_QUARTER : -ANGLE_QUARTER)}, off);
    miss.z = FIXED_ONE / 2 - 2 * static_cast<Fixed>(math_RandomB());
    return miss;
}

static FixedVec Tremor() {
    auto some = [] { return soldier_Dice(-FIXED_ONE / 8, FIXED_ONE / 8); };
    return {some(), some(), some()};
}

static int PauseOf(const MissionAiRecord& ai) { return std::max(ai.fire_timer, TICKS_PER_SECOND / 2); }

void soldier_ResumeFight(const PersonDcb& p, Mind* mind) { mind->fire_wait = soldier_Dice(0, PauseOf(*p.ai) * 5 / 4); }

static void Shoot(PersonDcb* p, Mind* mind, const DCB& target, FixedVec point) {
    const MissionAiRecord& ai = *p->ai;
    if (mind->fire_wait > 0 || std::abs(int64_t{mind->heading - p->pose.yaw}) > AIMED) return;
    if (soldier_HasFriendInLine(*p, soldier_Eyes(*p), point)) {
        FixedVec place;
        if (!soldier_Stays(*p) && soldier_FindClearLine(*p, point, &place)) soldier_PlanSteps(mind, place);
        return;
    }
    if (!mind->burst) mind->burst = wpn_InHand(p)->flags1 & WF_AUTO ? soldier_Dice(2, 4) : 1;
    bool hits = soldier_Dice(0, 99) < HitChance(ai, *mind, target, math_Length(point - p->pose.position));
    wpn_FireAt(p, point + (hits ? Tremor() : MissOf(*p, target)));
    if (--mind->burst) return;
    ++mind->bursts;
    mind->covered = soldier_IsCover(*p, p->pose.position, target);   // one of them may have moved
    int pause = PauseOf(ai);
    // Behind cover he fires two bursts before he goes down, and stays there for longer.
    if (mind->covered) pause = mind->bursts % 2 ? TICKS_PER_SECOND / 2 : pause * 5 / 4;
    mind->fire_wait = soldier_Dice(pause * 3 / 4, pause * 5 / 4);
}

// --- Where and how he stands

// From an enemy who is nearer than the mission wants him to be.
static bool FallsBack(PersonDcb* p, Mind* mind, const DCB& target) {
    constexpr Fixed STEP_BACK = 6 * FIXED_ONE;
    FixedVec at = p->pose.position;
    if (math_Length(target.pose.position - at) >= p->ai->min_engage || soldier_Stays(*p)) return false;
    FixedVec goal = math_PointAhead({at, soldier_HeadingTo(target.pose.position, at)}, STEP_BACK);
    if (!path_IsWalkable(at, goal)) return false;
    mind->off_post = true;
    soldier_GoTo(p, mind, goal, FIXED_ONE);
    return true;
}

// He ducks to reload, and otherwise kneels only where he can still shoot.
static void ChooseStance(PersonDcb* p, Mind* mind, const DCB& target) {
    FixedVec lowEyes = p->pose.position + FixedVec{0, 0, person_GetEyeHeight(STANCE_CROUCH)}, point;
    if (mind->kneels && !(p->control & CONTROL_CROUCH))
        mind->kneels = soldier_FindOpenPoint(*p, lowEyes, target, &point);
    soldier_Kneel(p, (mind->kneels && !mind->covered) || p->reload);
}

// Behind cover he rises only to shoot, soon enough to be hit before he does. Sandbags hide who lies.
static bool Ducks(PersonDcb* p, const Mind& mind) {
    constexpr int RISES = 2 * TICKS_PER_SECOND / 3;
    if (!mind.covered || mind.fire_wait <= RISES) return false;
    soldier_Halt(p);
    p->control = (p->control & ~CONTROL_STANCE) | CONTROL_PRONE;
    return true;
}

// --- One thought

static void LoseTarget(PersonDcb* p, Mind* mind, bool beaten) {
    p->ai->target = nullptr;
    soldier_Halt(p);
    soldier_Kneel(p, /*down=*/false);
    soldier_StartSearch(p, mind, mind->clue);
    mind->staring = 0;
    mind->arrived = beaten;
    if (beaten) mind->searching /= 4;
}

static void WaitForTarget(PersonDcb* p, Mind* mind) {
    p->ai->target_counter += SOLDIER_THINK;
    mind->clue = p->ai->target->pose.position;   // for so short a time he can guess where it went
    mind->kneels = false;
    soldier_Halt(p);
    soldier_Kneel(p, p->reload != 0);
    DCB* other = soldier_FindTarget(p, mind);
    if (other)
        soldier_TakeTarget(p, mind, other);
    else if (p->ai->target_counter > WAITS_FOR_TARGET)
        LoseTarget(p, mind, /*beaten=*/false);
}

void soldier_Fight(PersonDcb* p, Mind* mind) {
    MissionAiRecord& ai = *p->ai;
    const DCB& target = *ai.target;
    if (target.flags & (DCB_DEAD | DCB_HIDDEN | DCB_NO_TARGET)) return LoseTarget(p, mind, /*beaten=*/true);
    mind->fire_wait -= SOLDIER_THINK;
    if (soldier_TakesSteps(p, mind) || Ducks(p, *mind)) return;
    FixedVec point;
    if (!soldier_Sees(*p, target, &point)) return WaitForTarget(p, mind);
    ai.target_counter = 0;
    mind->clue = target.pose.position;
    if (FallsBack(p, mind, target)) return;
    if (soldier_IsLeftBehind(*p, mind)) return soldier_FollowLeader(p, mind);
    bool inReach = math_Length(point - p->pose.position) <= ai.max_attack;
    if (!inReach && soldier_Follows(*p) && ai.leader) return soldier_Support(p, mind);
    if (!inReach && !soldier_Stays(*p)) {
        mind->off_post = true;
        soldier_GoTo(p, mind, mind->clue, ai.max_attack / 2);
        return;
    }
    soldier_Halt(p);
    soldier_LookAt(*p, mind, point);
    if (!inReach) return soldier_Kneel(p, /*down=*/true);   // he can only make himself small
    ChooseStance(p, mind, target);
    bool mayShoot = wpn_InHand(p) && !p->reload && !net_TargetingSuspended();
    if (mayShoot) Shoot(p, mind, target, point);
    if (mind->bursts > BURSTS_IN_ONE_PLACE) ChangePlace(p, mind);
}
