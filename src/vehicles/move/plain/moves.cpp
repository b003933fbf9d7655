// The drive steps of the plain model.
#include "game/ticks.h"
#include "vehicles/move/drive/drive.h"
#include "vehicles/move/plain/plain.h"
#include "vehicles/move/rotors.h"
#include "vehicles/physics/emitters.h"
#include "world/env/environment.h"
#include "world/objects/items/itemdef.h"
#include "world/terrain/ground.h"
#include <algorithm>
#include <cmath>
#include <cstdlib>

static constexpr Fixed GRAVITY_STEP = 167;                 // a tick
static constexpr Angle FASTEST_SPIN = 15 * ANGLE_DEGREE;   // a tick
static constexpr Angle ON_ITS_ROOF = 100 * ANGLE_DEGREE;

static void LoseLevel(VehicleDcb* v, int add, int shift) {
    v->velocity.x -= (v->velocity.x + add) >> shift;
    v->velocity.y -= (v->velocity.y + add) >> shift;
}

// Contacts, spin, and what lying on the roof costs.
static void Integrate(const VehicleMove& m, MoveKind kind, int overturnedDamage) {
    VehicleDcb* v = m.vehicle;
    SpinRate& rate = v->spin_rate;
    rate.yaw = rate.yaw - ((rate.yaw + 16) >> 5) - (rate.yaw >> 31);
    veh_LegacyIntegrate(v, kind != MOVE_LAND);
    for (Angle* part : {&rate.yaw, &rate.pitch, &rate.roll}) *part = std::clamp(*part, -FASTEST_SPIN, FASTEST_SPIN);
    v->pose.roll += rate.roll;
    v->pose.pitch += rate.pitch;
    v->pose.yaw += rate.yaw;
    if (std::max(std::abs(int64_t{v->pose.roll}), std::abs(int64_t{v->pose.pitch})) > ON_ITS_ROOF)
        veh_LoseHealth(v, overturnedDamage);
}

// --- On wheels

static bool Skid(const VehicleMove& m, FixedVec drive) {
    VehicleDcb* v = m.vehicle;
    Fixed off = math_Length2D(v->velocity.x - drive.x, v->velocity.y - drive.y);
    if (m.item->slip_speed == 0 || off <= m.item->slip_speed) return false;
    v->velocity.x += (drive.x - v->velocity.x + 16) >> 5;
    v->velocity.y += (drive.y - v->velocity.y + 16) >> 5;
    Angle heading = math_FixedAtan2(v->velocity.y, v->velocity.x);
    int64_t along = int64_t{math_Cos(v->pose.yaw - heading)} * math_Length2D(v->velocity.x, v->velocity.y) >> 22;
    if (along < 0) heading += INT32_MIN;
    v->spin_rate.yaw += static_cast<Angle>((Angle(heading - v->pose.yaw) * (std::abs(along) >> 4) + 0x8000) >> 16);
    return true;
}

static void DriveWheels(const VehicleMove& m) {
    VehicleDcb* v = m.vehicle;
    bool grounded = !(v->flags & DCB_AIRBORNE);
    if (grounded && v->drive_speed) {   // uneven ground
        int32_t place = (v->pose.position.x + v->pose.position.y) * 0x4000;
        v->spin_rate.roll += (place ^ 0x16968000) >> 15;
        v->spin_rate.pitch += (place ^ 0x29690000) >> 15;
    }
    Fixed target = veh_OnSlope(m.ai->current_speed, *v);
    v->drive_accel = (target - v->drive_speed + 16) >> 5;
    veh_LimitDrive(m, target);
    veh_Accelerate(v, target);
    v->wheel_spin += v->drive_speed * 0x2000;
    bool skids = false;
    if (grounded) {
        FixedVec drive = math_Scale(m.forward, v->drive_speed);
        skids = Skid(m, drive);
        if (!skids) v->velocity = {drive.x, drive.y, v->velocity.z + (drive.z - v->velocity.z) / 2};
        bool wet = v->flags & DCB_IN_WATER;
        if (game_WorldTicks % (wet ? 2 : 4) == 0)
            veh_UpdateEmitter(v, wet ? EMITTER_3 : EMITTER_2, wet ? m.ai->current_speed : v->drive_speed);
    }
    veh_PlaySkid(m, skids);
    v->velocity.z -= GRAVITY_STEP;
    veh_SinkInWater(v);
}

static void PlayWheels(const VehicleMove& m) {
    bool longInAir = m.vehicle->air_ticks > LONG_IN_AIR;
    veh_PlayEngineStart(m);
    veh_PlayEngine(m, m.vehicle->drive_speed, longInAir);
    veh_PlayReverse(m);
    veh_PlayHighRevs(m, &m.ai->air_sound_ticks, longInAir);
    veh_PlayHorn(m);
    veh_SpinGroundRotor(m.vehicle, m.ai);
    ++m.ai->air_sound_ticks;
}

void veh_DrivePlainWheeled(const VehicleMove& m, MoveKind kind) {
    VehicleDcb* v = m.vehicle;
    if (m.driver && m.item->attrib & ITEM_PLAYER_CONTROL) v->rotor_angle += ROTOR_FULL_SPEED;
    veh_SteerToGoal(m);
    if (!(v->flags & DCB_AIRBORNE)) v->spin_rate.yaw = veh_GetYawRate(*v);
    DriveWheels(m);
    veh_Advance(v);
    if (!(v->flags & DCB_AIRBORNE)) {
        v->spin_rate.roll += (v->spin_rate.yaw >> 6) * m.item->turnroll;
        v->spin_rate.pitch += v->drive_accel * 0x200 * m.item->speedpitch;
    }
    Integrate(m, kind, /*overturnedDamage=*/20);
    veh_FollowMuzzle(m.ai);
    PlayWheels(m);
}

// --- On water

static void Thrust(const VehicleMove& m) {
    VehicleDcb* v = m.vehicle;
    Fixed target = m.ai->current_speed;
    if (target == 0) {
        for (Fixed* part : {&v->velocity.x, &v->velocity.y})
            if (std::abs(*part) < 0x180) *part = 0;
        return;
    }
    Fixed most = std::abs(target), push = std::min(m.item->acceleration + (most >> 8) + (most >> 7), most);
    v->velocity = v->velocity + math_Scale(m.forward, target < 0 ? -push : push);
    v->wheel_spin += target * 0x2000;
}

// Gives the speed to the side.
static Fixed KeepCourse(const VehicleMove& m) {
    static constexpr Angle LEFT = 90 * ANGLE_DEGREE;
    VehicleDcb* v = m.vehicle;
    int64_t speed = std::min(math_Length2D(v->velocity.x, v->velocity.y), FIXED_ONE);
    Angle off = v->pose.yaw - math_FixedAtan2(v->velocity.y, v->velocity.x);
    auto lateral = static_cast<Fixed>(speed * math_Sin(off) >> 22);
    v->drive_speed = static_cast<Fixed>(speed * math_Cos(off) >> 22);
    v->velocity.x += static_cast<Fixed>(int64_t{math_Cos(v->pose.yaw + LEFT)} * (lateral >> 5) >> 22);
    v->velocity.y += static_cast<Fixed>(int64_t{math_Sin(v->pose.yaw + LEFT)} * (lateral >> 5) >> 22);
    return lateral;
}

// On the ground it lies as the ground does: it would tremble between the two.
static void LevelOut(VehicleDcb* v) {
    v->spin_rate.roll -= (v->spin_rate.roll + 8) >> 4;
    v->spin_rate.pitch -= (v->spin_rate.pitch + 8) >> 4;
    if (!(v->flags & (DCB_IN_WATER | DCB_AIRBORNE))) return;
    v->pose.roll -= (v->pose.roll + 16) >> 5;
    v->pose.pitch -= (v->pose.pitch + 16) >> 5;
}

static void RideWaves(VehicleDcb* v) {
    const FixedVec& at = v->pose.position;
    double phase = (((at.x + at.y) >> 10) + game_WorldTicks * 4) * 0.00390625;
    auto pitch = static_cast<Angle>(327680 * std::cos(1.4 * phase) + 655360 * std::cos(phase));
    auto roll = static_cast<Angle>(524288 * std::sin(0.8 * phase) + 655360 * std::sin(1.2 * phase));
    auto bob = static_cast<Fixed>(-1024 * std::sin(1.6 * phase));
    int damping = v->size > 0xC0000 ? 4 : v->size > 0x60000 ? 2 : 0;   // ships mind them less
    v->pose.pitch += pitch >> damping;
    v->pose.roll += roll >> damping;
    v->velocity.z = (envState.waterLevel - 0x400 - bob - at.z) >> 1;
}

static void DriveBoat(const VehicleMove& m) {
    VehicleDcb* v = m.vehicle;
    auto slowTurn = [v] { v->spin_rate.yaw -= (v->spin_rate.yaw + 2) >> 2; };
    LevelOut(v);
    if (v->drive_speed > m.ai->current_speed) LoseLevel(v, 0, 6);
    if (v->flags & DCB_IN_WATER)
        RideWaves(v);
    else {
        v->velocity.z -= GRAVITY_STEP;
        LoseLevel(v, 4, 3);
        slowTurn();
    }
    const FixedVec& at = v->pose.position;
    if (polytrn_GetGroundHeight(at.x + v->velocity.x, at.y + v->velocity.y) < envState.waterLevel) return;
    LoseLevel(v, 4, 3);
    slowTurn();
}

static void PlayBoat(const VehicleMove& m) {
    VehicleDcb* v = m.vehicle;
    veh_PlayEngineStart(m);
    veh_PlayEngine(m, v->drive_speed ? v->drive_speed : math_Length(v->velocity), /*longInAir=*/false);
    veh_PlayReverse(m);
    veh_PlayHorn(m);
    veh_SpinGroundRotor(v, m.ai);
    bool wet = v->flags & DCB_IN_WATER;
    if (game_WorldTicks % (wet ? 2 : 4)) return;
    veh_UpdateEmitter(v, wet ? EMITTER_3 : EMITTER_1, m.ai->current_speed);
    veh_UpdateEmitter(v, wet ? EMITTER_4 : EMITTER_2, wet ? v->drive_speed : m.ai->current_speed);
}

void veh_DrivePlainBoat(const VehicleMove& m, MoveKind kind) {
    VehicleDcb* v = m.vehicle;
    veh_SteerToGoal(m);
    if (!(v->flags & DCB_AIRBORNE) || v->flags & DCB_IN_WATER) v->spin_rate.yaw = veh_GetYawRate(*v);
    Thrust(m);
    LoseLevel(v, 0, 6);
    Fixed lateral = KeepCourse(m);
    DriveBoat(m);
    veh_Advance(v);
    Integrate(m, kind, /*overturnedDamage=*/200);
    Fixed heave = m.item->speedpitch * v->drive_speed;
    if (v->flags & DCB_IN_WATER && heave > 0) {
        v->pose.pitch += heave * 0x80;
        v->pose.roll -= m.item->turnroll * lateral * 0x100;
    }
    veh_FollowMuzzle(m.ai);
    PlayBoat(m);
}
