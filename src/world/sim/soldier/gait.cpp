// How people stand, walk and turn: which animation their body asks for, and where it points.
#include "game/role.h"
#include "game/ticks.h"
#include "world/models/animmap.h"
#include "world/objects/mission/airecord.h"
#include "world/sim/soldier/person.h"
#include "world/sim/soldier/remote.h"
#include "world/sim/soldier/steps.h"
#include <algorithm>
#include <cstdlib>
#include <utility>

static constexpr int RUN_AFTER = 20;             // ticks straight ahead before a walk becomes a run
static constexpr Angle BODY_LAG = 0x20000000;    // how far a standing body lets the eyes turn before it follows
static constexpr Angle BODY_TURN = 0x03000000;   // a tick
static constexpr Angle STEP_TURN = 3 * ANGLE_DEGREE / 2;   // likewise, of who steps round; soldier.motion goes by it

static int DirectionOf(const PersonDcb& p) { return static_cast<int>(p.control & CONTROL_DIRECTION); }
Angle person_GetMovingAngle(const PersonDcb& p) { return static_cast<Angle>((p.control & CONTROL_DIRECTION) << 29); }

// A walk ahead becomes a run, also at a slant. Soldiers on their round have time, but not those who follow somebody.
bool person_IsRunning(const PersonDcb& p) {
    if (person_IsRemote(p)) return p.net_runs;
    if (!(p.control & CONTROL_MOVE) || p.moving_ticks <= RUN_AFTER || person_GetStance(p) != STANCE_STAND) return false;
    if (p.ai && !p.ai->alert && p.ai->route != ROUTE_FOLLOW && !(p.flags & DCB_PLAYER)) return false;
    int code = DirectionOf(p);
    return (code <= 1 || code == 7) && p.body_channel && animmap_HasState(p.body_channel, ANIM_RUN);
}

// The body state that the control word asks for.
static int MovingState(const PersonDcb& p, Stance stance) {
    int clockwise = (8 - DirectionOf(p)) & 7;
    if (stance == STANCE_CROUCH) return ANIM_CROUCH_WALK + clockwise;
    if (stance == STANCE_PRONE) return ANIM_PRONE_WALK + clockwise;
    return person_IsRunning(p) ? int{ANIM_RUN} : ANIM_WALK + clockwise;
}

static int SwimmingState(const PersonDcb& p) {
    if (!(p.control & CONTROL_MOVE)) return ANIM_SWIM_IDLE;
    static constexpr int STATES[] = {ANIM_SWIM_FORWARD, ANIM_SWIM_FORWARD, ANIM_SWIM_LEFT,  ANIM_SWIM_BACK,
                                     ANIM_SWIM_BACK,    ANIM_SWIM_BACK,    ANIM_SWIM_RIGHT, ANIM_SWIM_FORWARD};
    return STATES[p.control & CONTROL_DIRECTION];
}

static bool StepsRound(int state) {
    return state == ANIM_TURN_LEFT || state == ANIM_TURN_RIGHT || state == ANIM_TURN_CROUCHED ||
           state == ANIM_TURN_PRONE;
}

// Once the eyes have turned well away from the feet, these step round until they point there.
static int StandingState(const PersonDcb& p, Stance stance) {
    static constexpr Angle THERE = 2 * ANGLE_DEGREE;
    Angle away = p.pose.yaw - p.body_yaw;
    int turn = stance == STANCE_CROUCH  ? ANIM_TURN_CROUCHED
               : stance == STANCE_PRONE ? ANIM_TURN_PRONE
               : away > 0               ? ANIM_TURN_LEFT
                                        : ANIM_TURN_RIGHT;
    bool steps = std::abs(int64_t{away}) >= (StepsRound(p.body_state) ? THERE : BODY_LAG);
    if (steps && p.body_channel && animmap_HasState(p.body_channel, turn)) return turn;
    return stance == STANCE_CROUCH ? ANIM_IDLE_CROUCH : stance == STANCE_PRONE ? ANIM_IDLE_PRONE : ANIM_IDLE;
}

int person_ChooseState(const PersonDcb& p) {
    if (sim_ForcedAnimation && &p == player_Local) return sim_ForcedAnimation;
    if (p.forced_animation) return p.forced_animation;
    if (p.flags & DCB_IN_WATER) return SwimmingState(p);
    if (p.flags & DCB_AIRBORNE) return ANIM_JUMP_LOOP;
    Stance stance = person_GetStance(p);
    return p.control & CONTROL_MOVE ? MovingState(p, stance) : StandingState(p, stance);
}

enum Posture { UPRIGHT, KNEELING, LYING, OTHERWISE };

static bool IsWalk(int state, int first) { return state >= first && state < first + 8; }

static Posture PostureOf(int state) {
    if (state == ANIM_IDLE || state == ANIM_RUN || state == ANIM_TURN_LEFT || state == ANIM_TURN_RIGHT) return UPRIGHT;
    if (state == ANIM_IDLE_CROUCH || state == ANIM_TURN_CROUCHED || IsWalk(state, ANIM_CROUCH_WALK)) return KNEELING;
    if (state == ANIM_IDLE_PRONE || state == ANIM_TURN_PRONE || IsWalk(state, ANIM_PRONE_WALK)) return LYING;
    return IsWalk(state, ANIM_WALK) ? UPRIGHT : OTHERWISE;
}

// Nobody lies down or gets up at a stretch, stiff as a board: the body kneels first, and goes on once it does. Their
// stance, and with it their eyes and their aim, changes at once. But steps come from the body: who gets up and runs is
// off a twelfth of a second later. `before` is what the body was to do until now.
static bool KneelsFirst(const PersonDcb& p, int before, int state) {
    Posture now = PostureOf(p.requested_body), wanted = PostureOf(state);
    if (!p.body_channel || (wanted != UPRIGHT && wanted != LYING)) return false;
    if (now == KNEELING) return PostureOf(before) != KNEELING && p.body_channel->player.pending.animation;
    bool ahead = p.requested_body == ANIM_RUN || p.requested_body == ANIM_WALK;
    if (ahead && state == ANIM_PRONE_WALK) return false;   // that has a movement of its own
    return now != OTHERWISE && now != wanted;
}

// A movement in between (from a run down to the ground) is left to finish.
void person_RequestState(PersonDcb* p, int state) {
    int before = std::exchange(p->body_state, state);
    if (p->deferred_body == state) return;
    p->requested_body = KneelsFirst(*p, before, state) ? int{ANIM_IDLE_CROUCH} : state;
    p->deferred_body = 0;
}

// Standing still, the feet stay until they step round. A run goes where the body points.
void person_TurnBody(PersonDcb* p) {
    Angle wanted = p->pose.yaw;
    if (person_IsRunning(*p) && !(p->flags & DCB_IN_WATER)) wanted += person_GetMovingAngle(*p);
    Angle away = wanted - p->body_yaw;
    Angle step = StepsRound(p->body_state) ? std::clamp(away, -STEP_TURN, STEP_TURN) : 0;
    if (p->control & CONTROL_MOVE || p->flags & (DCB_AIRBORNE | DCB_IN_WATER))
        p->body_yaw = std::abs(int64_t{away}) < BODY_TURN * 3 ? wanted : p->body_yaw + away / 4;
    else if (std::abs(int64_t{away} - step) > BODY_LAG)
        p->body_yaw += away > 0 ? std::min(away - BODY_LAG, BODY_TURN * 4) : std::max(away + BODY_LAG, -BODY_TURN * 4);
    else
        p->body_yaw += step;
}

void person_TurnFallen(PersonDcb* p) {
    constexpr int TURNS = 15;   // ticks
    if (game_TickCount - p->death_tick > TURNS) return;
    Angle away = p->pose.yaw - p->body_yaw;
    p->body_yaw += std::clamp(away, -BODY_TURN, BODY_TURN);
}
