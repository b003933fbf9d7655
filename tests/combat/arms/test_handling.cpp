// What the player sees of their own hands flows: nothing jumps from one tick to the next.
#include "combat/arms/armedgame.h"
#include "combat/player/hands/view.h"
#include "combat/rounds/tracers.h"
#include "combat/weapons/mounts/muzzles.h"
#include "combat/weapons/states/states.h"
#include "missions/save/save.h"
#include "world/env/environment.h"
#include "world/models/animmap.h"
#include "world/objects/classes/ctrlreg.h"
#include "world/sim/view/camera.h"
#include <cmath>
#include <gtest/gtest.h>

// How far below its place the weapon in hand is seen, in metres.
static float Lowered() { return (player_Weapon()->pos.position[2] - player_State.held.position[2]) / 65536; }

TEST(Handling, AWeaponThatIsPutAwayIsSeenToGo) {
    ArmedGame game;
    ASSERT_TRUE(game.Take("WPN_M4AUTO"));
    game.Press(ACTION_WEAPONS + 2);
    game.Play(15);
    EXPECT_LT(Lowered(), 0.2f);
    game.Play(15);
    EXPECT_GT(Lowered(), 0.5f) << "the other one comes up";
}

TEST(Handling, AChangeThatIsCutShortLeavesNoHandsEmpty) {
    ArmedGame game;
    ASSERT_TRUE(game.Take("WPN_M4AUTO"));
    game.Press(ACTION_WEAPONS + 2);
    game.Play(20);
    Bytes save = save_BuildGame("", 1);
    game.Restart();
    ASSERT_EQ(save_RestoreGame(save), nullptr);
    for (int i = 0; i < 60; ++i, game.Play(1)) ASSERT_LT(Lowered(), 0.01f) << "after a load, " << i;

    game.StandBehind(ArmedGame::Find(HEAVY_GUN));
    game.Press(ACTION_WEAPONS + 2);
    game.Play(20);
    game.Press(ACTION_USE);
    game.Play(20);
    ASSERT_EQ(player_Weapon()->name, "WPN_HEAVY");
    game.Press(ACTION_USE);
    game.Play(1);
    for (float before = 1; before > 0.01f; game.Play(1)) {
        ASSERT_LT(Lowered(), before) << "it comes up once";
        before = Lowered();
    }
}

TEST(Handling, TheNextGrenadeIsSeenToComeUpAfterAThrowThatTheRifleHasCutShort) {
    ArmedGame game;
    game.GoToOpenGround(/*pitchDegrees=*/20);
    ASSERT_TRUE(game.Take("WPN_FRAG"));
    game.Fire();
    for (int i = 0; i < 60 && player_Slot()->state != WS_RELOAD; ++i) game.Play(1);
    ASSERT_EQ(player_Slot()->state, WS_RELOAD);
    game.Press(ACTION_WEAPONS + 3);
    game.Play(60);
    ASSERT_EQ(player_Weapon()->name, "WPN_M4AUTO");
    game.Press(ACTION_WEAPONS + wpn_GetDefByName("WPN_FRAG")->category);
    for (int i = 0; i < 60 && player_Weapon()->name != "WPN_FRAG"; ++i) game.Play(1);
    game.Play(10);
    ASSERT_TRUE(player_Weapon()->name == "WPN_FRAG" && wpn_IsChanging(player_Slot()));
    EXPECT_EQ(player_Weapon()->anim->state, ANIM_WEAPON_IDLE) << "it would stay below the picture";
}

TEST(Handling, TheViewIsAsNarrowAsTheSightsWhenTheyAreAtTheEye) {
    ArmedGame game;
    ASSERT_TRUE(game.TakeRifle("WPN_CARBINE"));
    game.Press(ACTION_TOGGLE_SCOPE);
    for (int i = 0; i < 40 && !player_State.zoomed; ++i) game.Play(1);
    ASSERT_TRUE(player_State.zoomed);
    EXPECT_NEAR(envState.FOV.current >> 16, envState.FOV.target >> 16, 1) << "the rest would come in one frame";
}

TEST(Handling, AfterAJumpTheScopeIsRaisedAgain) {
    ArmedGame game;
    game.GoToOpenGround();
    ASSERT_TRUE(game.Aim("WPN_M4AUTO"));
    game.Press(ACTION_JUMP);
    ASSERT_TRUE(game.player->flags & DCB_AIRBORNE);
    while (game.player->flags & DCB_AIRBORNE) game.Play(1);
    game.Play(2);
    EXPECT_FALSE(player_IsViewThroughOptics()) << "the rifle is still at the hip";
    game.Play(20);
    EXPECT_TRUE(player_IsViewThroughOptics());
}

TEST(Handling, AChargeLeavesTheHandAndNotTheEyes) {
    ArmedGame game;
    ASSERT_TRUE(game.Fetch(CLAYMORES, "WPN_CLAYMORE"));
    game.Fire();
    Round* round = nullptr;
    for (int i = 0; i < 40 && !round; ++i) game.Play(1), round = ArmedGame::FlyingRound("claymore");
    ASSERT_TRUE(round);
    cam_SetTarget(game.player, CAMERA_EYES);
    for (int i = 0; i < 15; ++i, game.Play(1)) {
        cam_UpdateView();
        FixedVec seen = round->pose.position + rounds_GetWayFromHand(*round);
        EXPECT_GT(math_Length(seen - cam_View.pose.position), FIXED_ONE / 2) << i;
    }
    game.Play(10);
    EXPECT_EQ(rounds_GetWayFromHand(*round), FixedVec{});
}

TEST(Handling, AMissionBeginsAtTheHeightOfTheEyes) {
    PlayedGame game("island.bms", 0);
    ASSERT_TRUE(game.ok);
    Fixed first = game.player->eye_offset.z;
    game.Play(60);
    EXPECT_EQ(first, game.player->eye_offset.z);
}

TEST(Handling, AGunAndTheViewAlongItTurnBetweenTwoTicks) {
    ArmedGame game;
    VehicleDcb* gun = ArmedGame::Find(HEAVY_GUN);
    game.StandBehind(gun);
    game.Press(ACTION_USE);
    game.Play(5);
    ASSERT_EQ(game.player->mounted_on, gun);
    cam_SetTarget(game.player, CAMERA_EYES);
    Angle before = game.player->pose.yaw, turn = 4 * ANGLE_DEGREE;
    game.player->pose.yaw += turn;   // as the mouse does
    game.Play(1);
    for (int quarter = 0; quarter <= 4; ++quarter) {
        sim_FrameFraction = quarter * FIXED_ONE / 4;
        cam_UpdateView();
        EXPECT_NEAR(cam_View.pose.yaw - before, quarter * (turn / 4), ANGLE_DEGREE / 50);
        wpn_SetGunRegisters(gun, sim_FrameFraction);
        auto shown = static_cast<Angle>(static_cast<uint32_t>(ctrlreg_Values[REG_VEHICLE_GUNYAW].value) << 16);
        EXPECT_NEAR(gun->pose.yaw + shown - before, quarter * (turn / 4), ANGLE_DEGREE / 50);
    }
}
