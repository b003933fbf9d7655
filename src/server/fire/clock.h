// The fire clock: a player may shoot only while his runs, and each shot carries its time. The server starts it when he
// enters or comes back, at a value that he cannot know before, and stops it at his death and when the game is over.
#pragma once
#include <cstdint>

struct ServerPlayerSlot;

void server_SetFireClock(ServerPlayerSlot* slot, bool on);   // and tells him
void server_AdvanceFireClock(ServerPlayerSlot* slot, uint32_t time);
bool server_IsFireAllowed(const ServerPlayerSlot* slot, uint32_t time);
