// Openings and end screens in the whole game, left by key.
#include "cine/player.h"
#include "combat/wounds/death.h"
#include "core/input/keyboard.h"
#include "game/actions/actions.h"
#include "game/game.h"
#include "input/input.h"
#include "missions/save/save.h"
#include "server/rules/gameover.h"
#include "server/rules/missionscore.h"
#include "support/game.h"
#include "world/models/pose/person.h"
#include "world/objects/dcb/persondcb.h"
#include "world/objects/dcb/pools.h"
#include "world/sim/view/camera.h"
#include "world/terrain/ground.h"
#include <gtest/gtest.h>

namespace {

constexpr int LONGEST = 60 * TICKS_PER_SECOND;

void Type(int key, uint32_t character = 0) {
    key_OnKey({.code = static_cast<uint8_t>(key), .down = true});
    if (character) key_OnCharacter(character);
    key_OnKey({.code = static_cast<uint8_t>(key), .down = false});
}

class Openings : public testing::TestWithParam<const char*> {};

TEST_P(Openings, LastAsLongWhenTheyAreSkipped) {
    PlayedGame game(GetParam(), 0, 0, /*firstStart=*/false, {}, PlayedGame::WITH_OPENING);
    ASSERT_TRUE(game.ok && cine_IsPlaying());
    FixedVec start = game.player->pose.position;
    while (cine_IsPlaying() && game_TickCount < LONGEST) game.Play(1, {ACTION_FORWARD});
    int watched = game_TickCount;
    EXPECT_GT(watched, 10 * TICKS_PER_SECOND);
    EXPECT_LT(watched, 20 * TICKS_PER_SECOND);
    if (!game.player->mounted_on) {   // a boat takes its place on the water
        EXPECT_LT(math_Length(game.player->pose.position - start), FIXED_ONE) << "they walked meanwhile";
    }

    game.Restart();
    game.Play(100);
    inp_QueueAction(ACTION_FIRE, 0, INPUT_KEY);
    int calls = 0;
    for (; cine_IsPlaying() && calls < LONGEST; ++calls) game.Play(1);
    EXPECT_EQ(game_TickCount, watched);
    EXPECT_LT(calls, watched / 10);
    EXPECT_FALSE(cine_IsFastForward());
    game.Play(1);
    EXPECT_EQ(game_TickCount, watched + 1);
}

TEST_P(Openings, AreFilmedFromAboveTheGround) {
    PlayedGame game(GetParam(), 0, 0, /*firstStart=*/false, {}, PlayedGame::WITH_OPENING);
    for (; cine_IsPlaying() && game_TickCount < LONGEST; game.Play(1))
        for (int camera : {cine_Player.primary, cine_Player.pip_active ? cine_Player.pip : 0}) {
            if (!camera) continue;
            FixedVec eye = cine_Player.cameras[camera].pose.position;
            ASSERT_GT(eye.z - polytrn_GetGroundHeight(eye.x, eye.y), EYES_OFF_WALLS) << "tick " << cine_Player.tick;
        }
}
INSTANTIATE_TEST_SUITE_P(Missions, Openings,
                         testing::Values("tarn1.bms", "tarn2.bms", "tarn3.bms", "tarn4.bms", "tarn5.bms", "tarn6.bms"));

TEST(EndScreens, EscapeLeavesTheEpilog) {
    PlayedGame game("tarn1.bms", 0, 0);
    game.Play(10);
    server_GameOver(1);
    game.Play(130);
    EXPECT_EQ(cine_Player.epilog, EPILOG_WON);
    EXPECT_TRUE(game_Flags & GAME_PAUSE_STEP);
    int counters = 0;
    for (CineEvent* e = cine_Player.head; e; e = e->next) counters += e->GetTypeId() == CINE_EPILOG_COUNTER;
    EXPECT_EQ(counters, 5);
    FixedPose before = game.player->pose;
    game.Play(60, {ACTION_FORWARD});
    EXPECT_EQ(game.player->pose, before) << "the world stands still";
    Type(KEY_ESCAPE);
    game.Play(1);
    EXPECT_EQ(game_ExitReason, EXIT_LEFT);
}

TEST(EndScreens, NobodyOfTheWinningSideDiesBehindTheEpilog) {
    PlayedGame game("tarn1.bms", 0, 0);
    game.Play(10);
    server_GameOver(1);
    game.Play(20);
    for (PersonDcb& person : dcb_People())
        if (person.item) person_Hurt(&person, 10000, 0);
    EXPECT_EQ(stats_TeamLosses(1), 0);
    for (const PersonDcb& person : dcb_People())
        EXPECT_EQ((person.flags & DCB_DEAD) != 0, person.item && person.team != 1) << person.name;
}

// The game is over within a second of a death, whichever moment of the fall that is.
TEST(EndScreens, WhoHasDiedFallsBeforeTheFlashHidesThem) {
    for (int died : {120, 135, 150, 165}) {
        PlayedGame game("tarn1.bms", 0, 0);
        game.Place(-70, -48, 35);
        game.Play(died);
        person_Hurt(game.player, 10000, 0);
        game.Play(240);
        EXPECT_EQ(cine_Player.epilog, EPILOG_FAILED);
        constexpr int HEAD = 14;
        Mat4 posed[MODEL_SUB_OBJECTS];
        person_PoseCollision(*game.player, game.player->model->collision, posed);
        FixedVec head = person_GetPartCentre(*game.player, posed, HEAD);
        EXPECT_LT(head.z - polytrn_GetGroundHeight(head.x, head.y), FIXED_ONE / 2) << died;
        game.Play(120);
        EXPECT_TRUE(game_Flags & GAME_PAUSE_STEP);
    }
}

TEST(EndScreens, ADigitLoadsASavedGame) {
    save_DeleteAll();
    PlayedGame game("tarn1.bms", 0, 0);
    game.Play(10);
    ASSERT_TRUE(save_SaveToSlot(2, "before"));
    server_GameOver(2);
    game.Play(10);
    EXPECT_EQ(cine_Player.epilog, EPILOG_FAILED);
    Type('1', '1');   // an empty slot
    game.Play(1);
    EXPECT_TRUE(game_Session.game_over);
    Type('2', '2');
    game.Play(5);
    EXPECT_FALSE(game_Session.game_over);
    EXPECT_FALSE(cine_IsPlaying()) << "a load shows no opening";
    save_DeleteAll();
}

}   // namespace
