// The proving ground's obstacles, taken with the keys: the bridge, the ramp, the house, the fence, the sea and the
// beach.
#include "game/actions/actions.h"
#include "hud/overlays/tips.h"
#include "input/input.h"
#include "missions/load/create.h"
#include "missions/load/records.h"
#include "missions/save/save.h"
#include "render/objects/light.h"
#include "support/missions/driven.h"
#include "support/sound.h"
#include "vehicles/ai/record.h"
#include "vehicles/physics/body/box.h"
#include "world/env/environment.h"
#include "world/models/gpm.h"
#include "world/objects/dcb/persondcb.h"
#include "world/objects/dcb/poses.h"
#include "world/sim/collide/traces.h"
#include "world/sim/near/proximity.h"
#include "world/sim/view/camera.h"
#include "world/terrain/ground.h"
#include <algorithm>
#include <cmath>
#include <cstring>
#include <gtest/gtest.h>

namespace {

float East(const VehicleDcb* v) { return math_ToFloat(v->pose.position.x); }
float North(const VehicleDcb* v) { return math_ToFloat(v->pose.position.y); }

struct Proving : testing::Test {
    DrivenGame game;
    VehicleDcb* vehicle = nullptr;

    void SetUp() override { ASSERT_TRUE(game.ok); }
    bool Take(int item, float x, float y, float heading) {
        vehicle = game.Find(item);
        if (!vehicle) return false;
        game.Put(vehicle, x, y, heading);
        return game.Board(vehicle);
    }
    // Ahead for some ticks, and after each a look at it.
    template <typename Look> void Drive(int ticks, Look look) {
        for (int i = 0; i < ticks; ++i) {
            game.Play(1, {ACTION_FORWARD});
            look();
        }
    }
    void Park() {
        game.Play(300);
        EXPECT_TRUE(game.Leave());
        game.Put(vehicle, 20, 100, 0);
    }
};

TEST_F(Proving, TheBridgeCarriesWhateverDrives) {
    for (int item : {ITEM_JEEP, ITEM_TANK, ITEM_BIKE, ITEM_LORRY}) {
        SCOPED_TRACE(item);
        ASSERT_TRUE(Take(item, 62, -112, 0));
        float lowest = 100;
        Drive(600, [&] {
            if (East(vehicle) > 92 && East(vehicle) < 104) lowest = std::min(lowest, HeightOver(vehicle));
        });
        EXPECT_GT(East(vehicle), 125);
        EXPECT_NEAR(North(vehicle), -112, 1);
        EXPECT_GT(lowest, 0.9f);
        EXPECT_LT(lowest, 2);
        Park();
    }
}

TEST_F(Proving, TheJeepJumpsFromTheRampAndLandsOnItsWheels) {
    ASSERT_TRUE(Take(ITEM_JEEP, 70, -84, 0));
    int flight = 0;
    Drive(400, [&] { flight += (vehicle->flags & DCB_AIRBORNE) != 0 && HeightOver(vehicle) > 0.5f; });
    EXPECT_GT(flight, 15);
    EXPECT_GT(East(vehicle), 130);
    EXPECT_FALSE(vehicle->overturned);
    EXPECT_NEAR(HeightOver(vehicle), 0, 0.1f);
}

TEST_F(Proving, WhatTurnsOverInReverseSlidesOnThatWay) {
    for (int item : {ITEM_JEEP, ITEM_TANK, ITEM_BIKE}) {
        SCOPED_TRACE(item);
        vehicle = game.Find(item);
        game.Put(vehicle, 62, -112, 180, 1);
        vehicle->pose.roll = INT32_MIN;
        vehicle->flags |= DCB_KEEP_OVERTURNED;
        vehicle->overturned = vehicle->physics_init = true;
        vehicle->drive_speed = -60 * 293;
        vehicle->velocity.x = 60 * 293;
        for (int i = 0; i < 40; ++i) {
            float before = East(vehicle);
            game.Play(1);
            EXPECT_GT(East(vehicle), before - 0.01f) << i;
        }
        EXPECT_GT(East(vehicle), 64);
        game.Put(vehicle, 20, 100, 0);
    }
}

TEST(ProvingHeard, AJeepThatRollsOverClatters) {
    SoundRecorder recorder;
    DrivenGame game;
    VehicleDcb* jeep = game.Find(ITEM_JEEP);
    game.Put(jeep, 62, -112, 0, 30);
    game.player->pose.position = jeep->pose.position + FixedVec{0, 6 * FIXED_ONE, 0};
    jeep->pose.roll = 60 * ANGLE_DEGREE;
    jeep->drive_speed = jeep->velocity.x = 50 * 293;
    int clatter = 0;
    for (int i = 0; i < 150; ++i) {
        recorder.Play(game, 1);
        clatter += test_IsSounding("DEBRIS_METAL");
    }
    EXPECT_TRUE(jeep->overturned);
    EXPECT_GT(clatter, 10);
}

TEST(ProvingHeard, AnEngineRunsHalfASecondAfterItsStarterAndAlreadyRunsAfterALoad) {
    SoundRecorder recorder;
    DrivenGame game;
    struct Sounds {
        int item;
        const char *start, *idle, *stop;
    };
    for (Sounds of : {Sounds{ITEM_JEEP, "TRUCK_START", "LPTRUCK_IDLE", "TRUCK_STOP"},
                      Sounds{ITEM_BOAT, "BIKE_START", "LPBOAT_IDLE", "TRUCK_STOP"}}) {
        SCOPED_TRACE(of.item);
        ASSERT_TRUE(game.Board(game.Find(of.item)));
        recorder.Play(game, 1);
        EXPECT_TRUE(test_IsSounding(of.start));
        EXPECT_FALSE(test_IsSounding(of.idle));
        recorder.Play(game, 20);
        EXPECT_TRUE(test_IsSounding(of.idle));

        Bytes save = save_BuildGame("", 2);
        ASSERT_EQ(save_RestoreGame(save), nullptr);
        recorder.Play(game, 2);
        EXPECT_FALSE(test_IsSounding(of.start));
        EXPECT_TRUE(test_IsSounding(of.idle));
        ASSERT_TRUE(game.Leave());
        EXPECT_TRUE(test_IsSounding(of.stop));
        recorder.Play(game, 62);
        EXPECT_FALSE(test_IsSounding(of.idle));
    }
}

TEST_F(Proving, AHouseStopsTheJeepAndAFenceDoesNot) {
    ASSERT_TRUE(Take(ITEM_JEEP, 90, -122, 180));
    Drive(400, [] {});
    EXPECT_GT(East(vehicle), 54) << "the house stands at 52";
    EXPECT_LT(SpeedOf(vehicle), 5);
    Park();
    ASSERT_TRUE(Take(ITEM_TANK, 112, -104, 0));
    Drive(400, [] {});
    EXPECT_GT(East(vehicle), 145) << "fences stand at 134";
}

TEST_F(Proving, ATankDoesNotStandInTheShadeOfItsTurret) {
    vehicle = game.Find(ITEM_TANK);
    game.Put(vehicle, 40, -84, 0);
    EXPECT_EQ(render_GetSunVisibility(vehicle), 1);
}

TEST_F(Proving, FromBehindTheViewNeitherJumpsNorPassesThroughAHouseThatComesBetween) {
    ASSERT_TRUE(Take(ITEM_JEEP, 59.5f, -122, 90));
    cam_SetTarget(game.player, CAMERA_CHASE);
    game.Play(60);
    float nearest = 100;
    for (int i = 0; i < 180; ++i) {
        FixedVec last = cam_View.pose.position;
        game.player->pose.yaw += 2 * ANGLE_DEGREE;
        game.Play(1);
        EXPECT_LT(math_ToFloat(math_Length(cam_View.pose.position - last)), 2) << i;
        const FixedVec& driver = game.player->pose.position;
        FixedVec seen = cam_View.pose.position;
        geo_ClipSegmentToAll(game.player, {driver.x, driver.y, seen.z}, &seen);
        EXPECT_EQ(math_Length(seen - cam_View.pose.position), 0) << "it stands behind a wall: " << i;
        nearest = std::min(nearest, math_ToFloat(math_Length(cam_View.pose.position - vehicle->pose.position)));
    }
    EXPECT_LT(nearest, 5) << "nothing came between";
}

// Puts something into the way, at its east and -104 north.
bool Build(int type, float east) {
    MissionObjectRecord record;
    record.type = type;
    record.heading = 90;
    record.position = {math_ToFixed(east), math_ToFixed(-104), 0};
    record.position.z = polytrn_GetGroundHeight(record.position.x, record.position.y);
    DCB* object = mission_SpawnObject(record);
    sim_ResetProximity();
    return object;
}

TEST_F(Proving, AWallStopsTheHullNotOnlyTheWheels) {
    constexpr float WALL = 90, HALF = 0.28f;
    ASSERT_TRUE(Build(2110, WALL));   // it reaches to the bonnet
    for (int item : {ITEM_JEEP, ITEM_LORRY, ITEM_TANK, ITEM_BIKE, ITEM_AMPHIBIAN}) {
        SCOPED_TRACE(item);
        ASSERT_TRUE(Take(item, 72, -104, 0));
        Drive(400, [] {});
        EXPECT_NEAR(East(vehicle) + math_ToFloat(veh_GetBox(vehicle).front), WALL - HALF, 0.15f);
        EXPECT_TRUE(game.Leave());
        game.Put(vehicle, 20 + static_cast<float>(item % 7) * 15, 100, 0);
    }
}

TEST_F(Proving, ATrunkStopsWhatRunsIntoItAndNothingClimbsIt) {
    constexpr float TREE = 90;
    ASSERT_TRUE(Build(2201, TREE));
    for (int item : {ITEM_JEEP, ITEM_LORRY, ITEM_TANK, ITEM_AMPHIBIAN})
        for (float aside : {0.0f, 0.2f, 0.4f}) {
            SCOPED_TRACE(testing::Message() << item << ", " << aside << " m beside its middle");
            ASSERT_TRUE(Take(item, 78, -104 + aside, 0));
            float highest = 0;
            Drive(200, [&] { highest = std::max(highest, HeightOver(vehicle)); });
            EXPECT_LT(highest, 0.2f);
            EXPECT_LT(East(vehicle) + math_ToFloat(veh_GetBox(vehicle).front), TREE + 0.5f);
            EXPECT_TRUE(game.Leave());
            game.Put(vehicle, 20 + static_cast<float>(item % 7) * 15, 100, 0);
        }
}

TEST_F(Proving, WhoTakesAHelicopterIsToldHowToFlyIt) {
    ASSERT_TRUE(Take(ITEM_HELICOPTER, 60, -40, 0));
    EXPECT_EQ(mrclippy_Get().tip, KB_HELO);
    EXPECT_TRUE(mrclippy_GetText().starts_with("E takes you higher, Q lower.")) << mrclippy_GetText();
    game.Play(62 * 25, {ACTION_LEAN_RIGHT});
    float high = HeightOver(vehicle);
    EXPECT_GT(high, 5);
    game.Play(62 * 5, {ACTION_FORWARD});
    EXPECT_GT(SpeedOf(vehicle), 20);
    game.Play(62 * 25, {ACTION_LEAN_LEFT});
    EXPECT_LT(HeightOver(vehicle), high - 4);
}

TEST_F(Proving, AnAircraftThatHardlyLiftsDoesNotStandOnItsNose) {
    for (int item : {ITEM_HELICOPTER, ITEM_PLANE}) {
        SCOPED_TRACE(item);
        ASSERT_TRUE(Take(item, 60, -40, 0));
        game.Play(62 * 20);   // its rotor gathers speed
        game.Play(3, {ACTION_LEAN_RIGHT});
        float steepest = 0;
        Drive(62 * 10, [&] { steepest = std::max(steepest, std::fabs(PitchOf(vehicle))); });
        EXPECT_LT(steepest, 25);
        game.Play(300);
        EXPECT_LT(std::fabs(PitchOf(vehicle)), 5);
        game.Play(62 * 5, {ACTION_LEAN_LEFT});
        Park();
    }
}

TEST_F(Proving, ABargeOnASlopeLiesStill) {
    vehicle = game.Find(ITEM_BARGE);
    game.Put(vehicle, 42, -200, 30, 0.5f);
    vehicle->flags |= DCB_MOVED;
    game.Play(62 * 20);
    EXPECT_GT(std::max(std::fabs(PitchOf(vehicle)), std::fabs(RollOf(vehicle))), 5) << "this is no slope";
    for (int i = 0; i < 100; ++i) {
        float pitch = PitchOf(vehicle), roll = RollOf(vehicle);
        game.Play(1);
        EXPECT_NEAR(PitchOf(vehicle), pitch, 0.02f);
        EXPECT_NEAR(RollOf(vehicle), roll, 0.02f);
    }
}

// The lowest point that still shows.
float LowestOf(const VehicleDcb* wreck) {
    const RModel& level = (wreck->husk_model ? wreck->husk_model : wreck->model)->levels[0];
    FixedMatrix matrix;
    dcb_BuildMatrix(&matrix, wreck);
    float lowest = 1000;
    for (size_t part = 0; part < level.subObjects.size(); ++part)
        for (int s = 0; s < level.subObjects[part].stripCount && !(wreck->hidden_parts >> part & 1); ++s) {
            const RModelStrip& strip = level.strips[static_cast<size_t>(level.subObjects[part].firstStrip + s)];
            for (int i = 0; i < strip.vertexCount; ++i) {
                Vec3 v;   // right, up, ahead
                std::memcpy(&v, &level.vertices[static_cast<size_t>((strip.firstVertex + i) * level.stride)], sizeof v);
                FixedVec at;
                math_TransformFixed(matrix, {math_ToFixed(v.z), math_ToFixed(-v.x), math_ToFixed(v.y)}, &at);
                lowest = std::min(lowest, math_ToFloat(at.z - polytrn_GetGroundHeight(at.x, at.y)));
            }
        }
    return lowest;
}

TEST_F(Proving, WrecksThatLostTheirWheelsLieOnTheGround) {
    for (int item : {ITEM_BIKE, ITEM_JEEP, ITEM_LORRY}) {
        SCOPED_TRACE(item);
        vehicle = game.Find(item);
        game.Put(vehicle, 70, -100, 0);
        vehicle->health = 0;
        game.Play(62 * 6);
        EXPECT_NE(vehicle->hidden_parts, 0u);
        EXPECT_NEAR(LowestOf(vehicle), item == ITEM_BIKE ? -0.125f : 0, 0.06f);
        EXPECT_EQ(std::fabs(RollOf(vehicle)) > 60, item == ITEM_BIKE) << "a bike falls over";
        game.Put(vehicle, 20, 100, 0);
    }
}

TEST_F(Proving, AircraftThatAreShotDownLieOnTheGround) {
    for (int item : {ITEM_HELICOPTER, ITEM_PLANE}) {
        SCOPED_TRACE(item);
        vehicle = game.Find(item);
        game.Put(vehicle, 75, -92, 30, 25);
        vehicle->health = 0;
        game.Play(62 * 12);
        EXPECT_TRUE(vehicle->flags & DCB_DEAD);
        EXPECT_LT(LowestOf(vehicle), 0.15f);
        EXPECT_GT(LowestOf(vehicle), -0.35f) << "a skid digs in where it lies aslant";
        game.Put(vehicle, 20, 100, 0);
    }
}

TEST_F(Proving, ATanksShellScattersOilDrums) {
    constexpr int DRUMS = 222;
    constexpr Angle DEGREE = 11930464;
    DCB* drums = game.FindStatic(DRUMS);
    ASSERT_TRUE(drums);
    ASSERT_TRUE(Take(ITEM_TANK, math_ToFloat(drums->pose.position.x) - 25, math_ToFloat(drums->pose.position.y), 0));
    game.Press(ACTION_SEAT_1 + 1);
    game.Play(60);
    game.player->pose.pitch = -4 * DEGREE;
    game.Play(60);
    inp_QueueAction(ACTION_FIRE, 0, INPUT_MOUSE);
    game.Play(60);
    EXPECT_TRUE(drums->flags & DCB_DEAD);
}

// Where the beach below the landing has become sea.
float DeepWater() {
    float x = 150;
    while (x < 400 && polytrn_GetGroundHeight(math_ToFixed(x), math_ToFixed(-92)) > envState.waterLevel - 3 * FIXED_ONE)
        x += 2;
    return x;
}

TEST_F(Proving, TheSeaDrownsTheJeep) {
    ASSERT_TRUE(Take(ITEM_JEEP, DeepWater() - 40, -92, 0));
    Drive(900, [] {});
    EXPECT_LT(vehicle->health, 1000);
}

TEST_F(Proving, TheAmphibianSwimsAndDrivesOutAgain) {
    float deep = DeepWater();
    ASSERT_TRUE(Take(ITEM_AMPHIBIAN, deep - 40, -92, 0));
    Drive(900, [] {});
    EXPECT_TRUE(vehicle->flags & DCB_IN_WATER);
    EXPECT_GT(East(vehicle), deep);
    EXPECT_EQ(vehicle->health, 1500);
    Park();
    ASSERT_TRUE(Take(ITEM_AMPHIBIAN, deep, -92, 180));
    Drive(900, [] {});
    EXPECT_FALSE(vehicle->flags & DCB_IN_WATER);
    EXPECT_LT(East(vehicle), deep - 40);
}

}   // namespace
