/*
 * Holds the arithmetic that the vehicle kinds share: steering towards a goal, changing the speed,
 * sliding, water drag and turret turning. Callers first set `drive_accel`, bound it with
 * veh_LimitDrive or veh_BrakeSlide, and then let veh_Accelerate add it to `drive_speed`. Steering
 * is kept in `steer_angle`, which veh_GetYawRate turns into a yaw rate in proportion to the speed.
 * A slide lives in two fields: `brake_axis`, which is zero when there is none, and `slide_tick`,
 * the tick from which its age counts.
 */
#include "vehicles/move/drive/drive.h"
#include "game/ticks.h"
#include "vehicles/physics/emitters.h"
#include "world/objects/items/itemdef.h"
#include <algorithm>
#include <cstdlib>

static constexpr Fixed STANDS_BELOW = 0x30;   // a tick

// The value comes in 64 bits so that callers can pass wide results. A negative bound must be
// caught first, because std::clamp needs its lower end not to exceed the upper.
int32_t veh_Limit(int64_t value, int64_t most) {
    return most <= 0 ? 0 : static_cast<int32_t>(std::clamp(value, -most, most));
}

// --- Steering

// At rest it may turn at `turn_rate`, at full speed only at `turn_rate2`. In reverse the limit rises above the first.
static int64_t GetTurnLimit(const VehicleMove& m, Fixed speed) {
    int64_t slow = m.item->turn_rate, fast = m.item->turn_rate2 ? m.item->turn_rate2 : m.item->turn_rate >> 2;
    if (m.top_speed == 0) return fast;
    // `left` is the share of the top speed not yet used. With limits of 400 and 100, half speed
    // gives 100 + 150 = 250, and half speed in reverse gives 100 + 450 = 550.
    int64_t left = std::clamp<int64_t>(FIXED_ONE - int64_t{speed} * FIXED_ONE / m.top_speed, 0, 16 * FIXED_ONE);
    // The cap keeps 32 times the limit, which veh_SteerToGoal computes, within 32 bits.
    return std::min<int64_t>(fast + ((left * (slow - fast) + 0x8000) >> 16), 0x1FFFFFF);
}

Fixed veh_GetTurningRadius(const VehicleMove& m, Fixed speed) {
    static constexpr int64_t RADIAN = 683565276;
    // The steering settles at 32 times the turn and the yaw rate takes a quarter of it, hence 8. A
    // limit of zero gives the largest radius instead of a division by zero.
    int64_t turnPerMetre = 8 * GetTurnLimit(m, speed);   // as veh_SteerToGoal and veh_GetYawRate have it
    return turnPerMetre <= 0 ? INT32_MAX
                             : static_cast<Fixed>(std::min<int64_t>(RADIAN * FIXED_ONE / turnPerMetre, INT32_MAX));
}

void veh_SteerToGoal(const VehicleMove& m) {
    VehicleDcb* v = m.vehicle;
    int32_t turn = veh_Limit((m.ai->goal.yaw - v->pose.yaw + 0x20) >> 6, GetTurnLimit(m, v->drive_speed));
    // Goes an eighth of the way to -32 * turn each tick, with 4 for rounding. From 0 with a turn
    // of 100 the step is -3196 >> 3 = -400. The minus sign is undone in veh_GetYawRate.
    v->steer_angle += (4 - 32 * turn - v->steer_angle) >> 3;
}

// A vehicle at rest gets no yaw from this, and in reverse the same steering turns it the other
// way.
Angle veh_GetYawRate(const VehicleDcb& v) { return math_Mul(v.steer_angle >> 2, -v.drive_speed); }

// --- Speed

Fixed veh_OnSlope(Fixed speed, const VehicleDcb& v) {
    // The square of the cosine makes uphill and downhill alike: at 60 degrees of pitch a quarter
    // of the speed is left.
    int64_t cosine = math_Cos(v.pose.pitch);
    return static_cast<Fixed>((speed * (cosine * cosine >> 22)) >> 22);
}

bool veh_IsTowed(const VehicleDcb& v) { return v.mounted_on && !(v.mounted_on->flags & DCB_PLAYER); }

void veh_LimitDrive(const VehicleMove& m, Fixed target) {
    VehicleDcb* v = m.vehicle;
    bool sameWay = (target < 0 && v->drive_speed < 0) || (target > 0 && v->drive_speed > 0);
    // When the order is opposed to the motion, neither limit applies and the caller's
    // `drive_accel` stands.
    if (sameWay) v->drive_accel = veh_Limit(v->drive_accel, m.item->acceleration);
    if (target == 0 && v->drive_speed != 0 && !veh_IsTowed(*v))
        v->drive_accel = veh_Limit(v->drive_accel, m.item->deceleration);
}

void veh_Accelerate(VehicleDcb* v, Fixed target) {
    v->drive_speed += v->drive_accel;
    if (target == 0 && std::abs(v->drive_speed) < STANDS_BELOW) v->drive_speed = 0;
    // Rounding makes `drive_accel` zero when the gap is small, for example (10 + 16) >> 5. Without
    // this step the speed would stay just short of the target.
    if (v->drive_accel == 0) v->drive_speed = target;
}

void veh_SpinWheels(const VehicleMove& m, Fixed target) {
    static constexpr Angle SLIDE_SPIN = -397934592;   // a tick
    VehicleDcb* v = m.vehicle;
    bool sliding = veh_IsSliding(*v);
    if (sliding && std::abs(int64_t{v->slip_spin}) < -int64_t{SLIDE_SPIN}) v->slip_spin = SLIDE_SPIN;
    v->wheel_spin += static_cast<Angle>(std::abs(int64_t{v->slip_spin})) + v->drive_speed * 0x2000;
    if (sliding || v->slip_spin == 0) return;
    if (target == 0) {
        v->slip_spin = 0;
        return;
    }
    // After a slide the extra spin fades faster the faster the vehicle goes: at 30720 it halves
    // each tick. At rest the factor is 1, so the wheels keep spinning under an order to move.
    v->slip_spin = static_cast<Angle>(v->slip_spin * std::clamp(1.0 - v->drive_speed / 61440.0, -1.0, 1.0));
    veh_EmitDust(v);
}

// --- Slides

static int32_t Now() { return std::max(game_WorldTicks, 1); }   // 0 means that there is no slide
static bool IsYoung(const VehicleMove& m) { return Now() - m.vehicle->slide_tick <= int64_t{m.item->tire_slip} * 5; }

static void EndSlide(VehicleDcb* v) {
    v->slide_tick = 0;
    v->brake_axis = {};
}

bool veh_IsSliding(const VehicleDcb& v) { return v.brake_axis != FixedVec{}; }

void veh_BrakeSlide(const VehicleMove& m) {
    VehicleDcb* v = m.vehicle;
    veh_EmitDust(v);
    if (v->drive_speed == 0) return;
    // A slide that has not started its clock, is young or is held by the hand brake loses speed.
    // An old one gains a sixteenth of the acceleration instead.
    bool brakes = v->slide_tick == 0 || IsYoung(m) || v->hand_brake_on;
    Fixed brake = std::min(m.item->deceleration, std::abs(v->drive_speed));   // to a stop, not past it
    Fixed change = brakes ? -brake : m.item->acceleration >> 4;
    v->drive_accel = v->drive_speed > 0 ? change : -change;
}

void veh_KeepSlide(const VehicleMove& m) {
    VehicleDcb* v = m.vehicle;
    // Without traction a young slide has its clock restarted, so it does not age until the wheels
    // grip again.
    if (v->slide_tick && IsYoung(m))
        v->slide_tick = Now();
    else
        EndSlide(v);
}

// True: it was, and the slide goes on.
static bool SwingBack(const VehicleMove& m) {
    static constexpr Fixed COS_21 = 0xEEEE;
    VehicleDcb* v = m.vehicle;
    FixedVec slide = math_Normalized({v->brake_axis.x, v->brake_axis.y, 0});
    FixedVec hull = math_Normalized({m.forward.x, m.forward.y, 0});
    if (v->drive_speed <= 0 || math_Dot(slide, hull) >= COS_21) return false;
    // The sign of the cross product tells on which side the hull lies. The products need 64 bits.
    // Each call turns the axis by one degree towards it.
    bool hullIsLeft = int64_t{slide.x} * hull.y > int64_t{slide.y} * hull.x;
    FixedMatrix turn;
    math_EulerToFixedMatrix(&turn, hullIsLeft ? ANGLE_DEGREE : -ANGLE_DEGREE, 0, 0);
    geo_RotatePoint(turn, v->brake_axis, &v->brake_axis);
    return true;
}

FixedVec veh_GetSlideVelocity(const VehicleMove& m) {
    static constexpr Fixed CRAWL = 0x100;
    VehicleDcb* v = m.vehicle;
    // Returns before the clock is started, so a slide begun under the hand brake ages only after
    // its release.
    if (v->hand_brake_on && v->drive_speed != 0) return math_Scale(v->brake_axis, v->drive_speed);
    if (v->slide_tick == 0) v->slide_tick = Now();
    if (IsYoung(m)) return math_Scale(v->brake_axis, v->drive_speed);

    bool backwards = math_Dot(v->brake_axis, m.forward) < 0;
    if (backwards && std::abs(v->drive_speed) > CRAWL) {
        // Taken before the speed changes, so the change is felt only in the next tick.
        FixedVec velocity = math_Scale(v->brake_axis, v->drive_speed);
        v->drive_speed += v->drive_speed >= 0 ? -m.item->acceleration : 0;
        if (v->drive_speed < 0) v->drive_speed += m.item->acceleration;
        return velocity;
    }
    if (!backwards && SwingBack(m)) return math_Scale(v->brake_axis, v->drive_speed);
    EndSlide(v);
    return math_Scale(m.forward, v->drive_speed);
}

void veh_StopOverturned(VehicleDcb* v) {
    v->velocity.x /= 2;
    v->velocity.y /= 2;
    v->drive_speed /= 2;
    v->spin_rate = {};
    v->wrecked = true;
}

// --- The world

void veh_SinkInWater(VehicleDcb* v) {
    if (!(v->flags & DCB_IN_WATER)) return;
    // Takes a quarter off each part, rounded: 100 becomes 75. Where a caller first adds a gravity
    // of 250, a free fall settles near 750 a tick.
    for (Fixed* part : {&v->velocity.x, &v->velocity.y, &v->velocity.z}) *part -= (*part + 2) >> 2;
    veh_LoseHealth(v, 2);
}

void veh_Advance(VehicleDcb* v) { v->pose.position = v->pose.position + v->velocity; }

void veh_FollowMuzzle(AiVehicleRecord* ai) {
    static constexpr Angle STEP = 0x2108421;   // 2.9 degrees
    // Until the yaw is within one step only the yaw moves. Then the whole pose is taken over, so
    // the turret does not swing past its aim.
    Angle away = ai->muzzle_pose.yaw - ai->turret_pose.yaw;
    if (std::abs(int64_t{away}) <= STEP)
        ai->turret_pose = ai->muzzle_pose;
    else
        ai->turret_pose.yaw += away > 0 ? STEP : -STEP;
}
