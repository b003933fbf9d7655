#include "combat/weapons/slots/carried.h"
#include "combat/weapons/slots/rounds.h"
#include "combat/weapons/slots/slots.h"
#include "world/objects/dcb/pools.h"
#include <algorithm>
#include <utility>

const WeaponDef* wpn_FindOtherAmmoVariant(const WeaponDef* weapon) {
    for (int i = 1; i <= weapon->loadout_subclasses; ++i) {
        const WeaponDef* variant = wpn_GetDef(wpn_IndexOfDef(weapon) + i);
        if (variant && variant->ammoclass != weapon->ammoclass) return variant;
    }
    return nullptr;
}

void wpn_GiveLoadoutRounds(WeaponSlot* slots, DCB* owner, std::string_view packedLoadout) {
    const PersonDcb* person = dcb_AsPerson(owner);
    std::array<int, AMMO_CLASSES> rounds;
    wpn_CollectStartRounds(slots, &rounds, person ? person->character_class : 0);
    auto ask = [&rounds](const WeaponDef* weapon, int clips) {
        if (!weapon || clips < 0) return;
        rounds[static_cast<size_t>(weapon->ammoclass)] =
            std::min(clips, weapon->maxclips) * std::max(weapon->clipsize, 1);
    };
    for (const LoadoutItem& item : loadout_Unpack(packedLoadout)) {
        const WeaponDef* weapon = wpn_GetDefByName(item.name);
        ask(weapon, item.amount[0]);
        const WeaponDef* second = weapon ? wpn_FindOtherAmmoVariant(weapon) : nullptr;
        ask(second, item.amount[1]);
        // Nothing chosen: of a second kind the start rounds count clips, so that they have what the menu shows.
        if (second && item.amount[1] < 0 && second->startrounds > 0)
            rounds[static_cast<size_t>(second->ammoclass)] = second->startrounds * std::max(second->clipsize, 1);
    }
    // They are for their hands, not for the gun that they may sit at.
    auto seat = std::exchange(owner->mount_kind, MOUNT_NONE);
    wpn_EmptyClips(slots, owner);
    for (int id = 0; id < AMMO_CLASSES; ++id)
        if (id != CLASS_MANA) wpn_SetAmmo(rounds[static_cast<size_t>(id)], id, owner);
    wpn_FillClips(slots, owner);
    owner->mount_kind = seat;
}

Fixed wpn_GetCarriedWeight(const WeaponSlot* slots, const DCB* owner) {
    int64_t weight = 0;
    for (const WeaponSlot& slot : std::span(slots, WEAPON_SLOTS)) {
        if (!slot.weapon) continue;
        int clips = std::max(wpn_CountClips(&slot, owner), 0);
        if (const WeaponDef* variant = wpn_FindOtherAmmoVariant(slot.weapon))
            clips += std::max(wpn_CountClips(&slots[wpn_SlotNumber(variant)], owner), 0);
        weight += slot.weapon->weaponweight + int64_t{clips} * slot.weapon->clipweight;
    }
    return static_cast<Fixed>(std::clamp<int64_t>(weight, 0, INT32_MAX));
}
