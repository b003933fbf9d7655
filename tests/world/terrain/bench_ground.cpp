// The questions that the simulation asks most. Points and lines lie all over a hilly store.
#include "world/terrain/ground.h"
#include <benchmark/benchmark.h>
#include <cmath>

static void MakeHills() {
    ground_Clear();
    polytrn.heights.resize(GROUND_SIDE * GROUND_SIDE);
    for (int row = 0; row < GROUND_SIDE; ++row)
        for (int column = 0; column < GROUND_SIDE; ++column)
            polytrn.heights[row * GROUND_SIDE + column] =
                static_cast<uint16_t>(256 * (30 + 10 * std::sin(row * 0.02) + 10 * std::cos(column * 0.03)));
    for (auto& row : polytrn.sectors)
        for (int i = 0; i < GROUND_SECTORS; ++i) row[i] = 1 + (&row - polytrn.sectors) % 2 + 2 * (i % 2);
    ground_BuildRanges();
}

static constexpr int POINTS = 4096;
static std::vector<FixedVec> Places() {
    std::vector<FixedVec> places(POINTS);
    uint32_t state = 1;
    auto next = [&state] { return static_cast<Fixed>((state = state * 1664525 + 1013904223) >> 6); };   // 0 to 1024 m
    for (FixedVec& p : places) p = {next(), -next(), 45 << 16};
    return places;
}

static void GroundHeight(benchmark::State& state) {
    MakeHills();
    auto places = Places();
    for (auto _ : state) {
        Fixed sum = 0;
        for (const FixedVec& p : places) sum += polytrn_GetGroundHeight(p.x, p.y);
        benchmark::DoNotOptimize(sum);
    }
    state.SetItemsProcessed(state.iterations() * POINTS);
}
BENCHMARK(GroundHeight);

static void SightLine500m(benchmark::State& state) {
    MakeHills();
    auto places = Places();
    int clear = 0;
    for (auto _ : state)
        for (const FixedVec& p : places) clear += polytrn_LineOfSight(p, p + FixedVec{400 << 16, 300 << 16, 8 << 16});
    state.SetItemsProcessed(state.iterations() * POINTS);
    state.counters["clear"] = clear / static_cast<double>(state.iterations() * POINTS);
}
BENCHMARK(SightLine500m);

static void Segment500m(benchmark::State& state) {
    MakeHills();
    auto places = Places();
    for (auto _ : state)
        for (const FixedVec& p : places)
            benchmark::DoNotOptimize(polytrn_SegmentHitNoPoint(p, p + FixedVec{400 << 16, 300 << 16, 8 << 16}));
    state.SetItemsProcessed(state.iterations() * POINTS);
}
BENCHMARK(Segment500m);
