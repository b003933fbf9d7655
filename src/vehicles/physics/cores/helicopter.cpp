// Physics core of helicopters, in the air and on their skids.
#include "game/role.h"
#include "vehicles/ai/effects.h"
#include "vehicles/physics/cores/footing.h"
#include "vehicles/physics/cores/impact.h"
#include "world/objects/items/itemdef.h"
#include <algorithm>

namespace {

constexpr int POINTS = 7;
constexpr int FIRE_BELOW = 20;   // times "criticaldrain"

void Rest(CoreTick* tick) {
    VehicleDcb* vehicle = tick->vehicle;
    core_SetAxes(tick);
    core_Rest(vehicle);
    vehicle->traction = tick->up.z > DRIVABLE && !vehicle->overturned;
    core_KeepOverturned(vehicle, vehicle->overturned || vehicle->wrecked);
    if (tick->Has(DCB_KEEP_OVERTURNED)) {
        if (tick->up.z > 0) core_TurnOver(tick);
    } else if (tick->up.z < 0) {
        core_Right(tick);
    }
}

// A skid holds it even on its side. Where it is too steep for that, nothing changes.
bool HasTraction(const CoreTick* tick) {
    const VehicleDcb* vehicle = tick->vehicle;
    bool holds = core_HoldsOn(tick) && !vehicle->overturned && !vehicle->wrecked;
    return core_HasTraction(tick) || (holds && (tick->up.z > DRIVABLE || vehicle->traction));
}

void CountWheelAir(CoreTick* tick, int32_t step) {
    VehicleDcb* vehicle = tick->vehicle;
    bool counts = vehicle->traction || tick->up.z >= 0;
    for (int i = 0; i < 4; ++i) {
        vehicle->bounce[i].travel_left = susp_travel;
        if (counts && !tick->Touches(i)) vehicle->wheel_air[i] += step;
    }
}

void UpdateCrashStates(CoreTick* tick) {
    VehicleDcb* vehicle = tick->vehicle;
    constexpr Fixed STOPPED = 32;
    if (vehicle->overturned && vehicle->body_contact && core_LiesStill(tick)) {
        vehicle->on_side = true;
        vehicle->body_contact = vehicle->overturned = false;
        core_ClearWheelAir(vehicle);
        veh_ResetPhysicsState(vehicle);
        vehicle->motion_latch_a = vehicle->motion_latch_b = 0;
    }
    if (vehicle->on_side && vehicle->drive_speed < STOPPED) vehicle->wrecked = true;
    if (vehicle->overturned && !vehicle->wrecked && vehicle->drive_speed > STOPPED) core_ClearWheelAir(vehicle);
    core_KeepOverturned(vehicle, vehicle->overturned || vehicle->wrecked);
}

void Fly(CoreTick* tick) {
    VehicleDcb* vehicle = tick->vehicle;
    bool onBody = vehicle->overturned || tick->up.z < 0;
    Fixed body = onBody ? core_Deepest(tick, 0, POINTS) : -1;
    if (body > 0 && vehicle->overturned && !vehicle->wrecked) vehicle->body_contact = true;
    if (!vehicle->overturned && !vehicle->wrecked)
        for (int i = 0; i < 4; ++i) core_ReleaseSpring(tick, i);
    if ((vehicle->overturned && vehicle->body_contact) || vehicle->wrecked) {
        vehicle->pose.position.z += std::max(body, 0);
        vehicle->flags &= ~DCB_AIRBORNE;
    } else {
        vehicle->flags |= DCB_AIRBORNE;
    }
    Attitude attitude = {&tick->body, 0};
    veh_AttitudeStandard(vehicle, core_GetCorners(tick), /*touching=*/nullptr, &attitude);
    core_StoreAngles(tick, vehicle->overturned);
}

// The host says that it lies: it falls over from its skids.
void FallOver(CoreTick* tick) {
    VehicleDcb* vehicle = tick->vehicle;
    if (vehicle->overturned || vehicle->wrecked) return;
    veh_SetImpulse(vehicle, 0, 10, tick->up);
    veh_SetImpulse(vehicle, 3, 10, tick->up);
    Corners edge =
        veh_GetUprightCorners(vehicle, tick->box.Width(), tick->box.Length(), tick->forward, vehicle->pose.position);
    veh_ApplyImpulses(vehicle, edge, FIT_EDGES);
    veh_ApplySpin(vehicle, &tick->body);
    vehicle->overturned = true;
}

void StandOnSkids(CoreTick* tick, int32_t airStep, Fixed lift) {
    VehicleDcb* vehicle = tick->vehicle;
    if (vehicle->hand_brake_on && tick->Touches(2) && tick->Touches(3) && vehicle->brake_axis == FixedVec{})
        vehicle->brake_axis = math_Normalized({tick->forward.x, tick->forward.y, 0});
    if (vehicle->overturned && !vehicle->wrecked && tick->Has(DCB_AIRBORNE)) core_RestOnBody(tick);
    vehicle->flags &= ~DCB_AIRBORNE;
    if (vehicle->wrecked && tick->up.z < 0) {
        vehicle->pose.position.z += std::max(lift, 0);
        return;
    }
    constexpr Fixed STOPPED = 32;
    Corners corners = core_GetCorners(tick);
    core_RunSprings(tick, &corners,
                    {.air_step = airStep, .drops = !vehicle->overturned || vehicle->drive_speed < STOPPED});
    core_StandOnWheels(tick, corners, lift);
    if (tick->Has(DCB_KEEP_OVERTURNED)) return FallOver(tick);
    constexpr Fixed LYING = 0x2000;
    if ((vehicle->overturned && tick->up.z < LYING) || vehicle->wrecked) core_Right(tick);
}

}   // namespace

void veh_PhysicsHelicopter(VehicleDcb* vehicle) {
    if (!vehicle || !vehicle->item) return;
    CoreTick tick = {.vehicle = vehicle, .item = vehicle->item};
    core_StopSmoke(vehicle);
    if (core_IsParked(vehicle)) return Rest(&tick);
    core_ForgetPush(vehicle);
    core_ClearWheelAir(vehicle);   // so that no landing counts as a drop: the skids take it
    if (!vehicle->model) return;

    core_ClampSprings(tick.item);
    core_Start(&tick);
    core_AddWheelProbes(&tick);
    core_AddRoofProbes(&tick);
    core_Probe(&tick, /*wheelsAlways=*/false);
    if (Fixed impact = core_SlowDown(&tick); impact >= 0) {
        core_HurtByCrash(&tick, impact);
        core_Crash(&tick, impact, POINTS);
    }
    core_PushOut(&tick, POINTS, /*wheelsAlways=*/false);
    core_MeetWaterOnWheels(&tick, MOVE_LAND, /*hasSpray=*/false);

    vehicle->traction = HasTraction(&tick);
    veh_ApplyImpulses(vehicle, core_GetCorners(&tick));
    int32_t airStep = vehicle->wrecked ? 62 : 187;
    CountWheelAir(&tick, airStep);
    UpdateCrashStates(&tick);
    core_BurnWreck(&tick, veh_Effects.fire_medium, FIRE_BELOW * tick.item->criticaldrain);
    if (!vehicle->overturned && tick.up.z < 0 && !tick.Has(DCB_KEEP_OVERTURNED)) core_Right(&tick);
    vehicle->bounce_energy = std::max(vehicle->bounce_energy, 0);

    bool onBody = vehicle->overturned || vehicle->wrecked || tick.up.z < 0;
    Fixed lift = onBody ? core_Deepest(&tick, 0, POINTS) : -1;
    if (tick.DiagonalTouches() && !vehicle->on_side) vehicle->wheels_planted = true;
    if (tick.Touches(0) || tick.Touches(1) || tick.Touches(2) || tick.Touches(3))
        StandOnSkids(&tick, airStep, lift);
    else
        Fly(&tick);

    core_SettleSprings(&tick, 4);
    bool touches = std::any_of(tick.touching, tick.touching + POINTS, [](Fixed depth) { return depth != 0; });
    if (touches && tick.up.z < 0 && !tick.Has(DCB_KEEP_OVERTURNED)) core_Right(&tick);
    core_CountAir(&tick);
}
