// The periodic timer and the clocks that <chrono> has no name for.
// The game itself does not call time_SetSource.
#pragma once
#include <cstdint>

// Calls back every `milliseconds` on a thread of its own. Calls never overlap; one that comes late is not repeated.
bool timer_Start(int milliseconds, void (*callback)());
void timer_Stop();   // waits for a running call; not to be called from the callback

uint32_t time_TickMs();         // milliseconds since the machine started; wraps: compare differences
uint64_t time_Microseconds();   // of the same clock
void time_Sleep(int milliseconds);
uint64_t time_CycleCounter();   // the processor's

// Where the three above come from; tests put their own in. A loop that waits has to sleep here, or a test's clock would
// stand still for ever.
struct TimeSource {
    uint64_t (*microseconds)();
    void (*sleep)(int milliseconds);
};
void time_SetSource(const TimeSource* source);   // null: the system's
