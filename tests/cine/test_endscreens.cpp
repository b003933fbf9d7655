// What the end screens say of the mission.
#include "cine/events/images.h"
#include "cine/events/texts.h"
#include "cine/player.h"
#include "core/files/files.h"
#include "core/files/pff.h"
#include "game/actions/actions.h"
#include "game/game.h"
#include "game/ticks.h"
#include "hud/overlays/overlays.h"
#include "missions/events/facts/outcome.h"
#include "missions/save/save.h"
#include "server/rules/gameover.h"
#include "server/rules/missionscore.h"
#include "support/game.h"
#include "support/sound.h"
#include <algorithm>
#include <filesystem>
#include <gtest/gtest.h>

static bool IsRead(std::string_view text) {
    for (const CineEvent* e = cine_Player.head; e; e = e->next)
        if (e->GetTypeId() == CINE_EPILOG_COUNTER && static_cast<const CineEventEpilogCounter*>(e)->line.label == text)
            return true;
    return false;
}

static int PointsShown() {
    for (const CineEvent* e = cine_Player.head; e; e = e->next)
        if (e->GetTypeId() == CINE_EPILOG_COUNTER)
            if (const auto& line = static_cast<const CineEventEpilogCounter*>(e)->line; line.label == "Points")
                return line.target;
    return 0;
}

TEST(Epilog, NamesTheResultOfTheMissionAfterALoadToo) {
    constexpr int TAKE_GATE = 1, HOLD_VILLAGE = 3;   // only the second one is a result
    save_DeleteAll();
    PlayedGame game("tarn1.bms", 0, 0);
    game.Play(10);
    evt_MeetWinCondition(HOLD_VILLAGE);
    evt_MeetWinCondition(TAKE_GATE);
    game_Flags |= GAME_PAUSED;
    game.Play(15 * TICKS_PER_MINUTE);
    game_Flags &= ~GAME_PAUSED;
    ASSERT_TRUE(save_SaveToSlot(1, "before the end"));
    for (bool loaded : {false, true}) {
        if (loaded) {
            save_RequestLoadSlot(1);
            game.Play(10);
        }
        server_GameOver(1);
        game.Play(130);
        EXPECT_TRUE(IsRead("The village is safe.")) << loaded;
        EXPECT_FALSE(IsRead("The west end is yours.")) << loaded;
        EXPECT_GT(stats_MissionPoints(), 0);
        EXPECT_NEAR(PointsShown(), stats_MissionPoints() * 1.2, 2)
            << "who is this quick gets a fifth more, whatever they did in a pause";
    }
    game.Restart();
    game.Play(10);
    server_GameOver(1);
    game.Play(130);
    EXPECT_FALSE(IsRead("The village is safe.")) << "it was that of the game before";
    save_DeleteAll();
}

// "tarn1" ends by day, for which the game has a picture of its own.
TEST(Epilog, AnExpansionsOwnPictureIsSeenByDayToo) {
    PlayedGame game("tarn1.bms", 0, 0);
    for (std::string picture : {"fq_EpilD.tga", "fq_Epil.tga"}) {
        game.Restart();
        game.Play(10);
        if (picture == "fq_Epil.tga") {
            file_Replace("own.pff", pff_Build({{picture, {1}}}));
            ASSERT_TRUE(pff_OpenCurrent("own.pff"));
        }
        server_GameOver(1);
        game.Play(130);
        int shown = 0;
        for (const CineEvent* e = cine_Player.head; e; e = e->next)
            if (e->GetTypeId() == CINE_IMAGE_FADE)
                shown += static_cast<const CineEventImageFade*>(e)->file_name == picture;
        EXPECT_EQ(shown, 1) << picture;
    }
    pff_CloseCurrent();
    std::filesystem::remove("own.pff");
}

TEST(Epilog, ANumberThatCountsUpIsHeardThoughTheMissionIsMuted) {
    SoundRecorder recorder;
    PlayedGame game("tarn1.bms", 0, 0);
    game.Play(10);
    server_GameOver(1);
    game.Play(130);
    new CineEventEpilogCounterFont(cine_Player.tick + 1, 100, {.label = "Points", .target = 30, .step = 10},
                                   CINE_FONT_CONSOLE, /*rgb=*/0xFFFFFF, /*eventFlags=*/0);
    std::vector<std::string> heard;
    for (int tick = 0; tick < 20; ++tick) {
        recorder.Play(game, 1);
        for (const char* set : {"PU_CSCREEN_BUTN", "TEXT_END"})
            if (test_IsSounding(set) && !std::ranges::count(heard, set)) heard.emplace_back(set);
    }
    EXPECT_EQ(heard, (std::vector<std::string>{"PU_CSCREEN_BUTN", "TEXT_END"}));
}

TEST(FailedScreen, NamesTheKeysThatHold) {
    PlayedGame game("tarn1.bms", 0, 0);
    game.Play(10);
    inp_GetAction(ACTION_CROUCH).key[0] = 'K';
    overlay_SetFailureText("Kneel ($crouch$) behind a wall.");
    server_GameOver(2);
    game.Play(130);
    std::vector<std::string> read;
    for (const CineEvent* e = cine_Player.head; e; e = e->next)
        if (e->GetTypeId() == CINE_TEXT_FADE) read.push_back(static_cast<const CineEventTextFade*>(e)->text);
    EXPECT_EQ(std::ranges::count(read, "Kneel (K) behind a wall."), 1);
    inp_ResetActions();
}
