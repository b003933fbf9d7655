// What clients are sent of an AI vehicle, and what a saved game keeps.
#include "fleet.h"
#include "game/role.h"
#include "game/ticks.h"
#include "net/client/client.h"
#include "net/codecs/replication.h"
#include "support/support.h"
#include "vehicles/ai/combat/combat.h"
#include "vehicles/ai/netstate.h"
#include "vehicles/ai/states/table.h"
#include "world/sim/worldtick.h"
#include <gtest/gtest.h>

static Bytes Pack(VehicleDcb* vehicle) {
    ByteWriter out;
    NetSyncRecord record{.object = vehicle, .mode = SYNC_SERVER_WRITES, .kind = SYNC_WORLD_UPDATE, .out = &out};
    EXPECT_EQ(ai_NetPack(&record), 0);
    return out.Release();
}

static int Unpack(VehicleDcb* vehicle, const Bytes& data) {
    ByteReader in(data);
    NetSyncRecord record{.object = vehicle, .mode = SYNC_CLIENT_READS, .kind = SYNC_WORLD_UPDATE, .in = &in};
    return ai_NetPack(&record);
}

// The host's vehicle in a world where this program is only a client, as long as it lives.
struct AsClient {
    AsClient() { game_Role.host = false; }
    ~AsClient() { game_Role.host = true; }
};

TEST(VehicleRecords, ThePackedStateIsTheOneThatPeersKnow) {
    PlayedGame game("island.bms", 0);
    VehicleDcb* jeep = fleet_Add({.profile = "truck"});
    ASSERT_TRUE(jeep && jeep->vehicle_ai);
    net_WorldOrigin = {10 << 16, 20 << 16, 30 << 16};
    jeep->pose = {{110 << 16, -30 * 65536, 32 << 16}, 0x40000000, 0, 0};
    jeep->flags = DCB_HORN | DCB_MATRIX_SET;
    jeep->velocity.z = 334;
    jeep->health = 1500;
    jeep->vehicle_ai->current_speed = 6553;
    jeep->vehicle_ai->goal.yaw = -0x40000000;
    EXPECT_EQ(Pack(jeep), (Bytes{0xFF, 0xFF, 0x06, 0xC8, 0x07, 0x64, 0x02, 0x40, 0x00, 0x40, 0x80,   // place
                                 0xA0, 0x00, 0xDC, 0x05, 0xD0, 0x0C, 0x00, 0x00, 0x00, 0xC0}));
    jeep->flags = DCB_DEAD | DCB_WRECK;
    jeep->pose.roll = 0x12340000;
    jeep->pose.pitch = 0x0ABC8000;   // rounds up
    EXPECT_EQ(Pack(jeep),
              (Bytes{0xFF, 0xFF, 0x06, 0xC8, 0x07, 0x64, 0x02, 0x40, 0x00, 0x40, 0x06, 0x34, 0x12, 0xBD, 0x0A}));
}

TEST(VehicleRecords, AClientPutsAVehicleOnItsMovingParent) {
    PlayedGame game("island.bms", 0);
    VehicleDcb *barge = fleet_Add({.x = 40, .ssn = 901}), *jeep = fleet_Add({.x = 42, .ssn = 902});
    ASSERT_TRUE(barge && jeep);
    jeep->parent = barge;
    jeep->pose.position = barge->pose.position + FixedVec{3 << 16, 1 << 16, 1 << 16};
    Bytes state = Pack(jeep);
    barge->pose.position.x += 20 << 16;   // the client's barge is elsewhere

    AsClient client;
    jeep->parent = nullptr;
    ASSERT_EQ(Unpack(jeep, state), 0);
    EXPECT_EQ(jeep->parent, barge);
    FixedVec way = jeep->net_target - barge->pose.position;
    EXPECT_NEAR(way.x, 3 << 16, 1 << 12);
    EXPECT_NEAR(way.y, 1 << 16, 1 << 12);
    EXPECT_EQ(jeep->net_age, 0);
}

TEST(VehicleRecords, ACutStateChangesNothing) {
    PlayedGame game("island.bms", 0);
    VehicleDcb* jeep = fleet_Add({});
    ASSERT_TRUE(jeep);
    Bytes state = Pack(jeep);
    AsClient client;
    FixedPose before = jeep->pose;
    int16_t health = jeep->health;
    jeep->net_age = 77;
    for (size_t length = 0; length < state.size(); ++length) {
        EXPECT_LT(Unpack(jeep, Bytes(state.begin(), state.begin() + static_cast<long>(length))), 0) << length;
        EXPECT_EQ(jeep->health, health);
        EXPECT_EQ(jeep->net_age, 77);
    }
    EXPECT_EQ(jeep->pose, before);
}

// --- Saved games

using Block = std::array<uint8_t, AI_SAVE_SIZE>;

static uint32_t Word(const Block& block, size_t at) { return ByteReader(block.data() + at, 4).U32(); }

TEST(VehicleRecords, ASavedManoeuvreGoesOn) {
    PlayedGame game("island.bms", 0);
    VehicleDcb *jeep = fleet_Add({.ssn = 901}), *other = fleet_Add({.x = 60, .ssn = 902});
    ASSERT_TRUE(jeep && other);
    AiVehicleRecord* record = jeep->vehicle_ai;
    record->flies = true;
    record->state = record->requested_state = HELO_EVADE;
    record->think_interval = 16;
    record->steer = {.kind = STEER_ROUTE, .route = 3, .point = 2, .point_object = other};
    ai_SetTarget(jeep, other);
    record->last_attacker = other;
    record->primary_reload = 0x1234;
    record->secondary_reload = 0x5678;
    record->rope.extension[0] = 0x8000;
    record->weapons_free = true;
    ai_StartManoeuvre(record, MANOEUVRE_HALF_TURN);
    record->manoeuvre.progress = 48;

    Block block;
    block.fill(0xEE);
    ai_SaveRecord(AiSaveBlock(block), jeep);
    EXPECT_EQ(Word(block, 0), 0xEEEEEEEE);   // nobody's
    EXPECT_EQ(Word(block, 16), 10u);
    EXPECT_EQ(Word(block, 56), 3u);
    EXPECT_EQ(Word(block, 64), 0u);
    EXPECT_EQ(Word(block, 148), 0xFFFFu);
    EXPECT_EQ(Word(block, 152), dcb_HandleOf(other));
    EXPECT_EQ(Word(block, 208), 0x56781234u);
    EXPECT_EQ(Word(block, 452), 0x8000u);
    EXPECT_EQ(block[785], 1);
    EXPECT_EQ(Word(block, 828), 48u);
    EXPECT_EQ(Word(block, 836), 2u);   // the half turn's own number

    AiVehicleRecord saved = *record;
    *record = {.owner = jeep, .profile = saved.profile, .flies = true};
    ASSERT_TRUE(ai_LoadRecord(jeep, block));
    EXPECT_EQ(record->state, HELO_EVADE);
    EXPECT_EQ(record->manoeuvre.row, saved.manoeuvre.row);
    EXPECT_EQ(record->manoeuvre.progress, 48);
    EXPECT_EQ(record->target, other);
    EXPECT_EQ(record->steer.point, 2);
    EXPECT_EQ(record->steer.point_object, nullptr);
}

TEST(VehicleRecords, ADamagedBlockIsRefusedWhole) {
    PlayedGame game("island.bms", 0);
    VehicleDcb* jeep = fleet_Add({});
    ASSERT_TRUE(jeep);
    jeep->vehicle_ai->think_interval = 16;
    Block good{};
    ai_SaveRecord(AiSaveBlock(good), jeep);
    ASSERT_TRUE(ai_LoadRecord(jeep, good));
    struct Case {
        size_t offset;
        uint8_t value;
    };
    for (Case c : {Case{16, 99}, Case{20, 8}, Case{28, 0}, Case{172, 5}, Case{52, 9}, Case{424, 3}}) {
        Block bad = good;
        bad[c.offset] = c.value;
        bad[160] = 123;
        EXPECT_FALSE(ai_LoadRecord(jeep, bad)) << c.offset;
        EXPECT_NE(jeep->vehicle_ai->target_time, 123) << c.offset;
    }
}

// --- The same drive on the host, and on a client that hears of it every eighth tick

struct HostDrive {
    std::vector<FixedVec> places;
    std::vector<Bytes> states;
};

static HostDrive DriveOnHost(PlayedGame& game, VehicleDcb* truck, int ticks) {
    HostDrive drive;
    for (int tick = 0; tick < ticks; ++tick) {
        if (tick % 8 == 0) {
            net_WorldOrigin = game.player->pose.position;
            drive.states.push_back(Pack(truck));
        }
        game.Play(1);
        drive.places.push_back(truck->pose.position);
    }
    return drive;
}

TEST(VehicleRecords, AClientsVehicleStaysNearTheHosts) {
    PlayedGame game("island.bms", 0);
    game.Play(2);
    VehicleDcb* truck = fleet_AddManned({.profile = "truck", .x = 60});
    ASSERT_TRUE(truck);
    fleet_Drive(truck, 100, {{90, 0}, {90, 40}, {30, 40}, {30, 0}});
    game.Play(300);
    FixedPose start = truck->pose;
    HostDrive drive = DriveOnHost(game, truck, 1200);

    truck->pose = truck->previous = start;
    client_State.world_origin = game.player->pose.position;
    AsClient client;
    Fixed worst = 0;
    for (size_t tick = 0; tick < drive.places.size(); ++tick) {
        if (tick % 8 == 0) {
            ASSERT_EQ(Unpack(truck, drive.states[tick / 8]), 0);
        }
        sim_WorldTick();
        ++game_WorldTicks;
        worst = std::max(worst, math_Length(truck->pose.position - drive.places[tick]));
    }
    EXPECT_LT(math_ToFloat(worst), 2);
}
