// For benchmarks of whole frames.
#pragma once
#include "gfx/ghw/device/device.h"
#include "shell/loop/gameloop.h"
#include <chrono>
#include <thread>

// Draws one, and waits until the device has finished it.
inline double DrawMilliseconds() {
    auto start = std::chrono::steady_clock::now();
    Sniper_Draw();
    Ghw::IssueGpuFence();
    while (!Ghw::WaitForGpu()) std::this_thread::sleep_for(std::chrono::microseconds(20));   // no processor time
    return std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count();
}
