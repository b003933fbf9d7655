// Weapon slots: one for each category and rank, so that nobody carries two weapons of one place. A player has all 780;
// a computer soldier has only the one in its hands, inside its object.
#pragma once
#include "combat/weapons/defs/weapondef.h"
#include "game/settings/loadout.h"
#include "world/objects/dcb/weaponslot.h"

inline constexpr int WEAPON_SLOTS = CATEGORIES * RANKS;
constexpr int wpn_SlotNumber(int category, int rank) { return category * RANKS + rank; }
inline int wpn_SlotNumber(const WeaponDef* weapon) { return wpn_SlotNumber(weapon->category, weapon->rank); }

// What somebody has in hand, or what a gun or a vehicle fires. Null: nothing.
WeaponDef* wpn_InHand(const DCB* owner);
// Whoever changes it does so here: the number that others are told goes with the slot.
void wpn_TakeInHand(DCB* owner, WeaponSlot* slot);

WeaponSlot* wpn_SlotsOf(const DCB* owner);   // null: not a player

void wpn_InitSlot(WeaponSlot* slot, WeaponDef* weapon, DCB* owner);   // a null weapon empties it
void wpn_ClearSlots(WeaponSlot* slots, DCB* owner);
WeaponSlot* wpn_InitSlotForDef(WeaponSlot* slots, WeaponDef* weapon, DCB* owner);   // null: another one lies there
WeaponSlot* wpn_FindSlotByDef(const WeaponDef* weapon, WeaponSlot* slots);          // null: not among them

// Takes over what a player has chosen. What cannot be had is named in the log.
void wpnslots_loadall(WeaponSlot* slots, DCB* owner, const LoadoutList& loadout);
// The weapon that an object on the ground stands for, with those that come with it, and its start rounds. Null: none.
WeaponSlot* wpn_GiveWeapon(WeaponSlot* slots, DCB* owner, const DCB* pickup);
// The slot in which they have this weapon, or the one that it is "sameas"; it may be empty.
WeaponSlot* wpn_PlaceOf(WeaponSlot* slots, const WeaponDef* weapon);

// Into what the scope can do. Snipers' rifles keep their strongest one unless the game allows more.
int wpn_ClampMagnification(const WeaponDef* weapon, const DCB* owner, int magnification);
Angle wpn_GetParallax(const WeaponDef* weapon, int zeroIndex);

// Does its weapon have any of these flags? Weapons with OnlyScoped have none while the local player has not zoomed.
bool wpn_HasFlag(const WeaponSlot* slot, uint32_t flags1);
