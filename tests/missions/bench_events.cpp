// A tick of 400 events with three conditions each, in pools without a free record.
#include "missions/events.h"
#include "missions/events/vocabulary.h"
#include "support/game.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/mission/tables.h"
#include <benchmark/benchmark.h>

// Measures evt_Tick at its most expensive: the object pools are filled to the last record, and 400
// events ask about groups and single objects. Each event ends with a condition that does not hold,
// so none fires and the work stays the same from one iteration to the next. Building the pools and
// events happens before the measured loop.
static void TickFullEvents(benchmark::State& state) {
    PlayedGame game("island.bms", 0, 0);
    int ssn = 1000;
    for (int pool : {POOL_PEOPLE, POOL_MOVING, POOL_STATIC, POOL_MARKERS}) {
        DCB* model = dcb_GetObject(pool, 0);
        while (DCB* object = dcb_AllocObject(pool, 1)) {
            object->item = model->item;
            object->item_index = model->item_index;
            object->health = 100;
            object->ssn = ssn++;
            // ssn has already been raised here: the first object gets 1000 and group 1 + 1001 % 63
            // = 57. Groups run from 1 to 63, as in the conditions below.
            object->mission_group = static_cast<int16_t>(1 + ssn % 63);
        }
    }
    // Counted after the pools are full, so that the new objects are included.
    mission_CountGroupsAlive();
    // What missions ask; none of it ever holds, so that all are tested each time.
    constexpr MissionTrigger NEVER{0, CONDITION_VARIABLE, IS_EQUAL, 255, 12345};
    EventBlock block;
    for (uint32_t i = 0; i < 400; ++i) {
        auto group = static_cast<int32_t>(1 + i % 63), other = static_cast<int32_t>(1000 + i * 7);
        const MissionTrigger ASKED[] = {
            {0, CONDITION_GROUP, IS_DEAD, group},          {0, CONDITION_SSN, IS_DEAD, other},
            {0, CONDITION_GROUP, IS_IN_AREA, group, 0},    {0, CONDITION_SSN, IS_IN_AREA, other, 0},
            {0, CONDITION_GROUP, HAS_HIT_GROUP, group, 1}, {0, CONDITION_SSN, IS_NEAR_SSN, other, 1, 20},
            {0, CONDITION_GAME, DIALOGUE_DONE, 3},         {0, CONDITION_EVENT, 0, 5},
        };
        // The range must match the three triggers pushed below: event 5 owns 15 to 17.
        block.events.push_back({.first_trigger = i * 3, .trigger_count = 3});
        block.triggers.push_back(ASKED[i % std::size(ASKED)]);
        block.triggers.push_back(ASKED[(i / 2 + 3) % std::size(ASKED)]);
        block.triggers.push_back(NEVER);
    }
    evt_Load({});
    evt_Block = block;   // areas by index already
    for (auto _ : state) evt_Tick();
}
BENCHMARK(TickFullEvents)->Unit(benchmark::kMicrosecond);
