// AI vehicles on their way, with their real motions and physics.
#include "combat/wounds/death.h"
#include "fleet.h"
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
