// Messages about the players: the list, the roster of a side, scores, squads and fire teams.
#pragma once
#include "net/messages/message.h"
#include <array>

// --- The player list

enum PlayerInfoPart : uint16_t {
    INFO_NAME = 0x1,
    INFO_TAG = 0x2,
    INFO_TEAM = 0x4,
    INFO_WOUNDED = 0x8,
    INFO_CONNECTION = 0x10,
    INFO_CLASS = 0x20,
    INFO_LEADER = 0x40,
    INFO_FIRE_TEAM = 0x80,
    INFO_QUALITY = 0x400,
    INFO_SQUAD = 0x800,
    INFO_SPECTATOR = 0x1000,
    INFO_ALL = 0x1CF7,      // but INFO_WOUNDED
    INFO_WALK = 0x4000,     // the client goes on to ask for the next slot
    INFO_NOBODY = 0x8000,   // the slot is empty: nothing follows
};

// | slot, 1 | PlayerInfoPart, 2 |
struct PlayerInfoRequest {
    static constexpr uint8_t ID = 34;
    static constexpr Delivery DELIVERY = DELIVER_ALWAYS;
    int slot = 0, parts = 0;
    void Describe(auto& fields) {
        fields.U8(slot);
        fields.U16(parts);
    }
};

// | slot, 1 | PlayerInfoPart, 2 | their index among the people, 1 | the parts, in the order of Describe |
struct PlayerInfoMessage {
    static constexpr uint8_t ID = 70;
    static constexpr Delivery DELIVERY = DELIVER_ALWAYS;
    static constexpr uint8_t CALLS_MEDIC = 0x80;   // in `wounded`, beside the seconds

    int slot = 0, parts = 0, person = NOBODY;
    std::string name, tag, connection;
    uint8_t team = 0, wounded = 0;
    uint8_t character_class = 0;   // other hosts may send something else in its place
    bool spectator = false;
    uint8_t leader = NOBODY, fire_team = 0, quality = 0;
    int32_t squad = 0;

    void Describe(auto& fields) {
        fields.U8(slot);
        fields.U16(parts);
        if (parts & INFO_NOBODY) return;
        fields.U8(person);
        if (parts & INFO_NAME) fields.Text(name, NAME_MOST);
        if (parts & INFO_TAG) fields.Text(tag, 15);
        if (parts & INFO_CONNECTION) fields.Text(connection, 15);
        if (parts & INFO_TEAM) fields.U8(team);
        if (parts & INFO_WOUNDED) fields.U8(wounded);
        if (parts & INFO_CLASS) fields.U8(character_class);
        if (parts & INFO_SPECTATOR) fields.U8(spectator);
        if (parts & INFO_LEADER) fields.U8(leader);
        if (parts & INFO_FIRE_TEAM) fields.U8(fire_team);
        if (parts & INFO_QUALITY) fields.U8(quality);
        if (parts & INFO_SQUAD) fields.U32(squad);
    }
};

// | kind, 1 | name of the player or the squad | of those who join or leave the team, 1 |
struct ListChangeMessage {
    static constexpr uint8_t ID = 50;
    static constexpr Delivery DELIVERY = DELIVER_ALWAYS;
    enum Kind : uint8_t { JOINED = 1, LEFT, SQUAD_JOINED, SQUAD_LEFT, SPECTATES };
    uint8_t kind = 0;
    std::string name;
    uint8_t team = 0;

    void Describe(auto& fields) {
        fields.U8(kind);
        fields.Text(name, 64);
        if (kind == JOINED || kind == LEFT) fields.U8(team);
    }
};

struct RosterRequest : EmptyBody {
    static constexpr uint8_t ID = 35;
};
// | count, 1 | members of the asker's side: slot, 1 | handle |
struct RosterMessage {
    static constexpr uint8_t ID = 76;
    static constexpr Delivery DELIVERY = DELIVER_ALWAYS;
    struct Member {
        int slot = 0;
        uint16_t object = NO_HANDLE;
        void Describe(auto& fields) {
            fields.U8(slot);
            fields.U16(object);
        }
    };
    std::vector<Member> members;
    void Describe(auto& fields) { fields.List8(members); }
};

// --- Scores

// | flags, 1 | count, 1 | rows: slot, 1 | handle | result, 2 | points, 2 | spectator, 1 |
// | sides, 1 | teams 0 to sides: result, 2 | points, 2 | hill, 1 | objectives, 1 | players, 1 | spectators, 1 |
struct ScoreboardMessage {
    static constexpr uint8_t ID = 22;
    static constexpr Delivery DELIVERY = DELIVER_ONCE;
    enum Flag : uint8_t { TEAM_VALUES = 0x1, SHOWS_TIME = 0x2 };
    static constexpr size_t ROWS = 252;
    static constexpr int NO_TEAM_ROWS = 128;   // and more, as `sides`

    struct Row {
        int slot = 0;
        uint16_t object = NO_HANDLE;
        int result = 0, points = 0;
        uint8_t spectator = 0;   // bit 0
        void Describe(auto& fields) {
            fields.U8(slot);
            fields.U16(object);
            fields.I16(result);
            fields.I16(points);
            fields.U8(spectator);
        }
    };
    struct Team {
        int result = 0, points = 0, hill = 0, objectives = 0;
    };
    uint8_t flags = 0;
    std::vector<Row> rows;
    int sides = 0;
    std::vector<Team> teams;
    int players = 0, spectators = 0;

    void Describe(auto& fields) {
        fields.U8(flags);
        fields.List8(rows, ROWS);
        fields.U8(sides);
        teams.resize(sides < NO_TEAM_ROWS ? static_cast<size_t>(sides) + 1 : 0);
        for (Team& team : teams) {
            fields.I16(team.result);
            fields.I16(team.points);
            fields.U8(team.hill);
            fields.U8(team.objectives);
        }
        fields.U8(players);
        fields.U8(spectators);
    }
};

// | the receiver's points, 4 |
struct ScoreCounterMessage {
    static constexpr uint8_t ID = 129;
    static constexpr Delivery DELIVERY = DELIVER_ALWAYS;
    int32_t points = 0;
    void Describe(auto& fields) { fields.U32(points); }
};

// | slot, 1 | name | rank, text | counters, 15 x 4 | with a team, 1 | team, 1 | its counters | two more, 4 each |
struct StatisticsMessage {
    static constexpr uint8_t ID = 79;
    static constexpr Delivery DELIVERY = DELIVER_ALWAYS;
    using Counters = std::array<int32_t, 15>;
    int slot = 0;
    std::string name, rank;
    Counters counters = {};
    bool has_team = false;
    uint8_t team = 0;
    Counters team_counters = {};
    int32_t players_in_zone = 0, hold_seconds = 0;

    void Describe(auto& fields) {
        fields.U8(slot);
        fields.Text(name, NAME_MOST);
        fields.Text(rank, NAME_MOST);
        for (int32_t& counter : counters) fields.U32(counter);
        fields.U8(has_team);
        if (!has_team) return;
        fields.U8(team);
        for (int32_t& counter : team_counters) fields.U32(counter);
        fields.U32(players_in_zone);
        fields.U32(hold_seconds);
    }
};

// Closes the page.
struct StatisticsEndMessage : EmptyBody {
    static constexpr uint8_t ID = StatisticsMessage::ID;
};

// --- Squads of the lobby

// | kind, 1 | id, 4 | unless it has left: name | tag, texts |
struct SquadMessage {
    static constexpr uint8_t ID = 106;
    static constexpr Delivery DELIVERY = DELIVER_ALWAYS;
    enum Kind : uint8_t { JOINED = 1, LEFT, LISTED };
    uint8_t kind = 0;
    int32_t id = 0;
    std::string name, tag;

    void Describe(auto& fields) {
        fields.U8(kind);
        fields.U32(id);
        if (kind == LEFT) return;
        fields.Text(name, 64);
        fields.Text(tag, 8);
    }
};

// The squad after this one, in the order of their ids: a client walks the list with it.
struct NextSquadRequest {
    static constexpr uint8_t ID = 78;
    static constexpr Delivery DELIVERY = DELIVER_ALWAYS;
    int32_t id = 0;
    void Describe(auto& fields) { fields.U32(id); }
};

// --- What a player wants to be

// | slot of whom they want out of the game, 1 |
struct VoteRequest {
    static constexpr uint8_t ID = 63;
    static constexpr Delivery DELIVERY = DELIVER_ALWAYS;
    int slot = NOBODY;
    void Describe(auto& fields) { fields.U8(slot); }
};
struct SwitchSidesRequest : EmptyBody {
    static constexpr uint8_t ID = 77;
};
// Ours changes its class together with its weapons: LoadoutRequest.
// | class, 4 |
struct ClassRequest {
    static constexpr uint8_t ID = 27;
    static constexpr Delivery DELIVERY = DELIVER_ALWAYS;
    int character_class = 0;
    void Describe(auto& fields) { fields.U32(character_class); }
};

// | index among the people, 1 | team, 1 | status, 1 | avatar, 2 |
struct PersonTeamMessage {
    static constexpr uint8_t ID = 41;
    static constexpr Delivery DELIVERY = DELIVER_ALWAYS;
    int person = NOBODY;
    uint8_t team = 0, status = 0;
    uint16_t avatar = 0;
    void Describe(auto& fields) {
        fields.U8(person);
        fields.U8(team);
        fields.U8(status);
        fields.U16(avatar);
    }
};

// | slot, 1 | value, 2 | ... | NOBODY, or the body's end |
struct PlayerValuesMessage {
    static constexpr uint8_t ID = 91;
    static constexpr Delivery DELIVERY = DELIVER_ALWAYS;
    struct Value {
        int slot = NOBODY, value = 0;
        bool IsEnd() const { return slot == NOBODY; }
        void DescribeKey(auto& fields) { fields.U8(slot); }
        void Describe(auto& fields) { fields.U16(value); }
    };
    std::vector<Value> values;
    void Describe(auto& fields) { fields.EndedList(values, UINT8_MAX); }
};

// --- What the client counts beside the scores

// | key, 4 |
struct ExperienceKeyMessage {
    static constexpr uint8_t ID = 128;
    static constexpr Delivery DELIVERY = DELIVER_ALWAYS;
    uint32_t key = 0;
    void Describe(auto& fields) { fields.U32(key); }
};
// | total for the current key, 4 |
struct ExperienceMessage {
    static constexpr uint8_t ID = 130;
    static constexpr Delivery DELIVERY = DELIVER_ALWAYS;
    int32_t total = 0;
    void Describe(auto& fields) { fields.U32(total); }
};
// | name, text | value, 4 | ... | an empty name |
struct PlayerRecordMessage {
    static constexpr uint8_t ID = 131;
    static constexpr Delivery DELIVERY = DELIVER_ALWAYS;
    struct Value {
        std::string name;
        int32_t value = 0;
        bool IsEnd() const { return name.empty(); }
        void DescribeKey(auto& fields) { fields.Text(name, LINE_MOST); }
        void Describe(auto& fields) { fields.U32(value); }
    };
    std::vector<Value> values;
    void Describe(auto& fields) { fields.EndedList(values, 32); }
};

// --- Giving up

struct SuicideRequest : EmptyBody {
    static constexpr uint8_t ID = 65;
};
