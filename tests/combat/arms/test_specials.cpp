// Kinds of weapon that the starter content lacks: each test gives one of its weapons the flag, then plays it.
#include "combat/arms/armedgame.h"
#include "combat/player/aim/aim.h"
#include "combat/player/hands/drop.h"
#include "combat/rounds/rounds.h"
#include "combat/weapons/ammo/ammodef.h"
#include "combat/weapons/mounts/launch.h"
#include "combat/weapons/slots/guns.h"
#include "combat/wounds/death.h"
#include "core/math/distance.h"
#include "hud/overlays/blips.h"
#include "server/map/markers.h"
#include <gtest/gtest.h>

// Sets up arms that the starter content lacks by changing weapon, ammo and item definitions of a
// running game, then plays them through key presses. A test starts its own ArmedGame, changes the
// definitions, brings the player to the weapon, lets ticks pass and reads the result from the
// world. PitchOfNextShot measures where a tube points by catching the round it fires, and UseGun
// gets the player on and off a mounted gun. Angles are whole turns of 2^32, so DEGREE is 2^32 /
// 360 rounded down.
static constexpr Angle DEGREE = 11930464;
static constexpr int TRUCK = 1201;

// In degrees; the round is taken out of the air.
static float PitchOfNextShot(ArmedGame& game) {
    // Without a round in flight the answer is -90, far from any pitch expected here, so a shot
    // that fails to go off fails the test. The round is freed so that the next call can't find
    // this one again.
    game.Fire();
    Round* round = ArmedGame::FlyingRound(ammo_GetDef(player_Weapon()->round_type)->name);
    if (!round) return -90;
    float pitch = static_cast<float>(round->pose.pitch) / DEGREE;
    rounds_Free(round);
    game.Play(200);
    return pitch;
}

static void MakeMortar(WeaponDef* weapon) {
    // The complement is taken of an unsigned 32-bit value, so WF_AUTO alone is cleared and the
    // other flags stay.
    weapon->flags1 = (weapon->flags1 | WF_ABSORB_PITCH) & ~uint32_t{WF_AUTO};
    weapon->targetpitchmin = 40 * DEGREE;
    weapon->targetpitchmax = 80 * DEGREE;
}

static void UseGun(ArmedGame& game) {
    // The same key gets on and off: called a second time, it leaves the gun.
    game.Press(ACTION_USE);
    game.Play(60);
}

TEST(Mortars, ACarriedOneIsRaisedByTheMouseWhileTheViewStaysLevel) {
    ArmedGame game;
    MakeMortar(wpn_GetDefByName("WPN_LAUNCHER"));
    ASSERT_TRUE(game.Fetch(LAUNCHER, "WPN_LAUNCHER"));
    // The tube starts at targetpitchmax, 80 degrees, and mouse movement lowers it from there.
    EXPECT_NEAR(PitchOfNextShot(game), 80, 1);
    // The mouse value is the upper half of an angle: 10 degrees shifted by 16 is 1820, which
    // stands for 9.998 degrees. Tolerances of one degree cover the lost bits.
    inp_ExecuteCommand(ACTION_LOOK_PITCH, 10 * DEGREE >> 16);
    game.Play(20, {ACTION_LOOK_UP});
    EXPECT_NEAR(game.player->pose.pitch, 0, DEGREE);
    EXPECT_NEAR(PitchOfNextShot(game), 70, 1);
    // From 70 degrees this would end at -20, so it shows the stop at targetpitchmin.
    inp_ExecuteCommand(ACTION_LOOK_PITCH, 90 * DEGREE >> 16);
    EXPECT_NEAR(PitchOfNextShot(game), 40, 1);
}

TEST(Mortars, WhoMansOneAgainLooksAheadAndNotAlongItsTube) {
    ArmedGame game;
    VehicleDcb* gun = ArmedGame::Find(HEAVY_GUN);
    MakeMortar(gun->gun.weapon);
    // The second round matters: the tube was left at 70 degrees, yet the view must be level again,
    // and the same 10 degrees must once more give 70 and not 60.
    for (int time = 0; time < 2; ++time) {
        game.StandBehind(gun);
        UseGun(game);
        ASSERT_EQ(game.player->mounted_on, gun);
        EXPECT_NEAR(game.player->pose.pitch, 0, DEGREE);
        inp_ExecuteCommand(ACTION_LOOK_PITCH, 10 * DEGREE >> 16);
        game.Play(2);
        EXPECT_NEAR(PitchOfNextShot(game), 70, 1);
        UseGun(game);
    }
}

TEST(Designators, ItMarksWhatIsLookedAtAndNeverThePlayer) {
    ArmedGame game;
    WeaponDef* pistol = wpn_GetDefByName("WPN_PISTOL");
    pistol->flags1 |= WF_NO_RANGE_CHECK;
    pistol->designation_time = 3000;
    ammo_GetDef(pistol->round_type)->flags |= AMMO_DESIGNATE_TARGET;
    game.GoToOpenGround();
    ASSERT_TRUE(game.Take("WPN_PISTOL"));
    PersonDcb* man = game.PutUpMan(20);
    game.LookAtChest(man);
    game.Fire();
    game.Play(600);   // until the map is told
    uint32_t off = 0;
    ASSERT_TRUE(blip_FindNearestTracker(man->pose.position, TRACKER_DESIGNATED, game.player->team, &off, nullptr));
    EXPECT_LT(off, uint32_t{2 * FIXED_ONE}) << "marks travel in whole metres";
    // The second shot goes into the sky and hits nothing near. There must still be a single
    // marker, now over 1000 m off, so it has replaced the one at the man 20 m away and does not
    // fall back on the player's own place.
    game.player->pose.pitch = 30 * DEGREE;
    game.Fire();
    ASSERT_EQ(server_TeamMarkers().size(), 1u);
    EXPECT_GT(math_Distance2D(server_TeamMarkers()[0].position, game.player->pose.position), 1000 << 16);
}

TEST(Zeroing, BelowTheLastStepTheRifleZeroesItselfForWhatIsInTheCross) {
    ArmedGame game;
    ASSERT_TRUE(game.Aim("WPN_M4AUTO"));
    PersonDcb* man = game.PutUpMan(310);
    game.player->flags2 |= DCB2_HOLD;
    game.player->pose.position.z = man->pose.position.z = 300 << 16;   // nothing is in the way up here
    // The pose was changed by hand, so the matrix has to be made again from it before anything is
    // aimed at the man.
    math_AnglesToMatrix(&man->matrix, man->pose);
    for (int i = 0; i < 3; ++i) game.Press(ACTION_ZERO_DOWN);
    game.Play(2);
    ASSERT_EQ(player_Slot()->zero_index, -1);
    game.LookAtChest(man);
    game.Play(2);
    EXPECT_NEAR(math_ToFloat(player_Aim.range), 310, 1);
    // With zero_index at -1 the range found in the cross picks the entry, and for 310 m that must
    // be zero_table[3]. The sum is taken before the shot, so nothing the shot does to the view can
    // enter it.
    float raised = static_cast<float>(game.player->pose.pitch + player_Weapon()->zero_table[3]) / DEGREE;
    EXPECT_NEAR(PitchOfNextShot(game), raised, 0.01f);
}

TEST(Launches, TheyMakeARoundWithAnOwnerOrWithout) {
    ArmedGame game;
    int lobbed = ammo_FindByName("lobbed");
    ammo_GetDef(lobbed)->launch_light = true;
    VehicleDcb* gun = ArmedGame::Find(HEAVY_GUN);
    // Looks straight down from 300 m, hence the check for a negative velocity.z.
    const FixedPose sky{{0, 0, 300 << 16}, 0, -ANGLE_QUARTER};
    auto ownerOfLaunch = [&](auto launch, DCB* owner) -> const DCB* {
        launch(sky, owner, lobbed);
        Round* round = ArmedGame::FlyingRound("lobbed");
        EXPECT_TRUE(round && round->velocity.z < 0);
        const DCB* carrier = round ? round->carrier : nullptr;
        // Freed at once, or the next launch could be judged by this round.
        if (round) rounds_Free(round);
        return carrier;
    };
    for (auto launch : {wpn_LaunchEffect, wpn_LaunchEffectHost}) {
        EXPECT_EQ(ownerOfLaunch(launch, nullptr), nullptr);
        EXPECT_EQ(ownerOfLaunch(launch, gun), gun);
    }
    game.StandBehind(gun);
    UseGun(game);
    // The gun is still passed as owner; the one difference from the loop above is that the player
    // now mans it.
    EXPECT_EQ(ownerOfLaunch(wpn_LaunchEffect, gun), game.player) << "what a gun launches is its gunner's";
}

TEST(SeatWeapons, TheScopeKeyChangesToTheTurretsGunAndBack) {
    ArmedGame game;
    VehicleDcb *gun = ArmedGame::Find(HEAVY_GUN), *truck = ArmedGame::Find(TRUCK);
    game.StandBehind(gun);
    UseGun(game);
    truck->item->attrib |= ITEM_EWEAP;
    truck->item->attrib2 |= ITEM2_HAS_TURRET;
    // The truck gets the gun's weapons before its slot is set up, and the gun becomes its child
    // after the player is already seated.
    std::ranges::copy(gun->item->gun_weapon, truck->item->gun_weapon);
    wpn_InitVehicleGun(&truck->second_gun, truck);
    gun->item->attrib2 |= ITEM2_ON_TURRET;
    gun->parent = truck;
    // The player starts at the gun's own slot, so the first press leads to the truck. The third
    // shows that the key goes round and does not stop at the last slot.
    for (WeaponSlot* next : {&truck->second_gun, &gun->gun, &truck->second_gun}) {
        game.Press(ACTION_TOGGLE_SCOPE);
        game.Play(10);
        ASSERT_EQ(player_Slot(), next);
        int loaded = next->loaded;
        game.Fire();
        game.Play(20);
        EXPECT_LT(next->loaded, loaded);
    }
    UseGun(game);
    EXPECT_EQ(player_Weapon()->name, "WPN_M4AUTO");
    // Both slots have to be given up, also the one that was not in use when the player got off.
    EXPECT_FALSE(truck->second_gun.owner || gun->gun.owner);
}

TEST(SeatWeapons, WhoDiesAtTheGunComesBackWithTheRifle) {
    ArmedGame game;
    VehicleDcb* gun = ArmedGame::Find(HEAVY_GUN);
    game.StandBehind(gun);
    UseGun(game);
    game.HoldFire(20);
    person_Hurt(game.player, 1000, /*deathState=*/180);
    game.Fire();
    EXPECT_FALSE(gun->driver);
    // At most 20 tries of 60 ticks, so a player who never comes back fails the checks below and
    // does not hang the test.
    for (int i = 0; i < 20 && (game.player->flags & DCB_DEAD); ++i) game.Fire(/*heldTicks=*/60);
    game.Play(100);
    ASSERT_TRUE(player_Weapon());
    EXPECT_EQ(player_Weapon()->name, "WPN_M4AUTO");
    int rounds = game.Rounds("WPN_M4AUTO");
    game.Fire();
    // One pull must cost exactly one round of the rifle, although the player died right after
    // firing the gun.
    EXPECT_EQ(game.Rounds("WPN_M4AUTO"), rounds - 1);
}

TEST(Arms, AWeaponThatIsHandedOverComesUp) {
    ArmedGame game;
    DCB* giver = ArmedGame::Find(SHOTGUN);
    giver->weapon_id = static_cast<uint8_t>(wpn_FindByName("WPN_SHOTGUN"));
    game.Play(60);
    player_SelectPickedUp(game.player, giver);
    game.Play(80);
    EXPECT_EQ(player_Weapon()->name, "WPN_SHOTGUN");
    EXPECT_EQ(game.Rounds("WPN_SHOTGUN"), 30);
}
