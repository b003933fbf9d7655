// What the physics does to those who sit in a vehicle.
#include "ai/fleet.h"
#include "combat/player/player.h"
#include "combat/rounds/range.h"
#include "combat/wounds/death.h"
#include "game/actions/actions.h"
#include "missions/events/orders.h"
#include "missions/wac/wac.h"
#include "vehicles/physics/contacts.h"
#include "world/models/animstates.h"
#include "world/models/gpm.h"
#include "world/models/pose/person.h"
#include "world/objects/seats/seats.h"
#include <gtest/gtest.h>

TEST(Crews, ACrashThrowsThemOutOrKillsThem) {
    PlayedGame game("island.bms", 0);
    ASSERT_TRUE(game.ok);
    VehicleDcb* jeep = fleet_Add({.x = 20, .y = -70, .team = 1});
    ASSERT_TRUE(jeep && dcb_TakeSeat(game.player, jeep, SEAT_DRIVER));
    game.Play(5);
    // Called directly, so the outcome does not hang on how hard a staged crash would be. Ejecting
    // empties the seat and leaves the player alive.
    veh_EjectOccupants(jeep);
    EXPECT_FALSE(game.player->mounted_on);
    EXPECT_FALSE(jeep->driver);
    EXPECT_GT(game.player->health, 0);

    ASSERT_TRUE(dcb_TakeSeat(game.player, jeep, SEAT_DRIVER));
    game.Play(5);
    veh_KillOccupants(jeep);
    // The deaths and the emptied seats are looked at only after some ticks have been played.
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
    // A reference to the pointer, so that the loop fills the array itself.
    for (PersonDcb*& man : crew) {
        man = fleet_AddSoldier(24, -66, 90, 1);
        // Follow gives the order and wac_Use carries out the boarding at once: no tick is played
        // before the seats are checked. The three come in turn, so each finds the best place still
        // free.
        ASSERT_TRUE(jeep && man && order_Follow(man, jeep) && wac_Use(man));
    }
    EXPECT_EQ(jeep->driver, crew[0]);
    EXPECT_EQ(crew[1]->mount_kind, MOUNT_GUNNER);
    // The gun is an object of its own: the gunner hangs on the gun, and the gun on the jeep.
    EXPECT_EQ(crew[1]->parent->parent, jeep);
    EXPECT_EQ(crew[2]->mount_kind, MOUNT_PASSENGER);

    PersonDcb* enemy = fleet_AddSoldier(45, -70, 270, 2);
    enemy->flags |= DCB_DISABLED;   // he does not fight back
    // With the gunner gone, the shots have to come from the bench. His order goes too, or he would
    // climb back in.
    dcb_ServerDismount(crew[1]);
    order_Remove(crew[1]);
    const WeaponSlot* rifle = crew[2]->weapon;
    int full = rifle->loaded;
    // At most 1000 ticks, looked at every ten.
    for (int i = 0; i < 100 && !(enemy->flags & DCB_DEAD); ++i) game.Play(10);
    // Fewer rounds in this very rifle show that the passenger fired it himself.
    EXPECT_LT(rifle->loaded, full);
    EXPECT_TRUE(enemy->flags & DCB_DEAD);
    EXPECT_EQ(crew[2]->mounted_on, jeep);

    for (PersonDcb& other : dcb_People())   // the guards of the village hear the fight
        if (other.team == 2) other.flags |= DCB_HIDDEN;
    // 40 seconds at 62 ticks each, for his alarm to die down.
    game.Play(40 * 62);
    EXPECT_EQ(crew[2]->ai->alert, crew[2]->ai->calm_alert) << "alarmed, he would see twice as far for good";
}

// From wherever he comes, and round the hull.
TEST(Crews, WhoRidesAlongWalksUpToHisSeatFirst) {
    constexpr int TANK = 1296, LORRY = 1293;
    PlayedGame game("island.bms", 0);
    ASSERT_TRUE(game.ok);
    // Two vehicles and three starting points give six cases.
    for (int type : {TANK, LORRY})
        for (auto [x, y] : {std::pair{12, 0}, {-12, 1}, {1, 12}}) {
            SCOPED_TRACE(testing::Message() << type << " from " << x << ' ' << y);
            // A fresh mission each time, so that no vehicle or man of the last case stands in the
            // way.
            game.Restart();
            game.Play(2);
            for (PersonDcb& other : dcb_People())   // he would fight them first
                if (other.team == 2) other.flags |= DCB_HIDDEN;
            VehicleDcb* vehicle = fleet_Add({.type = type, .x = 20, .y = -70, .team = 1});
            PersonDcb* man = fleet_AddSoldier(20 + static_cast<float>(x), -70 + static_cast<float>(y), 90, 1);
            ASSERT_TRUE(vehicle && man && order_Follow(man, vehicle));
            // Where he was before the tick in which he got in.
            FixedVec before;
            // Ends at the tick that seats him; after 1200 ticks he counts as lost.
            for (int tick = 0; tick < 1200 && !man->mounted_on; ++tick) {
                before = man->pose.position;
                game.Play(1);
            }
            EXPECT_EQ(man->mounted_on, vehicle);
            // The last move, into the seat, may be no longer than 3.5 m. A man who was simply set
            // in it from his start some 12 m away would fail here.
            EXPECT_LT(math_ToFloat(math_Length(man->pose.position - before)), 3.5f);
        }
}

TEST(Crews, WhoRidesAlongGoesRoundTheHouseThatStandsBetween) {
    PlayedGame game("island.bms", 0);
    ASSERT_TRUE(game.ok);
    for (int turn : {0, 1, 2, 3}) {
        SCOPED_TRACE(turn);
        game.Restart();
        game.Play(2);
        for (PersonDcb& other : dcb_People())   // he would fight them first
            if (other.team == 2) other.flags |= DCB_HIDDEN;
        const DCB* house = game.FindStatic(200);
        ASSERT_TRUE(house);
        // Quarter turns try all four sides, measured from the house's own heading.
        Angle side = house->pose.yaw + turn * ANGLE_QUARTER;
        // 7 m to either side of its middle: the straight way from the man to the lorry is 14 m
        // long and leads through the house.
        FixedVec before = math_PointAhead({house->pose.position, side}, 7 * FIXED_ONE),
                 behind = math_PointAhead({house->pose.position, side}, -7 * FIXED_ONE);
        VehicleDcb* lorry =
            fleet_Add({.type = 1293, .x = math_ToFloat(before.x), .y = math_ToFloat(before.y), .team = 1});
        PersonDcb* man = fleet_AddSoldier(math_ToFloat(behind.x), math_ToFloat(behind.y), 90, 1);
        ASSERT_TRUE(lorry && man && order_Follow(man, lorry));
        FixedVec last;
        for (int tick = 0; tick < 1200 && !man->mounted_on; ++tick) {
            last = man->pose.position;
            game.Play(1);
        }
        EXPECT_EQ(man->mounted_on, lorry);
        // As in the test above, he must have come on foot to within 3.5 m of his seat.
        EXPECT_LT(math_ToFloat(math_Length(man->pose.position - last)), 3.5f);
    }
}

// He would stand before the player's eyes, and find no way from the deck to a door.
TEST(Crews, WhoGivesTheHelmBackSitsDownAtOnce) {
    constexpr int FARROW = 2;
    PlayedGame game("tarn4.bms", 0);
    ASSERT_TRUE(game.ok);
    game.Play(120);
    VehicleDcb* boat = dcb_AsVehicle(game.player->mounted_on);
    PersonDcb* farrow = dcb_AsPerson(dcb_FindBySsn(FARROW));
    // The mission itself seats the player at the helm, and the rest builds on that.
    ASSERT_TRUE(boat && farrow && boat->driver == game.player);
    // The second seat leaves the helm free, and Farrow has 120 ticks to take it.
    game.Press(ACTION_SEAT_1 + 1);
    game.Play(120);
    ASSERT_EQ(boat->driver, farrow);
    game.Press(ACTION_SEAT_1);
    // Only 30 ticks this time, so there is none to spare for a walk round the deck.
    game.Play(30);
    EXPECT_EQ(boat->driver, game.player);
    EXPECT_EQ(farrow->mounted_on, boat);
}

// In a seat the key that jumps on foot does nothing to their hands.
TEST(Crews, APassengersSightsStayUpWhileTheJumpKeyIsHeld) {
    PlayedGame game("island.bms", 0);
    ASSERT_TRUE(game.ok);
    VehicleDcb* jeep = fleet_Add({.type = 1293, .x = 20, .y = -70, .team = 1});
    // Slot 0 of this lorry is a passenger's place, which the next check makes certain.
    ASSERT_TRUE(jeep && dcb_TakeSeat(game.player, jeep, 0));
    ASSERT_EQ(game.player->mount_kind, MOUNT_PASSENGER);
    ASSERT_TRUE(game.Aim("WPN_M4AUTO"));
    // The key is down for all 40 ticks, as one tap might pass between two looks at the sights.
    game.Play(40, {ACTION_JUMP});
    EXPECT_TRUE(player_State.zoomed && !player_State.at_hip);
}

// Whatever killed him: all falls begin upright, and some are shorter than others.
TEST(Crews, WhoDiesInASeatDropsOutOfItInsteadOfStandingUp) {
    PlayedGame game("island.bms", 0);
    ASSERT_TRUE(game.ok);
    // Runs through the death states in order, from the one by fire to the fourth by bullet.
    for (int fall = ANIM_DEATH_FIRE; fall < ANIM_DEATH_BULLET + 4; ++fall) {
        SCOPED_TRACE(anim_GetStateName(fall));
        VehicleDcb* jeep = fleet_Add({.x = 20, .y = -70, .team = 1});
        PersonDcb* man = fleet_AddSoldier(24, -66, 90, 1);
        ASSERT_TRUE(jeep && man && dcb_TakeSeat(man, jeep, SEAT_DRIVER));
        game.Play(30);
        // Far more harm than anyone has health, so that he dies at once and with the fall that is
        // asked for.
        person_Hurt(man, 30000, fall);
        FixedVec head;
        for (int tick = 0; tick < 60; ++tick) {
            game.Play(1);
            Mat4 posed[MODEL_SUB_OBJECTS];
            // Posed from the collision model every tick, since the animation moves the head while
            // his position may stay the same.
            person_PoseCollision(*man, man->model->collision, posed);
            head = person_GetPartCentre(*man, posed, PART_HEAD);
            // Ten ticks are allowed for getting out of the seat. After them the head may not rise
            // a metre above his position, as it would if he stood.
            if (tick < 10) continue;
            ASSERT_LT(math_ToFloat(head.z - man->pose.position.z), 1) << tick;
        }
        game.Play(15);
        EXPECT_LT(math_ToFloat(man->pose.position.z - polytrn_GetGroundHeight(head.x, head.y)), 0.5f)
            << "he still falls";
        // Both are removed, so that the next fall starts with a free place and an empty jeep.
        dcb_KillObject(man);
        dcb_KillObject(jeep);
    }
}

// The player has 100 health: a bullet in the head or a field gun's shell ends them at once.
TEST(Crews, NothingHitsTheGunnerOfTheShutTankWhereverItsTurretPoints) {
    constexpr int OLD_TANK = 1297, SHOTS_ROUND = 16, TURNS = 8;
    Range range;
    PersonDcb* player = range.game.player;
    VehicleDcb* tank = fleet_Add({.type = OLD_TANK, .x = OPEN_X, .y = OPEN_Y, .team = 1});
    ASSERT_TRUE(tank);
    DCB* objects[SEATS_LISTED];
    int seats[SEATS_LISTED];
    // Row 1 is used below without a search, so there must be two rows and the second must be the
    // gunner's.
    ASSERT_GE(dcb_FindSeatVehicle(objects, seats, tank), 2);
    ASSERT_EQ(seats[1], SEAT_GUNNER);
    ASSERT_TRUE(dcb_TakeSeat(player, dcb_AsVehicle(objects[1]), SEAT_GUNNER));
    range.game.Play(60);
    // Three kinds of ammunition, 8 turret headings, 16 directions and 6 heights: 2304 shots.
    for (const char* ammo : {"RIFLE_556", "heavy", "AI_PIERCER"})
        for (int turn = 0; turn < TURNS; ++turn) {
            // Steps of 45 degrees from the hull's heading; the turret follows his view.
            player->pose.yaw = tank->pose.yaw + Degrees(turn * 360.0 / TURNS);
            range.game.Play(2);
            int wounds = 0;
            for (int shot = 0; shot < SHOTS_ROUND; ++shot)
                for (double height : {0.3, 0.5, 0.8, 1.1, 1.4, 1.7}) {
                    player->health = 10000;   // enough to live through all of them
                    // Made whole before every shot, or the shells would wreck the tank and kill
                    // him that way.
                    tank->health = static_cast<int16_t>(tank->item->hp);
                    FixedVec at = player->pose.position + Metres(0, 0, height);
                    // Directions 22.5 degrees apart. The round starts 10 m out at the height it
                    // aims for, so it flies level at him.
                    FixedPose way{at, Degrees(shot * 360.0 / SHOTS_ROUND)};
                    Range::Shoot(ammo, math_PointAhead(way, 10 * FIXED_ONE), at);
                    range.game.Play(4);
                    // Any loss at all counts, since his health was put back to 10000 just before.
                    wounds += player->health < 10000;
                }
            EXPECT_EQ(wounds, 0) << ammo << ", turned by " << turn * 360 / TURNS;
        }
}

// Not before it: the player would look at a whole tank in the air.
TEST(Crews, TheyDieWithTheTankWhoseBridgeIsBlownUp) {
    constexpr int TANK = 1300, SPAN = 1401;
    PlayedGame game("tarn5.bms", 0);
    ASSERT_TRUE(game.ok);
    VehicleDcb* tank = dcb_AsVehicle(obj_FindBySsn(POOL_MOVING, TANK));
    // The previous pose is set as well, so that the tank does not seem to have travelled here
    // within one tick.
    tank->pose = tank->previous = {Metres(120, -244, 15.2), Degrees(270)};
    tank->flags &= ~DCB_MATRIX_SET;
    DCB* objects[SEATS_LISTED];
    int seats[SEATS_LISTED];
    ASSERT_GE(dcb_FindSeatVehicle(objects, seats, tank), 2);
    ASSERT_TRUE(dcb_TakeSeat(game.player, dcb_AsVehicle(objects[1]), SEAT_GUNNER));
    game.Play(60);
    // He must be alive while the bridge still stands, or his death would say nothing about the
    // blast.
    ASSERT_GT(game.player->health, 0);
    order_Kill(game.FindStatic(SPAN));
    // Stops at the very tick in which he dies. The tank must be a wreck by then, so a crew that
    // dies before its tank fails the last check.
    for (int tick = 0; tick < 60 && !(game.player->flags & DCB_DEAD); ++tick) game.Play(1);
    EXPECT_TRUE(game.player->flags & DCB_DEAD);
    EXPECT_TRUE(tank->flags & DCB_WRECK);
}
