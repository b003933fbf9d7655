// What a dedicated server takes of one core, at the pace of the game: while nobody is on it, and with 64 players who
// run and fire, each a program of its own.
#include "game/game.h"
#include "game/role.h"
#include "game/settings/switches.h"
#include "game/ticks.h"
#include "net/client/client.h"
#include "net/session/session.h"
#include "platform/system/timer.h"
#include "server/slots/slots.h"
#include "shell/loop/gameloop.h"
#include "shell/start/startup.h"
#include "support/party/party.h"
#include "support/places.h"
#include <algorithm>
#include <benchmark/benchmark.h>
#include <cstdlib>
#include <ctime>
#include <fstream>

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
    game_Start.mission_file = "arena_dm.bms";
    game_Start.game_type = 0;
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
    game_Role = {};
}
BENCHMARK(EmptyServer)->Iterations(10 * TICKS_PER_SECOND)->Unit(benchmark::kMicrosecond);

static bool HasEntered(PartyMember& member) {
    return member.Ask([] { return player_Local && client_State.entered; });
}

static void FullServer(benchmark::State& state) {
    Party party(Party::REAL);
    PartyMember& server = party.Host({.mission = "arena_dm.bms",
                                      .lines = "startdelay 0\nrespawn_time 1\nmax_kills 0\nmpmaxplayers 64\n",
                                      .arguments = {"/SERVEONLY"}});
    for (int i = 0; i < PLAYERS_MOST; ++i) party.Join("Guest" + std::to_string(i));
    auto isThere = [&](auto& member) { return member.get() == &server || HasEntered(*member); };
    if (!party.Until([&] { return std::ranges::all_of(party.members, isThere); }, 120))
        return state.SkipWithError("they do not all come in");
    auto shots = [] {
        int sum = 0;
        for (const ServerPlayerSlot& slot : server_Slots()) sum += stats_GetCounter(&slot.stats, STAT_SHOTS);
        return sum;
    };
    int fired = server.Ask(shots);
    double cpu = server.Ask([] { return CpuSeconds(); });
    for (auto _ : state) {
        for (auto& member : party.members) member->Wander();
        party.Tick(TICKS_PER_SECOND);
    }
    double seconds = static_cast<double>(state.iterations() * TICKS_PER_SECOND) * 0.016;
    state.counters["percent of a core"] = 100 * (server.Ask([] { return CpuSeconds(); }) - cpu) / seconds;
    state.counters["resident MB"] = server.Ask([] {
        std::ifstream status("/proc/self/status");
        for (std::string line; std::getline(status, line);)
            if (line.starts_with("VmRSS:")) return std::atoi(line.c_str() + 6) / 1024;
        return 0;
    });
    state.counters["own MB"] = server.MemoryMB();   // without the program's and the libraries' files
    state.counters["shots a second"] = (server.Ask(shots) - fired) / seconds;
}
BENCHMARK(FullServer)->Iterations(20)->Unit(benchmark::kMillisecond);
