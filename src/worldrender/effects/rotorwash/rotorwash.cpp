#include "core/math/random.h"
#include "game/ticks.h"
#include "world/env/environment.h"
#include "world/sim/view/camera.h"
#include "world/terrain/ground.h"
#include "world/terrain/surfaces.h"
#include "worldrender/effects/rotorwash/volumes.h"
#include "worldrender/effects/wakes/wakes.h"
#include "worldrender/particles/particles.h"
#include "worldrender/particles/stock.h"
#include <algorithm>
#include <cstdlib>

RotorWash rotorwash_State;

void rotorwash_Reset() { rotorwash_State = {}; }

RotorWashHandle rotorwash_Create(uint16_t owner, Fixed innerRadius, Fixed outerRadius, Fixed strength) {
    RotorWash& wash = rotorwash_State;
    int slot = 0;
    while (slot < wash.used && wash.volumes[slot].owner != WASH_NO_OWNER) ++slot;
    if (slot == WASH_VOLUMES) return 0;
    wash.used = std::max(wash.used, slot + 1);
    wash.volumes[slot] = {.owner = owner,
                          .last_tick = game_TickCount,
                          .inner_radius = innerRadius,
                          .outer_radius = outerRadius,
                          .margin = 3 * outerRadius,
                          .strength = strength,
                          .speed_fraction = FIXED_ONE};
    return wash.HandleOf(wash.volumes[slot]);
}

static RotorWashVolume* FindOwned(RotorWashHandle handle, uint16_t owner) {
    RotorWashVolume* volume = rotorwash_State.Find(handle);
    return volume && volume->owner == owner ? volume : nullptr;
}

RotorWashVolume* rotorwash_Move(RotorWashHandle handle, uint16_t owner, const FixedMatrix& pose, Fixed height,
                                Fixed strength, Fixed speedFraction) {
    RotorWashVolume* volume = FindOwned(handle, owner);
    if (!volume) return nullptr;
    volume->matrix = pose;
    volume->height = height;
    volume->centre = pose.t;
    Fixed reach = volume->margin + height;
    volume->box_min = pose.t - FixedVec{reach, reach, reach};
    volume->box_max = pose.t + FixedVec{reach, reach, reach};
    volume->strength = strength;
    volume->speed_fraction = speedFraction;
    return volume;
}

void rotorwash_Delete(RotorWashHandle handle, uint16_t owner) {
    RotorWashVolume* volume = FindOwned(handle, owner);
    if (!volume) return;
    ptl_StopEffect(volume->dust_effect);
    *volume = {};
}

Fixed rotorwash_GetSurface(FixedVec point) {
    return std::max(polytrn_GetSampleHeight(point.x, point.y), envState.waterLevel);
}

// --- Dust

static bool IsWater(Fixed surface) { return envState.waterLevel != 0 && surface == envState.waterLevel; }

static int ChooseDust(FixedVec point, Fixed surface) {
    if (IsWater(surface)) return ptl_Stock.RwWater;
    switch (polytrn_GetSurfaceType(point.x, point.y)) {
    case TSD_GRASS:
        return ptl_Stock.RwGrass;
    case TSD_SNOW:
        return ptl_Stock.RwSnow;
    case TSD_SAND:
        return ptl_Stock.RwSand;
    default:
        return ptl_Stock.RwDust;
    }
}

static void EmitDust(RotorWashVolume* volume, FixedVec point, Fixed surface) {
    rotorwash_State.emitting = rotorwash_State.HandleOf(*volume);
    int stock = ChooseDust(point, surface);
    if (stock != volume->dust_stock || !ptl_IsEffectLive(volume->dust_effect)) {
        ptl_StopEffectIfAny(volume->dust_effect);
        volume->dust_effect = ptl_SpawnEffect({.flags = SPAWN_MANUAL, .stock_number = stock, .position = point});
        volume->dust_stock = stock;
    }
    ptl_EmitAt(volume->dust_effect, point);
    rotorwash_State.emitting = 0;
}

static Fixed RandomShare() { return static_cast<Fixed>(math_RandomC()); }

// From a point of the rotor's disc down with the air, a metre at a time, for a half to all of the volume's height.
static void BlowPuff(RotorWashVolume* volume, Angle angle) {
    constexpr Fixed LEAST_RADIUS = 5 * FIXED_ONE, RIM = FIXED_ONE;
    Fixed radius = LEAST_RADIUS + math_Mul(RandomShare(), volume->inner_radius - RIM - LEAST_RADIUS);
    FixedVec point, down = rotorwash_GetDownwash(*volume);
    math_TransformFixed(volume->matrix, {math_Mul22(radius, math_Cos(angle)), math_Mul22(radius, math_Sin(angle)), 0},
                        &point);
    int steps = (volume->height / 2 + math_Mul(RandomShare(), volume->height / 2)) >> 16;
    for (; steps > 0; --steps) {
        FixedVec next = point + down;
        Fixed surface = rotorwash_GetSurface(next);
        if (next.z < surface) return EmitDust(volume, point + FixedVec{0, 0, WASH_CUSHION}, surface);
        point = next;
    }
}

// Over land dust hangs in the air and thins slowly; spray follows at once. Returns the level to emit at.
static Fixed FollowLevel(RotorWashVolume* volume, Fixed target, int ticks) {
    constexpr Fixed SETTLING = 64;   // a tick
    Fixed before = volume->dust_level;
    bool settles = target < before && !IsWater(rotorwash_GetSurface(volume->centre));
    volume->dust_level = settles ? std::max(before - SETTLING * ticks, 0) : target;
    return settles ? before : target;
}

static void RaiseDust(RotorWashVolume* volume, Fixed viewDistance, int ticks) {
    constexpr Fixed FULL_DUST_RANGE = 32 * FIXED_ONE;
    constexpr Angle PUFF_TURN = 100 * ANGLE_DEGREE;   // so that puffs seldom meet
    Fixed strength = volume->strength, speed = volume->speed_fraction;
    Fixed target = speed >= strength ? speed - strength : strength;
    if (viewDistance >= FULL_DUST_RANGE) target -= (viewDistance - FULL_DUST_RANGE) >> 9;
    Fixed level = FollowLevel(volume, target, ticks);

    int puffs = ((RandomShare() & 0x7FFF) + level) * ticks >> 15;
    Angle angle = (RandomShare() + game_TickCount * 65536) * 4096;
    for (int i = 1; i <= puffs; ++i) BlowPuff(volume, angle + i * PUFF_TURN);
}

static void StirWater(const RotorWashVolume& volume) {
    constexpr int RING_TICKS = 8;
    if (envState.waterLevel == 0 || game_TickCount % RING_TICKS != 0) return;
    Fixed above = volume.centre.z - envState.waterLevel;
    float intensity =
        std::min({1 - math_ToFloat(above) / math_ToFloat(volume.height), math_ToFloat(volume.strength), 1.0f});
    FixedVec down = rotorwash_GetDownwash(volume);
    if (intensity > 0)
        wake_Add(volume.centre.x + math_Mul(down.x, above), volume.centre.y + math_Mul(down.y, above), intensity);
}

static void TickVolume(RotorWashVolume* volume) {
    constexpr int STALE_TICKS = 15, MOST_TICKS = 5;
    constexpr int64_t SEEN_RANGE = 544 * FIXED_ONE;
    int ticks = game_TickCount - volume->last_tick;
    if (ticks <= 0) return;
    volume->last_tick = game_TickCount;
    if (ticks > STALE_TICKS) volume->strength /= 2;

    FixedVec away = volume->centre - cam_View.pose.position;
    int64_t dx = std::abs(int64_t{away.x}), dy = std::abs(int64_t{away.y});
    int64_t distance = std::max(dx, dy) + std::min(dx, dy) / 2;
    if (distance > SEEN_RANGE) return;
    RaiseDust(volume, static_cast<Fixed>(distance), std::min(ticks, MOST_TICKS));
    StirWater(*volume);
}

void rotorwash_Tick() {
    for (RotorWashVolume& volume : rotorwash_State.Used())
        if (volume.owner != WASH_NO_OWNER && volume.strength != 0 && volume.height > 0) TickVolume(&volume);
}
