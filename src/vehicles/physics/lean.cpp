#include "vehicles/physics/lean.h"
#include "vehicles/physics/body/spin.h"
#include "world/objects/items/itemdef.h"
#include <algorithm>
#include <cmath>
#include <cstdlib>

namespace {

constexpr double DEGREE = 11930465;                            // as a binary angle
constexpr Angle RAISE_LEFT = 2386092, LOWER_LEFT = -2386239;   // 0.2 degrees a tick
constexpr double STRAIGHT = 2;                                 // degrees of steering

// 0 to 360.
double Degrees(Angle a) {
    double degrees = a * 8.381903e-8;
    return degrees < 0 ? degrees + 360 : degrees;
}

double Folded(double degrees) { return degrees > 180 ? 360 - degrees : degrees; }

int32_t LimitOf(const ItemDef& item) { return veh_ToInt(item.lean * double{0.1f} * 8192); }

void ClearRamp(VehicleDcb* vehicle) {
    vehicle->lean_ramp_base = 0;
    vehicle->lean_ramp_span = 0;
}

void Stop(VehicleDcb* vehicle) {
    vehicle->spin_rate.roll = 0;
    ClearRamp(vehicle);
}

void Keep(VehicleDcb* vehicle, double change) {
    vehicle->lean_prev_change = veh_ToInt(change * DEGREE);
    vehicle->lean_prev_angle = vehicle->lean_angle;
}

// A boat's roll speeds up to the middle of the way to its limit, and then slows down.
Angle RampStep(VehicleDcb* vehicle, int32_t leans, int32_t limit) {
    if (!vehicle->lean_ramp_span) {
        vehicle->lean_ramp_span = static_cast<uint16_t>(std::abs(limit - leans));
        vehicle->lean_ramp_base = leans;
    }
    double rate = vehicle->item->lean_velocity * double{0.1f} * double{0.01f};
    int32_t come = std::abs(leans - std::abs(vehicle->lean_ramp_base));
    double share = vehicle->lean_ramp_span ? std::min(double{1} * come / vehicle->lean_ramp_span, 1.0) : 0;
    return veh_ToInt((rate - 2 * rate * share) * DEGREE);
}

}   // namespace

void veh_LeanBoat(VehicleDcb* vehicle, Fixed lean) {
    constexpr Fixed LEVEL = 160;
    double steer = Degrees(vehicle->lean_angle), change = steer - Degrees(vehicle->lean_prev_angle);
    int32_t limit = LimitOf(*vehicle->item), leans = std::abs(lean);
    Angle& roll = vehicle->spin_rate.roll;
    vehicle->body_contact = true;

    if (Folded(steer) <= STRAIGHT) {
        Stop(vehicle);
        if (leans > LEVEL) roll = lean <= 0 ? RAISE_LEFT : LOWER_LEFT;
    } else if (steer < 180) {
        bool reversed = std::abs(change) > 0.001 && change * vehicle->lean_prev_change < 0;
        if (reversed) Stop(vehicle);
        if (lean <= 0)
            roll = RAISE_LEFT;
        else
            roll = leans > limit ? 0 : std::max(roll + RampStep(vehicle, leans, limit), 0);
    } else {
        if (change > 180) Stop(vehicle);
        if (lean >= 0)
            roll = -RAISE_LEFT;
        else
            roll = leans > limit ? 0 : std::min(roll - RampStep(vehicle, leans, limit), 0);
    }
    Keep(vehicle, change);
}

void veh_LeanBike(VehicleDcb* vehicle, Fixed lean, float rateOverride, float scaleOverride) {
    constexpr Fixed SLOW = 0x1000, LEVEL = 256, FULL_RATE = 8192;
    double steer = Degrees(vehicle->lean_angle), change = steer - Degrees(vehicle->lean_prev_angle);
    int32_t limit = LimitOf(*vehicle->item), leans = std::abs(lean);
    double rate = rateOverride != 0 ? double{rateOverride} : vehicle->item->lean_velocity * double{0.01f};
    bool moves = vehicle->drive_speed > SLOW, rights = leans > LEVEL && !(vehicle->flags & DCB_AIRBORNE);
    Angle& roll = vehicle->spin_rate.roll;
    vehicle->body_contact = moves || rights;

    if (moves && Folded(steer) > STRAIGHT) {
        bool left = steer > 180, over = leans > limit && (left ? lean < 0 : lean > 0);
        roll = over ? 0 : veh_ToInt((left ? -rate : rate) * DEGREE);
    } else {
        roll = 0;
        if (rights) {
            double scale = double{1} * leans / FULL_RATE;
            scale = scaleOverride != 0 ? scale * double{scaleOverride} : std::min(scale, 1.0);
            roll = veh_ToInt((lean >= 0 ? -scale : scale) * rate * DEGREE);
        }
        ClearRamp(vehicle);
    }
    if (moves) Keep(vehicle, change);
}

void veh_LeanPush(VehicleDcb* vehicle, bool oneCorner) {
    FixedMatrix pose;
    math_AnglesToMatrix(&pose, vehicle->pose);
    double steer = Degrees(vehicle->lean_angle);
    FixedVec side = math_GetFixedAxisY(pose);
    if (steer > 180) side = -side;
    int32_t strength =
        veh_ToInt(Folded(steer) * double{0.030303f} * vehicle->drive_speed * double{3.487723e-5f} * 2048);
    if (oneCorner) return veh_SetImpulse(vehicle, 1, strength, side);
    veh_SetImpulse(vehicle, 2, strength, side);
    veh_SetImpulse(vehicle, 3, strength, side);
}
