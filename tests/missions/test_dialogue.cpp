// The dialogue manager by itself: who speaks when, and files that are damaged.
#include "core/files/files.h"
#include "game/role.h"
#include "game/text/gametext.h"
#include "game/text/messages.h"
#include "missions/events/dialogue.h"
#include "support/missions/ownmission.h"
#include <algorithm>
#include <gtest/gtest.h>

namespace {

// Runs the dialogue manager tick by tick without a game, and records what it says through two
// callbacks. The fixture loads the mission's text table and dialogue file, and each test queues
// dialogues by name and lets time pass with Play or NextLine. The callbacks capture nothing, so
// subtitles, volume and the tick count are shared variables that the constructor resets before
// each test. The last tests go further: one starts a whole mission with its own dialogue files,
// the other loads damaged ones.
constexpr int TICKS = 62;

std::vector<std::string> subtitles;
int volume;
int ticks;

class Dialogues : public testing::Test {
protected:
    Dialogues() {
        test_UseContent();
        text_LoadMissionTable("tarn1.bms");
        subtitles.clear();
        volume = 255;
        ticks = 0;
        dlgmgr_SetTickRate(TICKS);
        dlgmgr_SetPlayCallback([](DialoguePlay*) { return volume; });
        dlgmgr_SetSubtitleCallback([](std::string_view text) { subtitles.emplace_back(text); });
        EXPECT_EQ(dlgmgr_Load("tarn1.dbf"), 1);
    }
    ~Dialogues() override {
        dlgmgr_Free();
        dlgmgr_SetPlayCallback(nullptr);
        text_FreeMissionTable();
    }
    static void Play(int count, bool frameDrawn = true) {
        // The count runs on over all calls within a test, so ticks from different calls can be
        // subtracted.
        for (int i = 0; i < count; ++i, ++ticks) dlgmgr_Tick(frameDrawn);
    }
    // The tick in which the next subtitle came; -1: none in half a minute.
    static int NextLine() {
        size_t before = subtitles.size();
        for (int i = 0; i < 30 * TICKS; ++i) {
            Play(1);
            if (subtitles.size() > before) return ticks;
        }
        return -1;
    }
};

TEST_F(Dialogues, LinesFollowEachOtherAndThenItHasFinished) {
    EXPECT_FALSE(dlgmgr_HasFinished(1));
    ASSERT_EQ(dlgmgr_QueueByName("dlg001"), 1);
    int first = NextLine(), second = NextLine();
    EXPECT_TRUE(subtitles[0].starts_with("Heron, this is Lark"));
    EXPECT_EQ(subtitles[1], "Right behind you.");
    // Three seconds are 186 ticks; the second line must wait longer than that after the first.
    EXPECT_GT(second, first + 3 * TICKS);
    EXPECT_TRUE(dlgmgr_IsQueued(1));
    EXPECT_EQ(NextLine(), -1);
    EXPECT_FALSE(dlgmgr_IsQueued(1));
    EXPECT_TRUE(dlgmgr_HasFinished(1));
    // Clearing the queue also forgets which dialogues have finished.
    dlgmgr_ClearQueue();
    EXPECT_FALSE(dlgmgr_HasFinished(1));
}

TEST_F(Dialogues, TheSeventeenthIsRefusedAndAnUnknownOneToo) {
    EXPECT_EQ(dlgmgr_QueueByName("dlg999"), 0);
    // Names are matched with their case: dlg002 exists, and its capital form is refused.
    EXPECT_EQ(dlgmgr_QueueByName("DLG002"), 0);
    for (int i = 0; i < 16; ++i) ASSERT_EQ(dlgmgr_QueueByName("dlg002"), 1);
    EXPECT_EQ(dlgmgr_QueueByName("dlg002"), 0);
    // Twenty seconds for each of the sixteen, 19840 ticks in all.
    Play(16 * 20 * TICKS);
    EXPECT_EQ(subtitles.size(), 16u) << "one after another, each once";
    EXPECT_FALSE(dlgmgr_IsQueued(2));
}

TEST_F(Dialogues, OneIsSpokenOutBeforeTheNextBegins) {
    dlgmgr_QueueByName("dlg001");
    dlgmgr_QueueByName("dlg003");
    Play(60 * TICKS);
    ASSERT_EQ(subtitles.size(), 3u);
    // Two lines belong to dlg001 and one to dlg003; the second place shows that they do not mix.
    EXPECT_EQ(subtitles[1], "Right behind you.");
}

// What is heard must not change when the mission's events go on.
TEST_F(Dialogues, AMutedOneTakesAsLong) {
    auto length = [] {
        dlgmgr_QueueByName("dlg001");
        dlgmgr_QueueByName("dlg003");
        int start = ticks;
        while (dlgmgr_IsQueued(1) || dlgmgr_IsQueued(3)) Play(1);
        return ticks - start;
    };
    int heard = length();
    EXPECT_EQ(subtitles.size(), 3u);
    volume = 0;
    // The muted round takes the same number of ticks but adds no subtitles, so the total stays at
    // three.
    EXPECT_EQ(length(), heard);
    EXPECT_EQ(subtitles.size(), 3u);
}

TEST_F(Dialogues, ALineWaitsForAFrame) {
    dlgmgr_QueueByName("dlg001");
    // The first line comes even without a frame, but the second is held back until one is drawn.
    Play(30 * TICKS, /*frameDrawn=*/false);
    EXPECT_EQ(subtitles.size(), 1u);
    EXPECT_GT(NextLine(), 0);
}

TEST_F(Dialogues, AClientSpeaksOnlyWhatTheHostSends) {
    dlgmgr_PlayLineFor(8, "dlg001", 1);
    EXPECT_TRUE(subtitles.empty()) << "the host's own queue speaks";
    game_Role.host = false;
    for (int line : {-1, 2, 1}) dlgmgr_PlayLineFor(8, "dlg001", line);
    // The role is shared with other tests, so it is set back before the check.
    game_Role.host = true;
    EXPECT_EQ(subtitles, std::vector<std::string>{"Right behind you."});
}

// An author's own, and one of its voices is nobody else's.
TEST(OwnDialogues, LieBesideTheirMission) {
    OwnMission mission([](MissionFile&) {});
    Bytes lines, bank, voice;
    file_ReadAll("tarn1.dbf", &lines);
    file_ReadAll("tarn1.lwf", &bank);
    file_ReadAll("T1_LARK1.wav", &voice);
    std::string_view games = "T1_LARK1.wav", own = "OWNLARK1.wav";
    auto name = std::ranges::search(bank, games);
    ASSERT_FALSE(name.empty());
    // Both names have twelve characters, so the new one fits exactly over the old and nothing else
    // in the bank moves.
    std::ranges::copy(own, name.begin());
    file_Replace("aown.dbf", lines);
    file_Replace("aown.lwf", bank);
    file_Replace(own, voice);
    {
        // The inner block ends the game before its files are removed.
        PlayedOwnMission game;
        EXPECT_EQ(dlgmgr_QueueByName("dlg001"), 1);
        game.Play(2);
        for (const MessageLine& line : hud_ChatLog.lines) EXPECT_EQ(line.text.find("Cannot load"), line.text.npos);
    }
    for (std::string_view file : {std::string_view("aown.dbf"), std::string_view("aown.lwf"), own})
        std::filesystem::remove(file);
}

TEST_F(Dialogues, ADamagedFileLeavesTheMissionWithoutDialogue) {
    Bytes good;
    ASSERT_TRUE(file_ReadAll("tarn1.dbf", &good));
    EXPECT_EQ(dlgmgr_Load("nowhere.dbf"), 0);
    DiskFirst beside;
    ProblemLog problems;
    test_DamagedCopies(good, 60, 200, [](const Bytes& bytes) {
        file_Replace("broken.dbf", bytes);
        // A damaged copy may still be accepted; it is then played for a second, to reach its lines
        // too. Nothing is expected but that this survives.
        if (dlgmgr_Load("broken.dbf")) dlgmgr_QueueByName("dlg001");
        Play(TICKS);
    });
    // One byte short is enough to be refused.
    file_Replace("broken.dbf", Bytes(good.begin(), good.end() - 1));
    EXPECT_EQ(dlgmgr_Load("broken.dbf"), 0);
    EXPECT_TRUE(problems.Mentions("broken.dbf: not a dialogue file, or a damaged one"));
    // After a failed load even the dialogues of the fixture's good file are gone.
    EXPECT_EQ(dlgmgr_QueueByName("dlg001"), 0);
}

}   // namespace
