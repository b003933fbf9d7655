// Rounds and soldiers with every pool full. A tick has 16 ms.
#include "combat/rounds/explosions.h"
#include "combat/rounds/range.h"
#include "combat/weapons/states/states.h"
#include "world/sim/worldtick.h"
#include "worldrender/particles/particles.h"
#include <benchmark/benchmark.h>

// Spread over the middle of the island, the same way every time.
static FixedVec Spot(int i, double spread) {
    return OnGround(
        Metres((i * 7919 % 1009 / 1009.0 - 0.5) * spread - 20, (i * 104729 % 997 / 997.0 - 0.5) * spread, 0));
}

static void FillWithThings() {
    for (int i = 0; Range::Put(CRATE_ITEM, Spot(i, 400), i);) ++i;
    for (int i = 5000; Range::Put(2202, Spot(i, 400), i);) ++i;
    for (DCB& crate : dcb_Moving()) crate.invulnerable = 1;
}

// Shots from eye height at the ground 150 m away; those that end are fired again, outside the measured time.
static void RoundsInFlight(benchmark::State& state) {
    Range range;
    FillWithThings();
    for (int i = 1; i < PEOPLE_MOST; ++i) Range::PutDummy(Spot(i + 3000, 300))->invulnerable = 1;
    int shots = 0;
    for (auto _ : state) {
        state.PauseTiming();
        ptl_RemoveAllEffects();                                                     // nobody ticks them here
        for (Round& round : rounds_GetPool()) round.round_flags |= AMMO_PRIORITY;   // or a new one would take its place
        for (int missing = ROUNDS_MOST - rounds_CountActive(); missing > 0; --missing, ++shots) {
            FixedVec from = Spot(shots, 300) + Metres(0, 0, 1.6),
                     at = OnGround(math_PointAhead({from, Degrees(shots * 37.0)}, 150 << 16));
            Range::Shoot("RIFLE_556", from, at + Metres(0, 0, 1))->round_flags |= AMMO_PRIORITY;
        }
        state.ResumeTiming();
        rounds_UpdateAll();
        rounds_UpdateExplosions();
    }
    state.counters["ended a tick"] = benchmark::Counter(shots, benchmark::Counter::kAvgIterations);
}
BENCHMARK(RoundsInFlight)->Unit(benchmark::kMillisecond)->Iterations(1000);

// Two lines, 50 m apart. Nobody falls, so the fight goes on at its full strength.
static void SoldiersFighting(benchmark::State& state) {
    Range range;
    FillWithThings();
    for (int i = 1; i < PEOPLE_MOST; ++i) {
        int side = i % 2;
        Range::PutSoldier(Meadow(side * 50 + i % 7, (i - 128) * 0.6), side * 180, 1 + side)->invulnerable = 1;
    }
    int64_t flying = 0;
    for (auto _ : state) {
        sim_WorldTick();
        wpn_TickAll();
        ptl_RemoveAllEffects();
        ++game_TickCount;
        ++game_WorldTicks;
        flying += rounds_CountActive();
    }
    int fighting = 0;
    for (const PersonDcb& person : dcb_People()) fighting += person.ai && person.ai->target;
    state.counters["fighting"] = fighting;
    state.counters["rounds"] = benchmark::Counter(static_cast<double>(flying), benchmark::Counter::kAvgIterations);
}
BENCHMARK(SoldiersFighting)->Unit(benchmark::kMillisecond)->Iterations(1500);
