#include "vexa/system/mutex.h"
#include "platform/system/timer.h"
#include <algorithm>
#include <chrono>

int VexaMutex::Lock(int milliseconds) {
    if (mutex_.try_lock()) return 0;
    uint32_t start = time_TickMs();
    if (milliseconds < 0)
        mutex_.lock();
    else if (!mutex_.try_lock_for(std::chrono::milliseconds(milliseconds)))
        return -1;
    longestWait_ = std::max<uint32_t>(longestWait_, time_TickMs() - start);
    return 0;
}
