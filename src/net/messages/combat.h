// Messages of the fight: shots and their clock, weapons, the world update, explosions, death and respawning.
#pragma once
#include "net/messages/objects.h"

// --- Shots

enum ShotFlag : uint8_t {
    SHOT_BY_AMMO = 0x1,     // the index names an ammunition
    SHOT_BY_WEAPON = 0x2,   // ... a weapon
    SHOT_BARREL = 0x30,
    SHOT_FLAGS = SHOT_BY_AMMO | SHOT_BY_WEAPON | SHOT_BARREL,
};

// | fire clock, 4 | shooter's handle | ShotFlag, 1 | index, 1 | position | heading, pitch: rounded top halves, 4 each |
// | target's handle | round id, 2 | shooter's state, 1 | AimFlag, 1 | extra, 1 |
// | origin less the shooter's own x, y, z, heading, pitch: low halves, 2 each |
struct ShotRequest {
    static constexpr uint8_t ID = 6;
    static constexpr Delivery DELIVERY = DELIVER_SECOND;
    uint32_t time = 0;
    uint16_t shooter = NO_HANDLE;
    uint8_t flags = 0, index = 0;
    FixedVec position;
    int32_t heading = 0, pitch = 0;
    uint16_t target = NO_HANDLE, round_id = 0;
    uint8_t state = 0, aim = 0, extra = 0;
    int32_t differences[5] = {};

    void Describe(auto& fields) {
        fields.U32(time);
        fields.U16(shooter);
        fields.U8(flags);
        fields.U8(index);
        fields.Position(position);
        fields.U32(heading);
        fields.U32(pitch);
        fields.U16(target);
        fields.U16(round_id);
        for (uint8_t* byte : {&state, &aim, &extra}) fields.U8(*byte);
        for (int32_t& difference : differences) fields.I16(difference);
    }
};

// | time of the fire clock, 4 |
struct FireClockBody {
    static constexpr Delivery DELIVERY = DELIVER_ALWAYS;
    uint32_t time = 0;
    void Describe(auto& fields) { fields.U32(time); }
};
struct FireClockMessage : FireClockBody {   // where it starts; 0 stops it
    static constexpr uint8_t ID = 97;
};
struct FireClockRequest : FireClockBody {   // how far it has come
    static constexpr uint8_t ID = 52;
};

// | 0 | type, 1 | source's handle | position | heading, short angle |
struct ExplosionMessage {
    static constexpr uint8_t ID = 33;
    static constexpr Delivery DELIVERY = DELIVER_ALWAYS;
    int kind = 0, type = 0;
    uint16_t source = NO_HANDLE;
    FixedVec position;
    Angle heading = 0;

    void Describe(auto& fields) {
        fields.U8(kind);
        fields.U8(type);
        fields.U16(source);
        fields.Position(position);
        fields.ShortAngle(heading);
    }
};

// --- Weapons

// The value is the weapon's slot number, -1 for an object's own gun. The answer repeats the request.
struct ReloadRequest : HandleValueBody {
    static constexpr uint8_t ID = 37;
};
struct ReloadMessage : HandleValueBody {
    static constexpr uint8_t ID = 73;
    static constexpr int DISARMED = -2;   // to them alone: the online service has emptied their clips
};

// | ACTION_STAND, ACTION_CROUCH or ACTION_PRONE, 2 |
struct StanceRequest {
    static constexpr uint8_t ID = 29;
    static constexpr Delivery DELIVERY = DELIVER_ALWAYS;
    int command = 0;
    void Describe(auto& fields) { fields.U16(command); }
};

// | 1: the gun of the vehicle that carries their seat, 0: the seat's own; 2 |
struct SeatWeaponRequest {
    static constexpr uint8_t ID = 22;
    static constexpr Delivery DELIVERY = DELIVER_ALWAYS;
    bool of_vehicle = false;
    void Describe(auto& fields) { fields.U16(of_vehicle); }
};

// | weapon, 1 | its clips, those of its other ammunition, armour grade: 1 each, -1 the usual | ... | 255 |
struct LoadoutEntry {
    static constexpr size_t MOST = 40;
    int weapon = 255;
    int counts[3] = {};
    bool IsEnd() const { return weapon == 255; }
    void DescribeKey(auto& fields) { fields.U8(weapon); }
    void Describe(auto& fields) {
        for (int& count : counts) fields.I8(count);
    }
};

// | team, 1 | class, 1 | slot number of the weapon in hand, 4 | entries |
struct LoadoutRequest {
    static constexpr uint8_t ID = 47;
    static constexpr Delivery DELIVERY = DELIVER_ALWAYS;
    int team = 0, character_class = 0, selected = 0;
    std::vector<LoadoutEntry> entries;

    void Describe(auto& fields) {
        fields.U8(team);
        fields.U8(character_class);
        fields.U32(selected);
        fields.EndedList(entries, LoadoutEntry::MOST);
    }
};

// | class, 1 | entries |
struct LoadoutMessage {
    static constexpr uint8_t ID = 90;
    static constexpr Delivery DELIVERY = DELIVER_ALWAYS;
    int character_class = 0;
    std::vector<LoadoutEntry> entries;

    void Describe(auto& fields) {
        fields.U8(character_class);
        fields.EndedList(entries, LoadoutEntry::MOST);
    }
};

// --- Death and respawning

// | the killer's position, or the dead man's own |
struct DeathViewMessage {
    static constexpr uint8_t ID = 82;
    static constexpr Delivery DELIVERY = DELIVER_ALWAYS;
    FixedVec position;
    void Describe(auto& fields) { fields.Position(position); }
};

// | handle | seconds in which they can be revived, 1 |
struct WoundedMessage {
    static constexpr uint8_t ID = 84;
    static constexpr Delivery DELIVERY = DELIVER_ALWAYS;
    uint16_t player = NO_HANDLE;
    int seconds = 0;
    void Describe(auto& fields) {
        fields.U16(player);
        fields.U8(seconds);
    }
};

struct RevivedMessage : EmptyBody {
    static constexpr uint8_t ID = 58;
};

// The handle is a spawn handle: see server/life/respawn.h.
struct RespawnRequest : HandleBody {
    static constexpr uint8_t ID = 14;
};
struct SpectateRequest : HandleBody {
    static constexpr uint8_t ID = 81;
};

// | count, 1 | groups: point's handle | its index, 2 | count, 1 | the receiver's wait, 2 | handles of those who wait |
struct SpawnGroupsMessage {
    static constexpr uint8_t ID = 110;
    static constexpr Delivery DELIVERY = DELIVER_ONCE;

    struct Group {
        uint16_t point = NO_HANDLE, index = 0, wait = 0;
        std::vector<uint16_t> members;
        void Describe(auto& fields) {
            size_t count = members.size();
            fields.U16(point);
            fields.U16(index);
            fields.U8(count);
            fields.U16(wait);
            members.resize(count);
            for (uint16_t& member : members) fields.U16(member);
        }
    };
    std::vector<Group> groups;
    void Describe(auto& fields) { fields.List8(groups); }
};

// A thrown charge lies where it landed. Items are indexes of item definitions.
// | item, 2 | thrower's handle | item for friends, 2 | for foes, 2 | its handle | its parent's handle | position |
// | heading, pitch, roll: short angles | 0, 2 |
struct OrdnancePlacedMessage {
    static constexpr uint8_t ID = 89;
    static constexpr Delivery DELIVERY = DELIVER_ALWAYS;
    int item = 0;
    uint16_t source = NO_HANDLE;
    int friendly_item = 0, foe_item = 0;
    uint16_t object = NO_HANDLE, parent = NO_HANDLE;
    FixedPose pose;

    void Describe(auto& fields) {
        fields.U16(item);
        fields.U16(source);
        fields.U16(friendly_item);
        fields.U16(foe_item);
        fields.U16(object);
        fields.U16(parent);
        fields.Position(pose.position);
        for (Angle* angle : {&pose.yaw, &pose.pitch, &pose.roll}) fields.ShortAngle(*angle);
        fields.Zeros(2);
    }
};
