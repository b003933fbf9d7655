// The cinematic editor, used through its dialogs in a running mission.
#include "cine/editor/editor.h"
#include "cine/events/cameras.h"
#include "cine/events/images.h"
#include "cine/events/texts.h"
#include "cine/file.h"
#include "cine/player.h"
#include "core/files/files.h"
#include "core/input/keyboard.h"
#include "core/input/mouse.h"
#include "game/actions/actions.h"
#include "game/game.h"
#include "game/role.h"
#include "input/console/console.h"
#include "support/dialogs.h"
#include "support/game.h"
#include "support/support.h"
#include "world/objects/dcb/persondcb.h"
#include <filesystem>
#include <gtest/gtest.h>

namespace {

constexpr int OPENED_AT = 200;

class CineEditor : public testing::Test {
protected:
    CineEditor() {
        Clean();
        while (cine_Player.tick < OPENED_AT) game.Play(1);
        EXPECT_TRUE(console_ExecuteLine("cine_editor"));
        game.Play(3);
        EXPECT_TRUE(cineed_IsOpen());
    }
    ~CineEditor() override { Clean(); }
    static void Clean() {
        std::filesystem::remove_all("tarn1.cin");
        std::filesystem::remove_all("t_copies");
        for (const char* copy : {"tarn1.oln", "tarn1.c00", "tarn1.c01", "tarn1.c02"}) std::filesystem::remove(copy);
        cine_File = {};
    }
    void Insert(const char* type) {
        EXPECT_TRUE(author.Click("Insert Event"));
        EXPECT_TRUE(author.Click(type, 0, /*times=*/2));
    }
    template <typename Event> static Event* Find() {
        for (CineEvent* e = cine_Player.head; e; e = e->next)
            if (auto* found = dynamic_cast<Event*>(e)) return found;
        return nullptr;
    }

    PlayedGame game{"tarn1.bms", 0, 0, /*firstStart=*/false, {}, PlayedGame::WITH_OPENING};
    DialogUser author{[this] { game.Play(1); }};
};

TEST_F(CineEditor, WhatIsSavedPlaysWhenTheMissionStartsAnew) {
    int before = cine_Player.count;
    FixedPose eyes = cine_GetPlayersView();
    EXPECT_NE(eyes.position, FixedVec{});

    Insert("Move Camera");
    EXPECT_TRUE(author.Enter("Duration", "00:02:00"));
    EXPECT_TRUE(author.Enter("Offset  X", "5", 0));
    EXPECT_TRUE(author.Click("Use Current Position", 0));
    EXPECT_TRUE(author.Click("Use Current Facing", 1));
    EXPECT_TRUE(author.Enter("Z", "99.5", 1));
    EXPECT_TRUE(author.Click("OK"));
    auto* camera = Find<CineEventMoveCamera>();
    ASSERT_TRUE(camera);
    EXPECT_EQ(camera->start, OPENED_AT);
    EXPECT_EQ(camera->duration, 125);
    EXPECT_NEAR(camera->move.from.position.x, eyes.position.x, 100);
    EXPECT_NEAR(camera->move.to.position.z, math_ToFixed(99.5), 100);

    Insert("Text Fade");
    EXPECT_TRUE(author.Enter("String ID", "We are early."));
    EXPECT_TRUE(author.Click("OK"));
    EXPECT_TRUE(author.Click("Text Fade", 0, /*times=*/2));
    EXPECT_TRUE(author.Enter("String ID", "We are late."));
    author.Key(KEY_ENTER);
    EXPECT_EQ(Find<CineEventTextFade>()->text, "We are late.");
    EXPECT_EQ(cine_Player.count, before + 2);

    EXPECT_TRUE(author.Click("Save, Exit & Restart"));
    EXPECT_TRUE(author.Shows("Folder: ./")) << "copies go where the author says";
    EXPECT_TRUE(author.Click("Save"));
    EXPECT_FALSE(cineed_IsOpen());
    EXPECT_FALSE(game_IsPaused());
    EXPECT_LT(game_TickCount, 20) << "the mission has begun again";
    EXPECT_FALSE(cine_IsPlaying()) << "a restart shows no opening";
    EXPECT_TRUE(file_Exists("tarn1.oln"));

    game.Restart();   // as from the menu
    ASSERT_TRUE(cine_IsPlaying());
    ASSERT_TRUE(Find<CineEventTextFade>());
    EXPECT_EQ(Find<CineEventTextFade>()->text, "We are late.");
    constexpr int LEAD = 48;   // files play their cameras so much early
    while (cine_Player.tick < OPENED_AT - LEAD) game.Play(1);
    EXPECT_NEAR(cine_Player.cameras[1].pose.position.x, eyes.position.x, 200);
    EXPECT_NEAR(cine_Player.cameras[1].pose.position.y, eyes.position.y, 200);
}

// The opening's own cameras begin 48 ticks before the time in their file; the first has lost its beginning by that.
TEST_F(CineEditor, ALoadedCameraIsEditedLikeANewOne) {
    auto times = [] {
        std::vector<std::pair<int, int>> all;
        for (CineEvent* e = cine_Player.head; e; e = e->next)
            if (e->GetTypeId() == CINE_CACHE_CAMERA) all.emplace_back(e->start, e->duration);
        return all;
    };
    auto edited = times();
    ASSERT_GT(edited.size(), 2u);
    EXPECT_TRUE(author.Click("Move Camera", 0, /*times=*/2));
    EXPECT_TRUE(author.Enter("Z", "77", 0));
    EXPECT_TRUE(author.Click("OK"));
    EXPECT_TRUE(author.Click("Move Camera", 1, /*times=*/2));
    EXPECT_TRUE(author.Enter("Duration", "00:02:00"));
    EXPECT_TRUE(author.Click("OK"));
    edited[1].second = 125;
    EXPECT_EQ(times(), edited);

    EXPECT_TRUE(author.Click("Save, Exit & Restart"));
    EXPECT_TRUE(author.Click("Save"));
    game.Restart();
    EXPECT_EQ(times(), edited);
    EXPECT_NEAR(Find<CineEventCacheCamera>()->move.from.position.z, math_ToFixed(77), 100);
}

TEST_F(CineEditor, ThreeSavesLeaveNumberedCopies) {
    std::filesystem::create_directory("t_copies");
    cine_File.backup_folder = "t_copies/";
    for (int i = 0; i < 3; ++i) {
        EXPECT_TRUE(author.Click("File"));
        EXPECT_TRUE(author.Click("Save"));
        EXPECT_TRUE(author.Shows("CINE File Saved."));
    }
    for (const char* name : {"tarn1.cin", "t_copies/tarn1.cin", "t_copies/tarn1.c00", "t_copies/tarn1.c01"})
        EXPECT_TRUE(file_Exists(name)) << name;
}

TEST_F(CineEditor, AFailedSaveSaysSoAndKeepsTheListOpen) {
    std::filesystem::create_directory("tarn1.cin");   // nothing can be written in its place
    cine_File.backup_folder = "./";
    ProblemLog log;
    int count = cine_Player.count;
    EXPECT_TRUE(author.Click("Save, Exit & Restart"));
    EXPECT_TRUE(author.Shows("could NOT be saved"));
    EXPECT_FALSE(author.Shows("CINE File Saved."));
    EXPECT_TRUE(author.Click("OK"));
    EXPECT_TRUE(cineed_IsOpen());
    EXPECT_EQ(cine_Player.count, count);
}

TEST_F(CineEditor, CancelAndNoChangeNothing) {
    int count = cine_Player.count;
    Insert("Letterbox");
    EXPECT_EQ(cine_Player.count, count + 1);
    author.Key(KEY_ESCAPE);
    EXPECT_EQ(cine_Player.count, count);

    EXPECT_TRUE(author.Click("Edit Fade"));
    EXPECT_TRUE(author.Click("Delete Event"));
    author.Key(KEY_ENTER);   // means No
    EXPECT_EQ(cine_Player.count, count);
    EXPECT_TRUE(author.Click("Delete Event"));
    EXPECT_TRUE(author.Click("Yes"));
    EXPECT_EQ(cine_Player.count, count - 1);
}

TEST_F(CineEditor, AHeldKeyAnswersOneDialogAndNotTheNext) {
    int count = cine_Player.count;
    EXPECT_TRUE(author.Click("Insert Event"));
    key_OnKey({.code = KEY_ENTER, .down = true});
    for (int i = 0; i < 10; ++i) {
        game.Play(1);
        key_OnKey({.code = KEY_ENTER, .down = true, .repeat = true});
    }
    key_OnKey({.code = KEY_ENTER});
    game.Play(3);
    EXPECT_TRUE(author.Shows("Start Frame")) << "the new event is still being edited";
    author.Key(KEY_ESCAPE);
    EXPECT_EQ(cine_Player.count, count);
}

TEST_F(CineEditor, MenusOpenByTheirLetters) {
    EXPECT_FALSE(author.Shows("Save As..."));
    key_OnKey({.code = KEY_ALT, .down = true});
    author.Key('F');
    key_OnKey({.code = KEY_ALT});
    game.Play(2);
    EXPECT_TRUE(author.Shows("Save As..."));
    author.Key('A');
    EXPECT_TRUE(author.Shows("Folder: ./"));
}

TEST_F(CineEditor, FieldsFollowEachOther) {
    Insert("Image Fade");
    EXPECT_TRUE(author.Click("Use Solid Color"));
    EXPECT_TRUE(author.Enter("R", "255"));
    EXPECT_TRUE(author.Enter("Start Frame", "00:01:31"));
    EXPECT_TRUE(author.Enter("End Frame", "00:02:00"));   // 125 ticks
    EXPECT_TRUE(author.Choose("Fade Type", "Fade Stay"));
    EXPECT_TRUE(author.Click("OK"));
    CineEventImageFade* found = nullptr;
    for (CineEvent* e = cine_Player.head; e; e = e->next)
        if (auto* fade = dynamic_cast<CineEventImageFade*>(e); fade && !fade->system_made) found = fade;
    ASSERT_TRUE(found);
    EXPECT_EQ(found->start, 93);
    EXPECT_EQ(found->duration, 125 - 93);
    EXPECT_EQ(found->colour, 0xFFFF0000);
    EXPECT_EQ(found->source, CINE_SOURCE_RGB);
    EXPECT_EQ(found->fade_type, CINE_FADE_STAY);
}

TEST_F(CineEditor, ACameraIsAttachedWhereTheAuthorStands) {
    constexpr const char* HELICOPTER = "1300";
    FixedPose eyes = cine_GetPlayersView();
    Insert("Move Camera");
    EXPECT_TRUE(author.Choose("Position Type", "Attached"));
    EXPECT_TRUE(author.Choose("Angle Type", "Target"));
    EXPECT_TRUE(author.Click("OK"));
    EXPECT_TRUE(author.Shows("The Starting Position Object SSN is invalid"));
    EXPECT_TRUE(author.Click("OK"));
    EXPECT_TRUE(author.Enter("Object SSN", HELICOPTER, 0));
    EXPECT_TRUE(author.Enter("Object SSN", HELICOPTER, 1));
    EXPECT_TRUE(author.Click("Use Current Position"));
    EXPECT_TRUE(author.Click("Use Current Facing"));
    EXPECT_TRUE(author.Click("OK"));
    auto* camera = Find<CineEventMoveCamera>();
    ASSERT_TRUE(camera);
    EXPECT_EQ(camera->move.from_attachment.position_type, CINE_POSITION_ATTACHED);
    const FixedPose& pose = camera->current;
    constexpr Fixed NEAR = FIXED_ONE / 50;
    EXPECT_NEAR(pose.position.x, eyes.position.x, NEAR);
    EXPECT_NEAR(pose.position.y, eyes.position.y, NEAR);
    EXPECT_NEAR(pose.position.z, eyes.position.z, NEAR);
    EXPECT_NEAR(pose.yaw, eyes.yaw, ANGLE_QUARTER / 400);
    EXPECT_NEAR(pose.pitch, eyes.pitch, ANGLE_QUARTER / 400);
}

TEST_F(CineEditor, TheRightButtonLetsTheAuthorWalk) {
    FixedVec at = game.player->pose.position;
    auto press = [this](MouseAction action) {
        mouse_OnInput({.action = action, .x = 900, .y = 100, .button = 3});
        game.Play(2);
    };
    key_OnKey({.code = 'W', .down = true});
    game.Play(60);
    EXPECT_EQ(game.player->pose.position, at) << "the mission stands still";
    key_OnKey({.code = 'W', .down = false});
    press(MouseAction::Press);
    key_OnKey({.code = 'W', .down = true});
    game.Play(60);
    key_OnKey({.code = 'W', .down = false});
    press(MouseAction::Release);
    EXPECT_GT(math_Length(game.player->pose.position - at), FIXED_ONE);
    EXPECT_TRUE(game_IsPaused());
    EXPECT_EQ(cine_Player.tick, OPENED_AT);
}

TEST_F(CineEditor, TheEndOfTheMissionClosesIt) {
    cine_ShowMissionFailed();
    EXPECT_FALSE(cineed_IsOpen());
    EXPECT_TRUE(file_Exists("tarn1.oln"));
    game.Press(ACTION_CINE_EDITOR);
    EXPECT_FALSE(cineed_IsOpen()) << "the end screen would never go";
}

TEST(CineEditorTimes, AreMinutesSecondsAndTicks) {
    const struct {
        int ticks;
        const char* text;
    } CASES[] = {{0, "00:00:00"}, {93, "00:01:31"}, {125, "00:02:00"}, {3750, "01:00:00"}, {3749, "00:59:62"}};
    for (auto& c : CASES) {
        EXPECT_EQ(cineed_FormatTicks(c.ticks), c.text);
        EXPECT_EQ(cineed_ParseTicks(c.text), c.ticks);
    }
    EXPECT_EQ(cineed_ParseTicks("1"), 3750);
    EXPECT_EQ(cineed_ParseTicks("no time"), 0);
    for (int ticks = 0; ticks < 8000; ++ticks) EXPECT_EQ(cineed_ParseTicks(cineed_FormatTicks(ticks)), ticks);
}

}   // namespace
