// How long a guest waits to be in a game whose mission fills every pool. The members' clocks are the test's, so
// this is the time that the protocol takes, without the loading of files on either side.
#include "game/ticks.h"
#include "net/client/client.h"
#include "support/party/party.h"
#include "world/objects/dcb/pools.h"
#include <benchmark/benchmark.h>

// Copies of what there is, each in a place and with a heading of its own, so that their records are as long as usual.
static void FillPools() {
    for (int pool : {POOL_PEOPLE, POOL_MOVING, POOL_STATIC, POOL_MARKERS}) {
        const DCB* model = nullptr;
        for (int i = 0; i < dcb_GetCount(pool) && !model; ++i)
            if (const DCB* object = dcb_GetObject(pool, i); object->item && !(object->flags & DCB_PLAYER))
                model = object;
        int spare = pool == POOL_PEOPLE ? 2 : 0;   // for the guest
        for (int i = 0; model && dcb_GetCount(pool) < dcb_Pools[pool].capacity - spare; ++i) {
            DCB* object = dcb_AllocObject(pool, 0);
            if (!object) break;
            object->item_index = model->item_index;
            object->item = model->item;
            object->model = model->model;
            object->pose = model->pose;
            object->pose.position.x += i * FIXED_ONE / 4;
            object->pose.yaw = (i + 1) << 20;
            object->team = 1;
            object->health = 1;
            object->flags = DCB_DISABLED;
        }
    }
}

static void JoinFullMission(benchmark::State& state) {
    for (auto _ : state) {
        Party party;
        PartyMember& host = party.Host({.mission = "arena_coop.bms"});
        auto plays = [](PartyMember& member) { return member.Ask([] { return client_State.entered; }); };
        party.Until([&] { return plays(host); });
        host.Ask([] { FillPools(); });
        PartyMember& guest = party.Join("Vic");
        party.Until([&] { return guest.State() == "Game Loop"; });
        int ticks = 0;
        for (; !plays(guest) && ticks < 60 * TICKS_PER_SECOND; ++ticks) party.Tick();
        state.counters["objects"] = guest.Ask([] {
            int count = 0;
            for (int pool = POOL_PEOPLE; pool <= POOL_MARKERS; ++pool)
                for (int i = 0; i < dcb_GetCount(pool); ++i) count += dcb_GetObject(pool, i)->item != nullptr;
            return count;
        });
        state.SetIterationTime(ticks / TICKS_PER_REAL_SECOND);
    }
}
BENCHMARK(JoinFullMission)->Iterations(1)->UseManualTime()->Unit(benchmark::kSecond);
