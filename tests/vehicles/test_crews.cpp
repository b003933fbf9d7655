// What the physics does to those who sit in a vehicle.
#include "ai/fleet.h"
#include "missions/events/orders.h"
#include "missions/wac/wac.h"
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

TEST(Crews, WhoIsToldToRideAlongDrivesOrHasTheGunOrShootsFromTheBench) {
    PlayedGame game("island.bms", 0);
    ASSERT_TRUE(game.ok);
    game.EndTruce();
    VehicleDcb* jeep = fleet_Add({.profile = "truck", .x = 20, .y = -70, .team = 1});
    PersonDcb* crew[3];
    for (PersonDcb*& man : crew) {
        man = fleet_AddSoldier(24, -66, 90, 1);
        ASSERT_TRUE(jeep && man && order_Follow(man, jeep) && wac_Use(man));
    }
    EXPECT_EQ(jeep->driver, crew[0]);
    EXPECT_EQ(crew[1]->mount_kind, MOUNT_GUNNER);
    EXPECT_EQ(crew[1]->parent->parent, jeep);
    EXPECT_EQ(crew[2]->mount_kind, MOUNT_PASSENGER);

    PersonDcb* enemy = fleet_AddSoldier(45, -70, 270, 2);
    enemy->flags |= DCB_DISABLED;   // he does not fight back
    dcb_ServerDismount(crew[1]);
    order_Remove(crew[1]);
    const WeaponSlot* rifle = crew[2]->weapon;
    int full = rifle->loaded;
    for (int i = 0; i < 100 && !(enemy->flags & DCB_DEAD); ++i) game.Play(10);
    EXPECT_LT(rifle->loaded, full);
    EXPECT_TRUE(enemy->flags & DCB_DEAD);
    EXPECT_EQ(crew[2]->mounted_on, jeep);
}
