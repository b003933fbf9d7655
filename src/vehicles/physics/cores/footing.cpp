#include "vehicles/physics/cores/footing.h"
#include "audio/game/named.h"
#include "audio/game/profiles.h"
#include "game/role.h"
#include "game/ticks.h"
#include "vehicles/ai/record.h"
#include "vehicles/physics/suspension.h"
#include "world/objects/items/itemdef.h"
#include <algorithm>
#include <cmath>
#include <cstdlib>

static constexpr Fixed SPRING_STEP = susp_travel >> 4;

bool core_HoldsOn(const CoreTick* tick) {
    constexpr Fixed STEEP = 0x5FFF;
    constexpr int HEAVY = 10;
    bool touches = tick->Touches(0) || tick->Touches(1) || tick->Touches(2) || tick->Touches(3);
    return touches && tick->forward.z <= STEEP && tick->item->mass <= HEAVY;
}

bool core_HasTraction(const CoreTick* tick) {
    const VehicleDcb* vehicle = tick->vehicle;
    if (vehicle->overturned || vehicle->wrecked || vehicle->on_side || tick->up.z <= DRIVABLE) return false;
    bool front = tick->Touches(0) || tick->Touches(1), rear = tick->Touches(2) || tick->Touches(3);
    return (front && rear) || core_HoldsOn(tick);
}

void core_Right(CoreTick* tick) {
    veh_SetUpright(tick->vehicle, &tick->body);
    core_SetAxes(tick);
}

void core_TurnOver(CoreTick* tick) {
    veh_Capsize(tick->vehicle, &tick->body);
    core_SetAxes(tick);
}

void core_RestOnBody(CoreTick* tick) {
    tick->vehicle->body_contact = tick->vehicle->overturned = true;
    tick->vehicle->velocity.z = 0;
    veh_ResetPhysicsState(tick->vehicle);
}

// Nothing has to be worked out but which way up it is.
void core_Park(CoreTick* tick) {
    VehicleDcb* vehicle = tick->vehicle;
    core_SetAxes(tick);
    core_Rest(vehicle);
    vehicle->traction = tick->up.z > DRIVABLE && !vehicle->overturned;
    if (tick->Has(DCB_KEEP_OVERTURNED))
        vehicle->wrecked |= tick->up.z > 0;
    else if (tick->up.z < 0)
        core_Right(tick);
}

// --- Between air and ground

void core_TestTipping(CoreTick* tick, bool heedsHost) {
    VehicleDcb* vehicle = tick->vehicle;
    bool keeps = tick->Has(DCB_KEEP_OVERTURNED), flies = tick->Has(DCB_AIRBORNE);
    bool tips = std::abs(tick->up.z) < veh_ToInt(tick->item->flip * double{0.01f} * 65536) || (heedsHost && keeps);
    bool falls = game_Role.host ? std::abs(vehicle->velocity.z) > FALLS_HARD : flies && keeps;
    if (vehicle->overturned || !((tips && flies) || falls)) return;
    vehicle->wheels_off = true;
    vehicle->wheels_planted = false;
}

void core_TakeOff(CoreTick* tick) {
    tick->vehicle->flags |= DCB_AIRBORNE;
    tick->vehicle->body_contact = false;
    if (AiVehicleRecord* ai = tick->vehicle->vehicle_ai)
        ai->sound_latch &= static_cast<uint8_t>(~(LATCH_TUMBLE_HARD | LATCH_TUMBLE));
}

// A vehicle that comes down on its roof bounces until it is slow.
bool core_BounceOff(CoreTick* tick, Fixed most) {
    constexpr Fixed SOFT = 4097;
    VehicleDcb* vehicle = tick->vehicle;
    Fixed speed = std::abs(vehicle->velocity.z);
    bool bounces = speed >= SOFT && !vehicle->wrecked;
    vehicle->velocity.z = bounces ? std::min(speed >> 1, most) : 0;
    return bounces;
}

// The host says that it has tipped over: the client tips it from its lowest corner.
void core_FollowTumble(CoreTick* tick, const Corners& corners, TumbleStart start) {
    bool follows = !game_Role.host && !tick->Has(DCB_AIRBORNE) && tick->Has(DCB_KEEP_OVERTURNED);
    if (!follows || tick->vehicle->overturned) return;
    auto lowest = std::min_element(corners.begin(), corners.end(), [](auto& a, auto& b) { return a.z < b.z; });
    bool touches[4] = {};
    touches[lowest - corners.begin()] = true;
    start(tick->vehicle, touches, tick->body);
}

// A client that has not heard of an overturn waits before its wheels hold again.
void core_WaitForHost(CoreTick* tick) {
    constexpr int TICKS = 10;
    VehicleDcb* vehicle = tick->vehicle;
    if (game_Role.host || vehicle->wheels_planted || vehicle->overturned) return;
    int now = game_WorldTicks;
    if (tick->Has(DCB_AIRBORNE) && !vehicle->air_start_tick) vehicle->air_start_tick = now;
    vehicle->wheels_off = now - vehicle->air_start_tick < TICKS;
    if (vehicle->wheels_off) return;
    vehicle->air_start_tick = 0;
    vehicle->wheels_planted = true;
}

void core_Land(CoreTick* tick, const Corners& corners, Fixed mostBounce, TumbleStart start) {
    VehicleDcb* vehicle = tick->vehicle;
    if (vehicle->overturned) {
        if (tick->Has(DCB_AIRBORNE) && core_BounceOff(tick, mostBounce)) {
            bool touches[4];
            for (int i = 0; i < 4; ++i) touches[i] = tick->Touches(i);
            start(vehicle, touches, tick->body);
            veh_ApplyImpulses(vehicle, corners);
        } else {
            core_RestOnBody(tick);
        }
    }
    vehicle->flags &= ~DCB_AIRBORNE;
}

void core_LandOnBody(CoreTick* tick, Fixed mostBounce) {
    constexpr Fixed SLOW = 256;
    VehicleDcb* vehicle = tick->vehicle;
    uint8_t none = 0;
    uint8_t& latch = vehicle->vehicle_ai ? vehicle->vehicle_ai->sound_latch : none;
    if (vehicle->overturned && tick->Has(DCB_AIRBORNE)) {
        if (core_BounceOff(tick, mostBounce) && !(latch & LATCH_TUMBLE))
            core_PlaySound(vehicle, PROFILE_TUMBLE_SKID, snd_Named.imp_debmed_land);
    } else {
        // While it slides on its roof the latch is cleared again: the tires' squeal has the same one.
        if (!vehicle->overturned && std::abs(vehicle->drive_speed) > SLOW && !(latch & LATCH_LANDED)) {
            latch |= LATCH_LANDED;
            core_PlaySound(vehicle, PROFILE_LAND, snd_Named.imp_vcl_drop);
        }
        core_RestOnBody(tick);
    }
    vehicle->flags &= ~DCB_AIRBORNE;
}

// --- Springs

void core_ClampSprings(ItemDef* item) {
    item->spring = std::clamp(item->spring, 0, 10);
    item->spring_comp = std::clamp(item->spring_comp, 0, 100);
}

// How far the wheel's energy presses its spring in this tick; what is too weak for that is lost.
static Fixed StepOf(const ItemDef& item, WheelBounce* bounce) {
    int32_t step = item.spring > 0 ? veh_ToInt(std::sqrt(double{1} * bounce->energy / item.spring)) : 0;
    if (step < 1) bounce->energy = 0;
    return std::min(step, SPRING_STEP);
}

void core_ReleaseSpring(CoreTick* tick, int wheel) {
    WheelBounce& bounce = tick->vehicle->bounce[wheel];
    if (bounce.energy > 0)
        veh_SpringCompress(tick->vehicle, wheel, StepOf(*tick->item, &bounce));
    else if (bounce.amplitude)
        veh_SpringSwing(tick->vehicle, wheel);
}

// Landing and rough ground load a spring.
static void LoadSpring(CoreTick* tick, int i, Fixed lowest) {
    constexpr int32_t FULL = 0x1000000;
    VehicleDcb* vehicle = tick->vehicle;
    WheelBounce& bounce = vehicle->bounce[i];
    double air = vehicle->wheel_air[i], energy = 0;
    if (air > (tick->item->spring_comp >= 11 ? LONG_AIR : 1000) && tick->Touches(i)) {
        energy = bounce.energy + std::trunc(air * air * tick->item->mass * 0.5);
        bounce.energy = energy > INT32_MAX || energy < 0 ? FULL : static_cast<int32_t>(energy);
        vehicle->bounce_energy = veh_ToInt(vehicle->bounce_energy + std::trunc(bounce.energy * 1.25));
    } else if (vehicle->bounce_energy <= 0) {
        int64_t uneven = int64_t{tick->rise[i]} - lowest - vehicle->bounce[0].amplitude;
        double step = static_cast<double>(std::min<int64_t>(uneven, SPRING_STEP));
        if (uneven > 0) bounce.energy = veh_ToInt(bounce.energy + tick->item->spring * step * step);
    }
}

void core_MarkDrop(CoreTick* tick, int32_t drop) {
    bool sideHolds = (tick->Touches(0) && tick->Touches(3)) || (tick->Touches(1) && tick->Touches(2));
    if (sideHolds)
        tick->vehicle->long_drop = false;
    else if (drop > LONG_AIR && tick->vehicle->velocity.z < 0)
        tick->vehicle->long_drop = true;
}

void core_RunSprings(CoreTick* tick, Corners* corners, const SpringRules& rules) {
    VehicleDcb* vehicle = tick->vehicle;
    Fixed* rise = tick->rise;
    Fixed lowest = std::min(*std::min_element(rise, rise + rules.wheels), 100000);
    Fixed highest = core_Deepest(tick, 0, rules.wheels);
    bool swings =
        std::all_of(vehicle->wheel_air, vehicle->wheel_air + rules.wheels, [](int32_t a) { return a < 2000; });
    for (int i = 0; i < rules.wheels; ++i) {
        FixedVec& corner = (*corners)[static_cast<size_t>(i)];
        if (!tick->item->spring) {
            corner.z += rise[i];
            continue;
        }
        if (!tick->Touches(i) && rules.drops) {
            int32_t drop = std::max(vehicle->wheel_air[i] - rules.air_step, 0);
            if (vehicle->carry_count <= 0) corner.z -= drop;
            if (rules.wheels == 4) core_MarkDrop(tick, drop);
        }
        if (!tick->Touches(i) && vehicle->overturned) continue;
        if (!vehicle->overturned) LoadSpring(tick, i, lowest);
        WheelBounce& bounce = vehicle->bounce[i];
        if (bounce.energy > 0)
            rise[i] -= veh_SpringCompress(vehicle, i, StepOf(*tick->item, &bounce));
        else if (bounce.amplitude && swings)
            rise[i] -= veh_SpringSwing(vehicle, i);
        if (vehicle->carry_count > 0) rise[i] = highest;
        corner.z += rise[i];
    }
}

void core_StandOnWheels(CoreTick* tick, const Corners& corners, Fixed lift) {
    VehicleDcb* vehicle = tick->vehicle;
    Depths depths = core_GetDepths(tick);
    Attitude attitude = {&tick->body, vehicle->pose.position.z};
    veh_AttitudeStandard(vehicle, corners, &depths, &attitude);
    core_StoreAngles(tick, vehicle->overturned);
    if (!vehicle->overturned && tick->up.z > 0) {
        if (!vehicle->wrecked) vehicle->velocity.z = std::min(vehicle->velocity.z, 0);
        vehicle->pose.position.z = attitude.height;
    } else {
        vehicle->pose.position.z += lift;
    }
    for (int i = 0; i < 4; ++i)
        if (tick->Touches(i)) vehicle->wheel_air[i] = 0;
    if (tick->DiagonalTouches() && tick->up.z > 0 && !vehicle->overturned) {
        vehicle->long_drop = vehicle->body_contact = false;
        core_ClearWheelAir(vehicle);
    }
}

void core_SettleSprings(CoreTick* tick, int wheels) {
    VehicleDcb* vehicle = tick->vehicle;
    if (core_AreSpringsStill(vehicle, wheels)) vehicle->bounce_energy = 0;
    vehicle->physics_init = true;
}
