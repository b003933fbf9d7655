// What the host costs a game for one player: polling, client_Tick and server_Tick, with all pools full.
#include "game/ticks.h"
#include "server/server.h"
#include "support/game.h"
#include "support/host.h"
#include "world/objects/dcb/pools.h"
#include <benchmark/benchmark.h>
#include <ctime>

static void FillPool(int pool, const DCB* model) {
    while (DCB* object = dcb_AllocObject(pool, 0)) {
        object->item_index = model->item_index;
        object->item = model->item;
        object->model = model->model;
        object->health = 1;
    }
}

static double CpuMicroseconds() {
    timespec now;
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &now);
    return static_cast<double>(now.tv_sec) * 1e6 + static_cast<double>(now.tv_nsec) / 1e3;
}

static void HostTick(benchmark::State& state) {
    PlayedGame game("island.bms", 0, 0);
    for (int pool : {POOL_PEOPLE, POOL_MOVING, POOL_STATIC, POOL_MARKERS}) FillPool(pool, dcb_GetObject(pool, 0));
    double inSeconds = 0, seconds = 0;
    for (auto _ : state) {
        if (server_State.frame % TICKS_PER_SECOND) {
            TestHost::Tick();
            continue;
        }
        double before = CpuMicroseconds();
        TestHost::Tick();
        inSeconds += CpuMicroseconds() - before;
        ++seconds;
    }
    state.counters["us of the second's tick"] = seconds ? inSeconds / seconds : 0;
}
BENCHMARK(HostTick)->Unit(benchmark::kMicrosecond);
