// The fights of the campaign in the program's own frame loop, at 1280 x 720 with a first start's settings and sound:
// a player walks to where each begins, and from there on ticks and frames come as they do in the game. Only the wait
// for the display is off, which would hide how long a frame takes.
#include "game/actions/actions.h"
#include "game/game.h"
#include "game/state.h"
#include "input/input.h"
#include "platform/system/timer.h"
#include "shell/loop/gameloop.h"
#include "support/missions/campaign.h"
#include <algorithm>
#include <benchmark/benchmark.h>
#include <ctime>
#include <numeric>

namespace {

struct Fight {
    const char* mission;
    const std::vector<WalkStep>* steps;
    size_t first, end;   // its steps, from 0
};
constexpr Fight village{"tarn1.bms", &FIRST_LIGHT, 2, 13};
constexpr Fight mast{"tarn2.bms", &LIGHTS_OUT, 3, 13};
constexpr Fight house{"tarn3.bms", &WAY_HOME, 1, 7};
constexpr Fight jetty{"tarn4.bms", &LONG_WAY_ROUND, 11, 18};
constexpr Fight farm{"tarn4.bms", &LONG_WAY_ROUND, 28, 35};
constexpr Fight bridge{"tarn5.bms", &IRON, 5, 19};
constexpr Fight harbour{"tarn6.bms", &LAST_LIGHT, 25, 37};
constexpr Fight ship{"tarn6.bms", &LAST_LIGHT, 45, 46};

double Milliseconds(clockid_t clock) {
    timespec t;
    clock_gettime(clock, &t);
    return 1000.0 * static_cast<double>(t.tv_sec) + 1e-6 * static_cast<double>(t.tv_nsec);
}

struct Watch {
    double wall = Milliseconds(CLOCK_MONOTONIC), main = Milliseconds(CLOCK_THREAD_CPUTIME_ID),
           all = Milliseconds(CLOCK_PROCESS_CPUTIME_ID);
};

struct Played {
    Walker walker = Walker();
    const Fight* fight = nullptr;
    size_t step = 0;
    int ticks = 0, stepTicks = 0;
    double tickMain = 0;   // the main thread's processor time in ticks
    Watch last;
    std::vector<double> frames;
} played;

int Tick() {
    double before = Milliseconds(CLOCK_THREAD_CPUTIME_ID);
    const std::vector<WalkStep>& steps = *played.fight->steps;
    if (game_TickCount % TICKS_PER_SECOND == 0) inp_QueueAction(ACTION_FULL_HEALTH);
    // There is nothing to wait for in a fight: who has shot all goes on.
    bool waits = steps[played.step].deed == Deed::WAIT, late = ++played.stepTicks > 60 * TICKS_PER_SECOND;
    if (waits || late || played.walker.Act(steps[played.step])) {
        ++played.step, played.stepTicks = 0;
        played.walker = Walker();
    }
    ++played.ticks;
    int ended = Sniper_Tick();
    played.tickMain += Milliseconds(CLOCK_THREAD_CPUTIME_ID) - before;
    return ended || game_Session.game_over || played.step == played.fight->end;
}

void Draw() {
    Sniper_Draw();
    Watch now;
    played.frames.push_back(now.wall - played.last.wall);
    played.last = now;
}

void CampaignFight(benchmark::State& state, const Fight& fight) {
    GameSettings settings = test_FirstSettings();
    settings.force_vsync = 0;
    PlayedGame game(fight.mission, 1280, 720, /*firstStart=*/false, settings);
    if (!game.ok) return state.SkipWithError("the game does not start");
    game.EndTruce();
    Walker walker(&game);
    walker.invincible = true;
    std::vector<WalkStep> way(fight.steps->begin(), fight.steps->begin() + static_cast<ptrdiff_t>(fight.first));
    if (!walker.Run(way).failed.empty()) return state.SkipWithError("the walker does not come there");
    for (int i = 0; i < 10; ++i) Sniper_Draw();

    for (auto _ : state) {
        played = {.fight = &fight, .step = fight.first};
        Watch start;
        ProgramState loop = {"Fight", nullptr, Tick, Draw, nullptr};
        state_Run(&loop);
        auto frames = static_cast<double>(played.frames.size());
        std::ranges::sort(played.frames);
        double wall = played.last.wall - start.wall, own = played.last.main - start.main;
        state.counters["fps"] = 1000 * frames / wall;
        state.counters["p95_ms"] = played.frames[played.frames.size() * 95 / 100];
        state.counters["worst_ms"] = played.frames.back();
        // Where it goes, for each frame: the main thread's part, and what all others do meanwhile.
        state.counters["ticks_ms"] = played.tickMain / frames;
        state.counters["main_draws_ms"] = (own - played.tickMain) / frames;
        state.counters["others_ms"] = (played.last.all - start.all - own) / frames;
        state.counters["seconds"] = played.ticks * 0.016;
    }
}

}   // namespace

BENCHMARK_CAPTURE(CampaignFight, village, village)->Iterations(1)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK_CAPTURE(CampaignFight, mast, mast)->Iterations(1)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK_CAPTURE(CampaignFight, house, house)->Iterations(1)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK_CAPTURE(CampaignFight, jetty, jetty)->Iterations(1)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK_CAPTURE(CampaignFight, farm, farm)->Iterations(1)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK_CAPTURE(CampaignFight, bridge, bridge)->Iterations(1)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK_CAPTURE(CampaignFight, harbour, harbour)->Iterations(1)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK_CAPTURE(CampaignFight, ship, ship)->Iterations(1)->Unit(benchmark::kMillisecond)->UseRealTime();
