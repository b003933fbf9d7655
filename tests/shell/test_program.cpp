// The program as main() runs it, without a window and in a time of the test's own: seconds take milliseconds.
#include "core/input/keyboard.h"
#include "missions/load/records.h"
#include "shell/game/game.h"
#include "shell/loop/gameloop.h"
#include "shell/menus/menus.h"
#include "shell/start/startup.h"
#include "shell/start/switches.h"
#include "support/support.h"
#include <filesystem>
#include <gtest/gtest.h>

namespace fs = std::filesystem;

static constexpr uint64_t SECOND = 16000;

static struct {
    uint64_t now, leaveAt;
    std::vector<std::string> states;
    std::string mission;
    int ticks;
} run;

static void Sleep(int milliseconds) {
    run.now += static_cast<uint64_t>(milliseconds) * 16;
    ProgramState* state = state_GetCurrent();
    if (run.states.empty() || run.states.back() != state->name) run.states.push_back(state->name);
    if (state != &loop_State) return;
    run.mission = mission_Header.name;
    run.ticks = game_TickCount;
    if (run.now >= run.leaveAt) key_OnKey({.code = KEY_ESCAPE, .down = true});
}

class ProgramTest : public testing::Test {
protected:
    void SetUp() override {
        fs::remove("tarnwatch.pff");
        fs::create_symlink(BUILT_CONTENT_DIR "/tarnwatch.pff", "tarnwatch.pff");
        main_Switches = {};
        state_SetClock(&clock_);
    }
    void TearDown() override {
        state_SetClock(nullptr);
        key_OnKey({.code = KEY_ESCAPE});
        key_FlushEvents();
    }
    static void Run(uint64_t seconds) {
        run = {.now = SECOND, .leaveAt = SECOND + seconds * SECOND};
        key_OnKey({.code = KEY_ESCAPE});
        main_Run();
    }
    static constexpr StateClock clock_ = {[] { return run.now; }, Sleep};
};

TEST_F(ProgramTest, ItRunsTheStarterMissionAndBack) {
    ProblemLog problems;
    Run(5);
    EXPECT_EQ(run.states, (std::vector<std::string>{"MainMenu", "Game Loop", "Post Menu", "MainMenu"}));
    EXPECT_EQ(run.mission, "Tarn Island");
    EXPECT_NEAR(run.ticks, 5 * 62.5, 10);
    EXPECT_FALSE(problems.Mentions("aborted"));
    EXPECT_TRUE(fs::exists("game.cfg"));
}

TEST_F(ProgramTest, APlaybackEndsWhereItsRecordingEnded) {
    for (const auto& file : fs::directory_iterator("."))
        if (file.path().extension() == ".rcf") fs::remove(file.path());
    main_Switches.record = true;
    Run(3);
    int recorded = run.ticks;
    EXPECT_GT(recorded, 150);
    EXPECT_EQ(game_ExitReason, EXIT_LEFT);

    main_Switches = {};
    main_Switches.playback = "fqrc000.rcf";
    Run(60);   // nobody touches a key
    EXPECT_EQ(run.ticks, recorded);
    EXPECT_EQ(game_ExitReason, EXIT_PLAYBACK_ENDED);
}
