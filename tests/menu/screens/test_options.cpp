// The options, as a player uses them: from the front end and in a mission.
#include "core/files/files.h"
#include "core/files/pff.h"
#include "core/input/keyboard.h"
#include "game/actions/actions.h"
#include "game/game.h"
#include "game/role.h"
#include "game/settings/profile.h"
#include "gfx/ghw/device/device.h"
#include "menu/ingame.h"
#include "menu/screens/options/bindings.h"
#include "menu/screens/options/options.h"
#include "menu/widgets/buttons/check.h"
#include "menu/widgets/lists/combo.h"
#include "menu/widgets/lists/spinlist.h"
#include "menu/widgets/table/table.h"
#include "platform/system/process.h"
#include "platform/system/timer.h"
#include "render/manager/manager.h"
#include "render/screen/screen.h"
#include "server/slots/slots.h"
#include "support/menu.h"
#include "support/places.h"
#include "support/program.h"
#include "support/support.h"
#include "world/objects/dcb/persondcb.h"
#include "world/objects/items/itemdef.h"
#include <algorithm>
#include <filesystem>
#include <gtest/gtest.h>
#include <memory>
#include <thread>

// Drives the options screen by clicks and keys in a MenuProgram, then checks what came of them in
// cfg_Settings, in the current profile, in options_Mode and on the display. Those are globals, so
// one program's changes can be seen straight from the test, and a reload from disk shows whether
// they were stored too. The saved players are removed around each test, so bindings from one test
// do not reach the next. The helpers turn a combo row or a binding line into a point on the
// screen. A list must be dropped and a table scrolled before its points mean anything.
class Options : public testing::Test {
protected:
    void SetUp() override { std::filesystem::remove("player.sav"); }
    void TearDown() override { std::filesystem::remove("player.sav"); }
};

static void OpenTab(MenuProgram& program, const char* tab) { program.Click(tab); }

// The list drops over the page; its rows are 22 units high.
static void Choose(MenuProgram& program, const char* combo, int row) {
    // The first click drops the list, and its rectangle is read after that. Row 0 is hit 11 units
    // below the top, its middle, and row 2 at 11 + 44 = 55. Nothing scrolls here, so the row must
    // be in sight as soon as the list opens.
    program.Click(combo);
    MenuRect list = program.Find<_ComboWnd>(combo)->GetList().GetScreenRect();
    program.Click({list.left + 20, list.top + 11 + 22 * row});
}

// Compares the action's whole text in column 1 and gives the first match, or TABLE_NONE. Rows are
// looked up by text because their numbers depend on which bindings the table holds.
static int RowOf(MenuProgram& program, std::string_view action) {
    auto* table = program.Find<_TableWnd>("CONTROL_MAPPING");
    for (int row = 0; row < table->GetRowCount(); ++row)
        if (table->GetCellText(row, 1) == action) return row;
    return TABLE_NONE;
}

// Scrolls the line into sight and gives its place.
static MenuPoint PlaceOf(MenuProgram& program, int row) {
    auto* table = program.Find<_TableWnd>("CONTROL_MAPPING");
    table->Draw();
    // The position asked for may not be the one the bar takes, for instance near the end of the
    // table. So the line is searched for on the screen instead of being computed from the bar.
    table->GetScrollBar().SetPos(row);
    int first = table->GetScrollBar().GetPos();
    MenuRect rect = table->GetScreenRect();
    // Goes down one unit at a time, so the first hit is the upper edge of the line. Eight units
    // more land inside it: an edge at 140 gives 148.
    for (int y = rect.top; y < rect.bottom; ++y) {
        int hit, column;
        if (table->HitTest({rect.left + 200, y}, &hit, &column) == MENU_OK && hit == row)
            return {rect.left + 200, y + 8};
    }
    // An ASSERT cannot be used in a function that returns a value. The failure is noted and the
    // caller goes on with the point 0, 0.
    ADD_FAILURE() << "line " << row << " is not shown behind " << first;
    return {};
}

TEST_F(Options, WhatIsAcceptedIsStoredAndWhatIsNotIsLeft) {
    // The round that refuses comes first and must leave everything as it was, so the second round
    // starts from the same state and has a real difference to store.
    for (bool accept : {false, true}) {
        MenuProgram program;
        program.Click("OPEN_OPTIONS");
        ASSERT_EQ(program.Screen(), "OPTIONS");
        // A copy, not a reference: it has to outlive the changes made to cfg_Settings.
        const GameSettings before = cfg_Settings;
        // Picks row 0 when shadows are on and row 1 when they are off, so the choice differs from
        // the old value whatever that was.
        Choose(program, "SHADOWQUALITY", before.shadow_quality ? 0 : 1);
        OpenTab(program, "RADIO_TAB_SOUND");
        program.Click("WDM_RATE");
        program.Click("WDM_AUDIO_4");
        OpenTab(program, "RADIO_TAB_GAME");
        program.Click("XHAIR_COLOR");
        program.Click("MR_CLIPPY_HINTS");
        OpenTab(program, "RADIO_TAB_CONTROLS");
        program.Click("INVERT_MOUSE");
        // Up to the answer the page works on values of its own. Comparing the written form covers
        // whatever goes into the settings file with one check.
        EXPECT_EQ(cfg_WriteSettings(cfg_Settings), cfg_WriteSettings(before));
        if (accept)
            program.Click("ACCEPT");
        else
            program.Key(KEY_ESCAPE);
        EXPECT_EQ(program.Screen(), "STARTUP");
        // Checks both directions at once: a difference is demanded after ACCEPT and forbidden
        // after Escape.
        EXPECT_EQ(cfg_WriteSettings(cfg_Settings) != cfg_WriteSettings(before), accept);
        EXPECT_EQ(profile_Current()->invertMouse, accept);
        if (!accept) continue;

        // Reads the settings back from disk. Without this, a value that was changed in memory and
        // not written would pass.
        ASSERT_TRUE(cfg_LoadGameCfg());
        EXPECT_NE(cfg_Settings.shadow_quality, before.shadow_quality);
        EXPECT_EQ(cfg_Settings.audio_rate, 22050);
        EXPECT_EQ(cfg_Settings.audio_channels, 4);
        EXPECT_EQ(cfg_Settings.xhair_color, 0x40FF40);
        EXPECT_NE(cfg_Settings.enable_gameplaytips, before.enable_gameplaytips);
        // The mouse setting belongs to the profile, which is stored apart from the settings and
        // needs its own reload.
        profile_Load();
        EXPECT_TRUE(profile_Current()->invertMouse);
    }
}

TEST_F(Options, ASlidersArrowIsFeltAndReachesBothEnds) {
    MenuProgram program;
    program.Click("OPEN_OPTIONS");
    OpenTab(program, "RADIO_TAB_SOUND");
    auto* slider = program.Find<_ScrollWnd>("MUSICVOLUME");
    const MenuRect bar = slider->GetScreenRect();
    // Clicks at half the height of the bar and returns the position afterwards, so a press and its
    // effect can be checked in one expression.
    auto press = [&](int x) {
        program.Click({x, (bar.top + bar.bottom) / 2});
        return slider->GetPos();
    };
    slider->SetPos(100);
    // One press must move by at least 10 of 255, enough to hear. The press to the left has to undo
    // exactly that step.
    EXPECT_GE(press(bar.right - 5), 110);
    EXPECT_EQ(press(bar.left + 5), 100);
    // Twenty presses are more than the way up needs, so this also shows that the position stops at
    // 255. Down from 255 they suffice only with steps of about 13, as 20 x 13 = 260.
    for (int i = 0; i < 20; ++i) press(bar.right - 5);
    EXPECT_EQ(slider->GetPos(), 255);
    for (int i = 0; i < 20; ++i) press(bar.left + 5);
    EXPECT_EQ(slider->GetPos(), 0);
}

TEST_F(Options, AValueThatThePageCannotShowStaysUntilItIsChanged) {
    MenuProgram program;
    // Set after the program has started and before the page opens, so the page has to take over
    // values that none of its controls offers.
    cfg_Settings.xhair_color = 0x123456;
    cfg_Settings.gamma = 1.234f;
    cfg_Settings.shadow_quality = 5;
    program.Click("OPEN_OPTIONS");
    program.Click("ACCEPT");
    EXPECT_EQ(cfg_Settings.xhair_color, 0x123456);
    // An exact comparison of floats is right here: an untouched value keeps its bits, while one
    // that went through a slider's steps would come back slightly changed.
    EXPECT_EQ(cfg_Settings.gamma, 1.234f);
    EXPECT_EQ(cfg_Settings.shadow_quality, 5);
}

TEST_F(Options, TheDefaultBindingsHaveNoClash) {
    MenuProgram program;
    ControlList list = ctrl_BuildWorkingCopy(profile_DefaultBindings());
    // An empty list would pass the loop below without a single check.
    ASSERT_GT(list.size(), 50u);
    for (size_t i = 0; i < list.size(); ++i) EXPECT_FALSE(ctrl_IsClashing(list, i)) << list[i].binding.description;
    // Building the working copy and writing it back must lose nothing, or opening and accepting
    // the page would alter bindings that nobody touched.
    EXPECT_EQ(ctrl_WriteBack(list), profile_DefaultBindings());

    // Gives an iterator into the list, so a change through it is seen by the clash check. The
    // action must be in the list, as the result is used without a test for the end.
    auto entryOf = [&](int action) {
        return std::ranges::find_if(list, [&](const ControlEntry& e) { return e.binding.action == action; });
    };
    auto clashes = [&](int action) {
        return ctrl_IsClashing(list, static_cast<size_t>(entryOf(action) - list.begin()));
    };
    // W already walks forward. Put into the second place of Jump it must clash just as in the
    // first, and both lines have to report it, not just the one that was changed.
    entryOf(ACTION_JUMP)->binding.key[1] = 'W';
    EXPECT_TRUE(clashes(ACTION_JUMP));
    EXPECT_TRUE(clashes(ACTION_FORWARD));
    EXPECT_FALSE(clashes(ACTION_BACK));
    // The modifier with the same index belongs to the key. Ctrl+W and plain W are different
    // presses, so the clash is gone.
    entryOf(ACTION_JUMP)->binding.modifier[1] = KEY_CTRL;
    EXPECT_FALSE(clashes(ACTION_JUMP));
}

TEST_F(Options, KeysFillTheTwoPlacesOfABinding) {
    ProfileBinding binding;
    // Ctrl by itself is refused, since it may be the beginning of a combination. Further down the
    // same key is taken when the event says that it was pressed alone.
    EXPECT_FALSE(ctrl_AssignKey(&binding, KEY_CTRL));
    // The rows build on one another, so their order matters. A new key goes to the free second
    // place: A, then B gives A and B. A key that is already there becomes the sole one: B again
    // gives B and nothing. With both places full the first is replaced and the second stays: B and
    // C, then D gives D and C.
    struct {
        uint32_t event;
        int first, second;
    } presses[] = {{'A', 'A', 0}, {'B', 'A', 'B'}, {'A', 'A', 0},  {'B', 'A', 'B'},
                   {'B', 'B', 0}, {'C', 'B', 'C'}, {'D', 'D', 'C'}};
    for (const auto& press : presses) {
        EXPECT_TRUE(ctrl_AssignKey(&binding, press.event));
        EXPECT_EQ(binding.key[0], press.first);
        EXPECT_EQ(binding.key[1], press.second);
    }
    EXPECT_TRUE(ctrl_AssignKey(&binding, 'D' | KEYEVENT_CTRL));   // not the same as D alone
    EXPECT_EQ(binding.modifier[0], KEY_CTRL);
    // The event carries the Ctrl flag because Ctrl itself is down. It must not be stored as its
    // own modifier, or the binding would ask for Ctrl+Ctrl.
    EXPECT_TRUE(ctrl_AssignKey(&binding, KEY_CTRL | KEYEVENT_CTRL | KEYEVENT_ALONE));
    EXPECT_EQ(binding.key[0], KEY_CTRL);
    EXPECT_EQ(binding.modifier[0], 0);
}

TEST_F(Options, ForwardIsBoundAnewInAMissionAndWalksAtOnce) {
    MenuProgram program(640, 480);
    program.ChooseMission();
    program.ComeIn();
    // In a mission the options are reached through the INGAME screen. There the answers are
    // OPT_ACCEPT and OPT_CANCEL, where the front end has ACCEPT and BACK.
    program.Key(KEY_ESCAPE);
    ASSERT_EQ(program.Screen(), "INGAME");
    program.Click("OPEN_OPTIONS");
    OpenTab(program, "RADIO_TAB_CONTROLS");
    auto* table = program.Find<_TableWnd>("CONTROL_MAPPING");
    int forward = RowOf(program, "Walk forward"), back = RowOf(program, "Walk back");
    ASSERT_NE(forward, TABLE_NONE);

    // Escape ends only the capture.
    program.DoubleClick(PlaceOf(program, forward));
    // The question marks show that the line waits for a key. They are display only: after Escape
    // the old text with both keys is back.
    EXPECT_EQ(table->GetCellText(forward, 2), "???");
    program.Key(KEY_ESCAPE);
    EXPECT_EQ(table->GetCellText(forward, 2), "W or Up Arrow");
    EXPECT_TRUE(program.Find("OPTIONS_WRAPPER")->IsVisible());

    // CLEAR_KEY works on the selected line, so a click has to select it first. The place is asked
    // for anew at each use, because looking for another line scrolls the table.
    program.Click(PlaceOf(program, forward));
    program.Click("CLEAR_KEY");
    EXPECT_EQ(table->GetCellText(forward, 2), "");
    program.DoubleClick(PlaceOf(program, forward));
    program.Key('S');
    EXPECT_EQ(table->GetCellText(forward, 2), "S");
    // Walk back loses its keys, so that S cannot pull in both directions and the distance measured
    // below comes from walking forward.
    program.Click(PlaceOf(program, back));
    program.Click("CLEAR_KEY");
    OpenTab(program, "RADIO_TAB_GAME");
    // A setting the host has to hear about. It is changed together with the bindings to show that
    // one OPT_ACCEPT brings both into effect.
    program.Click("OPTIONS_AUTOMEDIC");
    program.Click("OPT_ACCEPT");
    // Gives the game time to go on and the host time to take the request before its slot is looked
    // at.
    program.Tick(2);
    ASSERT_EQ(program.Screen(), "");
    EXPECT_FALSE(game_IsPaused());
    EXPECT_EQ(server_FindSlotByDcb(player_Local)->request3Value, 1) << "the host knows";

    FixedVec from = player_Local->pose.position;
    // The key goes straight to the input code and is held for 60 ticks. It must be let go
    // afterwards, or it would count as down from then on.
    key_OnKey({.code = 'S', .down = true});
    program.Tick(60);
    key_OnKey({.code = 'S', .down = false});
    EXPECT_GT(math_Length(player_Local->pose.position - from), FIXED_ONE);
    // Asks the bindings that the game uses, not the table, so the emptied line has arrived there
    // as well.
    EXPECT_EQ(inp_FormatBinding(ACTION_BACK), "");
}

TEST_F(Options, AnsweringWhileAKeyIsAwaitedEndsThat) {
    MenuProgram program(640, 480);
    program.ChooseMission();
    program.ComeIn();
    // Both rounds share one mission, so each has to end back in the game with no screen open for
    // the next Escape to bring up INGAME.
    for (const char* answer : {"OPT_CANCEL", "OPT_ACCEPT"}) {
        program.Key(KEY_ESCAPE);
        ASSERT_EQ(program.Screen(), "INGAME");
        program.Click("OPEN_OPTIONS");
        OpenTab(program, "RADIO_TAB_CONTROLS");
        program.DoubleClick(PlaceOf(program, 0));
        ASSERT_EQ(options_Mode, OPTIONS_CAPTURING);
        // The click must count as a click on the button. Were the capture to go on, the next key
        // in the mission would be swallowed as a binding.
        program.Click(answer);
        EXPECT_EQ(options_Mode, OPTIONS_IDLE);
        // Accepting leads straight back into the game, while another answer may stop at INGAME,
        // which takes one more Escape.
        if (program.Screen() == "INGAME") program.Key(KEY_ESCAPE);
        program.Tick(2);
        EXPECT_EQ(program.Screen(), "") << answer;
        EXPECT_FALSE(game_IsPaused());
    }
}

TEST_F(Options, AnotherTabEndsTheWaitForAKey) {
    MenuProgram program;
    program.Click("OPEN_OPTIONS");
    OpenTab(program, "RADIO_TAB_CONTROLS");
    program.DoubleClick(PlaceOf(program, 0));
    ASSERT_EQ(options_Mode, OPTIONS_CAPTURING);
    OpenTab(program, "RADIO_TAB_GAME");
    // The end of the wait is looked for after a tick, not in the same moment as the click.
    program.Tick();
    EXPECT_EQ(options_Mode, OPTIONS_IDLE);
}

TEST_F(Options, AMouseButtonIsCapturedAndPressesNothing) {
    MenuProgram program;
    program.Click("OPEN_OPTIONS");
    OpenTab(program, "RADIO_TAB_CONTROLS");
    // With this box ticked a mouse button can be bound as well. In the tests without it, a click
    // during the capture works as usual.
    program.Click("MOUSE");
    int jump = RowOf(program, "Jump");
    program.DoubleClick(PlaceOf(program, jump));
    // This click is the captured press. BACK lies under the mouse and must not react, so the
    // screen stays and Jump gets Left Mouse. The same click further down, with the capture over,
    // does leave.
    program.Click("BACK");
    EXPECT_EQ(program.Screen(), "OPTIONS");
    EXPECT_EQ(program.Find<_TableWnd>("CONTROL_MAPPING")->GetCellText(jump, 2), "Left Mouse");
    program.Click("BACK");
    EXPECT_EQ(program.Screen(), "STARTUP");
}

// A clock that stands still between two calls of Pass.
static uint64_t testTime = 1000000;
// Takes milliseconds: Pass(200) moves the clock on by 200000. It also serves as the second
// function of the time source below.
static void Pass(int milliseconds) { testTime += static_cast<uint64_t>(milliseconds) * 1000; }
static constexpr TimeSource TEST_CLOCK = {[] { return testTime; }, Pass};

TEST_F(Options, ANewResolutionStaysOnlyWhenItIsConfirmed) {
    MenuProgram program(800, 600);
    // The clock is replaced so that the countdown depends on Pass alone and the test need not
    // really wait ten seconds.
    time_SetSource(&TEST_CLOCK);
    struct {
        // The two cases that fall back to 800 come before the one that keeps 1024, since each
        // round expects to start at 800.
        const char* answer;   // null: none
        int width;
    } cases[] = {{"QUERY_NO", 800}, {nullptr, 800}, {"QUERY_YES", 1024}};
    for (const auto& row : cases) {
        program.Click("OPEN_OPTIONS");
        auto& list = program.Find<_ComboWnd>("RESOLUTION")->GetList();
        int item = 0;
        while (item < list.GetItemCount() && !list.GetItemText(item).starts_with("1024x768")) ++item;
        // Choose does not scroll, so the entry has to be near the top of the list. This also stops
        // the test when a longer list has no such entry.
        ASSERT_LT(item, 8);
        Choose(program, "RESOLUTION", item);
        program.Click("ACCEPT");
        // While the question is open the display already runs at the new size, but the setting
        // keeps the old one. A program that ends now would start again with 800.
        EXPECT_EQ(scr_Main.width, 1024);
        EXPECT_EQ(cfg_Settings.video_width, 800);
        ASSERT_TRUE(program.Find("QUERY_WINDOW")->IsVisible());
        if (row.answer) {
            program.Click(row.answer);
        } else {
            // 9.9 seconds leave the question open and 0.2 more, 10.1 in all, close it. That pins
            // the limit to about ten seconds without depending on the exact tick.
            Pass(9900);
            program.Tick();
            EXPECT_TRUE(program.Find("QUERY_WINDOW")->IsVisible());
            Pass(200);
            program.Tick();
            EXPECT_TRUE(program.Find("ERROR_WINDOW")->IsVisible());
            // Closes the message that the time ran out, which would otherwise cover the page and
            // take the next click.
            program.Key(KEY_ENTER);
        }
        EXPECT_EQ(scr_Main.width, row.width);
        EXPECT_EQ(cfg_Settings.video_width, row.width);
        // After a refusal the page is still open, and after QUERY_YES it is gone. Both ways must
        // end in the front end, where the next round begins.
        if (program.Screen() == "OPTIONS") program.Click("BACK");
        EXPECT_EQ(program.Screen(), "STARTUP");
    }
    // The source is global. Left in place, it would stop the clock for the tests that follow.
    time_SetSource(nullptr);
}

TEST_F(Options, AMissionThatEndsBeforeTheAnswerTakesTheNewResolutionAlong) {
    MenuProgram program(800, 600);
    program.ChooseMission();
    program.ComeIn();
    program.Key(KEY_ESCAPE);
    program.Click("OPEN_OPTIONS");
    auto& list = program.Find<_ComboWnd>("RESOLUTION")->GetList();
    int item = 0;
    while (item < list.GetItemCount() - 1 && !list.GetItemText(item).starts_with("1024x768")) ++item;
    Choose(program, "RESOLUTION", item);
    program.Click("OPT_ACCEPT");
    ASSERT_EQ(scr_Main.width, 1024);
    // The question is still unanswered here. Nobody can confirm the new size any more, so it
    // counts as refused: the old size returns and the options wait for nothing.
    mainmenu_EndMission();
    EXPECT_EQ(scr_Main.width, 800);
    EXPECT_EQ(options_Mode, OPTIONS_IDLE);
}

TEST_F(Options, AntialiasingThatIsNotKeptIsNotShownEither) {
    MenuProgram program(800, 600);
    program.Click("OPEN_OPTIONS");
    const auto& list = program.Find<_ComboWnd>("ANTIALIAS")->GetList();
    ASSERT_GE(list.GetItemCount(), 2);
    EXPECT_EQ(list.GetItemText(1), "2 samples");
    Choose(program, "ANTIALIAS", 1);
    program.Click("ACCEPT");
    // Antialiasing is tried out like a resolution: it is in effect while the question is open and
    // falls back to 0 on QUERY_NO. The list must then show what is in effect, not what was picked.
    EXPECT_EQ(gfx_Manager.aaMode, 1);
    program.Click("QUERY_NO");
    EXPECT_EQ(gfx_Manager.aaMode, 0);
    EXPECT_EQ(list.GetSelectedValue(), 0);

    Choose(program, "ANTIALIAS", 1);
    // The defaults replace a choice that was not accepted yet. The next ACCEPT therefore has
    // nothing to try out and leads to STARTUP without a question.
    program.Click("VIDEODEFAULT");   // without it
    EXPECT_EQ(list.GetSelectedValue(), 0);
    program.Click("ACCEPT");
    EXPECT_EQ(program.Screen(), "STARTUP");
    EXPECT_EQ(cfg_Settings.antialias_mode, 0);
}

TEST_F(Options, TheUpdateProgramStartsBesideThisOneWhichEnds) {
    ProblemLog problems;
    const std::string update = process_ProgramFolder() + "/update.exe", output = "$$TMPEXE.$$";
    // The test waits for this file to fill, so one left by an earlier run would end the wait at
    // once with old text.
    std::filesystem::remove(output);
    DiskFirst diskFirst;
    // A screen with a single button that sends the UPDATE message, so the test does not depend on
    // where the menus offer it.
    file_Replace("update.mnu", test_Screen("NEWS", test_Window("BUTTON", "UPDATE", {0, 0, 100, 100},
                                                               "<ACTION TYPE=APPMSG>UPDATE</ACTION>")));
    MenuProgram program;
    mnu_Menu->LoadScreenFile("update.mnu");
    mnu_Menu->ActivateScreen("NEWS", PUSH_HISTORY);
    program.Click("UPDATE");
    // Without an update program the click must be harmless: the menu goes on and one problem is
    // reported.
    EXPECT_EQ(program.State(), "MainMenu");
    EXPECT_EQ(problems.Lines().size(), 1u);   // there is none

    // A script that prints its arguments takes the place of the update program, so the output
    // shows how it was called.
    file_Replace(update, "#!/bin/sh\necho \"$@\"\n");
    // A file that was just written is not executable, and starting it would fail without this.
    std::filesystem::permissions(update, std::filesystem::perms::owner_all);
    program.Click("UPDATE");
    EXPECT_EQ(program.State(), "");
    while (std::filesystem::file_size(output) == 0) std::this_thread::sleep_for(std::chrono::milliseconds(1));
    Bytes printed;
    file_ReadDiskAll(output, &printed);
    // Only the end is compared, as the arguments before it are not what this test is about.
    EXPECT_TRUE(std::string(printed.begin(), printed.end()).ends_with(" /force /log /run\n"));
    // The script must go too: a later run expects its first click to find no update program.
    for (const std::string& file : {update, output, std::string("update.mnu")}) std::filesystem::remove(file);
}

static bool HasKeyFor(MenuProgram& program, std::string_view action) {
    program.Click("OPEN_OPTIONS");
    OpenTab(program, "RADIO_TAB_CONTROLS");
    const auto* table = program.Find<_TableWnd>("CONTROL_MAPPING");
    bool has = false;
    for (int row = 0; row < table->GetRowCount(); ++row) has |= table->GetCellText(row, 1) == action;
    // Leaves the options without storing anything, so the function can be called again on the same
    // program.
    program.Key(KEY_ESCAPE);
    return has;
}

TEST_F(Options, AnExpansionsSmokeGrenadesHaveAKey) {
    // The temporary program lives until the end of this statement. It is gone before the expansion
    // is written and the next program starts with it.
    EXPECT_FALSE(HasKeyFor(*std::make_unique<MenuProgram>(), "Smoke grenade"));
    std::filesystem::create_directories("expansion/smoke");
    std::string_view weapons = "weapon WPN_SMOKE\r\ncategory 6\r\nend\r\n";
    // The folder's name is the one given to MenuProgram below. Its archive brings a weapon table
    // with WPN_SMOKE alone, so a key for smoke grenades appears, and none for the flashbang, which
    // that table lacks.
    file_Replace("expansion/smoke/smoke.pff", pff_Build({{"weapon.def", Bytes(weapons.begin(), weapons.end())}}));
    MenuProgram program(0, 0, "smoke");
    EXPECT_TRUE(HasKeyFor(program, "Smoke grenade"));
    EXPECT_FALSE(HasKeyFor(program, "Flashbang"));
    std::filesystem::remove_all("expansion/smoke");
}

// A tip that was shown twice is known.
TEST_F(Options, WhoWantsToSeesTheTipsAgain) {
    MenuProgram program;
    for (bool wants : {false, true}) {
        // Set again in each round: sixteen known tips. ACCEPT alone must leave the bits as they
        // are, and with TIPS_AGAIN it clears them.
        profile_Current()->tipsKnown = 0xFFFF;
        program.Click("OPEN_OPTIONS");
        OpenTab(program, "RADIO_TAB_GAME");
        if (wants) program.Click("TIPS_AGAIN");
        program.Click("ACCEPT");
        EXPECT_EQ(profile_Current()->tipsKnown, wants ? 0 : 0xFFFF);
    }
}

// Opens the list of missions, copies the titles before the screen closes, and goes back to where
// it began. The order is kept, so two results can be compared as a whole.
static std::vector<std::string> Missions(MenuProgram& program) {
    program.Click("PLAY_ALONE");
    auto* list = program.Find<_ListWnd>("IA_LIST");
    std::vector<std::string> titles;
    for (int i = 0; i < list->GetItemCount(); ++i) titles.emplace_back(list->GetItemText(i));
    program.Key(KEY_ESCAPE);
    return titles;
}

TEST_F(Options, AnExpansionBringsItsMissionsAndKeepsItsOwnLoadouts) {
    ProblemLog problems;
    test_InstallDawn();
    // A loadout from an earlier run would be loaded with the expansion and spoil the comparisons
    // below.
    std::filesystem::remove("expansion/dawn/weapon.sav");
    MenuProgram program;
    const std::vector<std::string> own = Missions(program);
    ASSERT_EQ(std::ranges::count(own, "Dawn Patrol"), 0);
    // Marks the loadout of the game without an expansion. It is not saved here: the change of
    // expansion has to do that, or the scout rifle would be lost by the time it is looked for
    // again.
    profile_CurrentLoadout()->singlePlayer = loadout_Pack({{"WPN_SCOUT"}});

    auto choose = [&](int row, const char* folder) {
        program.Click("OPEN_OPTIONS");
        program.Click("RADIO_TAB_MODS");
        program.Click(program.InRow("AVAIL_LIST", row));
        program.Click("ACCEPT");
        // The change is carried out after the page has closed, so the program gets two ticks
        // before its result is checked.
        program.Tick(2);
        EXPECT_EQ(program.Screen(), "STARTUP");
        EXPECT_EQ(game_Start.expansion, folder);
    };
    choose(1, "dawn");
    std::vector<std::string> now = Missions(program);
    EXPECT_EQ(now.size(), own.size() + 1);
    EXPECT_EQ(std::ranges::count(now, "Dawn Patrol"), 1);
    // The expansion must not inherit the loadout. It gets a mark of its own, which has to survive
    // the way back and forth.
    EXPECT_NE(profile_CurrentLoadout()->singlePlayer, loadout_Pack({{"WPN_SCOUT"}}));
    profile_CurrentLoadout()->singlePlayer = loadout_Pack({{"WPN_PISTOL"}});
    size_t items = itm_Defs.size();

    choose(0, "");
    EXPECT_EQ(Missions(program), own);
    // The item definitions must not pile up when the expansion changes: they are replaced, not
    // added.
    EXPECT_EQ(itm_Defs.size(), items);
    EXPECT_EQ(profile_CurrentLoadout()->singlePlayer, loadout_Pack({{"WPN_SCOUT"}}));
    choose(1, "dawn");
    EXPECT_EQ(profile_CurrentLoadout()->singlePlayer, loadout_Pack({{"WPN_PISTOL"}}));
    EXPECT_EQ(problems.Lines(), std::vector<std::string>{});
    std::filesystem::remove_all("expansion/dawn");
    std::filesystem::remove("weapon.sav");
}
