// The fire clock: a player may shoot only while theirs runs, and each shot carries its time. The server starts it when
// they enter or come back, at a value that they cannot know before, and stops it at their death and when the game is
// over.
#pragma once
#include <cstdint>

struct ServerPlayerSlot;
struct WeaponSlot;

void server_SetFireClock(ServerPlayerSlot* slot, bool on);   // and tells them
void server_AdvanceFireClock(ServerPlayerSlot* slot, uint32_t time);
bool server_IsFireAllowed(const ServerPlayerSlot* slot, uint32_t time);
void server_CountReload(ServerPlayerSlot* slot,
                        const WeaponSlot* weapon);   // before its magazine is filled: costs time to fire in
