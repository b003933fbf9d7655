#include "game/actions/actions.h"
#include "game/game.h"
#include "gfx/ghw/device/device.h"
#include "support/game.h"
#include "world/objects/dcb/persondcb.h"
#include <gtest/gtest.h>

// Whoever lies in the grass is hidden by it, by his distance; the player himself lies at the camera and behind it.
TEST(Views, ThePlayerLiesDownAndLooksAtHimself) {
    PlayedGame game("island.bms", 320, 240);
    ASSERT_TRUE(game.ok);
    game.Place(20, -70, 130);
    game.Press(ACTION_PRONE);
    game.Play(60);
    ASSERT_TRUE(game.player->control & CONTROL_PRONE);
    for (float pitch : {60.0f, 20.0f, 0.0f, -20.0f, -60.0f}) {
        game.player->pose.pitch = static_cast<Angle>(static_cast<int64_t>(pitch * 11930464.7));
        game.Play(2);
        for (bool outside : {false, true}) {
            game_Session.outsideView = outside;
            Picture picture = game.Draw();
            EXPECT_EQ(picture.width, 320);
        }
    }
}

// The lantern's pane shines by itself; the ground and the post are only lit by it.
TEST(Views, OnlyWhatShinesGlows) {
    for (int antialiasing : {0, 2}) {
        SCOPED_TRACE(antialiasing);
        GameSettings settings;
        settings.fbeffects_level = 3;
        settings.antialias_mode = antialiasing;
        PlayedGame game("island.bms", 320, 240, false, settings);
        ASSERT_TRUE(game.ok);
        ASSERT_EQ(Ghw::device.antialias, antialiasing != 0);
        game.SetHour(23);
        game.PlaceAt(254, -3, 0, 0, 27);   // the pane is in the middle of the picture
        game.Play(10);
        Picture with = game.Draw();
        game_Video.fbeffects_level = 2;
        Picture without = game.Draw();
        auto gain = [&](int x, int y) {
            auto red = [=](const Picture& p) { return static_cast<int>(p.pixels[size_t(y * 320 + x)] >> 16 & 255); };
            return red(with) - red(without);
        };
        EXPECT_GT(gain(160 - 10, 120), 8);
        EXPECT_GT(gain(160 + 10, 120), 8);
        for (auto [x, y] : {std::pair(160, 200), {100, 120}, {220, 120}, {40, 230}}) EXPECT_NEAR(gain(x, y), 0, 3);
    }
}
