// What a weapon does in each of its states: the functions of the actions.
#include "audio/game/sound.h"
#include "combat/player/hands/select.h"
#include "combat/player/hands/view.h"
#include "combat/player/hands/zoom.h"
#include "combat/player/input/commands.h"
#include "combat/player/player.h"
#include "combat/weapons/slots/rounds.h"
#include "combat/weapons/states/actions.h"
#include "combat/weapons/states/states.h"
#include "game/actions/actions.h"
#include "game/game.h"
#include "input/input.h"
#include "net/client/requests.h"
#include "net/messages/combat.h"
#include "net/session/send.h"
#include "world/models/animmap.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/mission/airecord.h"
#include "world/sim/view/camera.h"
#include <algorithm>

static constexpr int RAISE_STEP = 30;
static constexpr int SOUND_MOST = 20;
static constexpr int BARREL_SHIFT = 4;   // to SHOT_BARREL; the four barrels take turns

static int PhaseOf(const WeaponSlot* slot) { return slot->phase & ~PHASE_RELOAD_ASKED; }
static bool IsLocal(const DCB* owner) { return owner && owner == player_Local; }
// Whose rounds are counted here. The host says when the others reload.
static bool CountsRounds(const DCB* owner) { return IsLocal(owner) || game_Role.host; }

// --- Shared steps ----------------------------------------------------------------------------------------------

static void ShowAnimation(const WeaponSlot* slot, int state) {
    if (slot->weapon->anim && state > 0) animmap_SetAnimation(slot->weapon->anim, state);
}

// The player's own weapon shows what it does by its animations; only some of their shots have particles too.
static bool ShowsParticles(const WeaponSlot* slot, const DCB* owner) {
    if (!IsLocal(owner)) return slot->state != WS_RECOIL;   // that state's come at its end
    if (slot->state != WS_FIRE) return false;
    bool hidden = !(game_Options.show_gun & 1) && !player_State.zoomed;
    return owner->mount_kind == MOUNT_GUNNER || hidden || cam_View.mode != CAMERA_EYES || player_IsNoCardSwitchWeapon();
}

static void PlayAnimationAndSound(ActionDef* action, WeaponSlot* slot, DCB* owner) {
    int phase = PhaseOf(slot);
    if (phase == PHASE_ENTERED || phase == PHASE_CHAINED) {
        slot->phase = static_cast<uint8_t>((slot->phase & PHASE_RELOAD_ASKED) | PHASE_RUNNING);
        if (IsLocal(owner)) ShowAnimation(slot, action->anim);
        if (phase == PHASE_CHAINED) return;
        if (owner) act_PlaySound(action, owner, owner->pose.position);
        act_PulseRegister(action);
        if (ShowsParticles(slot, owner) && !slot->effect)
            act_SpawnParticle(action, slot, owner, slot->state == WS_FIRE ? EFFECT_KEPT_BY_SLOT : EFFECT_LEFT_ALONE);
    } else if (slot->countdown > 0 && action->anim > 0 && IsLocal(owner) && slot->weapon->anim) {
        animmap_AdvanceWeaponAnim(slot->weapon->anim);
    }
}

static void AddFireSound(WeaponSlot* slot, const ActionDef* action) {
    int more = action->delaystart + action->delay + slot->countdown + 10;
    slot->sound_counter = static_cast<int8_t>(std::min(slot->sound_counter + more, SOUND_MOST));
}

static void Finish(ActionDef* action, WeaponSlot* slot, DCB* owner, int next) {
    slot->countdown = action->delay;
    slot->next_state = next;
    if (PhaseOf(slot) == PHASE_RUNNING) {
        if (owner) act_PlayEndSound(action, owner, owner->pose.position);
        if (slot->weapon->fireloop_sound && slot->state != WS_RELOAD) AddFireSound(slot, action);
    }
    slot->phase = PHASE_DONE;
}

// The end of a movement up or down, unless it is over or has not begun.
static bool IsDue(const WeaponSlot* slot) { return slot->countdown == 0 && PhaseOf(slot) != PHASE_DONE; }

// --- Idle ------------------------------------------------------------------------------------------------------

// An empty weapon with one shot has nothing to aim with.
static void DropZoom(const WeaponSlot* slot, const DCB* owner) {
    if (IsLocal(owner) && slot->weapon->clipsize == 1 && !(slot->weapon->flags1 & WF_FORCE_SCOPED)) player_LeaveZoom();
}

static bool ReloadsByItself(const WeaponSlot* slot, const DCB* owner) {
    return wpn_CanReload(slot, owner) && (!IsLocal(owner) || game_Options.auto_reload);
}

static void RunIdle(ActionDef* action, WeaponSlot* slot, DCB* owner, int animation, bool reloads) {
    if (!IsDue(slot)) return PlayAnimationAndSound(action, slot, owner);
    if (IsLocal(owner)) ShowAnimation(slot, animation);
    slot->phase = static_cast<uint8_t>((slot->phase & PHASE_RELOAD_ASKED) | PHASE_DONE);
    if (slot->weapon->clipsize != -1 && wpn_GetLoaded(slot, owner) == 0) {
        if (!reloads || !CountsRounds(owner)) {
            slot->next_state = WS_EMPTY_IDLE;
            return DropZoom(slot, owner);
        }
        wpn_RequestReload(slot);
    }
    act_RunDefault(action, slot, owner);
}

void wpn_std_idle(ActionDef* action, WeaponSlot* slot, DCB* owner) {
    RunIdle(action, slot, owner, ANIM_WEAPON_IDLE, ReloadsByItself(slot, owner));
}

void wpn_std_emptyidle(ActionDef* action, WeaponSlot* slot, DCB* owner) {
    // Without the option the player reloads by hand what has a clip to change.
    bool reloads = ReloadsByItself(slot, owner) || (slot->weapon->clipsize == 1 && wpn_CanReload(slot, owner));
    RunIdle(action, slot, owner, ANIM_WEAPON_EMPTY_IDLE, reloads);
}

// --- Fire and recoil -------------------------------------------------------------------------------------------

static void SendShot(WeaponSlot* slot, DCB* owner) {
    FireRequest shot{.owner = owner,
                     .target = owner->ai ? owner->ai->target : nullptr,
                     .flags = (slot->loaded & 3u) << BARREL_SHIFT | SHOT_BY_WEAPON,
                     .weapon = wpn_IndexOfDef(slot->weapon),
                     .gun = slot->gun_index,
                     .mount = slot->mount};
    wpn_GetFireOrigin(&shot.origin, owner, slot);
    slot->view_flags &= ~SLOT_AIMED;
    client_SendFireRequest(shot);
}

static void SpendAmmo(WeaponSlot* slot, DCB* owner) {
    if (slot->weapon->clipsize != -1)
        wpn_UseRound(slot, owner);
    else if (!(game_Flags & GAME_UNLIMITED_AMMO))
        wpn_TakeAmmo(slot->weapon->ammo_per_shot, slot->weapon->ammoclass, owner);
}

static void SwingArm(const WeaponSlot* slot, DCB* owner) {
    PersonDcb* person = dcb_AsPerson(owner);
    int kind = slot->weapon->attack_anim;
    if (!person || (kind != 1 && kind != 2)) return;
    person->attack_animation = kind == 1 ? ANIM_KNIFE_ATTACK : ANIM_GRENADE_ATTACK;
    person->attack_frame = 0;
}

// What one sees and hears of it.
static void ShowShot(ActionDef* action, WeaponSlot* slot, DCB* owner) {
    const WeaponDef* w = slot->weapon;
    PlayAnimationAndSound(action, slot, owner);
    if (!slot->sound_counter && owner) snd_Play3DAt(w->head_sound, owner->pose.position);
    if (const ActionDef* recoil = w->actions[WS_RECOIL]) AddFireSound(slot, recoil);
    Finish(action, slot, owner, WS_RECOIL);
    act_PushBackTank(action, owner);
}

void wpn_ShowShot(WeaponSlot* slot, DCB* owner) {
    ActionDef* action = slot->weapon->actions[WS_FIRE];
    if (!action) return;
    slot->state = WS_FIRE;
    slot->phase = PHASE_ENTERED;
    slot->countdown = 0;
    SwingArm(slot, owner);
    ShowShot(action, slot, owner);
}

void wpn_std_fire(ActionDef* action, WeaponSlot* slot, DCB* owner) {
    if (PhaseOf(slot) == PHASE_ENTERED && !wpn_CanFire(slot, owner)) {
        Finish(action, slot, owner, slot->next_state);
        slot->countdown = 0;
        return;
    }
    if (!IsDue(slot)) return PlayAnimationAndSound(action, slot, owner);
    const WeaponDef* w = slot->weapon;
    if (owner) {
        SwingArm(slot, owner);
        SendShot(slot, owner);
        SpendAmmo(slot, owner);
    }
    if (w->flags1 & WF_BURST) slot->burst = slot->burst ? static_cast<uint8_t>(slot->burst - 1) : 2;
    ShowShot(action, slot, owner);
}

static bool IsTriggerHeld() { return player_State.trigger_again || inp_IsActionHeld(ACTION_FIRE); }

static void AfterLastRound(WeaponSlot* slot, DCB* owner) {
    const WeaponDef* w = slot->weapon;
    int carried = wpn_GetAmmo(w->ammoclass, owner);
    bool fullClip = carried == UNLIMITED || carried >= int64_t{w->clipsize} * w->ammo_per_shot;
    if (fullClip && wpn_CanReload(slot, owner) && game_Options.auto_reload) {
        slot->next_state = WS_RELOAD;
        return;
    }
    slot->next_state = WS_EMPTY_IDLE;
    DropZoom(slot, owner);
    if (w->switchcategory >= 0) player_SelectFirst(w->switchcategory);
}

void wpn_std_recoil(ActionDef* action, WeaponSlot* slot, DCB* owner) {
    const WeaponDef* w = slot->weapon;
    bool loaded = w->clipsize == -1 || wpn_GetLoaded(slot, owner) > 0;
    PlayAnimationAndSound(action, slot, owner);
    bool timeless = !action->delaystart && !action->delay;
    bool again =
        IsLocal(owner) && slot->countdown <= 1 && loaded && w->flags1 & WF_AUTO && !slot->burst && IsTriggerHeld();
    if (PhaseOf(slot) == PHASE_DONE) {
        if (again && slot->next_state != WS_FIRE) player_PullTrigger();
        if (!timeless) return;
    }
    if (slot->countdown > 0) return;
    bool inView = IsLocal(owner) && (game_Options.show_gun & 1) && owner->mount_kind != MOUNT_GUNNER;
    if (!inView && PhaseOf(slot) != PHASE_DONE) act_SpawnParticle(action, slot, owner, EFFECT_LEFT_ALONE);
    slot->phase = PHASE_DONE;
    wpn_AddHeat(slot);
    if (IsLocal(owner) && !loaded) return AfterLastRound(slot, owner);   // at once, without the delay
    slot->countdown = action->delay;
    if (!IsLocal(owner)) return;
    slot->next_state = slot->burst ? WS_FIRE : WS_IDLE;
    if (again && !action->delay) player_PullTrigger();   // there will be no later moment
}

// --- Reload, empty, scope ----------------------------------------------------------------------------------------

static void AskForRounds(WeaponSlot* slot, DCB* owner) {
    slot->phase |= PHASE_RELOAD_ASKED;   // until the rounds are there, which may be at once
    int number = wpn_SlotNumber(slot->weapon);
    if (!IsLocal(owner)) {
        bool soldier = !(owner->flags & DCB_PLAYER);   // a player's own program tells
        if (soldier) net_Send(TO_REMOTE_PLAYERS, ReloadMessage{{dcb_HandleOf(owner), number}}, DELIVER_ONCE);
        return wpn_ReloadSlot(owner, number);
    }
    client_SendReloadRequest(owner, number);
    player_LowerForReload();
}

void wpn_std_reload(ActionDef* action, WeaponSlot* slot, DCB* owner) {
    if (slot->phase == PHASE_ENTERED && owner && CountsRounds(owner)) AskForRounds(slot, owner);
    PlayAnimationAndSound(action, slot, owner);
    if (!IsDue(slot)) return;
    Finish(action, slot, owner, WS_IDLE);
    slot->burst = 0;
}

static void PassTime(ActionDef* action, WeaponSlot* slot, DCB* owner, int next) {
    PlayAnimationAndSound(action, slot, owner);
    if (!IsDue(slot)) return;
    slot->countdown = action->delay;
    slot->next_state = next;
    slot->phase = PHASE_DONE;
}

void wpn_std_empty(ActionDef* action, WeaponSlot* slot, DCB* owner) { PassTime(action, slot, owner, WS_EMPTY_IDLE); }
void wpn_std_scopeup(ActionDef* action, WeaponSlot* slot, DCB* owner) {
    PassTime(action, slot, owner, slot->next_state);
}
void wpn_std_scopedown(ActionDef* action, WeaponSlot* slot, DCB* owner) {
    PassTime(action, slot, owner, slot->next_state);
}

void wpn_std_scopeup_map(ActionDef* action, WeaponSlot* slot, DCB* owner) {
    if (IsLocal(owner) && !game_Options.map_view) game_Options.map_view = 2;
    wpn_std_scopeup(action, slot, owner);
}
void wpn_std_scopedown_map(ActionDef* action, WeaponSlot* slot, DCB* owner) {
    if (IsLocal(owner)) game_Options.map_view = 0;
    wpn_std_scopedown(action, slot, owner);
}
void wpn_std_switchfrom_map(ActionDef* action, WeaponSlot* slot, DCB* owner) {
    if (IsLocal(owner)) game_Options.map_view = 0;
    wpn_std_switchfrom(action, slot, owner);
}

// --- Changing weapons --------------------------------------------------------------------------------------------

// The state must not end between two steps of the movement, whatever its action's delay is.
static void Wait(const ActionDef* action, WeaponSlot* slot) { slot->countdown = std::max(action->delay, 1); }

// It comes up as it will be held. Its last movement may have been broken off, as that of who has thrown something and
// then wanted another weapon: the next grenade would stay below the picture, and be there all at once.
static void ShowAtRest(const WeaponSlot* slot, const DCB* owner) {
    bool empty = slot->weapon->clipsize != -1 && !wpn_GetLoaded(slot, owner);
    ShowAnimation(slot, empty ? ANIM_WEAPON_EMPTY_IDLE : ANIM_WEAPON_IDLE);
}

void wpn_std_switchto(ActionDef* action, WeaponSlot* slot, DCB* owner) {
    if (PhaseOf(slot) == PHASE_ENTERED && IsLocal(owner)) ShowAtRest(slot, owner);
    bool begins = IsDue(slot);
    PlayAnimationAndSound(action, slot, owner);
    if (begins) {
        slot->raise = RAISE_LOWEST;
        slot->next_state = slot->prev_state;
        slot->phase = PHASE_DONE;
    }
    if (slot->phase != PHASE_DONE || slot->raise >= 1) return;
    slot->raise += RAISE_STEP;
    Wait(action, slot);
    if (slot->raise < 1) return;
    slot->raise = 0;
    slot->countdown = 0;
    if (IsLocal(owner)) wpn_SetCrosshair(slot, &slot->weapon->crosshair);
}

void wpn_std_switchfrom(ActionDef* action, WeaponSlot* slot, DCB* owner) {
    bool begins = IsDue(slot);
    PlayAnimationAndSound(action, slot, owner);
    WeaponSlot* asked = IsLocal(owner) ? player_State.asked : nullptr;
    if (begins) {
        slot->next_state = slot->prev_state;
        slot->phase = PHASE_DONE;
        act_PulseRegister(action);
        bool emplaced = asked && asked->weapon && (asked->weapon->flags1 | slot->weapon->flags1) & WF_EMPLACED;
        if (emplaced) slot->raise = RAISE_LOWEST - 1;
    }
    if (slot->phase != PHASE_DONE) return;
    if (slot->raise >= RAISE_LOWEST) {
        slot->raise -= RAISE_STEP;
        return Wait(action, slot);
    }
    slot->raise = 0;
    slot->countdown = 0;
    if (!asked || !asked->weapon) return;
    if (asked != slot && (slot->weapon->flags1 & WF_EMPLACED)) slot->owner = nullptr;
    wpn_StopEffects(slot);
    wpn_TakeInHand(owner, asked);
    wpn_RequestSwitchTo(asked);
    player_AnimateRaise(true);
    slot->raise = RAISE_LOWEST - 1;
}

void wpn_std_switchrank(ActionDef* action, WeaponSlot* slot, DCB* owner) {
    if (!IsDue(slot)) return PlayAnimationAndSound(action, slot, owner);
    WeaponSlot* asked = IsLocal(owner) ? player_State.asked : nullptr;
    if (asked && asked->weapon) {
        wpn_TakeInHand(owner, asked);
        asked->raise = 0;
        if (!(asked->weapon->flags1 & (WF_SCOPED | WF_SIGHTED))) player_LeaveZoom();
        wpn_SetCrosshair(asked, &asked->weapon->crosshair);
    }
    slot->countdown = action->delay;
    slot->next_state = WS_IDLE;
    slot->phase = PHASE_DONE;
}
