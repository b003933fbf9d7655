// Messages of joining: entering the game, and what keeps a connection measured and checked.
#pragma once
#include "net/messages/message.h"
#include <array>

// --- Entering

// | mission file, text | checksum of the heights, 4 | of the colour map, 4 | build, 4 |
struct EnterRequest {
    static constexpr uint8_t ID = 11;
    static constexpr Delivery DELIVERY = DELIVER_ALWAYS;
    std::string mission;
    uint32_t height_crc = 0, colour_crc = 0, build = 0;

    void Describe(auto& fields) {
        fields.Text(mission, LINE_MOST);
        fields.U32(height_crc);
        fields.U32(colour_crc);
        fields.U32(build);
    }
};

// | switched-off entries of the character classes, 2 |
struct AttributeSwitchesMessage {
    static constexpr uint8_t ID = 66;
    static constexpr Delivery DELIVERY = DELIVER_ALWAYS;   // the next one comes with the checks, 12 seconds later
    uint16_t switches = 0;
    void Describe(auto& fields) { fields.U16(switches); }
};

// | entry, 1 |
struct AttributeOffMessage {
    static constexpr uint8_t ID = 65;
    static constexpr Delivery DELIVERY = DELIVER_ALWAYS;
    uint8_t entry = 0;
    void Describe(auto& fields) { fields.U8(entry); }
};

// | milliseconds, 4 | position | heading, pitch, roll: short angles | flags, 1 | carried rounds, 128 x 4 |
// | count, 2 | waypoints: marker, 2 | number of its name, 2 | chained, 1 | count, 2 | names of locations, texts |
struct EntryMessage {
    static constexpr uint8_t ID = 15;
    static constexpr Delivery DELIVERY = DELIVER_ALWAYS;
    enum Flag : uint8_t { INSERTION_POINTS = 0x1, NO_DEFAULT_SPAWNS = 0x2, CEASE_FIRE = 0x8 };
    static constexpr size_t WAYPOINTS = 128, LOCATIONS = 256;

    struct Waypoint {
        uint16_t marker = 0, name_number = 0;
        bool chained = false;
        void Describe(auto& fields) {
            fields.U16(marker);
            fields.U16(name_number);
            fields.U8(chained);
        }
    };
    struct Location {
        std::string name;
        void Describe(auto& fields) { fields.Text(name, 63); }
    };

    uint32_t stamp = 0;
    FixedPose pose;
    uint8_t flags = 0;
    std::array<int, 128> carried = {};
    std::vector<Waypoint> waypoints;   // only in co-operative games
    std::vector<Location> locations;

    void Describe(auto& fields) {
        fields.U32(stamp);
        fields.Position(pose.position);
        for (Angle* angle : {&pose.yaw, &pose.pitch, &pose.roll}) fields.ShortAngle(*angle);
        fields.U8(flags);
        for (int& rounds : carried) fields.U32(rounds);
        fields.List16(waypoints, WAYPOINTS);
        fields.List16(locations, LOCATIONS);
    }
};

// | slot, 1 |
struct PlayerEnteredMessage {
    static constexpr uint8_t ID = 77;
    static constexpr Delivery DELIVERY = DELIVER_ALWAYS;
    uint8_t slot = 0;
    void Describe(auto& fields) { fields.U8(slot); }
};

struct EntryCompleteMessage : EmptyBody {
    static constexpr uint8_t ID = 62;
};

// The mission is over or starts again: everybody has to enter anew.
struct BackToJoiningMessage : EmptyBody {
    static constexpr uint8_t ID = 37;
};

// --- Measuring

// | the asker's milliseconds, 4 | 1: please echo, 0: this is the echo |
struct PingBody {
    uint32_t time = 0;
    bool wants_echo = false;
    void Describe(auto& fields) {
        fields.U32(time);
        fields.U8(wants_echo);
    }
};
struct PingRequest : PingBody {
    static constexpr uint8_t ID = 44;
    static constexpr Delivery DELIVERY = DELIVER_ONCE;
};
struct PingMessage : PingBody {
    static constexpr uint8_t ID = 87;
    static constexpr Delivery DELIVERY = DELIVER_SECOND;
};

// | level of the sender's quality meter, 1 |
struct QualityRequest {
    static constexpr uint8_t ID = 76;
    static constexpr Delivery DELIVERY = DELIVER_TEXT;
    uint8_t level = 0;
    void Describe(auto& fields) { fields.U8(level); }
};
struct QualityMessage {
    static constexpr uint8_t ID = 121;
    static constexpr Delivery DELIVERY = DELIVER_ALWAYS;
    uint8_t level = 0;
    void Describe(auto& fields) { fields.U8(level); }
};

// | packets by which a client delays what it sends, 4 |
struct NetworkDelayMessage {
    static constexpr uint8_t ID = 27;
    static constexpr Delivery DELIVERY = DELIVER_ALWAYS;
    int value = 0;
    void Describe(auto& fields) { fields.U32(value); }
};

// The client's own account of its line.
struct QualityReportMessage : EmptyBody {
    static constexpr uint8_t ID = 125;
};
// | the server's level, 4 | three counters of the client's meter, 4 each |
struct QualityReportRequest {
    static constexpr uint8_t ID = 80;
    static constexpr Delivery DELIVERY = DELIVER_ALWAYS;
    std::array<int32_t, 4> values = {};
    void Describe(auto& fields) {
        for (int32_t& value : values) fields.U32(value);
    }
};

// --- Checking

// | number, 4 |
struct SessionNumberMessage {
    static constexpr uint8_t ID = 57;
    static constexpr Delivery DELIVERY = DELIVER_ALWAYS;
    uint32_t number = 0;
    void Describe(auto& fields) { fields.U32(number); }
};

// | counter, 4 |
struct SlotCounterMessage {
    static constexpr uint8_t ID = 67;
    static constexpr Delivery DELIVERY = DELIVER_ALWAYS;
    uint32_t counter = 0;
    void Describe(auto& fields) { fields.U32(counter); }
};

// | weapon or ammunition, 1 | key, 2 |
struct DefinitionCheckBody {
    static constexpr Delivery DELIVERY = DELIVER_ONCE;
    uint8_t index = 0;
    uint16_t key = 0;
    void Describe(auto& fields) {
        fields.U8(index);
        fields.U16(key);
    }
};
struct WeaponCheckMessage : DefinitionCheckBody {   // weapon 255: the whole table
    static constexpr uint8_t ID = 48;
};
struct AmmoCheckMessage : DefinitionCheckBody {
    static constexpr uint8_t ID = 49;
};
struct ModelCheckMessage {   // asks for the checksums from a place of the list on
    static constexpr uint8_t ID = 104;
    static constexpr Delivery DELIVERY = DELIVER_ONCE;
    uint32_t first = 0;
    void Describe(auto& fields) { fields.U32(first); }
};

// --- and the answers

// | counter, 4 | milliseconds of the client, 4 |
struct SlotCounterRequest {
    static constexpr uint8_t ID = 8;
    static constexpr Delivery DELIVERY = DELIVER_ALWAYS;
    uint32_t counter = 0, time = 0;
    void Describe(auto& fields) {
        fields.U32(counter);
        fields.U32(time);
    }
};

// | checksum of their class, 4 |
struct AttributeCheckRequest {
    static constexpr uint8_t ID = 28;
    static constexpr Delivery DELIVERY = DELIVER_ALWAYS;
    uint32_t crc = 0;
    void Describe(auto& fields) { fields.U32(crc); }
};

// | weapon, 1 | checksum, 4 |
struct WeaponCheckRequest {
    static constexpr uint8_t ID = 32;
    static constexpr Delivery DELIVERY = DELIVER_ALWAYS;
    static constexpr uint32_t ANSWER_WITH_KEY = 0x7A57A81E;   // for the whole table, when a key was asked with
    uint8_t index = 0;
    uint32_t crc = 0;
    void Describe(auto& fields) {
        fields.U8(index);
        fields.U32(crc);
    }
};
// | ammunition, 1 | checksum, 4 | key, 4 |
struct AmmoCheckRequest {
    static constexpr uint8_t ID = 33;
    static constexpr Delivery DELIVERY = DELIVER_ALWAYS;
    uint8_t index = 0;
    uint32_t crc = 0, key = 0;
    void Describe(auto& fields) {
        fields.U8(index);
        fields.U32(crc);
        fields.U32(key);
    }
};

// | place of the first, 4 | checksums, 4 each |
struct ModelCheckRequest {
    static constexpr uint8_t ID = 61;
    static constexpr Delivery DELIVERY = DELIVER_ONCE;
    static constexpr size_t MOST = 50;
    struct Checksum {
        uint32_t crc = 0;
        void Describe(auto& fields) { fields.U32(crc); }
    };
    uint32_t first = 0;
    std::vector<Checksum> checksums;
    void Describe(auto& fields) {
        fields.U32(first);
        fields.ListToEnd(checksums, MOST);
    }
};
