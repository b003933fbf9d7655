// What the player sees of their own hands flows: nothing jumps from one tick to the next.
#include "combat/arms/armedgame.h"
#include "combat/player/hands/view.h"
#include "combat/rounds/tracers.h"
#include "world/env/environment.h"
#include "world/sim/view/camera.h"
#include <cmath>
#include <gtest/gtest.h>

TEST(Handling, AWeaponThatIsPutAwayIsSeenToGo) {
    constexpr float OUT_OF_SIGHT = 0.2f;   // metres
    ArmedGame game;
    ASSERT_TRUE(game.Take("WPN_M4AUTO"));
    float held = player_State.held.position[2];
    game.Press(ACTION_WEAPONS + 2);
    game.Play(10);
    EXPECT_GT(player_State.held.position[2], held - OUT_OF_SIGHT * 65536);
    game.Play(19);
    EXPECT_LT(player_State.held.position[2], held - 4 * OUT_OF_SIGHT * 65536) << "the other one comes up";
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
