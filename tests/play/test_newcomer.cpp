// How hard the missions are for somebody who plays for the first time. Run it by hand after a change of the fights:
// build/play/tests/test_play --gtest_also_run_disabled_tests --gtest_filter='*Newcomer*'
#include "core/log/log.h"
#include "support/missions/newcomer.h"
#include <cstdlib>
#include <gtest/gtest.h>

// A mission should be won at the second or third try.
TEST(DISABLED_Newcomer, WinsAboutHalfOfTheTries) {
    const char *mission = getenv("MISSION"), *tries = getenv("TRIES"), *first = getenv("FIRST");
    int count = tries ? atoi(tries) : 20, won = 0;
    PlayedGame game(mission ? mission : "tarn1.bms", 0, 0);
    ASSERT_TRUE(game.ok);
    game.EndTruce();
    for (int i = 0; i < count; ++i) {
        if (i) game.Restart();
        NewcomerTry t = Newcomer(&game, static_cast<unsigned>(i + (first ? atoi(first) : 0))).Play(/*minutes=*/20);
        won += t.won;
        log_Info("%2d %s %s %3d s, %2d enemies left, met %x, at %.0f %.0f", i, t.won ? "WON " : "lost",
                 t.died ? "dead" : "    ", t.seconds, t.enemies_left, t.wins_met, static_cast<double>(t.x),
                 static_cast<double>(t.y));
    }
    log_Info("%d of %d tries won", won, count);
    EXPECT_GE(won * 100, count * 35);
    EXPECT_LE(won * 100, count * 60);
}
