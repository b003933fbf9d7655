// AI messages: orders, alerts and notices wait in a queue until the world tick delivers them to a vehicle's state.
#pragma once
#include "world/objects/dcb/dcb.h"
#include <cstddef>

struct AiVehicleRecord;

inline constexpr size_t AI_MESSAGES_MOST = 1024;

enum AiMessageType : int32_t {
    AI_MESSAGE_ATTACKED = 1,   // value: the attacker's DcbHandle
    AI_MESSAGE_DYING = 3,
    AI_MESSAGE_DEAD = 4,
    AI_MESSAGE_DEAD_PARKED = 5,
    AI_MESSAGE_ALERT = 6,   // value: AiAlert
    AI_MESSAGE_ORDER = 7,   // value: AiOrder
    AI_MESSAGE_AIM_SKILL = 8,
    AI_MESSAGE_DRIVE_SKILL = 9,
    AI_MESSAGE_COMBAT_SPEED = 10,   // km/h
    AI_MESSAGE_PATROL_SPEED = 11,   // km/h
    AI_MESSAGE_MISSILE = 12,        // one flies at the vehicle
    AI_MESSAGE_KILLED = 20,         // on a client: only lets the state change
    AI_MESSAGE_WEAPONS_FREE = 21,   // value: 0 or not
    AI_MESSAGE_WEAPON_PITCH = 22,   // degrees
};

enum AiOrder : int32_t {
    AI_ORDER_FORMATION = 1,
    AI_ORDER_RETURN_TO_BASE = 2,
    AI_ORDER_PARK = 3,
    AI_ORDER_LAND = 4,   // aircraft
    AI_ORDER_FOLLOW_ROUTE = 5,
};

struct AiMessage {
    AiMessageType type = {};
    uint16_t ai_index = 0;   // of the record that receives it
    float delay = 0;         // seconds until delivery
    int32_t value = 0;
};

void ai_PostMessage(const AiMessage& message);   // nothing when the queue is full
// To a vehicle's own record, for the next pump. Nothing without one.
void ai_Post(const DCB* vehicle, AiMessageType type, int32_t value = 0);
void ai_RunMessagePump();   // once per world tick
int ai_CountMessages();
void ai_DropMessages(const AiVehicleRecord* record);   // those that wait for it
void ai_ResetMessages();
