#include "combat/weapons/mounts/explosives.h"
#include "combat/rounds/rounds.h"
#include "combat/weapons/ammo/ammodef.h"
#include "combat/weapons/slots/guns.h"
#include "core/log/assert.h"
#include "server/senders.h"
#include "world/objects/dcb/life.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/mission/tables.h"
#include <algorithm>

NamedAmmo wpn_NamedAmmo;

void wpn_FindNamedAmmo() {
    wpn_NamedAmmo = {.satchel = ammo_FindByName("satchel"),
                     .satchelboom = ammo_FindByName("satchelboom"),
                     .claymore = ammo_FindByName("claymore"),
                     .claymoreshrapnel = ammo_FindByName("claymoreshrapnel"),
                     .claymorekillzone = ammo_FindByName("claymorekillzone"),
                     .AV_Mine = ammo_FindByName("AV_Mine"),
                     .AV_Minekillzone = ammo_FindByName("AV_Minekillzone"),
                     .kz_OrganicBlast = ammo_FindByName("kz_OrganicBlast"),
                     .kz_MItemBlast = ammo_FindByName("kz_MItemBlast"),
                     .fragment = ammo_FindByName("FRAGMENT")};
}

void wpn_PlaceThrownObject(DCB* destination, Round* round) {
    ASSERT(dcb_GetIndex(POOL_MOVING, destination) >= 0 && !destination->item_index);
    round->placed = 0;
    if (round->item) {
        dcb_Clear(destination);
        *destination = *round;
        // These stay the round's, which frees them at its end.
        destination->light = 0;
        destination->effect = {};
        destination->decoy = nullptr;
        destination->weapon = nullptr;
        destination->move = nullptr;   // what has a parent follows it without
        mission_SetupObject(destination);
    }
    round->round_flags &= ~uint32_t{AMMO_NO_AGE};
    round->life = 1;
}

// Ammunition 0 is that of everything else in the pool, so a name that is missing matches nothing.
static bool IsCharge(const DCB& object, int ammo) { return object.item_index && ammo && object.ammo == ammo; }

bool wpn_IsPlacedCharge(const VehicleDcb& object) {
    const NamedAmmo& named = wpn_NamedAmmo;
    return !wpn_CarriesGun(&object) &&
           (IsCharge(object, named.satchel) || IsCharge(object, named.claymore) || IsCharge(object, named.AV_Mine));
}

void wpn_DeleteOwnerExplosives(const DCB* owner) {
    for (VehicleDcb& object : dcb_Moving())
        if (owner && object.carrier == owner && wpn_IsPlacedCharge(object)) server_SendObjectDelete(&object);
}

void wpn_DetonateOwnerSatchels(const DCB* owner) {
    for (VehicleDcb& object : dcb_Moving())
        if (owner && object.carrier == owner && IsCharge(object, wpn_NamedAmmo.satchel)) object.health = -1;
}

bool wpn_SatchelInArea(const MissionArea& area) {
    return std::ranges::any_of(dcb_Moving(), [&area](const VehicleDcb& object) {
        return IsCharge(object, wpn_NamedAmmo.satchel) && mission_IsInArea(area, object.pose.position);
    });
}
