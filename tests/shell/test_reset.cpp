// The whole game on a device that loses everything: the picture must come back the same.
#include "gfx/ghw/device/device.h"
#include "support/game.h"
#include "support/support.h"
#include <gtest/gtest.h>
#include <set>

static double Difference(const Picture& a, const Picture& b) {
    if (a.pixels.size() != b.pixels.size()) return 255;
    int64_t sum = 0;
    for (size_t i = 0; i < a.pixels.size(); ++i)
        for (int shift : {0, 8, 16})
            sum +=
                std::abs(static_cast<int>(a.pixels[i] >> shift & 255) - static_cast<int>(b.pixels[i] >> shift & 255));
    return static_cast<double>(sum) / static_cast<double>(a.pixels.size() * 3);
}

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
        EXPECT_LT(Difference(before, game.Draw()), 0.5);
    }
    EXPECT_TRUE(problems.Lines().empty());
}
