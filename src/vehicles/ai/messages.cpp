/*
 * Keeps one queue of messages that wait for vehicle records. Posting appends while there is room;
 * each pump takes one tick off the delays and hands what is due to the owner of the addressed
 * record. Messages name the record by its index, by which those waiting for it can also be
 * dropped.
 */
#include "vehicles/ai/messages.h"
#include "core/log/assert.h"
#include "vehicles/ai/record.h"
#include "vehicles/ai/states/states.h"
#include <vector>

static constexpr float TICK = 0.016f;   // seconds

static std::vector<AiMessage> queue;   // in no order

void ai_PostMessage(const AiMessage& message) {
    ASSERT(message.ai_index < AI_VEHICLES_MOST);
    if (queue.size() < AI_MESSAGES_MOST) queue.push_back(message);
}

void ai_Post(const DCB* vehicle, AiMessageType type, int32_t value) {
    if (!vehicle->vehicle_ai) return;
    ai_PostMessage({.type = type, .ai_index = ai_GetRecordIndex(vehicle->vehicle_ai), .value = value});
}

// The last message takes the place of a delivered one, so that a slot is looked at until its message waits.
void ai_RunMessagePump() {
    for (size_t i = 0; i < queue.size();) {
        queue[i].delay -= TICK;
        if (queue[i].delay > 0) {
            ++i;
            continue;
        }
        // Copied and removed before delivery, since a state that posts in answer may move the
        // vector. Such an answer joins the end and is met in the same pump.
        AiMessage message = queue[i];
        queue[i] = queue.back();
        queue.pop_back();
        // A message whose record is gone is dropped silently.
        if (AiVehicleRecord* record = ai_GetRecord(message.ai_index)) ai_DeliverMessage(record->owner, message);
    }
}

int ai_CountMessages() { return static_cast<int>(queue.size()); }

void ai_DropMessages(const AiVehicleRecord* record) {
    std::erase_if(queue, [index = ai_GetRecordIndex(record)](const AiMessage& m) { return m.ai_index == index; });
}

void ai_ResetMessages() { queue.clear(); }
