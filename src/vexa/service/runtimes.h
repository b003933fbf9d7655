// When a worker's last run began and how long it took: what the gateway lookup and the ping manager tell their owners.
// The game itself reads none of this.
#pragma once
#include "platform/system/timer.h"
#include <atomic>

// Milliseconds. A worker may end the run while the owner reads.
struct VexaRunTimes {
    std::atomic<uint32_t> started = 0, lastChange = 0;   // ticks
    std::atomic<uint32_t> lastDuration = 0;              // 0 while it runs

    void Begin() {
        started = lastChange = time_TickMs();
        lastDuration = 0;
    }
    void End() {
        lastChange = time_TickMs();
        lastDuration = lastChange - started;
    }
};
