#include "vehicles/physics/body/attitude.h"
#include "game/role.h"
#include "vehicles/physics/body/box.h"
#include "vehicles/physics/contacts.h"
#include <algorithm>
#include <cstdlib>

namespace {

constexpr FixedVec DOWN = {0, 0, -FIXED_ONE};
constexpr Fixed SLOW = 0x1000;

struct Axes {
    FixedVec forward, left, up;
};

Axes AxesOf(const FixedMatrix& m) { return {math_GetFixedAxisX(m), math_GetFixedAxisY(m), math_GetFixedAxisZ(m)}; }

bool Touches(const Depths* touching, size_t i) { return touching && (*touching)[i] != 0; }

bool DiagonalTouches(const Depths* touching) {
    return (Touches(touching, 0) && Touches(touching, 2)) || (Touches(touching, 1) && Touches(touching, 3));
}

template <typename Choose> void PushCorners(VehicleDcb* vehicle, Choose choose, int32_t strength, FixedVec direction) {
    for (int i = 0; i < 4; ++i)
        if (choose(static_cast<size_t>(i))) veh_SetImpulse(vehicle, i, strength, direction);
}

void ClearWheelAir(VehicleDcb* vehicle) { std::fill(std::begin(vehicle->wheel_air), std::end(vehicle->wheel_air), 0); }

void ApplyAndSpin(VehicleDcb* vehicle, const Corners& corners, Attitude* result) {
    veh_ApplyImpulses(vehicle, corners);
    veh_ApplySpin(vehicle, result->body);
}

Corners FlatCorners(const VehicleDcb* vehicle, const FixedMatrix& body) {
    VehicleBox box = veh_GetBox(vehicle);
    Axes axes = AxesOf(body);
    return veh_GetFootprintCorners(box.Width(), box.Length(), axes.left, axes.forward, vehicle->pose.position);
}

// The wheels have lost their hold: whether it overturns is the host's decision, which clients hear by the flag.
bool Overturns(VehicleDcb* vehicle) {
    vehicle->body_contact = false;
    if (game_Role.host) vehicle->flags |= DCB_KEEP_OVERTURNED;
    if (!(vehicle->flags & DCB_KEEP_OVERTURNED)) return false;
    vehicle->overturned = true;
    vehicle->long_drop = false;
    return true;
}

// What the lean controllers ask for.
void Lean(VehicleDcb* vehicle, FixedMatrix* body) {
    math_RotateFixedMatrix(body, 0, vehicle->spin_rate.pitch, vehicle->spin_rate.roll);
}

void StandOnCorners(VehicleDcb* vehicle, const Corners& corners, Attitude* result) {
    veh_FrameFromCorners(corners, result->body, /*centre=*/nullptr);
    if (vehicle->body_contact) Lean(vehicle, result->body);
    veh_ApplySpin(vehicle, result->body);
}

Fixed MeanHeight(const Corners& corners) {
    int64_t sum = 0;
    for (const FixedVec& corner : corners) sum += corner.z;
    return static_cast<Fixed>(sum / 4);
}

void TipOver(VehicleDcb* vehicle, const Corners& corners, const Depths* touching, Attitude* result) {
    veh_ResetPhysicsState(vehicle);
    bool flies = vehicle->flags & DCB_AIRBORNE;
    double strength = flies ? 1 : game_Role.host ? 1.25 : 1.75;
    for (int i = 0; i < 4; ++i)
        if (flies || (touching && !Touches(touching, static_cast<size_t>(i))))
            veh_SetImpulse(vehicle, i, veh_ToInt(strength * vehicle->wheel_air[i]), DOWN);
    ApplyAndSpin(vehicle, corners, result);
}

void TumbleFast(VehicleDcb* vehicle, const Corners& corners, const Depths* touching, FixedVec up, Attitude* result) {
    auto touches = [touching](size_t i) { return Touches(touching, i); };
    auto clear = [touching](size_t i) { return touching && !Touches(touching, i); };
    PushCorners(vehicle, touches, 8000, -up);
    PushCorners(vehicle, clear, 800, up);
    veh_ApplyImpulses(vehicle, corners);
    FixedVec way = math_Normalized({vehicle->velocity.x, vehicle->velocity.y, 0});
    if (way != FixedVec{}) PushCorners(vehicle, touches, 8000, way);
    ApplyAndSpin(vehicle, corners, result);
    veh_ResetPhysicsState(vehicle);
}

// It falls over the end of its roof that touches, and then from side to side, until it lies flat; never beyond that,
// for it would rock for ever. `steepness`: of a tracked vehicle, 0 to 1.
void TumbleSlowly(VehicleDcb* vehicle, const Corners& corners, const Depths* touching, bool tracked, double steepness,
                  Attitude* result) {
    veh_ResetPhysicsState(vehicle);
    bool front = Touches(touching, ROOF_FRONT), rear = Touches(touching, ROOF_REAR), oneEnd = front != rear;
    int32_t strength = 8000 + veh_ToInt(steepness * (oneEnd ? 3000 : 6000));
    if (!tracked && oneEnd && rear) strength = 800;
    for (size_t i = 0; i < 4; ++i) {
        Fixed level = 2 * (corners[i].z - vehicle->pose.position.z);   // over the corner across from it
        bool falls = !oneEnd || (i >= 2) == front;
        if (falls && level > 0) veh_SetImpulse(vehicle, static_cast<int>(i), std::min(strength, level), DOWN);
    }
    ApplyAndSpin(vehicle, corners, result);
    veh_ResetPhysicsState(vehicle);
}

bool AttitudeOnWheels(VehicleDcb* vehicle, const Corners& corners, const Depths* touching, bool tracked,
                      Attitude* result) {
    Axes axes = AxesOf(*result->body);
    if (vehicle->wheels_off && !vehicle->overturned) {
        if (Overturns(vehicle)) TipOver(vehicle, corners, touching, result);
        if (vehicle->flags & DCB_AIRBORNE) return false;
    } else if (vehicle->overturned && !vehicle->body_contact) {
        veh_ApplySpin(vehicle, result->body);
        return false;
    } else if (vehicle->on_side) {
        veh_ResetPhysicsState(vehicle);
        if (!tracked || axes.up.z < 0) return false;
    } else if (vehicle->overturned) {
        Corners flat = FlatCorners(vehicle, *result->body);
        if (DiagonalTouches(touching)) veh_ResetPhysicsState(vehicle);
        if (vehicle->drive_speed >= SLOW) {
            TumbleFast(vehicle, flat, touching, axes.up, result);
            return false;
        }
        if (axes.up.z <= 0) {
            double steepness = tracked ? std::abs(axes.forward.z) / 65536.0 : 0;
            TumbleSlowly(vehicle, flat, touching, tracked, steepness < 0.1 ? 0 : steepness, result);
            return false;
        }
        veh_ResetPhysicsState(vehicle);
        vehicle->wrecked = true;
        vehicle->overturned = false;
        ClearWheelAir(vehicle);
    } else if (tracked && vehicle->push_lock) {
        veh_ApplySpin(vehicle, result->body);
        return false;
    }

    int64_t sum = 0;
    int above = 0;
    for (const FixedVec& corner : corners)
        if (corner.z > 0) {
            sum += corner.z;
            ++above;
        }
    result->height = above ? static_cast<Fixed>(sum / above) : MeanHeight(corners);
    StandOnCorners(vehicle, corners, result);
    return true;
}

}   // namespace

bool veh_AttitudeTracked(VehicleDcb* vehicle, const Corners& corners, const Depths* touching, Attitude* result) {
    return AttitudeOnWheels(vehicle, corners, touching, /*tracked=*/true, result);
}

bool veh_AttitudeStandard(VehicleDcb* vehicle, const Corners& corners, const Depths* touching, Attitude* result) {
    return AttitudeOnWheels(vehicle, corners, touching, /*tracked=*/false, result);
}

void veh_AttitudeBoat(VehicleDcb* vehicle, const Corners& corners, const Depths* touching, Attitude* result) {
    constexpr Fixed TIPPED = 0x9000, TUMBLES = 0x36FF;
    bool flies = vehicle->flags & DCB_AIRBORNE;
    FixedVec normal;
    math_CrossFixed(&normal, math_Normalized(corners[0] - corners[3]), math_Normalized(corners[3] - corners[2]));
    normal = math_Normalized(normal);
    bool capsizes = !vehicle->wrecked && std::abs(normal.z) < TIPPED && !vehicle->overturned && vehicle->long_drop;

    if (capsizes) {
        if (Overturns(vehicle) && std::all_of(std::begin(vehicle->wheel_air), std::end(vehicle->wheel_air),
                                              [](int32_t air) { return air >= 0; })) {
            veh_ResetPhysicsState(vehicle);
            veh_FitSpin(vehicle, corners, FIT_NORMALS);
        }
        if (flies) return;
    } else if (vehicle->overturned && !vehicle->body_contact && flies) {
        return veh_ApplySpin(vehicle, result->body);
    } else if (vehicle->overturned && vehicle->body_contact && !(vehicle->wrecked && !flies)) {
        FixedVec up = math_GetFixedAxisZ(*result->body);
        Corners flat = FlatCorners(vehicle, *result->body);
        auto clear = [touching](size_t i) { return !Touches(touching, i); };
        if (DiagonalTouches(touching)) veh_ResetPhysicsState(vehicle);
        if (vehicle->drive_speed > TUMBLES) {
            if (vehicle->wrecked) return;
            PushCorners(vehicle, clear, 0x50, up);
            veh_ApplyImpulses(vehicle, flat);
            if (vehicle->velocity != FixedVec{}) {
                int32_t strength = veh_ToInt(vehicle->drive_speed * double{9.765625e-5f}) * 80;
                PushCorners(vehicle, clear, strength, math_Normalized(vehicle->velocity));
                veh_ApplyImpulses(vehicle, flat);
            }
            PushCorners(vehicle, clear, 0x50, DOWN);   // for the next tick
            return veh_ApplySpin(vehicle, result->body);
        }
        if (vehicle->on_side) return;
        veh_ResetPhysicsState(vehicle);
        auto higher = [&](size_t i) { return flat[i].z > vehicle->pose.position.z; };
        if (up.z < 1)
            PushCorners(vehicle, higher, 16000, DOWN);
        else if (touching)
            PushCorners(vehicle, clear, 16000, DOWN);
        return ApplyAndSpin(vehicle, flat, result);
    }
    result->height = MeanHeight(corners);
    StandOnCorners(vehicle, corners, result);
}

// --- Bikes

static void ApplyOnEdge(VehicleDcb* vehicle, const Corners& corners, Attitude* result) {
    veh_ApplyImpulses(vehicle, corners, FIT_EDGES);
    veh_ApplySpin(vehicle, result->body);
}

// It lies down, or slides.
static void BikeLies(VehicleDcb* vehicle, const Corners& corners, const Depths& c, const Axes& axes, Attitude* result) {
    constexpr Angle TILT = 23860929, TILT_STEP = 298261;   // 2 degrees, gone after 80 ticks
    Fixed speed = std::abs(vehicle->drive_speed);
    bool hard = (c[0] > 250 && c[1] > 250) || c[4] > 0;
    if (hard || c[5] > 5000) vehicle->bike_fallen = false;
    bool rests = c[0] > 0 && c[1] > 0 && c[4] > 0 && speed < 8192;
    if (rests && !vehicle->on_side) {
        veh_ResetPhysicsState(vehicle);
        vehicle->on_side = true;
        if (speed > 4096) vehicle->bike_tilt = TILT;
    }
    if (vehicle->on_side) {
        math_RotateFixedMatrix(result->body, 0, vehicle->bike_tilt, 0);
        vehicle->bike_tilt = std::max(vehicle->bike_tilt - TILT_STEP, 0);
        return;
    }
    veh_ResetPhysicsState(vehicle);
    int32_t strength = speed < 257 ? 4000 : 5000;
    if (vehicle->bike_fallen) {
        veh_AddImpulse(vehicle, 0, strength, axes.up);
        veh_AddImpulse(vehicle, 3, strength, axes.up);
        ApplyOnEdge(vehicle, corners, result);
    }
    bool headDown = c[5] > 500 || axes.up.z < 0;
    for (int i : headDown ? std::array{0, 1} : std::array{2, 3})
        if (!c[static_cast<size_t>(i)]) veh_AddImpulse(vehicle, i, strength, axes.left);
    ApplyOnEdge(vehicle, corners, result);
}

void veh_AttitudeBike(VehicleDcb* vehicle, const Corners& corners, const Depths& points, Attitude* result) {
    Axes axes = AxesOf(*result->body);
    if (vehicle->overturned && vehicle->body_contact) return BikeLies(vehicle, corners, points, axes, result);
    if (vehicle->overturned) {
        if (vehicle->bike_fallen) {
            veh_AddImpulse(vehicle, 0, 5000, axes.up);
            veh_AddImpulse(vehicle, 3, 5000, axes.up);
            veh_ApplyImpulses(vehicle, corners, FIT_EDGES);
        }
        return veh_ApplySpin(vehicle, result->body);
    }
    if (vehicle->wheels_off) {
        if (game_Role.host) vehicle->flags |= DCB_KEEP_OVERTURNED;
        if (vehicle->flags & DCB_KEEP_OVERTURNED) {
            vehicle->overturned = true;
            vehicle->body_contact = vehicle->long_drop = false;
            if (game_Role.host) veh_EjectOccupants(vehicle);
        }
    } else {
        FixedVec up, forward;
        math_CrossFixed(&up, math_Normalized(corners[0] - corners[1]), axes.left);
        up = math_Normalized(up);
        math_CrossFixed(&forward, axes.left, up);
        math_SetFixedAxisX(result->body, math_Normalized(forward));
        math_SetFixedAxisZ(result->body, up);
        if (!(vehicle->flags & DCB_AIRBORNE))
            result->height = static_cast<Fixed>((int64_t{corners[0].z} + corners[1].z) / 2);
    }
    if (vehicle->body_contact && !vehicle->overturned) Lean(vehicle, result->body);
    veh_ApplySpin(vehicle, result->body);
}
