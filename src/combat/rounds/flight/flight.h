// Flight: one tick of a round. Its segment is tested against ground, water, things and people, the nearest hit is
// handled (impacts.h), then it moves, falls, is braked by the air and ages.
#pragma once
#include "combat/rounds/rounds.h"

inline constexpr Fixed ROUND_GRAVITY = 167;   // a tick, each tick
inline constexpr int FASTEST_SPEED = 1219;    // metres a second: where the tables of drag and damage end

void rounds_BuildDragTable();
int rounds_SpeedOf(const DCB* round);   // whole metres a second, at most FASTEST_SPEED

void rounds_Update(Round* round);

// Drag alone, without gravity or movement; reads `ammo`, `velocity`, `pose`, `round_flags` and `net_id`. A multiplier
// of 0 is air, or water below its level.
enum Tumble { NO_TUMBLE, MAY_TUMBLE };
void rounds_FlightStep(Round* round, Tumble tumble, int dragMultiplier);
