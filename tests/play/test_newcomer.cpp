// How hard the missions are for somebody who plays for the first time. Run it by hand after a change of the fights:
// MISSION=tarn2.bms TRIES=60 build/play/tests/test_play --gtest_also_run_disabled_tests --gtest_filter='*Newcomer*'
// FIRST=20 goes on where 20 tries have ended, so that several programs can share them. DIFFICULTY=0 is Easy, 2 Hard.
// DELAY=5 begins each of them five ticks later. One tick's difference decides up to a fifth of a mission's figures, so
// compare two versions by several delays.
#include "core/log/log.h"
#include "game/game.h"
#include "support/missions/campaign.h"
#include "support/missions/newcomer.h"
#include <cstdlib>
#include <gtest/gtest.h>
#include <map>

namespace {

// What waypoints alone do not tell.
const std::map<std::string, std::vector<WalkStep>> ORDERS = {
    {"tarn2.bms", LIGHTS_OUT}, {"tarn5.bms", IRON}, {"tarn6.bms", LAST_LIGHT}};

std::string Variable(const char* name, const char* otherwise) {
    const char* value = getenv(name);
    return value ? value : otherwise;
}

// First Light should be won in two of three tries, and each mission after it a little less often, down to two of five
// in the last one; only Iron, with its tank, is a rest. Comrades should stop a fifth to a third of the enemies, and
// four of five of them live.
TEST(DISABLED_Newcomer, WinsSomeOfTheTries) {
    const std::string mission = Variable("MISSION", "tarn1.bms");
    int count = stoi(Variable("TRIES", "20")), first = stoi(Variable("FIRST", "0")), won = 0;
    int delay = stoi(Variable("DELAY", "0"));
    auto orders = ORDERS.find(mission);
    PlayedGame game(mission, 0, 0);
    ASSERT_TRUE(game.ok);
    game.EndTruce();
    game_Start.difficulty = stoi(Variable("DIFFICULTY", "1"));
    NewcomerTry all;
    for (int i = first; i < first + count; ++i) {
        game.Restart();
        game.Play(delay);
        Newcomer newcomer(&game, static_cast<unsigned>(i),
                          orders == ORDERS.end() ? std::vector<WalkStep>{} : orders->second);
        if (mission == "tarn5.bms") newcomer.without_vehicle = IRON_BATTERY_ON_FOOT;
        NewcomerTry t = newcomer.Play(/*minutes=*/20);
        won += t.won;
        all.stopped_by_player += t.stopped_by_player;
        all.stopped_by_comrades += t.stopped_by_comrades;
        all.stopped_otherwise += t.stopped_otherwise;
        all.comrades += t.comrades;
        all.comrades_left += t.comrades_left;
        log_Info("%2d %s %s %4d s, met %2x, stopped %2d, comrades %2d, others %2d, left %2d; %d of %d comrades live; "
                 "at %.0f %.0f, order %d",
                 i, t.won ? "WON " : "lost", t.died ? "dead" : "    ", t.seconds, t.wins_met, t.stopped_by_player,
                 t.stopped_by_comrades, t.stopped_otherwise, t.enemies_left, t.comrades_left, t.comrades,
                 static_cast<double>(t.x), static_cast<double>(t.y), t.orders_done);
    }
    log_Info("%d of %d tries won; stopped %d, comrades %d, others %d; %d of %d comrades live", won, count,
             all.stopped_by_player, all.stopped_by_comrades, all.stopped_otherwise, all.comrades_left, all.comrades);
    if (game_Start.difficulty != 1) return;
    EXPECT_GE(won * 100, count * 30);
    EXPECT_LE(won * 100, count * 75);
}

}   // namespace
