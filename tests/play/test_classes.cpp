// The character classes of "charattr.def", as a player feels them.
#include "combat/player/player.h"
#include "combat/rounds/fire.h"
#include "combat/rounds/rounds.h"
#include "combat/weapons/classes/charattr.h"
#include "game/actions/actions.h"
#include "game/game.h"
#include "game/settings/profile.h"
#include "net/session/session.h"
#include "shell/loop/gameloop.h"
#include "support/game.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/mission/airecord.h"
#include <cmath>
#include <gtest/gtest.h>

namespace {

enum Class : uint8_t { MEDIC = 5, SNIPER, GUNNER, RIFLEMAN };

struct Classes : testing::Test {
    void TearDown() override {
        game_Start = {};
        profile_Current()->characterSwitches[0] = false;
        profile_CurrentLoadout()->side[0].characterClass = RIFLEMAN;   // others fight their missions as a new player
        profile_Save();
    }
    // From the profile, as the menu starts a game.
    void PlayAs(Class chosen) {
        profile_CurrentLoadout()->side[0].characterClass = chosen;
        Sniper_Clear();   // the menu begins a new session
        net_StartSinglePlayer();
        game.Restart();
        game.Place(-60, -70, 90);
        game.Play(80);
    }
    float MetresInASecond() {
        game.Play(40, {ACTION_FORWARD});
        FixedVec from = game.player->pose.position;
        game.Play(62, {ACTION_FORWARD});
        return math_ToFloat(math_Length(game.player->pose.position - from));
    }
    PlayedGame game{"island.bms", 0};
};

TEST_F(Classes, AMedicAndAGunnerDiffer) {
    struct {
        int health;
        float run, swim;
    } medic, gunner;
    for (auto [chosen, measured] : {std::pair{MEDIC, &medic}, {GUNNER, &gunner}}) {
        PlayAs(chosen);
        measured->health = game.player->health;
        measured->run = MetresInASecond();
        game.Place(-400, -400, 0);
        game.Play(200);
        ASSERT_TRUE(game.player->flags & DCB_IN_WATER);
        measured->swim = MetresInASecond();
    }
    EXPECT_EQ(medic.health, 110);
    EXPECT_EQ(gunner.health, 100);
    EXPECT_NEAR(gunner.run / medic.run, 0.9f, 0.02f);
    EXPECT_NEAR(medic.swim / gunner.swim, 1.5f, 0.05f);
}

TEST_F(Classes, ARiflemanReloadsFaster) {
    auto ticks = [this](Class chosen) {
        PlayAs(chosen);
        player_Slot()->loaded = 1;
        game.Press(ACTION_RELOAD);
        int count = 0;
        for (int i = 0; i < 400; ++i) {
            game.Play(1);
            count += player_Slot()->state == WS_RELOAD;
        }
        return static_cast<float>(count);
    };
    float usual = ticks(MEDIC);
    EXPECT_NEAR(ticks(RIFLEMAN) / usual, 0.8f, 0.03f);
}

TEST_F(Classes, AGunnersShotsStrayLess) {
    auto stray = [this](Class chosen) {
        PlayAs(chosen);
        game_Match.mpattrib |= RULE_SINGLE_DISPERSION;
        float sum = 0;
        for (uint16_t id = 0; id < 8; ++id) {   // the id is the seed: both classes have the same luck
            FixedPose muzzle{game.player->pose.position};
            rounds_ForcedNetId = id;
            rounds_Fire({.muzzle = &muzzle,
                         .owner = game.player,
                         .ammo = player_Weapon()->round_type,
                         .weapon = player_Weapon()});
            sum += std::abs(static_cast<float>(muzzle.yaw));
        }
        rounds_ForcedNetId = ROUND_ID_NONE;
        return sum;
    };
    float usual = stray(MEDIC);
    ASSERT_GT(usual, 0);
    EXPECT_LT(stray(GUNNER), usual * 0.75f);
}

TEST_F(Classes, ASniperIsNoticedLater) {
    for (Class chosen : {MEDIC, SNIPER}) {
        game_DebugFlags |= DEBUG_IGNORE_PLAYERS;   // a guard who has heard shots looks twice as far
        PlayAs(chosen);
        DCB* guard = obj_FindBySsn(POOL_PEOPLE, 10);
        guard->ai->route_mode = 0;
        guard->ai->vision = 6 * FIXED_ONE;
        game.Play(40);
        game.EndTruce();
        FixedVec before = math_PointAhead(guard->pose, 5 * FIXED_ONE);
        game.Place(math_ToFloat(before.x), math_ToFloat(before.y), 0);
        game.Play(30);
        EXPECT_EQ(guard->ai->target == game.player, chosen == MEDIC);
    }
}

TEST_F(Classes, ASnipersScopeComesUpAgainUnlessTheProfileForbidsIt) {
    for (bool forbidden : {false, true}) {
        profile_Current()->characterSwitches[0] = forbidden;
        PlayAs(SNIPER);
        ASSERT_TRUE(game.Aim("WPN_M4AUTO"));
        game.Play(30, {ACTION_FORWARD});
        EXPECT_FALSE(player_State.zoomed);
        game.Play(80);
        EXPECT_EQ(player_State.zoomed, !forbidden);
    }
}

}   // namespace
