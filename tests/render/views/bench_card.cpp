// What the presets cost on a graphics card, in surfaces of the speed test: the constants by which a first start chooses
// (render/manager/presets.cpp). A software renderer's threads stand in for the card; their processor time is the same
// on a busy machine.
#include "gfx/ghw/machine/adapter.h"
#include "gfx/ghw/machine/speed.h"
#include "render/manager/manager.h"
#include "render/manager/presets.h"
#include "support/bench/frametime.h"
#include "support/game.h"
#include <algorithm>
#include <benchmark/benchmark.h>
#include <ctime>

namespace {

double RenderMilliseconds() {   // of all threads but this one
    double ms = 0;
    for (auto [clock, sign] : {std::pair{CLOCK_PROCESS_CPUTIME_ID, 1}, {CLOCK_THREAD_CPUTIME_ID, -1}}) {
        timespec t;
        clock_gettime(clock, &t);
        ms += sign * (1000.0 * static_cast<double>(t.tv_sec) + 1e-6 * static_cast<double>(t.tv_nsec));
    }
    return ms;
}

struct Place {
    float x, y, heading;
};
constexpr Place PLACES[] = {{-52, -31, 36}, {20, -70, 310}, {-165, -112, 120}, {-178, -140, 55}};

void PresetOnCard(benchmark::State& state) {
    HardwareClass card{};
    card.cpuFast = card.vramLarge = card.tnl = card.shaders = card.shaders2 = card.ps11 = card.ps14 = card.ps20 = true;
    GameSettings settings;
    static_cast<VideoOptions&>(settings) = gfxmgr_PresetFor(card, static_cast<int>(state.range(0)));
    int width = static_cast<int>(state.range(1));
    Ghw::softwarePassesAsCard = true;
    PlayedGame game("island.bms", width, width * 9 / 16, /*firstStart=*/false, settings);
    double frames = 0, worst = 0, quads = 0;
    for (auto _ : state) {
        for (const Place& place : PLACES) {
            game.Place(place.x, place.y, place.heading);
            game.Play(30);
            for (int i = 0; i < 10; ++i) DrawMilliseconds();
            double before = RenderMilliseconds();
            for (int i = 0; i < 20; ++i) DrawMilliseconds();
            double ms = (RenderMilliseconds() - before) / 20;
            frames += ms / std::size(PLACES);
            worst = std::max(worst, ms);
        }
        Ghw::SpeedTest test;
        test.Draw(4, 10'000);
        double before = RenderMilliseconds();
        test.Draw(20, 10'000);
        quads = (RenderMilliseconds() - before) / 20;
    }
    Ghw::softwarePassesAsCard = false;
    double megapixel = quads * 1e6 / (Ghw::SpeedTest::SIDE * Ghw::SpeedTest::SIDE);
    state.counters["frame_megapixels"] = frames / megapixel;
    state.counters["worst_megapixels"] = worst / megapixel;
    state.counters["picture_megapixels"] = width * width * 9 / 16 / 1e6;
}

}   // namespace

BENCHMARK(PresetOnCard)
    ->ArgsProduct({{PRESET_PERFORMANCE, PRESET_DEFAULT, PRESET_QUALITY}, {640, 1920}})
    ->Unit(benchmark::kMillisecond)
    ->Iterations(1);
