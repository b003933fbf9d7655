// The starter mission's village can be fought over: soldiers find their way through it, and the tower can be climbed.
#include "game/actions/actions.h"
#include "missions/events/orders.h"
#include "support/game.h"
#include "world/objects/dcb/life.h"
#include "world/objects/dcb/persondcb.h"
#include "world/objects/debris.h"
#include "world/sim/collide/parts.h"
#include "world/sim/paths.h"
#include "world/terrain/ground.h"
#include <algorithm>
#include <gtest/gtest.h>

TEST(Village, EveryYardCanBeReachedFromEveryOther) {
    PlayedGame game("island.bms", 0);
    ASSERT_TRUE(game.ok);
    struct Place {
        const char* name;
        int x, y;
    } places[] = {{"west street", -75, -50}, {"square", -38, -22},    {"east street", 10, 2},
                  {"farm yard", -35, 13},    {"orchard", 2, -30},     {"ruin", -9, -17},
                  {"barn", -38, -58},        {"back yard", -68, -25}, {"north lane", -58, -4}};
    auto at = [](const Place& place) {
        Fixed x = place.x * FIXED_ONE, y = place.y * FIXED_ONE;
        return FixedVec{x, y, polytrn_GetGroundHeight(x, y)};
    };
    int hidden = 0;
    for (const Place& from : places)
        for (const Place& to : places) {
            if (path_IsWalkable(at(from), at(to))) continue;
            ++hidden;
            FixedVec points[PATH_POINTS];
            int count = path_Find(at(from), at(to), points);
            ASSERT_GT(count, 0) << from.name << " to " << to.name;
            EXPECT_EQ(points[count - 1].x, at(to).x) << from.name << " to " << to.name;
        }
    EXPECT_GT(hidden, 50) << "of 72 ways: there is something to hide behind";
}

TEST(Bridge, LeadsSoldiersOverTheWaterWhileItStands) {
    constexpr int SPANS = 1400;
    PlayedGame game("tarn5.bms", 0);
    ASSERT_TRUE(game.ok);
    auto at = [](int east, int north) {
        Fixed x = east * FIXED_ONE, y = north * FIXED_ONE;
        return FixedVec{x, y, polytrn_GetGroundHeight(x, y)};
    };
    FixedVec north = at(100, -222), south = at(134, -292), points[PATH_POINTS];
    int count = path_Find(north, south, points);
    ASSERT_GT(count, 1);
    EXPECT_EQ(points[count - 1].y, south.y);
    for (int span = 0; span < 5; ++span) order_Kill(game.FindStatic(SPANS + span));
    game.Play(10);
    count = path_Find(north, south, points);
    EXPECT_TRUE(count == 0 || points[count - 1].y != south.y);
}

TEST(Village, TheStairsLeadUpTheTower) {
    constexpr int TOWER = 400;
    PlayedGame game("island.bms", 0);
    ASSERT_TRUE(game.ok);
    game.PlaceAt(TOWER, -4, -2.85f, 0);
    for (int flight = 0; flight < 4; ++flight) {   // each ends at a parapet
        game.Play(200, {ACTION_FORWARD});
        FixedPose& pose = game.player->pose;
        pose.yaw += ANGLE_QUARTER;
    }
    EXPECT_NEAR(math_ToFloat(game.player->pose.position.z - game.FindStatic(TOWER)->pose.position.z), 6.6f, 0.1f);
}

TEST(Village, WhoJumpsOnATableStaysUnderTheCeiling) {
    constexpr int HOUSE = 203;
    constexpr float CEILING = 2.78f;
    PlayedGame game("island.bms", 0);
    ASSERT_TRUE(game.ok);
    float ground = math_ToFloat(game.FindStatic(HOUSE)->pose.position.z), highest = 0;
    game.PlaceAt(HOUSE, 0.2f, -2.3f, 180);
    game.Play(30);
    ASSERT_GT(math_ToFloat(game.player->pose.position.z) - ground, 0.7f) << "they stand on the floor";
    game.Press(ACTION_JUMP);
    for (int tick = 0; tick < 40; ++tick) {
        game.Play(1);
        FixedVec eyes = game.player->pose.position + game.player->eye_offset;
        highest = std::max(highest, math_ToFloat(eyes.z) - ground);
    }
    EXPECT_LT(highest, CEILING - 0.2f) << "nearer, one looks through it";
}

TEST(Village, ABrokenPaneFliesOffFromItsWindowAndIsGone) {
    constexpr int HOUSE = 203, PANE = 4;   // part 4 is that beside the door
    PlayedGame game("island.bms", 0);
    ASSERT_TRUE(game.ok);
    DCB* house = game.FindStatic(HOUSE);
    FixedVec window;
    ASSERT_TRUE(sim_GetUserpointWorld(house, "GLASS02", 0, &window));
    dcb_BreakPart(house, PANE, {FIXED_ONE, 0, 0}, window);
    auto isPiece = [](const Debris& piece) { return piece.model != nullptr; };
    auto piece = std::ranges::find_if(dcb_Debris, isPiece);
    ASSERT_NE(piece, std::end(dcb_Debris));
    EXPECT_LT(math_Length(piece->pose.position - window), FIXED_ONE / 4);
    game.Play(62 * 10);
    EXPECT_TRUE(std::ranges::none_of(dcb_Debris, isPiece)) << "it hung in the air beside the house";
}
