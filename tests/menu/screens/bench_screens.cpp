// What a player waits when they open a screen for the first time: for its page, its lists, its pictures and a frame.
#include "support/program.h"
#include <benchmark/benchmark.h>
#include <chrono>

static void ScreenFirstOpening(benchmark::State& state, const char* button, const char* on = nullptr) {
    for (auto _ : state) {
        MenuProgram program(1024, 768);
        if (on) program.Click(on);
        program.Draw();
        const auto start = std::chrono::steady_clock::now();
        program.Click(button);
        state.SetIterationTime(std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count());
    }
}

// clang-format off
#define SCREEN(name, ...)                                        \
    BENCHMARK_CAPTURE(ScreenFirstOpening, name, __VA_ARGS__)      \
        ->Unit(benchmark::kMillisecond)->UseManualTime()->Iterations(3);
// clang-format on

SCREEN(missions, "PLAY_ALONE")
SCREEN(lan, "OPEN_LAN")
SCREEN(host, "LAN_HOSTGAME", "OPEN_LAN")
SCREEN(player, "OPEN_PLAYER")
SCREEN(arsenal, "OPEN_ITEMS")
SCREEN(options, "OPEN_OPTIONS")
SCREEN(credits, "SHOW_CREDITS")
