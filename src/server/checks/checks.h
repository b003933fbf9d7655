// Consistency checks: the server asks every player at fixed periods for checksums of their game's data and for signs of
// life, and throws out who has other data or does not answer. What design trusts stays trusted: see docs/network.md.
#pragma once
#include "net/messages/joining.h"

struct ServerPlayerSlot;

void server_ResetSlotChecks(ServerPlayerSlot* slot);   // whenever they enter the game
void server_TickSlotChecks(ServerPlayerSlot* slot);    // once a frame, in network games
void server_CheckTerrain(ServerPlayerSlot* slot, const EnterRequest& request);

void server_OnSlotCounter(ServerPlayerSlot* slot, const SlotCounterRequest& answer);
void server_OnAttributeCheck(ServerPlayerSlot* slot, const AttributeCheckRequest& answer);
void server_OnWeaponCheck(ServerPlayerSlot* slot, const WeaponCheckRequest& answer);
void server_OnAmmoCheck(ServerPlayerSlot* slot, const AmmoCheckRequest& answer);
void server_OnModelCheck(ServerPlayerSlot* slot, const ModelCheckRequest& answer);
