// AI messages: orders, alerts and notices wait in a queue until the world tick delivers them to a vehicle's state.
#pragma once
#include <cstdint>

struct AiVehicleRecord;

enum AiMessageType : int32_t {
    AI_MESSAGE_ALERT = 6,
    AI_MESSAGE_ORDER = 7,
    AI_MESSAGE_AIM_SKILL = 8,
    AI_MESSAGE_DRIVE_SKILL = 9,
    AI_MESSAGE_COMBAT_SPEED = 10,   // km/h
    AI_MESSAGE_PATROL_SPEED = 11,   // km/h
};

struct AiMessage {
    AiMessageType type = {};
    int16_t param = 0;       // the sender's own
    uint16_t ai_index = 0;   // of the record that receives it
    float delay = 0;         // seconds until delivery
    int32_t value = 0;
    int32_t extra = 0;
};

uint16_t ai_GetRecordIndex(const AiVehicleRecord* record);
void ai_PostMessage(const AiMessage& message);
void ai_RunMessagePump();   // once per world tick
