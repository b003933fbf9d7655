#include "server/checks/pace.h"
#include "game/ticks.h"
#include "platform/system/timer.h"
#include <algorithm>

void pace_Begin(Pace* pace) { *pace = {.time = time_TickMs(), .tick = game_TickCount}; }

// A busy host ticks more slowly than its guests; one without a clock, as in tests, faster.
static int PassedSince(const Pace& pace) {
    static constexpr uint32_t MOST = 3'600'000;   // more than the way across any map
    uint32_t ticks = std::max(game_TickCount - pace.tick, 0);
    return static_cast<int>(std::min(std::max(time_TickMs() - pace.time, ticks * MS_PER_TICK), MOST));
}

int pace_Left(const Pace& pace) {
    int passed = PassedSince(pace);
    // What is left of a silence is soon forgotten.
    int kept = std::min(pace.left, std::max(PACE_KEPT, pace.left - 2 * passed));
    return kept + passed;
}

void pace_Take(Pace* pace, int cost) {
    *pace = {.left = pace_Left(*pace) - cost, .time = time_TickMs(), .tick = game_TickCount};
}
