// 128 vehicles fight 128 others, each with its driver: 256 people whom every search has to pass. A world tick has 16
// ms. The figure is what the vehicles' minds take of it; the whole tick has their physics too.
#include "fleet.h"
#include "game/ticks.h"
#include "vehicles/ai/combat/combat.h"
#include "world/objects/dcb/life.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/mission/airecord.h"
#include "world/sim/near/proximity.h"
#include "world/sim/worldtick.h"
#include <benchmark/benchmark.h>
#include <chrono>

static constexpr int VEHICLES = 255;   // and the player
enum Sight { IN_SIGHT, HIDDEN };       // in the second case every search finds somebody, and sees nobody

static float Spread(int i, int step) { return static_cast<float>(i * step % 1000) * 0.4f - 200; }

static std::chrono::nanoseconds thinking;

static void MeasuredThink(DCB* object, int code, int argument) {
    auto start = std::chrono::steady_clock::now();
    object->item->object_class->event(object, code, argument);
    thinking += std::chrono::steady_clock::now() - start;
}

static void VehicleMinds(benchmark::State& state, Sight sight) {
    PlayedGame game("island.bms", 0);
    if (!game.ok) return state.SkipWithError("the mission did not load");
    for (VehicleDcb& own : dcb_Moving())   // there are no more minds than these, nor more people
        if (own.vehicle_ai) dcb_KillObject(&own);
    for (PersonDcb& person : dcb_People())
        if (&person != game.player && person.item_index) dcb_KillObject(&person);
    for (int i = 0; i < VEHICLES; ++i) {
        VehicleDcb* vehicle =
            fleet_AddManned({.x = Spread(i, 7919), .y = Spread(i, 104729), .heading = i * 37 % 360, .team = 1 + i % 2});
        if (!vehicle || !vehicle->vehicle_ai) return state.SkipWithError("no vehicles");
        vehicle->flags |= DCB_INDESTRUCTIBLE;
        vehicle->driver->flags |= DCB_IMMUNE;
        vehicle->on_event = MeasuredThink;
        dcb_ApplyAiSetting(AI_SETTING_ORDER, AI_ORDER_FOLLOW_ROUTE, 0, vehicle);
    }
    game.Play(200);
    if (sight == HIDDEN)
        for (VehicleDcb& vehicle : dcb_Moving())
            if (vehicle.vehicle_ai) {
                vehicle.move = nullptr;
                if (vehicle.team == 2) vehicle.pose.position.z -= 60 * FIXED_ONE;   // under the ground
                ai_SetTarget(&vehicle, nullptr);
            }
    thinking = {};
    double whole = 0;
    for (auto _ : state) {
        auto start = std::chrono::steady_clock::now();
        game.Play(1);
        whole += std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
        state.SetIterationTime(std::chrono::duration<double>(thinking).count());
        thinking = {};
    }
    int fighting = 0, aiming = 0;
    for (const VehicleDcb& vehicle : dcb_Moving())
        if (const AiVehicleRecord* record = vehicle.vehicle_ai) {
            fighting += record->state == GROUND_COMBAT;
            aiming += record->target != nullptr;
        }
    state.counters["fighting"] = fighting;
    state.counters["with a target"] = aiming;
    state.counters["whole tick, ms"] = whole * 1000 / static_cast<double>(state.iterations());
}
BENCHMARK_CAPTURE(VehicleMinds, fighting, IN_SIGHT)->UseManualTime()->Unit(benchmark::kMillisecond)->Iterations(1000);
BENCHMARK_CAPTURE(VehicleMinds, searching, HIDDEN)->UseManualTime()->Unit(benchmark::kMillisecond)->Iterations(300);
