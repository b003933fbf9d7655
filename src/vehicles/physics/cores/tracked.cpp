// Physics core of tanks.
#include "game/role.h"
#include "vehicles/ai/effects.h"
#include "vehicles/ai/record.h"
#include "vehicles/physics/cores/footing.h"
#include "vehicles/physics/cores/impact.h"
#include "vehicles/physics/suspension.h"
#include "world/env/environment.h"
#include "world/objects/items/itemdef.h"
#include <algorithm>
#include <cmath>
#include <cstdlib>

namespace {

// Ten spheres along the tracks: the four ends in the order of wheels, then three between them on each side, and three
// on the roof. Behind them come the bumpers.
constexpr int TRACK_POINTS = 10, POINTS = 13;
constexpr int ROOF = TRACK_POINTS;
constexpr int32_t AIR_STEP = 250;
constexpr Fixed SPRING_STEP = susp_travel >> 6, MOST_BOUNCE = 0xA000;

void AddProbes(CoreTick* tick) {
    const VehicleBox& box = tick->box;
    const VehicleDcb* vehicle = tick->vehicle;
    const Fixed *comp = vehicle->susp_comp, *track = vehicle->track_susp;
    Fixed r = tick->wheel_r, low = box.bottom + r, rear = box.wheel_rear + r;
    Fixed left = box.wheel_left - r, right = box.wheel_right + r;
    Fixed quarter = veh_ToInt(0.75 * box.Length()) >> 2;
    core_AddWheelProbes(tick);
    core_AddProbe(tick, {rear + 3 * quarter, left, low + comp[0]}, r);
    core_AddProbe(tick, {rear + quarter, left, low + comp[3]}, r);
    core_AddProbe(tick, {rear + 3 * quarter, right, low + comp[1]}, r);
    core_AddProbe(tick, {rear + quarter, right, low + comp[2]}, r);
    core_AddProbe(tick, {rear + 2 * quarter, left, low + track[0]}, r);
    core_AddProbe(tick, {rear + 2 * quarter, right, low + track[1]}, r);
    Fixed middle = box.right + (box.Width() >> 1), rise = (box.Width() >> 3) - 0x4000, part = box.Length() >> 2;
    core_AddProbe(tick, {box.rear + 3 * part, middle, box.top - rise}, r);
    core_AddProbe(tick, {box.rear + 2 * part, middle, box.top + rise}, r);
    core_AddProbe(tick, {box.rear + part, middle, box.top - rise}, r);
    veh_AddBumpers(&tick->probes, box, tick->body, r / 2);
}

// --- A wall ahead stops a tank dead; along others it slides

struct Walls {
    bool headOn[PROBES_MOST] = {};
    bool stop = false, hurt = false;
};

// +1 ahead, -1 back, 0 neither. Whom something has stopped can still drive away from it.
int WayOf(const VehicleDcb* vehicle) {
    Fixed wanted = vehicle->vehicle_ai ? vehicle->vehicle_ai->current_speed : 0;
    Fixed speed = vehicle->drive_speed ? vehicle->drive_speed : wanted;
    return speed > 0 ? 1 : speed < 0 ? -1 : 0;
}

Walls FindWalls(const CoreTick* tick) {
    constexpr Fixed HEAD_ON = -0xC000, STRAIGHT = -0xDEEE;
    constexpr Fixed FAST = 0x2256;   // 30 km/h
    const VehicleDcb* vehicle = tick->vehicle;
    FixedVec hull = math_Scale(tick->forward, WayOf(vehicle) * FIXED_ONE), sum;
    FixedVec way = math_Normalized(vehicle->brake_axis != FixedVec{} ? vehicle->brake_axis : hull);
    Walls walls;
    for (int i = 0; i < tick->probes.count; ++i) {
        const ContactProbe& probe = tick->probes.probes[i];
        if (!probe.hard) continue;
        sum = sum + probe.push;
        walls.headOn[i] = math_Dot(math_Normalized(probe.push), way) < HEAD_ON;
        walls.stop |= walls.headOn[i];
    }
    bool fast = math_Length(vehicle->pose.position - vehicle->previous.position) > FAST;
    walls.hurt = walls.stop && fast && math_Dot(math_Normalized(sum), way) < STRAIGHT;
    return walls;
}

void StopAt(CoreTick* tick, const Walls& walls) {
    VehicleDcb* vehicle = tick->vehicle;
    if (!walls.stop) return;
    double damage = std::abs(double{1} * vehicle->drive_speed) * tick->item->mass * double{2.5e-5f};
    vehicle->velocity.x = vehicle->velocity.y = vehicle->drive_speed = 0;
    vehicle->brake_axis = {};
    if (walls.hurt && core_CanBeHurt(tick)) core_Hurt(vehicle, damage);
}

bool HasTraction(const CoreTick* tick, const Walls& walls) {
    constexpr Fixed UPRIGHT = 0x2000;
    const VehicleDcb* vehicle = tick->vehicle;
    int left = WayOf(vehicle) >= 0 ? 0 : 3, right = WayOf(vehicle) >= 0 ? 1 : 2;
    bool free = !walls.headOn[left] && !walls.headOn[right];
    return free && tick->up.z > UPRIGHT && !vehicle->overturned && !vehicle->wrecked && !vehicle->on_side;
}

void LandHard(CoreTick* tick) {
    Fixed speed = core_LandHard(tick, 7, 4);
    double damage = double{1} * speed * tick->item->mass * double{0.00025f};
    if (speed) core_Hurt(tick->vehicle, tick->up.z < 0 ? damage / 2 : damage);
}

void UpdateCrashStates(CoreTick* tick) {
    constexpr Fixed STOPPED = 32;
    VehicleDcb* vehicle = tick->vehicle;
    if (vehicle->on_side && vehicle->drive_speed < STOPPED) vehicle->wrecked = true;
    if (vehicle->overturned && !vehicle->wrecked && vehicle->drive_speed > STOPPED) core_ClearWheelAir(vehicle);
    if (!vehicle->overturned && !vehicle->wrecked) core_KeepOverturned(vehicle, /*keep=*/false);
    if (vehicle->health <= 0 || !vehicle->wrecked) return;
    core_BurnDown(tick);
    core_Ignite(tick, vehicle->pose.position, veh_Effects.fire_large, tick->item->hp >> 2);   // it does not burn out
    if (!tick->Has(DCB_KEEP_OVERTURNED)) core_Right(tick);
}

// A tank on its side or roof stays there.
void TestSide(CoreTick* tick) {
    VehicleDcb* vehicle = tick->vehicle;
    bool lies = tick->up.z < 0 ? vehicle->overturned && vehicle->body_contact : vehicle->wrecked;
    if (!lies || !(tick->DiagonalTouches() || tick->Touches(11))) return;
    vehicle->on_side = true;
    core_ClearWheelAir(vehicle);
    core_RestOnBody(tick);
}

// --- Springs

void Release(CoreTick* tick, int wheel, Fixed limit) {
    WheelBounce& bounce = tick->vehicle->bounce[wheel];
    int32_t stiffness = tick->item->spring * 2;
    int32_t step = stiffness ? bounce.energy / stiffness : 0;
    if (!step) bounce.energy = 0;
    if (step) tick->rise[wheel] -= veh_SpringCompressLinear(tick->vehicle, wheel, std::min(step, limit));
}

void NoteBumps(CoreTick* tick, const Depths& depths) {
    VehicleDcb* vehicle = tick->vehicle;
    for (int i = 0; i < 4; ++i) {
        WheelBounce& bounce = vehicle->bounce[i];
        if (!depths[static_cast<size_t>(i)] && !vehicle->wheels_off && !vehicle->overturned)
            vehicle->wheel_air[i] += AIR_STEP;
        Fixed gap = tick->probes.probes[i].gap;
        if (gap > 0 && bounce.peak < gap && bounce.amplitude < 500) bounce.peak = gap / 2;
    }
}

void RunSprings(CoreTick* tick, const Depths& depths, Corners* corners) {
    constexpr int32_t MOST = 0x10000;
    VehicleDcb* vehicle = tick->vehicle;
    bool swings = std::all_of(std::begin(vehicle->wheel_air), std::end(vehicle->wheel_air),
                              [](int32_t air) { return air < 2000; });
    for (int i = 0; i < 4; ++i) {
        WheelBounce& bounce = vehicle->bounce[i];
        Fixed& rise = tick->rise[i];
        if (tick->item->spring) {
            if (!depths[static_cast<size_t>(i)] && !vehicle->wheels_off && !vehicle->overturned) {
                int32_t drop = std::max(vehicle->wheel_air[i] - AIR_STEP, 0);
                if (vehicle->carry_count <= 0) veh_RaiseCorner(corners, i, -drop);
                core_MarkDrop(tick, drop);
            }
            rise = std::max(rise, 0);
            if (bounce.peak >= 1 && rise) {
                bounce.energy = static_cast<int32_t>(
                    std::clamp<int64_t>(bounce.energy + int64_t{bounce.peak} * tick->item->mass, 0, MOST));
                bounce.peak = 0;
                vehicle->bounce_energy = veh_ToInt(vehicle->bounce_energy + std::trunc(bounce.energy * 1.25));
            }
            if (bounce.energy >= 1)
                Release(tick, i, SPRING_STEP);
            else if (bounce.amplitude && swings)
                rise -= veh_SpringSwingSlow(vehicle, i);
        }
        veh_RaiseCorner(corners, i, rise);
    }
}

// --- In the air, and on the ground

void Fly(CoreTick* tick, const Depths& depths) {
    constexpr Fixed ON_ITS_ROOF = -0x9000;
    VehicleDcb* vehicle = tick->vehicle;
    Corners corners = core_GetCorners(tick);
    bool onBody = vehicle->overturned || tick->up.z < 0;
    Fixed body = onBody ? *std::max_element(depths.begin(), depths.end()) : -1;
    if (body > 0 && vehicle->overturned && !vehicle->wrecked) vehicle->body_contact = true;
    if (!vehicle->overturned && !vehicle->wrecked)
        for (int i = 0; i < 4; ++i) {
            if (vehicle->bounce[i].energy > 0) Release(tick, i, SPRING_STEP);
            int32_t drop = vehicle->wheel_air[i] - AIR_STEP;
            if (vehicle->wheels_off || drop <= 0) continue;
            if (vehicle->carry_count <= 0) veh_RaiseCorner(&corners, i, -drop);
            if (drop > LONG_AIR && vehicle->velocity.z < 0) vehicle->long_drop = true;
        }
    if (body < 1) {
        if (tick->up.z > ON_ITS_ROOF) core_FollowTumble(tick, corners, veh_StartTumble);
        core_TakeOff(tick);
    } else {
        vehicle->pose.position.z += body;
        core_LandOnBody(tick, MOST_BOUNCE);
    }
    Attitude attitude = {&tick->body, 0};
    veh_AttitudeTracked(vehicle, corners, body < 1 ? nullptr : &depths, &attitude);
    core_StoreAngles(tick, vehicle->overturned);
}

void Stand(CoreTick* tick, const Depths& depths, Fixed lift, Fixed deepest) {
    constexpr Fixed LYING = 0x2000;
    VehicleDcb* vehicle = tick->vehicle;
    Corners corners = core_GetCorners(tick);
    core_HoldBrake(tick, tick->Touches(2) && tick->Touches(3));
    core_WaitForHost(tick);
    core_Land(tick, corners, MOST_BOUNCE, veh_StartTumble);
    RunSprings(tick, depths, &corners);

    Attitude attitude = {&tick->body, vehicle->pose.position.z};
    bool settled = veh_AttitudeTracked(vehicle, corners, &depths, &attitude);
    core_StoreAngles(tick, vehicle->overturned);
    Fixed firm = vehicle->wrecked ? 0 : 250;
    if ((depths[0] > firm && depths[2] > firm) || (depths[1] > firm && depths[3] > firm)) core_ClearWheelAir(vehicle);
    if (vehicle->overturned || tick->up.z <= 0 || vehicle->wrecked) {
        vehicle->pose.position.z += lift;
    } else if (!settled) {
        vehicle->pose.position.z += deepest;
    } else {
        vehicle->velocity.z = std::min(vehicle->velocity.z + attitude.height - vehicle->pose.position.z, 0);
        vehicle->pose.position.z = attitude.height;
        for (int i = 0; i < 4; ++i)
            if (Fixed gap = tick->probes.probes[i].gap; gap > 0) veh_SpringRelax(vehicle, i, gap);
    }
    for (int i = 0; i < 4; ++i)
        if (depths[static_cast<size_t>(i)] > 0) vehicle->wheel_air[i] = 0;
    if (!tick->Has(DCB_KEEP_OVERTURNED) && ((vehicle->overturned && tick->up.z < LYING) || vehicle->wrecked))
        core_Right(tick);
}

}   // namespace

void veh_PhysicsTracked(VehicleDcb* vehicle, MoveKind kind) {
    if (!vehicle || !vehicle->item) return;
    CoreTick tick = {.vehicle = vehicle, .item = vehicle->item};
    if (vehicle->on_side) vehicle->overturned = vehicle->wrecked = true;
    if (!vehicle->physics_init && !tick.Has(DCB_MOVED)) veh_ResetPhysicsState(vehicle);
    if (!vehicle->wrecked) core_StopSmoke(vehicle);
    if (core_IsParked(vehicle)) return core_Park(&tick);
    core_ForgetPush(vehicle);
    vehicle->track_susp[0] = (vehicle->susp_comp[0] + vehicle->susp_comp[3]) >> 1;
    vehicle->track_susp[1] = (vehicle->susp_comp[1] + vehicle->susp_comp[2]) >> 1;
    if (!vehicle->model) return;

    core_ClampSprings(tick.item);
    tick.item->flip = std::clamp(tick.item->flip, 0, 55);
    core_Start(&tick);
    tick.track = std::abs(tick.track);
    tick.base = std::abs(tick.base);
    AddProbes(&tick);
    core_Probe(&tick, /*wheelsAlways=*/true);
    Walls walls = FindWalls(&tick);   // of the first probe: the second one finds it pushed out
    if (Fixed impact = core_SlowDown(&tick); impact >= 0) core_Crash(&tick, impact, 7);
    core_PushOut(&tick, tick.probes.count, /*wheelsAlways=*/true);
    core_MeetWaterOnWheels(&tick, kind, /*hasSpray=*/true);

    core_TestTipping(&tick, /*heedsHost=*/false);
    StopAt(&tick, walls);
    vehicle->traction = HasTraction(&tick, walls);
    LandHard(&tick);
    veh_ApplyImpulses(vehicle, core_GetCorners(&tick));
    UpdateCrashStates(&tick);
    bool lies = vehicle->overturned || vehicle->body_contact || vehicle->on_side;
    if (!lies && tick.up.z < 0 && !tick.Has(DCB_KEEP_OVERTURNED)) core_Right(&tick);
    vehicle->bounce_energy = std::max(vehicle->bounce_energy, 0);

    // What each end of a track feels, and the roof.
    Depths depths;
    for (size_t i = 0; i < 4; ++i) depths[i] = std::max(tick.rise[i], tick.rise[i + 4]);
    for (size_t i = 0; i < 3; ++i) depths[i + 4] = tick.rise[ROOF + i];
    Fixed lift = core_Deepest(&tick, 0, POINTS), deepest = core_Deepest(&tick, 0, 8);
    NoteBumps(&tick, depths);
    TestSide(&tick);
    if (tick.DiagonalTouches() && !vehicle->on_side) vehicle->wheels_planted = true;
    if (core_Deepest(&tick, 8, 2) < 1 && deepest < 1)
        Fly(&tick, depths);
    else
        Stand(&tick, depths, lift, deepest);

    core_SettleSprings(&tick, 4);
    if (lift > 0 && tick.up.z < 0 && !tick.Has(DCB_KEEP_OVERTURNED)) core_Right(&tick);
    core_TipBrakeAxis(vehicle);
    core_CountAir(&tick);
    vehicle->wheels_off = false;
}
