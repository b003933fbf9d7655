// Messages of admission: from a standing connection to a player slot. Nobody has a slot yet, so all of them go to or
// come from one connection. docs/network.md has their order.
#pragma once
#include "net/messages/message.h"

// Tagged fields: | tag, text | length, 2 | value |, see net/client/admission.cpp
struct HelloRequest {
    static constexpr uint8_t ID = 0;
    static constexpr Delivery DELIVERY = DELIVER_ALWAYS;
    Bytes list;
    void Describe(auto& fields) { fields.Rest(list); }
};
struct HelloAcceptedMessage : EmptyBody {
    static constexpr uint8_t ID = 0;
};

// | 0, 1 |
struct ReadyRequest {
    static constexpr uint8_t ID = 1;
    static constexpr Delivery DELIVERY = DELIVER_ALWAYS;
    uint8_t zero = 0;
    void Describe(auto& fields) { fields.U8(zero); }
};
struct AnswerMessage : EmptyBody {   // please send the above
    static constexpr uint8_t ID = 59;
};

// | the server's milliseconds, 4 | a value of its own, 4 | bytes that it wants back, 4 | filler |
struct ProbeMessage {
    static constexpr uint8_t ID = 2;
    static constexpr Delivery DELIVERY = DELIVER_ALWAYS;
    static constexpr size_t SIZE = 512, ANSWER_SIZE = 256;
    uint32_t time = 0, value = 0, answer_size = ANSWER_SIZE;
    Bytes filler;
    void Describe(auto& fields) {
        fields.U32(time);
        fields.U32(value);
        fields.U32(answer_size);
        fields.Rest(filler);
    }
};
// | both of the server's values, 2 x 4 | how often the client has looked for a verdict, 4 | filler |
struct ProbeRequest {
    static constexpr uint8_t ID = 2;
    static constexpr Delivery DELIVERY = DELIVER_ALWAYS;
    static constexpr size_t MOST = 512;
    uint32_t time = 0, value = 0, polls = 0;
    Bytes filler;
    void Describe(auto& fields) {
        fields.U32(time);
        fields.U32(value);
        fields.U32(polls);
        fields.Rest(filler);
    }
};

// | 1, 4 |
struct VerdictMessage {
    static constexpr uint8_t ID = 1;
    static constexpr Delivery DELIVERY = DELIVER_ALWAYS;
    uint32_t verdict = 1;
    void Describe(auto& fields) { fields.U32(verdict); }
};

// | queued, 1 | only when they are: place, from 1, 2 | length of the queue, 2 |
struct QueueMessage {
    static constexpr uint8_t ID = 3;
    static constexpr Delivery DELIVERY = DELIVER_ALWAYS;
    bool queued = false;
    uint16_t place = 0, length = 0;
    void Describe(auto& fields) {
        fields.U8(queued);
        if (!queued) return;
        fields.U16(place);
        fields.U16(length);
    }
};

// | 1, 1 |
struct QueueLeftMessage {
    static constexpr uint8_t ID = 5;
    static constexpr Delivery DELIVERY = DELIVER_ALWAYS;
    uint8_t wants_setting = 1;
    void Describe(auto& fields) { fields.U8(wants_setting); }
};
// | 1: no medic is told of them until they call, 4 |
struct MedicSettingRequest {
    static constexpr uint8_t ID = 3;
    static constexpr Delivery DELIVERY = DELIVER_ALWAYS;
    uint32_t no_auto_medic = 0;
    void Describe(auto& fields) { fields.U32(no_auto_medic); }
};

// | 4 x 4 bytes that nobody reads | difficulty, 1 | their slot, 1 | number of slots, 1 | 0, 4 | team, 1 |
struct OwnSlotMessage {
    static constexpr uint8_t ID = 4;
    static constexpr Delivery DELIVERY = DELIVER_ALWAYS;
    uint8_t difficulty = 0, slot = 0, slots = 0, team = 0;
    void Describe(auto& fields) {
        fields.Zeros(16);
        fields.U8(difficulty);
        fields.U8(slot);
        fields.U8(slots);
        fields.Zeros(4);
        fields.U8(team);
    }
};

// | the name under which the server knows the connection, text |
struct ConnectionNameMessage {
    static constexpr uint8_t ID = 122;
    static constexpr Delivery DELIVERY = DELIVER_ALWAYS;
    std::string name;
    void Describe(auto& fields) { fields.Text(name, NAME_MOST); }
};
