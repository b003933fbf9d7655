#include "game/state.h"
#include "core/log/assert.h"
#include "core/system.h"
#include "game/ticks.h"
#include "platform/system/timer.h"
#include <algorithm>
#include <cstring>
#include <utility>
#include <vector>

// Time is counted in sixteenths of a millisecond.
static constexpr int64_t MS = 16;
static constexpr int64_t LONGEST_FRAME = 500 * MS;   // the game stands still for the rest of it
static constexpr int64_t LONGEST_START = 50 * MS;    // the first frame may have much to prepare
static constexpr int64_t STEP = 4 * MS;
static constexpr int STEPS_PER_TICK = 4;
static_assert(STEP * STEPS_PER_TICK * TICKS_PER_REAL_SECOND == 1000 * MS);
static constexpr int64_t STATISTICS_PERIOD = 2000 * MS;

static uint64_t SystemNow() { return time_Microseconds() * 16 / 1000; }
static constexpr StateClock SYSTEM_CLOCK = {SystemNow, time_Sleep};

static struct {
    const StateClock* clock = &SYSTEM_CLOCK;
    ProgramState* current = nullptr;
    ProgramState* next = nullptr;
    bool queued = false;
    std::vector<ProgramState*> history;

    int lockedRate = 0;
    bool serverPace = false, oneTickPerFrame = false, slowDraw = false;

    uint64_t frameStart = 0;
    int64_t smooth = 0;    // eight times the smoothed frame time
    int64_t unspent = 0;   // less than a step
    int steps = 0;         // since the last tick
    int64_t drawn = 0;     // frames of this state

    struct {
        int64_t time = 0, slept = 0, shortest = 0, longest = 0;
        int frames = 0;
    } count;
    FrameStatistics statistics;
} runner;

void state_SetClock(const StateClock* clock) { runner.clock = clock ? clock : &SYSTEM_CLOCK; }
void state_LockFrameRate(int framesPerSecond) { runner.lockedRate = framesPerSecond; }
void state_SetServerPace(bool on) { runner.serverPace = on; }
void state_SetOneTickPerFrame(bool on) { runner.oneTickPerFrame = on; }
void state_SetSlowDraw() { runner.slowDraw = true; }
void state_ScaleFrameTime(float factor) {
    runner.smooth = static_cast<int64_t>(static_cast<float>(runner.smooth) * factor);
}
int32_t state_TickFraction() {
    if (runner.oneTickPerFrame) return 0x10000;
    return static_cast<int32_t>((runner.steps * STEP + runner.unspent) * 0x10000 / (STEPS_PER_TICK * STEP));
}
const FrameStatistics& state_FrameStatistics() { return runner.statistics; }
ProgramState* state_GetCurrent() { return runner.current; }
bool state_IsNextQueued() { return runner.queued; }

void state_SetNext(ProgramState* next) {
    runner.next = next;
    runner.queued = true;
    if (!next) return;
    if (runner.history.size() == STATE_HISTORY) runner.history.erase(runner.history.begin());
    runner.history.push_back(next);
}

ProgramState* state_TakeNext() { return std::exchange(runner.queued, false) ? runner.next : nullptr; }

ProgramState* state_PopTo(const char* name) {
    for (size_t i = runner.history.size(); i-- > 0;) {
        if (std::strcmp(runner.history[i]->name, name) != 0) continue;
        ProgramState* found = runner.history[i];
        runner.history.resize(i);
        state_SetNext(found);
        return found;
    }
    return nullptr;
}

static void CountFrame(int64_t length, int64_t slept) {
    auto& count = runner.count;
    count.shortest = count.frames ? std::min(count.shortest, length) : length;
    count.longest = count.frames ? std::max(count.longest, length) : length;
    count.time += length;
    count.slept += slept;
    ++count.frames;
    if (count.time < STATISTICS_PERIOD) return;
    auto rate = [](int64_t frames, int64_t time) {
        return static_cast<int>((frames * 1000 * MS + time / 2) / std::max<int64_t>(time, 1));
    };
    runner.statistics = {rate(count.frames, count.time), rate(1, count.longest), rate(1, count.shortest),
                         static_cast<int>(100 - 100 * count.slept / count.time)};
    count = {};
}

// Waits until the frame is as long as the lock wants it, and how long it was. Without a lock a frame still takes a
// millisecond, so that a state that draws nothing leaves the processor alone.
static int64_t WaitForFrame() {
    const StateClock& clock = *runner.clock;
    int64_t wanted = runner.lockedRate > 0 ? 1000 * MS / runner.lockedRate : MS;
    if (runner.serverPace) wanted = (STEPS_PER_TICK - runner.steps) * STEP - runner.unspent;
    uint64_t ready = clock.now();
    auto elapsed = [&] { return static_cast<int64_t>(clock.now() - runner.frameStart); };
    while (elapsed() < wanted) clock.sleep(runner.serverPace ? static_cast<int>((wanted - elapsed()) / MS + 1) : 1);
    uint64_t now = clock.now();
    int64_t length = static_cast<int64_t>(now - runner.frameStart);
    CountFrame(length, static_cast<int64_t>(now - ready));
    runner.frameStart = now;
    return length;
}

// The time that the simulation advances for a frame. Smoothing only moves time from one frame to the next and
// loses none: what a frame does not get stays in the sum.
static int64_t Smoothed(int64_t length) {
    if (runner.slowDraw) {
        runner.slowDraw = false;
        return runner.smooth / 8;
    }
    if (length >= LONGEST_FRAME) return LONGEST_FRAME;
    if (runner.serverPace) return length;
    if (runner.drawn == 0) return length;   // no measure of those to come
    if (runner.drawn == 1) runner.smooth = 8 * std::min(length, LONGEST_START);
    int64_t out = runner.smooth / 8;
    runner.smooth += length - out;
    return out;
}

// Runs the steps that fit into the time; true when the state ended.
static bool Advance(int64_t time) {
    if (runner.oneTickPerFrame) return runner.current->tick && runner.current->tick();
    runner.unspent += time;
    while (runner.unspent >= STEP) {
        runner.unspent -= STEP;
        if (++runner.steps < STEPS_PER_TICK) continue;
        runner.steps = 0;
        if (runner.current->tick && runner.current->tick()) return true;
    }
    return false;
}

static void RunState(ProgramState* state) {
    runner.current = state;
    if (state->enter) state->enter();
    runner.frameStart = runner.clock->now();   // loading is no frame
    runner.smooth = runner.unspent = runner.drawn = 0;
    runner.steps = 0;
    while (!sys_CloseAsked()) {
        int64_t length = WaitForFrame();
        if (Advance(Smoothed(length)) || runner.queued) break;
        if (state->draw) state->draw();
        ++runner.drawn;
    }
    if (state->leave) state->leave();
}

void state_Run(ProgramState* first) {
    ASSERT(!runner.current);
    state_SetNext(first);
    while (runner.queued && runner.next && !sys_CloseAsked()) RunState(state_TakeNext());
    runner.current = runner.next = nullptr;
    runner.queued = false;
    runner.history.clear();
}
