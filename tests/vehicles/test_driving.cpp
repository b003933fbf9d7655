// The player boards the jeep of the island, drives it and leaves it, with the keys that he has.
#include "game/actions/actions.h"
#include "support/game.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include <cstdio>
#include <gtest/gtest.h>

static constexpr int JEEP_ITEM = 1201;

static VehicleDcb* FindVehicle(int itemId) {
    for (VehicleDcb& object : dcb_Moving())
        if (object.item && object.item->id == itemId) return &object;
    return nullptr;
}

struct Driving : testing::Test {
    PlayedGame game{"island.bms", 0};
    VehicleDcb* jeep = FindVehicle(JEEP_ITEM);
    PersonDcb* player = game.player;

    void SetUp() override {
        ASSERT_TRUE(game.ok && jeep);
        ASSERT_TRUE(jeep->vehicle_ai);
    }
    void StandBeside() {
        FixedPose beside;
        math_PoseFromAngles(&beside, jeep->pose.position, jeep->pose.yaw + ANGLE_QUARTER, 0, 0);
        player->pose.position = math_PointAhead(beside, 3 * FIXED_ONE / 2);
        player->pose.yaw = jeep->pose.yaw;
        game.Play(5);
    }
    void Say(const char* when) const {
        const FixedVec& p = jeep->pose.position;
        std::printf("%s: %.2f %.2f %.2f yaw %.1f pitch %.1f roll %.1f speed %.2f health %d air %d trac %d\n", when,
                    p.x / 65536.0, p.y / 65536.0, p.z / 65536.0, jeep->pose.yaw / 11930464.0,
                    jeep->pose.pitch / 11930464.0, jeep->pose.roll / 11930464.0, jeep->drive_speed * 62.5 * 3.6 / 65536,
                    jeep->health, !!(jeep->flags & DCB_AIRBORNE), jeep->traction);
    }
};

TEST_F(Driving, ThePlayerBoardsDrivesAndLeaves) {
    Say("start");
    game.Play(60);
    Say("a second later");
    StandBeside();
    game.Press(ACTION_USE);
    game.Play(2);
    ASSERT_EQ(player->mounted_on, jeep);
    EXPECT_EQ(jeep->driver, player);
    for (int i = 0; i < 6; ++i) {
        game.Play(60, {ACTION_FORWARD});
        Say("driving");
    }
    for (int i = 0; i < 4; ++i) {
        game.Play(60, {ACTION_FORWARD, ACTION_STRAFE_LEFT});
        Say("left");
    }
    for (int i = 0; i < 6; ++i) {
        game.Play(60);
        Say("coasting");
    }
    game.Press(ACTION_USE);
    game.Play(2);
    EXPECT_EQ(player->mounted_on, nullptr);
    EXPECT_EQ(jeep->driver, nullptr);
}
