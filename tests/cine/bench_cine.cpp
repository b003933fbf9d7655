// Frames of a cinematic beside the same view in play, at 1024 x 768.
#include "cine/events/cameras.h"
#include "cine/events/marks.h"
#include "cine/player.h"
#include "support/bench/frametime.h"
#include "support/game.h"
#include "world/sim/view/camera.h"
#include <algorithm>
#include <benchmark/benchmark.h>
#include <ctime>
#include <vector>

namespace {

constexpr int FRAMES = 60, MINUTE = 3750;
enum View { IN_PLAY, CINEMATIC, CROSS_FADE };

// A camera where the player's eyes are, and another one that looks the other way.
void Show(View view) {
    if (view == IN_PLAY) return;
    FixedPose eyes = cam_View.pose, behind = eyes;
    behind.yaw = behind.yaw + ANGLE_QUARTER + ANGLE_QUARTER;
    cine_Start("");
    new CineEventCacheCamera(0, MINUTE, {.camera = 1, .from = eyes, .to = eyes}, 0);
    new CineEventCacheCamera(0, MINUTE, {.camera = 2, .from = behind, .to = behind}, 0);
    if (view == CROSS_FADE) new CineEventEditFade(0, MINUTE, 1, 2, 0);
    cine_Player.primary = 1;
    cine_ResetTick();
}

void BM_Cinematic(benchmark::State& state, View view) {
    PlayedGame game("island.bms", 1024, 768);
    game.Place(-52, -31, 36);
    game.Play(60);
    game.Draw();
    Show(view);
    game.Play(2);
    game.Draw();
    double time = 0;
    int64_t frames = 0;
    for (auto _ : state)
        for (int i = 0; i < FRAMES; ++i, ++frames) {
            game.Play(1);
            time += DrawMilliseconds();
        }
    state.counters["ms/frame"] = time / static_cast<double>(frames);
}

BENCHMARK_CAPTURE(BM_Cinematic, in_play, IN_PLAY)->Iterations(1)->Repetitions(3)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(BM_Cinematic, cinematic, CINEMATIC)->Iterations(1)->Repetitions(3)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(BM_Cinematic, cross_fade, CROSS_FADE)->Iterations(1)->Repetitions(3)->Unit(benchmark::kMillisecond);

// What the second view adds to a frame. Frames with it and without it take turns, so that whatever else the machine
// does slows down both; processor time counts the software renderer's threads, too.
void BM_SecondView(benchmark::State& state) {
    constexpr int PAIRS = 120;
    PlayedGame game("island.bms", 1024, 768);
    game.Place(-52, -31, 36);
    game.Play(60);
    game.Draw();
    Show(CROSS_FADE);
    game.Play(2);
    game.Draw();
    std::vector<double> wall[2], processor[2];
    for (auto _ : state)
        for (int i = 0; i < 2 * PAIRS; ++i) {
            game.Play(1);   // switches the second view on
            int on = i & 1;
            cine_Player.pip_active = on;
            std::clock_t start = std::clock();
            wall[on].push_back(DrawMilliseconds());
            processor[on].push_back(1000.0 * static_cast<double>(std::clock() - start) / CLOCKS_PER_SEC);
        }
    auto typical = [](std::vector<double>& times) {   // of the frames that nothing else disturbed
        std::sort(times.begin(), times.end());
        return times[times.size() / 4];
    };
    state.counters["adds ms"] = typical(wall[1]) - typical(wall[0]);
    state.counters["adds processor ms"] = typical(processor[1]) - typical(processor[0]);
}
BENCHMARK(BM_SecondView)->Iterations(1)->Repetitions(3)->Unit(benchmark::kMillisecond);

}   // namespace
