// What the starter content does not reach: muzzle tables, seats' limits, message 89 and the objective pointer.
#include "combat/arms/armedgame.h"
#include "combat/player/aim/goals.h"
#include "combat/rounds/fire.h"
#include "combat/weapons/ammo/ammodef.h"
#include "combat/weapons/mounts/explosives.h"
#include "combat/weapons/mounts/mounts.h"
#include "combat/weapons/mounts/muzzles.h"
#include "combat/weapons/slots/guns.h"
#include "missions/events/facts/outcome.h"
#include "net/messages/combat.h"
#include "support/support.h"
#include <gtest/gtest.h>

TEST(Mounts, MissingBarrelsRepeatTheFirst) {
    MuzzleTable table = {1, 2, 3, 4};
    wpn_CompleteMuzzleTable(table);
    EXPECT_EQ(Bytes(table, table + 13), (Bytes{1, 2, 3, 4, 2, 3, 1, 2, 3, 4, 2, 3, 1}));
}

TEST(Mounts, AGunsRounds) {
    WeaponDef weapon{.clipsize = 50, .startrounds = 200};
    WeaponSlot gun{.loaded = 5, .carried = 10, .weapon = &weapon};
    EXPECT_EQ(wpn_GunAddRounds(&gun, 60), 25);
    EXPECT_EQ(gun.loaded, 50);
    EXPECT_EQ(wpn_GunSetRounds(&gun, 999), 150);
    EXPECT_EQ(wpn_GunTakeCarried(999, &gun), 0);
    weapon.startrounds = -1;
    EXPECT_EQ(wpn_GunSetRounds(&gun, 3), -1);
    EXPECT_EQ(gun.loaded, 50);
}

TEST(Mounts, ASeatsLimitsComeBeforeTheWeapons) {
    ArmedGame game;
    VehicleDcb *gun = ArmedGame::Find(HEAVY_GUN), *truck = ArmedGame::Find(1201);
    gun->parent = truck;
    EXPECT_EQ(wpn_GetGunAimLimits(&gun->gun, gun).yaw_down, -60 * 11930464);
    truck->item->seat_limits[0] = {0x100000, -0x300000, 0, 0};
    AimLimits limits = wpn_GetGunAimLimits(&gun->gun, gun);
    Angle near = 0xF0000, within = 0;
    EXPECT_TRUE(wpn_ClampAim(&near, limits.yaw_up, limits.yaw_down));
    EXPECT_EQ(near, 0x100000);
    EXPECT_FALSE(wpn_ClampAim(&within, limits.yaw_up, limits.yaw_down));
}

static void Receive(const Bytes& body) {
    ByteReader reader(body);
    client_OnOrdnancePlaced(net_ReadMessage<OrdnancePlacedMessage>(&reader));
}

TEST(Mounts, Message89PlacesTheThrowersOwnRoundAndNoOther) {
    ArmedGame game;
    game.GoToOpenGround();
    int satchel = ammo_FindByName("satchel");
    auto item = static_cast<uint8_t>(ammo_GetDef(satchel)->friendly_tracer_item);
    FixedPose muzzle = game.player->pose;
    auto toss = [&](DCB* owner) {
        return rounds_GetByIndex(rounds_Fire({.muzzle = &muzzle, .owner = owner, .ammo = satchel}));
    };
    Round *foreign = toss(game.PutUpMan(3)), *first = toss(game.player), *second = toss(game.player);
    auto me = static_cast<uint8_t>(dcb_HandleOf(game.player));
    const Bytes body = {item, 0, me, 0, item, 0, 0, 0, 200, 0x10, 0xFF, 0xFF, 0, 0, 7,
                        0,    0, 0,  8, 0,    0, 0, 9, 0,   0,    0x40, 0,    0, 0, 0};
    Receive(body);
    const DCB* charge = dcb_FromHandle(0x10C8);
    EXPECT_EQ(charge->pose, (FixedPose{{7 << 16, 8 << 16, 9 << 16}, ANGLE_QUARTER}));
    EXPECT_EQ(charge->ammo, satchel);
    EXPECT_EQ(charge->carrier, game.player);
    EXPECT_EQ(first->life, 1);
    EXPECT_GT(std::min(foreign->life, second->life), 1);

    ProblemLog log;
    test_DamagedCopies(body, 30, 300, Receive);
    game.Play(20);
    EXPECT_EQ(player_Local->item->kind, KIND_PERSON);
}

TEST(Goals, ThePointerMovesOnAndEnds) {
    ArmedGame game;
    MarkerDcb* points[4];
    player_Goals = {};
    for (int i = 0; i < 4; ++i) player_Goals.list.push_back(points[i] = dcb_AsMarker(dcb_FindBySsn(300 + i)));
    points[0]->completed = true;
    points[2]->waypoint_value = 0x0201;
    game.Play(1);
    EXPECT_EQ(player_Goals.selected, points[1]);
    game.StepOn(points[1]);
    EXPECT_EQ(player_Goals.selected, points[2]);
    evt_Outcome.win_met = 1 << 1;
    game.Play(1);
    EXPECT_EQ(player_Goals.selected, points[2]);
    evt_Outcome.win_met |= 1 << 2;
    game.StepOn(points[3]);
    EXPECT_EQ(player_Goals.selected, points[3]) << "the last one stays";
    for (MarkerDcb* point : points) point->completed = true;
    wpt_AdvanceCompleted();
    player_Goals.list = {points[3]};
    player_CycleGoal(1);
    EXPECT_EQ(player_Goals.list.size(), 1u);
}

TEST(Goals, AWaypointSentTwiceIsThereOnce) {
    ArmedGame game;
    for (int i = 0; i < 2; ++i) player_ReceiveWaypoint(5 << 16, 6 << 16, "%s here", game.player);
    auto waypoints = dcb_Waypoints();
    ASSERT_EQ(std::ranges::count_if(waypoints, [](const DCB& marker) { return marker.item_index != 0; }), 1);
    EXPECT_STREQ(waypoints[0].name, "%s here");
    EXPECT_TRUE(waypoints[0].label) << "its name hangs over the place";
    EXPECT_EQ(waypoints[0].pose.position.z, polytrn_GetGroundHeight(5 << 16, 6 << 16));
}
