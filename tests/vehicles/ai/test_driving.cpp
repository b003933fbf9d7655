// AI vehicles on their way, with their real motions and physics.
#include "combat/wounds/death.h"
#include "core/files/files.h"
#include "fleet.h"
#include "missions/events/facts/relations.h"
#include "vehicles/move/rotors.h"
#include "world/objects/items/itemdef.h"
#include <algorithm>
#include <cmath>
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

TEST(VehicleRoutes, WhatIsParkedOnASlopeStandsOnItsWheels) {
    PlayedGame game("island.bms", 0);
    game.Play(2);
    VehicleDcb* lorry = fleet_Add({.profile = "truck", .type = 1293, .x = 76, .y = 132});
    ASSERT_TRUE(lorry);
    game.Play(60);
    FixedPose parked = lorry->pose;
    ASSERT_TRUE(dcb_TakeSeat(fleet_AddSoldier(76, 132, 90, 2), lorry, SEAT_DRIVER));
    game.Play(8);
    constexpr Angle SPRINGS = 5 * ANGLE_DEGREE;   // give under the driver
    EXPECT_LT(std::abs(lorry->pose.pitch - parked.pitch), SPRINGS);
    EXPECT_LT(std::abs(lorry->pose.roll - parked.roll), SPRINGS);
}

// On level ground with nothing in the way, wherever the point lies.
TEST(VehicleRoutes, ADriverReachesHisPointEvenBehindOrBesideHim) {
    PlayedGame game("island.bms", 0);
    game.Play(2);
    std::fill(polytrn.heights.begin(), polytrn.heights.end(), uint16_t{20 * 256});
    constexpr float X = 340, Y = -100;
    for (int type : {1201, 1293, 1296, 1291}) {
        VehicleDcb* vehicle = fleet_AddManned({.profile = "truck", .type = type, .x = X, .y = Y});
        ASSERT_TRUE(vehicle);
        fleet_Drive(vehicle, 100, {{X, Y}, {X, Y}}, 2);
        DCB* point = mission_GetRoutePoint(100, 0);
        for (auto [degrees, away] : {std::pair{180, 40.0f}, {165, 40.0f}, {195, 40.0f}, {90, 8.0f}, {-60, 12.0f}}) {
            SCOPED_TRACE(testing::Message() << "type " << type << " at " << degrees << " degrees");
            float bearing = static_cast<float>(degrees) * 0.0174533f;
            point->pose.position = {math_ToFixed(X + away * std::cos(bearing)),
                                    math_ToFixed(Y + away * std::sin(bearing)), 20 * FIXED_ONE};
            vehicle->pose = vehicle->previous = {{math_ToFixed(X), math_ToFixed(Y), 20 * FIXED_ONE}};
            vehicle->drive_speed = 0;
            ai_TakeRoute(vehicle);
            int ticks = 0;
            while (vehicle->vehicle_ai->steer.point == 0 && ++ticks < 62 * 60) game.Play(1);
            EXPECT_LT(ticks, 62 * 60);
        }
        for (VehicleDcb& own : dcb_Moving())   // its gun, too
            if (own.item_index) dcb_KillObject(&own);
    }
}

TEST(VehicleRoutes, TheLorryOfTheFirstMissionStaysOnTheGround) {
    PlayedGame game("tarn1.bms", 0);
    const VehicleDcb* lorry = dcb_AsVehicle(obj_FindBySsn(POOL_MOVING, 1300));
    ASSERT_TRUE(lorry);
    int inAir = 0, driven = 0;
    for (int tick = 0; tick < 62 * 100; ++tick) {
        game.Play(1);
        driven += lorry->drive_speed != 0;
        inAir += lorry->drive_speed != 0 && lorry->flags & DCB_AIRBORNE;
    }
    EXPECT_GT(driven, 62 * 90);
    EXPECT_LT(inAir, driven / 50);
}

TEST(VehicleRoutes, WheelsTurnAlsoWhereNobodyNeedsToSit) {
    PlayedGame game("island.bms", 0);
    game.Play(2);
    for (int type : {1201, 1291}) {
        VehicleDcb* vehicle = fleet_Add({.profile = "truck", .type = type, .x = 40});
        ItemDef* item = vehicle->item;
        uint32_t attrib = std::exchange(item->attrib, item->attrib & ~ITEM_PLAYER_CONTROL);
        fleet_Drive(vehicle, 100, {{90, 0}, {90, 40}});
        game.Play(120);
        EXPECT_GT(vehicle->drive_speed, 0);
        EXPECT_NE(vehicle->wheel_spin, 0);
        item->attrib = attrib;
        dcb_KillObject(vehicle);
    }
}

// It fires in bursts, in which it does not steer, and its target stands behind a hill that is steeper than it climbs.
TEST(VehicleRoutes, AFightingPlaneKeepsOffTheGround) {
    file_Replace("raider.aip",
                 "type HELO\r\nsubtype PLANE\r\npatrol_speed 80\r\ncombat_speed 100\r\nmin_speed 80\r\n"
                 "patrol_altitude 40\r\npatrol_climb 8\r\ncombat_altitude 40\r\ncombat_climb 8\r\n"
                 "min_agl 15\r\nview_fov 359\r\nradar_fov 359\r\npriority_air 3\r\npriority_organics 1\r\n"
                 "view_dist 300\r\nradar_dist 300\r\nmin_chase_dist 60\r\nmax_chase_dist 200\r\n"
                 "primary_weap AI_GUN\r\nprimary_ammo -1\r\nprimary_rate 0.15\r\nprimary_fov 240\r\n"
                 "primary_flags WEAPON_TURRET WEAPON_FAST\r\nCOMBAT_FLAGS ATEAM_LOCK\r\n");
    file_SetPreferDisk(true);
    PlayedGame game("island.bms", 0);
    game.Play(2);
    game.EndTruce();
    game.player->flags |= DCB_INDESTRUCTIBLE;
    game.Place(-60, 150, 0);
    VehicleDcb* plane = fleet_AddManned({.profile = "raider", .type = 1303, .x = -120, .y = -100});
    ASSERT_TRUE(plane);
    EXPECT_EQ(plane->vehicle_ai->profile->min_agl, 15 * FIXED_ONE);
    plane->flags |= DCB_INDESTRUCTIBLE | DCB_AIRBORNE;
    plane->driver->flags |= DCB_INDESTRUCTIBLE;
    plane->pose.position.z += 40 * FIXED_ONE;
    plane->rotor_speed = ROTOR_FULL_SPEED;
    fleet_Drive(plane, 100, {{100, -100}, {-100, 100}}, 15, 40);
    Fixed lowest = INT32_MAX;
    int bursts = 0;
    for (int tick = 0; tick < 62 * 120; ++tick) {
        game.Play(1);
        const FixedVec& at = plane->pose.position;
        lowest = std::min(lowest, at.z - polytrn_GetGroundHeight(at.x, at.y));
        bursts += plane->vehicle_ai->burst_ticks == 1;
    }
    EXPECT_GT(bursts, 3);
    EXPECT_GT(lowest, 8 * FIXED_ONE) << "the dice of its bursts decide about the last metre";
    file_SetPreferDisk(false);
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
