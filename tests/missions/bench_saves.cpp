// Saving with every pool full, and a whole load from the key to the first tick of play.
#include "combat/player/player.h"
#include "missions/load/create.h"
#include "missions/save/save.h"
#include "server/rules/missionscore.h"
#include "support/game.h"
#include "world/objects/dcb/pools.h"
#include <benchmark/benchmark.h>

// Times three things: building a save in memory, saving to a slot after a frame was drawn, and
// loading a slot with one tick after it. Each benchmark starts its own game outside the timed loop
// and gives up if the mission did not load. Filling goes on from a pool's present count, so object
// 45 stands 5 * 4 = 20 units along x and 4 along y from the player.
static void Fill(int pool, int most, int itemId) {
    MissionObjectRecord record;
    record.type = itemId;
    for (int i = dcb_GetCount(pool); i < most; ++i) {
        record.position = player_Local->pose.position + FixedVec{i % 40 * FIXED_ONE * 4, i / 40 * FIXED_ONE * 4, 0};
        // A refused spawn ends the filling early, which is why the real counts are reported with
        // the result.
        if (!mission_SpawnObject(record)) return;
    }
}

static void BuildSavedGame(benchmark::State& state) {
    PlayedGame game("tarn1.bms", 0);
    if (!game.ok) return state.SkipWithError("the mission did not load");
    Fill(POOL_PEOPLE, PEOPLE_MOST, 4501);
    Fill(POOL_MOVING, MOVING_MOST, 1201);
    Fill(POOL_STATIC, STATIC_MOST, 2202);
    size_t size = 0;
    for (auto _ : state) size = save_BuildGame("", 1).size();
    state.counters["MB"] = static_cast<double>(size) / 1e6;
    state.counters["objects"] = dcb_GetCount(POOL_PEOPLE) + dcb_GetCount(POOL_MOVING) + dcb_GetCount(POOL_STATIC);
}
BENCHMARK(BuildSavedGame)->Unit(benchmark::kMillisecond);

static void SaveWithPicture(benchmark::State& state) {
    PlayedGame game("tarn1.bms");
    if (!game.ok) return state.SkipWithError("the mission did not load");
    game.Draw();
    for (auto _ : state) {
        // Set anew each time, so that every round begins with one save left.
        mission_Score.saves_left = 1;
        save_SaveToSlot(1, "");
    }
}
BENCHMARK(SaveWithPicture)->Unit(benchmark::kMillisecond)->Iterations(20);

static void LoadSavedGame(benchmark::State& state) {
    PlayedGame game("tarn1.bms");
    if (!game.ok) return state.SkipWithError("the mission did not load");
    game.Play(200);
    save_SaveToSlot(1, "");
    for (auto _ : state) {
        // The request and the tick after it are timed together.
        save_RequestLoadSlot(1);
        game.Play(1);
        if (!mission_Score.load_count) return state.SkipWithError("it was not loaded");
    }
}
BENCHMARK(LoadSavedGame)->Unit(benchmark::kMillisecond)->Iterations(10);
