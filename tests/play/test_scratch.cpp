#include "game/game.h"
#include "support/walkthrough.h"
#include "world/objects/dcb/pools.h"
#include <gtest/gtest.h>
using enum Deed;
static void Try(const char* mission, std::vector<WalkStep> steps) {
    PlayedGame game(mission, 0, 0);
    game.EndTruce();
    Walker w(&game);
    int health = game.player->health;
    for (auto& step : steps) {
        w.Run({step});
        printf("%4i s  deed %i %i: health %i of %i %s\n", w.walk.ticks / 62, int(step.deed), step.number,
               game.player->health, health, w.walk.failed.c_str());
        if (!w.walk.failed.empty()) break;
    }
    for (PersonDcb& p : dcb_People())
        if (p.item && p.team == 1)
            printf("  ssn %i health %i dead %i at %.0f %.0f\n", p.ssn, p.health, (p.flags & DCB_DEAD) != 0,
                   math_ToFloat(p.pose.position.x), math_ToFloat(p.pose.position.y));
}
TEST(Scratch, First) {
    std::vector<WalkStep> s{{.deed = GO, .x = -88, .y = -61}};
    for (int i : {20, 21, 22, 23, 30, 31, 32, 33, 34, 40, 41, 42, 43}) s.push_back({.deed = SHOOT, .number = i});
    Try("tarn1.bms", s);
}
TEST(Scratch, Second) {
    std::vector<WalkStep> s;
    for (int i : {20, 21, 22, 23, 24, 25, 26}) s.push_back({.deed = SHOOT, .number = i, .seconds = 90});
    Try("tarn2.bms", s);
}
TEST(Scratch, Third) {
    std::vector<WalkStep> s;
    for (int i : {23, 21, 20, 22, 24, 25}) s.push_back({.deed = SHOOT, .number = i, .seconds = 90});
    Try("tarn3.bms", s);
}
