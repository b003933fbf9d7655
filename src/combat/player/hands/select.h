// Weapon selection: which weapon the local player has in hand. Slots are numbered as wpn_SlotNumber does.
#pragma once
#include "combat/weapons/slots/slots.h"

struct PersonDcb;

// At once, without lowering the one before: the slot when its weapon can be selected, else another of its category,
// else any. -1 asks for any. False: there is none.
bool player_SetCurrentSlot(int number);

void player_PrepareAim(WeaponSlot* slot);   // what the weapon that comes to hand wants of their stance, view and zoom

// With its movements. False: nothing to take up.
bool player_SelectWeapon(WeaponSlot* slot);
bool player_SelectSlot(WeaponSlot* slot);
// Again and again: goes round its ranks. False: the weapon in hand still moves, and they have to ask once more.
bool player_SelectCategory(int number);
bool player_CycleWeapon(int direction);   // 1 or -1, through all that have rounds. False: likewise
void player_SelectFirst(int category);    // for a weapon that has nothing left to fire

void player_ResetAmmo(PersonDcb* person);   // as at the start of a mission
void player_EmptyClips(PersonDcb* person);
void player_ToggleUnlimitedAmmo();
