#include "server/slots/slots.h"

WeaponSlot* server_GetSlotWeapons(const DCB*) {
    return nullptr;   // PENDING: the table of player slots
}

AmmoPools* server_GetSlotAmmo(const DCB*) {
    return nullptr;   // PENDING: the table of player slots
}
