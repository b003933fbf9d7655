#include "combat/weapons/slots/slots.h"
#include "combat/player/player.h"
#include "combat/weapons/classes/charattr.h"
#include "combat/weapons/slots/rounds.h"
#include "core/log/log.h"
#include "game/game.h"
#include "game/role.h"
#include "server/slots/slots.h"
#include "world/objects/dcb/pools.h"
#include <algorithm>
#include <span>

static constexpr Fixed NEAREST_PARALLAX = 100 * FIXED_ONE;
static constexpr int PRIMARY = 3;   // a category

WeaponDef* wpn_InHand(const DCB* owner) { return owner && owner->weapon ? owner->weapon->weapon : nullptr; }

void wpn_TakeInHand(DCB* owner, WeaponSlot* slot) {
    owner->weapon = slot;
    owner->weapon_id = static_cast<uint8_t>(wpn_IndexOfDef(slot ? slot->weapon : nullptr));
}

WeaponSlot* wpn_SlotsOf(const DCB* owner) {
    WeaponSlot* kept = server_GetSlotWeapons(owner);
    return kept || owner != player_Local ? kept : player_State.slots;
}

static int LowestMagnification(const WeaponDef* weapon, const DCB* owner) {
    const PersonDcb* person = owner ? dcb_AsPerson(owner) : nullptr;
    bool fixed = person && person->character_class == CHARACTER_SNIPER && weapon->category == PRIMARY &&
                 !game_Options.free_sniper_zoom;
    return fixed ? weapon->mag_max : weapon->mag_min;
}

// Weapons without a scope have a lowest above their highest: that one wins.
int wpn_ClampMagnification(const WeaponDef* weapon, const DCB* owner, int magnification) {
    return std::min(std::max(magnification, LowestMagnification(weapon, owner)), weapon->mag_max);
}

Angle wpn_GetParallax(const WeaponDef* weapon, int zeroIndex) {
    if (!weapon->parallax) return 0;
    int64_t distance = int64_t{zeroIndex} * weapon->zero_step * 65536;
    return math_FixedAtan2(weapon->parallax,
                           static_cast<Fixed>(std::clamp<int64_t>(distance, NEAREST_PARALLAX, INT32_MAX)));
}

void wpn_InitSlot(WeaponSlot* slot, WeaponDef* weapon, DCB* owner) {
    *slot = {.weapon = weapon, .owner = owner};
    if (!weapon) return;
    int index = weapon->zero_step ? static_cast<int16_t>(weapon->zero_default / weapon->zero_step) : 0;
    slot->zero_index = static_cast<int16_t>(index);
    if (weapon->flags1 & (WF_SCOPED | WF_SIGHTED))
        slot->zero_elevation = weapon->zero_table[static_cast<size_t>(std::clamp(index, 0, ZERO_STEPS - 1))];
    slot->magnification = wpn_ClampMagnification(weapon, owner, weapon->mag_default);
    slot->parallax = wpn_GetParallax(weapon, index);
}

void wpn_ClearSlots(WeaponSlot* slots, DCB* owner) {
    for (WeaponSlot& slot : std::span(slots, WEAPON_SLOTS)) wpn_InitSlot(&slot, /*weapon=*/nullptr, owner);
}

WeaponSlot* wpn_InitSlotForDef(WeaponSlot* slots, WeaponDef* weapon, DCB* owner) {
    WeaponSlot* slot = &slots[wpn_SlotNumber(weapon)];
    if (slot->weapon && slot->weapon != weapon) return nullptr;
    wpn_InitSlot(slot, weapon, owner);
    return slot;
}

WeaponSlot* wpn_FindSlotByDef(const WeaponDef* weapon, WeaponSlot* slots) {
    for (WeaponSlot& slot : std::span(slots, WEAPON_SLOTS))
        if (weapon && slot.weapon == weapon) return &slot;
    return nullptr;
}

void wpnslots_loadall(WeaponSlot* slots, DCB* owner, const LoadoutList& loadout) {
    owner->flags2 &= ~(DCB2_ARMOR | DCB2_PARACHUTE);
    for (const LoadoutWeapon& entry : loadout) {
        if (!entry.inUse) continue;
        WeaponDef* weapon = wpn_GetDefByName(entry.name);
        if (!weapon) {
            log_Problem("wpnslots_loadall: couldn't find wpn index %s", entry.name.c_str());
            continue;
        }
        if (weapon->flags1 & WF_ARMOR) owner->flags2 |= DCB2_ARMOR;
        if (weapon->flags2 & WF2_PARACHUTE) owner->flags2 |= DCB2_PARACHUTE;
        if (!wpn_InitSlotForDef(slots, weapon, owner)) {
            const WeaponDef* held = slots[wpn_SlotNumber(weapon)].weapon;
            log_Problem("wpnslots_loadall: overloading wpn %s in category %i rank %i, with wpn %s", held->name.c_str(),
                        held->category, held->rank, weapon->name.c_str());
        }
    }
    if (owner != player_Local) return;
    player_State.special = player_State.saved = nullptr;
    for (int i = WEAPON_SLOTS - 1; i >= 0; --i)
        if (slots[i].weapon && slots[i].weapon->flags1 & WF_QUICK_SWITCH) player_State.special = &slots[i];
}

WeaponSlot* wpn_PlaceOf(WeaponSlot* slots, const WeaponDef* weapon) {
    const WeaponDef* same = wpn_GetDefByName(weapon->sameas);
    return &slots[wpn_SlotNumber(same && slots[wpn_SlotNumber(same)].weapon ? same : weapon)];
}

WeaponSlot* wpn_GiveWeapon(WeaponSlot* slots, DCB* owner, const DCB* pickup) {
    WeaponDef* weapon = pickup->item_index && !(pickup->flags & DCB_DEAD) ? wpn_GetDef(pickup->weapon_id) : nullptr;
    WeaponSlot* slot = weapon ? wpn_PlaceOf(slots, weapon) : nullptr;
    if (!slot || slot == slots) return nullptr;
    if (!slot->weapon) {
        for (int i = 1; i <= weapon->loadout_subclasses; ++i) {
            WeaponDef* variant = wpn_GetDef(pickup->weapon_id + i);
            if (WeaponSlot* own = variant ? wpn_InitSlotForDef(slots, variant, owner) : nullptr)
                wpn_GiveStartRounds(own, owner);
        }
        wpn_InitSlot(slot, weapon, owner);
    }
    wpn_GiveStartRounds(slot, owner);
    return slot;
}

bool wpn_HasFlag(const WeaponSlot* slot, uint32_t flags1) {
    if (!slot || !slot->weapon) return false;
    bool blind = slot->weapon->flags1 & WF_ONLY_SCOPED && slot->owner == player_Local && !player_State.zoomed;
    return !blind && slot->weapon->flags1 & flags1;
}
