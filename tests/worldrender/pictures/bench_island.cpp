// Whole frames of ground, sky and water at 1024 x 768, while the camera turns on the spot.
#include "island_scene.h"
#include <benchmark/benchmark.h>

static void IslandFrame(benchmark::State& state, const Eye& eye) {
    IslandScene scene;
    if (!scene.ok) return state.SkipWithError("no graphics device");
    scene.SetHour(10);
    Eye at = eye;
    uint32_t pixel;
    GpuRect corner{0, 0, 1, 1};
    for (auto _ : state) {
        at.heading += 0.5f;
        env_Tick();
        scene.Draw(scene.Look(at));
        Ghw::ReadBackBuffer(&corner, &pixel, 1, 1);   // waits until all is drawn
    }
    state.counters["fps"] = benchmark::Counter(static_cast<double>(state.iterations()), benchmark::Counter::kIsRate);
}
static void IslandHill(benchmark::State& state) { IslandFrame(state, {152, 152, 2, 215, -8}); }
static void IslandBeach(benchmark::State& state) { IslandFrame(state, {-165, -118, 1.7f, 40, 3}); }
BENCHMARK(IslandHill)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(IslandBeach)->Unit(benchmark::kMillisecond)->UseRealTime();
