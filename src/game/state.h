// The program's states ("MainMenu", "PreMenu", "Game Loop", "Post Menu") and the runner that gives them their time.
// A tick is 16 ms, however many frames are drawn: 62.5 a second.
// The game itself does not call state_PopTo and state_SetClock.
#pragma once
#include <cstdint>
#include <string>

struct ProgramState {
    const char* name;   // up to 32 characters
    void (*enter)() = nullptr;
    int (*tick)() = nullptr;   // not 0 ends the state
    void (*draw)() = nullptr;
    void (*leave)() = nullptr;
    std::string argument = {};   // up to 32 characters, for the state's own use
};

void state_Run(ProgramState* first);      // returns when a state ended and none is queued
void state_SetNext(ProgramState* next);   // null: the program ends. A tick that sees this returns not 0
bool state_IsNextQueued();
ProgramState* state_TakeNext();                // out of the queue, as the runner does; null: none
ProgramState* state_GetCurrent();              // null: the runner does not run
ProgramState* state_PopTo(const char* name);   // queues the last state of that name from the history; null: none
inline constexpr int STATE_HISTORY = 50;

// Switches of the runner.
void state_LockFrameRate(int framesPerSecond);   // 0: none
void state_SetServerPace(bool on);               // sleeps until the next tick is due; a frame follows each
void state_SetOneTickPerFrame(bool on);          // time stands still but for that tick: recording a film
void state_SetSlowDraw();                  // the frame just drawn took its time for a good reason: it does not count
int32_t state_TickFraction();              // how far the frame lies between the last tick and the next: 0 to 1.0, 16.16
void state_ScaleFrameTime(float factor);   // the next frames' time, smoothed as it is

struct FrameStatistics {
    int rate = 0;              // frames a second over the last two seconds
    int least = 0, most = 0;   // the rate that the slowest and the fastest of them would give
    int load = 0;              // percent of the time that was not spent waiting
};
const FrameStatistics& state_FrameStatistics();

// Where the runner's time comes from and how it waits; tests put their own in. Sixteenths of a millisecond.
struct StateClock {
    uint64_t (*now)();
    void (*sleep)(int milliseconds);
};
void state_SetClock(const StateClock* clock);   // null: the system's
