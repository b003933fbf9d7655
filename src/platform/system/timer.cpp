/*
 * Runs one callback at a steady pace on a thread of its own, and tells the time through a source
 * that can be exchanged. The callback thread keeps to steady_clock and the cycle counter to its
 * own, so a new source changes neither. Starting a timer first stops the one before.
 */
#include "platform/system/timer.h"
#include <algorithm>
#include <atomic>
#include <chrono>
#include <condition_variable>
#include <cstdlib>
#include <ctime>
#include <mutex>
#include <system_error>
#include <thread>
#if defined(__x86_64__) || defined(__i386__)
#include <x86intrin.h>
#endif

static struct {
    std::thread thread;
    std::mutex lock;
    std::condition_variable wake;
    bool stop = false;
} timer;

// The wait returns false when the time is up and true once stop is set. The lock is open during
// the callback, which must not call timer_Stop itself: a thread cannot join itself.
static void Run(int milliseconds, void (*callback)()) {
    using Clock = std::chrono::steady_clock;
    auto step = std::chrono::milliseconds(milliseconds);
    auto due = Clock::now() + step;
    std::unique_lock guard(timer.lock);
    while (!timer.wake.wait_until(guard, due, [] { return timer.stop; })) {
        guard.unlock();
        callback();
        guard.lock();
        // With a step of 10 and due 100, a callback done at 105 is next due at 110; one done at
        // 125 runs again at once, and the missed turn is dropped.
        due = std::max(due + step, Clock::now());
    }
}

bool timer_Start(int milliseconds, void (*callback)()) {
    // A fatal error leaves through exit(): the callback must not outlive what it uses.
    static const bool ended = std::atexit(timer_Stop) == 0;
    timer_Stop();
    // timer_Stop leaves this set. No thread is running here, so it needs no lock.
    timer.stop = !ended;
    try {
        timer.thread = std::thread(Run, milliseconds, callback);
    } catch (const std::system_error&) {
        return false;
    }
    return true;
}

void timer_Stop() {
    if (!timer.thread.joinable()) return;
    {
        std::lock_guard guard(timer.lock);
        // Set under the lock, or the thread could check it, miss the wake-up and sleep on.
        timer.stop = true;
    }
    timer.wake.notify_all();
    timer.thread.join();
}

static uint64_t SystemMicroseconds() {
    timespec now;
    // Counts from the start of the machine, time in suspend included.
    clock_gettime(CLOCK_BOOTTIME, &now);
    return static_cast<uint64_t>(now.tv_sec) * 1000000 + static_cast<uint64_t>(now.tv_nsec) / 1000;
}
static void SystemSleep(int milliseconds) { std::this_thread::sleep_for(std::chrono::milliseconds(milliseconds)); }
static constexpr TimeSource SYSTEM_TIME = {SystemMicroseconds, SystemSleep};

static std::atomic<const TimeSource*> timeSource = &SYSTEM_TIME;

// Only the pointer is kept: the source must live until another replaces it. Null brings back the
// system's time.
void time_SetSource(const TimeSource* source) { timeSource = source ? source : &SYSTEM_TIME; }
uint64_t time_Microseconds() { return timeSource.load()->microseconds(); }
// Wraps after 2^32 ms, about 49.7 days; compare by unsigned difference.
uint32_t time_TickMs() { return static_cast<uint32_t>(time_Microseconds() / 1000); }
void time_Sleep(int milliseconds) { timeSource.load()->sleep(milliseconds); }

uint64_t time_CycleCounter() {
#if defined(__x86_64__) || defined(__i386__)
    return __rdtsc();
#else
    return static_cast<uint64_t>(std::chrono::steady_clock::now().time_since_epoch().count());
#endif
}
