// The whole game on a device that loses everything: the picture must come back the same.
#include "gfx/ghw/device/device.h"
#include "support/game.h"
#include "support/support.h"
#include <gtest/gtest.h>
#include <set>

TEST(DeviceReset, TheGameLooksAsBefore) {
    PlayedGame game("island.bms", 320, 240);
    ASSERT_TRUE(game.ok);
    game.SetHour(9.5f);
    game.Place(-75, -60, 40);
    game.Play(20);
    Picture before = game.Draw();
    ASSERT_GT(std::set(before.pixels.begin(), before.pixels.end()).size(), 1000u) << "it shows nothing";
    ProblemLog problems;
    for (int i = 0; i < 2; ++i) {
        ASSERT_EQ(Ghw::ChangeMode(320, 240, true, CLASS_C32_D32, 0, false), 0);
        EXPECT_LT(MeanDifference(before, game.Draw()), 0.5);
    }
    EXPECT_TRUE(problems.Lines().empty());
}
