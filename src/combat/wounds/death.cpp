#include "combat/wounds/death.h"
#include "combat/player/hands/drop.h"
#include "combat/player/player.h"
#include "combat/rounds/flight/damage.h"
#include "combat/weapons/ammo/ammodef.h"
#include "game/ticks.h"
#include "server/senders.h"
#include "vehicles/ai/states/states.h"
#include "world/models/animstates.h"
#include "world/objects/classes/classes.h"
#include "world/objects/dcb/life.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/mission/airecord.h"
#include "world/objects/seats/seats.h"
#include "world/sim/soldier/person.h"
#include "world/sim/soldier/soldier.h"
#include "world/sim/view/camera.h"
#include <algorithm>

int person_GetHitQuarter(const DCB* person, Angle bearing) {
    return static_cast<int>((static_cast<uint32_t>(person->pose.yaw - bearing) + 0x1FFFFFFF) >> 30);
}

static int FallByRound(const PersonDcb* person, const DamageInfo& hit) {
    int quarter = person_GetHitQuarter(person, math_FixedAtan2(-hit.velocity.y, -hit.velocity.x));
    return dcb_PickAnimation(person, HIT_ROUND, hit.part, quarter);
}

// Every fall begins upright. Who is low already joins it further on, who sits in a vehicle near its end, and who lies
// stays on their face. The body counts, not the stance: on the way down to the ground, and up from it, it kneels.
static void StartFall(PersonDcb* person) {
    static constexpr uint8_t FIRST_TICK[] = {0, 28, 39};   // by stance. The shortest fall has 40: past its end is 0
    bool kneels = person->requested_body == ANIM_IDLE_CROUCH;
    Stance stance = kneels ? STANCE_CROUCH : person_GetStance(*person);
    if (!person->hit_animation || stance == STANCE_PRONE) person->hit_animation = ANIM_DEATH_BULLET;
    person->requested_body = person->body_state = person->hit_animation;
    person->deferred_body = 0;
    person->requested_upper = 0;   // the hands let go
    person->start_frame = FIRST_TICK[person->mounted_on ? STANCE_PRONE : stance];
}

static void Die(PersonDcb* person) {
    person->flags = (person->flags | DCB_DEAD) & ~DCB_LOUD_SHOT;
    person->death_tick = game_TickCount;
    person->kill_byte = UINT8_MAX;
    if (!person->killer) person->killer = person->last_attacker;
    StartFall(person);
    person->control = 0;
    if (person->ai) person->ai->target = nullptr;
    ai_ForgetDead(person);   // they may come back elsewhere
    if (!game_Role.host) return;
    dcb_ServerDismount(person);
    player_DropWeapon(person);   // the local one; the others ask for themselves
    server_SendObjectDamage(person);
}

// The marks of a wound that they survived must not count for the one that kills them.
static void Survive(PersonDcb* person) {
    person->flags2 &= ~(DCB2_HEAD_SHOT | DCB2_KNIFED);
    if (person->killer) person->last_attacker = person->killer;
    person->killer = nullptr;
    person->hit_animation = person->killing_ammo = 0;
}

void person_Event(DCB* object, int code, int) {
    PersonDcb* person = dcb_AsPerson(object);
    if (!person) return;
    if (code == EVENT_THINK) person->think = 1;
    if (person->flags & DCB_DEAD) return;
    if (person->health > 0) {
        if (code != EVENT_KILLED) Survive(person);   // that one comes before the health falls
        return;
    }
    if (code == EVENT_ROUND) person->hit_animation = FallByRound(person, *rounds_GetDamageInfo());
    Die(person);
}

void person_Hurt(PersonDcb* person, int damage, int deathState) {
    if (person->flags & (DCB_DEAD | DCB_IMMUNE | DCB_INDESTRUCTIBLE) || person->invulnerable) return;
    person->health = static_cast<int16_t>(std::max(person->health - damage, 0));
    if (person->health > 0) return;
    person->hit_animation = deathState;
    Die(person);
}

void person_Resurrect(PersonDcb* person) {
    person->flags &= ~DCB_DEAD;
    person->flags2 &= ~(DCB2_MULTIPLE_KILL | DCB2_KNIFED | DCB2_HEAD_SHOT | DCB2_LANDS_HARD);
    person->killer = person->last_attacker = nullptr;
    person->kill_byte = person->reload = 0;
    person->hit_animation = person->attack_animation = person->recoil = 0;
    dcb_SetFullHealth(person);
}

void sim_OnHit(PersonDcb* person, int animation, int physics, FixedVec from, DCB*) {
    if (person->mounted_on) return;
    if (animation && animation < ANIMATION_STATES && !(person->flags & DCB_DEAD)) {
        person->attack_animation = animation;   // of the upper body, once
        person->attack_frame = 0;
    }
    if (!physics || person->flags & DCB_IN_WATER) return;
    FixedVec away = person->pose.position - from;
    Fixed speed = physics * FIXED_ONE / TICKS_PER_SECOND;
    person->velocity = math_Scale(math_Normalized({away.x, away.y, 0}), speed);
    person->velocity.z = speed / 2;
    person->flags |= DCB_AIRBORNE;
}

void sim_PlayerHitFeedback(PersonDcb* person, const AmmoDef& ammo, FixedVec from, DCB* owner) {
    constexpr Fixed STRONGEST_SHAKE = FIXED_ONE / 6;
    constexpr int BRIGHTEST_FLASH = 160;
    if (ammo.kz_type == KZ_KNIFE || ammo.kz_type == KZ_MEDIC || ammo.kz_type == KZ_SLASH) return;
    soldier_Alarm(person, owner ? owner->pose.position : from);
    if (person != player_Local || ammo.kz_maxradius <= 0) return;
    Fixed nearness = FIXED_ONE - math_Div(math_Length(person->pose.position - from), 2 * ammo.kz_maxradius);
    nearness = std::max(nearness, FIXED_ONE / 8);
    player_State.flash = std::max(player_State.flash, math_Mul(BRIGHTEST_FLASH, math_Mul(nearness, nearness)));
    cam_View.shake.z = -math_Mul(STRONGEST_SHAKE, nearness);
}
