// Cars, lorries, trains, and amphibious vehicles on land.
#include "game/ticks.h"
#include "vehicles/move/drive/drive.h"
#include "vehicles/physics/emitters.h"
#include "world/objects/items/itemdef.h"
#include <cstdlib>

static constexpr Fixed GRAVITY_STEP = 324;   // a tick
static constexpr Fixed LIES_STILL = 0x1000;

static void HoldHandBrake(const VehicleMove& m) {
    VehicleDcb* v = m.vehicle;
    v->hand_brake_on = m.driver && v->flags & DCB_BRAKE && m.item->hand_brake;
    if (v->hand_brake_on || v->overturned) m.ai->current_speed = 0;
}

// A vehicle without grip can only brake.
static Fixed GetTarget(const VehicleMove& m) {
    const VehicleDcb* v = m.vehicle;
    Fixed target = m.ai->current_speed;
    if (!v->traction && !(v->flags & DCB_AIRBORNE)) target = v->drive_speed < 0 ? std::abs(target) : -std::abs(target);
    return veh_OnSlope(target, *v);
}

static void Drive(const VehicleMove& m, Fixed target) {
    VehicleDcb* v = m.vehicle;
    v->drive_accel = (target - v->drive_speed + 16) >> 5;
    if (!v->traction || v->wrecked)
        v->drive_accel = veh_Limit(v->drive_accel, m.item->deceleration >> 1);
    else if (veh_IsSliding(*v))
        veh_BrakeSlide(m);
    else
        veh_LimitDrive(m, target);
    veh_Accelerate(v, target);
    if (veh_IsRunning(*v) && !v->hand_brake_on) veh_SpinWheels(m, target);
}

static void RaiseDust(const VehicleMove& m) {
    VehicleDcb* v = m.vehicle;
    if (v->flags & DCB_IN_WATER) {
        if (game_WorldTicks % 2 == 0) veh_UpdateEmitter(v, EMITTER_3, m.ai->current_speed);
    } else if (game_WorldTicks % 4 == 0)
        veh_UpdateEmitter(v, EMITTER_2, v->drive_speed);
}

static void RollOnGround(const VehicleMove& m) {
    VehicleDcb* v = m.vehicle;
    FixedVec velocity = veh_IsSliding(*v) ? veh_GetSlideVelocity(m) : math_Scale(m.forward, v->drive_speed);
    if (!veh_IsSliding(*v)) v->slide_tick = 0;
    v->velocity = {velocity.x, velocity.y, v->overturned ? v->velocity.z : velocity.z};
    RaiseDust(m);
}

static void SlideOnGround(const VehicleMove& m) {
    VehicleDcb* v = m.vehicle;
    veh_KeepSlide(m);
    if (!v->overturned) {
        FixedVec velocity = math_Scale(m.forward, v->drive_speed);
        v->velocity = {velocity.x, velocity.y, m.forward.z < 0 ? velocity.z : v->velocity.z};
        return;
    }
    FixedVec way = math_Scale(math_Normalized({v->velocity.x, v->velocity.y, 0}), std::abs(v->drive_speed));
    v->velocity.x = way.x;
    v->velocity.y = way.y;
    if (std::abs(v->drive_speed) < LIES_STILL)
        veh_StopOverturned(v);
    else
        veh_EmitDust(v);
}

void veh_DriveWheeled(const VehicleMove& m, MoveKind kind) {
    VehicleDcb* v = m.vehicle;
    HoldHandBrake(m);
    veh_SteerToGoal(m);
    bool rolls = !(v->flags & DCB_AIRBORNE) && !v->overturned && !v->wrecked;
    if (rolls) v->spin_rate.yaw = veh_GetYawRate(*v);
    Drive(m, GetTarget(m));
    if (!(v->flags & DCB_AIRBORNE)) {
        if (v->traction || v->hand_brake_on)
            RollOnGround(m);
        else if (v->physics_init)
            SlideOnGround(m);
    }
    v->velocity.z -= GRAVITY_STEP;
    veh_SinkInWater(v);
    veh_Advance(v);
    veh_PhysicsWheeled(v, kind);
    if (!(v->flags & DCB_AIRBORNE) && v->traction && !v->overturned && !v->wrecked) v->pose.yaw += v->spin_rate.yaw;
    veh_FollowMuzzle(m.ai);
    veh_FinishDrive(m, /*engineHeard=*/!v->wrecked);
}
