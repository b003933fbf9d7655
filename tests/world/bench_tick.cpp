// The world tick with every pool full: 256 people walking, 1,200 moving and 1,200 static things. A tick has 16 ms.
#include "game/actions/actions.h"
#include "game/ticks.h"
#include "support/game.h"
#include "world/objects/dcb/life.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include "world/sim/collide/traces.h"
#include "world/sim/near/proximity.h"
#include "world/sim/soldier/person.h"
#include "world/sim/worldtick.h"
#include "world/terrain/ground.h"
#include <benchmark/benchmark.h>

// Tops a pool up from what the mission already put there, and stops early if no object can be had.
static void Fill(int pool, int most, int itemId, float spread) {
    int item = itm_FindById(itemId);
    dcb_EnableItemType(item);
    for (int i = dcb_GetCount(pool); i < most; ++i) {
        DCB* object = dcb_AllocObject(pool, 0);
        if (!object) return;
        // Spread over the middle of the island, the same way every time.
        float x = static_cast<float>(i * 7919 % 1000) / 1000 - 0.5f,
              y = static_cast<float>(i * 104729 % 1000) / 1000 - 0.5f;
        // Both factors count modulo 1000, so the places repeat after a thousand objects. For i = 3
        // and a spread of 300, x is 0.257 * 300 - 20 = 57.1 and y is -0.313 * 300 = -93.9.
        object->pose.position = {math_ToFixed(x * spread - 20), math_ToFixed(y * spread), 0};
        // Needs x and y in place, since the height is looked up at that point.
        object->pose.position.z = polytrn_GetGroundHeight(object->pose.position.x, object->pose.position.y);
        object->pose.yaw = static_cast<Angle>(i * 0x10000000);
        itm_BindObject(object, item);
        object->model = itm_Get(item)->models[0];
        mission_SetupObject(object);
        if (PersonDcb* person = dcb_AsPerson(object)) {
            sim_AttachAnimation(person);
            person->control = CONTROL_MOVE;
        }
    }
}

static void WorldTick(benchmark::State& state) {
    PlayedGame game("island.bms", 0);
    if (!game.ok) return state.SkipWithError("the mission did not load");
    Fill(POOL_PEOPLE, PEOPLE_MOST, 4501, 300);
    Fill(POOL_MOVING, MOVING_MOST, 5401, 400);
    Fill(POOL_STATIC, STATIC_MOST, 2202, 400);
    sim_StartMission();
    for (auto _ : state) {
        // This loop is inside the timed part, so its small cost is in the figure. The turn comes
        // 15 times in 1500 ticks.
        for (PersonDcb& person : dcb_People()) {
            person.control |= CONTROL_MOVE;
            if (game_WorldTicks % 100 == 0) person.pose.yaw += 0x30000000;
        }
        sim_WorldTick();
        // The tick is called directly here, so both counters are moved on by hand; the turn above
        // depends on the second.
        ++game_TickCount;
        ++game_WorldTicks;
    }
    // So that a figure from a world that stands still is seen for what it is.
    int walking = 0;
    for (const PersonDcb& person : dcb_People()) walking += person.velocity.x != 0 || person.velocity.y != 0;
    state.counters["walking"] = walking;
    state.counters["things"] = static_cast<double>(sim_Near.fixed.objects.size() + sim_Near.moving.objects.size());
}
// A fixed count makes each run cover the same 1500 ticks of a world that changes as it goes,
// instead of letting the library choose how many.
BENCHMARK(WorldTick)->Unit(benchmark::kMillisecond)->Iterations(1500);
