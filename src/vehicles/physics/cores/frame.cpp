#include "vehicles/physics/cores/frame.h"
#include "audio/game/profiles.h"
#include "audio/game/sound.h"
#include "core/log/assert.h"
#include "game/role.h"
#include "game/ticks.h"
#include "vehicles/ai/record.h"
#include "world/objects/items/itemdef.h"
#include <algorithm>
#include <cstdlib>

// --- Rest

bool core_IsStill(const VehicleDcb* vehicle, Fixed fall) {
    const FixedVec& v = vehicle->velocity;
    return vehicle->physics_init && !v.x && !v.y && v.z < 0 && v.z > -fall && !vehicle->drive_speed &&
           vehicle->spin_rate == SpinRate{} && !(vehicle->flags & (DCB_AIRBORNE | DCB_MOVED)) &&
           vehicle->hold_count <= 0;
}

bool core_HasWheelAir(const VehicleDcb* vehicle, int wheels) {
    return std::any_of(vehicle->wheel_air, vehicle->wheel_air + wheels, [](int32_t air) { return air != 0; });
}

bool core_AreSpringsStill(const VehicleDcb* vehicle, int wheels) {
    Fixed still = veh_ToInt(veh_GetSuspRest(*vehicle->item) * double{0.01f});
    return std::all_of(vehicle->bounce, vehicle->bounce + wheels,
                       [still](const WheelBounce& bounce) { return bounce.amplitude <= still; });
}

bool core_IsParked(const VehicleDcb* vehicle) {
    constexpr Fixed GRAVITY = 350;
    bool burns = vehicle->wrecked && vehicle->health > vehicle->item->criticaldrain;
    return core_IsStill(vehicle, GRAVITY) && veh_SamePose(vehicle->pose, vehicle->previous) &&
           !vehicle->bounce_energy && !vehicle->driver && !core_HasWheelAir(vehicle) && !burns;
}

void core_ClearWheelAir(VehicleDcb* vehicle, int wheels) {
    std::fill(vehicle->wheel_air, vehicle->wheel_air + wheels, 0);
}

void core_Rest(VehicleDcb* vehicle) {
    vehicle->pose.position.z -= vehicle->velocity.z;
    vehicle->velocity.z >>= 1;
}

void core_ForgetPush(VehicleDcb* vehicle) {
    constexpr int AWAKE = 200;
    if (!(vehicle->flags & DCB_MOVED) || game_WorldTicks - vehicle->moved_tick <= AWAKE) return;
    vehicle->flags &= ~DCB_MOVED;
    vehicle->moved_tick = 0;
}

void core_KeepOverturned(VehicleDcb* vehicle, bool keep) {
    if (!game_Role.host) return;
    vehicle->flags &= ~DCB_KEEP_OVERTURNED;
    if (keep) vehicle->flags |= DCB_KEEP_OVERTURNED;
}

// --- Contact

void core_SetAxes(CoreTick* tick) {
    math_AnglesToMatrix(&tick->body, tick->vehicle->pose);
    tick->forward = math_GetFixedAxisX(tick->body);
    tick->left = math_GetFixedAxisY(tick->body);
    tick->up = math_GetFixedAxisZ(tick->body);
}

void core_Start(CoreTick* tick) {
    ASSERT(tick->vehicle && tick->vehicle->item);
    core_SetAxes(tick);
    VehicleBox box = tick->box = veh_GetBox(tick->vehicle);
    tick->wheel_r = box.Width() >> 2;
    tick->track = box.wheel_left - box.wheel_right - 2 * tick->wheel_r;
    tick->base = box.wheel_front - box.wheel_rear - 2 * tick->wheel_r;
    veh_SetSlopes(&tick->probes, *tick->item);
}

void core_AddProbe(CoreTick* tick, FixedVec point, Fixed radius) {
    ASSERT(tick->probes.count < PROBES_MOST);
    ContactProbe& probe = tick->probes.probes[tick->probes.count++];
    math_TransformFixed(tick->body, point, &probe.centre);
    probe.radius = radius;
}

void core_AddWheelProbes(CoreTick* tick) {
    const VehicleBox& box = tick->box;
    Fixed r = tick->wheel_r, front = box.wheel_front - r, rear = box.wheel_rear + r;
    Fixed left = box.wheel_left - r, right = box.wheel_right + r, low = box.bottom + r;
    const Fixed* compressed = tick->vehicle->susp_comp;
    core_AddProbe(tick, {front, left, low + compressed[0]}, r);
    core_AddProbe(tick, {front, right, low + compressed[1]}, r);
    core_AddProbe(tick, {rear, right, low + compressed[2]}, r);
    core_AddProbe(tick, {rear, left, low + compressed[3]}, r);
}

void core_AddRoofProbes(CoreTick* tick) {
    const VehicleBox& box = tick->box;
    Fixed r = std::max(std::min((box.Height() >> 1) - 0x4000, (box.Width() >> 1) - 0x1000), 0x2000);
    Fixed middle = box.right + (box.Width() >> 1), quarter = box.Length() >> 2;
    for (int quarters : {1, 3, 2}) core_AddProbe(tick, {box.rear + quarters * quarter, middle, box.top - r}, r);
}

ContactGrade core_ProbeAgain(CoreTick* tick, bool wheelsAlways) {
    return wheelsAlways ? veh_ProbeContactSet(tick->vehicle, &tick->probes)
                        : veh_ProbeContacts(tick->vehicle, &tick->probes);
}

void core_Probe(CoreTick* tick, bool wheelsAlways) {
    tick->grade = core_ProbeAgain(tick, wheelsAlways);
    tick->hit = tick->probes.hit;
    for (int i = 0; i < tick->probes.count; ++i) tick->touching[i] = tick->rise[i] = tick->probes.probes[i].push.z;
}

Corners core_GetCorners(const CoreTick* tick) {
    return veh_GetFootprintCorners(tick->track, tick->base, tick->left, tick->forward, tick->vehicle->pose.position);
}

// --- Ends

void core_HoldBrake(CoreTick* tick, bool grips) {
    VehicleDcb* vehicle = tick->vehicle;
    if (!grips || !vehicle->hand_brake_on) return;
    bool driven = vehicle->vehicle_ai && vehicle->vehicle_ai->current_speed != 0;
    if (driven || (vehicle->drive_speed && vehicle->brake_axis == FixedVec{}))
        vehicle->brake_axis = math_Normalized({tick->forward.x, tick->forward.y, std::min(tick->forward.z, 0)});
}

void core_TipBrakeAxis(VehicleDcb* vehicle) {
    constexpr Fixed DOWNHILL = 0x7000;
    FixedVec& axis = vehicle->brake_axis;
    if (axis == FixedVec{} || vehicle->pose.position.z >= vehicle->previous.position.z) return;
    axis = math_Normalized({axis.x, axis.y, -DOWNHILL});
}

void core_StoreAngles(CoreTick* tick, bool yaw) {
    FixedPose& pose = tick->vehicle->pose;
    FixedPose angles;
    math_MatrixToAngles(&angles, tick->body);
    pose.pitch = angles.pitch;
    pose.roll = angles.roll;
    if (yaw) pose.yaw = angles.yaw;
}

void core_CountAir(CoreTick* tick) {
    tick->vehicle->air_ticks = tick->Has(DCB_AIRBORNE) ? tick->vehicle->air_ticks + 1 : 0;
}

Fixed core_Deepest(const CoreTick* tick, int first, int count) {
    return std::max(*std::max_element(tick->rise + first, tick->rise + first + count), -1);
}

Depths core_GetDepths(const CoreTick* tick) {
    const Fixed* t = tick->touching;   // the roof's probes are in the order of core_AddRoofProbes
    return {t[0], t[1], t[2], t[3], t[5], t[6], t[4]};
}

bool core_LiesStill(const CoreTick* tick) {
    constexpr Fixed FLAT = 0x2000, ON_EDGE = 0xF000;
    Depths touching = core_GetDepths(tick);
    Fixed tilt = std::abs(tick->left.z);
    bool onRoof = touching[ROOF_FRONT] > 0 && touching[ROOF_REAR] > 0 && tilt < FLAT;
    bool onSide = tilt > ON_EDGE && ((tick->Touches(0) && tick->Touches(3)) || (tick->Touches(1) && tick->Touches(2)));
    return onRoof || onSide || tick->DiagonalTouches();
}

void core_PlaySound(const VehicleDcb* vehicle, int slot, SndTrigSet* otherwise) {
    FixedVec at = vehicle->pose.position;
    auto* owner = const_cast<VehicleDcb*>(vehicle);
    if (SndTrigSet* own = snd_GetObjectSound(vehicle, slot))
        snd_Play3D(own, at, owner);
    else
        snd_Play3DDelayed(otherwise, at, owner);
}
