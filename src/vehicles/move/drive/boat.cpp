// Boats, and amphibious vehicles in water. The hull is pushed, drifts, and sheds its drift.
#include "game/ticks.h"
#include "vehicles/move/drive/drive.h"
#include "vehicles/physics/emitters.h"
#include "world/env/environment.h"
#include "world/objects/items/itemdef.h"
#include "world/terrain/ground.h"
#include <algorithm>
#include <cstdlib>

static constexpr Fixed GRAVITY_STEP = 167, SETTLES = 0x209E;   // a tick
static constexpr Fixed DRIFTS_ABOVE = 0x180;
static constexpr Fixed TOO_HIGH = 0x7777;   // of a bank above the water

// Takes one part in 2^shift off the horizontal velocity. With 4 and 3 it rounds to nearest: 100
// loses 104 >> 3 = 13. With 0 and 6 it rounds down, so a positive part below 64 loses nothing.
static void LoseLevel(VehicleDcb* v, int add, int shift) {
    v->velocity.x -= (v->velocity.x + add) >> shift;
    v->velocity.y -= (v->velocity.y + add) >> shift;
}

// Gives how hard the thrust lifts the bow.
static Fixed Thrust(const VehicleMove& m) {
    VehicleDcb* v = m.vehicle;
    Fixed target = m.ai->current_speed;
    // Without an order the drag alone would leave such small remainders standing, so they are cut
    // to zero here, axis by axis.
    if (target == 0) {
        for (Fixed* part : {&v->velocity.x, &v->velocity.y})
            if (std::abs(*part) < DRIFTS_ABOVE) *part = 0;
        return 0;
    }
    if (m.up.z <= 0) return 0;   // the screw is in the air
    // The push grows with the ordered speed, not with the real one, and never exceeds it. With an
    // acceleration of 100 and an order of 25600 it is 100 + 100 + 200 = 400.
    Fixed most = std::abs(target), push = std::min(m.item->acceleration + (most >> 8) + (most >> 7), most);
    if (target < 0) push = -push;
    v->velocity.x += math_Mul(m.forward.x, push);
    v->velocity.y += math_Mul(m.forward.y, push);
    v->wheel_spin += target * 0x2000;
    return math_Mul(m.forward.z, push);
}

static void KeepCourse(const VehicleMove& m) {
    static constexpr Angle LEFT = 90 * ANGLE_DEGREE;
    VehicleDcb* v = m.vehicle;
    Fixed speed = std::min(math_Length2D(v->velocity.x, v->velocity.y), FIXED_ONE);
    // `off` splits the motion into a part along the hull, which becomes `drive_speed`, and a part
    // across it. A thirty-second of the latter is taken back: at yaw 0, drifting left at 3200,
    // `drift` is about -100 and y falls to 3100.
    Angle off = v->pose.yaw - math_FixedAtan2(v->velocity.y, v->velocity.x);
    v->drive_speed = math_Mul22(speed, math_Cos(off));
    Fixed drift = math_Mul22(speed, math_Sin(off)) >> 5;
    v->velocity.x += math_Mul22(drift, math_Cos(v->pose.yaw + LEFT));
    v->velocity.y += math_Mul22(drift, math_Sin(v->pose.yaw + LEFT));
    // A boat faster than ordered is dragged a second time in the tick.
    if (m.ai->current_speed < v->drive_speed) LoseLevel(v, 0, 6);
}

// It runs aground where the next step leads onto land.
static void MeetBank(VehicleDcb* v, Fixed lift) {
    // Looks one step ahead, so it must run before veh_Advance.
    Fixed ground = polytrn_GetGroundHeight(v->pose.position.x + v->velocity.x, v->pose.position.y + v->velocity.y);
    if (ground < envState.waterLevel) return;
    LoseLevel(v, 4, 3);
    v->spin_rate.yaw -= (v->spin_rate.yaw + 2) >> 2;
    // A bank is usually just heavy drag. The boat stops dead only if the thrust lifts the bow, the
    // bank is higher than TOO_HIGH and `support` is not set.
    if (lift <= 0 || ground - envState.waterLevel <= TOO_HIGH || v->support) return;
    v->velocity.x = v->velocity.y = 0;
    v->spin_rate.yaw = 0;
}

static void RaiseSpray(const VehicleMove& m) {
    VehicleDcb* v = m.vehicle;
    bool wet = v->flags & DCB_IN_WATER;
    if (game_WorldTicks % (wet ? 2 : 4)) return;
    veh_UpdateEmitter(v, wet ? EMITTER_3 : EMITTER_1, m.ai->current_speed);
    veh_UpdateEmitter(v, wet ? EMITTER_4 : EMITTER_2, wet ? v->drive_speed : m.ai->current_speed);
}

void veh_DriveBoat(const VehicleMove& m, MoveKind kind) {
    VehicleDcb* v = m.vehicle;
    veh_SteerToGoal(m);
    if (!(v->flags & DCB_AIRBORNE) || v->flags & DCB_IN_WATER) v->spin_rate.yaw = veh_GetYawRate(*v);
    Fixed lift = Thrust(m);
    LoseLevel(v, 0, 6);
    KeepCourse(m);
    if (!(v->flags & DCB_IN_WATER)) {
        v->velocity.z -= GRAVITY_STEP;
        LoseLevel(v, 4, 3);
        v->spin_rate.yaw -= (v->spin_rate.yaw + 2) >> 2;
    } else if (v->motion_latch_a)
        v->velocity.z -= SETTLES;
    MeetBank(v, lift);
    veh_Advance(v);
    Angle turn = v->spin_rate.yaw;
    // A thirty-second of the turn is lost before it is applied: 3200 becomes 3100. A negative rate
    // gets 1 more towards zero, so -10 becomes -9 while 10 stays.
    v->spin_rate.yaw = turn - ((turn + 16) >> 5) + (turn < 0 ? 1 : 0);
    veh_PhysicsBoat(v, kind);
    v->pose.yaw += v->spin_rate.yaw;
    veh_FollowMuzzle(m.ai);
    RaiseSpray(m);
    veh_PlayHorn(m);
    veh_PlayEngineStart(m);
    // A boat that only drifts sideways has no `drive_speed`, so its whole velocity is used
    // instead.
    veh_PlayEngine(m, v->drive_speed ? v->drive_speed : math_Length(v->velocity), /*longInAir=*/false);
    veh_PlayReverse(m);
}
