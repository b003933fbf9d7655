// The lobby client: what it costs in a tick when nothing happens, and what a host's whole list costs.
#include "core/text/format.h"
#include "lobby/hosting.h"
#include "lobby/lobby.h"
#include "lobby/online.h"
#include <benchmark/benchmark.h>

// Both ends on this machine, without the test's clock.
class LobbyBench : public LobbyTest {
public:
    explicit LobbyBench(benchmark::State* state) {
        SetUp();
        std::string key;
        if (Host(&key) != 0) state->SkipWithError("the lobby does not list the game");
    }
    ~LobbyBench() override { TearDown(); }
    void TestBody() override {}
    using LobbyTest::Pass;
};

static void LobbyIdlePump(benchmark::State& state) {
    LobbyBench lobby(&state);
    lobby.Pass(2000);
    for (auto _ : state) QZUClientManager::Pump();
}
BENCHMARK(LobbyIdlePump)->Unit(benchmark::kMicrosecond);

// 64 players: 360 variables, 28 KB. Built and queued.
static void LobbyFullUpdate(benchmark::State& state) {
    LobbyBench lobby(&state);
    lobby_HostVars.Clear();
    for (int i = 0; i < 40; ++i) lobby_HostVars.Set(0, text_Format("Variable%d", i), "a value of the game");
    for (int i = 0; i < 64; ++i) {
        lobby_PlayerVars.Set(i, "PlayerName", text_Format("A player's name %d", i));
        lobby_PlayerVars.Set(i, "PlayerIpAndPort", "127.127.127.127:32768");
        lobby_PlayerVars.Set(i, "PlayerPCID", "0123456789");
        lobby_PlayerVars.SetInt(i, "PlayerTeam", 1);
        lobby_PlayerVars.SetInt(i, "PlayerType", 8);
    }
    for (auto _ : state) {
        if (QZUClientManager::UpdateHost(/*all=*/true) != 0) state.SkipWithError("it is not sent");
        state.PauseTiming();
        lobby.Pass(30);
        state.ResumeTiming();
    }
}
BENCHMARK(LobbyFullUpdate)->Unit(benchmark::kMicrosecond);
