// The library's lock. The thread that holds it may take it again: a damaged memory block writes its report while
// the context is locked, and writing allocates.
// The game itself does not call LongestWait.
#pragma once
#include <atomic>
#include <cstdint>
#include <mutex>

class VexaMutex {
public:
    int Lock(int milliseconds = -1);   // -1 waits without limit. 0, or -1: another thread kept it
    void Unlock() { mutex_.unlock(); }
    uint32_t LongestWait() const { return longestWait_; }   // milliseconds

private:
    std::recursive_timed_mutex mutex_;
    std::atomic<uint32_t> longestWait_ = 0;
};

// Holds the lock to the end of the block; none is locked for null.
class VexaLock {
public:
    explicit VexaLock(VexaMutex* mutex) : mutex_(mutex) {
        if (mutex_) mutex_->Lock();
    }
    ~VexaLock() {
        if (mutex_) mutex_->Unlock();
    }
    VexaLock(const VexaLock&) = delete;
    VexaLock& operator=(const VexaLock&) = delete;

private:
    VexaMutex* mutex_;
};
