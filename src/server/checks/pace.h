// Nobody does more than a person can in the time that has passed here. What a guest reports costs the time that it
// takes: a way their running (way.h), a shot its weapon's cycle, a magazine its loading (server/fire/). Time that they
// do not use is kept for a second, since reports come unevenly, and all of it while nothing is heard of them: they may
// have run all the while. Of a silence shots keep half a second; more of them wait for each other.
//
// It errs on the side of whoever plays. One who is refused has only to go on: the time since then counts as well.
#pragma once
#include <cstdint>

inline constexpr int PACE_KEPT = 1000;   // milliseconds

struct Pace {
    int32_t left = PACE_KEPT;   // milliseconds that they have not used; below 0 they have yet to pass
    uint32_t time = 0;          // when that was so: of the system ...
    int32_t tick = 0;           // ... and of the game
};
void pace_Begin(Pace* pace);            // now
int pace_Left(const Pace& pace);        // by now
void pace_Take(Pace* pace, int cost);   // whatever is left
