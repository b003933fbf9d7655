// PENDING: all of this file; the bodies wait for the server's player slots.
#include "combat/rules/score/gameinfo.h"
#include "combat/rules/score/scoring.h"
#include "combat/rules/spawn/spawnqueues.h"
#include "combat/rules/takeover/takeover.h"
GameInfo game_Info;
void gameinfo_Clear(GameInfo*) {}
void gameinfo_Build(GameInfo*) {}
int gameinfo_Write(const GameInfo*, ByteWriter*) { return -1; }
void gameinfo_Parse(GameInfo*, std::span<const uint8_t>) {}
uint32_t gameinfo_GetUptime(const GameInfo*) { return 0; }
int gameinfo_GetRule(const GameInfo*, int) { return 0; }
const EndCondition* gameinfo_GetFlagRule(const GameInfo*, int) { return nullptr; }
const char* gameinfo_GetConditionKey(int) { return ""; }
int score_AddEvent(int, DCB*, int, DCB*, int) { return -1; }
void spawnq_Build() {}
void spawnq_TickAll() {}
void spawnq_Free() {}
bool spawnq_Join(const DCB*, ServerPlayerSlot*) { return false; }
bool spawn_RemoveFromQueues(const ServerPlayerSlot*) { return false; }
bool spawnq_HasPoint(const DCB*) { return false; }
bool spawnq_Describe(int, const ServerPlayerSlot*, SpawnQueueInfo*) { return false; }
int spawnq_CountForTeam(int) { return 0; }
void takeover_Reset() {}
void takeover_Free() {}
TakeoverClaim* takeover_Claim(DCB*, int, DCB*) { return nullptr; }
void takeover_AddOccupant(const DCB*, DCB*) {}
void takeover_Tick() {}
