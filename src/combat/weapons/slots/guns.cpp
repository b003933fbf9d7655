#include "combat/weapons/slots/guns.h"
#include "combat/weapons/slots/rounds.h"
#include "combat/weapons/slots/slots.h"
#include "combat/weapons/states/states.h"
#include "core/log/log.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include <algorithm>

bool wpn_CarriesGun(const DCB* object) { return object && object->item && (object->item->attrib & ITEM_EWEAP); }

static WeaponSlot* OwnState(const DCB* object) {
    if (!object || !object->item) return nullptr;
    VehicleDcb* vehicle = dcb_AsVehicle(object);
    if (vehicle && (object->item->attrib2 & ITEM2_HAS_TURRET)) return &vehicle->second_gun;
    return const_cast<WeaponSlot*>(&object->gun);
}

WeaponSlot* wpn_GetVehicleWeaponState(const DCB* object) {
    if (!wpn_CarriesGun(object)) return nullptr;
    WeaponSlot* own = OwnState(object);
    VehicleDcb* parent = dcb_AsVehicle(object->parent);
    return own == &object->gun && (own->view_flags & SLOT_OF_PARENT) && parent ? &parent->second_gun : own;
}

static bool IsCounted(const WeaponDef* w) { return w && w->startrounds != UNLIMITED && w->clipsize != -1; }

void wpn_InitVehicleGun(WeaponSlot* state, DCB* object) {
    *state = {};
    if (!object->item || !object->item->gun_weapon[0]) return;
    WeaponDef* w = wpn_GetDefByName(object->item->gun_weapon);
    if (!w) return log_Problem("%s carries %s, which is no weapon", object->item->name, object->item->gun_weapon);
    wpn_InitSlot(state, w, /*owner=*/nullptr);
    state->loaded = static_cast<uint16_t>(std::max(w->clipsize, 0));
    state->carried = static_cast<int16_t>(IsCounted(w) ? std::max(w->startrounds - w->clipsize, 0) : w->startrounds);
    state->mount = object;
    state->crosshair = &w->crosshair;
    object->ammo = std::max(w->round_type, 0);
    wpn_TakeInHand(object, state);
}

int wpn_GunGetCarried(const DCB* object) { return OwnState(object) ? OwnState(object)->carried : 0; }
int wpn_GunGetLoaded(const DCB* object) { return OwnState(object) ? OwnState(object)->loaded : 0; }

bool wpn_GunIsFull(const DCB* object) {
    const WeaponSlot* state = OwnState(object);
    bool armed = state && state->weapon;
    return armed && wpn_GunGetCarried(object) + wpn_GunGetLoaded(object) >= state->weapon->startrounds;
}

int wpn_GunTakeCarried(int rounds, WeaponSlot* state) {
    if (state->carried != UNLIMITED) state->carried = static_cast<int16_t>(std::max(state->carried - rounds, 0));
    return state->carried;
}

int wpn_GunAddRounds(WeaponSlot* state, int rounds) {
    return wpn_GunSetRounds(state, state->loaded + state->carried + std::min(rounds, INT16_MAX));
}

int wpn_GunSetRounds(WeaponSlot* state, int rounds) {
    const WeaponDef* w = state->weapon;
    if (!IsCounted(w)) return UNLIMITED;
    int total = std::max(std::min(rounds, w->startrounds), 0);
    state->loaded = static_cast<uint16_t>(std::min(total, w->clipsize));
    state->carried = static_cast<int16_t>(total - state->loaded);
    return state->carried;
}
