// 256 vehicles that drive among the houses of the island, and 256 that are parked on level ground: what their motions
// take of a world tick, which has 16 ms.
#include "ai/fleet.h"
#include "world/objects/dcb/life.h"
#include "world/objects/items/itemdef.h"
#include "world/sim/near/proximity.h"
#include "world/sim/worldtick.h"
#include "world/terrain/ground.h"
#include <benchmark/benchmark.h>
#include <chrono>

static constexpr int VEHICLES = 256;
enum Work { DRIVING, PARKED };

static void Place(VehicleDcb* vehicle, int i, bool level) {
    // Parked ones stand in rows; the others are spread over the village.
    float x = level ? static_cast<float>(i % 16) * 9 - 60 : static_cast<float>(i * 7919 % 1000) * 0.16f - 80;
    float y = level ? static_cast<float>(i / 16) * 9 - 60 : static_cast<float>(i * 104729 % 1000) * 0.16f - 80;
    vehicle->pose = {{math_ToFixed(x), math_ToFixed(y), 0}, i * 0x9E3779B};
    vehicle->pose.position.z = polytrn_GetGroundHeight(vehicle->pose.position.x, vehicle->pose.position.y);
    vehicle->velocity = {};
    vehicle->drive_speed = 0;
}

static void VehicleMotions(benchmark::State& state) {
    static constexpr int TYPES[] = {1201, 1296, 1291, 1306, 1304, 1300, 1293};   // of land and air
    PlayedGame game("island.bms", 0);
    if (!game.ok) return state.SkipWithError("the mission did not load");
    for (VehicleDcb& own : dcb_Moving())
        if (own.vehicle_ai) dcb_KillObject(&own);
    bool parked = state.range(0) == PARKED;
    if (parked) std::fill(polytrn.heights.begin(), polytrn.heights.end(), uint16_t{20 * 256});
    std::vector<VehicleDcb*> vehicles;
    for (int i = 0; i < VEHICLES; ++i) {
        int type = TYPES[i % std::size(TYPES)];
        VehicleDcb* vehicle = fleet_Add({.type = itm_FindById(type) ? type : TYPES[0]});
        if (!vehicle || !vehicle->vehicle_ai) return state.SkipWithError("no vehicles");
        Place(vehicle, i, parked);
        vehicle->flags |= DCB_INDESTRUCTIBLE;
        vehicle->move = sim_NullMotion;   // moved by hand: to read the clock for each would take longer than some moves
        vehicles.push_back(vehicle);
    }
    sim_ResetProximity();
    auto move = [&vehicles] {
        auto start = std::chrono::steady_clock::now();
        for (VehicleDcb* vehicle : vehicles) vehicle->item->move(vehicle);
        return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
    };
    for (int i = 0; i < 400; ++i) {
        move();
        game.Play(1);
    }
    int ticks = 0;
    for (auto _ : state) {
        if (!parked)
            for (VehicleDcb* vehicle : vehicles) {
                // A speed that their engines would give, in ever new directions.
                if (vehicle->traction) vehicle->drive_speed = 40 * 293;
                if (ticks % 100 == 0) vehicle->pose.yaw += 0x30000000;
                if (ticks % 1000 == 0) Place(vehicle, static_cast<int>(vehicle - vehicles[0]) * 7, false);
            }
        state.SetIterationTime(move());
        game.Play(1);
        ++ticks;
    }
    int driving = 0;
    for (const VehicleDcb* vehicle : vehicles) driving += vehicle->velocity.x != 0 || vehicle->velocity.y != 0;
    state.counters["driving"] = driving;
}
BENCHMARK(VehicleMotions)->UseManualTime()->Unit(benchmark::kMillisecond)->Iterations(1000)->Arg(DRIVING)->Arg(PARKED);
