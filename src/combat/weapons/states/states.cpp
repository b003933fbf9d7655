#include "combat/weapons/states/states.h"
#include "audio/game/loops.h"
#include "audio/game/sound.h"
#include "combat/player/hands/zoom.h"
#include "combat/player/player.h"
#include "combat/weapons/classes/charattr.h"
#include "combat/weapons/defs/weapondef.h"
#include "combat/weapons/slots/rounds.h"
#include "combat/weapons/slots/slots.h"
#include "combat/weapons/states/actions.h"
#include "game/actions/actions.h"
#include "game/game.h"
#include "game/role.h"
#include "world/env/environment.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/seats/seats.h"
#include "world/sim/view/camera.h"
#include <algorithm>

static constexpr int FIRE_LOOP_KEY = 30;   // none that a vehicle's own loops have

// The request for a reload lies beside the phase.
static int PhaseOf(const WeaponSlot* slot) { return slot->phase & ~PHASE_RELOAD_ASKED; }
static bool MayLeave(const WeaponSlot* slot) {
    return PhaseOf(slot) == 0 || PhaseOf(slot) == PHASE_DONE || PhaseOf(slot) == PHASE_CHAINED;
}

int wpn_GetHeatLevel(const WeaponSlot* slot) {
    const WeaponDef* w = slot->weapon;
    return w && w->heat_per_shot && game_TickCount < slot->overheat_end
               ? (slot->overheat_end - game_TickCount) * w->heat_cool
               : 0;
}

void wpn_SetCrosshair(WeaponSlot* slot, HudImage* image) { slot->crosshair = image; }

// --- Requests --------------------------------------------------------------------------------------------------

bool wpn_RequestFire(WeaponSlot* slot, int, int value) {
    if (!slot || !slot->weapon) return false;
    slot->gun_index = static_cast<uint8_t>(value);
    bool automatic = slot->weapon->flags1 & WF_AUTO;
    switch (slot->state) {
    case WS_IDLE:
        slot->next_state = WS_FIRE;
        return true;
    case WS_EMPTY_IDLE:
        slot->next_state = WS_EMPTY;
        return !automatic;
    case WS_RECOIL:
    case WS_SCOPE_UP:
    case WS_SCOPE_DOWN:
        if (automatic) slot->next_state = WS_FIRE;
        return automatic;
    case WS_FIRE:
        // It asks again once this shot is out.
        if (automatic && slot->owner == player_Local) player_State.trigger_again = true;
        return automatic;
    default:
        return false;
    }
}

bool wpn_RequestFireKey(WeaponSlot* slot) { return wpn_RequestFire(slot, ACTION_FIRE, 0); }

bool wpn_IsReady(const WeaponSlot* slot) {
    if (!slot || !slot->weapon) return false;
    if (slot->state == WS_IDLE) return true;
    return slot->weapon->flags1 & WF_AUTO && (slot->state == WS_FIRE || slot->state == WS_RECOIL ||
                                              slot->state == WS_SCOPE_UP || slot->state == WS_SCOPE_DOWN);
}

void wpn_RequestReload(WeaponSlot* slot) {
    if (slot->phase & PHASE_RELOAD_ASKED || slot->state == WS_RELOAD) return;
    if (slot->next_state == WS_IDLE || slot->next_state == WS_EMPTY_IDLE || slot->next_state == WS_OVERHEATED)
        slot->next_state = WS_RELOAD;
}

static void RequestState(WeaponSlot* slot, int state) {
    if (slot->state == state) return;
    bool free = PhaseOf(slot) == 0 || PhaseOf(slot) == PHASE_DONE;
    slot->next_state = free ? state : WS_IDLE;
}
void wpn_RequestScopeUp(WeaponSlot* slot) { RequestState(slot, WS_SCOPE_UP); }
void wpn_RequestScopeDown(WeaponSlot* slot) { RequestState(slot, WS_SCOPE_DOWN); }
void wpn_RequestSwitchTo(WeaponSlot* slot) { RequestState(slot, WS_SWITCH_TO); }

static bool IsChange(int state) { return state == WS_SWITCH_TO || state == WS_SWITCH_FROM; }

// The hand that has thrown or placed something is empty, and fetches the next one from below the picture. Who wants
// another weapon meanwhile does not wait for that ...
static bool FetchesNext(const WeaponSlot* slot) {
    return slot->state == WS_RELOAD && slot->weapon->flags1 & WF_NO_CLIPS_NO_DRAW;
}

// ... and puts away only what is there: nothing, or a grenade that has come halfway up.
static int HeightOf(const WeaponSlot* slot) {
    if (!(slot->weapon->flags1 & WF_NO_CLIPS_NO_DRAW)) return 0;
    if (!FetchesNext(slot)) return wpn_GetLoaded(slot, slot->owner) ? 0 : RAISE_LOWEST;
    const ActionDef* reload = slot->weapon->actions[WS_RELOAD];
    int time = reload ? reload->delaystart + reload->delay : 0;
    return time ? RAISE_LOWEST * std::min(slot->countdown, time) / time : 0;
}

bool wpn_RequestSwitchFrom(WeaponSlot* slot) {
    if (IsChange(slot->state)) return false;
    slot->next_state = WS_IDLE;
    if (!MayLeave(slot)) {
        if (!FetchesNext(slot)) return true;
        slot->phase = PHASE_DONE;
    }
    slot->raise = static_cast<int16_t>(HeightOf(slot));
    slot->countdown = 0;
    slot->burst = 0;
    slot->next_state = WS_SWITCH_FROM;
    slot->prev_state = slot->state = WS_IDLE;
    return true;
}

bool wpn_IsChanging(const WeaponSlot* slot) { return IsChange(slot->state) || IsChange(slot->next_state); }

void wpn_EndChange(WeaponSlot* slot) {
    if (!wpn_IsChanging(slot)) return;
    slot->state = slot->next_state = WS_IDLE;
    slot->phase = PHASE_DONE;
    slot->countdown = slot->raise = 0;
}

void wpn_RequestSwitchRank(WeaponSlot* slot) {
    if (slot->state == WS_SWITCH_RANK) return;
    slot->next_state = WS_IDLE;
    if (!MayLeave(slot)) return;
    slot->countdown = 0;
    slot->next_state = WS_SWITCH_RANK;
}

// --- The fire check --------------------------------------------------------------------------------------------

static bool Refuse(WeaponSlot* slot, int next) {
    slot->next_state = next;
    return false;
}

bool wpn_CanFire(WeaponSlot* slot, DCB* owner) {
    if (!slot || !slot->weapon) return false;
    const WeaponDef* w = slot->weapon;
    if (owner) {
        if (owner->mounted_on && obj_IsRadarVisible(owner->mounted_on)) return false;
        const PersonDcb* person = dcb_AsPerson(owner);
        Fixed head = owner->pose.position.z + (person ? person->eye_offset.z : 0);
        bool under = envState.waterLevel && head < envState.waterLevel;
        if ((under || owner->flags & DCB_IN_WATER) && !(w->flags1 & WF_WHILE_SWIMMING))
            return Refuse(slot, WS_EMPTY_IDLE);
        if (under && !(w->flags1 & WF_UNDERWATER)) return Refuse(slot, WS_EMPTY_IDLE);
    }
    if (w->clipsize != -1) {
        if (wpn_GetLoaded(slot, owner)) return true;
        return Refuse(slot, wpn_CanReload(slot, owner) ? WS_RECOIL : WS_EMPTY_IDLE);
    }
    int carried = wpn_GetAmmo(w->ammoclass, owner);
    if (game_Flags & GAME_UNLIMITED_AMMO || carried < 0 || carried >= w->ammo_per_shot) return true;
    return Refuse(slot, WS_EMPTY_IDLE);
}

// --- One tick --------------------------------------------------------------------------------------------------

static ActionDef* ActionOf(const WeaponSlot* slot) { return slot->weapon->actions[static_cast<size_t>(slot->state)]; }

static void RunAction(WeaponSlot* slot, DCB* owner) {
    ActionDef* action = ActionOf(slot);
    if (action && action->function) action->function(action, slot, owner);
}

static void CoolDown(WeaponSlot* slot, DCB* owner) {
    if (!slot->overheat_end) return;
    if (game_TickCount >= slot->overheat_end || wpn_IsQuenched(slot, owner)) slot->overheat_end = 0;
    if (wpn_GetHeatLevel(slot) > HEAT_FULL && slot->next_state == WS_FIRE) slot->next_state = WS_EMPTY;
    wpn_ShowHeat(slot, owner);
}

static void FadeFireSound(WeaponSlot* slot, DCB* owner) {
    if (!slot->sound_counter) return;
    --slot->sound_counter;
    if ((slot->sound_counter == 0 || slot->state == WS_IDLE) && slot->state != WS_RELOAD) {
        slot->sound_counter = 0;
        if (owner) snd_Play3DAt(slot->weapon->trailoff_sound, owner->pose.position);
    }
    bool looping = slot->sound_counter && slot->weapon->fireloop_sound && slot->state != WS_IDLE;
    DCB* source = slot->mount ? slot->mount : owner;
    if (looping && source)
        snd_LoopObjectSound(source, slot->weapon->fireloop_sound, source->pose.position, FIRE_LOOP_KEY,
                            /*holdTicks=*/slot->sound_counter, LOOP_PITCH_UNCHANGED, LOOP_VOLUME_FULL,
                            &source->velocity,
                            /*divisor=*/0);
}

static bool IsFirstPerson(const WeaponSlot* slot, const DCB* owner) {
    return owner && owner == player_Local && slot->weapon->gfx1 && slot->weapon->anim && cam_View.mode == CAMERA_EYES;
}

static void Enter(WeaponSlot* slot, DCB* owner) {
    int old = PhaseOf(slot);
    if (!IsChange(slot->state)) slot->prev_state = slot->state;
    slot->state = slot->next_state;
    slot->next_state = WS_IDLE;
    const ActionDef* action = ActionOf(slot);
    slot->countdown = action ? action->delaystart : 0;
    slot->phase = PHASE_ENTERED;
    RunAction(slot, owner);
    if (old == PHASE_CHAINED) slot->phase = PHASE_CHAINED;
}

static void Schedule(WeaponSlot* slot, DCB* owner) {
    const ActionDef* action = ActionOf(slot);
    if (slot->countdown == 0 && slot->state == WS_IDLE && slot->next_state == WS_IDLE && action)
        slot->countdown = action->delay + action->delaystart;
    if (slot->state == WS_IDLE && slot->next_state != WS_IDLE) {
        slot->countdown = 0;
    } else if (slot->countdown > 0) {
        --slot->countdown;
        return RunAction(slot, owner);
    }
    if (slot->state == WS_RELOAD && slot->next_state == WS_IDLE && owner == player_Local) player_RaiseAfterReload();
    if (slot->next_state != slot->state && MayLeave(slot))
        Enter(slot, owner);
    else
        RunAction(slot, owner);
}

// A class that reloads faster takes a second step in some ticks, so that animation and sounds keep pace.
static bool ReloadGainsAStep(const WeaponSlot* slot, const DCB* owner) {
    constexpr int PERIOD = 64;   // ticks
    if (slot->state != WS_RELOAD || slot->countdown == 0) return false;
    int time = std::clamp(charattr_Lower(owner, CHAR_RELOAD_MUTE, PERIOD), PERIOD / 2, PERIOD);
    int gained = PERIOD - time;   // in every `time` ticks
    return game_TickCount % time * gained % time < gained;
}

void wpn_UpdateSlot(WeaponSlot* slot, DCB* owner) {
    if (!slot->weapon || slot->weapon->flags2 & WF2_NO_SELECT) return;
    if (IsFirstPerson(slot, owner)) slot->view_flags |= SLOT_FIRST_PERSON;
    wpn_MoveMuzzleEffect(slot, owner);
    CoolDown(slot, owner);
    FadeFireSound(slot, owner);
    Schedule(slot, owner);
    if (ReloadGainsAStep(slot, owner)) Schedule(slot, owner);
    slot->view_flags &= ~SLOT_FIRST_PERSON;
}

void wpn_TickAll() {
    for (PersonDcb& person : dcb_People())
        if (person.item_index && person.weapon) wpn_UpdateSlot(person.weapon, &person);
    for (VehicleDcb& gun : dcb_Moving())
        if (gun.item_index && gun.item && gun.item->attrib & ITEM_EWEAP && !gun.driver && gun.weapon &&
            gun.weapon->overheat_end)
            wpn_UpdateSlot(gun.weapon, &gun);
}
