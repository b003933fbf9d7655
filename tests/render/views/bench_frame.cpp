// Whole frames of the running game at 1024 x 768, with the settings of a first start: on the real device, and without
// its drawing, which leaves the program's own work.
#include "gfx/ghw/frame/scene.h"
#include "platform/gpu/gpu.h"
#include "shell/loop/gameloop.h"
#include "support/game.h"
#include "support/gpu/muted_gpu.h"
#include <benchmark/benchmark.h>
#include <optional>

struct FramePlace {
    float x, y, heading;
};
// LANDING: where one starts.
static constexpr FramePlace LANDING{0, 0, -1}, VILLAGE{-44, -44, 70}, HOUSE{-40, -4, 150}, MEADOW{20, -70, 310},
    WOOD{-165, -112, 120};

static void GameFrame(benchmark::State& state, FramePlace place, bool drawing) {
    std::optional<MutedGpu> muted;
    if (!drawing) muted.emplace();
    PlayedGame game("island.bms", 1024, 768, true);
    if (!game.ok) return state.SkipWithError("the game does not start");
    if (place.heading >= 0) game.Place(place.x, place.y, place.heading);
    game.Play(30);
    for (int i = 0; i < 10; ++i) Sniper_Draw();
    uint32_t pixel;
    GpuRect corner{0, 0, 1, 1};
    for (auto _ : state) {
        state.PauseTiming();
        game.Play(1);
        state.ResumeTiming();
        Sniper_Draw();
        if (drawing) Ghw::ReadBackBuffer(&corner, &pixel, 1, 1);   // waits until all is drawn
    }
    state.counters["fps"] = benchmark::Counter(static_cast<double>(state.iterations()), benchmark::Counter::kIsRate);
}
#define FRAME(name, place)                                                                                             \
    BENCHMARK_CAPTURE(GameFrame, name, place, true)                                                                    \
        ->Unit(benchmark::kMillisecond)                                                                                \
        ->MeasureProcessCPUTime()                                                                                      \
        ->UseRealTime();                                                                                               \
    BENCHMARK_CAPTURE(GameFrame, name##_without_drawing, place, false)->Unit(benchmark::kMillisecond)->UseRealTime()
FRAME(landing, LANDING);
FRAME(village, VILLAGE);
FRAME(house, HOUSE);
FRAME(meadow, MEADOW);
FRAME(wood, WOOD);
