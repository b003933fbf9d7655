#include "vexa/system/random.h"
#include "platform/system/timer.h"

uint32_t VexaRand::SeedFromTime() {
    uint64_t cycles = time_CycleCounter();
    Init(time_TickMs() + static_cast<uint32_t>(cycles >> 32) + static_cast<uint32_t>(cycles));
    return state;
}

int VexaRand::Range(int low, int high) {
    if (low >= high) return low;
    return static_cast<int>(low + Next() % (int64_t{high} - low + 1));
}
