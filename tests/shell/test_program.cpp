// The program as main() runs it, without a window and in a time of the test's own: seconds take milliseconds.
#include "core/files/files.h"
#include "core/input/keyboard.h"
#include "core/input/mouse.h"
#include "game/game.h"
#include "game/role.h"
#include "game/settings/switches.h"
#include "input/input.h"
#include "menu/core/gamemenu.h"
#include "menu/ingame.h"
#include "menu/widgets/lists/list.h"
#include "missions/load/records.h"
#include "missions/missiontable.h"
#include "platform/system/process.h"
#include "shell/loop/gameloop.h"
#include "shell/menus/menus.h"
#include "shell/start/startup.h"
#include "support/places.h"
#include "support/support.h"
#include "world/objects/dcb/persondcb.h"
#include <csignal>
#include <filesystem>
#include <gtest/gtest.h>

namespace fs = std::filesystem;

static constexpr uint64_t SECOND = 16000;
static constexpr int PAUSE_AT = 100;   // a tick

static struct {
    uint64_t now, leaveAt;
    std::vector<std::string> states;
    std::string mission;
    int ticks;
    bool walk;
    FixedPose start, place;   // the player's
} run;

// Forward, back, and looking about.
static void Walk() {
    bool forward = run.ticks / 60 % 3 != 2;
    key_OnKey({.code = 'W', .down = forward});
    key_OnKey({.code = 'S', .down = !forward});
    mouse_OnInput({.action = MouseAction::Move, .dx = run.ticks % 7 - 2, .dy = run.ticks % 3 - 1});
}

static void Press(const char* window) { mnu_Menu->FindWindow({}, window)->Press(); }

// Into a mission, and after it out of the program.
static void UseFrontEnd() {
    if (mnu_Menu->IsActiveScreen("POST_MENU")) return Press("OK");
    if (mnu_Menu->IsActiveScreen("STARTUP")) {
        if (main_Switches.playback.empty()) Press(run.ticks ? "EXIT" : "PLAY_ALONE");
        return;
    }
    if (auto* list = mnu_Menu->Find<_ListWnd>({}, "IA_LIST")) list->SelectItemByValue(mlist_Find("island.bms"));
    Press(run.ticks ? "BACK" : "ACCEPT");
}

static void UseInGameMenu() {
    if (run.now >= run.leaveAt)
        Press(mnu_Windows.modal ? "CONFIRM_YES" : "ABORT");
    else if (run.ticks == PAUSE_AT + 40)
        Press("HIDDEN_BACK");
}

static void Sleep(int milliseconds) {
    run.now += static_cast<uint64_t>(milliseconds) * 16;
    ProgramState* state = state_GetCurrent();
    if (run.states.empty() || run.states.back() != state->name) run.states.push_back(state->name);
    if (state == &menus_MainMenu) return UseFrontEnd();
    if (state != &loop_State) return;
    run.mission = mission_Header.name;
    run.ticks = game_TickCount;
    if (player_Local) run.place = player_Local->pose;
    if (run.ticks == 1) run.start = run.place;
    if (!main_Switches.playback.empty()) return;
    if (mainmenu_IsInGameMenuUp()) return UseInGameMenu();
    if (run.ticks == 2) inp_QueueAction(ACTION_RESPAWN);   // without a window no frame asks where to come in
    if (run.walk) Walk();
    bool pause = run.ticks == PAUSE_AT;
    key_OnKey({.code = KEY_ESCAPE, .down = pause || run.now >= run.leaveAt});
}

class ProgramTest : public testing::Test {
protected:
    void SetUp() override {
        test_LinkContent();
        main_Switches = {};
        cfg_Settings = {};
        cfg_Settings.enable_keyboardtips = cfg_Settings.enable_gameplaytips = 0;   // Escape would close a tip first
        cfg_SaveGameCfg();
        state_SetClock(&clock_);
    }
    void TearDown() override {
        state_SetClock(nullptr);
        for (uint8_t key : {uint8_t{KEY_ESCAPE}, uint8_t{'W'}, uint8_t{'S'}}) key_OnKey({.code = key});
        key_FlushEvents();
    }
    static void Run(uint64_t seconds, bool walk = false) {
        run = {.now = SECOND, .leaveAt = SECOND + seconds * SECOND, .walk = walk};
        key_OnKey({.code = KEY_ESCAPE});
        main_Run();
    }
    static constexpr StateClock clock_ = {[] { return run.now; }, Sleep};
};

// Ends in the mission, by a signal. _Exit: nothing but the program itself writes its files out.
static void BeTerminated() {
    static constexpr StateClock clock = {[] { return run.now; },
                                         [](int milliseconds) {
                                             Sleep(milliseconds);
                                             if (run.ticks >= 100) raise(SIGTERM);
                                         }};
    state_SetClock(&clock);
    process_CatchTerminate();
    switches_Read({"/PROFILE", "ended"}, &main_Switches);
    run = {.now = SECOND, .leaveAt = 60 * SECOND};
    main_Run();
    std::_Exit(run.states.back() == loop_State.name ? 7 : 1);
}

TEST_F(ProgramTest, AMatchHistoryIsWholeWhenTheProgramIsTerminated) {
    fs::remove("ended.sph");
    EXPECT_EXIT(BeTerminated(), testing::ExitedWithCode(7), "");
    Bytes file;
    ASSERT_TRUE(file_ReadDiskAll("ended.sph", &file));
    ASSERT_GT(file.size(), 12 * 44u);
    EXPECT_EQ(std::string(file.end() - 8, file.end()), std::string("DNE.\x08\0\0\0", 8));
}

TEST_F(ProgramTest, ItRunsTheStarterMissionAndBack) {
    ProblemLog problems;
    Run(5);
    EXPECT_EQ(run.states, (std::vector<std::string>{"MainMenu", "Game Loop", "Post Menu", "MainMenu"}));
    EXPECT_EQ(run.mission, "Tarn Island");
    EXPECT_NEAR(run.ticks, 5 * 62.5, 10);
    EXPECT_FALSE(problems.Mentions("aborted"));
    EXPECT_TRUE(fs::exists("game.cfg"));
}

TEST_F(ProgramTest, Force30LocksAWindowsFrameRate) {
    main_Switches.force30 = main_Switches.windowed = true;
    Run(5);
    EXPECT_NEAR(state_FrameStatistics().rate, 30, 1);
    state_LockFrameRate(0);
}

TEST_F(ProgramTest, APlaybackEndsWhereItsRecordingEnded) {
    for (const auto& file : fs::directory_iterator("."))
        if (file.path().extension() == ".rcf") fs::remove(file.path());
    main_Switches.record = true;
    Run(5, true);
    int ticks = run.ticks;
    FixedPose place = run.place;
    EXPECT_GT(ticks, 250);
    EXPECT_GT(math_Length(place.position - run.start.position), 2 * FIXED_ONE);
    EXPECT_EQ(game_ExitReason, EXIT_LEFT);

    main_Switches = {};
    main_Switches.playback = "fqrc000.rcf";
    Run(60);   // nobody touches a key
    EXPECT_EQ(run.ticks, ticks);
    EXPECT_EQ(run.place, place);
    EXPECT_EQ(game_ExitReason, EXIT_PLAYBACK_ENDED);
}
