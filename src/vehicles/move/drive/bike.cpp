// Bikes. The rider can lay one down and let it slide; then it goes where it went, not where it points.
#include "game/ticks.h"
#include "vehicles/move/drive/drive.h"
#include "vehicles/physics/emitters.h"
#include "world/objects/items/itemdef.h"
#include <algorithm>
#include <cstdlib>

static constexpr Fixed GRAVITY_STEP = 250, MOST_RISE = 0x4000;   // a tick
static constexpr Fixed LIES_STILL = 0x1000, SLIDES_FREELY = 0x4000, OVERTURNED_MOST = 0x6000;

// Runs first in the tick, because a zeroed `current_speed` is what Drive later takes as its
// target. The hand brake is worked out anew here and does not hold for a bike that already lies.
static void HoldHandBrake(const VehicleMove& m) {
    VehicleDcb* v = m.vehicle;
    v->hand_brake_on = m.driver && v->flags & DCB_BRAKE && !v->bike_fallen && v->front_ticks >= 1;
    if (v->hand_brake_on) m.ai->current_speed = 0;
    if (v->flags & DCB_STUNT && v->drive_speed > LIES_STILL) v->bike_down = v->bike_fallen = true;
    if (v->body_contact && v->overturned) m.ai->current_speed = 0;
}

static void Brake(const VehicleMove& m) {
    VehicleDcb* v = m.vehicle;
    Fixed change = std::min(m.item->deceleration, std::abs(v->drive_speed));   // to a stop, not past it
    if (v->drive_speed != 0) v->drive_accel = v->drive_speed > 0 ? -change : change;
}

// The plain wish is a thirty-second of the gap to the target: from 0 to 3200 it is 3216 >> 5 =
// 100. The branches below then bound or replace it, and veh_Accelerate applies it only with
// traction and on the ground.
static void Drive(const VehicleMove& m, Fixed target) {
    VehicleDcb* v = m.vehicle;
    if (v->bike_down && v->bike_fallen && v->drive_speed < SLIDES_FREELY)
        v->drive_accel += 25;   // it gathers speed
    else
        v->drive_accel = (target - v->drive_speed + 16) >> 5;
    bool grips = !v->hand_brake_on && v->traction && !v->wrecked;
    if (v->overturned)
        Brake(m);
    else if (veh_IsSliding(*v))
        veh_BrakeSlide(m);
    else if (grips)
        veh_LimitDrive(m, target);
    else {
        Brake(m);
        // At a standstill Brake leaves `drive_accel` as it was, so it still needs this bound.
        v->drive_accel = veh_Limit(v->drive_accel, m.item->deceleration);
    }
    if (!v->overturned && !(v->flags & DCB_AIRBORNE) && v->traction) veh_Accelerate(v, target);
    bool brakes = m.driver && m.driver->control & CONTROL_HAND_BRAKE;
    if (veh_IsRunning(*v) && !brakes) veh_SpinWheels(m, target);
}

static void RaiseDust(const VehicleMove& m) {
    VehicleDcb* v = m.vehicle;
    bool wet = v->flags & DCB_IN_WATER;
    if (game_WorldTicks % (wet ? 2 : 4)) return;
    veh_UpdateEmitter(v, wet ? EMITTER_3 : EMITTER_1, wet ? m.ai->current_speed : std::max(m.ai->current_speed, 0));
    veh_UpdateEmitter(v, wet ? EMITTER_4 : EMITTER_2, wet ? v->drive_speed : std::max(v->drive_speed, 0));
}

static void RollOnGround(const VehicleMove& m) {
    VehicleDcb* v = m.vehicle;
    FixedVec velocity;
    // The direction comes from the slide first, then from `travel_dir` for a fallen bike, and only
    // then from the hull.
    if (veh_IsSliding(*v)) {
        if (v->hand_brake_on && v->drive_speed != 0) v->bike_fallen = false;
        velocity = veh_GetSlideVelocity(m);
    } else
        velocity = math_Scale(v->bike_fallen ? math_Normalized(v->travel_dir) : m.forward, v->drive_speed);
    // An overturned bike keeps its vertical speed, so that gravity adds up from tick to tick.
    v->velocity = {velocity.x, velocity.y, v->overturned ? v->velocity.z : velocity.z};
    RaiseDust(m);
}

static void SlideOnGround(const VehicleMove& m) {
    VehicleDcb* v = m.vehicle;
    if (!v->overturned) {
        veh_KeepSlide(m);
        // The hull direction is flattened before it is normalised, so pitch takes nothing from the
        // horizontal speed. The vertical speed is left to gravity.
        FixedVec way = math_Normalized(v->bike_fallen ? v->travel_dir : FixedVec{m.forward.x, m.forward.y, 0});
        v->velocity.x = math_Mul(way.x, v->drive_speed);
        v->velocity.y = math_Mul(way.y, v->drive_speed);
        return;
    }
    // The direction is taken from the old velocity and only the length from `drive_speed`, so its
    // sign does not matter here. Below LIES_STILL the bike becomes a wreck.
    v->drive_speed = std::clamp(v->drive_speed, -OVERTURNED_MOST, OVERTURNED_MOST);
    v->drive_speed += v->drive_speed > 0 ? -m.item->deceleration : m.item->deceleration;
    v->velocity = math_Scale(math_Normalized(v->velocity), std::abs(v->drive_speed));
    if (std::abs(v->drive_speed) < LIES_STILL)
        veh_StopOverturned(v);
    else
        veh_EmitDust(v);
}

void veh_DriveBike(const VehicleMove& m, MoveKind kind) {
    VehicleDcb* v = m.vehicle;
    HoldHandBrake(m);
    veh_SteerToGoal(m);
    // This uses the speed from before Drive changes it. In the air the old rate stays, and only a
    // quarter of it turns the bike below.
    if (!(v->flags & DCB_AIRBORNE)) v->spin_rate.yaw = veh_GetYawRate(*v);
    Drive(m, veh_OnSlope(m.ai->current_speed, *v));
    if (!(v->flags & DCB_AIRBORNE)) {
        if (v->traction || v->hand_brake_on)
            RollOnGround(m);
        else if (v->physics_init)
            SlideOnGround(m);
    }
    // The cap comes before gravity, so a bike under it rises by at most 16384 - 250 = 16134 a
    // tick. One that lies on the ground is exempt.
    if (!v->bike_fallen || v->flags & DCB_AIRBORNE) v->velocity.z = std::min(v->velocity.z, MOST_RISE);
    v->velocity.z -= GRAVITY_STEP;
    veh_SinkInWater(v);
    // In whole half steps, so the smallest speeds do not move it.
    v->pose.position = v->pose.position + FixedVec{v->velocity.x / 2 * 2, v->velocity.y / 2 * 2, v->velocity.z / 2 * 2};
    veh_PhysicsBike(v, kind);
    v->pose.yaw += v->flags & DCB_AIRBORNE ? v->spin_rate.yaw >> 2 : v->spin_rate.yaw;
    veh_FollowMuzzle(m.ai);
    veh_FinishDrive(m, /*engineHeard=*/true);
    // Cleared only after the physics has run, so the stunt order must set it again next tick.
    // `bike_fallen` stays.
    v->bike_down = false;
}
