// What a dedicated server takes of one core while nobody is on it, at the pace of the game.
#include "game/game.h"
#include "game/settings/switches.h"
#include "game/ticks.h"
#include "net/session/session.h"
#include "platform/system/timer.h"
#include "shell/loop/gameloop.h"
#include "shell/start/startup.h"
#include "support/places.h"
#include "world/objects/rules.h"
#include <benchmark/benchmark.h>
#include <ctime>

static double CpuSeconds() {
    timespec now;
    clock_gettime(CLOCK_PROCESS_CPUTIME_ID, &now);
    return static_cast<double>(now.tv_sec) + static_cast<double>(now.tv_nsec) / 1e9;
}

static void EmptyServer(benchmark::State& state) {
    test_LinkContent();
    main_Switches = {};
    main_Switches.serveOnly = true;
    cfg_Settings = {};
    cfg_SaveGameCfg();
    main_OpenModules();
    cfg_Settings.mpipaddressstring = "127.0.0.1";
    game_Start.missionFile = "arena_dm.bms";
    game_Start.gameType = 0;
    if (!net_StartLanHost()) return state.SkipWithError("it does not start");
    Sniper_Start(0);
    double cpu = CpuSeconds();
    uint64_t begin = time_Microseconds(), ticks = 0;
    for (auto _ : state) {
        Sniper_Tick();
        uint64_t due = begin + ++ticks * 16000, now = time_Microseconds();
        if (due > now) time_Sleep(static_cast<int>((due - now) / 1000));
    }
    double seconds = static_cast<double>(time_Microseconds() - begin) / 1e6;
    state.counters["percent of a core"] = 100 * (CpuSeconds() - cpu) / seconds;
    Sniper_Clear();
    net_LeaveGame(EXIT_LEFT);
    main_CloseModules();
    main_Switches = {};
    game_Rules = {};
}
BENCHMARK(EmptyServer)->Iterations(10 * TICKS_PER_SECOND)->Unit(benchmark::kMicrosecond);
