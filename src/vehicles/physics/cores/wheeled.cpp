#include "audio/game/named.h"
#include "audio/game/profiles.h"
#include "game/ticks.h"
#include "vehicles/ai/effects.h"
#include "vehicles/ai/record.h"
#include "vehicles/physics/cores/frame.h"
#include "world/env/environment.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/rules.h"
#include <algorithm>
#include <cstdlib>

namespace {

constexpr int POINTS = 7;   // four wheels and three of the roof

// Parked: most vehicles of a mission, most of the time.
bool Rests(VehicleDcb* vehicle) {
    constexpr Fixed GRAVITY = 350;
    return core_IsStill(vehicle, GRAVITY) && veh_SamePose(vehicle->pose, vehicle->previous) &&
           !vehicle->bounce_energy && !vehicle->driver && !core_HasWheelAir(vehicle);
}

void Rest(CoreTick* tick) {
    VehicleDcb* vehicle = tick->vehicle;
    core_SetAxes(tick);
    core_Rest(vehicle);
    vehicle->traction = tick->up.z > DRIVABLE && !vehicle->overturned;
    core_KeepOverturned(vehicle, vehicle->overturned || vehicle->wrecked || vehicle->on_side);
    if (tick->Has(DCB_KEEP_OVERTURNED))
        vehicle->wrecked |= tick->up.z > 0;
    else if (tick->up.z < 0)
        core_Right(tick);
}

void Water(CoreTick* tick, MoveKind kind) {
    const ContactProbe* wheels = tick->probes.probes;
    Fixed lift = tick->box.bottom + tick->wheel_r + tick->vehicle->susp_comp[0];   // a wheel's middle over the origin
    if (kind != MOVE_LAND && envState.waterLevel)
        for (int i = 0; i < 4; ++i)
            tick->touching[i] = std::max(tick->touching[i], envState.waterLevel - wheels[i].centre.z + lift);
    int64_t sum = 0;
    for (int i = 0; i < 4; ++i) sum += wheels[i].centre.z;
    Fixed lower = tick->Has(DCB_IN_WATER) ? tick->wheel_r / 2 : 0;
    core_MeetWater(tick, static_cast<Fixed>(sum >> 2) - lower - lift, 4, /*hasSpray=*/true);
}

// The wheels let go of a vehicle that tips over in the air or falls fast.
void TestTipping(CoreTick* tick) {
    VehicleDcb* vehicle = tick->vehicle;
    bool keeps = tick->Has(DCB_KEEP_OVERTURNED), flies = tick->Has(DCB_AIRBORNE);
    bool tips = std::abs(tick->up.z) < veh_ToInt(tick->item->flip * double{0.01f} * 65536) || keeps;
    bool falls = game_Rules.host ? std::abs(vehicle->velocity.z) > FALLS_HARD : flies && keeps;
    if (vehicle->overturned || !((tips && flies) || falls)) return;
    vehicle->wheels_off = true;
    vehicle->wheels_planted = false;
}

bool HasTraction(const CoreTick* tick) {
    const VehicleDcb* vehicle = tick->vehicle;
    if (vehicle->overturned || vehicle->wrecked || vehicle->on_side || tick->up.z <= DRIVABLE) return false;
    bool front = tick->Touches(0) || tick->Touches(1), rear = tick->Touches(2) || tick->Touches(3);
    constexpr Fixed STEEP = 0x5FFF;
    return (front && rear) || ((front || rear) && tick->forward.z <= STEEP && tick->item->mass <= 10);
}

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
        vehicle->on_side = tick->DiagonalTouches() || tick->touching[5] > 0;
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

void Burn(CoreTick* tick) {
    VehicleDcb* vehicle = tick->vehicle;
    if (vehicle->health <= 0 || !vehicle->wrecked) return;
    core_BurnDown(tick);
    core_Burn(tick, vehicle->pose.position, veh_Effects.fire_medium, tick->item->hp >> 2);
    if (!tick->Has(DCB_KEEP_OVERTURNED)) core_Right(tick);
}

// A vehicle that comes down on its roof bounces until it is slow.
bool BouncesOff(CoreTick* tick) {
    constexpr Fixed SOFT = 4097, MOST = 0x5000;
    VehicleDcb* vehicle = tick->vehicle;
    Fixed speed = std::abs(vehicle->velocity.z);
    bool bounces = speed >= SOFT && !vehicle->wrecked;
    vehicle->velocity.z = bounces ? std::min(speed >> 1, MOST) : 0;
    return bounces;
}

void LandOnBody(CoreTick* tick) {
    VehicleDcb* vehicle = tick->vehicle;
    AiVehicleRecord* ai = vehicle->vehicle_ai;
    if (vehicle->overturned && tick->Has(DCB_AIRBORNE)) {
        if (BouncesOff(tick) && !(ai && ai->sound_latch & LATCH_TUMBLE))
            core_PlaySound(vehicle, PROFILE_TUMBLE_SKID, snd_Named.imp_debmed_land);
    } else {
        if (std::abs(vehicle->drive_speed) > 256 && !(ai && ai->sound_latch & LATCH_LANDED)) {
            if (ai) ai->sound_latch |= LATCH_LANDED;
            core_PlaySound(vehicle, PROFILE_LAND, snd_Named.imp_vcl_drop);
        }
        core_RestOnBody(tick);
    }
    vehicle->flags &= ~DCB_AIRBORNE;
}

// The host says that it has tipped over: the client tips it from its lowest corner.
void FollowTumble(CoreTick* tick, const Corners& corners) {
    bool follows = !game_Rules.host && !tick->Has(DCB_AIRBORNE) && tick->Has(DCB_KEEP_OVERTURNED);
    if (!follows || tick->vehicle->overturned) return;
    auto lowest = std::min_element(corners.begin(), corners.end(), [](auto& a, auto& b) { return a.z < b.z; });
    bool touches[4] = {};
    touches[lowest - corners.begin()] = true;
    veh_StartTumbleWheeled(tick->vehicle, touches, tick->body);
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
            if (vehicle->carry_count <= 0) corners[static_cast<size_t>(i)].z -= drop;
            if (drop > LONG_AIR && vehicle->velocity.z < 0) vehicle->long_drop = true;
        }
    if (body < 1) {
        FollowTumble(tick, corners);
        vehicle->flags |= DCB_AIRBORNE;
        vehicle->body_contact = false;
        if (AiVehicleRecord* ai = vehicle->vehicle_ai)
            ai->sound_latch &= static_cast<uint8_t>(~(LATCH_TUMBLE_HARD | LATCH_TUMBLE));
    } else {
        vehicle->pose.position.z += body;
        LandOnBody(tick);
    }
    Depths depths;
    std::copy_n(tick->touching, POINTS, depths.begin());
    Attitude attitude = {&tick->body, 0};
    veh_AttitudeStandard(vehicle, corners, body < 1 ? nullptr : &depths, &attitude);
    core_StoreAngles(tick, vehicle->overturned);
}

// A client that has not heard of an overturn waits before its wheels hold again.
void WaitForHost(CoreTick* tick) {
    constexpr int TICKS = 10;
    VehicleDcb* vehicle = tick->vehicle;
    if (game_Rules.host || vehicle->wheels_planted || vehicle->overturned) return;
    int now = game_WorldTicks;
    if (tick->Has(DCB_AIRBORNE) && !vehicle->air_start_tick) vehicle->air_start_tick = now;
    vehicle->wheels_off = now - vehicle->air_start_tick < TICKS;
    if (vehicle->wheels_off) return;
    vehicle->air_start_tick = 0;
    vehicle->wheels_planted = true;
}

void Land(CoreTick* tick, const Corners& corners) {
    VehicleDcb* vehicle = tick->vehicle;
    if (vehicle->overturned) {
        if (tick->Has(DCB_AIRBORNE) && BouncesOff(tick)) {
            bool touches[4];
            for (int i = 0; i < 4; ++i) touches[i] = tick->Touches(i);
            veh_StartTumbleWheeled(vehicle, touches, tick->body);
            veh_ApplyImpulses(vehicle, corners);
        } else {
            core_RestOnBody(tick);
        }
    }
    vehicle->flags &= ~DCB_AIRBORNE;
}

void StandOnWheels(CoreTick* tick, Corners corners, int32_t airStep, Fixed lift) {
    VehicleDcb* vehicle = tick->vehicle;
    core_HoldBrake(tick, tick->Touches(2) && tick->Touches(3));
    WaitForHost(tick);
    Land(tick, corners);
    core_RunSprings(tick, &corners, {.air_step = airStep, .drops = !vehicle->wheels_off && !vehicle->overturned});

    Depths depths;
    std::copy_n(tick->touching, POINTS, depths.begin());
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
    if (!tick->Has(DCB_KEEP_OVERTURNED) && tick->up.z < 0) core_Right(tick);
}

void Finish(CoreTick* tick) {
    VehicleDcb* vehicle = tick->vehicle;
    Fixed still = veh_ToInt(veh_GetSuspRest(*tick->item) * double{0.01f});
    auto rests = [still](const WheelBounce& bounce) { return bounce.amplitude <= still; };
    if (std::all_of(std::begin(vehicle->bounce), std::end(vehicle->bounce), rests)) vehicle->bounce_energy = 0;
    vehicle->physics_init = true;
    if (!game_Rules.host && tick->up.z < 0 && !tick->Has(DCB_KEEP_OVERTURNED)) core_Right(tick);
    core_CountAir(tick);
    if (!tick->Has(DCB_AIRBORNE) && vehicle->wrecked) vehicle->velocity.z >>= 1;
    vehicle->wheels_off = false;
}

}   // namespace

void veh_PhysicsWheeled(VehicleDcb* vehicle, MoveKind kind) {
    if (!vehicle || !vehicle->item) return;
    CoreTick tick = {.vehicle = vehicle, .item = vehicle->item};
    core_StopSmoke(vehicle);
    if (Rests(vehicle)) return Rest(&tick);
    core_ForgetPush(vehicle);
    if (!vehicle->model) return;

    core_ClampSprings(tick.item);
    tick.item->flip = std::clamp(tick.item->flip, 0, 55);
    core_Start(&tick);
    core_AddWheelProbes(&tick);
    core_AddRoofProbes(&tick);
    core_Probe(&tick, /*wheelsAlways=*/true);
    if (Fixed impact = core_SlowDown(&tick); impact >= 0) {
        core_HurtByCrash(&tick, impact);
        core_Crash(&tick, impact, POINTS);
    }
    core_PushOut(&tick, POINTS, /*wheelsAlways=*/true);
    Water(&tick, kind);

    TestTipping(&tick);
    vehicle->traction = HasTraction(&tick);
    if (Fixed speed = core_LandHard(&tick, POINTS, 4)) core_Hurt(vehicle, core_LandingDamage(&tick, speed));
    veh_ApplyImpulses(vehicle, core_GetCorners(&tick));
    int32_t airStep = vehicle->overturned ? 750 : 187;
    CountWheelAir(&tick, airStep);

    constexpr int32_t ROOF_AIR = 7000;
    constexpr Fixed ROOF_FALL = -100000;
    bool roof = tick.touching[4] > 0 || tick.touching[5] > 0 || tick.touching[6] > 0;
    bool long_air = std::all_of(std::begin(vehicle->wheel_air), std::end(vehicle->wheel_air),
                                [](int32_t air) { return air > ROOF_AIR; });
    if (roof && tick.up.z < 0 && core_CanBeHurt(&tick) && long_air && vehicle->velocity.z < ROOF_FALL)
        core_Destroy(vehicle);

    UpdateCrashStates(&tick);
    Burn(&tick);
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
