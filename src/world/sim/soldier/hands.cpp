#include "world/sim/soldier/hands.h"
#include "combat/weapons/defs/weapondef.h"
#include "combat/weapons/slots/slots.h"
#include "world/models/animmap.h"
#include "world/objects/mission/airecord.h"
#include "world/sim/soldier/person.h"
#include <algorithm>

static constexpr int ATTACK_TICKS = 32;            // of a stab or a throw
static constexpr int32_t ERROR_PER_SPEED = 3072;   // a run of 5 m/s costs two degrees
static constexpr Fixed FASTEST_COUNTED = FIXED_ONE / 8;
static constexpr int32_t SPREAD_MOST = 100;   // ten times the usual

int32_t sim_AimSpread = AIM_SPREAD_USUAL;

// Recoil is mostly gone after half a second; the aim follows the feet within a quarter.
static void Steady(PersonDcb* p) {
    p->recoil -= (p->recoil + 15) / 16;
    int32_t wanted = std::min(math_Length(p->velocity), FASTEST_COUNTED) * ERROR_PER_SPEED;
    if (p->flags & DCB_PLAYER) wanted = wanted / AIM_SPREAD_USUAL * std::clamp(sim_AimSpread, 0, SPREAD_MOST);
    int32_t step = (wanted - p->aim_error) / 8;
    p->aim_error = step ? p->aim_error + step : wanted;
}

static void CountDown(PersonDcb* p) {
    if (p->reload) --p->reload;
    if (p->attack_animation && ++p->attack_frame > ATTACK_TICKS) p->attack_animation = 0;
    if (p->loud_ticks && --p->loud_ticks == 0) p->flags &= ~DCB_LOUD_SHOT;
}

// ANIM_RESET leaves the arms to the body's own animation.
static int ChooseUpperState(const PersonDcb& p) {
    const WeaponDef* weapon = wpn_InHand(&p);
    if (!weapon || p.mounted_on || p.flags & DCB_IN_WATER || person_GetStance(p) == STANCE_PRONE) return ANIM_RESET;
    if (p.attack_animation) return p.attack_animation;
    if (p.reload) return ANIM_RELOAD;
    // "special_hold" counts the holds from the knife's on: 2 a pistol, 3 a grenade ...
    int hold = ANIM_KNIFE - 1 + weapon->special_hold;
    if (hold >= ANIM_KNIFE && hold < ANIM_KNIFE_ATTACK) return hold;
    bool takesAim = p.ai && p.ai->target && !p.ai->target_counter && !(p.control & CONTROL_MOVE);
    return takesAim || p.loud_ticks ? ANIM_ATTACK : ANIM_RESET;
}

void person_TickHands(PersonDcb* p) {
    Steady(p);
    CountDown(p);
    int state = ChooseUpperState(*p);
    p->requested_upper = p->upper_channel && animmap_HasState(p->upper_channel, state) ? state : ANIM_RESET;
}
