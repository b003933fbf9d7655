// The states of the program, and how often they tick.
#include "game/state.h"
#include <gtest/gtest.h>
#include <string>

// A clock that only moves when somebody sleeps or draws.
static uint64_t now;
static constexpr StateClock CLOCK = {[] { return now; }, [](int ms) { now += static_cast<uint64_t>(ms) * 16; }};
static constexpr uint64_t SECOND = 16000;

static struct {
    int ticks, draws;
    uint64_t drawTime, end;
    std::string calls;
} seen;

class StateTest : public testing::Test {
protected:
    void SetUp() override {
        now = 1000;
        seen = {};
        state_SetClock(&CLOCK);
    }
    void TearDown() override {
        state_SetClock(nullptr);
        state_LockFrameRate(0);
    }
};

static int CountTick() {
    ++seen.ticks;
    return now >= seen.end;
}
static void SlowDraw() {
    ++seen.draws;
    now += seen.drawTime;
}

TEST_F(StateTest, TicksPerSecondDoNotDependOnTheFrameRate) {
    for (int rate : {30, 60, 200}) {
        SCOPED_TRACE(rate);
        seen = {.drawTime = SECOND / static_cast<uint64_t>(rate), .end = now + 20 * SECOND};
        ProgramState state = {"Game Loop", nullptr, CountTick, SlowDraw};
        state_Run(&state);
        EXPECT_NEAR(seen.ticks / 20.0, 62.5, 0.3);
        EXPECT_NEAR(seen.draws / 20.0, rate, 1);
        EXPECT_NEAR(state_FrameStatistics().rate, rate, 1);
    }
}

TEST_F(StateTest, ASingleLongFrameCostsNoMoreThanHalfASecond) {
    seen = {.drawTime = SECOND / 50, .end = now + 20 * SECOND};
    ProgramState state = {"Game Loop", nullptr, CountTick, [] {
                              SlowDraw();
                              if (seen.draws == 100) now += 5 * SECOND;   // the disk was asleep
                          }};
    state_Run(&state);
    EXPECT_NEAR(seen.ticks, 15.5 * 62.5, 10);
}

TEST_F(StateTest, AFrameRateLockHolds) {
    state_LockFrameRate(30);
    seen = {.drawTime = 16, .end = now + 10 * SECOND};
    ProgramState state = {"Game Loop", nullptr, CountTick, SlowDraw};
    state_Run(&state);
    EXPECT_NEAR(seen.draws / 10.0, 30, 1);
    EXPECT_NEAR(seen.ticks / 10.0, 62.5, 0.6);
}

static ProgramState* after;
static ProgramState first = {"first", [] { seen.calls += "enter1 "; },
                             [] {
                                 seen.calls += "tick1 ";
                                 state_SetNext(after);
                                 return 1;
                             },
                             [] { seen.calls += "draw1 "; }, [] { seen.calls += "leave1 "; }};

TEST_F(StateTest, ATransitionSkipsTheDrawAndEndsWhereNothingIsQueued) {
    static ProgramState second = {"second", [] { seen.calls += "enter2 "; }, [] { return 1; }, nullptr,
                                  [] { seen.calls += "leave2"; }};
    after = &second;
    state_Run(&first);
    EXPECT_EQ(seen.calls.substr(seen.calls.find("tick1")), "tick1 leave1 enter2 leave2");
    EXPECT_EQ(state_GetCurrent(), nullptr);
}

TEST_F(StateTest, PopToReturnsToANamedState) {
    static int visits;
    visits = 0;
    static ProgramState game = {"game", nullptr, [] {
                                    state_PopTo("first");
                                    return 1;
                                }};
    static ProgramState menu = {"first", nullptr, [] {
                                    if (++visits == 1) state_SetNext(&game);
                                    return 1;
                                }};
    state_Run(&menu);
    EXPECT_EQ(visits, 2);
    EXPECT_EQ(state_PopTo("nowhere"), nullptr);
}
