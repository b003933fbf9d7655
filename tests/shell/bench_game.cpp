// Whole frames of the starter mission at 1024 x 768 with the software renderer's drawing, from where a player stands.
#include "gfx/ghw/device/device.h"
#include "render/queue/queue.h"
#include "shell/loop/gameloop.h"
#include "support/game.h"
#include <benchmark/benchmark.h>

static void Watch(benchmark::State& state, float x, float y, float heading) {
    PlayedGame game;
    if (!game.ok) return state.SkipWithError("no game");
    game.SetHour(9.5f);
    game.Place(x, y, heading, 0);
    game.Play(20);
    GpuFenceRef fence;
    Ghw::GetDevice()->CreateFence(&fence);
    for (int i = 0; i < 5; ++i) Sniper_Draw();
    for (auto _ : state) {
        Sniper_Draw();
        fence->Issue();
        while (fence->Poll() == GPU_NOT_YET) {}
    }
    state.counters["frames"] = benchmark::Counter(static_cast<double>(state.iterations()), benchmark::Counter::kIsRate);
    state.counters["draws"] = RenderQueue::GetStat(2);
    state.counters["triangles"] = RenderQueue::GetStat(1);
}
static void GameLanding(benchmark::State& state) { Watch(state, -150, -104, 37); }
static void GameVillage(benchmark::State& state) { Watch(state, -75, -60, 40); }
static void GameHouse(benchmark::State& state) { Watch(state, -40, -4, 150); }
BENCHMARK(GameLanding)->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime()->UseRealTime();
BENCHMARK(GameVillage)->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime()->UseRealTime();
BENCHMARK(GameHouse)->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime()->UseRealTime();
