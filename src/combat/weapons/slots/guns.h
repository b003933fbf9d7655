// The weapon states of guns and vehicles. Such an object carries its weapon, and its rounds, in its own record: `gun`,
// and for items with "HasTurret" `second_gun`. Who operates it has that state as their current slot.
#pragma once

struct DCB;
struct WeaponSlot;

bool wpn_CarriesGun(const DCB* object);                     // its item has "EWeap"
WeaponSlot* wpn_GetVehicleWeaponState(const DCB* object);   // null: it carries no gun
void wpn_InitVehicleGun(WeaponSlot* state, DCB* object);    // with the weapon that its item names, fully loaded

// The rounds of an object's own gun; 0 without an object or an item.
int wpn_GunGetCarried(const DCB* object);
int wpn_GunGetLoaded(const DCB* object);
bool wpn_GunIsFull(const DCB* object);

// These return the carried rounds. The last two fill the clip first, up to the weapon's startrounds in all; a weapon
// without a clip or a limit gives -1 and stays as it is.
int wpn_GunTakeCarried(int rounds, WeaponSlot* state);
int wpn_GunAddRounds(WeaponSlot* state, int rounds);
int wpn_GunSetRounds(WeaponSlot* state, int rounds);
