// Saving and loading as the player asks for them.
#include "combat/player/player.h"
#include "game/game.h"
#include "missions/save/save.h"
#include "server/rules/missionscore.h"
#include "support/game.h"
#include <gtest/gtest.h>

namespace {

TEST(Saves, AGameIsSavedAndComesBackInAFreshMission) {
    PlayedGame game("tarn1.bms", 0, 0);
    ASSERT_TRUE(game.ok);
    game.Play(200);
    game.Place(-88, -61, 40);
    game.Play(10);
    FixedVec place = player_Local->pose.position;
    ASSERT_TRUE(save_SaveToSlot(1, "by the gate"));
    int ticks = game_TickCount;
    game.Place(-60, -61, 40);
    game.Play(100);
    save_RequestLoadSlot(1);
    EXPECT_EQ(game_ExitReason, EXIT_RESTART);
    game.Play(1);
    EXPECT_EQ(game_ExitReason, EXIT_NONE);
    EXPECT_EQ(player_Local->pose.position, place);
    EXPECT_EQ(game_TickCount, ticks);
    EXPECT_EQ(mission_Score.saves_left, 2);
    EXPECT_EQ(mission_Score.load_count, 1);
    game.Play(200);
}

}   // namespace
