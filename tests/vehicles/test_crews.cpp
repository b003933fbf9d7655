// What the physics does to those who sit in a vehicle.
#include "ai/fleet.h"
#include "vehicles/physics/contacts.h"
#include "world/objects/seats/seats.h"
#include <gtest/gtest.h>

TEST(Crews, ACrashThrowsThemOutOrKillsThem) {
    PlayedGame game("island.bms", 0);
    ASSERT_TRUE(game.ok);
    VehicleDcb* jeep = fleet_Add({.x = 20, .y = -70, .team = 1});
    ASSERT_TRUE(jeep && dcb_TakeSeat(game.player, jeep, SEAT_DRIVER));
    game.Play(5);
    veh_EjectOccupants(jeep);
    EXPECT_FALSE(game.player->mounted_on);
    EXPECT_FALSE(jeep->driver);
    EXPECT_GT(game.player->health, 0);

    ASSERT_TRUE(dcb_TakeSeat(game.player, jeep, SEAT_DRIVER));
    game.Play(5);
    veh_KillOccupants(jeep);
    game.Play(30);
    EXPECT_TRUE(game.player->flags & DCB_DEAD);
    EXPECT_FALSE(game.player->mounted_on);
    EXPECT_FALSE(jeep->driver);
}
