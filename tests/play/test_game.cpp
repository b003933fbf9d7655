// Weapons in the running program: from the input queue to the shot, and the same mission once more.
#include "combat/player/player.h"
#include "combat/weapons/states/states.h"
#include "game/actions/actions.h"
#include "game/game.h"
#include "input/input.h"
#include "server/fire/shots.h"
#include "support/game.h"
#include "support/window.h"
#include "world/objects/dcb/pools.h"
#include <algorithm>
#include <gtest/gtest.h>

TEST(Game, TheTriggerIsHeldAndLetGo) {
    PlayedGame game("island.bms", 0, 0);
    ASSERT_TRUE(game.ok);
    ASSERT_EQ(player_Weapon()->name, "WPN_M4AUTO");
    auto shots = [] {
        return std::ranges::count(server_FiredRounds(), dcb_HandleOf(player_Local), &FiredRound::shooter);
    };
    inp_QueueAction(ACTION_FIRE, 0, INPUT_MOUSE);
    game.Play(30);
    EXPECT_EQ(shots(), 5);   // one every 6 ticks
    inp_QueueAction(ACTION_FIRE, 0, INPUT_RELEASED);
    game.Play(60);
    auto last = shots();
    EXPECT_LE(last, 6);
    EXPECT_EQ(player_Slot()->loaded, 30 - last);

    inp_QueueAction(ACTION_FIRE, 0, INPUT_MOUSE);
    game.Play(2);
    inp_QueueAction(ACTION_FIRE, 0, INPUT_RELEASED);
    inp_QueueAction(ACTION_RELOAD, 0, INPUT_KEY);   // while the shot is under way
    game.Play(20);
    EXPECT_EQ(player_Slot()->state, WS_RELOAD);
    game.Play(160);
    EXPECT_EQ(player_Slot()->loaded, 30);

    game_ExitReason = EXIT_RESTART;
    game.Play(2);
    ASSERT_EQ(player_Weapon()->name, "WPN_M4AUTO");
    EXPECT_EQ(player_Slot()->loaded, 30);
    inp_QueueAction(ACTION_WEAPONS + 1, 0, INPUT_KEY);
    game.Play(80);
    EXPECT_EQ(player_Weapon()->name, "WPN_KNIFE");
    EXPECT_EQ(shots(), 0);
}

TEST(Game, BeginsAgainWithoutGettingUp) {
    PlayedGame game("tarn1.bms", 0, 0);
    ASSERT_TRUE(game.ok);
    game.Play(100);
    Fixed eyes = player_Local->eye_offset.z;
    game_ExitReason = EXIT_RESTART;
    game.Play(2);
    EXPECT_NEAR(player_Local->eye_offset.z, eyes, FIXED_ONE / 100);
}

TEST(Game, StandsStillWhileItsOnlyPlayerIsInAnotherWindow) {
    PlayedGame game("island.bms", 0, 0);
    ASSERT_TRUE(game.ok);
    test_OpenWindow();
    auto runs = [&game] {
        game.Play(1);   // takes notice
        int before = game_WorldTicks;
        game.Play(10);
        return game_WorldTicks - before;
    };
    EXPECT_EQ(runs(), 10);
    test_GiveFocus(false);
    EXPECT_EQ(runs(), 0);
    game_ExitReason = EXIT_RESTART;
    game.Play(1);
    EXPECT_EQ(runs(), 0) << "also after a new start";
    test_GiveFocus(true);
    EXPECT_EQ(runs(), 10);

    game.Press(ACTION_PAUSE);
    test_GiveFocus(false);
    EXPECT_EQ(runs(), 0);
    test_GiveFocus(true);
    EXPECT_EQ(runs(), 0) << "it was paused before";
    game.Press(ACTION_PAUSE);
    EXPECT_EQ(runs(), 10);

    game_Role.network_game = true;
    test_GiveFocus(false);
    EXPECT_EQ(runs(), 10) << "others play on";
    game_Role.network_game = false;
    test_GiveFocus(true);
    game.Play(1);
    test_CloseWindow();
}
