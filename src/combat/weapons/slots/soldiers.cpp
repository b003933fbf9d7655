#include "combat/weapons/slots/soldiers.h"
#include "combat/weapons/slots/rounds.h"
#include "combat/weapons/slots/slots.h"
#include "combat/weapons/states/states.h"
#include "core/log/log.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"

void wpn_ArmSoldier(PersonDcb* soldier) {
    if (!soldier->item->gun_weapon[0] || soldier->flags & DCB_PLAYER) return;
    WeaponDef* weapon = wpn_GetDefByName(soldier->item->gun_weapon);
    if (!weapon)
        return log_Problem("%s carries %s, which is no weapon", soldier->item->name, soldier->item->gun_weapon);
    wpn_PutInHands(soldier, weapon);
}

void wpn_PutInHands(PersonDcb* person, WeaponDef* weapon) {
    wpn_InitSlot(&person->gun, weapon, person);
    wpn_TakeInHand(person, weapon ? &person->gun : nullptr);
    if (!weapon) return;
    wpn_ReloadSlot(person, 0);
    person->reload = 0;   // nobody begins a mission with their hands at the magazine
}

void wpn_ArmSoldiers() {
    for (PersonDcb& person : dcb_People())
        if (person.item_index && person.item) wpn_ArmSoldier(&person);
}

void wpn_FireAt(PersonDcb* soldier, FixedVec at) {
    WeaponSlot* slot = soldier->weapon;
    if (!slot || !slot->weapon) return;
    if (slot->weapon->clipsize != -1 && wpn_GetLoaded(slot, soldier) == 0) return wpn_RequestReload(slot);
    if (!wpn_IsReady(slot) || !wpn_RequestFireKey(slot)) return;
    FixedVec eyes = soldier->pose.position + soldier->eye_offset, way = at - eyes;
    slot->last_muzzle = eyes;
    slot->last_yaw = math_FixedAtan2(way.y, way.x);
    slot->last_pitch = math_FixedAtan2(way.z, math_Length2D(way.x, way.y));
    slot->view_flags |= SLOT_AIMED;
}
