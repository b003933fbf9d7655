// Tanks. They turn on the spot, and slide on in the old direction while they do.
#include "audio/game/profiles.h"
#include "audio/game/sound.h"
#include "game/ticks.h"
#include "vehicles/move/drive/drive.h"
#include "vehicles/move/rotors.h"
#include "vehicles/physics/emitters.h"
#include "world/objects/items/itemdef.h"
#include <algorithm>
#include <cstdlib>

static constexpr Fixed GRAVITY_STEP = 250;   // a tick
static constexpr Fixed LIES_STILL = 0x1000, DRIVES = 0x2000;

// Widened to 64 bits because the smallest 32-bit value has no positive counterpart.
static bool IsTurningHard(const VehicleDcb& v) { return std::abs(int64_t{v.steer_angle}) > int64_t{4} * ANGLE_DEGREE; }

static void Drive(const VehicleMove& m, Fixed target) {
    VehicleDcb* v = m.vehicle;
    Fixed brakes = m.item->deceleration, speed = v->drive_speed;
    v->drive_accel = (target - speed + 16) >> 5;
    // A speed of 0 counts as forward here, which is why standing still is tested separately below.
    // In both cases twice the deceleration is the bound.
    bool reverses = target != 0 && (target < 0) != (speed < 0);
    if (speed == 0 || reverses)
        v->drive_accel = veh_Limit(v->drive_accel, int64_t{brakes} * 2);
    else if (!veh_IsSliding(*v) || !IsTurningHard(*v))
        veh_LimitDrive(m, target);
    else {
        // In a slide with hard steering, a fast tank or one without an order brakes at twice the
        // deceleration, a slow one with an order at only a quarter. With 400 that is 800 or 100.
        Fixed change = std::abs(speed) > LIES_STILL || target == 0 ? brakes * 2 : brakes >> 2;
        change = std::min(change, std::abs(speed));   // to a stop, not past it
        v->drive_accel = speed > 0 ? -change : change;
    }
    if (!v->overturned && !(v->flags & DCB_AIRBORNE) && v->traction) veh_Accelerate(v, target);
    // Turning adds to one track what it takes from the other, so on the spot they run in opposite
    // directions. The turn is still that of the previous tick, as Drive runs before the ground
    // step.
    Angle roll = v->drive_speed * 0x1000, turn = v->spin_rate.yaw;
    v->track_phase[0] += (roll - turn) * 8;
    v->track_phase[1] += (roll + turn) * 8;
}

// --- On the ground

// Where it slid while it turned comes back to the hull, 5 degrees a tick.
static void SwingBack(const VehicleMove& m) {
    static constexpr Fixed COS_20 = 0xEFFF, CREEPS = 0x500;
    VehicleDcb* v = m.vehicle;
    // The slide also ends when the tank creeps or goes backwards. As the step of 5 degrees is
    // smaller than this 20 degree margin, the axis cannot swing past the hull.
    if (v->drive_speed <= CREEPS || math_Dot(v->brake_axis, m.forward) >= COS_20) {
        v->brake_axis = {};
        return;
    }
    FixedVec left, up, side;
    // Builds a frame whose X axis is the slide and whose other axes stand square to it, even if
    // the hull's up does not. It is turned towards the side where the hull lies, and its X axis is
    // read back.
    math_CrossFixed(&left, m.up, v->brake_axis);
    math_CrossFixed(&up, v->brake_axis, left);
    math_CrossFixed(&side, v->brake_axis, m.forward);
    FixedMatrix frame;
    math_FixedIdentity(&frame);
    math_SetFixedAxisX(&frame, v->brake_axis);
    math_SetFixedAxisY(&frame, left);
    math_SetFixedAxisZ(&frame, up);
    math_RotateFixedMatrix(&frame, side.z > 0 ? 5 * ANGLE_DEGREE : -5 * ANGLE_DEGREE, 0, 0);
    v->brake_axis = math_GetFixedAxisX(frame);
}

static void TurnOnTheSpot(const VehicleMove& m) {
    VehicleDcb* v = m.vehicle;
    // Taken only when the pivot begins. Later ticks keep it while the hull turns away, and that
    // makes the tank slide on in the old direction. The axis already holds the sign, so the speed
    // below goes in without one.
    if (!veh_IsSliding(*v)) v->brake_axis = v->drive_speed < 1 ? -m.forward : m.forward;
    v->brake_axis.z = std::min(v->brake_axis.z, 0);
    v->velocity = math_Scale(v->brake_axis, std::abs(v->drive_speed));
    // The same formula as veh_GetYawRate with a fixed speed of 0x4000, so the tank turns even at
    // rest.
    v->spin_rate.yaw = math_Mul(v->steer_angle >> 2, -0x4000);
}

static void RaiseDust(const VehicleMove& m) {
    bool wet = m.vehicle->flags & DCB_IN_WATER;
    if (game_WorldTicks % (wet ? 2 : 4)) return;
    veh_UpdateEmitter(m.vehicle, wet ? EMITTER_3 : EMITTER_1, m.ai->current_speed);
    veh_UpdateEmitter(m.vehicle, wet ? EMITTER_4 : EMITTER_2, m.vehicle->drive_speed);
}

static void MoveOnGround(const VehicleMove& m, Fixed target) {
    VehicleDcb* v = m.vehicle;
    if (target == 0 && IsTurningHard(*v))
        TurnOnTheSpot(m);
    else {
        // Under an order and above DRIVES the slide axis is left as it is. The velocity follows
        // the hull either way, so the axis then matters only to those who ask veh_IsSliding, such
        // as Drive and the skid sound.
        bool drives = target != 0 && std::abs(v->drive_speed) > DRIVES;
        if (!drives && veh_IsSliding(*v)) SwingBack(m);
        FixedVec velocity = math_Scale(m.forward, v->drive_speed);
        if (drives && v->overturned) velocity.z = v->velocity.z;
        v->velocity = velocity;
        v->spin_rate.yaw = veh_GetYawRate(*v);
    }
    RaiseDust(m);
}

static void SlideOverturned(const VehicleMove& m) {
    VehicleDcb* v = m.vehicle;
    v->drive_speed += v->drive_speed > 0 ? -m.item->deceleration * 2 : m.item->deceleration * 2;
    // Only the length changes, so the wreck slides on the way it was going. Below LIES_STILL it is
    // stopped for good.
    v->velocity = math_Scale(math_Normalized(v->velocity), std::abs(v->drive_speed));
    if (std::abs(v->drive_speed) < LIES_STILL)
        veh_StopOverturned(v);
    else
        veh_EmitDust(v);
}

static void Recoil(VehicleDcb* v) {
    if (v->tilt_dir == FixedVec{}) return;
    // Clamped as a double, because converting a value outside the range of Fixed is undefined.
    // While `push_lock` is set the direction is kept and the push comes again next tick.
    auto push = static_cast<Fixed>(std::clamp(v->tilt_strength * 28.16, -1e9, 1e9));
    v->velocity = v->velocity + math_Scale(v->tilt_dir, push);
    if (!v->push_lock) v->tilt_dir = {};
}

// --- What is heard

static void Play(const VehicleMove& m, ProfileSlot slot) {
    snd_Play3D(snd_GetObjectSound(m.vehicle, slot), m.vehicle->pose.position, m.vehicle);
}

static void PlayPivot(const VehicleMove& m) {
    static constexpr Angle FAR = 10 * ANGLE_DEGREE;
    const VehicleDcb* v = m.vehicle;
    AiVehicleRecord* ai = m.ai;
    Angle turn = v->spin_rate.yaw;
    // The exclusive or is negative when the two signs differ, as with 50 and -30. Zero counts as
    // positive.
    bool turnsBack = (turn ^ ai->previous_turn) < 0;
    if (ai->sound_latch & LATCH_PIVOT) {
        // This tick only ends the pivot. A tank that turns back can therefore sound again in the
        // next tick at the earliest.
        if (v->drive_speed != 0 || turn == 0 || turnsBack) ai->sound_latch &= static_cast<uint8_t>(~LATCH_PIVOT);
    } else if (m.driver && v->drive_speed == 0 && turn != 0 &&
               std::abs(int64_t{Angle(ai->goal.yaw - v->pose.yaw)}) > FAR) {
        ai->sound_latch |= LATCH_PIVOT;
        Play(m, PROFILE_SWIVEL_SHIFT);
    }
    ai->previous_turn = turn;
}

// The tracks clank once for each stretch of ground.
static void PlayTracks(const VehicleMove& m) {
    static constexpr int32_t STRETCH = 0x7FFFF;
    AiVehicleRecord* ai = m.ai;
    if (game_WorldTicks % 2) return;
    // Adds this reading and the last one, because only every second tick is read. At a steady
    // 0x4000 that is 0x8000 a reading, so the tracks clank after 16 readings or 32 ticks. Forward
    // and backward motion cancel out.
    ai->clank += m.vehicle->drive_speed + ai->previous_speed;
    ai->previous_speed = m.vehicle->drive_speed;
    if (std::abs(int64_t{ai->clank}) <= STRETCH) return;
    ai->clank = 0;
    Play(m, PROFILE_DRIVE_REPEAT);
}

static void PlaySounds(const VehicleMove& m) {
    const VehicleDcb* v = m.vehicle;
    veh_PlayEngineStart(m);
    if (!v->wrecked) {
        bool longInAir = v->air_ticks > LONG_IN_AIR;
        // The latch is read before PlayPivot updates it, so the engine learns of a pivot one tick
        // after it begins.
        Angle pivot = m.ai->sound_latch & LATCH_PIVOT ? veh_Limit(std::abs(int64_t{v->spin_rate.yaw}), INT32_MAX) : 0;
        veh_PlayEngine(m, v->drive_speed, longInAir, pivot);
        veh_PlayReverse(m);
        veh_PlayHighRevs(m, &m.ai->air_sound_ticks, longInAir);
        veh_PlaySkid(m, veh_IsHeardSliding(*m.vehicle));
        PlayPivot(m);
    }
    veh_PlayHorn(m);
    veh_SpinGroundRotor(m.vehicle, m.ai);
    PlayTracks(m);
    ++m.ai->air_sound_ticks;
}

void veh_DriveTracked(const VehicleMove& m, MoveKind kind) {
    VehicleDcb* v = m.vehicle;
    // Has to come before the target is computed, as both the drive and the ground step work from
    // that target.
    if (v->body_contact && v->overturned) m.ai->current_speed = 0;
    veh_SteerToGoal(m);
    Fixed target = veh_OnSlope(m.ai->current_speed, *v);
    Drive(m, target);
    if (!(v->flags & DCB_AIRBORNE)) {
        if (v->traction)
            MoveOnGround(m, target);
        else if (v->physics_init && v->overturned)
            SlideOverturned(m);
    }
    v->velocity.z -= GRAVITY_STEP;
    // After gravity, so that the water also drags on this tick's fall.
    veh_SinkInWater(v);
    // A wreck loses its horizontal speed before Recoil, so a push can still move it in this tick.
    if (v->wrecked) v->velocity.x = v->velocity.y = 0;
    Recoil(v);
    veh_Advance(v);
    veh_PhysicsTracked(v, kind);
    // In the air only a quarter of the turn is applied, and a wreck does not turn at all.
    if (!v->wrecked) v->pose.yaw += v->flags & DCB_AIRBORNE ? v->spin_rate.yaw >> 2 : v->spin_rate.yaw;
    veh_FollowMuzzle(m.ai);
    PlaySounds(m);
}
