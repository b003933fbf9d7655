// Slot weapons: from a player's loadout to the weapons and rounds that the server counts for them.
// Every function needs the slot's player object, and does nothing without one.
#pragma once

struct ServerPlayerSlot;

void server_LoadSlotWeapons(ServerPlayerSlot* slot);     // anew from its loadoutBlock, without rounds
void server_ListSlotWeapons(ServerPlayerSlot* slot);     // what they have becomes its loadoutNames
void server_ResetSlotWeapons(ServerPlayerSlot* slot);    // each weapon of that list as new
void server_RefillLoadout(ServerPlayerSlot* slot);       // the start rounds, unless they are revived, and full clips
void server_ReloadSlotWeapons(ServerPlayerSlot* slot);   // both

void server_SetClass(ServerPlayerSlot* slot, int characterClass);   // how they look, too; everybody hears of it

void server_RearmSlot(ServerPlayerSlot* slot);   // after death: their loadout with the clips that it asks for
void server_SendLoadout(ServerPlayerSlot* slot);

void server_UpdateCarriedWeights();   // of every player
