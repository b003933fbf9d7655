// What the player's commands do to the weapon: fire, throw, aim, change, reload.
#include "audio/game/sound.h"
#include "combat/player/aim/aim.h"
#include "combat/player/hands/select.h"
#include "combat/player/hands/view.h"
#include "combat/player/hands/zoom.h"
#include "combat/player/input/commands.h"
#include "combat/player/player.h"
#include "combat/rounds/explosions.h"
#include "combat/weapons/slots/guns.h"
#include "combat/weapons/slots/rounds.h"
#include "combat/weapons/states/actions.h"
#include "combat/weapons/states/states.h"
#include "core/text/format.h"
#include "core/text/textres.h"
#include "game/actions/actions.h"
#include "game/game.h"
#include "game/text/messages.h"
#include "hud/hud.h"
#include "hud/overlays/tips.h"
#include "input/input.h"
#include "input/recording.h"
#include "net/client/client.h"
#include "net/client/players.h"
#include "net/messages/combat.h"
#include "net/session/send.h"
#include "render/faces/faces.h"
#include "world/objects/dcb/life.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/sides.h"
#include <algorithm>
#include <utility>

static bool IsHoldingThrow() { return player_State.throw_start != 0; }

static void ShowLine(const char* key, const std::vector<TextArg>& args = {}) {
    const char* text = txt_FindLabelAll("Misc", key);
    if (text) hud_AddChatMessage(txt_Fill(text, args), /*colour=*/-1, LOG_TICKS);
}

// --- Fire --------------------------------------------------------------------------------------------------------

static bool MayFire() {
    return player_Weapon() && !player_State.binoculars && !client_State.cease_fire &&
           !(player_Local->flags & (DCB_HIDDEN | DCB_DEAD));
}

// Mission scripts ask which kinds of weapon they have tried, and forbid some.
static bool IsBlockedByScript(const WeaponDef* w) {
    if (w->category > 9) return false;
    player_State.fired_categories |= 1u << w->category;
    return player_State.blocked_categories >> w->category & 1;
}

// Null: their seat has nothing to fire.
static WeaponSlot* SlotToFire() {
    if (player_Local->mount_kind == MOUNT_DRIVER_ONLY) return nullptr;
    if (player_Local->mount_kind != MOUNT_DRIVER) return player_Slot();
    return wpn_CarriesGun(player_Local->mounted_on) ? player_Local->mounted_on->weapon : nullptr;
}

// A pack is not spent on a comrade whom it cannot bring back.
static bool KeepsMedicPack(const WeaponDef* w, WeaponSlot* slot) {
    const AmmoDef* ammo = ammo_GetDef(w->round_type);
    if (!ammo || ammo->kz_type != KZ_MEDIC) return false;
    ExplosionEvent touch{.kz_type = KZ_MEDIC, .ammo = ammo, .owner = player_Local};
    wpn_GetFireOrigin(&touch.pose, player_Local, slot);
    std::string lost;
    for (const PersonDcb* person : rounds_FindTouched(touch)) {
        if (person == player_Local || !AreComrades(player_Local, person)) continue;
        const ClientPlayerEntry* entry = client_FindPlayer(person);
        bool dead = person->flags & DCB_DEAD;
        if (dead ? entry && entry->countdown : person->health < dcb_GetMaxHealth(person)) return false;
        if (dead) lost = entry ? entry->DisplayName() : person->name;
    }
    if (!lost.empty()) ShowLine("STRMISC_CANTREVIVE", {text_Literal(lost)});
    return !lost.empty();
}

static void LookFierce() { face_Force(player_Local->face, FACE_ANGRY, /*changes=*/15); }

void player_PullTrigger() {
    player_State.trigger_again = false;
    const WeaponDef* w = player_Weapon();
    if (!MayFire() || IsBlockedByScript(w)) return;
    bool takesAim = player_IsViewThroughOptics() && !(player_Local->flags & DCB_NO_OPTICS);
    if (w->flags1 & WF_ONLY_FIRE_SCOPED && !takesAim) return;
    WeaponSlot* slot = SlotToFire();
    if (slot == player_Slot() && KeepsMedicPack(w, slot)) return;
    if (!wpn_RequestFireKey(slot)) return;
    if ((w->flags1 & WF_ONLY_FIRE_LOCKED) && !player_Aim.lock_target) slot->next_state = WS_EMPTY;
    LookFierce();
}

int player_GetThrowPower(int heldTicks) {
    static constexpr int TAP = 31, WIND_UP = 93, FULL = 255;
    if (heldTicks < TAP) return FULL;
    return std::clamp(std::min(heldTicks - TAP, WIND_UP) * FULL / WIND_UP, FULL / 10, FULL);
}

static bool IsThrown(const WeaponDef* w) { return w && w->flags1 & WF_POWER_THROW; }

// What is in hand, or is about to be.
static bool WillThrow() {
    const WeaponSlot* asked = player_State.asked;
    return IsThrown(asked && asked->weapon ? asked->weapon : player_Weapon());
}

static void BeginThrow() {
    if (IsHoldingThrow() || SlotToFire() != player_Slot()) return;
    player_State.throw_asked = !IsThrown(player_Weapon()) || !wpn_IsReady(player_Slot());
    if (player_State.throw_asked || IsBlockedByScript(player_Weapon())) return;
    player_State.throw_start = std::max(game_TickCount, 1);
}

void player_TickThrow() {
    if (!player_State.throw_asked) return;
    player_State.throw_asked = false;
    if (MayFire() && WillThrow()) BeginThrow();
}

bool player_HasJustDied() {
    int since = game_TickCount - player_Local->death_tick;
    return player_Local->flags & DCB_DEAD && since <= FALL_VIEW_TICKS + TICKS_PER_SECOND;
}

// A release without a running throw is nobody's.
static bool Fire() {
    if (inp_IsActionHeld(ACTION_FIRE)) {
        game_Session.kill_list = false;   // nobody fights behind it
        if (player_HasJustDied()) return true;
        if ((player_Local->flags & DCB_DEAD) || client_State.choosing_insertion)
            inp_ExecuteCommand(ACTION_RESPAWN);
        else if (MayFire() && WillThrow())
            BeginThrow();
        else
            player_PullTrigger();
        return true;
    }
    bool asked = std::exchange(player_State.throw_asked, false);
    int start = std::exchange(player_State.throw_start, 0);
    if (!start) return asked;
    if (MayFire() && wpn_RequestFire(player_Slot(), ACTION_THROW, player_GetThrowPower(game_TickCount - start)))
        LookFierce();
    return true;
}

// --- Aiming ------------------------------------------------------------------------------------------------------

// At a gun on a vehicle's turret the key changes between that gun and the vehicle's own. False: they sit at none.
static bool SwitchSeatWeapon() {
    const DCB* gun = player_Local->mounted_on;
    if (!gun || !obj_IsAttrib20NonVehicle(gun) || !(gun->item->attrib2 & ITEM2_ON_TURRET)) return false;
    bool hasVehicles = gun->gun.view_flags & SLOT_OF_PARENT;
    if (hasVehicles || (obj_IsVehicle(gun->parent) && wpn_CarriesGun(gun->parent)))
        net_SendToServer(SeatWeaponRequest{!hasVehicles});
    return true;
}

static void ToggleScope() {
    const WeaponSlot* slot = player_Slot();
    if (slot && SwitchSeatWeapon()) return;
    if (slot && slot->state != WS_RELOAD && slot->state != WS_SWITCH_FROM) player_ToggleZoom();
}

static void ToggleBinoculars() {
    LocalPlayer& p = player_State;
    if (IsHoldingThrow() || (p.zoomed && player_Local->mount_kind == MOUNT_GUNNER)) return;
    p.binoculars_asked = !p.binoculars_asked;
}

// Some scopes do not bear it: they come down for it, and up again after it.
static void ToggleNightVision() {
    LocalPlayer& p = player_State;
    if (p.night_vision) {
        p.night_vision = false;
        if (std::exchange(p.zoom_dropped_for_night_vision, false)) player_ToggleZoom();
    } else {
        bool drops = player_GetScopedZoom() && player_IsInsetWeapon();
        if (drops) player_ToggleZoom();
        p.zoom_dropped_for_night_vision = drops;
        p.night_vision = true;
    }
    snd_Play2D(p.night_vision ? snd_Named.night_vision_on : snd_Named.night_vision_off);
    mrclippy_OnEvent(p.night_vision ? TIP_NIGHT_VISION_ON : TIP_NIGHT_VISION_OFF);
}

static void SetScopeScale(int value, bool less) {
    int scale = value ? value : game_Options.scope_scale + (less ? -16 : 16);
    game_Options.scope_scale = std::clamp(scale, 128, 511);
    ShowLine("STRMISC_SCOPESCALE", {game_Options.scope_scale});
}

// --- Weapons in hand -----------------------------------------------------------------------------------------------

static bool HasFreeHands() { return !player_State.binoculars && !IsHoldingThrow(); }

// In the next tick, where the weapon in hand still moves and a key would be forgotten. A recording has the repeats.
static bool AskAgain(int command) { return rec_IsPlaying() || inp_QueueAction(command); }

static void Reload() {
    const WeaponDef* w = player_Weapon();
    if (player_State.binoculars || !w || w->clipsize == -1) return;
    WeaponSlot* slot = player_Slot();
    if (wpn_GetLoaded(slot, player_Local) == w->clipsize || !wpn_CanReload(slot, player_Local)) return;
    bool fires = slot->state == WS_FIRE || slot->state == WS_RECOIL;   // the shot decides what follows it
    if (!fires || !AskAgain(ACTION_RELOAD)) wpn_RequestReload(slot);
}

// The wheel turns the scope's magnification while one looks through it.
static void Cycle(int command) {
    int direction = command == ACTION_CYCLE_PREVIOUS ? 1 : -1;
    const WeaponDef* w = player_Weapon();
    if (!w || !HasFreeHands()) return;
    if (w->mag_max && w->mag_min != w->mag_max && player_IsViewThroughOptics())
        player_StepMagnification(2 * direction);
    else if (!player_CycleWeapon(direction))
        AskAgain(command);
}

// The marked weapon, as long as its key is held.
static void HoldSpecialWeapon(int kind) {
    LocalPlayer& p = player_State;
    WeaponSlot* current = player_Slot();
    if (!current) return;
    bool busy = current->state == WS_RELOAD || (!kind && current->state == WS_SWITCH_TO);
    if (busy) {
        inp_QueueAction(ACTION_SPECIAL_WEAPON, /*value=*/0, kind);
    } else if (kind) {
        bool free = player_Local->mount_kind == MOUNT_NONE || player_Local->mount_kind == MOUNT_PASSENGER;
        if (!p.special || p.saved || !free || current == p.special) return;
        p.saved = current;
        if (!player_SelectSlot(p.special)) p.saved = nullptr;
        p.binoculars_asked = false;
    } else if (WeaponSlot* back = std::exchange(p.saved, nullptr); back && player_Local->mount_kind != MOUNT_GUNNER) {
        if (back->weapon && !player_SelectSlot(back)) player_SelectCategory(wpn_SlotNumber(back->weapon->category, 0));
        p.binoculars_asked = false;
    }
}

// --- Words that the program does not tell anybody ------------------------------------------------------------------

static bool HandleHidden(int command) {
    PersonDcb* player = player_Local;
    switch (command) {
    case ACTION_RESET_AMMO:
        player_ResetAmmo(player);
        return true;
    case ACTION_UNLIMITED_AMMO:
        player_ToggleUnlimitedAmmo();
        if (game_Flags & GAME_UNLIMITED_AMMO) ShowLine("STRMISC_INFAMMO");
        return true;
    case ACTION_FULL_HEALTH:
        player->health = 0x4000;
        return true;
    case ACTION_HIDDEN_TOGGLE:
        game_Flags ^= GAME_HIDDEN_TOGGLE;
        return true;
    case ACTION_FULL_MANA:
        player->mana = 8192;
        return true;
    default:
        return false;
    }
}

bool player_HandleWeaponCommand(int command, int value, int b, int negate) {
    LocalPlayer& p = player_State;
    if (command >= ACTION_WEAPONS && command <= ACTION_WEAPONS + 10) {
        bool waits = HasFreeHands() && !player_SelectCategory(wpn_SlotNumber(command - ACTION_WEAPONS, 0));
        if (waits) AskAgain(command);
        return true;
    }
    switch (command) {
    case ACTION_FIRE:
        return Fire();
    case ACTION_TOGGLE_SCOPE:
        ToggleScope();
        break;
    case ACTION_BINOCULARS:
        ToggleBinoculars();
        break;
    case ACTION_NIGHT_VISION:
        ToggleNightVision();
        break;
    case ACTION_NVG_GAIN_UP:
        p.night_vision_gain = std::min(p.night_vision_gain + 1, 4);
        break;
    case ACTION_NVG_GAIN_DOWN:
        p.night_vision_gain = std::max(p.night_vision_gain - 1, 0);
        break;
    case ACTION_SCOPE_SCALE:
        SetScopeScale(value, negate);
        break;
    case ACTION_MAGNIFICATION:
        player_StepMagnification(negate ? -2 : 2);
        break;
    case ACTION_SIGHTS_DOT:
        p.sights_dot = (p.sights_dot + 1) % 3;
        break;
    case ACTION_ZERO_UP:
        player_StepZero(1);
        break;
    case ACTION_ZERO_DOWN:
        player_StepZero(-1);
        break;
    case ACTION_RELOAD:
        Reload();
        break;
    case ACTION_CYCLE_PREVIOUS:
    case ACTION_CYCLE_NEXT:
        Cycle(command);
        break;
    case ACTION_SPECIAL_WEAPON:
        HoldSpecialWeapon(b);
        break;

    case ACTION_CROSSHAIR:
        game_Options.crosshair ^= 1;
        break;
    case ACTION_HIDE_GUN:
        cfg_Settings.showgun = game_Options.show_gun = (game_Options.show_gun + 1) & 3;
        break;
    case ACTION_HUD_DETAIL:
        cfg_Settings.hud_detail = game_Options.hud_detail = (game_Options.hud_detail + 1) % 4;
        hud_ApplyDeclutterLevel(game_Options.hud_detail);
        break;
    case ACTION_MAP:
        inp_ToggleMapView();
        break;
    case ACTION_THROW:
        break;
    default:
        return HandleHidden(command);
    }
    return true;
}

void player_RunAction(DCB* object, WeaponSlot* slot, ActionDef* action) {
    (action->function && slot ? action->function : act_RunDefault)(action, slot, object);
}
