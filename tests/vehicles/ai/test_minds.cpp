// Orders, alerts and targets of AI vehicles in a running mission.
#include "combat/rounds/ordnance/ordnance.h"
#include "combat/rounds/rounds.h"
#include "combat/weapons/ammo/ammodef.h"
#include "combat/weapons/mounts/launch.h"
#include "combat/weapons/mounts/muzzles.h"
#include "fleet.h"
#include "support/support.h"
#include "vehicles/ai/combat/combat.h"
#include "world/models/gpm.h"
#include "world/objects/classes/ctrlreg.h"
#include "world/objects/dcb/life.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/mission/airecord.h"
#include "world/objects/seats/seats.h"
#include <algorithm>
#include <gtest/gtest.h>

TEST(VehicleMinds, OrdersOfTheMissionReachThem) {
    PlayedGame game("island.bms", 0);
    game.Play(2);   // the world moves from the second tick on
    VehicleDcb* jeep = fleet_Add({.profile = "truck", .x = 60});
    ASSERT_TRUE(jeep && jeep->vehicle_ai);
    AiVehicleRecord& record = *jeep->vehicle_ai;
    dcb_ApplyAiSetting(AI_SETTING_ORDER, AI_ORDER_FORMATION, 0, jeep);
    dcb_ApplyAiSetting(AI_SETTING_AIM_SKILL, 9, 0, jeep);
    dcb_ApplyAiSetting(AI_SETTING_PATROL_SPEED, 225, 0, jeep);
    dcb_ApplyAiSetting(AI_SETTING_WEAPON_PITCH, 10, 0, jeep);
    dcb_ApplyAiSetting(AI_SETTING_WAYPOINT_HEIGHT_ON, 0, 0, jeep);
    game.Play(1);
    EXPECT_EQ(record.state, GROUND_FORMATION);
    EXPECT_EQ(record.resume_state, GROUND_FORMATION);
    EXPECT_EQ(record.aim_skill, 4);
    EXPECT_EQ(record.patrol_speed, 65536);
    EXPECT_EQ(record.weapon_pitch, 119304640);
    EXPECT_EQ(record.fly_waypoint_z, 1);
    dcb_ApplyAiSetting(AI_SETTING_ORDER, AI_ORDER_LAND, 0, jeep);   // it cannot
    game.Play(1);
    EXPECT_EQ(record.resume_state, GROUND_FORMATION);   // parked by now: nobody drives it
}

TEST(VehicleMinds, MessagesWaitTheirTime) {
    PlayedGame game("island.bms", 0);
    game.Play(2);   // the world moves from the second tick on
    VehicleDcb* jeep = fleet_Add({.profile = "truck", .x = 60});
    ASSERT_TRUE(jeep && jeep->vehicle_ai);
    uint16_t index = ai_GetRecordIndex(jeep->vehicle_ai);
    ai_PostMessage({.type = AI_MESSAGE_AIM_SKILL, .ai_index = index, .delay = 0.02f, .value = 3});
    game.Play(1);
    EXPECT_EQ(jeep->vehicle_ai->aim_skill, 0);
    game.Play(1);
    EXPECT_EQ(jeep->vehicle_ai->aim_skill, 3);
    ai_PostMessage({.type = AI_MESSAGE_AIM_SKILL, .ai_index = index, .value = 1});
    dcb_KillObject(jeep);   // nobody else gets it
    EXPECT_EQ(ai_CountMessages(), 0);
    EXPECT_EQ(ai_GetRecord(index), nullptr);
}

TEST(VehicleMinds, TheyTakeWhoIsNearAheadAndNotYetAttacked) {
    PlayedGame game("island.bms", 0);
    VehicleDcb* tank = fleet_Add({.x = 60, .y = 0});
    VehicleDcb *near = fleet_Add({.profile = "truck", .x = 80, .y = 0, .team = 1, .ssn = 801}),
               *far = fleet_Add({.profile = "truck", .x = 88, .y = 6, .team = 1, .ssn = 802}),
               *friends = fleet_Add({.profile = "truck", .x = 70, .y = 3});
    ASSERT_TRUE(tank && near && far && friends);
    EXPECT_EQ(ai_FindTarget(tank), near);
    near->attackers = 1;
    EXPECT_EQ(ai_FindTarget(tank), far);
    near->attackers = 0;
    far->flags |= DCB_LOUD_SHOT;
    EXPECT_EQ(ai_FindTarget(tank), far);
    far->flags = near->flags = DCB_NO_TARGET;
    EXPECT_EQ(ai_FindTarget(tank), nullptr);
    far->flags = near->flags = DCB_HIDDEN;
    EXPECT_EQ(ai_FindTarget(tank), nullptr);
    far->flags = near->flags = 0;
    tank->flags |= DCB_HIDDEN;   // nor does who is hidden himself
    EXPECT_EQ(ai_FindTarget(tank), nullptr);
    tank->flags &= ~DCB_HIDDEN;
    ai_AssignTargetBySsn(tank->vehicle_ai, 802);
    EXPECT_EQ(ai_FindTarget(tank), far);
    tank->team = 0;
    EXPECT_EQ(ai_FindTarget(tank), nullptr);
}

TEST(VehicleMinds, AnAlertSpreadsToTheNeighboursOfTheSide) {
    PlayedGame game("island.bms", 0);
    VehicleDcb *tank = fleet_Add({.x = 60}), *neighbour = fleet_Add({.x = 90}),
               *enemy = fleet_Add({.x = 70, .team = 1}), *distant = fleet_Add({.x = -60});
    ASSERT_TRUE(tank && neighbour && enemy && distant);
    ai_AlertNearby(tank);
    EXPECT_EQ(neighbour->vehicle_ai->pending_alert, ALERT_RED);
    EXPECT_EQ(enemy->vehicle_ai->pending_alert, ALERT_GREEN);
    EXPECT_EQ(distant->vehicle_ai->pending_alert, ALERT_GREEN);
}

TEST(VehicleMinds, ANameThatIsAPathIsNotOpened) {
    ProblemLog problems;
    PlayedGame game("island.bms", 0);
    VehicleDcb* jeep = fleet_Add({.profile = "../tank", .x = 60});
    ASSERT_TRUE(jeep && jeep->vehicle_ai);
    EXPECT_STREQ(jeep->vehicle_ai->profile->name, "helo1.aip");
    EXPECT_TRUE(problems.Mentions("\"../tank\""));
}

TEST(VehicleMinds, WhatKeepsAnItemFromDrivingIsNamed) {
    ProblemLog problems;
    PlayedGame game("proving.bms", 0);
    ASSERT_TRUE(game.ok);
    EXPECT_FALSE(problems.Mentions("wheel box") || problems.Mentions("behaviour profile") ||
                 problems.Mentions("cannot move"));
    VehicleDcb* jeep = fleet_Add({.profile = "truck"});
    ASSERT_TRUE(jeep && jeep->model && fleet_Add({.profile = "nothing", .type = 1291}));
    EXPECT_TRUE(problems.Mentions("drives without a behaviour profile: nothing.aip"));
    FixedBox wheels = std::exchange(jeep->model->collision.baseFootprint, {});
    fleet_Add({.profile = "truck"});
    jeep->model->collision.baseFootprint = wheels;
    EXPECT_TRUE(problems.Mentions(std::string(jeep->item->name) + " stands on its whole hull"));
}

// --- Fighting

static int ShotsAt(VehicleDcb* vehicle) {   // rounds in flight that it has fired
    int count = 0;
    for (const Round& round : rounds_GetPool()) count += round.active && round.carrier == vehicle->driver;
    return count;
}

static bool IsHigh(const DCB* o) {
    return o->pose.position.z - polytrn_GetGroundHeight(o->pose.position.x, o->pose.position.y) > 15 * FIXED_ONE;
}

TEST(VehicleCombat, ATankHitsThePlayerInTheOpenButNotBehindAHouse) {
    PlayedGame game("island.bms", 0);
    game.Play(2);
    game.EndTruce();
    for (PersonDcb& person : dcb_People())   // the island's guards would see the player behind the house
        if (person.item_index && &person != game.player) dcb_KillObject(&person);
    game.Place(60, 0, 0);
    VehicleDcb* tank = fleet_AddManned({.profile = "tank", .x = 100, .y = 0, .heading = 0});
    ASSERT_TRUE(tank && tank->vehicle_ai);
    dcb_ApplyAiSetting(AI_SETTING_ORDER, AI_ORDER_FOLLOW_ROUTE, 0, tank);
    int health = game.player->health, most = 0;
    for (int tick = 0; tick < 1500 && game.player->health == health; ++tick) {
        game.Play(1);
        most = std::max(most, ShotsAt(tank));
    }
    EXPECT_EQ(tank->vehicle_ai->state, GROUND_COMBAT);
    EXPECT_EQ(tank->vehicle_ai->target, game.player);
    EXPECT_GT(most, 0);
    EXPECT_LT(game.player->health, health);
    game.player->flags |= DCB_HIDDEN;   // they only watch from now on
    game.Play(200);                     // it ends its burst
    EXPECT_EQ(tank->vehicle_ai->target, nullptr);
    game.player->flags &= ~DCB_HIDDEN;

    constexpr int HOUSE = 201;
    game.player->flags |= DCB_IMMUNE;   // against what is in the air already
    const DCB* house = game.FindStatic(HOUSE);
    ASSERT_TRUE(house);
    FixedVec away = math_Normalized(house->pose.position - tank->pose.position);
    FixedVec place = house->pose.position + math_Scale(away, house->size + 2 * FIXED_ONE);
    game.Place(math_ToFloat(place.x), math_ToFloat(place.y), 0);
    game.Play(300);
    game.player->flags &= ~uint32_t{DCB_IMMUNE};
    health = game.player->health;
    game.Play(1000);
    EXPECT_EQ(game.player->health, health);
    EXPECT_EQ(tank->vehicle_ai->state, GROUND_FOLLOWWP);
}

TEST(VehicleCombat, AHelicopterLandsWhenToldAndAlarmsItsNeighboursWhenItFalls) {
    PlayedGame game("island.bms", 0);
    game.Play(2);
    VehicleDcb* helicopter = fleet_AddManned({.profile = "H_BHawkN", .type = 1300, .x = 70});
    VehicleDcb* neighbour = fleet_AddManned({.profile = "truck", .x = 90});
    ASSERT_TRUE(helicopter && neighbour);
    auto climb = [&] {
        fleet_Drive(helicopter, 100, {{90, 20}, {60, 20}}, 25, 25);
        for (int tick = 0; tick < 2500 && !IsHigh(helicopter); ++tick) game.Play(1);
        return IsHigh(helicopter);
    };
    ASSERT_TRUE(climb());
    dcb_ApplyAiSetting(AI_SETTING_ORDER, AI_ORDER_LAND, 0, helicopter);
    game.Play(2000);
    EXPECT_EQ(helicopter->vehicle_ai->state, HELO_PRETTY);
    EXPECT_FALSE(helicopter->flags & DCB_AIRBORNE);
    EXPECT_EQ(helicopter->health, helicopter->item->hp);

    ASSERT_TRUE(climb());
    EXPECT_EQ(neighbour->vehicle_ai->alert, ALERT_GREEN);
    helicopter->health = 0;
    game.Play(40);   // two thinks
    EXPECT_EQ(helicopter->vehicle_ai->state, HELO_DYING);
    EXPECT_EQ(neighbour->vehicle_ai->alert, ALERT_RED);
    game.Play(1000);
    EXPECT_EQ(helicopter->vehicle_ai->state, HELO_DEAD);
    EXPECT_FALSE(IsHigh(helicopter));
}

// --- Crews

TEST(VehicleCrews, AGunnerTurnsTheGunToThePlayerAndFiresIt) {
    PlayedGame game("island.bms", 0);
    game.Play(2);
    PersonDcb* gunner = fleet_AddSoldier(100, 0, 0, 2);
    VehicleDcb* gun = fleet_Add({.profile = "", .type = 5520, .x = 100, .y = 2, .heading = 270});
    ASSERT_TRUE(gunner && gun);
    ASSERT_TRUE(dcb_TakeSeat(gunner, gun, SEAT_GUNNER));
    game.EndTruce();
    game.Place(50, 10, 0);
    int health = game.player->health;
    for (int tick = 0; tick < 2000 && game.player->health == health; ++tick) game.Play(1);
    EXPECT_LT(game.player->health, health);
    EXPECT_EQ(gunner->mounted_on, gun);
    EXPECT_NE(gun->turret_yaw, 0);
}

TEST(VehicleCombat, TheSameStartEndsTheSame) {
    PlayedGame game("island.bms", 0);
    auto fight = [&game] {
        game.Play(2);
        std::vector<VehicleDcb*> tanks;
        for (int i = 0; i < 8; ++i) {
            float side = i % 2 ? 1 : -1;
            tanks.push_back(fleet_AddManned({.profile = "tank",
                                             .x = 60 + side * 25,
                                             .y = static_cast<float>(i / 2 * 12 - 20),
                                             .heading = i % 2 ? 270 : 90,
                                             .team = 1 + i % 2}));
        }
        game.Play(2500);
        EXPECT_TRUE(std::ranges::any_of(tanks, [](const VehicleDcb* t) { return t->health < t->item->hp / 2; }));
        std::vector<int> result;
        for (const VehicleDcb* tank : tanks)
            result.insert(result.end(), {tank->pose.position.x, tank->pose.position.y, tank->pose.yaw, tank->health});
        return result;
    };
    std::vector<int> first = fight();
    game.Restart();
    EXPECT_EQ(fight(), first);
}

// The tank's turret is an item of its own on the hull.
static const Round* WaitForShot(PlayedGame& game, const VehicleDcb* tank) {
    for (int tick = 0; tick < 1500; ++tick) {
        game.Play(1);
        for (const Round& round : rounds_GetPool())
            if (round.active && round.carrier == tank->driver && round.fresh) return &round;
    }
    return nullptr;
}

TEST(VehicleCombat, TheBarrelPointsWhereTheRoundFlies) {
    struct Case {
        float x, y;
        int heading;
    };
    for (Case c : {Case{100, 0, 0}, Case{60, -45, 90}, Case{30, 20, 200}, Case{70, 45, 300}}) {
        PlayedGame game("island.bms", 0);
        game.Play(2);
        game.Place(65, 0, 0);
        game.EndTruce();
        VehicleDcb* tank = fleet_AddManned({.profile = "", .type = 1296, .x = c.x, .y = c.y, .heading = c.heading});
        ASSERT_TRUE(tank);
        dcb_ApplyAiSetting(AI_SETTING_ORDER, AI_ORDER_FOLLOW_ROUTE, 0, tank);
        const Round* round = WaitForShot(game, tank);
        ASSERT_TRUE(round) << c.x;
        VehicleDcb* gun = nullptr;
        for (VehicleDcb& other : dcb_Moving())
            if (other.parent == tank) gun = &other;
        FixedPose muzzle;
        FixedVec barrel;
        wpn_GetMuzzlePosition(&muzzle, &barrel, gun, &gun->gun);
        Fixed along = math_Dot(math_Normalized(barrel), math_Normalized(round->velocity));
        EXPECT_GT(math_ToFloat(along), 0.997f) << c.x << " " << c.heading;   // 4 degrees, most of them its crew's error
    }
}

TEST(VehicleCombat, AHelicopterTakesOffWithoutAJerk) {
    PlayedGame game("island.bms", 0);
    game.Play(2);
    VehicleDcb* helicopter = fleet_AddManned({.profile = "H_BHawkN", .type = 1300, .x = 70});
    ASSERT_TRUE(helicopter);
    fleet_Drive(helicopter, 100, {{90, 20}, {60, 20}}, 25, 25);
    Fixed jerk = 0, climbed = 0;
    for (int tick = 0; tick < 2500 && !IsHigh(helicopter); ++tick) {
        game.Play(1);
        Fixed climbs = helicopter->pose.position.z - helicopter->previous.position.z;
        jerk = std::max(jerk, std::abs(climbs - climbed));
        climbed = climbs;
    }
    EXPECT_TRUE(IsHigh(helicopter));
    EXPECT_LT(math_ToFloat(jerk), 0.05f);
}

TEST(VehicleCombat, AHelicopterDropsFlaresBeforeAMissile) {
    PlayedGame game("island.bms", 0);
    game.Play(2);
    VehicleDcb* helicopter = fleet_AddManned({.profile = "", .type = 1300, .x = 60});
    ASSERT_TRUE(helicopter);
    fleet_Drive(helicopter, 100, {{120, 0}, {120, 120}, {-20, 120}, {-20, 0}}, 25, 30);
    game.Play(1500);
    FixedPose launch{helicopter->pose.position + FixedVec{-100 * FIXED_ONE, 0, 0}, 0, 0, 0};
    wpn_LaunchEffect(launch, fleet_AddSoldier(0, 0, 0, 1), ammo_FindByName("STINGER"));
    game.Play(20);
    EXPECT_EQ(helicopter->vehicle_ai->state, HELO_EVADE);
    int flares = 0;
    for (const Round& round : rounds_GetPool()) flares += round.active && rounds_IsFlare(&round);
    EXPECT_GT(flares, 0);
}

// Several helicopters share the registers that turn the parts of their model.
TEST(VehicleCombat, AShotStartsWhereItsOwnTurretPoints) {
    PlayedGame game("island.bms", 0);
    game.Play(2);
    VehicleDcb* helicopter = fleet_AddManned({.profile = "", .type = 1300, .x = 60});
    PersonDcb* enemy = fleet_AddSoldier(100, 20, 0, 1);
    ASSERT_TRUE(helicopter && enemy);
    ai_SetTarget(helicopter, enemy);
    FixedPose shot;
    auto aims = [&] { return ai_AimWeapon(helicopter, WEAPON_PRIMARY, AIM_AGAIN, &shot); };
    for (int turn = 0; turn < 10 && !aims(); ++turn) {
    }
    FixedVec place = shot.position;
    ctrlreg_Set(REG_HELO_GUNYAW, 0x8000);   // of another one, which aims behind it
    ASSERT_TRUE(aims());
    EXPECT_LT(math_ToFloat(math_Length(shot.position - place)), 0.2f);   // the other barrel
}
