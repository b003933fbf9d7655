// The AI record: what the mission tells one computer-controlled person or vehicle, and what its AI remembers.
// The mission loaders fill it (they own the 1456 of them, see tables.h), events and scripts change it, soldiers
// and vehicles obey it.
#pragma once
#include "core/math/fixed.h"

struct DCB;

enum AiFlag : uint32_t {
    AI_BLIND = 0x1,
    AI_COWARD = 0x8,
    AI_ATTACK_ALL = 0x200,   // every team is an enemy, its own rounds belong to no side
};

// Routes above the mission's own: orders that follow something.
inline constexpr int ROUTE_FOLLOW = 125;   // route_point holds the SSN of what it follows, target the object

struct MissionAiRecord {
    DCB* owner = nullptr;   // null: the record is free
    uint32_t flags = 0;     // AiFlag and bits that missions set by number
    FixedVec start;
    Angle start_heading = 0;
    int32_t value_c = 0, value_d = 0;
    int32_t hit_chance_b = 0;   // percent, from the second accuracy value
    int32_t hit_chance_a = 0;   // percent, from the first
    Fixed accuracy_a = 0, accuracy_b = 0;
    int32_t angle = 0;      // 256 a turn
    Fixed max_attack = 0;   // metres
    Fixed second_range = 0;
    Fixed vision = 0;
    int32_t respawn_time = 0;   // ticks, as are the timers
    int32_t timer_b = 0;
    int32_t fire_timer = 0;
    int32_t timer_c = 0;
    uint8_t alert = 0;        // 0 green, 1 yellow, 2 red
    int32_t route_mode = 0;   // 1: follows `route`
    int32_t route = 0;
    int32_t route_point = 0;
    char profile[16] = {};     // behaviour profile, without extension; empty = the kind's own
    int32_t waiting[2] = {};   // ticks left at a route point, and for a passenger

    Fixed min_engage = 0, max_engage = 0;
    DCB* target = nullptr;
    DCB* second_target = nullptr;   // not kept by saves
    FixedVec wind;                  // bends the flight of its debris
    int32_t ammo = 0;               // ammunition index
    uint8_t tracer_counter = 0;
};
