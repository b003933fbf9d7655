// Player slots: what the server keeps for each player, this program's own among them.
#pragma once

struct AmmoPools;
struct DCB;
struct WeaponSlot;

// Null when the object is no player with a slot here.
WeaponSlot* server_GetSlotWeapons(const DCB* player);
AmmoPools* server_GetSlotAmmo(const DCB* player);   // the rounds that he carries
