// The weapon in somebody's hands runs through states: idle, fire, recoil, reload and so on. Each has an action of its
// definition whose function is called every tick; the action's delays set the time, its sounds and particles show it.
// wpn_TickAll once per tick of the game loop, unless paused. Requests of players and computer soldiers set what
// follows; a shot leaves through client_SendFireRequest.
#pragma once
#include "core/math/fixed.h"

struct ActionDef;
struct DCB;
struct HudImage;
struct WeaponSlot;

enum SlotPhase : uint8_t {
    PHASE_ENTERED = 1,   // nothing of the state has been shown yet
    PHASE_RUNNING = 2,
    PHASE_DONE = 4,   // waits for its countdown, then the next state follows
    PHASE_CHAINED = 0x40,
    PHASE_RELOAD_ASKED = 0x80,   // beside the others
};

enum SlotViewFlag : uint8_t {
    SLOT_AIMED = 0x1,          // the next shot goes where last_muzzle, last_yaw and last_pitch say
    SLOT_FIRST_PERSON = 0x2,   // this tick
    SLOT_OF_PARENT = 0x8,      // the state belongs to the parent vehicle
    SLOT_FIXED_MUZZLE = 0x10,
};

inline constexpr int RAISE_LOWEST = -900;   // of WeaponSlot::raise: out of sight; 0 is held ready
inline constexpr int HEAT_FULL = 0xFFFF;    // above it a weapon does not fire

void wpn_TickAll();
void wpn_UpdateSlot(WeaponSlot* slot, DCB* owner);
void wpn_ShowShot(WeaponSlot* slot, DCB* owner);   // that another program has fired: no round, and none is spent

// True: the request was accepted. `input` is the command that asks, for automatic weapons that ask again by themselves.
bool wpn_RequestFire(WeaponSlot* slot, int input, int value);
bool wpn_RequestFireKey(WeaponSlot* slot);
bool wpn_IsReady(const WeaponSlot* slot);   // would a shot be accepted now?
void wpn_RequestReload(WeaponSlot* slot);
void wpn_RequestScopeUp(WeaponSlot* slot);
void wpn_RequestScopeDown(WeaponSlot* slot);
void wpn_RequestSwitchTo(WeaponSlot* slot);
bool wpn_RequestSwitchFrom(WeaponSlot* slot);
void wpn_RequestSwitchRank(WeaponSlot* slot);
bool wpn_IsChanging(const WeaponSlot* slot);   // on its way into the hands or out of them
void wpn_EndChange(WeaponSlot* slot);          // at once: the hands have something else to do

bool wpn_CanFire(WeaponSlot* slot, DCB* owner);   // if not, it also decides what the weapon does instead
int wpn_GetHeatLevel(const WeaponSlot* slot);     // 0 to a little more than 0xFFFF
void wpn_SetCrosshair(WeaponSlot* slot, HudImage* image);

// The functions of the actions, by the names that "weapon.def" gives.
void wpn_std_idle(ActionDef* action, WeaponSlot* slot, DCB* owner);
void wpn_std_emptyidle(ActionDef* action, WeaponSlot* slot, DCB* owner);
void wpn_std_fire(ActionDef* action, WeaponSlot* slot, DCB* owner);
void wpn_std_recoil(ActionDef* action, WeaponSlot* slot, DCB* owner);
void wpn_std_reload(ActionDef* action, WeaponSlot* slot, DCB* owner);
void wpn_std_empty(ActionDef* action, WeaponSlot* slot, DCB* owner);
void wpn_std_switchto(ActionDef* action, WeaponSlot* slot, DCB* owner);
void wpn_std_switchfrom(ActionDef* action, WeaponSlot* slot, DCB* owner);
void wpn_std_switchrank(ActionDef* action, WeaponSlot* slot, DCB* owner);
void wpn_std_scopeup(ActionDef* action, WeaponSlot* slot, DCB* owner);
void wpn_std_scopeup_map(ActionDef* action, WeaponSlot* slot, DCB* owner);
void wpn_std_scopedown(ActionDef* action, WeaponSlot* slot, DCB* owner);
void wpn_std_scopedown_map(ActionDef* action, WeaponSlot* slot, DCB* owner);
void wpn_std_switchfrom_map(ActionDef* action, WeaponSlot* slot, DCB* owner);
