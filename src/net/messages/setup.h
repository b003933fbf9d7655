// Messages of a mission's start on a client: what is played and by which rules, up to the mission's header.
// The objects follow in worldtables.h; then they enter (joining.h).
#pragma once
#include "net/messages/message.h"

// --- Who they are

// | id of the connection, 4 |
struct ConnectionIdRequest {
    static constexpr uint8_t ID = 72;
    static constexpr Delivery DELIVERY = DELIVER_ALWAYS;
    int32_t connection = 0;
    void Describe(auto& fields) { fields.U32(connection); }
};

struct MissionStartRequest : EmptyBody {
    static constexpr uint8_t ID = 71;
};
// | spectator, 1 | team, 1 |
struct SpectatorStateMessage {
    static constexpr uint8_t ID = 117;
    static constexpr Delivery DELIVERY = DELIVER_ALWAYS;
    bool spectator = false;
    uint8_t team = 0;
    void Describe(auto& fields) {
        fields.U8(spectator);
        fields.U8(team);
    }
};

// --- Blocks that come in pieces

// | version that they have, 4 | offset of the next byte, 4 |
struct PieceRequest {
    static constexpr Delivery DELIVERY = DELIVER_ALWAYS;
    uint32_t version = 0, offset = 0;
    void Describe(auto& fields) {
        fields.U32(version);
        fields.U32(offset);
    }
};
// | version, 4 | length of the whole block, 4 | offset, 4 | bytes |
struct PieceMessage {
    static constexpr Delivery DELIVERY = DELIVER_ALWAYS;
    uint32_t version = 0, total = 0, offset = 0;
    Bytes data;
    void Describe(auto& fields) {
        fields.U32(version);
        fields.U32(total);
        fields.U32(offset);
        fields.Rest(data);
    }
};
struct ServerInfoPieceRequest : PieceRequest {
    static constexpr uint8_t ID = 51;
};
struct ServerInfoPieceMessage : PieceMessage {
    static constexpr uint8_t ID = 96;
};
struct SessionRecordPieceRequest : PieceRequest {
    static constexpr uint8_t ID = 55;
};
struct SessionRecordPieceMessage : PieceMessage {
    static constexpr uint8_t ID = 100;
};

// --- The set-up steps, in the order in which they come

struct SetupRequest : EmptyBody {
    static constexpr uint8_t ID = 9;
};

// | server's name, text | mission file, text |
struct MissionNamesMessage {
    static constexpr uint8_t ID = 44;
    static constexpr Delivery DELIVERY = DELIVER_ALWAYS;
    std::string server, mission_file;
    void Describe(auto& fields) {
        fields.Text(server, NAME_MOST);
        fields.Text(mission_file, NAME_MOST);
    }
};

// | ten numbers of 4 bytes | six of 1 | difficulty, 1 | server flags, 4 |
struct GameSettingsMessage {
    static constexpr uint8_t ID = 8;
    static constexpr Delivery DELIVERY = DELIVER_ALWAYS;
    static constexpr int32_t NO_HILL_LIMIT = 0x2222222;

    int32_t time_limit = 0;   // minutes; 0: none
    int32_t hill_limit = NO_HILL_LIMIT;
    int32_t replay = 0;
    int32_t game_type = 0;
    int32_t sides = 0;   // of games that have some: 2 or 4
    int32_t kill_limit = 0;
    int32_t timeout = 0;   // seconds until a silent player is given up; ours have it from the connection
    int32_t start_delay = 0;
    int32_t buildings_break = 0;
    int32_t death_messages = 0;
    uint8_t environment[6] = {};   // see server/setup/steps.cpp
    uint8_t difficulty = 0;
    uint32_t server_flags = 0;   // ServerFlag

    void Describe(auto& fields) {
        for (int32_t* number : {&time_limit, &hill_limit, &replay, &game_type, &sides, &kill_limit, &timeout,
                                &start_delay, &buildings_break, &death_messages})
            fields.U32(*number);
        for (uint8_t& byte : environment) fields.U8(byte);
        fields.U8(difficulty);
        fields.U32(server_flags);
    }
};

struct SetupBeginsMessage : EmptyBody {
    static constexpr uint8_t ID = 28;
};

// | the header of a mission file, 616 |
struct MissionHeaderMessage {
    static constexpr uint8_t ID = 11;
    static constexpr Delivery DELIVERY = DELIVER_ALWAYS;
    Bytes header;
    void Describe(auto& fields) { fields.Rest(header); }
};

// Weapons that are not listed may always be taken.
// | count, 1 | weapon, 1 | state, 1 | ... |
struct WeaponAvailabilityMessage {
    static constexpr uint8_t ID = 102;
    static constexpr Delivery DELIVERY = DELIVER_ALWAYS;
    struct Entry {
        uint8_t weapon = 0, state = 0;
        void Describe(auto& fields) {
            fields.U8(weapon);
            fields.U8(state);
        }
    };
    std::vector<Entry> entries;
    void Describe(auto& fields) { fields.List8(entries); }
};

// | bit n: class n, 2 |
struct ClassAvailabilityMessage {
    static constexpr uint8_t ID = 118;
    static constexpr Delivery DELIVERY = DELIVER_ALWAYS;
    uint16_t classes = 0;
    void Describe(auto& fields) { fields.U16(classes); }
};

struct SetupEndsMessage : EmptyBody {
    static constexpr uint8_t ID = 17;
};
