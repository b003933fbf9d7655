// Rounds: what somebody carries, by ammunition class, and what is loaded. A player has pools; weapons with a clip class
// share a clip there, the others have their own in their slot. Computer soldiers have only the clip of their weapon,
// and never run out. Who operates a gun has the gun's rounds (guns.h), and a driver without one has none.
// -1 carried rounds are without limit, and every question here takes them as enough.
// The game itself does not call wpn_TakePlayerAmmo.
#pragma once
#include "combat/weapons/defs/weapondef.h"

struct DCB;
struct WeaponSlot;

struct AmmoPools {
    std::array<int, AMMO_CLASSES> carried = {};   // by ammunition class
    std::array<int, AMMO_CLASSES> clips = {};     // by clip class
};
extern AmmoPools wpn_LocalPools;            // the local player's on a remote client; a server keeps them in its slots
AmmoPools* wpn_PoolsOf(const DCB* owner);   // null: a computer soldier, whose rounds nobody counts

inline constexpr int UNLIMITED = -1;

// Carried rounds of a class. Those that change them return what is left.
int wpn_GetAmmo(int ammoClass, const DCB* owner);
int wpn_SetAmmo(int rounds, int ammoClass, DCB* owner);
int wpn_AddAmmo(int rounds, int ammoClass, DCB* owner);
int wpn_TakeAmmo(int rounds, int ammoClass, DCB* owner);

int wpn_SetSlotAmmo(const WeaponSlot* slot, DCB* owner, int rounds);   // of its weapon's class

// A player's pool as it is stored, whatever they sit in and whatever the options say.
int wpn_GetPlayerAmmo(int ammoClass, const DCB* owner);
int wpn_TakePlayerAmmo(int rounds, int ammoClass, const DCB* owner);   // what is left

// A shared clip. Unknown clip classes hold nothing.
int wpn_GetClipRounds(int clipClass, const DCB* owner);
void wpn_SetClipRounds(int clipClass, DCB* owner, int rounds);

// A weapon's own questions: its shared clip or the slot's, whichever it has.
int wpn_GetLoaded(const WeaponSlot* slot, const DCB* owner);
void wpn_SetLoaded(WeaponSlot* slot, DCB* owner, int rounds);
int wpn_GetRounds(const WeaponSlot* slot, const DCB* owner, int* carried = nullptr, int* loaded = nullptr);
bool wpn_HasAnyAmmo(const WeaponSlot* slot, const DCB* owner);
bool wpn_CanReload(const WeaponSlot* slot, const DCB* owner);   // one shot's rounds are carried
int wpn_CountClips(const WeaponSlot* slot, const DCB* owner);   // -1: it has none
void wpn_UseRound(WeaponSlot* slot, DCB* owner);

// Fills the clip from what is carried. On the host, by the slot's number.
void wpn_ReloadSlot(DCB* owner, int slotNumber);
void wpn_GiveStartRounds(WeaponSlot* slot, DCB* owner);   // to a weapon with a clip, and loads it

// Do they have the start rounds of this weapon, or of all that they carry? Only the host knows; elsewhere false.
inline constexpr int ALL_WEAPONS = -1;
bool wpn_IsAmmoFull(const DCB* owner, int weaponId);

// All slots of a player.
void wpn_TopUpRounds(WeaponSlot* slots, DCB* owner);   // to the start rounds of their class; who has more keeps them
void wpn_FillClips(WeaponSlot* slots, DCB* owner);
void wpn_EmptyClips(WeaponSlot* slots, DCB* owner);
void wpn_CollectStartRounds(const WeaponSlot* slots, std::array<int, AMMO_CLASSES>* carried, int characterClass);
