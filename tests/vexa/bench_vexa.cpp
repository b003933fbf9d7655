// How fast messages and pings go through.
#include "programs.h"
#include "vexa/service/ping.h"
#include <benchmark/benchmark.h>
#include <ctime>

// Reliable messages of 32 bytes through the whole library and the system's loopback: sent, framed, received, checked,
// delivered in order and acknowledged. The CPU time is that of both ends together.
static void ReliableMessages(benchmark::State& state) {
    Program host, guest;
    for (Program* p : {&host, &guest}) {   // the game's settings
        for (VexaNPParams* params : {&p->protocol->hostParams, &p->protocol->clientParams})
            *params = {
                120000, 4, 0, 0, 30000, 10000, -1, 0, 512, 256, 100, 1200, 1, static_cast<int32_t>(state.range(0)), -1};
    }
    host.protocol->StartHost();
    VexaNPConnection* client = guest.Join(host.Port());
    if (!RunUntil([&] { return client->connected && host.Peer(); }, host, guest)) state.SkipWithError("no connection");
    uint32_t sent = 0;
    for (auto _ : state) {
        for (int i = 0; i < 500; ++i) SendCounted(client, sent++);
        while (host.inbox.next != sent && host.inbox.inOrder) {
            guest.Tick();
            host.Tick();
        }
    }
    if (!host.inbox.inOrder) state.SkipWithError("out of order");
    state.counters["messages"] = benchmark::Counter(sent, benchmark::Counter::kIsRate);
}
BENCHMARK(ReliableMessages)->ArgName("packet")->Arg(1300)->Arg(16384)->MeasureProcessCPUTime();

// Filling the ping list, as the server browser does with every listed server.
static void PingTargets(benchmark::State& state) {
    for (auto _ : state) {
        VexaPingManager pings;
        for (int i = 0; i < state.range(0); ++i) pings.AddTarget("server" + std::to_string(i), i);
    }
}
BENCHMARK(PingTargets)->Arg(1000)->Arg(2000)->Unit(benchmark::kMillisecond);
