#include "vehicles/physics/suspension.h"
#include "world/objects/items/itemdef.h"
#include <algorithm>
#include <cmath>

static constexpr float TOP_OF_WAVE = 1.57f;

// How far a wave has risen at its phase: 0 to 1.
static double WaveAt(float phase) { return std::min((std::sin(double{phase}) + 1) * 0.5, 1.0); }

static Fixed Compress(VehicleDcb* vehicle, int wheel, Fixed amount, int32_t stiffness, int64_t work) {
    WheelBounce& bounce = vehicle->bounce[wheel];
    Fixed limit = susp_travel - veh_GetSuspRest(*vehicle->item);
    bounce.phase = TOP_OF_WAVE;
    if (vehicle->susp_comp[wheel] > limit) {
        bounce.energy = 0;
        bounce.amplitude = limit;
        return 0;
    }
    vehicle->susp_comp[wheel] += amount;
    bounce.travel_left -= amount;
    int32_t spent = veh_ToInt(static_cast<double>(work) * stiffness * 0.5);
    bounce.energy = std::max(bounce.energy - spent, -1);
    if (vehicle->bounce_energy > 0) vehicle->bounce_energy -= spent;
    bounce.amplitude = std::min(vehicle->susp_comp[wheel], limit);
    return amount;
}

Fixed veh_SpringCompress(VehicleDcb* vehicle, int wheel, Fixed amount) {
    return Compress(vehicle, wheel, amount, vehicle->item->spring * 2, int64_t{amount} * amount);
}

Fixed veh_SpringCompressLinear(VehicleDcb* vehicle, int wheel, Fixed amount) {
    return Compress(vehicle, wheel, amount, vehicle->item->spring, amount);
}

static Fixed Swing(VehicleDcb* vehicle, int wheel, float step) {
    WheelBounce& bounce = vehicle->bounce[wheel];
    ItemDef& item = *vehicle->item;
    Fixed before = vehicle->susp_comp[wheel];
    bounce.phase = std::fmod(bounce.phase + step, 6.2831855f);
    vehicle->susp_comp[wheel] = veh_ToInt(WaveAt(bounce.phase) * bounce.amplitude);
    Fixed now = vehicle->susp_comp[wheel];
    bounce.travel_left = susp_travel - now;
    item.shock = std::clamp(item.shock, 0, 10);
    bounce.amplitude = veh_ToInt(bounce.amplitude * double{0.99f});
    if (now) return now - before;

    bounce.amplitude = veh_ToInt((11 - item.shock) * double{0.09090909f} * bounce.amplitude);
    constexpr int32_t STEP = susp_travel >> 4;
    if (vehicle->bounce_energy > 0) vehicle->bounce_energy -= (item.spring * 2 * STEP * STEP) >> 4;
    constexpr Fixed FALLING = -2000;
    if (vehicle->velocity.z < FALLING) bounce.amplitude >>= 2;
    return now - before;
}

Fixed veh_SpringSwing(VehicleDcb* vehicle, int wheel) { return Swing(vehicle, wheel, 0.2616667f); }
Fixed veh_SpringSwingSlow(VehicleDcb* vehicle, int wheel) { return Swing(vehicle, wheel, 0.087222226f); }

Fixed veh_SpringRelax(VehicleDcb* vehicle, int wheel, Fixed step) {
    Fixed before = vehicle->susp_comp[wheel];
    Fixed now = std::max(before - (step ? step : susp_travel >> 7), 0);
    vehicle->susp_comp[wheel] = now;
    vehicle->bounce[wheel].travel_left = susp_travel - now;
    return now - before;
}

Fixed veh_HullBob(VehicleDcb* vehicle, Corners* corners) {
    WheelBounce& bounce = vehicle->bounce[0];
    bounce.phase = std::fmod(bounce.phase + 0.03488889f, 6.2831855f);
    Fixed height = veh_ToInt(vehicle->bounce_energy * WaveAt(bounce.phase));
    if (corners)
        for (FixedVec& corner : *corners) corner.z += height;
    return height;
}

bool veh_CornerSpreadCheck(VehicleDcb* vehicle, const Corners& corners) {
    constexpr Fixed UNEVEN = 0x1500;
    Fixed highest = -1, second = -1, lowest = 100 * FIXED_ONE;
    for (const FixedVec& corner : corners) {
        if (corner.z > highest) {
            second = highest;
            highest = corner.z;
        } else if (corner.z > second) {
            second = corner.z;
        } else {
            lowest = std::min(lowest, corner.z);
        }
    }
    if (highest - lowest <= UNEVEN) return false;
    vehicle->drive_speed >>= 1;
    return true;
}
