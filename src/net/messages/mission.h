// Messages of the mission: what it is, what it tells the players, its map and takeovers, and its end.
#pragma once
#include "net/messages/message.h"

// | connection's name | player's name | server | title | mission file: texts | game type, 4 | 0 | expansion, text |
struct ServerInfoMessage {
    static constexpr uint8_t ID = 123;
    static constexpr Delivery DELIVERY = DELIVER_ALWAYS;
    static constexpr size_t TITLE_MOST = 63;   // as in the mission's summary
    std::string connection_name, player_name, server_name, title, mission_file;
    uint32_t game_type = 0;
    std::string spare, expansion;

    void Describe(auto& fields) {
        for (std::string* text : {&connection_name, &player_name, &server_name}) fields.Text(*text, NAME_MOST);
        fields.Text(title, TITLE_MOST);
        fields.Text(mission_file, NAME_MOST);
        fields.U32(game_type);
        fields.Text(spare, NAME_MOST);
        fields.Text(expansion, NAME_MOST);
    }
};

// | the text that is shown second | the one that is shown first |
struct BriefingMessage {
    static constexpr uint8_t ID = 126;
    static constexpr Delivery DELIVERY = DELIVER_ALWAYS;
    std::string second, first;
    void Describe(auto& fields) {
        fields.Text(second, PAGE_MOST);
        fields.Text(first, PAGE_MOST);
    }
};

// | key of the dialogue, text | line, 2 |
struct DialogMessage {
    static constexpr uint8_t ID = 40;
    static constexpr Delivery DELIVERY = DELIVER_ALWAYS;
    std::string key;
    uint16_t line = 0;
    void Describe(auto& fields) {
        fields.Text(key, LINE_MOST);
        fields.U16(line);
    }
};

// | 0 | place in the mission's list, 4 | win, 4 | shown value, 4 | with sound, 1 |
// | 1 | value, 4 | key of a mission text |
struct DirectiveMessage {
    static constexpr uint8_t ID = 63;
    static constexpr Delivery DELIVERY = DELIVER_TEXT;
    enum Kind : uint8_t { LISTED, TEXT };
    uint8_t kind = LISTED;
    int32_t place = 0, win = 0, value = 0;
    uint8_t sound = 0;
    std::string key;

    void Describe(auto& fields) {
        fields.U8(kind);
        if (kind == LISTED) {
            for (int32_t* number : {&place, &win, &value}) fields.U32(*number);
            fields.U8(sound);
        } else if (kind == TEXT) {
            fields.U32(value);
            fields.Text(key, LINE_MOST);
        }
    }
};

// A keyword of the mission's scripts that runs on clients, too; the scripts know how long each argument is.
// | keyword, 2 | arguments |
struct ScriptMessage {
    static constexpr uint8_t ID = 35;
    static constexpr Delivery DELIVERY = DELIVER_ALWAYS;
    uint16_t keyword = 0;
    Bytes arguments;

    void Describe(auto& fields) {
        fields.U16(keyword);
        fields.Rest(arguments);
    }
};

// --- The map

// | count, 1 | blips: handle | kind, 1 | colour, 1 | dead, 1 | zone, 1 |
struct BlipsMessage {
    static constexpr uint8_t ID = 64;
    static constexpr Delivery DELIVERY = DELIVER_SECOND;   // what moves has its turn only every half a minute
    static constexpr size_t MOST = 16;
    enum ZoneBit : uint8_t { OTHERS_MAY_TAKE = 0x40, OWN_MAY_TAKE = 0x80 };   // beside its number

    struct Blip {
        uint16_t handle = NO_HANDLE;
        uint8_t kind = 0, colour = 0, dead = 0, zone = 0;
        void Describe(auto& fields) {
            fields.U16(handle);
            for (uint8_t* byte : {&kind, &colour, &dead, &zone}) fields.U8(*byte);
        }
    };
    std::vector<Blip> blips;
    void Describe(auto& fields) { fields.List8(blips, MOST); }
};

// | count, 1 | markers: owner's handle | place | seconds left, 2 | kind, 1 | radius in metres, 1 |
struct TeamMarkersMessage {
    static constexpr uint8_t ID = 107;
    static constexpr Delivery DELIVERY = DELIVER_ONCE;

    struct Marker {
        uint16_t owner = NO_HANDLE;
        FixedVec position;
        uint16_t seconds = 0;
        uint8_t kind = 0, radius = 0;
        void Describe(auto& fields) {
            fields.U16(owner);
            fields.Place(position);
            fields.U16(seconds);
            fields.U8(kind);
            fields.U8(radius);
        }
    };
    std::vector<Marker> markers;
    void Describe(auto& fields) { fields.List8(markers); }
};

// --- Takeovers

// | handle | holding team, 1 | taking team, 1 | progress, 2 | needed, 2 | takers, 1 |
struct TakeoverProgressMessage {
    static constexpr uint8_t ID = 83;
    static constexpr Delivery DELIVERY = DELIVER_ALWAYS;
    uint16_t point = NO_HANDLE;
    int holder = 0, taker = 0, progress = 0, needed = 0, rate = 0;

    void Describe(auto& fields) {
        fields.U16(point);
        fields.U8(holder);
        fields.U8(taker);
        fields.U16(progress);
        fields.U16(needed);
        fields.U8(rate);
    }
};

// | handle | takers, 1 |
struct TakeoverRateMessage {
    static constexpr uint8_t ID = 108;
    static constexpr Delivery DELIVERY = DELIVER_ALWAYS;
    uint16_t point = NO_HANDLE;
    int rate = 0;
    void Describe(auto& fields) {
        fields.U16(point);
        fields.U8(rate);
    }
};

// | handle | team, 1 | strength, 4 | full strength, 4 | this second's change, 2 | own people inside, 1 | others, 1 |
struct CaptureProgressMessage {
    static constexpr uint8_t ID = 111;
    static constexpr Delivery DELIVERY = DELIVER_ONCE;
    uint16_t point = NO_HANDLE;
    int team = 0;
    Fixed strength = 0, full = 0;
    int change = 0;
    uint8_t own = 0, others = 0;

    void Describe(auto& fields) {
        fields.U16(point);
        fields.U8(team);
        fields.U32(strength);
        fields.U32(full);
        fields.I16(change);
        fields.U8(own);
        fields.U8(others);
    }
};

// --- The end

// The game decides between two layouts, which both ends know; the body does not say which.
// | winner, 1 | results of sides 1 and 2, 2 each | tie, 1 | the receiver's row, 1 |
struct SidesGameOverMessage {
    static constexpr uint8_t ID = 29;
    static constexpr Delivery DELIVERY = DELIVER_ALWAYS;
    int winner = 0, results[2] = {};
    bool tie = false;
    uint8_t own_row = NOBODY;

    void Describe(auto& fields) {
        fields.U8(winner);
        for (int& result : results) fields.I16(result);
        fields.U8(tie);
        fields.U8(own_row);
    }
};
// Network games without sides: | the best three, texts | their results, 2 each | tie, 1 | the receiver's row, 1 |
struct PlayersGameOverMessage {
    static constexpr uint8_t ID = SidesGameOverMessage::ID;
    static constexpr Delivery DELIVERY = DELIVER_ALWAYS;
    std::string names[3];
    int results[3] = {};
    bool tie = false;
    uint8_t own_row = NOBODY;

    void Describe(auto& fields) {
        for (std::string& name : names) fields.Text(name, NAME_MOST);
        for (int& result : results) fields.I16(result);
        fields.U8(tie);
        fields.U8(own_row);
    }
};

// Asked when a saved game waits: the answer comes once the player has entered, and is the moment to load it.
struct LoadPointRequest : EmptyBody {
    static constexpr uint8_t ID = 48;
    static constexpr Delivery DELIVERY = DELIVER_TEXT;
};
struct LoadPointMessage : EmptyBody {
    static constexpr uint8_t ID = 92;
};

// --- What few servers say

struct LeaveMissionMessage : EmptyBody {
    static constexpr uint8_t ID = 43;
    static constexpr uint8_t OTHER_ID = 61;   // means the same
};

// | seconds, 2; negative: no limit |
struct TimeLeftMessage {
    static constexpr uint8_t ID = 31;
    static constexpr Delivery DELIVERY = DELIVER_ALWAYS;
    int seconds = -1;
    void Describe(auto& fields) { fields.I16(seconds); }
};

// | count, 2 | positions |
struct SpawnMarkersMessage {
    static constexpr uint8_t ID = 72;
    static constexpr Delivery DELIVERY = DELIVER_ALWAYS;
    static constexpr size_t MOST = 340;   // fill a body
    struct Place {
        FixedVec position;
        void Describe(auto& fields) { fields.Position(position); }
    };
    std::vector<Place> places;
    void Describe(auto& fields) { fields.List16(places, MOST); }
};

// For the menus' web pages: | name | value, texts |
struct MenuVariableMessage {
    static constexpr uint8_t ID = 46;
    static constexpr Delivery DELIVERY = DELIVER_ALWAYS;
    std::string name, value;
    void Describe(auto& fields) {
        fields.Text(name, 511);
        fields.Text(value, BODY_MOST);
    }
};

// | 1: the receiver's own person disappears, 0: they are back |
struct VanishMessage {
    static constexpr uint8_t ID = 99;
    static constexpr Delivery DELIVERY = DELIVER_ALWAYS;
    bool on = false;
    void Describe(auto& fields) { fields.U8(on); }
};

// | 1, else nothing follows | position | heading, pitch, roll: whole angles, 4 each |
struct TeleportMessage {
    static constexpr uint8_t ID = 103;
    static constexpr Delivery DELIVERY = DELIVER_ALWAYS;
    bool ok = false;
    FixedPose pose;
    void Describe(auto& fields) {
        fields.U8(ok);
        if (!ok) return;
        fields.Position(pose.position);
        for (Angle* angle : {&pose.yaw, &pose.pitch, &pose.roll}) fields.U32(*angle);
    }
};
