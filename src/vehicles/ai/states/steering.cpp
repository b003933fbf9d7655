// Where a vehicle steers to: its route's points or a fixed place, and how high the ground lies below it.
#include "missions/events/facts/relations.h"
#include "vehicles/ai/states/table.h"
#include "world/env/environment.h"
#include "world/objects/mission/tables.h"
#include "world/sim/collide/traces.h"
#include <algorithm>
#include <cstdlib>

Angle ai_HeadingTo(const DCB* from, FixedVec to) {
    return math_FixedAtan2(to.y - from->pose.position.y, to.x - from->pose.position.x);
}

int ai_FoldBearing(Angle relative) {
    int steps = static_cast<int>(static_cast<uint32_t>(relative) >> 24);
    return steps > 127 ? 256 - steps : steps;
}

// The longer side of the way to it. The others hardly count: 5 parts in 65536.
static Fixed GetDistance(FixedVec way) {
    int64_t x = std::abs(int64_t{way.x}), y = std::abs(int64_t{way.y}), z = std::abs(int64_t{way.z});
    int64_t distance = std::max(x, y) + ((z + std::min(x, y)) * 5 >> 16);
    return static_cast<Fixed>(std::min<int64_t>(distance, INT32_MAX));
}

int ai_UpdateSteerTarget(AiSteerTarget* steer, const DCB* vehicle) {
    if (steer->kind == STEER_KEEP) return 0;
    FixedVec goal = steer->goal;
    if (steer->kind == STEER_ROUTE) {
        steer->point_object = mission_GetRoutePoint(steer->route, steer->point);
        if (!steer->point_object) return -1;
        goal = steer->point_object->pose.position;
        steer->arrival_value = steer->point_object->size;
        steer->point_heading = steer->point_object->pose.yaw;
    } else if (steer->kind == STEER_POSITION) {
        steer->arrival_value = steer->goal_value;
        steer->point_heading = 0;
    } else {
        return -1;
    }
    steer->distance = GetDistance(goal - vehicle->pose.position);
    steer->heading = ai_HeadingTo(vehicle, goal);
    return 0;
}

void ai_TakeRoute(VehicleDcb* vehicle) {
    AiVehicleRecord* record = vehicle->vehicle_ai;
    if (!record || !vehicle->ai) return;
    record->steer = {};
    record->route_state = {};
    if (vehicle->ai->route_mode != 1) return;
    record->steer = {.kind = STEER_ROUTE, .route = vehicle->ai->route, .point = vehicle->ai->route_point};
    ai_UpdateSteerTarget(&record->steer, vehicle);
}

// --- Following

static void StayHere(VehicleDcb* vehicle) {
    vehicle->vehicle_ai->goal = vehicle->pose;
    vehicle->vehicle_ai->speed = 0;
}

// At a point of its route the next one becomes the goal. False: the route ends here.
static bool PassPoint(VehicleDcb* vehicle) {
    AiVehicleRecord* record = vehicle->vehicle_ai;
    AiSteerTarget& steer = record->steer;
    if (steer.kind != STEER_ROUTE || steer.distance >= steer.arrival_value) return true;
    record->route_state = {.turn_step = 0, .arrival_value = steer.arrival_value};
    evt_MarkGroupWaypoint(vehicle->mission_group, steer.route, steer.point);
    evt_MarkSsnWaypoint(vehicle->ssn, steer.route, steer.point);
    const MissionRoute& route = mission_Routes[steer.route];
    if (++steer.point < static_cast<int>(route.count)) return true;
    if (!(route.flags & ROUTE_ENDS)) {
        steer.point = 0;
        return true;
    }
    --steer.point;
    steer.kind = STEER_NONE;
    return false;
}

// The common part of both kinds. False: it stays where it is.
static bool SteerAlongRoute(VehicleDcb* vehicle, Fixed speed, bool slowsDown) {
    AiVehicleRecord* record = vehicle->vehicle_ai;
    AiSteerTarget& steer = record->steer;
    if (ai_UpdateSteerTarget(&steer, vehicle) != 0 || !PassPoint(vehicle)) {
        StayHere(vehicle);
        return false;
    }
    bool fights = record->state == HELO_COMBAT || record->state == GROUND_COMBAT;
    int64_t nextStep = int64_t{speed} * (fights ? 16 : record->think_interval);
    if (slowsDown && int64_t{steer.distance} - steer.arrival_value < nextStep) speed /= 2;
    record->speed = speed;

    FixedVec& goal = record->goal.position;
    FixedVec to = steer.kind == STEER_ROUTE ? steer.point_object->pose.position : steer.goal;
    if (steer.kind != STEER_KEEP) goal = {to.x, to.y, goal.z};
    record->goal.yaw = steer.heading;
    record->goal.pitch = record->goal.roll = 0;
    return true;
}

void ai_FollowRouteGround(VehicleDcb* vehicle) {
    const AiVehicleRecord* record = vehicle->vehicle_ai;
    bool patrols = record->state == GROUND_FOLLOWWP;
    SteerAlongRoute(vehicle, patrols ? record->patrol_speed : record->combat_speed, /*slowsDown=*/true);
}

void ai_FollowRouteAir(VehicleDcb* vehicle) {
    AiVehicleRecord* record = vehicle->vehicle_ai;
    const AiProfile& profile = *record->profile;
    bool patrols = record->state == HELO_FOLLOWWP;
    Fixed altitude = patrols ? profile.patrol_altitude : profile.combat_altitude;
    if (!SteerAlongRoute(vehicle, patrols ? record->patrol_speed : record->combat_speed, !profile.maintain_speed))
        return;
    record->climb_rate = patrols ? profile.patrol_climb : profile.combat_climb;

    Fixed& height = record->goal.position.z;
    const AiSteerTarget& steer = record->steer;
    if (record->fly_waypoint_z) {
        if (steer.kind == STEER_ROUTE) height = steer.point_object->pose.position.z;
        if (steer.kind == STEER_POSITION) height = steer.goal.z;
        height = std::max(height, ai_GroundHeightBelow(vehicle, 5 * FIXED_ONE));
    } else {
        Fixed ground = ai_GroundHeightBelow(vehicle, FLIGHT_SPREAD);
        height = profile.subtype == SUBTYPE_PLANE ? altitude : ground + altitude;
        height = std::max(height, ground + profile.min_agl);
    }
}

// --- The ground

Fixed ai_GroundHeightBelow(VehicleDcb* vehicle, Fixed spread) {
    static constexpr Fixed ABOVE = FIXED_ONE, REACH = 48 * FIXED_ONE;
    auto below = [vehicle](Fixed dx, Fixed dy) { return geo_RayCastNoSupport(vehicle, dx, dy, ABOVE, REACH); };
    Fixed centre = geo_RayCastFromObject(vehicle, 0, 0, ABOVE, REACH);
    Fixed height = centre;
    if (spread) {   // the highest counts most
        int64_t sum = 2 * int64_t{centre};
        Fixed highest = std::max(centre, 0);
        for (Fixed side : {below(0, spread), below(0, -spread), below(spread, 0), below(-spread, 0)}) {
            sum += side;
            highest = std::max(highest, side);
        }
        height = std::max(centre, static_cast<Fixed>((sum + 4 * int64_t{highest}) / 10));
    }
    if (vehicle->driver && envState.waterLevel) height = std::max(height, envState.waterLevel);
    bool isWreck = (vehicle->flags & DCB_DEAD || vehicle->health < 1) && vehicle->husk_model;
    return height + (isWreck ? vehicle->vehicle_ai->wreck_offset : vehicle->vehicle_ai->hover_offset);
}
