#include "game/actions/actions.h"
#include "game/game.h"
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
