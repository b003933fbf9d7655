#include "vehicles/move/frame/frame.h"
#include "audio/game/profiles.h"
#include "audio/game/sound.h"
#include "game/role.h"
#include "game/ticks.h"
#include "vehicles/ai/effects.h"
#include "vehicles/ai/states/states.h"
#include "world/env/environment.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/dcb/poses.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/items/unittypes.h"
#include "world/sim/collide/traces.h"
#include "worldrender/particles/particles.h"
#include <algorithm>
#include <cstdlib>

static constexpr int SSN_STAGGER = 36, PROBE_TICKS = 8;

VehicleMove veh_StartMove(VehicleDcb* vehicle, MoveStyle style) {
    FixedMatrix body;
    math_AnglesToMatrix(&body, vehicle->pose);
    const ItemDef* item = vehicle->item;
    return {.vehicle = vehicle,
            .style = style,
            .item = item,
            .ai = vehicle->vehicle_ai,
            .driver = dcb_AsPerson(vehicle->driver),
            .top_speed = veh_IsBoat(style) ? item->water_speed : item->player_speed,
            .turn = game_TickCount + vehicle->ssn * SSN_STAGGER,
            .forward = math_GetFixedAxisX(body),
            .up = math_GetFixedAxisZ(body)};
}

// --- States

void veh_RequestDying(VehicleMove* m, AiState dying, AiState dead) {
    bool alive = !(m->vehicle->flags & DCB_DEAD) && m->vehicle->health > 0;
    if (!alive && !(m->vehicle->flags & DCB_DEAD) && m->ai->state != dying && m->ai->state != dead)
        m->ai->requested_state = dying;
}

void veh_LoseHealth(VehicleDcb* v, int points) {
    if (!game_Role.host || v->health <= 0) return;
    v->health = static_cast<int16_t>(std::max(v->health - points, 0));
    if (v->health == 0) v->last_attacker = nullptr;
}

bool veh_IsUnderWater(Fixed height) { return envState.waterLevel != 0 && height <= envState.waterLevel; }

bool veh_AreEyesUnderWater(const PersonDcb& person) {
    return veh_IsUnderWater(person.pose.position.z + person.eye_offset.z);
}

bool veh_IsPlayerDriving(const VehicleMove& m) {
    return m.driver && m.driver->flags & DCB_PLAYER && !veh_AreEyesUnderWater(*m.driver);
}

bool veh_IsRunning(const VehicleDcb& v) { return v.driver || !(v.item->attrib & ITEM_PLAYER_CONTROL); }

bool veh_IsDriveable(const VehicleMove& m) { return m.driver && !(m.vehicle->flags & (DCB_DEAD | DCB_DISABLED)); }

// --- Damage

static int FireOf(const VehicleMove& m) {
    switch (m.style) {
    case STYLE_WHEELED:
        return veh_Effects.fire_medium;
    case STYLE_TRACKED:
        return veh_Effects.fire_large;
    case STYLE_BOAT:
    case STYLE_PLAIN_BOAT:
        return m.item->unit_type == UNIT_LARGE_SHIP    ? veh_Effects.fire_large
               : m.item->unit_type == UNIT_MEDIUM_SHIP ? veh_Effects.fire_medium
                                                       : veh_Effects.fire_small;
    default:
        return veh_Effects.fire_small;
    }
}

void veh_Burn(const VehicleMove& m) {
    VehicleDcb* v = m.vehicle;
    bool burns = v->health > 0 && v->health <= m.item->criticalhp;
    bool smokes = v->health > 0 && !burns && v->health < m.item->hp >> 2;
    FixedVec at = v->pose.position;
    if (veh_IsBoat(m.style) && envState.waterLevel) at.z = std::max(at.z, envState.waterLevel);

    if (burns && game_Role.host && m.turn % 64 == 0)
        v->health = static_cast<int16_t>(std::max(v->health - m.item->criticaldrain, 0));
    if (burns && m.turn % (m.style == STYLE_AIRCRAFT ? 64 : 32) == 0)
        snd_Play3D(snd_GetObjectSound(v, PROFILE_WARNING), at, v);
    if (m.style != STYLE_PLAIN_WHEELED) {   // those only lose health
        if (burns && !ptl_IsEffectLive(v->fire_effect))
            v->fire_effect = ptl_SpawnStockEffect(v, /*direction=*/nullptr, at, FireOf(m));
        if (smokes && !ptl_IsEffectLive(v->smoke_effect))
            v->smoke_effect = ptl_SpawnStockEffect(v, /*direction=*/nullptr, at, veh_Effects.smoke);
    }
    ptl_MoveEffect(v->fire_effect, &at, &m.up);
    ptl_MoveEffect(v->smoke_effect, &at);
}

// --- Riding

// The vehicle keeps its place in the support's frame. The offset is taken 256 times as fine, or a slow turn would let
// it creep.
static void TurnWithSupport(VehicleDcb* v, const DCB& support) {
    static constexpr Fixed FAR = 120 * FIXED_ONE;
    FixedVec away = v->pose.position - support.pose.position;
    if (std::max({std::abs(away.x), std::abs(away.y), std::abs(away.z)}) > FAR) return;
    FixedMatrix before, now;
    math_EulerToFixedMatrix(&before, support.previous.yaw, support.previous.pitch, support.previous.roll);
    math_InvertFixed(before, &before);
    math_EulerToFixedMatrix(&now, support.pose.yaw, support.pose.pitch, support.pose.roll);
    FixedVec fine{away.x * 256 + 127, away.y * 256 + 127, away.z * 256 + 127};
    geo_RotatePoint(before, fine, &fine);
    geo_RotatePoint(now, fine, &fine);
    v->pose.position = support.pose.position + FixedVec{fine.x >> 8, fine.y >> 8, fine.z >> 8};

    Angle pitch = support.pose.pitch - support.previous.pitch, roll = support.pose.roll - support.previous.roll;
    v->pose.yaw += support.pose.yaw - support.previous.yaw;
    Angle apart = support.pose.yaw - v->pose.yaw;
    v->pose.pitch += math_Mul22(pitch, math_Cos(apart)) - math_Mul22(roll, math_Sin(apart));
    v->pose.roll += math_Mul22(roll, math_Cos(apart)) + math_Mul22(pitch, math_Sin(apart));
}

void veh_RideSupport(VehicleDcb* v) {
    const DCB* support = v->support;
    if (!support || !support->item_index || dcb_PoolOf(support) != POOL_MOVING) return;   // nothing else carries
    v->pose.position = v->pose.position + support->pose.position - support->previous.position;
    const FixedPose &now = support->pose, &before = support->previous;
    if (now.yaw != before.yaw || now.pitch != before.pitch || now.roll != before.roll) TurnWithSupport(v, *support);
}

// --- Clients

static int GlideSteps(Fixed distance, int most) {
    static constexpr struct {
        Fixed below;
        int steps;
    } STEPS[] = {{0x2AAA, 6}, {0x4000, 8}, {0x5555, 10}, {0x8000, 15}, {0x10000, 20}, {0x20000, 25}};
    for (auto [below, steps] : STEPS)
        if (distance < below) return steps;
    return most;
}

// What lies overturned or broken is turned by its own physics, and only what flies is lifted.
struct Follows {
    bool heading, height;
};
static Follows WhatFollows(const VehicleMove& m, bool jumps) {
    const VehicleDcb* v = m.vehicle;
    if (veh_IsBoat(m.style) || veh_IsPlain(m.style) || m.style == STYLE_AIRCRAFT) return {true, true};
    bool stands = !v->overturned && !v->wrecked;
    if (m.style == STYLE_BIKE) {
        bool rides = !v->bike_fallen && m.up.z >= 0;
        return {rides, jumps ? stands : stands && v->flags & DCB_AIRBORNE};
    }
    if (jumps) return {stands, stands || m.style == STYLE_TRACKED};
    return {stands, stands && v->flags & DCB_AIRBORNE};
}

static void StartGlide(const VehicleMove& m, const GlideLimits& limits) {
    static constexpr int HEADING_STEPS = 20;
    VehicleDcb* v = m.vehicle;
    FixedVec way = v->net_target - v->previous.position;
    Fixed distance = math_Length(way);
    v->net_steps = 0;
    if (distance > limits.far) {
        auto [heading, height] = WhatFollows(m, /*jumps=*/true);
        v->pose.position = {v->net_target.x, v->net_target.y, height ? v->net_target.z : v->pose.position.z};
        if (heading) v->pose.yaw = v->net_heading;
        v->net_target = {};
        v->net_heading = 0;
        return;
    }
    bool near = distance < limits.near;
    bool plain = veh_IsBoat(m.style) || veh_IsPlain(m.style) || m.style == STYLE_AIRCRAFT;
    Angle from = near && plain ? v->pose.yaw : v->previous.yaw;
    v->net_heading = (v->net_heading - from + HEADING_STEPS / 2) / HEADING_STEPS;
    v->net_target = {};
    if (near) return;
    int steps = GlideSteps(distance, limits.most_steps), half = steps / 2;
    v->net_steps = static_cast<int16_t>(steps);
    v->net_target = {(way.x + half) / steps, (way.y + half) / steps, (way.z + half) / steps};
}

void veh_GlideToHost(const VehicleMove& m, const GlideLimits& limits) {
    static constexpr int HEADING_TICKS = 20, FRESH_TICKS = 128;
    VehicleDcb* v = m.vehicle;
    if (v->net_age == 0) StartGlide(m, limits);
    auto [heading, height] = WhatFollows(m, /*jumps=*/false);
    if (v->net_age < HEADING_TICKS && heading) v->pose.yaw += v->net_heading;
    if (v->net_age < v->net_steps) {
        v->pose.position.x += v->net_target.x;
        v->pose.position.y += v->net_target.y;
        if (height) v->pose.position.z += v->net_target.z;
    }
    auto fade = [](Fixed* speed) { *speed -= (*speed + 64) >> 7; };
    if (v->net_age < FRESH_TICKS)
        ++v->net_age;
    else {
        fade(&m.ai->received_speed);
        if (m.style == STYLE_AIRCRAFT) fade(&m.ai->received_side_speed);
    }
    if (m.driver && m.driver == player_Local) return;
    m.ai->current_speed = m.ai->received_speed;
    m.ai->goal.yaw = m.ai->received_heading;
    if (m.style == STYLE_AIRCRAFT) m.ai->current_side_speed = m.ai->received_side_speed;
}

static void Follow(const VehicleMove& m) {
    static constexpr Fixed CRAWL = 293;   // 1 km/h
    const VehicleDcb* v = m.vehicle;
    if (!(v->flags & DCB_DEAD)) ai_AssumeState(m.ai, GROUND_PRETTY);   // computers drive on the host
    bool lies = m.style == STYLE_TRACKED && (v->overturned || v->wrecked || v->on_side);
    Fixed far = lies ? 0xC0000 : m.ai->received_speed < CRAWL ? 0x20000 : 0x60000;
    veh_GlideToHost(m, {.near = 0x2000, .far = far, .most_steps = 30});
}

// --- The frame

bool veh_BeginMove(VehicleMove* m) {
    VehicleDcb* v = m->vehicle;
    v->previous = v->pose;
    if (!m->ai) return false;
    if (m->ai->state == AI_STATE_NONE) ai_AssumeState(m->ai, GROUND_PRETTY);
    if ((veh_IsBoat(m->style) ? m->turn : game_WorldTicks) % PROBE_TICKS == 0)
        geo_RayCastFromObject(v, 0, 0, FIXED_ONE, 32 * FIXED_ONE);
    veh_RequestDying(m, GROUND_DYING, GROUND_DEAD);
    veh_Burn(*m);
    veh_RideSupport(v);
    if (!game_Role.host) Follow(*m);
    return !(v->flags & DCB_DEAD);
}

void veh_EndMove(VehicleDcb* vehicle) {
    dcb_BuildMatrix(&vehicle->matrix, vehicle);
    vehicle->flags |= DCB_MATRIX_SET;
}
