// Physics core of cars and trucks.
#include "game/role.h"
#include "vehicles/ai/effects.h"
#include "vehicles/ai/record.h"
#include "vehicles/physics/cores/footing.h"
#include "vehicles/physics/cores/impact.h"
#include "world/env/environment.h"
#include "world/objects/items/itemdef.h"
#include <algorithm>
#include <cstdlib>

namespace {

constexpr int POINTS = 7;   // four wheels and three of the roof
constexpr Fixed MOST_BOUNCE = 0x5000;

void CountWheelAir(CoreTick* tick, int32_t step) {
    VehicleDcb* vehicle = tick->vehicle;
    bool counts = vehicle->traction || core_HasWheelAir(vehicle) || tick->up.z >= 0;
    for (int i = 0; i < 4; ++i) {
        vehicle->bounce[i].travel_left = susp_travel;
        if (counts && !tick->Touches(i) && !vehicle->wheels_off && !vehicle->overturned) vehicle->wheel_air[i] += step;
    }
}

void UpdateCrashStates(CoreTick* tick) {
    VehicleDcb* vehicle = tick->vehicle;
    constexpr Fixed STOPPED = 32;
    if (vehicle->overturned && !vehicle->wrecked && tick->DiagonalTouches() && tick->up.z > DRIVABLE) {
        vehicle->overturned = vehicle->body_contact = vehicle->on_side = false;   // it has rolled back onto its wheels
        veh_ResetPhysicsState(vehicle);
    }
    if (vehicle->overturned && vehicle->body_contact) {
        vehicle->on_side = core_LiesStill(tick);
        if (vehicle->on_side) {
            core_ClearWheelAir(vehicle);
            veh_ResetPhysicsState(vehicle);
            vehicle->motion_latch_a = vehicle->motion_latch_b = 0;
        }
    }
    if (vehicle->on_side && vehicle->drive_speed < STOPPED) vehicle->wrecked = true;
    if (vehicle->overturned && !vehicle->wrecked && vehicle->drive_speed > STOPPED) core_ClearWheelAir(vehicle);
    core_KeepOverturned(vehicle, vehicle->overturned || vehicle->wrecked || vehicle->on_side);
}

void Fly(CoreTick* tick, Corners corners, int32_t airStep) {
    VehicleDcb* vehicle = tick->vehicle;
    bool onBody = vehicle->overturned || tick->up.z < 0;
    Fixed body = onBody ? core_Deepest(tick, 0, POINTS) : -1;
    if (body > 0 && vehicle->overturned && !vehicle->body_contact && !vehicle->wrecked) {
        vehicle->body_contact = true;
        (vehicle->spin_rate.roll ? vehicle->motion_latch_a : vehicle->motion_latch_b) = 1;
    }
    if (!vehicle->overturned && !vehicle->wrecked)
        for (int i = 0; i < 4; ++i) {
            core_ReleaseSpring(tick, i);
            int32_t drop = vehicle->wheel_air[i] - airStep;
            if (vehicle->wheels_off || drop <= 0) continue;
            if (vehicle->carry_count <= 0) veh_RaiseCorner(&corners, i, -drop);
            if (drop > LONG_AIR && vehicle->velocity.z < 0) vehicle->long_drop = true;
        }
    if (body < 1) {
        core_FollowTumble(tick, corners, veh_StartTumbleWheeled);
        core_TakeOff(tick);
    } else {
        vehicle->pose.position.z += body;
        core_LandOnBody(tick, MOST_BOUNCE);
    }
    Depths depths = core_GetDepths(tick);
    Attitude attitude = {&tick->body, 0};
    veh_AttitudeStandard(vehicle, corners, body < 1 ? nullptr : &depths, &attitude);
    core_StoreAngles(tick, vehicle->overturned);
}

void StandOnWheels(CoreTick* tick, Corners corners, int32_t airStep, Fixed lift) {
    VehicleDcb* vehicle = tick->vehicle;
    core_HoldBrake(tick, tick->Touches(2) && tick->Touches(3));
    core_WaitForHost(tick);
    core_Land(tick, corners, MOST_BOUNCE, veh_StartTumbleWheeled);
    core_RunSprings(tick, &corners, {.air_step = airStep, .drops = !vehicle->wheels_off && !vehicle->overturned});

    core_StandOnWheels(tick, corners, lift);
    if (!tick->Has(DCB_KEEP_OVERTURNED) && tick->up.z < 0) core_Right(tick);
}

void Finish(CoreTick* tick) {
    VehicleDcb* vehicle = tick->vehicle;
    core_SettleSprings(tick, 4);
    if (!game_Role.host && tick->up.z < 0 && !tick->Has(DCB_KEEP_OVERTURNED)) core_Right(tick);
    core_CountAir(tick);
    if (!tick->Has(DCB_AIRBORNE) && vehicle->wrecked) vehicle->velocity.z >>= 1;
    vehicle->wheels_off = false;
}

}   // namespace

void veh_PhysicsWheeled(VehicleDcb* vehicle, MoveKind kind) {
    if (!vehicle || !vehicle->item) return;
    CoreTick tick = {.vehicle = vehicle, .item = vehicle->item};
    core_StopSmoke(vehicle);
    if (core_IsParked(vehicle)) {
        core_KeepOverturned(vehicle, vehicle->overturned || vehicle->wrecked || vehicle->on_side);
        return core_Park(&tick);
    }
    core_ForgetPush(vehicle);
    if (!vehicle->model) return;

    core_ClampSprings(tick.item);
    tick.item->flip = std::clamp(tick.item->flip, 0, 55);
    core_Start(&tick);
    core_AddWheelProbes(&tick);
    core_AddRoofProbes(&tick);
    veh_AddBumpers(&tick.probes, tick.box, tick.body, tick.wheel_r);
    core_Probe(&tick, /*wheelsAlways=*/true);
    if (Fixed impact = core_SlowDown(&tick); impact >= 0) {
        core_HurtByCrash(&tick, impact);
        core_Crash(&tick, impact, POINTS);
    }
    core_PushOut(&tick, tick.probes.count, /*wheelsAlways=*/true);
    core_MeetWaterOnWheels(&tick, kind, /*hasSpray=*/true);

    core_TestTipping(&tick, /*heedsHost=*/true);
    vehicle->traction = core_HasTraction(&tick);
    if (Fixed speed = core_LandHard(&tick, POINTS, 4)) core_Hurt(vehicle, core_LandingDamage(&tick, speed));
    veh_ApplyImpulses(vehicle, core_GetCorners(&tick));
    int32_t airStep = vehicle->overturned ? 750 : 187;
    CountWheelAir(&tick, airStep);

    core_LandOnRoof(&tick, /*roof=*/4, /*wheels=*/4);

    UpdateCrashStates(&tick);
    core_BurnWreck(&tick, veh_Effects.fire_medium, tick.item->hp >> 2);
    if (!vehicle->overturned && !vehicle->on_side && tick.up.z < 0 && !tick.Has(DCB_KEEP_OVERTURNED)) core_Right(&tick);
    vehicle->bounce_energy = std::max(vehicle->bounce_energy, 0);

    bool onBody = vehicle->overturned || vehicle->wrecked || tick.up.z < 0;
    Fixed lift = onBody ? core_Deepest(&tick, 0, POINTS) : -1;
    bool sinks = tick.Has(DCB_AIRBORNE) && vehicle->pose.position.z < envState.waterLevel;
    if ((vehicle->wrecked && tick.up.z < 0) || sinks) core_ClearWheelAir(vehicle);
    if (tick.DiagonalTouches() && !vehicle->on_side) vehicle->wheels_planted = true;

    bool stands = tick.Touches(0) || tick.Touches(1) || tick.Touches(2) || tick.Touches(3);
    if (stands)
        StandOnWheels(&tick, core_GetCorners(&tick), airStep, lift);
    else
        Fly(&tick, core_GetCorners(&tick), airStep);
    Finish(&tick);
}
