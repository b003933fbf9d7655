// Messages of fire teams: who follows whom, and the orders, go codes and waypoints that a leader gives.
#pragma once
#include "net/messages/objects.h"

// --- Membership

// | slot of the leader whom they join, their own or NOBODY to leave |
struct FireTeamRequest {
    static constexpr uint8_t ID = 67;
    static constexpr Delivery DELIVERY = DELIVER_ALWAYS;
    int leader = NOBODY;
    void Describe(auto& fields) { fields.U8(leader); }
};
// | leader's slot, or NOBODY | member's slot |
struct FireTeamMessage {
    static constexpr uint8_t ID = 113;
    static constexpr Delivery DELIVERY = DELIVER_ALWAYS;
    int leader = NOBODY, member = 0;
    void Describe(auto& fields) {
        fields.U8(leader);
        fields.U8(member);
    }
};

// | recruiter's slot | slot of whom they want |
struct RecruitRequest {
    static constexpr uint8_t ID = 70;
    static constexpr Delivery DELIVERY = DELIVER_ALWAYS;
    int recruiter = NOBODY, member = NOBODY;
    void Describe(auto& fields) {
        fields.U8(recruiter);
        fields.U8(member);
    }
};
// | recruiter's slot |
struct RecruitMessage {
    static constexpr uint8_t ID = 116;
    static constexpr Delivery DELIVERY = DELIVER_ALWAYS;
    int recruiter = NOBODY;
    void Describe(auto& fields) { fields.U8(recruiter); }
};

// Fire teams A, B and C are 1 to 3; 0 is none.
// | fire team, 1 | count, 1 | slots |
struct AssignRequest {
    static constexpr uint8_t ID = 69;
    static constexpr Delivery DELIVERY = DELIVER_ALWAYS;
    int fire_team = 0;
    std::vector<uint8_t> members;
    void Describe(auto& fields) {
        size_t count = members.size();
        fields.U8(fire_team);
        fields.U8(count);
        members.resize(count & UINT8_MAX);
        for (uint8_t& member : members) fields.U8(member);
    }
};
// | slot, 1 | fire team, 1 |
struct AssignMessage {
    static constexpr uint8_t ID = 115;
    static constexpr Delivery DELIVERY = DELIVER_ALWAYS;
    int slot = 0, fire_team = 0;
    void Describe(auto& fields) {
        fields.U8(slot);
        fields.U8(fire_team);
    }
};

// --- Orders

// | line, 1 | count, 1 | text | slots |
struct OrdersRequest {
    static constexpr uint8_t ID = 68;
    static constexpr Delivery DELIVERY = DELIVER_ALWAYS;
    int line = 0;
    std::string text;
    std::vector<uint8_t> members;
    void Describe(auto& fields) {
        size_t count = members.size();
        fields.U8(line);
        fields.U8(count);
        fields.Text(text, LINE_MOST);
        members.resize(count & UINT8_MAX);
        for (uint8_t& member : members) fields.U8(member);
    }
};
// | line, 1 | text |
struct OrdersMessage {
    static constexpr uint8_t ID = 114;
    static constexpr Delivery DELIVERY = DELIVER_ALWAYS;
    int line = 0;
    std::string text;
    void Describe(auto& fields) {
        fields.U8(line);
        fields.Text(text, LINE_MOST);
    }
};

// | leader's slot | code, 1 |
struct GoCodeBody {
    static constexpr Delivery DELIVERY = DELIVER_ALWAYS;
    static constexpr int CODES = 6;
    int leader = NOBODY, code = 0;
    void Describe(auto& fields) {
        fields.U8(leader);
        fields.U8(code);
    }
};
struct GoCodeRequest : GoCodeBody {
    static constexpr uint8_t ID = 75;
};
struct GoCodeMessage : GoCodeBody {
    static constexpr uint8_t ID = 120;
};

// --- Waypoints

// | slot, or NOBODY for their whole fire team | name, text | position |
struct WaypointRequest {
    static constexpr uint8_t ID = 23;
    static constexpr Delivery DELIVERY = DELIVER_ALWAYS;
    int target = NOBODY;
    std::string name;
    FixedVec position;
    void Describe(auto& fields) {
        fields.U8(target);
        fields.Text(name, NAME_MOST);
        fields.Position(position);
    }
};
// The lowest byte of the height, less than a centimetre, is the marker's index at the sender: their deletion names it.
// | name, text | position | sender's index among the people, 1 |
struct WaypointMessage {
    static constexpr uint8_t ID = 51;
    static constexpr Delivery DELIVERY = DELIVER_ALWAYS;
    std::string name;
    FixedVec position;
    int sender = NOBODY;
    void Describe(auto& fields) {
        fields.Text(name, NAME_MOST);
        fields.Position(position);
        fields.U8(sender);
    }
};
// The handle is that of the marker at its sender; each receiver has another one for it.
struct DeleteWaypointRequest : HandleBody {
    static constexpr uint8_t ID = 79;
};
struct DeleteWaypointMessage : HandleBody {
    static constexpr uint8_t ID = 124;
};
