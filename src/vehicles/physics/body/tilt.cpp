#include "vehicles/physics/body/tilt.h"
#include "game/ticks.h"
#include "vehicles/physics/body/box.h"
#include "vehicles/physics/body/spin.h"
#include <algorithm>

namespace {

constexpr int TICKS = 40;   // until it is level again
constexpr FixedVec UP = {0, 0, FIXED_ONE};

// Pair n joins corner n and the next one: front, right, rear, left.
enum Pair { PAIR_FRONT, PAIR_RIGHT, PAIR_REAR, PAIR_LEFT, PAIR_NONE };
constexpr int Second(int pair) { return (pair + 1) & 3; }

struct Footprint {
    FixedVec forward, left, up;
    Fixed width, length;
    Corners corners;
    Corners ways;   // from the vehicle's position to each corner, as unit vectors
};

Footprint FootprintOf(const VehicleDcb* vehicle) {
    FixedMatrix pose;
    math_AnglesToMatrix(&pose, vehicle->pose);
    VehicleBox box = veh_GetBox(vehicle);
    Footprint f = {math_GetFixedAxisX(pose), math_GetFixedAxisY(pose), math_GetFixedAxisZ(pose), box.Width(),
                   box.Length()};
    f.corners = veh_GetFootprintCorners(f.width, f.length, f.left, f.forward, vehicle->pose.position);
    for (size_t i = 0; i < 4; ++i) f.ways[i] = math_Normalized(f.corners[i] - vehicle->pose.position);
    return f;
}

// The first of the largest positive values; `count` when none is positive.
int Largest(const Fixed* values, int count) {
    const Fixed* best = std::max_element(values, values + count);
    return *best > 0 ? static_cast<int>(best - values) : count;
}

void StartDecay(VehicleDcb* vehicle, int32_t strength, FixedVec direction) {
    if (!vehicle->spin_active) {   // no corner was pushed; the lock ends with the decay all the same
        vehicle->spin_active = true;
        vehicle->spin_quat.w = 1;
    }
    vehicle->spin_start_tick = game_WorldTicks;
    vehicle->spin_ticks = TICKS;
    vehicle->push_lock = true;
    vehicle->tilt_dir = math_Normalized(direction);
    vehicle->tilt_strength = strength;
}

}   // namespace

void veh_ApplyRecoilTilt(VehicleDcb* vehicle, int32_t strength, FixedVec direction) {
    if (!strength) return;
    Footprint f = FootprintOf(vehicle);
    Fixed sides[] = {math_Dot(direction, f.forward), math_Dot(direction, -f.left), math_Dot(direction, -f.forward),
                     math_Dot(direction, f.left)};
    veh_ResetPhysicsState(vehicle);
    if (int pair = Largest(sides, 4); pair != PAIR_NONE) {
        bool end = pair == PAIR_FRONT || pair == PAIR_REAR;
        double share = !end ? 1 : f.length ? double{1} * f.width / f.length : 0;
        for (int i : {pair, Second(pair)}) {
            Fixed along = math_Dot(direction, f.ways[static_cast<size_t>(i)]);
            veh_SetImpulse(vehicle, i, veh_ToInt(strength * 300.0 * share * along / 65536), -f.up);
        }
    }
    veh_ApplyImpulses(vehicle, f.corners);
    StartDecay(vehicle, strength, direction);
}

// Which pair of corners a hit lifts: those of the side that it strikes, or of the front or rear.
static int PairOf(const Footprint& f, FixedVec toHit, int corner, Fixed* sideways) {
    bool right = corner == 1 || corner == 2;
    *sideways = math_Dot(toHit, right ? -f.left : f.left);
    if (*sideways >= math_Dot(f.ways[0], f.left)) return right ? PAIR_RIGHT : PAIR_LEFT;
    return corner < 2 ? PAIR_FRONT : PAIR_REAR;
}

void veh_ApplyHitTilt(VehicleDcb* vehicle, int32_t strength, FixedVec direction, FixedVec impact) {
    if (!strength) return;
    Footprint f = FootprintOf(vehicle);
    FixedVec toHit = impact - vehicle->pose.position;
    toHit = math_Normalized({toHit.x, toHit.y, 0});
    Fixed nearness[4];
    for (size_t i = 0; i < 4; ++i) nearness[i] = math_Dot(toHit, f.ways[i]);
    veh_ResetPhysicsState(vehicle);
    if (int corner = Largest(nearness, 4); corner < 4) {
        Fixed sideways;
        int pair = PairOf(f, toHit, corner, &sideways);
        double lift = strength * 650.0 * 0.5;
        for (int i : {pair, Second(pair)}) veh_SetImpulse(vehicle, i, veh_ToInt(lift), UP);
        veh_ApplyImpulses(vehicle, f.corners);
        if (pair == PAIR_RIGHT || pair == PAIR_LEFT) {
            int pushed = pair == PAIR_RIGHT ? corner : corner == 0 ? 1 : 2;
            veh_SetImpulse(vehicle, pushed, veh_ToInt(sideways / 65536.0 * lift), direction);
            veh_ApplyImpulses(vehicle, f.corners);
        }
    }
    StartDecay(vehicle, strength, direction);
}
