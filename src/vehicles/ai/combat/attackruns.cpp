// How helicopters and planes fly at their target, and how they look for one.
#include "core/math/distance.h"
#include "vehicles/ai/combat/combat.h"
#include "vehicles/ai/states/table.h"
#include <algorithm>
#include <cstdlib>

static constexpr Angle AWAY = 180 * ANGLE_DEGREE;
static constexpr Fixed SLIDE = FIXED_ONE / 4;   // sideways, a tick
// 64 of 256 is a quarter turn to either side, so everything in the front half counts as ahead.
static constexpr int AHEAD = 64;                // steps off the nose, of 256 a turn

static constexpr int RUN_OUT = 3 * TICKS_PER_SECOND;   // a plane that is past its target flies on before it turns

struct SearchPattern {
    Angle turn;
    int turns_until, straight_until;   // ticks without a target
};
static constexpr SearchPattern HELICOPTER_SEARCH = {90 * ANGLE_DEGREE, 2 * TICKS_PER_SECOND, 5 * TICKS_PER_SECOND},
                               PLANE_SEARCH = {35 * ANGLE_DEGREE, 5 * TICKS_PER_SECOND, 10 * TICKS_PER_SECOND};

static int BearingOff(const DCB* nose, const DCB* other) {
    return ai_FoldBearing(ai_HeadingTo(nose, other->pose.position) - nose->pose.yaw);
}

// Does nothing until target_time has passed `ticks`. Then it drops the target, so callers must not
// rely on record->target afterwards.
static void GiveUpAfter(VehicleDcb* vehicle, int ticks) {
    AiVehicleRecord* record = vehicle->vehicle_ai;
    if (record->target_time <= ticks) return;
    record->requested_state = record->resume_state;
    ai_SetTarget(vehicle, /*target=*/nullptr);
}

// Needs a target. The callers return right after it, without KeepLimits, so the least height above
// ground is kept here.
static void FlyAway(VehicleDcb* vehicle, Fixed height, Fixed ground) {
    AiVehicleRecord* record = vehicle->vehicle_ai;
    record->goal.yaw = ai_HeadingTo(vehicle, record->target->pose.position) + AWAY;
    record->goal.position.z = std::max(height, ground + record->profile->min_agl);
    record->speed = record->combat_speed;
    record->climb_rate = record->profile->combat_climb;
}

// A turn, straight on, and a turn to the other side, by how long it has had no target.
static void FlySearchPattern(VehicleDcb* vehicle, const SearchPattern& pattern) {
    AiVehicleRecord* record = vehicle->vehicle_ai;
    Angle side = record->target_time <= pattern.turns_until      ? pattern.turn
                 : record->target_time <= pattern.straight_until ? 0
                                                                 : -pattern.turn;
    // Counted from the present yaw at each call, so the turn goes on for as long as its phase
    // lasts. A helicopter turns by +90 degrees up to and including 2 seconds, flies straight up to
    // 5, then turns by -90.
    record->goal.yaw = vehicle->pose.yaw + side;
    record->speed = record->patrol_speed;
    record->climb_rate = record->profile->patrol_climb;
}

static void KeepLimits(VehicleDcb* vehicle, Fixed ground) {
    static constexpr Fixed HIGHEST = 50 * FIXED_ONE;
    AiVehicleRecord* record = vehicle->vehicle_ai;
    const AiProfile& profile = *record->profile;
    // A reference, so the corrections land in the goal itself. The jitter is added on top of the
    // ceiling, so the result need not be exactly 50 units above ground.
    Fixed& height = record->goal.position.z;
    if (height < ground + profile.min_agl)
        height = ground + profile.min_agl;
    else if (height > ground + HIGHEST)
        height = ground + HIGHEST + record->altitude_jitter;
    record->goal.position.x = record->goal.position.y = 0;
    record->goal.pitch = record->goal.roll = 0;
    record->climb_rate = profile.combat_climb;
}

// The minimum is applied last and wins. With a combat speed of 40 and a minimum of 10, 60 becomes
// 40 and 0 becomes 10.
static Fixed Limit(Fixed speed, const AiVehicleRecord* record) {
    return std::max(std::min(speed, record->combat_speed), record->profile->min_speed);
}

// --- Helicopters: they close in, and circle

static void HoverUnarmed(VehicleDcb* vehicle) {
    AiVehicleRecord* record = vehicle->vehicle_ai;
    static constexpr Fixed HEIGHT = 5 * FIXED_ONE;
    record->goal.position.z = ai_GroundHeightBelow(vehicle, HEIGHT) + HEIGHT;
    // Half a turn from wherever it points now, renewed with each call, so it keeps turning on the
    // spot.
    record->goal.yaw = vehicle->pose.yaw + AWAY;
    record->speed = 0;
    // One and a half times the combat climb. The division comes first and drops an odd unit: 7
    // gives 9.
    record->climb_rate = record->profile->combat_climb / 2 * 3;
}

static Fixed SpeedNear(VehicleDcb* vehicle, int64_t distance) {
    AiVehicleRecord* record = vehicle->vehicle_ai;
    const DCB* target = record->target;
    // What is left before the least chase distance. Spread over one think interval, it keeps the
    // helicopter from overshooting: 60 left at an interval of 10 gives 6, if a quarter of the
    // combat speed is no less.
    int64_t left = distance - record->profile->min_chase_dist;
    if (left >= 0)
        return static_cast<Fixed>(std::min<int64_t>(record->combat_speed / 4, left / record->think_interval));
    Fixed speed = target->vehicle_ai ? target->vehicle_ai->current_speed : ai_LevelSpeed(target);
    // Inside the least distance it matches the target's speed. If each has the other in its front
    // half, the speed is negative and it backs away.
    bool noseToNose = BearingOff(vehicle, target) <= AHEAD && BearingOff(target, vehicle) <= AHEAD;
    return noseToNose ? -speed : speed;
}

bool air_AttackRun(VehicleDcb* vehicle) {
    AiVehicleRecord* record = vehicle->vehicle_ai;
    const AiProfile& profile = *record->profile;
    const DCB* target = record->target;
    // Cleared at each run, so that sliding ends once the target is gone or farther off than
    // max_chase_dist.
    record->side_speed = 0;
    if (!target) {
        record->unarmed ? HoverUnarmed(vehicle) : FlySearchPattern(vehicle, HELICOPTER_SEARCH);
        return true;
    }
    Fixed ground = ai_GroundHeightBelow(vehicle, FLIGHT_SPREAD);
    record->goal.yaw = ai_HeadingTo(vehicle, target->pose.position);
    record->goal.position.z = ground + record->altitude_jitter + profile.combat_altitude;
    if (record->unarmed) {
        FlyAway(vehicle, record->goal.position.z, ground);
        return true;
    }
    Fixed distance = math_Distance2D(vehicle->pose.position, target->pose.position);
    bool isAhead = BearingOff(vehicle, target) <= AHEAD;
    if (distance > profile.radar_dist) {
        GiveUpAfter(vehicle, AI_PATIENCE);
    } else {
        if (distance >= profile.max_chase_dist) {
            record->speed = record->combat_speed;
        } else {
            record->goal.position.z = target->pose.position.z + record->altitude_jitter;
            record->speed = SpeedNear(vehicle, distance);
            record->side_speed = record->evade_side * SLIDE;
        }
        bool isNear = distance < profile.min_chase_dist;
        // Close by, the target need not be ahead. The line of fire is asked last because it runs
        // the sensor; a clear one starts the patience anew.
        if ((isAhead || isNear) && ai_HasLineOfFire(vehicle)) record->target_time = 0;
    }
    KeepLimits(vehicle, ground);
    // Limited without its sign, since the minimum would turn backing away into flying forward.
    // With a combat speed of 20, -30 becomes -20.
    Fixed speed = Limit(std::abs(record->speed), record);
    record->speed = record->speed < 0 ? -speed : speed;
    return true;
}

// --- Planes: they fly past, and come round again

bool air_PlaneAttackRun(VehicleDcb* vehicle) {
    AiVehicleRecord* record = vehicle->vehicle_ai;
    const AiProfile& profile = *record->profile;
    const DCB* target = record->target;
    if (!target) {
        FlySearchPattern(vehicle, PLANE_SEARCH);
        return true;
    }
    Fixed ground = ai_GroundHeightBelow(vehicle, FLIGHT_SPREAD);
    // A line of fire sets target_time to 0, so once the target is behind, the plane holds its
    // heading until more than RUN_OUT ticks have passed, then turns back to it.
    bool isAhead = BearingOff(vehicle, target) <= AHEAD, comesRound = record->target_time > RUN_OUT;
    record->goal.yaw = isAhead || comesRound ? ai_HeadingTo(vehicle, target->pose.position) : vehicle->pose.yaw;
    // No ground height is added here, unlike for helicopters; KeepLimits brings the goal into the
    // band above ground.
    record->goal.position.z = profile.combat_altitude + record->altitude_jitter;
    if (record->unarmed) {
        FlyAway(vehicle, record->goal.position.z, ground);
        return true;
    }
    Fixed distance = math_Distance2D(vehicle->pose.position, target->pose.position);
    if (distance > profile.radar_dist) {
        GiveUpAfter(vehicle, AI_PLANE_PATIENCE);
    } else {
        record->speed = record->combat_speed;
        if (isAhead && ai_HasLineOfFire(vehicle)) record->target_time = 0;
        if (distance < profile.max_chase_dist)
            record->goal.position.z = target->pose.position.z + record->altitude_jitter;
        if (distance < profile.min_chase_dist) {
            // This overrides the heading chosen above, so close to the target the plane flies
            // straight on.
            record->goal.yaw = vehicle->pose.yaw;
            // The distance the target moved since its previous position. For one that stands still
            // this is 0, which Limit raises to the plane's minimum speed.
            if (isAhead) record->speed = math_Distance2D(target->pose.position, target->previous.position);
        }
    }
    KeepLimits(vehicle, ground);
    record->speed = Limit(record->speed, record);
    return true;
}
