// Drag by the G1 function of the ballistic tables. An ammunition's "drag" is its ballistic coefficient: lower brakes
// more.
#include "combat/rounds/fire.h"
#include "combat/rounds/flight/flight.h"
#include "combat/weapons/ammo/ammodef.h"
#include "game/ticks.h"
#include "world/env/environment.h"
#include <algorithm>
#include <cmath>

// Above its speed the retardation is factor x speed ^ exponent; all in feet and seconds.
struct DragBand {
    int above;
    double factor, exponent;
};
static constexpr DragBand G1[] = {
    {0, 5.206e-5, 2},         {65, 5.793e-5, 1.975},   {100, 7.225e-5, 1.925},  {250, 9.338e-5, 1.875},
    {550, 9.227e-5, 1.875},   {600, 5.711e-5, 1.95},   {640, 1.839e-5, 2.125},  {700, 3.569e-6, 2.375},
    {750, 6.824e-7, 2.625},   {780, 1.291e-7, 2.875},  {810, 1.046e-8, 3.25},   {860, 3.566e-10, 3.75},
    {905, 1.185e-11, 4.25},   {945, 3.855e-13, 4.75},  {980, 2.917e-14, 5.125}, {1025, 1.229e-14, 5.25},
    {1060, 2.938e-14, 5.125}, {1100, 4.070e-13, 4.75}, {1150, 1.380e-11, 4.25}, {1185, 4.745e-10, 3.75},
    {1220, 1.658e-8, 3.25},   {1280, 2.419e-7, 2.875}, {1315, 1.457e-6, 2.625}, {1360, 8.848e-6, 2.375},
    {1420, 5.432e-5, 2.125},  {1520, 1.954e-4, 1.95},  {1595, 4.086e-4, 1.85},  {1730, 8.610e-4, 1.75},
    {1810, 1.511e-3, 1.675},  {1890, 2.203e-3, 1.625}, {2015, 3.223e-3, 1.575}, {2225, 3.904e-3, 1.55},
    {2460, 3.210e-3, 1.575},  {2680, 2.163e-3, 1.625}, {2830, 1.454e-3, 1.675}, {2960, 9.748e-4, 1.725},
    {3130, 6.520e-4, 1.775},  {3295, 4.350e-4, 1.825}, {3450, 2.895e-4, 1.875}, {3680, 1.920e-4, 1.925},
};
static constexpr int WATER_DRAG = 25;   // times that of air

// What a coefficient of 1 loses in a tick, in 16.16 metres a second, by its speed in metres a second.
static int32_t dragTable[FASTEST_SPEED + 1];   // the last entry stays 0: nothing that fast is braked

void rounds_BuildDragTable() {
    constexpr double METRES_PER_FOOT = 0.3048;
    const DragBand* band = G1;
    for (int feet = 0; feet < 4000; ++feet) {
        if (band + 1 != std::end(G1) && feet > band[1].above) ++band;
        double retardation = std::pow(feet, band->exponent) * band->factor * METRES_PER_FOOT * FIXED_ONE;
        dragTable[static_cast<int>(feet * METRES_PER_FOOT)] = static_cast<int32_t>(retardation) / TICKS_PER_SECOND;
    }
}

static int ToMetresPerSecond(Fixed perTick) {
    return static_cast<int>(std::min<int64_t>(int64_t{perTick} * TICKS_PER_SECOND >> 16, FASTEST_SPEED));
}

int rounds_SpeedOf(const DCB* round) { return ToMetresPerSecond(math_Length(round->velocity)); }

static void Brake(Round* round, const AmmoDef& ammo, Fixed speed, int multiplier) {
    if (!multiplier) multiplier = round->pose.position.z > envState.waterLevel ? 1 : WATER_DRAG;
    int64_t loss = int64_t{dragTable[ToMetresPerSecond(speed)]} * FIXED_ONE / ammo.drag / TICKS_PER_SECOND * multiplier;
    FixedVec& v = round->velocity;
    if (loss >= speed) {   // drag stops a round, it never turns it back
        v = {};
        return;
    }
    v = v - math_Scale(math_Normalized(v), static_cast<Fixed>(loss));
}

// Too slow to keep its nose ahead: it loses speed fast, and strays at the moment when that begins.
static void TumbleOn(Round* round, const AmmoDef& ammo, bool begins) {
    FixedVec& v = round->velocity;
    auto slow = [](Fixed* part) { *part -= (*part + 16) >> 5; };
    slow(&v.x);
    slow(&v.y);
    if (v.z > 0) slow(&v.z);
    if (round->round_flags & AMMO_NO_GRAVITY) v.z -= ROUND_GRAVITY;
    if (!begins) return;
    uint32_t seed = rounds_SpreadSeed(round->net_id);
    Dispersion off = rounds_Disperse(ammo.tumble_error, seed, ammo.tumble_error, SPREAD_DISC);
    FixedVec kick{math_Mul(off.pitch / 2, ammo.tumble_error), 0, math_Mul(-std::abs(4 * off.yaw), ammo.tumble_error)};
    FixedMatrix frame;
    math_AnglesToMatrix(&frame, round->pose);
    geo_RotatePoint(frame, kick, &kick);
    v = v + kick;
}

void rounds_FlightStep(Round* round, Tumble tumble, int dragMultiplier) {
    const AmmoDef& ammo = *ammo_GetDef(round->ammo);
    if (!ammo.drag) return;
    Fixed before = math_Length(round->velocity);
    Brake(round, ammo, before, dragMultiplier);
    if (tumble == MAY_TUMBLE && rounds_SpeedOf(round) < ammo.min_stable_velocity)
        TumbleOn(round, ammo, /*begins=*/ToMetresPerSecond(before) >= ammo.min_stable_velocity);
}
