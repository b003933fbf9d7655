#include "combat/player/hands/select.h"
#include "audio/game/sound.h"
#include "combat/player/hands/view.h"
#include "combat/player/hands/zoom.h"
#include "combat/player/input/commands.h"
#include "combat/player/player.h"
#include "combat/weapons/slots/carried.h"
#include "combat/weapons/slots/rounds.h"
#include "combat/weapons/states/states.h"
#include "core/log/assert.h"
#include "game/actions/actions.h"
#include "game/game.h"
#include "net/client/requests.h"
#include "world/objects/dcb/pools.h"
#include <utility>

static bool MaySelect(const WeaponSlot& slot) { return slot.weapon && !(slot.weapon->flags2 & WF2_NO_SELECT); }

// Guns are shown even when they are empty; a grenade that is gone is not.
static bool IsWorthTaking(const WeaponSlot& slot) {
    if (!MaySelect(slot)) return false;
    bool gun = slot.weapon->weapon_class == WC_PRIMARY || slot.weapon->weapon_class == WC_SECONDARY;
    return gun || wpn_HasAnyAmmo(&slot, player_Local);
}

// Somebody at the wheel, or at a gun, has no hand for it.
static bool HasHandsFull() {
    int seat = player_Local->mount_kind;
    return seat == MOUNT_DRIVER || seat == MOUNT_GUNNER || seat == MOUNT_DRIVER_ONLY;
}

static bool TakeUp(int number) {
    WeaponSlot* slot = &player_State.slots[number];
    player_State.selected = number;
    player_State.asked = slot;
    wpn_TakeInHand(player_Local, slot);
    player_State.zoom_dropped_for_night_vision = false;
    return true;
}

bool player_SetCurrentSlot(int number) {
    const WeaponSlot* slots = player_State.slots;
    if (!player_Local || !slots) return false;
    if (number >= 0 && number < WEAPON_SLOTS) {
        if (MaySelect(slots[number])) return TakeUp(number);
        int first = number / RANKS * RANKS;
        for (int i = first; i < first + RANKS; ++i)
            if (MaySelect(slots[i])) return TakeUp(i);
    }
    for (int i = 0; i < WEAPON_SLOTS; ++i)
        if (MaySelect(slots[i])) return TakeUp(i);
    return false;
}

// False: the weapon in hand cannot be put away now, and everything stays as it was.
static bool BeginsToChange(WeaponSlot* current, WeaponSlot* to) {
    if (to->weapon == current->weapon) {
        if (!player_State.raise.running) wpn_RequestSwitchRank(current);
        return true;
    }
    if (current->state == WS_SWITCH_FROM) return true;   // another one comes up
    if (!wpn_RequestSwitchFrom(current) || current->next_state != WS_SWITCH_FROM) return false;
    player_AnimateRaise(false);
    return true;
}

void player_PrepareAim(WeaponSlot* slot) {
    LocalPlayer& p = player_State;
    const WeaponDef* w = slot->weapon;
    p.elevation = w->flags1 & WF_ABSORB_PITCH ? player_GetElevationRange(slot) : 0;
    if (w->flags1 & WF_ABSORB_PITCH) player_Local->pose.pitch = 0;
    if (w->flags1 & WF_SCOPED && w->mag_max)
        slot->magnification = wpn_ClampMagnification(w, player_Local, slot->magnification);
    p.zoom_dropped_for_night_vision = false;
    if (w->flags1 & WF_FORCE_CROUCH) client_SendPlayerCommand(ACTION_CROUCH);

    bool aims = w->flags1 & (WF_SCOPED | WF_SIGHTED);
    p.animated = aims || w->flags1 & WF_HAND_GUN_UP ? slot : nullptr;
    if (w->flags1 & WF_FORCE_SCOPED) p.zoomed = true;
    if (aims && p.zoomed) {
        p.zoom.slot = slot;
        pose_Start(&p.zoom, 1, w->pos_copy, w->tpos);
        p.zoom_pending = true;
        p.at_hip = false;
    }
    player_UpdateMuzzleTransform();
}

bool player_SelectWeapon(WeaponSlot* slot) {
    if (!slot || !slot->weapon || !player_Slot() || !player_Weapon()) return false;
    LocalPlayer& p = player_State;
    bool other = slot->weapon != player_Weapon();
    WeaponSlot* before = std::exchange(p.asked, slot);
    if (!BeginsToChange(player_Slot(), slot)) {
        p.asked = before;
        return false;
    }
    if (other) {
        player_ResetZoom();
        p.trigger_again = false;
    }
    player_PrepareAim(slot);
    return true;
}

bool player_SelectSlot(WeaponSlot* slot) {
    if (!slot || !slot->weapon) {
        snd_Play2D(snd_Named.no_weapon);
        return false;
    }
    if (!player_SelectWeapon(slot)) return false;
    player_State.selected = wpn_SlotNumber(slot->weapon);
    return true;
}

// May the weapon in hand be put away for one of this category?
static bool IsBusy(const WeaponSlot* slot, int category) {
    bool same = slot->weapon->category == category;
    return slot->state == WS_FIRE || (slot->state == WS_RELOAD && same) || (slot->state == WS_RECOIL && !same);
}

bool player_SelectCategory(int number) {
    if (!player_Local || !player_State.slots || number < 0 || number >= WEAPON_SLOTS || HasHandsFull()) return true;
    player_State.throw_start = 0;
    player_State.throw_asked = false;
    int category = number / RANKS;
    const WeaponDef* current = player_Weapon();
    if (player_Local->flags & (DCB_HIDDEN | DCB_DEAD) && current) return true;
    if (current && IsBusy(player_Slot(), category)) return false;
    player_ResetZoom();
    if (!current) {
        if (!player_SetCurrentSlot(number)) return true;
        current = player_Weapon();
    }
    if (player_Local->flags & (DCB_HIDDEN | DCB_DEAD)) return true;

    WeaponSlot* ranks = &player_State.slots[category * RANKS];
    int from = current->category == category ? current->rank : 0;
    if (current->category != category && IsWorthTaking(player_State.slots[number]))
        return player_SelectSlot(&player_State.slots[number]);
    for (int rank = (from + 1) % RANKS; rank != from; rank = (rank + 1) % RANKS)
        if (IsWorthTaking(ranks[rank])) return player_SelectSlot(&ranks[rank]);
    snd_Play2D(snd_Named.no_weapon);
    return true;
}

void player_SelectFirst(int category) {
    for (int rank = 0; rank < RANKS; ++rank)
        if (WeaponSlot& slot = player_State.slots[wpn_SlotNumber(category, rank)]; IsWorthTaking(slot)) {
            player_SelectSlot(&slot);
            return;
        }
}

bool player_CycleWeapon(int direction) {
    ASSERT(direction == 1 || direction == -1);
    const WeaponDef* current = player_Weapon();
    if (!current || HasHandsFull() || player_Local->flags & (DCB_HIDDEN | DCB_DEAD)) return true;
    int start = wpn_SlotNumber(player_State.asked && player_State.asked->weapon ? player_State.asked->weapon : current);
    for (int i = (start + direction + WEAPON_SLOTS) % WEAPON_SLOTS; i != start;
         i = (i + direction + WEAPON_SLOTS) % WEAPON_SLOTS) {
        WeaponSlot& slot = player_State.slots[i];
        if (!MaySelect(slot) || !wpn_HasAnyAmmo(&slot, player_Local)) continue;
        return !IsBusy(player_Slot(), slot.weapon->category) && player_SelectSlot(&slot);
    }
    return true;
}

// --- Rounds ------------------------------------------------------------------------------------------------------

void player_EmptyClips(PersonDcb* person) {
    if (WeaponSlot* slots = wpn_SlotsOf(person)) wpn_EmptyClips(slots, person);
}

void player_ResetAmmo(PersonDcb* person) {
    if (WeaponSlot* slots = wpn_SlotsOf(person)) wpn_GiveLoadoutRounds(slots, person, /*packedLoadout=*/{});
}

void player_ToggleUnlimitedAmmo() {
    game_Flags ^= GAME_UNLIMITED_AMMO;
    player_ResetAmmo(player_Local);
}
