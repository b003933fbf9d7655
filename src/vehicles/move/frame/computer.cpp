// Computer drivers: the AI's states say how fast and where to, and the driver adds what a driver minds: the turns of
// the route, whoever is in the way, and passengers who are still walking up.
#include "game/role.h"
#include "game/ticks.h"
#include "vehicles/ai/states/states.h"
#include "vehicles/move/drive/drive.h"
#include "vehicles/move/frame/frame.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/mission/airecord.h"
#include "world/objects/seats/seats.h"
#include <algorithm>
#include <cmath>
#include <cstdlib>

static constexpr Fixed THREE_QUARTERS = 0xC000;
static constexpr Angle HALF_TURN = 180 * ANGLE_DEGREE;
static int64_t Size(int64_t v) { return std::abs(v); }

// --- Crew and passengers

void veh_BurnWithoutCrew(const VehicleMove& m) {
    VehicleDcb* v = m.vehicle;
    if (!game_Role.host || m.item->minai <= 1 || v->health <= m.item->criticalhp) return;
    if (dcb_IsAtBoardingPoint(v) || dcb_CountOccupants(v) >= m.item->minai) return;
    v->health = m.item->criticalhp;
}

bool veh_AwaitsPassengers(VehicleDcb* vehicle) {
    auto people = dcb_People();
    bool expected = std::any_of(people.begin(), people.end(), [&](const PersonDcb& person) {
        const MissionAiRecord* orders = person.ai;
        return person.item_index && !(person.flags & (DCB_HIDDEN | DCB_DEAD)) && !person.mounted_on && orders &&
               orders->route == ROUTE_FOLLOW && orders->route_point == vehicle->ssn;
    });
    return expected && dcb_TryBoardVehicle(/*person=*/nullptr, vehicle);
}

// --- Others in the way

// How far a hull reaches towards a bearing: less across than along.
static Fixed ReachTowards(const DCB& object, Angle bearing) {
    Fixed half = object.size / 2;
    return half + math_Mul22(half, std::abs(math_Cos(object.pose.yaw - bearing)));
}

static bool IsInTheWay(const VehicleDcb& me, const VehicleDcb& other) {
    FixedVec way = me.pose.position - other.pose.position;
    int64_t near = int64_t{other.size} + FIXED_ONE + me.size, rise = int64_t{way.z} * 2;
    if (Size(way.x) > near || Size(way.y) > near || Size(rise) > near) return false;
    double distance = std::sqrt(double(way.x) * way.x + double(way.y) * way.y + double(rise) * double(rise));
    if (distance > double(near)) return false;
    Angle bearing = math_FixedAtan2(way.y, way.x);   // from it to us
    if (distance > double(int64_t{ReachTowards(me, bearing)} + FIXED_ONE + ReachTowards(other, bearing))) return false;
    return Size(Angle(me.pose.yaw - bearing - HALF_TURN)) <= 30 * ANGLE_DEGREE;
}

template <typename Act> static void ForThoseInTheWay(const VehicleDcb* me, Act act) {
    for (const VehicleDcb& other : dcb_Moving()) {
        if (!obj_IsVehicle(&other) || &other == me || &other == me->support || other.support == me) continue;
        bool isOwnGun = other.group && other.group == me->group;
        if (!isOwnGun && !(other.flags & DCB_HIDDEN) && IsInTheWay(*me, other)) act(other);
    }
}

Fixed veh_GiveWay(const VehicleMove& m, Fixed speed) {
    // Two that meet do not slow down alike, or neither would ever get past.
    Fixed factor = (((game_WorldTicks << 8) + m.vehicle->ssn) & 0x7FFF) + 0x4000;
    ForThoseInTheWay(m.vehicle, [&](const VehicleDcb&) { speed = math_Mul(speed, factor); });
    return speed;
}

bool veh_IsBehindDriver(const VehicleMove& m) {
    bool found = false;
    ForThoseInTheWay(m.vehicle, [&](const VehicleDcb& other) {
        bool faces = Size(Angle(other.pose.yaw - m.vehicle->pose.yaw)) > ANGLE_QUARTER;
        bool comes = faces && other.vehicle_ai && other.vehicle_ai->current_speed > 0;
        found |= veh_IsRunning(other) && !(other.flags & DCB_DEAD) && !comes;
    });
    return found;
}

// --- The route

void veh_PlanTurn(const VehicleMove& m, int perStep) {
    AiVehicleRecord* ai = m.ai;
    // Whoever was stopped by something starts the turn anew, from where he was pushed to.
    if (ai->sound_latch & LATCH_CRASH) ai->route_state.turn_step = 0;
    if (ai->steer.kind == STEER_NONE) return;
    if (!ai->route_state.turn_step && ai_UpdateSteerTarget(&ai->steer, m.vehicle) < 0) return;
    int64_t steps = std::max((ai->route_state.arrival_value >> 15) + 32, 1);
    int64_t away = Size(Angle(m.vehicle->pose.yaw - ai->steer.heading));
    auto planned = static_cast<Angle>(std::min<int64_t>(away / steps * perStep, INT32_MAX));
    // One plan serves for the whole way to a point, unless the vehicle has strayed: after a straight start it would
    // never turn back. And whoever circles round a point tightens the turn until he meets it.
    Angle& step = ai->route_state.turn_step;
    if (!step || planned / 2 > step)
        step = planned;
    else if (away > 60 * ANGLE_DEGREE && step < 60 * ANGLE_DEGREE)
        step += step >> 8;
}

// In the other states the state itself turns the vehicle: to chase, to flee, to turn about.
bool veh_FollowsRoute(const AiVehicleRecord& ai) {
    bool fightsOnRoute = ai.state == GROUND_COMBAT && ai.profile && ai.profile->combat_flags & AI_FOLLOW_WP;
    return ai.state == GROUND_FOLLOWWP || ai.state == GROUND_FORMATION || fightsOnRoute;
}

// The widest turn that still leads to the point: a wider one circles round it for ever.
static Fixed WidestTurn(const VehicleMove& m) {
    const AiSteerTarget& steer = m.ai->steer;
    const DCB* point = steer.kind == STEER_ROUTE ? steer.point_object : nullptr;
    FixedVec way = (point ? point->pose.position : steer.goal) - m.vehicle->pose.position;
    double near = steer.arrival_value * 0.75, distance = std::hypot(way.x, way.y);
    double aside = std::abs(way.y * double(m.forward.x) - way.x * double(m.forward.y)) / FIXED_ONE;
    if (aside <= near) return INT32_MAX;
    return static_cast<Fixed>(
        std::clamp((distance * distance - near * near) / (2 * (aside - near)), 1.0, double(INT32_MAX)));
}

// Who would miss his point and circle round it slows down, for that makes the turn tighter. Where that is not enough a
// tank stops and turns, and others first drive on. Gives how far to turn.
static Angle TurnTightly(const VehicleMove& m, Angle away) {
    static constexpr int SLOWER_MOST = 4;
    static constexpr Angle RADIAN = 683565276, STEERS = 30 * ANGLE_DEGREE / 3;
    AiVehicleRecord* ai = m.ai;
    Fixed widest = WidestTurn(m), speed = ai->current_speed;
    // Until the wheels have turned it goes straight on, which takes room.
    Fixed room = Size(m.vehicle->steer_angle) < STEERS ? widest - widest / 8 : widest;
    for (int i = 0; i < SLOWER_MOST && veh_GetTurningRadius(m, speed) > room; ++i)
        speed = math_Mul(speed, THREE_QUARTERS);
    if (veh_GetTurningRadius(m, speed) <= room) {
        ai->current_speed = speed;
        // For each metre it turns by an eighth of what it is asked for: less would miss a near point.
        Angle least = veh_Limit(int64_t{RADIAN} * 8 * FIXED_ONE / widest, HALF_TURN);
        return away < 0 ? std::min(away, -least) : std::max(away, least);
    }
    bool isBeside = Size(Angle(ai->steer.heading - m.vehicle->pose.yaw)) > 60 * ANGLE_DEGREE;
    if (isBeside && m.style == STYLE_TRACKED)
        ai->current_speed = 0;
    else if (isBeside)
        return 0;
    return away;
}

static void SteerAlongRoute(const VehicleMove& m) {
    AiVehicleRecord* ai = m.ai;
    Angle& step = ai->route_state.turn_step;
    veh_PlanTurn(m, m.style == STYLE_PLAIN_BOAT ? 16 : 32);
    if (ai->steer.kind == STEER_NONE) return;
    Angle away = std::clamp(ai->steer.heading - m.vehicle->pose.yaw, -step, step);
    static constexpr Angle LAND[] = {30 * ANGLE_DEGREE, 60 * ANGLE_DEGREE, INT32_MAX},
                           BOAT[] = {15 * ANGLE_DEGREE, 30 * ANGLE_DEGREE, 45 * ANGLE_DEGREE};
    if (int64_t{m.item->turn_rate2} * 64 < step)
        for (Angle limit : m.style == STYLE_PLAIN_BOAT ? BOAT : LAND)
            if (Size(away) > limit) ai->current_speed = math_Mul(ai->current_speed, THREE_QUARTERS);
    away = TurnTightly(m, away);
    // A little more than the way there, but less than half a turn: beyond that it would turn the other way.
    int64_t turn = away + int64_t{m.style == STYLE_PLAIN_BOAT ? 0 : away >> 3};
    ai->goal.yaw = m.vehicle->pose.yaw + veh_Limit(turn, HALF_TURN);
}

// A boat that drifts sideways steers into the drift, and slows down.
static void SteerAgainstDrift(const VehicleMove& m) {
    const VehicleDcb* v = m.vehicle;
    Angle heading = math_FixedAtan2(v->velocity.y, v->velocity.x);
    Fixed speed = std::min(math_Length2D(v->velocity.x, v->velocity.y), FIXED_ONE);
    Fixed lateral = static_cast<Fixed>(int64_t{math_Sin(v->pose.yaw - heading)} * speed >> 22);
    m.ai->goal.yaw += lateral * 0x4000;
    static constexpr struct {
        Fixed above, factor;
    } SLOWER[] = {{0x800, 0xC000}, {0x1000, 0x8000}, {0x2000, 0x6000}, {0x3000, 0x4000}};
    for (auto [above, factor] : SLOWER)
        if (std::abs(lateral) > above) m.ai->current_speed = math_Mul(m.ai->current_speed, factor);
}

void veh_FollowOrders(VehicleMove* m) {
    AiVehicleRecord* ai = m->ai;
    VehicleDcb* v = m->vehicle;
    bool parks = ai->resume_state == GROUND_PRETTY;
    if (ai->state == GROUND_PRETTY && !parks) ai_AssumeState(ai, GROUND_FOLLOWWP);
    ai->current_side_speed = ai->side_speed;
    ai->current_speed = ai->state == GROUND_PRETTY ? 0 : std::min(ai->speed, m->top_speed);
    veh_BurnWithoutCrew(*m);
    if (!veh_TakeDetour(*m) && veh_FollowsRoute(*ai))
        SteerAlongRoute(*m);
    else
        ai->route_state.turn_step = 0;
    if (m->style == STYLE_PLAIN_BOAT) SteerAgainstDrift(*m);
    ai->current_speed = veh_GiveWay(*m, ai->current_speed);
    if (veh_AwaitsPassengers(v)) {
        ai->goal.yaw = v->pose.yaw;
        ai->current_speed = ai->move_value = 0;
        v->flags &= ~DCB_HORN;
    }
    veh_WatchProgress(*m);
}
