// What a tick of the web client costs while five transfers run as fast as this machine's loopback.
#include "menu/web/client.h"
#include "support/online/webserver.h"
#include <algorithm>
#include <benchmark/benchmark.h>
#include <chrono>
#include <thread>

// Times web_Update alone while five downloads of 15 MB run from a local server. Before the clock
// starts, an iteration fills the set up to five again; the waiter lowers the count when a download
// ends or fails, so the next iteration replaces it. The counters then give the slowest tick and
// the average kilobytes received for a tick.
static void WebUpdateWithFiveTransfers(benchmark::State& state) {
    constexpr int TRANSFERS = 5;
    constexpr size_t BYTES = 15 << 20;
    TestWebServer server;
    server.Put("big", std::string(BYTES, 'x'));
    web_InitCache();
    int running = 0, number = 0;
    double slowest = 0, bytes = 0;
    for (auto _ : state) {
        for (; running < TRANSFERS; ++running) {
            auto arrived = [&](std::string_view, const std::string* data) {
                --running;
                bytes += data ? static_cast<double>(data->size()) : 0;
            };
            web_Fetch({}, server.Url("big?" + std::to_string(++number)), arrived, 0);
        }
        const auto start = std::chrono::steady_clock::now();
        web_Update();
        const double seconds = std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
        state.SetIterationTime(seconds);
        slowest = std::max(slowest, seconds);
        std::this_thread::sleep_for(std::chrono::milliseconds(2));   // the server fills every buffer meanwhile
    }
    // The waiters hold references to running and bytes, so the client ends before these go out of
    // scope.
    web_Shutdown();
    state.counters["slowest ms"] = slowest * 1000;
    state.counters["KB a tick"] = bytes / 1024 / static_cast<double>(state.iterations());
}
BENCHMARK(WebUpdateWithFiveTransfers)->Unit(benchmark::kMillisecond)->UseManualTime()->Iterations(2000);
