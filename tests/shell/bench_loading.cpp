// From one mission to the next, loading screen and all.
#include "support/game.h"
#include <benchmark/benchmark.h>

static void MissionLoad(benchmark::State& state) {
    PlayedGame game;
    for (auto _ : state) game.Restart();
}
BENCHMARK(MissionLoad)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(5);
