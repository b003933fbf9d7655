// Respawning: how a player comes back, and where. Spawn handles name an insertion point or are one of these two.
#pragma once
#include "game/ticks.h"
#include "world/objects/dcb/dcb.h"

struct ServerPlayerSlot;

inline constexpr DcbHandle SPAWN_ANY = DCB_NONE;     // a spawn marker of the game type
inline constexpr DcbHandle SPAWN_DEFAULT = 0xFFFE;   // the side's insertion point at the front

inline constexpr int SPAWN_PROTECTION_FRAMES = 10 * TICKS_PER_SECOND;
inline constexpr int PROTECTED_FOR_GOOD = -1;

void server_ResetEntryFlags(ServerPlayerSlot* slot);
void server_ProtectPlayer(DCB* player);                // in network games, for a while or until they shoot
void server_SendSpawnGroups(ServerPlayerSlot* slot);   // the queues of their side

void server_RequestRespawn(ServerPlayerSlot* slot, DcbHandle spawn);   // a player's wish: checked, perhaps queued
void server_RespawnSlot(ServerPlayerSlot* slot, DcbHandle spawn);      // at once

void server_RequestSpectating(ServerPlayerSlot* slot, DcbHandle spawn);   // likewise
void server_MakeSpectator(ServerPlayerSlot* slot, DcbHandle spawn);
void server_HideSpectator(DCB* player);
