// Detours of computer drivers. Whom something solid holds up backs off with the wheel turned. Then he keeps to the free
// heading that is nearest to the one he wants, until that one is free, too.
#include "vehicles/move/frame/frame.h"
#include "vehicles/physics/body/box.h"
#include "world/sim/paths.h"
#include <algorithm>
#include <cstdlib>

// Whatever drives gets farther than HARDLY within his patience, also from a standing start.
static constexpr int PATIENCE = 75;
static constexpr Fixed HARDLY = FIXED_ONE / 3, CRAWL = 1465;   // 5 km/h
static constexpr int BACK_OFF = 250, PASS = 930, LOOK = 16;    // ticks, at most
static constexpr Fixed ROOM = 6 * FIXED_ONE, AHEAD = 10 * FIXED_ONE;
static constexpr Angle STEP = ANGLE_QUARTER / 9, TURN = 5 * STEP, SHARP = 6 * STEP;
static constexpr int STEPS = 15;

static Angle WantedHeading(const VehicleMove& m) {
    bool hasPoint = veh_FollowsRoute(*m.ai) && m.ai->steer.kind != STEER_NONE;
    return hasPoint ? m.ai->steer.heading : m.ai->goal.yaw;
}

// How many steps to that side of the wanted heading the way is free; STEPS where it is nowhere.
static int FindFreeStep(const VehicleMove& m, FixedVec from, int side) {
    VehicleBox box = veh_GetBox(m.vehicle);
    Fixed reach = box.Length() + AHEAD;
    if (veh_FollowsRoute(*m.ai)) reach = std::clamp(m.ai->steer.distance, FIXED_ONE, reach);
    for (int step = 0; step < STEPS; ++step) {
        FixedVec to = math_PointAhead({from, m.ai->detour.wanted + side * step * STEP}, reach);
        if (path_IsDrivable(m.vehicle, from, to, (box.Width() + FIXED_ONE) / 2)) return step;
    }
    return STEPS;
}

static void Start(const VehicleMove& m) {
    AiDetour& d = m.ai->detour;
    d.wanted = WantedHeading(m);
    FixedVec back = m.vehicle->pose.position - math_Scale(m.forward, ROOM);
    d.side = FindFreeStep(m, back, 1) <= FindFreeStep(m, back, -1) ? 1 : -1;
    d.ticks = BACK_OFF + PASS;
}

static void BackOff(const VehicleMove& m) {
    AiDetour& d = m.ai->detour;
    if (math_Length(m.vehicle->pose.position - d.place) > ROOM) d.ticks = PASS;
    m.ai->current_speed = -m.ai->current_speed / 2;
    m.ai->goal.yaw = m.vehicle->pose.yaw - d.side * TURN;   // in reverse the bow turns the other way
}

static void Pass(const VehicleMove& m) {
    AiDetour& d = m.ai->detour;
    if (veh_FollowsRoute(*m.ai)) d.wanted = WantedHeading(m);
    if (d.ticks % LOOK == 0 || d.ticks == PASS - 1) {
        int step = FindFreeStep(m, m.vehicle->pose.position, d.side);
        d.heading = d.wanted + (step == STEPS ? 0 : d.side * step * STEP);
    }
    bool isSharp = std::abs(int64_t{Angle(d.heading - m.vehicle->pose.yaw)}) > SHARP;
    if (d.heading == d.wanted && !isSharp) d.ticks = 0;
    m.ai->goal.yaw = d.heading;
    m.ai->current_speed = isSharp && m.style == STYLE_TRACKED ? 0 : m.ai->current_speed / 2;
}

bool veh_TakeDetour(const VehicleMove& m) {
    AiDetour& d = m.ai->detour;
    if (m.ai->current_speed == 0) d.ticks = 0;   // he is to stand
    if (d.ticks == 0) return false;
    --d.ticks;
    d.ticks >= PASS ? BackOff(m) : Pass(m);
    return true;
}

void veh_WatchProgress(const VehicleMove& m) {
    AiDetour& d = m.ai->detour;
    if (m.ai->current_speed < 0) return;   // he backs off
    FixedVec here = m.vehicle->pose.position;
    bool onRails = m.ai->profile && m.ai->profile->subtype == SUBTYPE_TRAIN;
    bool drives = m.ai->current_speed > CRAWL && !veh_IsBoat(m.style) && !onRails;
    if (drives && ++d.stuck < PATIENCE) return;
    if (drives && math_Length(here - d.place) < HARDLY && !veh_IsBehindDriver(m)) Start(m);
    d.place = here;
    d.stuck = 0;
}
