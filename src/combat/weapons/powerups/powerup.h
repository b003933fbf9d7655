// Powerups: objects that a player takes by touching them: health, ammunition, a weapon. Some come back after a while.
// Owns the definitions of "powerup.def" (grammar: powerupfile.cpp), read at every mission start after the weapons.
// An item is a powerup by "attrib: Powerup" and a "powerup NAME" line; every weapon also has such an item of its own,
// for when it lies on the ground. The host decides who takes what.
#pragma once
#include "combat/weapons/defs/weapondef.h"

struct DCB;
struct ItemDef;
struct NetSyncRecord;
struct PersonDcb;

inline constexpr int POWERUPS_MOST = 64;
inline constexpr int POWERUP_ALL = -1;   // as an amount: as much as they can have

struct PowerupDef {
    std::string name;   // 16 characters
    ActionDef* pickup_action = nullptr;
    ActionDef* respawn_action = nullptr;
    int respawn_time = 0;   // seconds; 0: it never comes back
    int max_respawns = 0;   // how often it can be had; 0: without limit
    int hp = 0, mana = 0;
    int weapon = 0;   // row of the weapon table; 0 and POWERUP_ALL: none
    bool allammo = false;
    std::array<int, AMMO_CLASSES> ammo = {};   // by ammunition class
};

// --- Definitions

int powerup_LoadFile(std::string_view name);                            // 0, or the error of ParseASCIIFile
void powerup_ParseText(std::string_view text, std::string_view name);   // for tests and tools
void powerup_FreeAll();
PowerupDef* powerup_FindByName(std::string_view name);   // in any case; null: none
PowerupDef* powerup_GetWeaponPickup(int weaponId);       // what that weapon is on the ground

void powerup_SetupItemType(ItemDef* item);
void wpn_CreatePickupTypes();   // "WPN_X-pwrup", ids from 9900, for the weapons that have none yet

// --- Objects

void powerup_BindAll();                    // at mission start
void powerup_BindObject(DCB* object);      // removes it when its item names no definition
void powerup_InitObject(DCB* object);      // the initialiser of the class "pwrp"
void powerup_RestoreObject(DCB* object);   // from a saved game: keeps how long it is away, and how often it returns
void powerup_RespawnTick(DCB* object);     // the motion "pwrp"
void powerup_Event(DCB* object, int code, int argument);   // a dropped weapon is gone at its first think

void powerup_TouchNearby(PersonDcb* person);   // every tick, after they have moved
void powerup_RunPickup(DCB* picker, DCB* object);

int powerup_NetSync(NetSyncRecord* record);                  // the net_sync of the class "pwrp"
void powerup_TakeFromHost(DCB* object, PersonDcb* picker);   // on the client of whom the host gave it to

// The functions of the actions, by the names that "powerup.def" gives.
void powerup_pickup(ActionDef* action, DCB* object, DCB* picker);
void powerup_respawn(ActionDef* action, DCB* object, DCB* picker);
