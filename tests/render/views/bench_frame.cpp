// Whole frames of the running game at 1280 x 720, with the settings of a first start: on the real device, and without
// its drawing, which leaves the program's own work. Each frame is finished before the next begins.
#include "game/actions/actions.h"
#include "game/game.h"
#include "gfx/ghw/device/device.h"
#include "hud/map/map.h"
#include "hud/overlays/blips.h"
#include "shell/loop/gameloop.h"
#include "support/bench/frametime.h"
#include "support/game.h"
#include "support/gpu/muted_gpu.h"
#include "world/objects/dcb/pools.h"
#include <algorithm>
#include <benchmark/benchmark.h>
#include <chrono>
#include <ctime>
#include <optional>
#include <thread>

namespace {

constexpr int FRAMES = 300;   // always the same ones: guards walk, and so may the player

struct Scene {
    void (*set)(PlayedGame& game);
    bool running = false;
};
constexpr Scene landing{[](PlayedGame&) {}};
constexpr Scene village{[](PlayedGame& game) { game.Place(-52, -31, 36); }};
constexpr Scene house{[](PlayedGame& game) { game.Place(-40, -4, 150); }};
constexpr Scene meadow{[](PlayedGame& game) { game.Place(20, -70, 310); }};
constexpr Scene wood{[](PlayedGame& game) { game.Place(-165, -112, 120); }};
constexpr Scene shore{[](PlayedGame& game) { game.Place(-178, -140, 55, -4); }};
constexpr Scene room{[](PlayedGame& game) { game.PlaceAt(200, -1.9f, -2.4f, 40); }};
constexpr Scene night{[](PlayedGame& game) { game.SetHour(23), game.Place(-52, -31, 36); }};
constexpr Scene run{[](PlayedGame& game) { game.Place(-75, -60, 40); }, true};   // new ground and plants on the way

// What the HUD and the map cost is what these two differ from `village`.
constexpr Scene no_hud{[](PlayedGame& game) {
    village.set(game);
    hud_SetDisplayFlags(0);
}};
constexpr Scene full_map{[](PlayedGame& game) {
    village.set(game);
    game_Options.map_view = MAP_FULL_SCREEN;
    for (int n = 0; MapBlip & blip : mapBlips) {
        int pool = n < BLIPS_MAIN ? POOL_PEOPLE : POOL_STATIC;
        bool fixed = n >= BLIPS_MAIN + BLIPS_SECOND;
        blip = {.handle = dcb_HandleOf(dcb_GetObject(pool, n % dcb_GetCount(pool))),
                .kind = static_cast<uint8_t>(n % 30),
                .flags = fixed ? uint8_t{BLIP_FIXED} : uint8_t{0},
                .position = {(n % 40 - 20) * 30 * FIXED_ONE, (n / 40 - 22) * 60 * FIXED_ONE, 0},
                .colour = mapColours[n % 14],
                .life = 2000};
        ++n;
    }
}};

double ProcessorMilliseconds(clockid_t clock) {
    timespec t;
    clock_gettime(clock, &t);
    return 1000.0 * static_cast<double>(t.tv_sec) + 1e-6 * static_cast<double>(t.tv_nsec);
}

void GameFrame(benchmark::State& state, Scene scene, bool drawing) {
    const GameSettings& settings = test_FirstSettings();
    std::optional<MutedGpu> muted;
    if (!drawing) muted.emplace();
    PlayedGame game("island.bms", 1280, 720, /*firstStart=*/false, settings);
    if (!game.ok) return state.SkipWithError("the game does not start");
    scene.set(game);
    game.Play(30);
    for (int i = 0; i < 10; ++i) Sniper_Draw();
    std::vector<double> times, own, all;
    for (auto _ : state) {
        state.PauseTiming();
        if (scene.running)
            game.Press(ACTION_FORWARD);
        else
            game.Play(1);
        state.ResumeTiming();
        double ownBefore = ProcessorMilliseconds(CLOCK_THREAD_CPUTIME_ID),
               allBefore = ProcessorMilliseconds(CLOCK_PROCESS_CPUTIME_ID);
        times.push_back(DrawMilliseconds());
        own.push_back(ProcessorMilliseconds(CLOCK_THREAD_CPUTIME_ID) - ownBefore);
        all.push_back(ProcessorMilliseconds(CLOCK_PROCESS_CPUTIME_ID) - allBefore);
    }
    for (auto* list : {&times, &own, &all}) std::ranges::sort(*list);
    // On a busy machine only the processor time and the quickest frames say something about the program.
    state.counters["cpu_ms"] = all[FRAMES / 2];
    state.counters["main_thread_ms"] = own[FRAMES / 2];
    state.counters["p5_ms"] = times[FRAMES * 5 / 100];
    state.counters["fps"] = benchmark::Counter(FRAMES, benchmark::Counter::kIsRate);
    state.counters["p95_ms"] = times[FRAMES * 95 / 100];
    state.counters["worst_ms"] = times.back();
}

// What the HUD adds: the same frame with and without it, in turns, so that other work on the machine falls on both.
// Medians of the differences, in time and in the processor time of all threads.
void GameFrameHud(benchmark::State& state) {
    PlayedGame game("island.bms", 1280, 720, /*firstStart=*/false, test_FirstSettings());
    if (!game.ok) return state.SkipWithError("the game does not start");
    village.set(game);
    game.Play(30);
    auto draw = [](uint32_t flags) {
        hud_SetDisplayFlags(flags);
        std::clock_t start = std::clock();
        double ms = DrawMilliseconds();
        return std::pair(ms, 1000.0 * static_cast<double>(std::clock() - start) / CLOCKS_PER_SEC);
    };
    std::vector<double> added, addedCpu;
    for (auto _ : state) {
        auto [bare, bareCpu] = draw(0);
        auto [with, withCpu] = draw(HUD_SHOW_ALL);
        added.push_back(with - bare);
        addedCpu.push_back(withCpu - bareCpu);
    }
    std::ranges::sort(added);
    std::ranges::sort(addedCpu);
    state.counters["added_ms"] = added[FRAMES / 2];
    state.counters["added_cpu_ms"] = addedCpu[FRAMES / 2];
}

void InMilliseconds(benchmark::internal::Benchmark* b) {
    b->Unit(benchmark::kMillisecond)->Iterations(FRAMES)->MeasureProcessCPUTime()->UseRealTime();
}

}   // namespace

#define FRAME(scene)                                                                                                   \
    BENCHMARK_CAPTURE(GameFrame, scene, scene, true)->Apply(InMilliseconds);                                           \
    BENCHMARK_CAPTURE(GameFrame, scene##_without_drawing, scene, false)->Apply(InMilliseconds)
FRAME(landing);
FRAME(village);
FRAME(house);
FRAME(meadow);
FRAME(wood);
FRAME(shore);
FRAME(room);
FRAME(night);
FRAME(run);
FRAME(no_hud);
FRAME(full_map);
BENCHMARK(GameFrameHud)->Apply(InMilliseconds);
