// Every vehicle of the proving ground, driven by the player's actions alone, as its item's values promise.
#include "core/input/keyboard.h"
#include "game/actions/actions.h"
#include "game/game.h"
#include "game/state.h"
#include "input/input.h"
#include "input/recording.h"
#include "support/missions/driven.h"
#include "vehicles/move/motions.h"
#include "world/env/environment.h"
#include "world/objects/dcb/persondcb.h"
#include "world/objects/items/itemdef.h"
#include "worldrender/particles/manager.h"
#include "worldrender/particles/systems/system.h"
#include <cmath>
#include <filesystem>
#include <gtest/gtest.h>

struct Stretch {
    float x, y, heading;
};
// Level for 130 m, from the parked vehicles through the hollow where the village stands in other missions.
static constexpr Stretch TRACK = {50, -70, 150};
static constexpr Stretch SEA = {-120, -230, 270};

static void PutAt(DrivenGame& game, VehicleDcb* vehicle, const Stretch& at) {
    game.Put(vehicle, at.x, at.y, at.heading);
}
static Stretch Here(const VehicleDcb* v) {
    return {math_ToFloat(v->pose.position.x), math_ToFloat(v->pose.position.y), HeadingOf(v)};
}

struct SpeedRow {
    const char* name;
    int item;
    const Stretch& where;
    float top;       // km/h
    float seconds;   // to 95 percent of it; 0: as it comes
};
static constexpr SpeedRow SPEEDS[] = {
    {"jeep", ITEM_JEEP, TRACK, 80, 5},
    {"tank", ITEM_TANK, TRACK, 45, 5},
    {"bike", ITEM_BIKE, TRACK, 80, 3.8f},
    {"boat", ITEM_BOAT, SEA, 60, 2.8f},
    {"amphibian on land", ITEM_AMPHIBIAN, TRACK, 60, 0},
    {"amphibian afloat", ITEM_AMPHIBIAN, SEA, 25, 0},
    {"train", ITEM_TRAIN, TRACK, 30, 8},
    {"lorry", ITEM_LORRY, TRACK, 35, 0},
    {"barge", ITEM_BARGE, SEA, 30, 0},
};

TEST(Fleet, EachVehicleReachesItsSpeedInItsTime) {
    for (const SpeedRow& row : SPEEDS) {
        SCOPED_TRACE(row.name);
        DrivenGame game;
        ASSERT_TRUE(game.ok);
        VehicleDcb* vehicle = game.Find(row.item);
        ASSERT_TRUE(game.Board(vehicle));
        PutAt(game, vehicle, row.where);
        float fastest = 0, reached = 0;
        for (int tick = 1; tick <= 62 * 12 && (reached == 0 || tick < reached * 62 + 62); ++tick) {
            game.Play(1, {ACTION_FORWARD});
            fastest = std::max(fastest, SpeedOf(vehicle));
            if (reached == 0 && SpeedOf(vehicle) >= row.top * 0.95f) reached = static_cast<float>(tick) / 62;
        }
        EXPECT_NEAR(fastest, row.top, row.top / 10);
        EXPECT_NEAR(reached, row.seconds > 0 ? row.seconds : reached, row.seconds / 10);
    }
}

TEST(Fleet, AircraftSpinUpHoverFlyStopAndLand) {
    for (auto [item, top] : {std::pair{ITEM_HELICOPTER, 149.0f}, {ITEM_PLANE, 200.0f}}) {
        SCOPED_TRACE(top);
        DrivenGame game;
        VehicleDcb* aircraft = game.Find(item);
        ASSERT_TRUE(game.Board(aircraft));
        int ticks = 0;
        while (HeightOver(aircraft) < 0.3f && ticks < 2000) game.Play(1, {ACTION_LEAN_RIGHT}), ++ticks;
        EXPECT_NEAR(static_cast<float>(ticks) / 62, 18.6f, 1);   // the rotor's full speed comes first
        game.Play(62 * 5, {ACTION_LEAN_RIGHT});
        game.Play(62 * 8);
        Stretch from = Here(aircraft);
        float height = HeightOver(aircraft);
        game.Play(62 * 10);   // hands off
        EXPECT_LT(std::hypot(Here(aircraft).x - from.x, Here(aircraft).y - from.y), 0.1f);
        EXPECT_NEAR(HeightOver(aircraft), height, 0.2f);

        game.Play(62 * 10, {ACTION_FORWARD});
        EXPECT_NEAR(SpeedOf(aircraft), top, top / 10);
        from = Here(aircraft);
        game.Play(62 * 10);
        if (item == ITEM_HELICOPTER) {
            EXPECT_NEAR(Here(aircraft).x - from.x, 80, 8);
        }
        game.Put(aircraft, 90, -84, 0, 15);
        game.Play(62 * 12, {ACTION_LEAN_LEFT});
        EXPECT_LT(HeightOver(aircraft), 0.1f);
        EXPECT_EQ(aircraft->health, aircraft->item->hp);
        EXPECT_TRUE(game.Leave());
    }
}

// How far it turns in a second, and how far it leans then.
static std::pair<float, float> Turn(DrivenGame& game, const VehicleDcb* vehicle, std::initializer_list<int> keys) {
    game.Play(62, keys);
    float before = HeadingOf(vehicle);
    game.Play(62, keys);
    return {Turned(before, HeadingOf(vehicle)), RollOf(vehicle)};
}

TEST(Fleet, VehiclesTurnAndLeanIntoIt) {
    DrivenGame game;
    VehicleDcb *jeep = game.Find(ITEM_JEEP), *tank = game.Find(ITEM_TANK), *bike = game.Find(ITEM_BIKE),
               *boat = game.Find(ITEM_BOAT);
    auto drive = [&](VehicleDcb* vehicle, const Stretch& where) {
        ASSERT_TRUE(game.Board(vehicle));
        PutAt(game, vehicle, where);
        game.Play(62 * 4, {ACTION_FORWARD});
    };
    ASSERT_TRUE(game.Board(tank));
    EXPECT_NEAR(Turn(game, tank, {ACTION_STRAFE_LEFT}).first, 48, 4.8f);   // on the spot
    EXPECT_TRUE(game.Leave());

    drive(jeep, TRACK);
    float rate = Turn(game, jeep, {ACTION_FORWARD, ACTION_STRAFE_LEFT}).first;
    EXPECT_NEAR(SpeedOf(jeep) / 3.6f / (rate * 0.0174533f), 32, 3.2f);   // the radius
    game.Play(300);
    EXPECT_TRUE(game.Leave());

    drive(bike, TRACK);
    EXPECT_NEAR(Turn(game, bike, {ACTION_FORWARD, ACTION_STRAFE_LEFT}).second, -21, 2.1f);
    game.Play(62, {ACTION_FORWARD});
    EXPECT_NEAR(RollOf(bike), 0, 1);
    game.Play(300);
    EXPECT_TRUE(game.Leave());

    drive(boat, SEA);
    EXPECT_NEAR(Turn(game, boat, {ACTION_FORWARD, ACTION_STRAFE_LEFT}).second, -9, 0.9f);
}

// Steers by the keys; slower in bends. False: it did not get there.
static bool DriveTo(DrivenGame& game, const VehicleDcb* vehicle, float x, float y) {
    for (int tick = 0; tick < 62 * 20; ++tick) {
        Stretch at = Here(vehicle);
        if (std::hypot(x - at.x, y - at.y) < 6) return true;
        float off = Turned(at.heading, std::atan2(y - at.y, x - at.x) * 57.29578f);
        int turn = off > 4 ? ACTION_STRAFE_LEFT : ACTION_STRAFE_RIGHT;
        bool fast = SpeedOf(vehicle) > (std::abs(off) > 15 ? 15 : 40), straight = std::abs(off) < 4;
        if (fast)
            straight ? game.Play(1) : game.Play(1, {turn});
        else
            straight ? game.Play(1, {ACTION_FORWARD}) : game.Play(1, {ACTION_FORWARD, turn});
    }
    return false;
}

TEST(Fleet, TheJeepClimbsToTheLookout) {
    DrivenGame game;
    VehicleDcb* jeep = game.Find(ITEM_JEEP);
    ASSERT_TRUE(game.Board(jeep));
    game.Put(jeep, 20, 0, 45);
    for (auto [x, y] : {std::pair{30, 10}, {50, 35}, {70, 60}, {95, 70}, {120, 80}, {130, 103}, {140, 127}, {150, 150}})
        ASSERT_TRUE(DriveTo(game, jeep, static_cast<float>(x), static_cast<float>(y))) << x << ' ' << y;
    EXPECT_GT(math_ToFloat(jeep->pose.position.z - envState.waterLevel), 75);
    EXPECT_EQ(jeep->health, jeep->item->hp);
}

TEST(Fleet, TheJeepSlidesOnItsHandBrakeAndShovesTheBike) {
    DrivenGame game;
    VehicleDcb *jeep = game.Find(ITEM_JEEP), *bike = game.Find(ITEM_BIKE);
    ASSERT_TRUE(game.Board(jeep));
    PutAt(game, jeep, TRACK);
    game.Play(62 * 4, {ACTION_FORWARD});
    game.Play(80, {ACTION_FORWARD, ACTION_STRAFE_LEFT, ACTION_LEAN_RIGHT});
    FixedVec step = jeep->pose.position - jeep->previous.position;
    float course = std::atan2(math_ToFloat(step.y), math_ToFloat(step.x)) * 57.29578f;
    EXPECT_GT(std::abs(Turned(HeadingOf(jeep), course)), 20);

    game.Put(bike, 90, -80, 90);
    game.Put(jeep, 80, -80, 0);
    game.Play(62 * 3, {ACTION_FORWARD});
    EXPECT_GT(Here(bike).x, 93);
}

TEST(Fleet, TheBeachStopsTheBoat) {
    DrivenGame game;
    VehicleDcb* boat = game.Find(ITEM_BOAT);
    ASSERT_TRUE(game.Board(boat));
    game.Put(boat, 260, -100, 180);
    EXPECT_NEAR(RollOf(boat), 0, 1);
    EXPECT_NEAR(PitchOf(boat), 0, 1);
    game.Play(62 * 8, {ACTION_FORWARD});
    EXPECT_GT(Here(boat).x, 205);
    EXPECT_LT(SpeedOf(boat), 5);
}

static int RoundsFired(DrivenGame& game) {
    game.Play(90);   // the hands reach the gun
    auto rounds = [&] { return game.player->weapon->loaded + game.player->weapon->carried; };
    int before = rounds();
    inp_QueueAction(ACTION_FIRE, /*value=*/0, INPUT_MOUSE);
    game.Play(40);
    inp_QueueAction(ACTION_FIRE, /*value=*/0, INPUT_RELEASED);
    game.Play(1);
    return before - rounds();
}

TEST(Fleet, TheGunsOfVehiclesFire) {
    DrivenGame game;
    VehicleDcb *jeep = game.Find(ITEM_JEEP), *tank = game.Find(ITEM_TANK);
    ASSERT_TRUE(game.Board(jeep));
    PutAt(game, jeep, TRACK);
    game.Play(62 * 2, {ACTION_FORWARD});
    game.Press(ACTION_SEAT_1 + 1);   // while it rolls
    game.Play(2);
    EXPECT_EQ(game.player->mount_kind, MOUNT_GUNNER);
    EXPECT_GT(SpeedOf(jeep), 10);
    EXPECT_GT(RoundsFired(game), 4);
    game.Play(120);
    EXPECT_TRUE(game.Leave());

    ASSERT_TRUE(game.Board(tank));
    game.Press(ACTION_SEAT_1 + 1);
    game.Play(60);
    float pitch = PitchOf(tank);
    EXPECT_EQ(RoundsFired(game), 1);
    EXPECT_GT(std::abs(PitchOf(tank) - pitch), 1) << "the shot rocks it";
    EXPECT_TRUE(game.Leave());

    ASSERT_TRUE(game.Board(game.Find(ITEM_HELICOPTER)));
    EXPECT_GT(RoundsFired(game), 4);
}

TEST(Fleet, WhoStandsOnTheMovingBargeStaysOnIt) {
    DrivenGame game;
    VehicleDcb* barge = game.Find(ITEM_BARGE);
    ASSERT_TRUE(game.Board(barge));
    PutAt(game, barge, SEA);
    game.Play(62 * 4, {ACTION_FORWARD});
    EXPECT_TRUE(game.Leave());
    game.Place(Here(barge).x, Here(barge).y, 0);
    game.Play(5);
    Stretch from = Here(barge);
    FixedVec place = game.player->pose.position - barge->pose.position;
    game.Play(60);
    EXPECT_GT(std::hypot(Here(barge).x - from.x, Here(barge).y - from.y), 1);
    EXPECT_LT(math_ToFloat(math_Length(game.player->pose.position - barge->pose.position - place)), 0.1f);
}

TEST(Fleet, ShotDownAircraftCrashOnLandAndInWater) {
    DrivenGame game;
    for (auto [item, x, y] : {std::tuple{ITEM_HELICOPTER, 90.0f, -80.0f}, {ITEM_PLANE, 300.0f, -140.0f}}) {
        VehicleDcb* aircraft = game.Find(item);
        game.Put(aircraft, x, y, 0, 40);
        aircraft->flags |= DCB_AIRBORNE;
        aircraft->health = 0;
        game.Play(62 * 14);
        EXPECT_TRUE(aircraft->flags & DCB_DEAD);
        EXPECT_NEAR(HeightOver(aircraft), 0, 1.5f);
    }
}

TEST(Fleet, AnItemMayPairTheClassOfOneKindWithTheMotionOfAnother) {
    DrivenGame game;
    game.Find(ITEM_HELICOPTER)->move = veh_MoveCar;
    game.Find(ITEM_JEEP)->move = veh_MoveAircraft;
    game.Play(100);
    EXPECT_TRUE(game.Board(game.Find(ITEM_LORRY)));
}

TEST(Fleet, AWreckComesBackWholeAtItsHome) {
    DrivenGame game;
    VehicleDcb* jeep = game.Find(ITEM_JEEP);
    Stretch home = Here(jeep);
    PutAt(game, jeep, TRACK);
    jeep->health = 0;
    game.Play(300);
    ASSERT_TRUE(jeep->flags & DCB_DEAD);
    for (int i = 0; i < 200 && jeep->flags & DCB_DEAD; ++i) game.Play(62);
    EXPECT_FALSE(jeep->flags & DCB_DEAD);
    EXPECT_EQ(jeep->health, jeep->item->hp);
    EXPECT_EQ(jeep->hidden_parts, 0u);
    EXPECT_NEAR(Here(jeep).x, home.x, 1);
    EXPECT_TRUE(game.Board(jeep));
    game.Press(ACTION_SEAT_1 + 1);
    game.Play(2);
    EXPECT_EQ(game.player->mount_kind, MOUNT_GUNNER) << "its gun is back, too";
}

// Two seconds of each turn, with the hand brake now and then. The last place in every bit.
static FixedPose DriveAbout(DrivenGame& game, const VehicleDcb* jeep, bool byHand) {
    auto key = [&](int code, bool down) {
        if (byHand) key_OnKey({.code = static_cast<uint8_t>(code), .down = down});
    };
    for (int turn : {'D', 'A', 'D', 'A'}) {
        key('W', true), key(turn, true);
        game.Play(100);
        key('E', true);
        game.Play(24);
        key('E', false), key(turn, false), key('W', false);
        game.Play(10);
    }
    return jeep->pose;
}

TEST(Fleet, ARecordedDriveEndsInTheSamePlace) {
    std::filesystem::remove("fqrc000.rcf");
    DrivenGame game;
    VehicleDcb* jeep = game.Find(ITEM_JEEP);
    ASSERT_TRUE(game.Board(jeep));
    Stretch start = Here(jeep);
    rec_StartRecording();
    FixedPose driven = DriveAbout(game, jeep, /*byHand=*/true);
    rec_Close();
    EXPECT_GT(std::hypot(Here(jeep).x - start.x, Here(jeep).y - start.y), 20);

    game.Restart();
    game.Play(30);
    ASSERT_TRUE(game.Board(jeep));
    rec_StartPlayback("fqrc000.rcf");
    ASSERT_TRUE(rec_IsPlaying());
    EXPECT_EQ(DriveAbout(game, jeep, /*byHand=*/false), driven);
    rec_Close();
    game_Start = {};
    state_Run(nullptr);
}

// How many of the particle systems burn over the water; none of them may be drawn behind it.
static int CountFires() {
    int burning = 0;
    const _ParticleManager& particles = *ptl_GetManager();
    for (const ParticleEffect* effect : particles.LiveEffects())
        for (const auto& system : effect->systems) {
            if (system->GetCounts().live == 0 || system->Bounds().high.y < particles.water_level + 1) continue;
            ++burning;
            EXPECT_FALSE(system->IsUnderWater()) << effect->def->GetId();
        }
    return burning;
}

TEST(Fleet, ABoatSinksSlowlyAndItsFireStaysBeforeTheWater) {
    DrivenGame game;
    ASSERT_TRUE(game.ok);
    VehicleDcb* barge = game.Find(ITEM_BARGE);
    barge->health = 0;
    game.Play(62);
    EXPECT_TRUE(barge->flags & DCB_WRECK);
    EXPECT_GT(barge->velocity.z, -FIXED_ONE / 62);   // a metre a second
    game.Play(62);
    EXPECT_GT(CountFires(), 0);
}

TEST(Fleet, AnAircraftThatBurstsInTheWaterSinksUnderItsFire) {
    for (int item : {ITEM_HELICOPTER, ITEM_PLANE}) {
        SCOPED_TRACE(item);
        DrivenGame game;
        ASSERT_TRUE(game.ok);
        VehicleDcb* aircraft = game.Find(item);
        game.Put(aircraft, 300, -140, 0);
        aircraft->health = 0;
        for (int i = 0; i < 100 && !(aircraft->flags & DCB_WRECK); ++i) game.Play(1);
        game.Play(10);
        EXPECT_GT(CountFires(), 0);
        game.Play(300);
        EXPECT_LT(aircraft->pose.position.z, envState.waterLevel - 5 * FIXED_ONE);
    }
}

TEST(Fleet, AHelicopterThatFallsOnAHouseLiesOnItsRoof) {
    DrivenGame game;
    ASSERT_TRUE(game.ok);
    VehicleDcb* helicopter = game.Find(ITEM_HELICOPTER);
    game.Put(helicopter, 52, -122, 0, 20);
    helicopter->health = 0;
    game.Play(300);
    EXPECT_TRUE(helicopter->flags & DCB_WRECK);
    EXPECT_GT(HeightOver(helicopter), 4);
}

TEST(Fleet, ABoatAtRestHasNoFoam) {
    DrivenGame game;
    ASSERT_TRUE(game.ok);
    const DCB* boat = game.Find(ITEM_BOAT);
    game.Play(300);
    for (const ParticleEffect* effect : ptl_GetManager()->LiveEffects()) EXPECT_NE(effect->owner, boat);
}
