// The AI record: what the mission tells one computer-controlled person or vehicle, and what its AI remembers.
// The mission loaders fill it (they own the 1456 of them, see tables.h), events and scripts change it, soldiers
// and vehicles obey it.
#pragma once
#include "core/math/fixed.h"

struct DCB;

enum AiFlag : uint32_t {
    AI_BLIND = 0x1,
    AI_COWARD = 0x8,         // runs from enemies and shots, and no soldier shoots at him
    AI_ATTACK_ALL = 0x200,   // every team is an enemy, its own rounds belong to no side

    // Missions and their events switch these, but no behaviour depends on them.
    AI_SPARE_1 = 0x2000,
    AI_SPARE_2 = 0x10000,
    AI_SPARE_3 = 0x100,
    AI_SPARE_4 = 0x400,
    AI_SPARE_5 = 0x800,
    AI_SPARE_6 = 0x8000,
    AI_SPARE_7 = 0x200000,
    AI_SPARE_8 = 0x80000,
    AI_SPARE_9 = 0x100000,
};

enum AiAlert : uint8_t { ALERT_GREEN, ALERT_YELLOW, ALERT_RED };

// What a mission event changes in an AI (dcb_ApplyAiSetting), numbered as in mission files. Other numbers do nothing.
enum AiSetting {
    AI_SETTING_DESIGNER = 1,
    AI_SETTING_GUARD = 2,   // on or off, as are all that name a flag
    AI_SETTING_SPARE_1 = 3,
    AI_SETTING_SPARE_2 = 4,
    AI_SETTING_ALERT_RED = 5,
    AI_SETTING_ALERT_GREEN = 6,
    AI_SETTING_ANGLE = 7,           // degrees
    AI_SETTING_MISS_CHANCE = 8,     // percent
    AI_SETTING_ACCURACY = 9,        // percent
    AI_SETTING_SEARCH_TIMER = 10,   // seconds, as are the next two
    AI_SETTING_FIRE_TIMER = 11,
    AI_SETTING_REACTION_TIMER = 12,
    AI_SETTING_HEADING = 13,   // degrees, clockwise from north
    AI_SETTING_SPARE_3 = 14,
    AI_SETTING_ATTACK_ALL = 15,
    AI_SETTING_SPARE_4 = 16,
    AI_SETTING_SPARE_5 = 17,
    AI_SETTING_SPARE_6 = 18,
    AI_SETTING_SPARE_7 = 19,
    AI_SETTING_SPARE_8 = 20,
    AI_SETTING_COWARD = 21,
    AI_SETTING_ALERT_YELLOW = 22,
    AI_SETTING_HORN = 23,
    AI_SETTING_BLIND = 24,
    AI_SETTING_SPARE_9 = 25,
    AI_SETTING_DRIVE_SKILL = 26,   // 26 to 30 are messages to a vehicle's AI
    AI_SETTING_AIM_SKILL = 27,
    AI_SETTING_ORDER = 28,
    AI_SETTING_COMBAT_SPEED = 29,
    AI_SETTING_PATROL_SPEED = 30,
    AI_SETTING_SOLDIER = 31,
    AI_SETTING_WAYPOINT_HEIGHT_ON = 32,   // an aircraft flies at the height of its route's points
    AI_SETTING_WAYPOINT_HEIGHT_OFF = 33,
    AI_SETTING_ROPES = 34,           // 1: a helicopter lets them down, -1: draws them in; and in how many seconds
    AI_SETTING_TOGGLE_MOTION = 40,   // stands still, or moves again
    AI_SETTING_WEAPONS_FREE = 41,    // of a vehicle whose profile says RC_FIRE
    AI_SETTING_WEAPON_PITCH = 42,    // degrees, of its weapons that do not aim
    AI_SETTING_TARGET = 43,          // the SSN of whom a vehicle prefers to attack, 0 = nobody
};

// Routes above the mission's own: orders that follow something.
inline constexpr int ROUTE_FOLLOW = 125;   // route_point holds the SSN of what it follows, leader the object

struct MissionAiRecord {
    DCB* owner = nullptr;   // null: the record is free
    uint32_t flags = 0;     // AiFlag
    FixedVec start;
    Angle start_heading = 0;
    // The first of each pair holds against players, the second against everybody else.
    int32_t hit_chance = 0, second_hit_chance = 0;   // percent
    Fixed accuracy = 0, second_accuracy = 0;         // 0 to 1.0: how close his misses pass
    Fixed max_attack = 0;                            // metres
    Fixed hearing = 0;                               // of shots
    Fixed vision = 0;
    int32_t respawn_time = 0;     // ticks, as are the timers
    int32_t fire_timer = 0;       // between two bursts
    int32_t search_timer = 0;     // for which he looks for an enemy whom he lost or heard; 0: the usual
    int32_t reaction_timer = 0;   // from seeing one to the first shot; 0: the usual
    uint8_t alert = 0;            // AiAlert
    uint8_t calm_alert = 0;       // what the mission has ordered: soldiers fall back to it after a fight
    int32_t route_mode = 0;       // 1: follows `route`
    int32_t route = 0;
    int32_t route_point = 0;
    char profile[16] = {};     // behaviour profile, without extension; empty = the kind's own
    int32_t waiting[2] = {};   // ticks left at a route point, and for a passenger

    // Soldiers take up a fight within the second and keep the first from their enemy. 0: no matter.
    Fixed min_engage = 0, max_engage = 0;
    DCB* target = nullptr;
    int32_t target_counter = 0;     // ticks since the target was last seen
    DCB* leader = nullptr;          // whom it follows on ROUTE_FOLLOW, or what it is to board; see order_Follow
    DCB* second_target = nullptr;   // not kept by saves
    FixedVec wind;                  // bends the flight of its debris
    int32_t ammo = 0;               // ammunition index
    uint8_t tracer_counter = 0;

    // Missions and their events set these and saves keep them, but no behaviour depends on them.
    int32_t designer_setting = 0, soldier_setting = 0;
    int32_t angle = 0;   // 256 a turn
};
