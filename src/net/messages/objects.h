// Messages about single objects: their state, their end, doors, seats, and what is dropped and picked up.
#pragma once
#include "net/messages/message.h"

// | handle |
struct HandleBody {
    static constexpr Delivery DELIVERY = DELIVER_ALWAYS;
    uint16_t object = NO_HANDLE;
    void Describe(auto& fields) { fields.U16(object); }
};

// | handle | value, 2 |
struct HandleValueBody {
    static constexpr Delivery DELIVERY = DELIVER_ALWAYS;
    uint16_t object = NO_HANDLE;
    int value = 0;
    void Describe(auto& fields) {
        fields.U16(object);
        fields.I16(value);
    }
};

// --- State

struct UnknownObjectRequest : HandleBody {
    static constexpr uint8_t ID = 15;
};

// | a record of net/codecs/replication.h |
struct ObjectStateBody {
    static constexpr Delivery DELIVERY = DELIVER_ONCE;
    Bytes record;
    void Describe(auto& fields) { fields.Rest(record); }
};
struct PlayerStateRequest : ObjectStateBody {
    static constexpr uint8_t ID = 12;
};
struct ObjectStateMessage : ObjectStateBody {
    static constexpr uint8_t ID = 68;
};
struct ObjectRecordMessage : ObjectStateBody {   // the same, from tools that replay a game
    static constexpr uint8_t ID = 23;
};

// A person or a moving thing, for a client that has not got it, or has another in its place.
// | handle | item id, 2 | kind of the item, 1 | team, 1 | low half of its flags, 2 | connection, or SSN, 4 | name, text
// | | carrier's, parent's, seat's handle | seat mask, 1 | a handle for each of its bits | driver's, gunner's handle |
// | position | heading, pitch: short angles | low byte of its second flags, 1 | voice, 1 | avatar, 2 | class, 1 | 0 |
// | kill byte, 1 | group, 1 | member, 1 |
struct FullObjectMessage {
    static constexpr uint8_t ID = 24;
    static constexpr Delivery DELIVERY = DELIVER_ALWAYS;
    static constexpr int PASSENGERS = 8;

    uint16_t object = NO_HANDLE;
    int item_id = 0;
    uint8_t kind = 0, team = 0;
    uint16_t flags = 0;
    int32_t identity = 0;
    std::string name;
    uint16_t carrier = NO_HANDLE, parent = NO_HANDLE, mount = NO_HANDLE;
    uint8_t seat_mask = 0;
    uint16_t passengers[PASSENGERS] = {};
    uint16_t driver = NO_HANDLE, gunner = NO_HANDLE;
    FixedPose pose;
    uint8_t flags2 = 0, voice = 0;
    uint16_t avatar = 0;
    uint8_t character_class = 0, spare = 0, kill_byte = 0, group = 0, member = 0;

    void Describe(auto& fields) {
        fields.U16(object);
        fields.U16(item_id);
        fields.U8(kind);
        fields.U8(team);
        fields.U16(flags);
        fields.U32(identity);
        fields.Text(name, NAME_MOST);
        for (uint16_t* handle : {&carrier, &parent, &mount}) fields.U16(*handle);
        fields.U8(seat_mask);
        for (int seat = 0; seat < PASSENGERS; ++seat)
            if (seat_mask >> seat & 1) fields.U16(passengers[seat]);
        fields.U16(driver);
        fields.U16(gunner);
        fields.Position(pose.position);
        fields.ShortAngle(pose.yaw);
        fields.ShortAngle(pose.pitch);
        fields.U8(flags2);
        fields.U8(voice);
        fields.U16(avatar);
        for (uint8_t* byte : {&character_class, &spare, &kill_byte, &group, &member}) fields.U8(*byte);
    }
};

// | handle | team, 1 | a player's avatar, 2 | and voice, 1 |
struct TeamChangeMessage {
    static constexpr uint8_t ID = 80;
    static constexpr Delivery DELIVERY = DELIVER_ALWAYS;
    uint16_t object = NO_HANDLE;
    uint8_t team = 0;
    uint16_t avatar = 0;
    uint8_t voice = 0;

    void Describe(auto& fields) {
        fields.U16(object);
        fields.U8(team);
        fields.U16(avatar);
        fields.U8(voice);
    }
};

// | handle | low byte of its flags | position | carrier's handle | parent's handle |
struct FlagStateMessage {
    static constexpr uint8_t ID = 47;
    static constexpr Delivery DELIVERY = DELIVER_ONCE;
    uint16_t object = NO_HANDLE;
    uint32_t flags = 0;
    FixedVec position;
    uint16_t carrier = NO_HANDLE, parent = NO_HANDLE;

    void Describe(auto& fields) {
        fields.U16(object);
        fields.U8(flags);
        fields.Position(position);
        fields.U16(carrier);
        fields.U16(parent);
    }
};

// --- Ends

struct ObjectDeletedMessage : HandleBody {
    static constexpr uint8_t ID = 18;
};
struct ObjectDiedMessage : HandleValueBody {   // the value is a person's animation
    static constexpr uint8_t ID = 19;
};
struct ObjectEventMessage : HandleValueBody {
    static constexpr uint8_t ID = 38;
};

// | position | stock effect, 2 | name of its sound set |
struct PlacedEffectMessage {
    static constexpr uint8_t ID = 39;
    static constexpr Delivery DELIVERY = DELIVER_ONCE;
    FixedVec position;
    int effect = 0;
    std::string sound;
    void Describe(auto& fields) {
        fields.Position(position);
        fields.U16(effect);
        fields.Text(sound, NAME_MOST);
    }
};

// --- Doors, and parts that are broken off

// | handle | FaderState, 2 | part, from 1: 1 |
// | handle | a bit for each broken part, 2 | PARTS_0_TO_15 or PARTS_16_TO_31, 1 |   only from the server
struct DoorBody {
    static constexpr Delivery DELIVERY = DELIVER_ALWAYS;
    enum Part : uint8_t { PARTS_0_TO_15 = 254, PARTS_16_TO_31 = 255 };   // no item has so many doors
    uint16_t door = NO_HANDLE;
    int state = 0, part = 0;
    void Describe(auto& fields) {
        fields.U16(door);
        fields.U16(state);
        fields.U8(part);
    }
};
struct DoorRequest : DoorBody {   // the state that they want: opening or closing
    static constexpr uint8_t ID = 26;
};
struct DoorMessage : DoorBody {
    static constexpr uint8_t ID = 55;
};

// --- Seats and vehicles

// | person's handle | vehicle's handle | seat, 2 |
struct SeatBody {
    static constexpr Delivery DELIVERY = DELIVER_ALWAYS;
    uint16_t person = NO_HANDLE, vehicle = NO_HANDLE;
    int seat = 0;
    void Describe(auto& fields) {
        fields.U16(person);
        fields.U16(vehicle);
        fields.I16(seat);
    }
};
struct BoardRequest : SeatBody {
    static constexpr uint8_t ID = 38;
};
struct LeaveSeatRequest : SeatBody {
    static constexpr uint8_t ID = 39;
};

// | depot's handle | row of its vehicles, 1 |
struct VehicleRequest {
    static constexpr uint8_t ID = 64;
    static constexpr Delivery DELIVERY = DELIVER_ALWAYS;
    uint16_t depot = NO_HANDLE;
    int choice = 0;
    void Describe(auto& fields) {
        fields.U16(depot);
        fields.U8(choice);
    }
};

struct VehicleLimitsRequest : EmptyBody {
    static constexpr uint8_t ID = 66;
};
// | 3 | limits: item id, 2 | may come now, 1 | left in all, 1 | ... | 0, 2 |
struct VehicleLimitsMessage {
    static constexpr uint8_t ID = 112;
    static constexpr Delivery DELIVERY = DELIVER_ALWAYS;
    static constexpr size_t MOST = 128;

    struct Limit {
        int item_id = 0, spawnable = 0, remaining = 0;
        bool IsEnd() const { return item_id == 0; }
        void DescribeKey(auto& fields) { fields.U16(item_id); }
        void Describe(auto& fields) {
            fields.U8(spawnable);
            fields.U8(remaining);
        }
    };
    uint8_t kind = 3;
    std::vector<Limit> limits;

    void Describe(auto& fields) {
        fields.U8(kind);
        fields.EndedList(limits, MOST);
    }
};

// --- Dropping and picking up

// | item id, 2 | weapon, 1 | amounts, 6 x 2 | dropper's handle | tag, 4 | drop id, 4 | position |
// | top bytes of heading and pitch | flags, 1 | lifetime in ticks, 4 |
struct DropRequest {
    static constexpr uint8_t ID = 24;
    static constexpr Delivery DELIVERY = DELIVER_ALWAYS;
    enum Flag : uint8_t { THROWN = 0x1, SLOW = 0x2 };
    static constexpr int32_t NO_TAG = -1;
    static constexpr int LIFE_IN_NETWORK = 11160, LIFE_ALONE = 37200;   // ticks on the ground: 3 and 10 minutes
    static constexpr Fixed SPEED = FIXED_ONE / 8, SLOW_SPEED = FIXED_ONE / 64;   // ahead, a tick

    int item_id = 0, weapon = 255;
    int amounts[6] = {};
    uint16_t dropper = NO_HANDLE;
    int32_t tag = NO_TAG, drop_id = 0;   // with a tag they want an answer
    FixedVec position;
    uint8_t heading = 0, pitch = 0, flags = 0;
    int32_t lifetime = 0;

    void Describe(auto& fields) {
        fields.I16(item_id);
        fields.U8(weapon);
        for (int& amount : amounts) fields.I16(amount);
        fields.U16(dropper);
        fields.U32(tag);
        fields.U32(drop_id);
        fields.Position(position);
        for (uint8_t* byte : {&heading, &pitch, &flags}) fields.U8(*byte);
        fields.U32(lifetime);
    }
};

// | the request's tag, 4 | and drop id, 4 |
struct DropDoneMessage {
    static constexpr uint8_t ID = 56;
    static constexpr Delivery DELIVERY = DELIVER_ALWAYS;
    int32_t tag = 0, drop_id = 0;
    void Describe(auto& fields) {
        fields.U32(tag);
        fields.U32(drop_id);
    }
};

// | handle | item id, 2 | 0 | flags, 4 | position | heading, pitch: short angles | team, 1 | dropper's handle |
// | parent's handle | seat mask, 1 | a handle for each of its bits | driver's, gunner's handle | weapon, 2 |
struct ObjectDroppedMessage {
    static constexpr uint8_t ID = 34;
    static constexpr Delivery DELIVERY = DELIVER_ALWAYS;
    static constexpr int PASSENGERS = 8;

    uint16_t object = NO_HANDLE;
    int item_id = 0;
    std::string name;
    uint32_t flags = 0;
    FixedPose pose;
    uint8_t team = 0;
    uint16_t dropper = NO_HANDLE, parent = NO_HANDLE;
    uint8_t seat_mask = 0;
    uint16_t passengers[PASSENGERS] = {};
    uint16_t driver = NO_HANDLE, gunner = NO_HANDLE;
    uint16_t weapon = 0;

    void Describe(auto& fields) {
        fields.U16(object);
        fields.U16(item_id);
        fields.Text(name, NAME_MOST);
        fields.U32(flags);
        fields.Position(pose.position);
        fields.ShortAngle(pose.yaw);
        fields.ShortAngle(pose.pitch);
        fields.U8(team);
        fields.U16(dropper);
        fields.U16(parent);
        fields.U8(seat_mask);
        for (int seat = 0; seat < PASSENGERS; ++seat)
            if (seat_mask >> seat & 1) fields.U16(passengers[seat]);
        for (uint16_t* word : {&driver, &gunner, &weapon}) fields.U16(*word);
    }
};

// To a player who has died: their client drops the weapon that they held.
struct PlayerNoticeMessage : HandleBody {
    static constexpr uint8_t ID = 54;
};

// Ours takes things by walking over them: the server sees it.
struct PickUpRequest : HandleBody {
    static constexpr uint8_t ID = 25;
};

// | taker's handle | giver's handle |
struct HandoverMessage {
    static constexpr uint8_t ID = 53;
    static constexpr Delivery DELIVERY = DELIVER_ALWAYS;
    uint16_t taker = NO_HANDLE, giver = NO_HANDLE;
    void Describe(auto& fields) {
        fields.U16(taker);
        fields.U16(giver);
    }
};
