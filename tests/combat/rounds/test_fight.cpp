// Soldiers who fight, and the player among them.
#include "combat/player/player.h"
#include "combat/rounds/range.h"
#include "combat/wounds/death.h"
#include "core/files/files.h"
#include "core/input/mouse.h"
#include "game/actions/actions.h"
#include "game/settings/switches.h"
#include "game/state.h"
#include "input/input.h"
#include "input/recording.h"
#include "server/slots/slots.h"
#include "shell/loop/gameloop.h"
#include "world/env/environment.h"
#include "world/models/animstates.h"
#include "world/models/pose/person.h"
#include "world/sim/collide/traces.h"
#include "world/sim/view/camera.h"
#include <filesystem>
#include <gtest/gtest.h>

static void FireButton(bool down) {
    mouse_OnInput({.action = down ? MouseAction::Press : MouseAction::Release, .button = 1, .clicks = 1});
}

class Fight : public testing::Test, public Range {
protected:
    Fight() {
        game.EndTruce();
        game.Place(OPEN_X, OPEN_Y, 0);
    }
    // False: it did not happen in so many seconds.
    bool PlayUntil(int seconds, auto happened) {
        for (int i = 0; i < seconds * 62 && !happened(); ++i) game.Play(1);
        return happened();
    }
};

TEST_F(Fight, AGuardAnswersAShotBehindHimAndKillsThePlayerWhoComesBack) {
    PersonDcb* guard = PutSoldier(Meadow(0, 15), 90, 2);
    game.Play(200);
    ASSERT_EQ(guard->ai->alert, ALERT_GREEN);
    FireButton(true);
    game.Play(2);
    FireButton(false);
    ASSERT_TRUE(PlayUntil(2, [&] { return guard->ai->target == game.player; }));
    ASSERT_TRUE(PlayUntil(2, [&] { return guard->requested_upper == ANIM_ATTACK; }));
    ASSERT_TRUE(PlayUntil(30, [&] { return game.player->health < 100; }));
    EXPECT_GT(player_State.hurt, 0);
    EXPECT_GT(envState.blackout, 0);
    EXPECT_EQ(player_State.flash, 0);
    ASSERT_TRUE(PlayUntil(30, [&] { return game.player->flags & DCB_DEAD; }));
    EXPECT_EQ(game.player->killer, guard);
    game.Play(6 * 62);
    EXPECT_EQ(envState.blackout, 0);
    EXPECT_EQ(guard->ai->target, nullptr);
    game.Press(ACTION_RESPAWN);
    ASSERT_TRUE(PlayUntil(10, [&] { return !(game.player->flags & DCB_DEAD); }));
    game.Play(62);
    EXPECT_EQ(game.player->health, 100);
    EXPECT_EQ(game.player->body_state, ANIM_IDLE);
}

// A script has taken him out of the world for now.
TEST_F(Fight, WhoIsHiddenDoesNotShoot) {
    PersonDcb* guard = PutSoldier(Meadow(0, 15), 270, 2);
    guard->flags |= DCB_HIDDEN;
    game.Play(10 * 62);
    EXPECT_EQ(game.player->health, 100);
    guard->flags &= ~DCB_HIDDEN;
    EXPECT_TRUE(PlayUntil(30, [&] { return game.player->health < 100; }));
}

TEST_F(Fight, WhoIsShotByAnAutomaticRifleStillSeesWhoShoots) {
    player_FeelWound();
    EXPECT_GT(envState.blackout, 0);
    for (int hit = 0; hit < 10; ++hit) {
        game.Play(6);
        EXPECT_EQ(envState.blackout, 0) << hit;
        player_FeelWound();
    }
    game.Play(200);
    player_FeelWound();
    EXPECT_GT(envState.blackout, 0);
}

TEST_F(Fight, APoorShotMissesAndReloads) {
    PersonDcb* guard = PutSoldier(Meadow(0, 15), 270, 2, /*hitChance=*/0);
    EXPECT_TRUE(PlayUntil(60, [&] { return guard->requested_upper == ANIM_RELOAD; }));
    EXPECT_EQ(game.player->health, 100);
}

TEST_F(Fight, TheSecondHitChanceHoldsAgainstOthersThanPlayers) {
    PersonDcb* other = PutDummy(Meadow(10, 15), 180, 1);
    PersonDcb* guard = PutSoldier(Meadow(0, 15), 0, 2, /*hitChance=*/100);
    guard->ai->second_hit_chance = 0;
    game_DebugFlags |= DEBUG_IGNORE_PLAYERS;
    auto isHurt = [other, full = other->health] { return other->health < full; };
    EXPECT_FALSE(PlayUntil(6, isHurt));
    std::swap(guard->ai->hit_chance, guard->ai->second_hit_chance);
    EXPECT_TRUE(PlayUntil(6, isHurt));
}

TEST_F(Fight, NobodySeesThroughAWall) {
    DCB* house = game.FindStatic(HOUSE_SSN);
    game.PlaceAt(HOUSE_SSN, -5, -1.6f, 0);
    PersonDcb* guard = PutSoldier(OnGround(Beside(house, 6, -1.6, 0)), 0, 2, 100);
    guard->pose.yaw = house->pose.yaw + 2 * Degrees(90);
    soldier_ResetMinds();
    EXPECT_FALSE(PlayUntil(5, [&] { return guard->ai->target != nullptr; }));
}

TEST_F(Fight, WhoIsShotAgainstAWallLiesBeforeIt) {
    DCB* house = game.FindStatic(HOUSE_SSN);
    FixedVec outward = Beside(house, 0, 2, 0) - Beside(house, 0, 0, 0);
    for (int heading : {0, 90, 180, 270}) {
        PersonDcb* man = PutDummy(OnGround(Beside(house, 0, 4.5, 0)), heading);
        for (int i = 0; i < 3; ++i) Shoot("RIFLE_556", ChestOf(man) + outward, ChestOf(man));
        game.Play(200);
        ASSERT_TRUE(man->flags & DCB_DEAD);
        Mat4 posed[MODEL_SUB_OBJECTS];
        person_PoseCollision(*man, man->model->collision, posed);
        for (int part : {2, 14}) {
            FixedVec lies = person_GetPartCentre(*man, posed, part), seen = lies;
            EXPECT_EQ(geo_ClipSegmentToWorld(man, lies + outward + Metres(0, 0, 1), &seen), nullptr) << heading;
        }
        man->flags |= DCB_HIDDEN;
    }
}

// The walls only make room for him: on a roof that once threw him across the village.
TEST_F(Fight, WhoIsShotOnARoofStaysByTheHouse) {
    DCB* house = game.FindStatic(HOUSE_SSN);
    std::vector<PersonDcb*> men;
    std::vector<FixedVec> stood;
    for (int i = 0; i < 40; ++i) men.push_back(PutDummy(Beside(house, i % 8 - 4, i / 8 - 2, 6), 40 * i));
    game.Play(100);
    for (PersonDcb* man : men) {
        stood.push_back(man->pose.position);
        person_Hurt(man, 10000, ANIM_DEATH_BULLET);
    }
    game.Play(220);
    for (size_t i = 0; i < men.size(); ++i) {
        FixedVec way = men[i]->pose.position - stood[i];
        EXPECT_LT(math_ToFloat(math_Length2D(way.x, way.y)), 4) << i;
    }
}

// His fall begins where he is already: once he rose to his knees first.
TEST_F(Fight, WhoIsLowDoesNotRiseToDie) {
    constexpr int HIPS = 0;
    for (uint32_t stance : {CONTROL_CROUCH, CONTROL_PRONE}) {
        PersonDcb* man = PutDummy(Meadow(0, 15), 180);
        man->control = stance;
        game.Play(60);
        auto height = [man] {
            Mat4 posed[MODEL_SUB_OBJECTS];
            person_PoseCollision(*man, man->model->collision, posed);
            return math_ToFloat(person_GetPartCentre(*man, posed, HIPS).z - man->pose.position.z);
        };
        float before = height();
        ASSERT_LT(before, 0.6f);
        person_Hurt(man, 10000, ANIM_DEATH_BULLET + 2);
        for (int i = 0; i < 60; ++i) {
            game.Play(1);
            EXPECT_LT(height(), before + 0.12f) << stance << ", tick " << i;
        }
        man->flags |= DCB_HIDDEN;
    }
}

TEST_F(Fight, OneWhoIsHitFromBeyondHisSightTurnsThere) {
    PersonDcb* guard = PutSoldier(Meadow(0, 15), 90, 2);
    guard->ai->vision = guard->ai->hearing = 10 * FIXED_ONE;
    Shoot("PISTOL_9MM", ChestOf(game.player), ChestOf(guard), game.player);
    EXPECT_TRUE(PlayUntil(2, [&] { return guard->ai->target == game.player; }));
}

// Hit, missed, or beside one who was hit: all lie down, and none of them stays there for ever.
TEST_F(Fight, WhoIsShotAtByAMarksmanLiesDownAndGetsUpAgain) {
    PersonDcb *hit = PutSoldier(Meadow(0, 60), 270, 2), *beside = PutSoldier(Meadow(20, 60), 270, 2),
              *missed = PutSoldier(Meadow(-40, 60), 270, 2), *distant = PutSoldier(Meadow(60, 60), 270, 2);
    for (PersonDcb* man : {hit, beside, missed, distant}) man->ai->vision = man->ai->hearing = 20 * FIXED_ONE;
    game.Play(62);
    Shoot("PISTOL_9MM", ChestOf(hit) - Metres(0, 20, 0), ChestOf(hit), game.player);
    FixedVec miss = ChestOf(missed) + Metres(1.5, 0, 0);
    Shoot("PISTOL_9MM", miss - Metres(0, 20, 0), miss, game.player);
    game.Play(2 * 62);
    for (const PersonDcb* man : {hit, beside, missed}) EXPECT_EQ(person_GetStance(*man), STANCE_PRONE);
    EXPECT_EQ(person_GetStance(*distant), STANCE_STAND);
    game.Play(25 * 62);
    for (const PersonDcb* man : {hit, beside, missed}) {
        EXPECT_EQ(person_GetStance(*man), STANCE_STAND);
        EXPECT_EQ(man->ai->alert, ALERT_GREEN);
    }
}

TEST_F(Fight, ACowardRunsAndTheTimersCount) {
    PersonDcb* coward = PutSoldier(Meadow(0, 8), 270, 2, 100);
    coward->ai->flags |= AI_COWARD;
    coward->ai->search_timer = 3 * 62;
    game.Play(150);
    EXPECT_GT(math_Length(coward->pose.position - game.player->pose.position), 13 * FIXED_ONE);
    EXPECT_TRUE(PlayUntil(3, [&] { return coward->ai->alert == ALERT_GREEN; }));
    dcb_KillObject(coward);

    PersonDcb* slow = PutSoldier(Meadow(0, 8), 270, 2, 100);
    slow->ai->reaction_timer = 4 * 62;
    EXPECT_FALSE(PlayUntil(3, [&] { return game.player->health < 100; }));
    EXPECT_TRUE(PlayUntil(2, [&] { return game.player->health < 100; }));
}

TEST_F(Fight, OnlyASoldierWithARespawnTimeComesBackToHisPost) {
    PersonDcb *once = PutSoldier(Meadow(5, 15), 90, 2), *again = PutSoldier(Meadow(0, 15), 90, 2);
    again->ai->respawn_time = 3 * 62;
    again->pose.position = Meadow(-5, 15);
    for (PersonDcb* guard : {once, again}) person_Hurt(guard, 1000, ANIM_DEATH_BULLET);
    EXPECT_FALSE(PlayUntil(2, [&] { return again->health > 0; }));
    ASSERT_TRUE(PlayUntil(2, [&] { return again->health == 80 && !(again->flags & DCB_DEAD); }));
    game.Play(62);
    EXPECT_LT(math_Length(again->pose.position - Meadow(0, 15)), FIXED_ONE);
    EXPECT_EQ(again->body_state, ANIM_IDLE);
    EXPECT_TRUE(once->flags & DCB_DEAD);
}

TEST_F(Fight, ThePlayersOwnGrenadeKills) {
    PersonDcb* immune = PutDummy(Meadow(0, 2));
    immune->flags |= DCB_IMMUNE;
    Shoot("frag", ChestOf(game.player), Meadow(0.3, 0), game.player, 20);
    game.Play(230);
    EXPECT_EQ(immune->health, 80);
    EXPECT_TRUE(game.player->flags & DCB_DEAD);
    EXPECT_EQ(game.player->killer, game.player);
    EXPECT_GT(player_State.flash, 0);
}

TEST(Village, AGuardWaitsAtHisPointAndTheComradesForThePlayer) {
    PlayedGame game("island.bms", 0);
    const DCB* walker = dcb_FindBySsn(11);
    int stood = 0, longest = 0;
    for (int tick = 0; tick < 38 * 62; ++tick) {
        game.Play(1);
        ASSERT_EQ(walker->ai->alert, ALERT_GREEN) << "a newcomer has time to look round";
        stood = walker->pose.position == walker->previous.position ? stood + 1 : 0;
        longest = std::max(longest, stood);
    }
    EXPECT_NEAR(longest, 6 * 62, 50);
    for (int comrade : {30, 31})
        EXPECT_LT(math_Length(dcb_FindBySsn(comrade)->pose.position - game.player->pose.position), 5 * FIXED_ONE);
}

static void AimAtNearestGuard(PersonDcb* player) {
    FixedVec eyes = player->pose.position + player->eye_offset, way = Metres(1000, 0, 0);
    for (const PersonDcb& guard : dcb_People()) {
        bool fights = guard.item_index && guard.team == 2 && guard.health > 0;
        if (fights && math_Length(ChestOf(&guard) - eyes) < math_Length(way)) way = ChestOf(&guard) - eyes;
    }
    player->pose.yaw = math_FixedAtan2(way.y, way.x);
    player->pose.pitch = math_FixedAtan2(way.z, math_Length2D(way.x, way.y));
}

// With the score file of the test below.
static void ExpectKillsInStatistics(const DCB* player) {
    int kills = 0;
    for (const PersonDcb& guard : dcb_People()) kills += guard.team == 2 && guard.killer == player;
    const auto& counters = server_GetHostSlot()->stats.counters;
    EXPECT_GE(kills, 1);
    EXPECT_EQ(counters[STAT_ENEMY_KILLS], kills);
    EXPECT_EQ(counters[STAT_POINTS], 70 * kills + 3 * counters[STAT_HEADSHOT_KILLS]);
}

// What a fight has left of everybody, and where. `frameTicks` between two frames; 0: none is drawn.
static std::vector<int> FightForTheVillage(PlayedGame& game, int frameTicks) {
    game.EndTruce();
    game.Place(-82, -56, 35);
    for (int ssn : {30, 31}) dcb_FindBySsn(ssn)->pose.position = OnGround(Metres(-84 - ssn % 2 * 2, -60, 0));
    for (int tick = 0; tick < 900; ++tick) {
        AimAtNearestGuard(game.player);
        if (!rec_IsPlaying()) FireButton(tick % 40 < 2);
        game.Play(1);
        if (frameTicks && tick % frameTicks == 0) Sniper_Draw();
    }
    ExpectKillsInStatistics(game.player);
    std::vector<int> left{player_Slot() ? player_Slot()->loaded : -1};
    for (const PersonDcb& person : dcb_People())
        left.insert(left.end(), {person.health, person.pose.position.x, person.pose.position.y});
    return left;
}

TEST(Village, ARecordedFightEndsAlikeWhateverIsDrawn) {
    file_Replace("score.ini", "VERSION 36\nGAMETYPE COOP\nVAR ENEMYKILL 70\nVAR HEADSHOTKILL 3\n");
    std::vector<int> recorded;
    {
        PlayedGame game("island.bms", 0);
        for (const char* file : {"fqrc000.rcf", "fqrc001.rcf"}) std::filesystem::remove(file);
        rec_StartRecording();
        recorded = FightForTheVillage(game, 0);
        game.Play(1);
        rec_Close();
        int dead = 0;
        for (const PersonDcb& person : dcb_People()) dead += person.item_index && person.health < 1;
        ASSERT_GE(dead, 2);
    }
    for (auto [frameTicks, particles] : {std::pair{0, false}, {23, true}, {60, true}}) {
        PlayedGame game("island.bms", frameTicks ? 160 : 0, 120);
        main_Switches.noParticles = !particles;
        game.Restart();
        rec_StartPlayback("fqrc000.rcf");
        ASSERT_TRUE(rec_IsPlaying());
        EXPECT_EQ(FightForTheVillage(game, frameTicks), recorded) << frameTicks;
        rec_Close();
    }
    std::filesystem::remove("score.ini");
}
