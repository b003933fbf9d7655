#include "server/rules/spawn/spawnqueues.h"
#include "core/log/assert.h"
#include "game/game.h"
#include "game/role.h"
#include "server/life/respawn.h"
#include "server/slots/slots.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include <algorithm>

// Times in seconds.
struct SpawnQueue {
    DCB* point = nullptr;
    int interval = 0;   // between two players
    int team = 0;       // the point's, when the queue was made or last reset
    std::vector<ServerPlayerSlot*> waiting;
    int countdown = 0;   // until the next may come back
    int delay = 0;       // before the countdown runs
};
static std::vector<SpawnQueue> queues;

static void AddQueue(DCB* object) {
    if (!object->item || !(object->item->attrib & ITEM_SPAWN_POINT)) return;
    bool ordered = object->zone && game_Match.spawnregulator_lfp;
    int interval = ordered ? game_Match.spawnregulator_lfp : game_Match.spawnregulator_psp;
    if (interval) queues.push_back({object, interval, object->team});
}

void spawnq_Build() {
    ASSERT(game_Role.host);
    queues.clear();
    for (DCB& object : dcb_Static()) AddQueue(&object);
    for (DCB& object : dcb_Moving()) AddQueue(&object);
}

void spawnq_Free() { queues = {}; }

static void Empty(SpawnQueue* queue) {
    queue->waiting.clear();
    queue->countdown = queue->delay = 0;
}

static void Tick(SpawnQueue* queue) {
    if (queue->delay > 0) {
        --queue->delay;
        return;
    }
    if (queue->countdown > 0) {
        --queue->countdown;
        bool weakened = queue->point->zone && queue->point->spawn_active < FIXED_ONE;   // others have no strength
        if (weakened) Empty(queue);
    }
    if (queue->countdown || queue->waiting.empty()) return;
    ServerPlayerSlot* first = queue->waiting.front();
    queue->waiting.erase(queue->waiting.begin());
    queue->countdown = queue->interval;
    server_RespawnSlot(first, dcb_HandleOf(queue->point));
}

void spawnq_TickAll() {
    for (SpawnQueue& queue : queues) Tick(&queue);
}

bool spawnq_Join(const DCB* point, ServerPlayerSlot* slot) {
    ASSERT(game_Role.host);
    bool added = false;
    for (SpawnQueue& queue : queues) {
        if (queue.point != point) {
            std::erase(queue.waiting, slot);
            continue;
        }
        bool there = std::ranges::count(queue.waiting, slot);
        if (there || slot->team != queue.team || queue.waiting.size() >= SPAWN_QUEUE_MOST) continue;
        queue.waiting.push_back(slot);
        added = true;
    }
    return added;
}

bool spawn_RemoveFromQueues(const ServerPlayerSlot* slot) {
    size_t removed = 0;
    for (SpawnQueue& queue : queues) removed += std::erase(queue.waiting, slot);
    return removed > 0;
}

void spawnq_SetTeam(const DCB* point) {
    for (SpawnQueue& queue : queues) {
        if (queue.point != point || queue.team == point->team) continue;
        Empty(&queue);
        queue.team = point->team;
    }
}

bool spawnq_HasPoint(const DCB* point) { return std::ranges::count(queues, point, &SpawnQueue::point) > 0; }

bool spawnq_Describe(int index, const ServerPlayerSlot* slot, SpawnQueueInfo* out) {
    if (index < 0 || index >= std::ssize(queues)) return false;
    const SpawnQueue& queue = queues[static_cast<size_t>(index)];
    auto ahead = static_cast<int>(std::ranges::find(queue.waiting, slot) - queue.waiting.begin());
    *out = {queue.point, queue.team, {}, ahead * queue.interval + queue.delay + queue.countdown};
    for (const ServerPlayerSlot* waiting : queue.waiting) out->waiting.push_back(waiting->player);
    return true;
}

int spawnq_CountForTeam(int team) { return static_cast<int>(std::ranges::count(queues, team, &SpawnQueue::team)); }
