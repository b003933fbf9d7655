// Zeroing: how much a barrel must be raised so that its round meets the line of sight at each step's distance.
// Found by flying test rounds as real ones fly, and halving the difference.
#include "combat/rounds/fire.h"
#include "combat/rounds/flight/flight.h"
#include "combat/weapons/ammo/ammodef.h"
#include "combat/weapons/defs/weapondef.h"
#include "game/game.h"
#include "world/env/environment.h"
#include <algorithm>
#include <cstdlib>

static constexpr Angle FIRST_TRY = 16 * ANGLE_DEGREE;
static constexpr Fixed HEIGHT = 100 * FIXED_ONE;   // above the water: in air all the way
static constexpr int LONGEST_FLIGHT = 100'000;     // ticks; only absurd definitions come near it

struct TestFlight {
    int64_t distance = 0;   // 16.16, where it is back at its height
    int64_t range = 0;      // ... and where it began to tumble or grew too old; 0: neither
};

static TestFlight Fly(int ammoIndex, Angle elevation) {
    const AmmoDef& ammo = *ammo_GetDef(ammoIndex);
    Round round;
    round.ghost = true;
    round.ammo = ammoIndex;
    round.pose.position.z = envState.waterLevel + HEIGHT;
    round.velocity = rounds_MuzzleVelocity(/*yaw=*/0, elevation, ammo.velocity, /*speedScale=*/0);
    TestFlight flight;
    int64_t height = 0;
    for (int tick = 1; height >= 0 && tick < LONGEST_FLIGHT; ++tick) {
        flight.distance += std::max(round.velocity.x, 0);
        height += round.velocity.z;
        round.velocity.z -= ROUND_GRAVITY;
        rounds_FlightStep(&round, NO_TUMBLE, /*dragMultiplier=*/0);
        bool spent = tick == ammo.max_age || rounds_SpeedOf(&round) < ammo.min_stable_velocity;
        if (spent && !flight.range) flight.range = flight.distance;
    }
    return flight;
}

static Angle Solve(WeaponDef* weapon, int64_t target) {
    Angle elevation = FIRST_TRY, before = 0;
    int64_t missBefore = INT64_MAX;
    for (Angle half = FIRST_TRY;;) {
        TestFlight flight = Fly(weapon->round_type, elevation);
        weapon->range = std::max(weapon->range, static_cast<Fixed>(std::min<int64_t>(flight.range, INT32_MAX)));
        int64_t miss = std::abs(flight.distance - target);
        if (half == 0) return missBefore < miss ? before : elevation;
        before = elevation;
        missBefore = miss;
        half /= 2;
        elevation += flight.distance > target ? -half : half;
    }
}

void wpn_SolveZeroTable(WeaponDef* weapon) {
    weapon->zero_table = {};
    weapon->range = 0;
    if (weapon->round_type < 0 || ammo_GetDef(weapon->round_type)->velocity <= 0) return;
    for (int step = 0; step <= std::min(weapon->zero_count, ZERO_STEPS - 1); ++step)
        weapon->zero_table[static_cast<size_t>(step)] = Solve(weapon, int64_t{step} * weapon->zero_step * FIXED_ONE);
}

void wpn_BuildZeroTables() {
    for (int id = 0; id < WEAPONS_MOST; ++id) {
        WeaponDef* weapon = wpn_GetRow(id);
        if ((weapon->flags1 & WF_SCOPED) || ((weapon->flags1 & WF_SIGHTED) && weapon->zero_count))
            wpn_SolveZeroTable(weapon);
        else
            weapon->zero_table = {};
    }
}

Angle wpn_GetZeroElevation(int weaponId, int zeroIndex) {
    const WeaponDef* weapon = weaponId ? wpn_GetDef(weaponId) : nullptr;
    if (!weapon || zeroIndex <= 0 || game_Options.no_zeroing) return 0;
    return weapon->zero_table[static_cast<size_t>(std::min(zeroIndex, ZERO_STEPS - 1))];
}
