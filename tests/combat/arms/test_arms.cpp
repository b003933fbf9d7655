// Every weapon in the running game, by the player's keys.
#include "combat/arms/armedgame.h"
#include "combat/player/aim/aim.h"
#include "combat/player/hands/select.h"
#include "combat/player/input/commands.h"
#include "combat/rounds/rounds.h"
#include "combat/weapons/ammo/ammodef.h"
#include "combat/weapons/mounts/explosives.h"
#include "combat/weapons/slots/soldiers.h"
#include "combat/weapons/states/states.h"
#include "core/math/distance.h"
#include "hud/overlays/blips.h"
#include "render/frame/view.h"
#include "server/slots/loadout.h"
#include "server/slots/slots.h"
#include "support/sound.h"
#include "world/objects/mission/tables.h"
#include "world/objects/seats/seats.h"
#include <cmath>
#include <gtest/gtest.h>

static int CountPlaced(const char* ammo) {
    int count = 0;
    for (const VehicleDcb& object : dcb_Moving()) count += object.item_index && object.ammo == ammo_FindByName(ammo);
    return count;
}

static bool IsDead(const DCB* object) { return object->flags & DCB_DEAD; }
static float Degrees(Angle angle) { return static_cast<float>(angle) / 11930464.7f; }

TEST(Arms, TheKnifeKillsWhoIsWithinReach) {
    ArmedGame game;
    game.GoToOpenGround();
    ASSERT_TRUE(game.Take("WPN_KNIFE"));
    PersonDcb* man = game.PutUpMan(4);
    game.Fire();
    game.Play(40);
    EXPECT_FALSE(IsDead(man));
    game.Move(man, 1.2f);
    game.LookAtChest(man);
    game.Fire();
    game.Play(40);
    EXPECT_TRUE(IsDead(man));
}

TEST(Arms, TheShotgunFiresPellets) {
    ArmedGame game;
    ASSERT_TRUE(game.Fetch(SHOTGUN, "WPN_SHOTGUN"));
    game.player->pose.pitch = 0x10000000;
    game.Fire();
    EXPECT_EQ(rounds_CountActive(), ammo_GetDef(ammo_FindByName("buckshot"))->spread_count);
    game.Play(60);
    PersonDcb* man = game.PutUpMan(6);
    game.LookAtChest(man);
    game.Fire();
    game.Play(10);
    EXPECT_TRUE(IsDead(man));
    EXPECT_EQ(game.Rounds("WPN_SHOTGUN"), 28);
}

TEST(Arms, TheShotgunsSlugsKillWherePelletsScatter) {
    ArmedGame game;
    ASSERT_TRUE(game.Fetch(SHOTGUN, "WPN_SHOTGUN"));
    PersonDcb* man = game.PutUpMan(45);
    for (const char* gun : {"WPN_SHOTGUN", "WPN_SLUGGUN"}) {
        ASSERT_TRUE(game.Take(gun));   // the same key once more
        game.LookAtChest(man);
        game.Fire();
        game.Play(40);
        EXPECT_EQ(IsDead(man), gun == std::string("WPN_SLUGGUN")) << gun;
    }
    EXPECT_EQ(game.Rounds("WPN_SLUGGUN"), 17);
}

TEST(Arms, ThrowPowerByTheButtonsTime) {
    for (auto [ticks, power] : {std::pair{10, 255}, {30, 255}, {31, 25}, {40, 25}, {62, 85}, {124, 255}, {9000, 255}})
        EXPECT_EQ(player_GetThrowPower(ticks), power) << ticks;
}

TEST(Arms, AGrenadeFliesAsFastAsTheButtonWasHeld) {
    ArmedGame game;
    game.GoToOpenGround(/*pitchDegrees=*/20);
    ASSERT_TRUE(game.Take("WPN_FRAG"));
    float fullSpeed = static_cast<float>(ammo_GetDef(ammo_FindByName("frag"))->velocity);
    for (auto [ticks, part] : {std::pair{5, 1.0f}, {78, 0.5f}, {33, 0.1f}}) {
        game.HoldFire(ticks - 1);
        EXPECT_FALSE(game.FlyingRound("frag")) << "it leaves the hand when the button is let go";
        game.Press(ACTION_WEAPONS + 3);   // ... and stays in hand until then
        inp_QueueAction(ACTION_FIRE, /*value=*/0, INPUT_RELEASED);
        for (int i = 0; i < 30 && !game.FlyingRound("frag"); ++i) game.Play(1);
        Round* grenade = game.FlyingRound("frag");
        ASSERT_TRUE(grenade);
        EXPECT_NEAR(math_ToFloat(math_Length(grenade->velocity)) * 62 / fullSpeed, part, 0.02f) << ticks;
        rounds_Free(grenade);
        game.Play(90);
    }
    EXPECT_EQ(player_Weapon()->name, "WPN_M4AUTO") << "after the last one comes the rifle";
}

TEST(Arms, AThrowBeginsOnceTheGrenadeIsUp) {
    ArmedGame game;
    game.GoToOpenGround(/*pitchDegrees=*/20);
    game.Press(ACTION_WEAPONS + wpn_GetDefByName("WPN_FRAG")->category);
    game.Play(3);
    game.HoldFire(140);
    EXPECT_TRUE(player_State.throw_start);
    inp_QueueAction(ACTION_FIRE, /*value=*/0, INPUT_RELEASED);
    game.Play(30);
    EXPECT_TRUE(game.FlyingRound("frag"));
}

TEST(Arms, SatchelsWaitForTheDetonator) {
    ArmedGame game;
    ASSERT_TRUE(game.Fetch(SATCHELS, "WPN_SATCHEL"));
    for (int i = 0; i < 2; ++i) {
        game.Fire();
        game.Play(120);
    }
    ASSERT_EQ(CountPlaced("satchel"), 2);
    FixedVec at = game.player->pose.position;
    MissionArea ahead{.x0 = at.x, .x1 = at.x + (10 << 16), .y0 = at.y - (2 << 16), .y1 = at.y + (2 << 16)};
    MissionArea behind = ahead;
    behind.x1 = at.x;
    behind.x0 = at.x - (10 << 16);
    EXPECT_TRUE(wpn_SatchelInArea(ahead));
    EXPECT_FALSE(wpn_SatchelInArea(behind));

    PersonDcb* man = game.PutUpMan(5, 1);
    game.Place(150, -54, 0);
    game.Play(300);
    EXPECT_FALSE(IsDead(man));
    ASSERT_EQ(player_Weapon()->name, "WPN_DETONATOR") << "it came with them, and comes up after the last";
    game.Fire();
    game.Play(30);
    EXPECT_TRUE(IsDead(man));
    EXPECT_EQ(CountPlaced("satchel"), 0);
}

// Pressed while the charge still leaves the hand, the detonator's key counts: the next click must not lay another one.
TEST(Arms, AWeaponKeyWaitsForTheWeaponInHand) {
    ArmedGame game;
    ASSERT_TRUE(game.Fetch(SATCHELS, "WPN_SATCHEL"));
    // The wheel goes to the next of the same key first.
    for (auto [key, next] : {std::pair{ACTION_WEAPONS + 8, "WPN_DETONATOR"}, {+ACTION_CYCLE_PREVIOUS, "WPN_CLAYMORE"}})
        for (int ticks : {1, 10, 20, 40}) {
            wpn_SetAmmo(5, wpn_GetDefByName("WPN_SATCHEL")->ammoclass, game.player);
            ASSERT_TRUE(game.Take("WPN_SATCHEL"));
            game.Fire();
            game.Play(ticks);
            game.Press(key);
            game.Play(120);
            EXPECT_EQ(player_Weapon()->name, next) << ticks;
        }
}

TEST(Arms, AClaymoreSparesItsOwnTeam) {
    ArmedGame game;
    ASSERT_TRUE(game.Fetch(CLAYMORES, "WPN_CLAYMORE"));
    game.Fire();
    game.Play(120);
    ASSERT_EQ(CountPlaced("claymore"), 1);
    game.Place(170, -54, 0);
    PersonDcb* man = game.PutUpMan(19, 0, game.player->team);
    game.Play(300);
    EXPECT_EQ(CountPlaced("claymore"), 1);
    man->team = 2;
    game.Play(60);
    EXPECT_EQ(CountPlaced("claymore"), 0);
    EXPECT_TRUE(IsDead(man));
}

TEST(Arms, AMineLiesUntilItsOwnerIsGone) {
    ArmedGame game;
    ASSERT_TRUE(game.Fetch(MINES, "WPN_MINE"));
    game.Fire();
    game.Play(120);
    game.PutUpMan(1.5f);
    game.Play(120);
    ASSERT_EQ(CountPlaced("AV_Mine"), 1) << "people do not set it off";
    wpn_DeleteOwnerExplosives(game.player);
    EXPECT_EQ(CountPlaced("AV_Mine"), 0);
}

TEST(Arms, TheRocketLocksOnWhatIsWarmAndTurnsToIt) {
    ArmedGame game;
    ASSERT_TRUE(game.Fetch(ROCKETS, "WPN_ROCKET"));
    VehicleDcb* truck = ArmedGame::Find(1201);
    game.Place(180, -54, 0);
    game.Move(truck, 32);
    truck->team = 2;
    game.Play(20);
    game.LookAt(truck->pose.position + FixedVec{0, 30 << 16, 0});
    game.Play(10);
    EXPECT_FALSE(player_Aim.lock_target);
    game.LookAt(truck->pose.position + FixedVec{0, 5 << 16, 3 << 16});
    game.Play(10);
    EXPECT_EQ(player_Aim.lock_target, truck);
    int health = truck->health;
    game.Fire();
    game.Play(90);
    EXPECT_LT(truck->health, health / 2);
}

TEST(Arms, TheLaunchersGrenadeLandsWhereTheMapSaid) {
    ArmedGame game;
    ASSERT_TRUE(game.Fetch(LAUNCHER, "WPN_LAUNCHER"));
    game.Place(-150, -95, 37, 12);
    game.Play(20);
    FixedVec promised = player_Aim.impact_point, landed;
    EXPECT_GT(player_Aim.impact_distance, 50 << 16);
    auto rings = [] { return std::ranges::count(blip_FixedPart(), BLIP_IMPACT_RING, &MapBlip::kind); };
    EXPECT_EQ(rings(), 1);
    game.Fire();
    for (Round* round = game.FlyingRound("lobbed"); round && round->active; game.Play(1)) landed = round->pose.position;
    EXPECT_LT(math_ToFloat(math_Distance2D(promised, landed)), 1.5f);
    game.Play(160);
    game.Take("WPN_PISTOL");
    EXPECT_EQ(rings(), 0);
}

// High above the sea, so that nothing is in the way.
TEST(Arms, AtEachZeroingStepTheRifleHitsTheCross) {
    ArmedGame game;
    ASSERT_TRUE(game.Aim("WPN_M4AUTO"));
    game.player->flags2 |= DCB2_HOLD;
    game.player->pose.position.z = 300 << 16;
    game.player->pose.yaw = 0x01234567;
    const WeaponDef* rifle = player_Weapon();
    for (int step = 1; step <= rifle->zero_count; game.Press(ACTION_ZERO_UP), ++step) {
        game.Play(60);
        ASSERT_EQ(player_Slot()->zero_index, step);
        FixedPose cross;
        player_EyeOrigin(game.player, &cross);
        view_FollowZeroing(&cross);
        game.Fire();
        Round* round = game.FlyingRound("RIFLE_556");
        ASSERT_TRUE(round);
        double distance = step * rifle->zero_step;
        auto away = [&](FixedVec at) { return math_Distance2D(at, cross.position) / 65536.0; };
        while (round->active && away(round->pose.position) < distance) game.Play(1);
        FixedVec a = round->previous.position, b = round->pose.position;
        double part = (distance - away(a)) / (away(b) - away(a));
        auto between = [part](Fixed from, Fixed to, Fixed origin) {
            return (from - origin + (to - from) * part) / 65536;
        };
        double yaw = cross.yaw * M_PI / 0x80000000, pitch = cross.pitch * M_PI / 0x80000000;
        double above = between(a.z, b.z, cross.position.z) - distance * std::tan(pitch);
        double aside =
            between(a.y, b.y, cross.position.y) * std::cos(yaw) - between(a.x, b.x, cross.position.x) * std::sin(yaw);
        EXPECT_LT(std::hypot(above, aside), 0.2) << distance << " m: " << above << " above, " << aside << " aside";
        rounds_Free(round);
    }
    EXPECT_GT(rifle->range, 500 << 16);
}

// --- The mounted gun

class MountedGun : public testing::Test {
protected:
    void SetUp() override {
        game.StandBehind(gun);
        game.Press(ACTION_USE);
        game.Play(40);
        ASSERT_EQ(game.player->mounted_on, gun);
        ASSERT_EQ(player_Slot(), &gun->gun);
    }
    ArmedGame game;
    VehicleDcb* gun = ArmedGame::Find(HEAVY_GUN);
};

TEST_F(MountedGun, TurnsWithinItsLimitsAndFiresWhereTheGunnerLooks) {
    game.Play(100, {ACTION_TURN_LEFT, ACTION_LOOK_UP, ACTION_FORWARD});
    EXPECT_NEAR(Degrees(game.player->pose.yaw - gun->pose.yaw), 60, 0.01f);
    EXPECT_NEAR(Degrees(game.player->pose.pitch), 30, 0.01f);
    EXPECT_NEAR(math_ToFloat(math_Distance2D(game.player->pose.position, gun->pose.position)), 1.05f, 0.02f);
    game.Fire();
    const Round* round = game.FlyingRound("heavy");
    ASSERT_TRUE(round);
    EXPECT_NEAR(Degrees(round->pose.yaw - game.player->pose.yaw), 0, 0.1f);
    EXPECT_NEAR(Degrees(round->pose.pitch), 30, 0.1f);
    game.Play(200, {ACTION_TURN_RIGHT, ACTION_LOOK_DOWN});
    EXPECT_NEAR(Degrees(game.player->pose.yaw - gun->pose.yaw), -60, 0.01f);
    EXPECT_NEAR(Degrees(game.player->pose.pitch), -15, 0.01f);
}

TEST_F(MountedGun, OverheatsCoolsAndReloadsFromItsOwnRounds) {
    game.Play(20, {ACTION_LOOK_UP});
    SoundRecorder sound;
    bool hissed = false;
    game.HoldFire(0);
    for (int i = 0; i < 600 && player_Slot()->state != WS_EMPTY; ++i) {
        sound.Play(game, 1);
        if (hissed || !test_IsSounding("HOT_BARREL")) continue;
        hissed = true;
        EXPECT_NEAR(wpn_GetHeatLevel(&gun->gun), player_Weapon()->heat_threshold, FIXED_ONE / 10);
    }
    EXPECT_TRUE(hissed);
    int fired = 100 - gun->gun.loaded;
    EXPECT_GT(fired, 25) << "4 percent a shot, less what it cools";
    EXPECT_LT(fired, 60);
    game.Fire(/*heldTicks=*/200);
    sound.Play(game, 500);
    EXPECT_EQ(wpn_GetHeatLevel(&gun->gun), 0);
    EXPECT_FALSE(test_IsSounding("HOT_BARREL"));
    int before = gun->gun.loaded;
    game.Fire(/*heldTicks=*/20);
    EXPECT_LT(gun->gun.loaded, before);

    game.Play(20);
    int all = gun->gun.loaded + gun->gun.carried;
    game.Press(ACTION_RELOAD);
    game.Play(240);
    EXPECT_EQ(gun->gun.loaded, 100);
    EXPECT_EQ(gun->gun.carried, all - 100);
    EXPECT_EQ(wpn_GetPlayerAmmo(wpn_GetDefByName("WPN_M4AUTO")->ammoclass, game.player), 180);
}

TEST_F(MountedGun, LeftInTheMiddleOfABurstItStopsAndTheRifleWorks) {
    game.HoldFire(30);
    inp_QueueAction(ACTION_FIRE, /*value=*/0, INPUT_RELEASED);
    game.Press(ACTION_USE);
    game.Play(5);
    int left = gun->gun.loaded;
    EXPECT_LT(left, 98);
    game.Play(60);
    EXPECT_FALSE(game.player->mounted_on);
    EXPECT_FALSE(gun->driver);
    EXPECT_EQ(gun->gun.loaded, left);
    ASSERT_EQ(player_Weapon()->name, "WPN_M4AUTO");
    game.Fire();
    EXPECT_EQ(game.Rounds("WPN_M4AUTO"), 209);
}

TEST_F(MountedGun, FiresWhereThePlayerLooksWhoeverFiredItBefore) {
    game.Press(ACTION_USE);
    game.Play(60);
    PersonDcb* man = game.PutUpMan(-3);
    ASSERT_TRUE(dcb_TakeSeat(man, gun, SEAT_GUNNER));
    FixedVec aside = math_PointAhead({gun->pose.position, gun->pose.yaw + 50 * (ANGLE_QUARTER / 90)}, 30 * FIXED_ONE);
    for (int i = 0; i < 40; ++i) wpn_FireAt(man, aside), game.Play(1);
    EXPECT_LT(gun->gun.loaded, 98);
    dcb_Dismount(man, gun);
    dcb_KillObject(man);
    rounds_Init();

    game.StandBehind(gun);
    game.Press(ACTION_USE);
    game.Play(40);
    ASSERT_EQ(player_Slot(), &gun->gun);
    game.Fire();
    const Round* round = game.FlyingRound("heavy");
    ASSERT_TRUE(round);
    EXPECT_NEAR(Degrees(round->pose.yaw - game.player->pose.yaw), 0, 1) << "not where the other one has fired";
}

// Whatever else the player does or is given: their hands stay at the gun, and find their weapons when they leave it.
TEST(Arms, AGunStaysInHandAsLongAsOneSitsAtIt) {
    constexpr int MOUNTED_GUN = 5521;
    ArmedGame game;
    VehicleDcb* gun = ArmedGame::Find(MOUNTED_GUN);
    ASSERT_TRUE(gun && obj_IsVehicle(gun->parent));
    game.StandBehind(gun->parent);
    auto board = [&] { dcb_SendSeatChange(game.player, SEAT_GUNNER, gun); };
    auto firesAfter = [&](const std::string& what) {
        game.Play(60);
        EXPECT_EQ(game.player->mounted_on, gun) << what;
        EXPECT_EQ(player_Slot(), &gun->gun) << what;
        int loaded = gun->gun.loaded;
        game.Fire();
        game.Play(20);
        EXPECT_LT(gun->gun.loaded, loaded) << what;
    };
    board();
    firesAfter("just taken");
    game.Press(ACTION_SEAT_1 + 1);
    firesAfter("the key of the same seat");

    ServerPlayerSlot* slot = server_FindSlotByDcb(game.player);
    slot->loadoutBlock = loadout_Pack({{"WPN_SHOTGUN", {30, 30}}});
    server_RearmSlot(slot);
    server_SendLoadout(slot);
    firesAfter("other weapons");
    dcb_ServerDismount(game.player);
    game.Play(100);
    ASSERT_TRUE(player_Weapon());
    EXPECT_EQ(player_Weapon()->name, "WPN_SHOTGUN");
    EXPECT_GT(game.Rounds("WPN_SHOTGUN"), 6);

    for (int wait = 0; wait < 3; ++wait) {
        inp_QueueAction(ACTION_FIRE, /*value=*/0, INPUT_MOUSE);
        game.Play(wait);
        board();
        game.Play(2 - wait);
        inp_QueueAction(ACTION_FIRE, /*value=*/0, INPUT_RELEASED);
        firesAfter("the trigger " + std::to_string(wait) + " ticks before");
        dcb_ServerDismount(game.player);
        game.Play(100);
    }
}

TEST(Arms, TheQuickSwitchWeaponIsInHandWhileItsKeyIsDown) {
    ArmedGame game;
    wpn_GetDefByName("WPN_PISTOL")->flags1 |= WF_QUICK_SWITCH;
    wpnslots_loadall(player_State.slots, game.player, player_State.loadout);
    player_ResetAmmo(game.player);
    inp_QueueAction(ACTION_SPECIAL_WEAPON, /*value=*/0, INPUT_MOUSE);
    game.Play(80);
    EXPECT_EQ(player_Weapon()->name, "WPN_PISTOL");
    inp_QueueAction(ACTION_SPECIAL_WEAPON, /*value=*/0, INPUT_RELEASED);
    game.Play(80);
    EXPECT_EQ(player_Weapon()->name, "WPN_M4AUTO");
}
