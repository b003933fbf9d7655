#include "vexa/system/thread.h"
#include <system_error>

int VexaThread::Start(Function function, void* argument) {
    Stop();
    if (!function) return -1;
    stop_ = false;
    running_ = true;   // before the thread exists: a Stop that follows at once must find something to wait for
    try {
        thread_ = std::thread([this, function, argument] {
            function(this, argument);
            running_ = false;
        });
    } catch (const std::system_error&) {
        running_ = false;
        return -1;
    }
    return 0;
}

void VexaThread::Stop() {
    stop_ = true;
    if (thread_.joinable()) thread_.join();
}
