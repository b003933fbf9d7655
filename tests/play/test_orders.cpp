// Soldiers who are told what to do by events and scripts, on the island.
#include "missions/events.h"
#include "missions/events/facts/relations.h"
#include "missions/events/orders.h"
#include "missions/events/vocabulary.h"
#include "support/game.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/mission/tables.h"
#include <cstdlib>
#include <gtest/gtest.h>

namespace {

// googletest builds this fixture anew for each test, so each one starts a fresh game in which the
// man has already been given route 5.
class Orders : public testing::Test {
protected:
    PlayedGame game{"island.bms", 0, 0};
    PersonDcb* man = dcb_AsPerson(dcb_FindBySsn(30));   // a comrade, sent to the village
    Orders() { order_TakeRoute(man, 5, 0); }

    // Metres on the ground.
    static Fixed Apart(const DCB* a, const DCB* b) {
        // Height is left out and the division drops the fraction, so 2.9 m counts as 2: "< 3"
        // holds up to just under 3 m, and ">= 2" from exactly 2 m on.
        FixedVec way = a->pose.position - b->pose.position;
        return math_Length2D(way.x, way.y) / FIXED_ONE;
    }
    // Sixty-two ticks count as a second. The condition is asked before each tick, so one that
    // already holds costs no time, and once more at the end, so it must bear being asked twice.
    bool PlayUntil(int seconds, auto happened) {
        for (int i = 0; i < seconds * 62 && !happened(); ++i) game.Play(1);
        return happened();
    }
    // The straight way from start to end in fixed point, not in whole metres as Apart gives it, so
    // that callers can ask for a tenth of a metre.
    Fixed WalkedIn(int ticks) {
        FixedVec from = man->pose.position;
        game.Play(ticks);
        FixedVec way = man->pose.position - from;
        return math_Length2D(way.x, way.y);
    }
    void LeaveAlone() {   // him and his route, wherever he is
        man->ai->route_mode = 0;
        man->ai->start = man->pose.position;
        game.Play(62);
    }
};

// Close, and yet never in the player's face.
TEST_F(Orders, WhoFollowsComesAlongAndStaysBehindTheShoulder) {
    ASSERT_TRUE(order_Follow(man, game.player));
    auto closesUp = [&] { return Apart(man, game.player) < 3 && !(man->control & CONTROL_MOVE); };
    // Coming too near ends the wait as well as stopping in time does; the distance checked next
    // tells the two apart.
    EXPECT_TRUE(PlayUntil(15, [&] { return Apart(man, game.player) < 1 || closesUp(); }));
    EXPECT_GE(Apart(man, game.player), 2);
    game.Place(-130, -104, 0);
    // Without this distance closesUp could still hold from before, and the wait below would prove
    // nothing.
    EXPECT_GT(Apart(man, game.player), 10);
    EXPECT_TRUE(PlayUntil(20, closesUp));
    game.Play(62);
    EXPECT_GE(Apart(man, game.player), 2);
    EXPECT_LT(WalkedIn(124), FIXED_ONE / 10);
    order_Remove(man);
    game.Play(62);   // and nobody misses him
}

// No path leads on from the stairs of the bell tower once the leader has jumped over their wall.
TEST_F(Orders, WhoFollowsJumpsDownFromStairs) {
    man->pose.position = {math_ToFixed(-20.6f), math_ToFixed(-4.2f), math_ToFixed(21.2f)};
    man->ai->flags |= AI_BLIND;
    man->health = game.player->health = 30000;
    // About 23 m from him on the ground, so the wait below cannot be over at once.
    game.Place(0, -14, 0);
    ASSERT_TRUE(order_Follow(man, game.player));
    EXPECT_TRUE(PlayUntil(30, [&] { return Apart(man, game.player) < 3; }));
}

TEST_F(Orders, ATurnLasts) {
    LeaveAlone();
    evt_RunAction({0, ACT_SSN_AI, AI_SETTING_HEADING, 30, 90});   // east
    game.Play(200);
    // A full circle fills 32 bits, so 0x1000000 is 360 / 256, or about 1.4 degrees. East is 0 and
    // west, half a circle on, is INT32_MIN.
    EXPECT_LT(std::abs(man->pose.yaw), 0x1000000);
    evt_RunAction({0, ACT_SSN_AI, AI_SETTING_HEADING, 30, 270});
    game.Play(200);
    EXPECT_LT(std::abs(man->pose.yaw - INT32_MIN), 0x1000000);
}

TEST_F(Orders, WhoIsHeldOrOnGuardStaysAndWhoGetsARouteGoes) {
    // Three seconds of walking first, or standing still under the hold would show nothing.
    EXPECT_GT(WalkedIn(186), FIXED_ONE);
    man->flags2 |= DCB2_HOLD;
    EXPECT_EQ(WalkedIn(186), 0);
    man->flags2 &= ~DCB2_HOLD;
    EXPECT_GT(WalkedIn(186), FIXED_ONE);
    evt_RunAction({0, ACT_SSN_AI, AI_SETTING_GUARD, 30, 1});
    game.Play(62);
    EXPECT_LT(WalkedIn(186), FIXED_ONE / 10);

    // Points he reached on the route earlier are forgotten, so only a new arrival can end the wait
    // below.
    evt_Relations = {};
    evt_RunAction({0, ACT_SSN_TAKE_ROUTE, 0, 30, 5, ROUTE_POINT_NEAREST});
    int point = man->ai->route_point;
    EXPECT_TRUE(PlayUntil(60, [&] { return evt_Relations.ssn_points.of[30].Has(5, point); }));
}

TEST_F(Orders, AnAlertStays) {
    LeaveAlone();
    evt_RunAction({0, ACT_SSN_AI, AI_SETTING_ALERT_YELLOW, 30});
    game.Play(200);
    EXPECT_EQ(man->ai->alert, ALERT_YELLOW);
}

TEST_F(Orders, EngagementDistancesAndLives) {
    LeaveAlone();
    PersonDcb* enemy = dcb_AsPerson(dcb_FindBySsn(12));   // a guard, who stays where he is put
    auto put = [&](int metres) {
        // His start moves with him, so that he is at his post wherever he is put.
        enemy->pose.position = enemy->ai->start = math_PointAhead(man->pose, metres * FIXED_ONE);
        enemy->ai->flags |= AI_BLIND;
        enemy->health = 30000;
        game.Play(124);
    };
    // At 20 m the enemy is beyond the 10 m allowed and is not targeted. Then, at 8 m, he is
    // targeted although he is nearer than the 16 m wanted, and the man has to back away from him.
    man->ai->max_engage = 10 * FIXED_ONE;
    put(20);
    EXPECT_EQ(man->ai->target, nullptr);
    man->ai->max_engage = 0;
    man->ai->min_engage = 16 * FIXED_ONE;
    put(8);
    EXPECT_EQ(man->ai->target, enemy);
    EXPECT_TRUE(evt_TestCondition({0, CONDITION_SSN, HAS_TARGETED_SSN, 30, 12}));
    EXPECT_TRUE(PlayUntil(20, [&] { return Apart(man, enemy) >= 14; }));

    man->ai->respawn_time = 62;
    // Two lives: the first death is followed by a return after 62 ticks, the second is not.
    // PlayUntil asks before its first tick, so order_Kill itself has to set the dead flag.
    man->spawn_count = 2;
    order_Kill(man);
    EXPECT_TRUE(PlayUntil(5, [&] { return !(man->flags & DCB_DEAD); }));
    order_Kill(man);
    EXPECT_FALSE(PlayUntil(5, [&] { return !(man->flags & DCB_DEAD); }));
}

}   // namespace
