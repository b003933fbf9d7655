// AI vehicles on their way, with their real motions and physics.
#include "combat/wounds/death.h"
#include "fleet.h"
#include "missions/events/relations.h"
#include <gtest/gtest.h>

static Fixed Apart(const DCB* a, const DCB* b) { return math_Length(a->pose.position - b->pose.position); }

TEST(VehicleRoutes, TwoTrucksGoRoundWithoutTouchingAndStopWithoutADriver) {
    PlayedGame game("island.bms", 0);
    game.Play(2);
    VehicleDcb *first = fleet_AddManned({.profile = "truck", .x = 60}),
               *second = fleet_AddManned({.profile = "truck", .x = 40});
    ASSERT_TRUE(first && second);
    int route = 100;
    for (VehicleDcb* truck : {first, second}) fleet_Drive(truck, route++, {{90, 0}, {90, 40}, {30, 40}, {30, 0}});
    int laps = 0, point = 0;
    Fixed nearest = INT32_MAX;
    for (int tick = 0; tick < 5000; ++tick) {
        game.Play(1);
        laps += first->vehicle_ai->steer.point < std::exchange(point, first->vehicle_ai->steer.point);
        nearest = std::min(nearest, Apart(first, second));
    }
    EXPECT_GE(laps, 3);
    EXPECT_GT(nearest, 6 * FIXED_ONE);

    person_Hurt(dcb_AsPerson(first->driver), INT16_MAX, 0);
    game.Play(400);
    EXPECT_EQ(first->driver, nullptr);
    EXPECT_EQ(first->drive_speed, 0);
    EXPECT_NE(second->drive_speed, 0);
}

// The proving ground's own traffic.
TEST(VehicleRoutes, ATrainAPlaneAndAShipGoRound) {
    PlayedGame game("proving.bms", 0);
    game.Play(62 * 100);
    for (int ssn : {70, 71, 72}) {
        const DCB* vehicle = obj_FindBySsn(POOL_MOVING, ssn);
        ASSERT_TRUE(vehicle && vehicle->vehicle_ai) << ssn;
        for (int point = 0; point < 4; ++point)
            EXPECT_TRUE(evt_Relations.ssn_points.of[ssn].Has(vehicle->vehicle_ai->steer.route, point)) << ssn << point;
    }
}

TEST(VehicleRoutes, AShipsGunsRideOnItAndFire) {
    PlayedGame game("island.bms", 0);
    game.Play(2);
    game.EndTruce();
    constexpr int SET = 200;
    VehicleDcb* guns[2] = {};
    for (VehicleDcb*& gun : guns)
        gun = fleet_Add({.profile = "", .type = 5523, .x = 260, .y = -120, .object_set = SET});
    VehicleDcb* ship = fleet_AddManned({.profile = "boat", .type = 1295, .x = 260, .y = -120, .object_set = SET});
    ASSERT_TRUE(guns[0] && guns[1] && ship);
    fleet_Drive(ship, 100, {{260, -170}, {260, -60}}, 12);
    for (VehicleDcb* gun : guns) dcb_ApplyAiSetting(AI_SETTING_ORDER, AI_ORDER_FOLLOW_ROUTE, 0, gun);
    game.Place(212, -122, 90);
    int health = game.player->health;
    for (int tick = 0; tick < 2000 && game.player->health == health; ++tick) game.Play(1);
    EXPECT_LT(game.player->health, health);
    EXPECT_GT(math_Length(ship->velocity), 0);
    for (const VehicleDcb* gun : guns) EXPECT_LT(Apart(gun, ship), 4 * FIXED_ONE);
    EXPECT_GT(Apart(guns[0], guns[1]), 3 * FIXED_ONE);

    ship->health = 0;
    game.Play(120);
    for (const VehicleDcb* gun : guns) EXPECT_LE(gun->health, 0);
}
