// The particles' share of a tick and of a frame.
#include "scenes.h"
#include "support/bench/frametime.h"
#include "worldrender/particles/draw/order.h"
#include "worldrender/particles/draw/quads.h"
#include <benchmark/benchmark.h>

// Times the particles in three ways: the manager's tick alone, culling, sorting and building the
// quads, and whole frames of the starter mission with and without them. The first two fill the
// manager through StartFountains and shut it down afterwards, so that the next run starts empty.
// Counting the first system of each effect is enough there, because test_Emitter gives an effect a
// single particle definition.
static int CountParticles() {
    int count = 0;
    for (const ParticleEffect* effect : ptl_Manager->LiveEffects()) count += effect->systems[0]->GetCounts().live;
    return count;
}

// Fountains of 40 particles each, which come and go.
static void StartFountains(int count, const std::string& flags) {
    std::string curve = "[tabledef]|{|id = t;|tl = 9, 99, 199;|}|";
    // At 20 a second, each living 2 seconds, a fountain levels off at 40 particles: 500 fountains
    // hold about 20,000.
    test_AddParticles(curve + test_Emitter("f", "flags = FOREVEREMIT " + flags +
                                                    ";|emit_dur = 1e6;|emit_rate = 20;|age = 2;|"
                                                    "speed = 5;|spread = 40;|gravity = 50;|drag = 20;|roll_rot = 30;|"
                                                    "scale_func = t;|alpha_func = t;|graphic1 = a.tga, blend;"));
    // A tick passes after every second fountain only, so that they start in pairs and their ages
    // are spread. Places repeat after 70 fountains, which makes many of them overlap.
    for (int i = 0; i < count; ++i)
        test_Spawn("f", test_Metres(i % 10 * 0.1, i % 7 * 0.1, 0)), test_TickParticles(i % 2);
    test_TickParticles(200);
}

static void ParticlesTick(benchmark::State& state, const char* flags) {
    StartFountains(500, flags);
    for (auto _ : state) test_TickParticles(1);
    // Counted before the shutdown, while the effects still live.
    state.counters["particles"] = CountParticles();
    ptl_Shutdown();
}
BENCHMARK_CAPTURE(ParticlesTick, plain, "")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(ParticlesTick, in_the_wind, "GLOBALWIND FOCALWIND")->Unit(benchmark::kMillisecond);

static void ParticlesSortAndBuild(benchmark::State& state) {
    StartFountains(250, "");
    ParticleOrder order;
    QuadPass pass;
    for (auto _ : state) {
        pass.Begin(math_FloatTranslation(0, 0, 30), 1, /*thermalView=*/false);
        for (const ParticleEffect* effect : ptl_Manager->LiveEffects()) effect->systems[0]->CullAndQueue(&order);
        // A projection with its near plane at 0.2 and no far plane: depth is 1 - 0.2 / z, or 0.993
        // at the 30 metres of the view.
        order.Draw(pass, {{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 1}, {0, 0, -0.2f, 0}}});
        pass.Flush();
    }
    state.counters["quads"] = pass.quads_drawn;
    ptl_Shutdown();
}
BENCHMARK(ParticlesSortAndBuild)->Unit(benchmark::kMillisecond);

// The same frame with and without them, in turns; the median of the differences, so that a busy machine counts little.
static void ParticlesOfTheVillage(benchmark::State& state, float metresFromTheFire) {
    PlayedGame game("island.bms", 1024, 768, /*firstStart=*/true);
    if (!game.ok) return state.SkipWithError("the game does not start");
    game.PlaceAt(CAMP_FIRE_SSN, 0, -metresFromTheFire, 90);
    game.Play(300);
    game.Draw();
    std::vector<double> costs, frames;
    for (auto _ : state) {
        // Each turn toggles twice, so that the next one starts with particles visible again. A
        // frame of 12 ms with them and 9 ms without gives a cost of 3. The benchmark's own time
        // covers both frames; the counters hold the separate results.
        double with = DrawMilliseconds();
        frames.push_back(with);
        ptl_ToggleVisible();
        costs.push_back(with - DrawMilliseconds());
        ptl_ToggleVisible();
    }
    std::ranges::sort(costs);
    std::ranges::sort(frames);
    state.counters["frame_ms"] = frames[frames.size() / 2];
    state.counters["fires_ms"] = costs[costs.size() / 2];
}
// The fixed count gives 100 samples of each kind, and the median is entry 50 of the sorted list.
BENCHMARK_CAPTURE(ParticlesOfTheVillage, square, 10)->Unit(benchmark::kMillisecond)->Iterations(100);
BENCHMARK_CAPTURE(ParticlesOfTheVillage, at_the_fire, 3)->Unit(benchmark::kMillisecond)->Iterations(100);
