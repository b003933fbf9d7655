// The player boards the jeep of the island, drives it and leaves it, with the player's own keys.
#include "game/actions/actions.h"
#include "input/input.h"
#include "support/game.h"
#include "vehicles/ai/record.h"
#include "vehicles/move/motions.h"
#include "world/objects/dcb/life.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/seats/seats.h"
#include "world/sim/view/camera.h"
#include "world/terrain/ground.h"
#include "worldrender/effects/shadows/casters.h"
#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <gtest/gtest.h>
#include <random>

static constexpr int JEEP_ITEM = 1201;

struct Driving : testing::Test {
    PlayedGame game{"island.bms", 0};
    VehicleDcb* jeep = Find();
    PersonDcb* player = game.player;

    static VehicleDcb* Find() {
        auto moving = dcb_Moving();
        auto found = std::find_if(moving.begin(), moving.end(),
                                  [](const VehicleDcb& o) { return o.item && o.item->id == JEEP_ITEM; });
        return found == moving.end() ? nullptr : &*found;
    }
    void SetUp() override { ASSERT_TRUE(game.ok && jeep); }

    void Board() {
        FixedPose beside;
        math_PoseFromAngles(&beside, jeep->pose.position, jeep->pose.yaw + ANGLE_QUARTER, 0, 0);
        player->pose.position = math_PointAhead(beside, 3 * FIXED_ONE / 2);
        player->pose.yaw = jeep->pose.yaw;
        game.Play(5);
        game.Press(ACTION_USE);
        game.Play(2);
        ASSERT_EQ(jeep->driver, player);
        player->pose.yaw = jeep->pose.yaw;   // the player looks ahead
    }
    float Speed() const { return static_cast<float>(jeep->drive_speed) * 62.5f * 3.6f / 65536; }   // km/h
    float DistanceFrom(FixedVec place) const { return math_ToFloat(math_Length(jeep->pose.position - place)); }
};

TEST_F(Driving, ThePlayerBoardsDrivesAndLeaves) {
    Board();
    FixedVec start = jeep->pose.position;
    Angle heading = jeep->pose.yaw;
    game.Play(120, {ACTION_FORWARD});
    EXPECT_GT(Speed(), 25);
    EXPECT_GT(DistanceFrom(start), 5);
    EXPECT_LT(std::abs(int64_t{Angle(jeep->pose.yaw - heading)}), 1 << 24) << "nobody steered";
    EXPECT_LT(math_ToFloat(math_Length(player->pose.position - jeep->pose.position)), 2) << "the player sits in it";
    EXPECT_NE(jeep->wheel_spin, 0);

    game.Play(60, {ACTION_BACK});   // first it brakes
    game.Play(120, {ACTION_BACK, ACTION_STRAFE_LEFT});
    EXPECT_LT(Speed(), -5);
    game.Play(200);
    EXPECT_EQ(jeep->drive_speed, 0) << "it rolls to a stop";

    game.Press(ACTION_USE);
    game.Play(3);
    EXPECT_EQ(player->mounted_on, nullptr);
    EXPECT_EQ(jeep->driver, nullptr);
    float away = DistanceFrom(player->pose.position);
    EXPECT_GT(away, 1);
    EXPECT_LT(away, 3.5f);
    Fixed ground = polytrn_GetGroundHeight(player->pose.position.x, player->pose.position.y);
    EXPECT_NEAR(math_ToFloat(player->pose.position.z - ground), 0, 0.3f);
}

TEST_F(Driving, LookingSteersAndTheKeyForItLooksAbout) {
    Board();
    game.Play(60, {ACTION_FORWARD});
    player->pose.yaw += 20 * 11930464;
    Angle wanted = player->pose.yaw;
    game.Play(90, {ACTION_FORWARD});
    EXPECT_NEAR((jeep->pose.yaw - wanted) / 11930464.0, 0, 6);
    EXPECT_EQ(player->pose.yaw, wanted) << "the view does not turn with the hull, or it would run away from it";

    player->pose.yaw += ANGLE_QUARTER;
    Angle before = jeep->pose.yaw, side = player->pose.yaw - jeep->pose.yaw;
    game.Play(30, {ACTION_FORWARD, ACTION_FREE_LOOK});
    EXPECT_NEAR((jeep->pose.yaw - before) / 11930464.0, 0, 4);
    EXPECT_NEAR((player->pose.yaw - jeep->pose.yaw - side) / 11930464.0, 0, 1);
}

TEST_F(Driving, TheStanceKeysAreItsGears) {
    game.Press(ACTION_CROUCH);
    game.Play(5);
    Board();
    Fixed full = jeep->item->player_speed;
    game.Play(5, {ACTION_FORWARD});
    EXPECT_EQ(jeep->vehicle_ai->current_speed, full) << "the player got in crouched";
    for (auto [key, part] : {std::pair{ACTION_CROUCH, 2}, {ACTION_PRONE, 4}, {ACTION_STAND, 1}}) {
        game.Press(key);
        game.Play(5, {ACTION_FORWARD});
        EXPECT_EQ(jeep->vehicle_ai->current_speed, full / part);
    }
}

TEST_F(Driving, ItHasAHorn) {
    Board();
    game.Play(5, {ACTION_JUMP});
    EXPECT_TRUE(jeep->flags & DCB_HORN);
}

TEST_F(Driving, AStickSteersForAsLongAsItIsHeld) {
    static constexpr int LEFT = -1000, AHEAD = -300;
    Board();
    int64_t turned = 0;
    for (int tick = 0; tick < 900; ++tick) {
        Angle before = jeep->pose.yaw;
        inp_QueueAction(ACTION_FORWARD, AHEAD, INPUT_JOYSTICK);
        inp_QueueAction(ACTION_STRAFE_LEFT, LEFT, INPUT_JOYSTICK);
        game.Play(1);
        Angle step = jeep->pose.yaw - before;
        if (tick > 120) {
            EXPECT_GE(step, 0) << tick;
        }
        turned += step;
    }
    EXPECT_GT(Speed(), 5);
    EXPECT_GT(turned / 11930464, 270) << "degrees";
}

TEST_F(Driving, SeatsAreChangedWhileItRolls) {
    Board();
    game.Play(120, {ACTION_FORWARD});
    game.Press(ACTION_SEAT_1 + 2);
    game.Play(2);
    EXPECT_EQ(jeep->driver, nullptr);
    EXPECT_EQ(player->mounted_on, jeep);
    EXPECT_EQ(player->mount_kind, MOUNT_PASSENGER);
    EXPECT_GT(Speed(), 10);
    game.Play(20);
    game.Press(ACTION_SEAT_1);
    game.Play(2);
    EXPECT_EQ(jeep->driver, player);
}

TEST_F(Driving, OnASlopeANewSeatTiltsTheViewAtOnce) {
    Board();
    jeep->pose.roll = jeep->previous.roll = 20 * ANGLE_DEGREE;
    ASSERT_TRUE(dcb_TakeSeat(player, jeep, 0));
    EXPECT_NEAR(sim_GetDrawPose(player).roll / double{ANGLE_DEGREE}, 20, 1);
}

TEST_F(Driving, TheSameDriveEndsInTheSamePlace) {
    FixedPose ends[2];
    for (FixedPose& end : ends) {
        game.Restart();
        player = game.player;
        jeep = Find();
        Board();
        game.Play(150, {ACTION_FORWARD});
        game.Play(100, {ACTION_FORWARD, ACTION_STRAFE_LEFT});
        game.Play(60, {ACTION_LEAN_RIGHT});
        end = jeep->pose;
    }
    EXPECT_EQ(ends[0], ends[1]);
}

// --- Ends

TEST_F(Driving, ABurstJeepKillsWhoSitsInItAndComesBackWhole) {
    Board();
    shadow_StartMission(1);
    jeep->shadow = shadow_AddCaster(jeep);
    FixedPose home = jeep->home_pose;
    game.Play(100, {ACTION_FORWARD});
    jeep->health = 0;
    game.Play(70);   // it thinks once a second
    EXPECT_TRUE(jeep->flags & DCB_DEAD);
    EXPECT_NE(jeep->hidden_parts, 0u) << "its wheels fly off";
    EXPECT_EQ(shadowTable.casters.back().object, jeep) << "without a shadow it would seem to hang in the air";
    EXPECT_TRUE(player->flags & DCB_DEAD);
    EXPECT_EQ(player->mounted_on, nullptr);
    int ticks = 0;
    while (jeep->flags & DCB_DEAD && ++ticks < 62 * 120) game.Play(1);
    EXPECT_FALSE(jeep->flags & DCB_DEAD);
    EXPECT_EQ(jeep->hidden_parts, 0u);
    EXPECT_EQ(jeep->health, jeep->item->hp);
    EXPECT_FALSE(jeep->effects_suppressed) << "it raises dust again";
    EXPECT_EQ(shadowTable.casters.back().object, jeep) << "and throws a shadow";
    EXPECT_LT(DistanceFrom(home.position), 1);
}

TEST_F(Driving, WhatIsLeftAloneGoesHome) {
    Board();
    game.Play(200, {ACTION_FORWARD, ACTION_STRAFE_LEFT});
    game.Press(ACTION_USE);
    game.Play(2);
    jeep->home_pose.position.x += 100 * FIXED_ONE;
    player->pose.position.x += 60 * FIXED_ONE;
    for (PersonDcb& person : dcb_People())
        if (&person != player && person.item_index) dcb_KillObject(&person);
    game.Play(55 * 62);
    EXPECT_FALSE(jeep->flags & DCB_DEAD);
    game.Play(8 * 62);
    EXPECT_TRUE(jeep->flags & DCB_DEAD);

    jeep->health = jeep->item->hp;
    jeep->respawns_left = 1;   // one that cannot come back is left where it stands
    jeep->abandon_ticks = 5000;
    veh_CheckAbandoned(jeep);
    EXPECT_GT(jeep->health, 0);
}

// --- Whatever the item file says, and whatever the keys do

TEST_F(Driving, NoValueAndNoKeyBreaksAMotion) {
    Board();
    const ItemDef sound = *jeep->item;
    ItemDef* item = jeep->item;
    std::mt19937 dice(5);
    int32_t* const values[] = {&item->acceleration, &item->deceleration, &item->player_speed, &item->water_speed,
                               &item->slip_speed,   &item->max_slope,    &item->slip_slope,   &item->spring,
                               &item->spring_comp,  &item->shock,        &item->mass,         &item->turnroll,
                               &item->speedpitch,   &item->weathervane,  &item->torque,       &item->climb_speed,
                               &item->turn_rate,    &item->turn_rate2,   &item->lean,         &item->lean_velocity,
                               &item->pitch,        &item->tire_slip,    &item->flip,         &item->bob};
    static constexpr int32_t EXTREMES[] = {0, -1, 1, 7, 40000, -40000, INT32_MAX, INT32_MIN};
    static constexpr MotionFunction MOTIONS[] = {veh_MoveCar,  veh_MoveBoat, veh_MoveAmphibious,
                                                 veh_MoveBike, veh_MoveTank, veh_MoveAircraft};
    const FixedPose start = jeep->pose;
    for (MotionFunction motion : MOTIONS)
        for (int physics : {0, 1})
            for (int round = 0; round < 12; ++round) {
                for (int32_t* value : values) *value = EXTREMES[dice() % std::size(EXTREMES)];
                item->physics = physics;
                jeep->pose = jeep->previous = start;
                jeep->velocity = {};
                jeep->health = 30000;
                jeep->drive_speed = 0;
                jeep->rotor_speed = 0xCCCCCC0;
                jeep->vehicle_ai->flies = motion == veh_MoveAircraft;
                for (int tick = 0; tick < 20; ++tick) {
                    player->control = dice() & 0x3FF;
                    player->axis_forward = static_cast<int8_t>(dice());
                    player->axis_turn = static_cast<int8_t>(dice());
                    player->axis_lean = static_cast<int8_t>(dice());
                    motion(jeep);
                }
            }
    *item = sound;
    jeep->vehicle_ai->flies = false;
    SUCCEED() << "the sanitizers tell";
}
