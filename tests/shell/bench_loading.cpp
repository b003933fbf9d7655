// The loading of missions, loading screen and all.
#include "gfx/ghw/machine/adapter.h"
#include "render/manager/manager.h"
#include "render/manager/presets.h"
#include "support/game.h"
#include <benchmark/benchmark.h>

// From one mission to the next.
static void MissionLoad(benchmark::State& state) {
    PlayedGame game;
    for (auto _ : state) game.Restart();
}
BENCHMARK(MissionLoad)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(5);

// The program's start and its first mission, with each VideoPreset for a graphics card.
static void FirstMissionLoadWithCard(benchmark::State& state) {
    HardwareClass card{};
    card.cpuFast = card.vramLarge = card.tnl = card.shaders = card.shaders2 = card.ps11 = card.ps14 = card.ps20 = true;
    GameSettings settings;
    static_cast<VideoOptions&>(settings) = gfxmgr_PresetFor(card, static_cast<int>(state.range(0)));
    Ghw::softwarePassesAsCard = true;
    for (auto _ : state) PlayedGame("tarn1.bms", 1024, 768, /*firstStart=*/false, settings).Draw();
    Ghw::softwarePassesAsCard = false;
}
BENCHMARK(FirstMissionLoadWithCard)
    ->DenseRange(PRESET_PERFORMANCE, PRESET_QUALITY)
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime()
    ->MeasureProcessCPUTime()
    ->Iterations(3);
