// Time in the game: the length of a tick and the three tick counters.
// The game loop (shell/loop) sets the counters to 0 when a mission starts and advances them at the end of each tick.
#pragma once
#include "core/math/fixed.h"
#include <cstdint>

// A tick lasts 16 ms, so 62.5 pass in a real second. Files, rules and clocks count a second as 62 whole ticks.
inline constexpr int TICKS_PER_SECOND = 62;
inline constexpr int TICKS_PER_MINUTE = 60 * TICKS_PER_SECOND;
inline constexpr int MS_PER_TICK = 16;
inline constexpr double TICKS_PER_REAL_SECOND = 62.5;
inline constexpr Angle DEGREE_PER_SECOND = ANGLE_DEGREE / TICKS_PER_SECOND;   // a tick

extern int32_t game_TickCount;    // "now": every tick of the game loop. Time stamps in objects are of this counter
extern int32_t game_WorldTicks;   // not while paused: for what takes turns, and what must stand still in a pause
extern int32_t game_StepTicks;    // nor in pause-step mode
