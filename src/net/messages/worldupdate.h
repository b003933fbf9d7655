// The world update: what a player in the game is told with every packet. Nothing of it is sent again: the next one has
// newer news.
#pragma once
#include "net/messages/message.h"

// The weather and the clock, as they travel.
struct SentEnvironment {
    static constexpr uint8_t SNOW = 0x80;   // in the fog's type: what falls is no rain

    int fog = 0;             // metres
    uint16_t fog_step = 0;   // 256ths of a metre a tick
    uint16_t clock = 0;      // its high bits: 2048 an hour
    uint8_t clock_rate = 0;
    uint8_t sky_speed = 0;
    uint8_t rain = 0, overcast = 0;   // 255 full
    uint8_t fog_type = 0;

    void Describe(auto& fields) {
        fields.U16(fog);
        fields.U16(fog_step);
        fields.U16(clock);
        for (uint8_t* byte : {&clock_rate, &sky_speed, &rain, &overcast, &fog_type}) fields.U8(*byte);
    }
};

// | eyes, position | flags, 1 | counter, 1 | a block, by the counter's last two bits |
//
//     0   | count-down, respawn, medic, spawn point, armory: seconds, 1 each | breath, 1 | seat timer, 1 | zones, 4 |
//     1   | breath limit, 1 | fall speed, 1 | server's frames a second, 1 | its load, 1 | seconds left or -1, 2 |
//     2   | SentEnvironment |
//     3   | of co-operative games: conditions won and lost, those that show: 4 x 4 |
//
// For the host's own player it ends here.
//
// | stance: bits 8 to 15 of the control word, 1 | carried object's handle | health, 2 | mana, 2 |
// | counter's last four bits are 8: vehicle's handle, and unless that is none its gun's heading and pitch, 2 each |
// | records, see net/client/world/update.cpp and server/updates/update.cpp |
struct WorldUpdateMessage {
    static constexpr uint8_t ID = 10;
    static constexpr Delivery DELIVERY = DELIVER_ONCE;
    enum Flag : uint8_t { SPECTATOR = 0x1, CHOOSING = 0x2, SCORED_HIT = 0x4 };
    enum Block : uint8_t { WAITS, RULES, ENVIRONMENT, CONDITIONS };
    static constexpr uint8_t SEAT_REARMED = 255;

    FixedVec origin;
    uint8_t flags = 0, counter = 0;
    uint8_t start_countdown = 0, respawn = 0, medic = 0, spawn_point = 0, armory = 0, breath = 0, seat = 0;
    uint32_t zone_mask = 0;
    uint8_t breath_limit = 0, fall_speed = 0, frame_rate = 0, load = 0;
    int seconds_left = 0;
    SentEnvironment environment;
    uint32_t conditions[4] = {};

    // Not sent: the writer says whether it goes to the host's own player, both ends know the kind of game.
    bool for_host = false, cooperative = false;

    uint8_t stance = 0;
    uint16_t carried = NO_HANDLE;
    int health = 0, mana = 0;
    uint16_t vehicle = NO_HANDLE;
    int gun_yaw = 0, gun_pitch = 0;
    Bytes records;

    Block BlockHere() const { return static_cast<Block>(counter & 3); }
    bool HasVehicle() const { return (counter & 15) == 8; }
    void DescribeBlock(auto& fields) {
        switch (BlockHere()) {
        case WAITS:
            for (uint8_t* byte : {&start_countdown, &respawn, &medic, &spawn_point, &armory, &breath, &seat})
                fields.U8(*byte);
            return fields.U32(zone_mask);
        case RULES:
            for (uint8_t* byte : {&breath_limit, &fall_speed, &frame_rate, &load}) fields.U8(*byte);
            return fields.I16(seconds_left);
        case ENVIRONMENT:
            return environment.Describe(fields);
        case CONDITIONS:
            if (cooperative)
                for (uint32_t& mask : conditions) fields.U32(mask);
        }
    }
    void Describe(auto& fields) {
        fields.Position(origin);
        fields.U8(flags);
        fields.U8(counter);
        if (for_host && BlockHere() != WAITS) return;
        DescribeBlock(fields);
        if (for_host) return;
        fields.U8(stance);
        fields.U16(carried);
        fields.I16(health);
        fields.I16(mana);
        if (HasVehicle()) {
            fields.U16(vehicle);
            if (vehicle != NO_HANDLE) {
                fields.I16(gun_yaw);
                fields.I16(gun_pitch);
            }
        }
        fields.Rest(records);
    }
};

// In `records`: a tag, then what it names. Tag 0 ends them.
enum UpdateTag : uint8_t { UPDATE_END, UPDATE_OBJECT, UPDATE_SHOT };

// UPDATE_OBJECT: | handle | item id, 2 | the state that its class writes |
struct SentObject {
    uint16_t object = NO_HANDLE;
    int item_id = 0;
    void Describe(auto& fields) {
        fields.U16(object);
        fields.U16(item_id);
    }
};

// UPDATE_SHOT: | ShotFlag and two bits of its own, 1 | index, 1 | AimFlag, 1 | extra, 1 | shooter's handle |
// | target's handle | round id, 2 | muzzle: compact, 3 x 2 | heading, pitch: short angles, rounded |
// The extra byte and the target are there only with their bits.
struct SentShot {
    static constexpr uint8_t HAS_TARGET = 0x40, HAS_EXTRA = 0x80;
    static constexpr size_t LEAST = 18;
    uint8_t flags = 0, index = 0, aim = 0, extra = 0;
    uint16_t shooter = NO_HANDLE, target = NO_HANDLE, round_id = 0;
    uint16_t muzzle[3] = {};
    uint16_t heading = 0, pitch = 0;

    size_t Size() const { return LEAST - 1u + (flags & HAS_EXTRA ? 1 : 0) + (flags & HAS_TARGET ? 2 : 0); }
    void Describe(auto& fields) {
        for (uint8_t* byte : {&flags, &index, &aim}) fields.U8(*byte);
        if (flags & HAS_EXTRA) fields.U8(extra);
        fields.U16(shooter);
        if (flags & HAS_TARGET) fields.U16(target);
        fields.U16(round_id);
        for (uint16_t& axis : muzzle) fields.U16(axis);
        fields.U16(heading);
        fields.U16(pitch);
    }
};
