// The world on its way to a client who comes in: one table message after another for each object pool. Each covers what
// fits into a packet, and begins with the last record of the one before: its object is made only once.
// What changes between the tables and their entry they ask for afterwards; those messages stand at the end.
#pragma once
#include "net/messages/message.h"
#include "world/objects/dcb/vehicledcb.h"

struct WorldRequest : EmptyBody {
    static constexpr uint8_t ID = 10;
};

// | the server's milliseconds, 4 |
struct WorldStampBody {
    static constexpr Delivery DELIVERY = DELIVER_ALWAYS;
    uint32_t stamp = 0;
    void Describe(auto& fields) { fields.U32(stamp); }
};
struct WorldBeginsMessage : WorldStampBody {
    static constexpr uint8_t ID = 25;
};
struct WorldEndsMessage : WorldStampBody {   // never 0
    static constexpr uint8_t ID = 26;
};

inline constexpr size_t TABLE_BYTES = 650, TABLE_RECORDS = 400;   // of one message

// --- Buildings, plants and decorations

// | item id, 2; 0: a free place | flags, 2 | position | heading, pitch, roll: 4 each | parts, 4 | team, 1 |
// | object flags, 4 | state, 1 | group, 1 | member, 1 | break state, 1 | zone, 1 | zone radius, 2 |
// Zone 0 has a radius only with HAS_RADIUS. State and zone always come, the others with their flag.
struct StaticRecord {
    enum Flag : uint16_t {
        HAS_HEADING = 0x1,
        HAS_PITCH = 0x2,
        HAS_ROLL = 0x4,
        HAS_PARTS = 0x8,
        HAS_TEAM = 0x10,
        HAS_FLAGS = 0x20,
        HAS_GROUP = 0x40,
        HAS_MEMBER = 0x80,
        HAS_BREAK_STATE = 0x100,
        HAS_RADIUS = 0x200,
    };
    int item_id = 0;
    uint16_t has = 0;
    FixedPose pose;
    uint32_t parts = 0;   // bit k: door k is open or opens; of others the parts that are broken off
    uint8_t team = 0;
    uint32_t flags = 0;
    uint8_t state = 0, group = 0, member = 0, break_state = 0;
    uint8_t zone = 0;
    int zone_radius = 0;

    void Describe(auto& fields) {
        fields.U16(item_id);
        if (item_id == 0) return;
        fields.U16(has);
        fields.Position(pose.position);
        if (has & HAS_HEADING) fields.U32(pose.yaw);
        if (has & HAS_PITCH) fields.U32(pose.pitch);
        if (has & HAS_ROLL) fields.U32(pose.roll);
        if (has & HAS_PARTS) fields.U32(parts);
        if (has & HAS_TEAM) fields.U8(team);
        if (has & HAS_FLAGS) fields.U32(flags);
        fields.U8(state);
        if (has & HAS_GROUP) fields.U8(group);
        if (has & HAS_MEMBER) fields.U8(member);
        if (has & HAS_BREAK_STATE) fields.U8(break_state);
        fields.U8(zone);
        if (zone || (has & HAS_RADIUS)) fields.U16(zone_radius);
    }
};
// | index of the first record, 2 | count, 2 | records |
struct StaticTableMessage {
    static constexpr uint8_t ID = 16;
    static constexpr Delivery DELIVERY = DELIVER_ALWAYS;
    uint16_t first = 0;
    std::vector<StaticRecord> records;
    void Describe(auto& fields) {
        fields.U16(first);
        fields.List16(records, TABLE_RECORDS);
    }
};

// --- Vehicles and other things that move

// | flags, 2 | handle | item id, 2 | name, text | object flags, 4 | position | heading, pitch, roll: 4 each | parts, 4
// | | team, 1 | carrier's handle | parent's handle | seat mask, 1, a handle for each bit, driver's and gunner's | |
// state, 1 | AI: flags, 4, alert, 4, profile, text | group, 1 | member, 1 | mind, 1 | zone, 1, radius, 2 | radius, 2 |
// | break state, 1 |
// Handle, item, name, position and state always come, the others with their flag.
struct MovingRecord {
    enum Flag : uint16_t {
        HAS_HEADING = 0x1,
        HAS_PITCH = 0x2,
        HAS_ROLL = 0x4,
        HAS_PARTS = 0x8,
        HAS_TEAM = 0x10,
        HAS_FLAGS = 0x20,
        HAS_GROUP = 0x40,
        HAS_MEMBER = 0x80,
        HAS_CARRIER = 0x100,
        HAS_PARENT = 0x200,
        HAS_SEATS = 0x400,
        HAS_AI = 0x800,
        HAS_MIND = 0x1000,
        HAS_ZONE = 0x2000,
        HAS_BREAK_STATE = 0x4000,
        HAS_RADIUS = 0x8000,
    };
    static constexpr uint8_t MIND_PARKED = 0x80;   // beside its state: an aircraft that stands on its wheels

    uint16_t has = 0;
    uint16_t object = NO_HANDLE;
    int item_id = 0;
    std::string name;
    uint32_t flags = 0;
    FixedPose pose;
    uint32_t parts = 0;   // that are broken off
    uint8_t team = 0;
    uint16_t carrier = NO_HANDLE, parent = NO_HANDLE;
    uint8_t seat_mask = 0;
    uint16_t occupants[SEATS] = {};
    uint8_t state = 0;
    uint32_t ai_flags = 0;
    int32_t ai_alert = 0;
    std::string ai_profile;
    uint8_t group = 0, member = 0, mind = 0, zone = 0, break_state = 0;
    int zone_radius = 0;

    void Describe(auto& fields) {
        fields.U16(has);
        fields.U16(object);
        fields.U16(item_id);
        fields.Text(name, NAME_MOST);
        if (has & HAS_FLAGS) fields.U32(flags);
        fields.Position(pose.position);
        if (has & HAS_HEADING) fields.U32(pose.yaw);
        if (has & HAS_PITCH) fields.U32(pose.pitch);
        if (has & HAS_ROLL) fields.U32(pose.roll);
        if (has & HAS_PARTS) fields.U32(parts);
        if (has & HAS_TEAM) fields.U8(team);
        if (has & HAS_CARRIER) fields.U16(carrier);
        if (has & HAS_PARENT) fields.U16(parent);
        if (has & HAS_SEATS) {
            fields.U8(seat_mask);
            for (int seat = 0; seat < SEAT_DRIVER; ++seat)
                if (seat_mask >> seat & 1) fields.U16(occupants[seat]);
            fields.U16(occupants[SEAT_DRIVER]);
            fields.U16(occupants[SEAT_GUNNER]);
        }
        fields.U8(state);
        if (has & HAS_AI) {
            fields.U32(ai_flags);
            fields.U32(ai_alert);
            fields.Text(ai_profile, 15);
        }
        if (has & HAS_GROUP) fields.U8(group);
        if (has & HAS_MEMBER) fields.U8(member);
        if (has & HAS_MIND) fields.U8(mind);
        if (has & HAS_ZONE) fields.U8(zone);
        if (has & (HAS_ZONE | HAS_RADIUS)) fields.U16(zone_radius);
        if (has & HAS_BREAK_STATE) fields.U8(break_state);
    }
};
// | count, 2 | records |
struct MovingTableMessage {
    static constexpr uint8_t ID = 13;
    static constexpr Delivery DELIVERY = DELIVER_ALWAYS;
    std::vector<MovingRecord> records;
    void Describe(auto& fields) { fields.List16(records, TABLE_RECORDS); }
};

// --- People

// | handle | person type, 1; 0: nothing more | item id, 2 | connection, or SSN, 4 | name, text | low half of the
// object's flags, 2 | position | heading, 4 | team, 1 | low byte of its second flags, 1 | voice, 1 | avatar, 2 | class,
// 1 | | alert, 1 | 0 | kill byte, 1 | group, 1 | member, 1 | seat, 1 | mount kind, 1 | handle of what they sit on |
struct PersonRecord {
    uint16_t object = NO_HANDLE;
    uint8_t type = 0;
    int item_id = 0;
    int32_t identity = 0;
    std::string name;
    uint16_t flags = 0;
    FixedPose pose;
    uint8_t team = 0, flags2 = 0, voice = 0;
    uint16_t avatar = 0;
    uint8_t character_class = 0, alert = 0, spare = 0, kill_byte = 0, group = 0, member = 0, seat = 0, mount_kind = 0;
    uint16_t mount = NO_HANDLE;

    void Describe(auto& fields) {
        fields.U16(object);
        fields.U8(type);
        if (type == 0) return;
        fields.U16(item_id);
        fields.U32(identity);
        fields.Text(name, 15);
        fields.U16(flags);
        fields.Position(pose.position);
        fields.U32(pose.yaw);
        for (uint8_t* byte : {&team, &flags2, &voice}) fields.U8(*byte);
        fields.U16(avatar);
        for (uint8_t* byte : {&character_class, &alert, &spare, &kill_byte, &group, &member, &seat, &mount_kind})
            fields.U8(*byte);
        fields.U16(mount);
    }
};
// | count, 2 | records |
struct PeopleTableMessage {
    static constexpr uint8_t ID = 12;
    static constexpr Delivery DELIVERY = DELIVER_ALWAYS;
    std::vector<PersonRecord> records;
    void Describe(auto& fields) { fields.List16(records, TABLE_RECORDS); }
};

// --- Markers

// | item id, 2; 0: a free place | flags, 1 | position | heading, 4 | size, 4 | zone radius, 2 | low half of the SSN, 2
// | | team, 1 | number of its name, 2 | zone, 1 |     The SSN always comes, the others with their flag.
// An effect marker has the number of its effect in place of the radius, and its key in that of the name.
struct MarkerRecord {
    enum Flag : uint8_t {
        HAS_HEADING = 0x1,
        HAS_SIZE = 0x2,
        HAS_RADIUS = 0x4,
        HAS_TEAM = 0x8,
        HAS_NAME_NUMBER = 0x10,
        HAS_ZONE = 0x20,
    };
    int item_id = 0;
    uint8_t has = 0;
    FixedPose pose;
    Fixed size = 0;
    int zone_radius = 0;
    uint16_t ssn = 0;
    uint8_t team = 0;
    uint16_t name_number = 0;
    uint8_t zone = 0;

    void Describe(auto& fields) {
        fields.U16(item_id);
        if (item_id == 0) return;
        fields.U8(has);
        fields.Position(pose.position);
        if (has & HAS_HEADING) fields.U32(pose.yaw);
        if (has & HAS_SIZE) fields.U32(size);
        if (has & HAS_RADIUS) fields.I16(zone_radius);
        fields.U16(ssn);
        if (has & HAS_TEAM) fields.U8(team);
        if (has & HAS_NAME_NUMBER) fields.U16(name_number);
        if (has & HAS_ZONE) fields.U8(zone);
    }
};
// | index of the first record, 2 | count, 2 | records |
struct MarkerTableMessage {
    static constexpr uint8_t ID = 32;
    static constexpr Delivery DELIVERY = DELIVER_ALWAYS;
    uint16_t first = 0;
    std::vector<MarkerRecord> records;
    void Describe(auto& fields) {
        fields.U16(first);
        fields.List16(records, TABLE_RECORDS);
    }
};

// --- The ground

// | a piece of world/terrain/data/tiledata.cpp |
struct TileDataMessage {
    static constexpr uint8_t ID = 69;
    static constexpr Delivery DELIVERY = DELIVER_ALWAYS;
    Bytes piece;
    void Describe(auto& fields) { fields.Rest(piece); }
};

// --- What happened meanwhile

// | from and to, the server's milliseconds: 4 each | handle to begin with |
struct EndedObjectsRequest {
    static constexpr uint8_t ID = 40;
    static constexpr Delivery DELIVERY = DELIVER_ALWAYS;
    uint32_t from = 0, to = 0;
    uint16_t first = 0;
    void Describe(auto& fields) {
        fields.U32(from);
        fields.U32(to);
        fields.U16(first);
    }
};

struct HandleEntry {
    uint16_t object = NO_HANDLE;
    void Describe(auto& fields) { fields.U16(object); }
};
// | handle to go on with, or none | handles |
struct EndedObjectsMessage {
    static constexpr uint8_t ID = 78;
    static constexpr Delivery DELIVERY = DELIVER_ALWAYS;
    static constexpr size_t MOST = 33;
    uint16_t next = NO_HANDLE;
    std::vector<HandleEntry> objects;
    void Describe(auto& fields) {
        fields.U16(next);
        fields.ListToEnd(objects, MOST);
    }
};

// | place in the list, 2 |
struct ChangedSideRequest {
    static constexpr uint8_t ID = 41;
    static constexpr Delivery DELIVERY = DELIVER_ALWAYS;
    uint16_t place = 0;
    void Describe(auto& fields) { fields.U16(place); }
};
// | the request's place, 2 | handle | team, 1 | a player's avatar, 2 | and voice, 1 |
struct ChangedSideMessage {
    static constexpr uint8_t ID = 81;
    static constexpr Delivery DELIVERY = DELIVER_ALWAYS;
    uint16_t place = 0, object = NO_HANDLE;
    uint8_t team = 0;
    uint16_t avatar = 0;
    uint8_t voice = 0;
    void Describe(auto& fields) {
        fields.U16(place);
        fields.U16(object);
        fields.U8(team);
        fields.U16(avatar);
        fields.U8(voice);
    }
};

struct GameInfoRequest : EmptyBody {   // answered by GAME_INFO_MESSAGE of combat/rules/score/gameinfo.h
    static constexpr uint8_t ID = 45;
};

struct FreePeopleRequest : EmptyBody {
    static constexpr uint8_t ID = 50;
};
// | indexes of the pool's free places, 2 each |
struct FreePeopleMessage {
    static constexpr uint8_t ID = 93;
    static constexpr Delivery DELIVERY = DELIVER_ALWAYS;
    static constexpr size_t MOST = 256;
    struct Place {
        uint16_t index = 0;
        void Describe(auto& fields) { fields.U16(index); }
    };
    std::vector<Place> places;
    void Describe(auto& fields) { fields.ListToEnd(places, MOST); }
};
