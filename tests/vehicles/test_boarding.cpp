// Walking up to a vehicle and using it: which place one gets, from every side.
#include "game/actions/actions.h"
#include "support/missions/driven.h"
#include "vehicles/physics/body/box.h"
#include "world/objects/dcb/life.h"
#include "world/objects/dcb/persondcb.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/seats/seats.h"
#include <gtest/gtest.h>

// Beside the middle of each side and at each corner, half a metre from the hull, looking at it.
TEST(Boarding, ADriverlessVehicleIsDrivenFromWhereverOneStandsBesideIt) {
    DrivenGame game;
    ASSERT_TRUE(game.ok);
    for (int item : {ITEM_JEEP, ITEM_TANK, ITEM_LORRY, ITEM_BIKE, ITEM_AMPHIBIAN, ITEM_HELICOPTER, ITEM_PLANE}) {
        VehicleDcb* vehicle = game.Find(item);
        ASSERT_TRUE(vehicle);
        game.Put(vehicle, 72, -104, 0);
        game.Play(20);
        VehicleBox hull = veh_GetBox(vehicle);
        // Distances from the origin to half a metre outside the hull. The rear lies at a negative
        // value, hence the minus; a hull 2 m wide gives 1.5 to each side.
        float half = math_ToFloat(hull.Width()) / 2 + 0.5f, ahead = math_ToFloat(hull.front) + 0.5f,
              behind = math_ToFloat(hull.rear) - 0.5f;
        // With heading 0 the nose points along x: left, right, ahead, behind, and the left rear
        // corner.
        for (auto [x, y] : {std::pair{0.0f, half}, {0.0f, -half}, {ahead, 0.0f}, {behind, 0.0f}, {behind, half}}) {
            SCOPED_TRACE(testing::Message() << item << " from " << x << ", " << y);
            // Always turned towards the hull. The sides are tested first, so at the corner he
            // looks south, as on the left side.
            game.Place(72 + x, -104 + y, y > 0 ? 270 : y < 0 ? 90 : x > 0 ? 180 : 0);
            game.Play(20);
            game.Press(ACTION_USE);
            game.Play(5);
            EXPECT_EQ(vehicle->driver, game.player);
            // Without this the next spot would find a vehicle that has a driver.
            EXPECT_TRUE(game.Leave());
        }
        game.Place(72, -104 + half + 2, 270);
        game.Play(20);
        UseTarget target;
        // Two metres further out, the tank must no longer be offered. For the other items either
        // answer passes.
        EXPECT_TRUE(!dcb_FindUseTarget(game.player, &target, /*atArmory=*/false) || item != ITEM_TANK);
        // Out of the way, so that the next vehicle finds the spot free. The remainder by 7 spreads
        // them 15 m apart.
        game.Put(vehicle, 20 + static_cast<float>(item % 7) * 15, 100, 0);
    }
}

TEST(Boarding, WhereSomebodyDrivesOneGetsTheNearestFreePlace) {
    DrivenGame game;
    ASSERT_TRUE(game.ok);
    VehicleDcb* jeep = game.Find(ITEM_JEEP);
    game.Put(jeep, 72, -104, 0);
    PersonDcb* mate = obj_CreatePersonFromTemplate(*game.player);
    ASSERT_TRUE(mate);
    // The copy must not count as a player; he is only there to hold the wheel.
    mate->flags &= ~DCB_PLAYER;
    ASSERT_TRUE(dcb_TakeSeat(mate, jeep, SEAT_DRIVER));
    game.Place(72.2f, -104 - 1.4f, 90);   // its right door
    game.Play(20);
    game.Press(ACTION_USE);
    game.Play(5);
    EXPECT_EQ(jeep->driver, mate);
    EXPECT_EQ(game.player->mounted_on, jeep);
    EXPECT_EQ(game.player->mount_kind, MOUNT_PASSENGER);
}

// A tank turns to where its driver looks, but not to where they looked before.
TEST(Boarding, ATankStandsStillWhenItsDriverSitsDown) {
    // A quarter of the 2^32 units in a full turn.
    constexpr Angle QUARTER = 1 << 30;
    DrivenGame game;
    ASSERT_TRUE(game.ok);
    VehicleDcb* tank = game.Find(ITEM_TANK);
    game.Put(tank, 72, -104, 0);
    // On its right side and facing it, so the driver sits down with a view at right angles to the
    // hull. The tank must not take that as an order to turn.
    game.Place(72, -104 - math_ToFloat(veh_GetBox(tank).Width()) / 2 - 0.5f, 90);
    game.Play(20);
    game.Press(ACTION_USE);
    game.Play(120);
    ASSERT_EQ(tank->driver, game.player);
    EXPECT_NEAR(Turned(0, HeadingOf(tank)), 0, 2);

    game.Press(ACTION_SEAT_1 + 1);
    game.Play(20);
    // As gunner he looks a quarter turn aside. Back in the driver's seat, that view must not swing
    // the hull either.
    game.player->pose.yaw += QUARTER;
    game.Play(120);
    game.Press(ACTION_SEAT_1);
    game.Play(120);
    ASSERT_EQ(tank->driver, game.player);
    EXPECT_NEAR(Turned(0, HeadingOf(tank)), 0, 2);
}
