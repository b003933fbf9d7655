// Spawn queues: at a spawn point players come back one after the other, some seconds apart. Server only.
// Owns one queue for each spawn point. Built at mission start; the server ticks them once a second.
// The game itself does not call spawnq_CountForTeam.
#pragma once
#include <vector>

struct DCB;
struct ServerPlayerSlot;

inline constexpr int SPAWN_QUEUE_MOST = 8;

// A queue as one player sees it.
struct SpawnQueueInfo {
    DCB* point = nullptr;
    int team = 0;
    std::vector<DCB*> waiting;   // the players' objects, in order
    int wait = 0;                // seconds for that player; if they are not among them, for a newcomer
};

void spawnq_Build();
void spawnq_TickAll();
void spawnq_Free();

// Takes the slot out of every other queue. False: no such queue, another team's, full, or they are there already.
bool spawnq_Join(const DCB* point, ServerPlayerSlot* slot);
bool spawn_RemoveFromQueues(const ServerPlayerSlot* slot);   // false: they were in none
void spawnq_SetTeam(const DCB* point);                       // after a takeover: who waits there is sent away

bool spawnq_HasPoint(const DCB* point);
bool spawnq_Describe(int index, const ServerPlayerSlot* slot, SpawnQueueInfo* out);   // false: beyond the last
int spawnq_CountForTeam(int team);
