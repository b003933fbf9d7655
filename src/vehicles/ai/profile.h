// Behaviour profiles: how a kind of computer-controlled vehicle drives, looks about and fights. One ".aip" file each
// (its grammar stands in profile.cpp), read when the first vehicle names it and shared by all that do.
// The cache lives for a mission.
//
// Units, unless a field says otherwise: lengths 16.16 metres, speeds 16.16 metres a tick, angles binary, times ticks.
#pragma once
#include "core/math/fixed.h"
#include <string_view>

inline constexpr int AI_PROFILES_MOST = 128;
inline constexpr int AI_PROFILE_NAME = 16;   // bytes of a file name, its NUL among them

// An opening in all, up to a full turn: it needs all 32 bits.
using FieldOfView = uint32_t;

enum AiProfileType : int32_t { PROFILE_NONE, PROFILE_HELO, PROFILE_GROUND, PROFILE_ORGANIC };
enum AiProfileSubtype : int32_t { SUBTYPE_STD, SUBTYPE_BOAT, SUBTYPE_PLANE, SUBTYPE_TRAIN };

enum AiBehaviourFlag : uint32_t {
    AI_FOLLOW_WP = 0x1,   // keeps to its route
    AI_NO_ACTION = 0x2,   // evade: attacks and alerts are ignored; combat: goes back to what it did before
    AI_FLEE = 0x4,
    AI_NO_CAP = 0x8,        // combat: also takes targets that many others attack
    AI_COUNTER = 0x10,      // evade: drops flares, and heeds missile warnings
    AI_ATEAM = 0x20,        // combat: each shot lands beyond the one before, across the target
    AI_ATEAM_LOCK = 0x40,   // combat: starts short of the target, and keeps its aim for a burst
    AI_RC_FIRE = 0x80,      // combat: fires only while a mission says so
};

enum AiWeaponFlag : uint32_t {
    WEAPON_TURRET = 0x1,
    WEAPON_SLOW = 0x2,   // the turret turns at a limited rate ...
    WEAPON_FAST = 0x4,   // ... or at twice that
    WEAPON_PITCHLOCKED = 0x8,
    WEAPON_PITCHLOCKED_MINUS45 = 0x10,
};

enum AiTargetCategory : int32_t { TARGET_AIR, TARGET_GROUND, TARGET_ORGANICS, TARGET_DECORATIONS, TARGET_CATEGORIES };

struct AiWeapon {
    int32_t ammo = 0;   // rounds at the start; below 0 it never runs out
    int32_t rate = 0;   // between two shots
    FieldOfView fov = 0;
    Fixed range = 0;      // no vehicle acts on it: what it sees is within reach
    uint32_t flags = 0;   // AiWeaponFlag
    Angle facing = 0;     // relative to the hull
    Angle pitch = 0;
    uint8_t weap = 0;   // ammunition index; 0 = there is no such weapon
};

struct AiProfile {
    char name[AI_PROFILE_NAME] = {};   // the file's, and the key of the cache
    AiProfileType type = PROFILE_NONE;
    AiProfileSubtype subtype = SUBTYPE_STD;
    int32_t aim_skill = 0, drive_skill = 0;   // 0 to 4
    int32_t alert = 0;                        // AiAlert
    int32_t category_order[TARGET_CATEGORIES] = {};
    int32_t priority[TARGET_CATEGORIES] = {};   // 0 = such targets are not looked for
    int32_t use_waypoint_z = 0;

    FieldOfView view_fov = 0, radar_fov = 0;
    Fixed view_dist = 0, radar_dist = 0;

    uint32_t evade_flags = 0, combat_flags = 0;   // AiBehaviourFlag
    int32_t react_time = 0;
    AiWeapon primary, secondary;
    Fixed min_chase_dist = 0, max_chase_dist = 0;

    Fixed patrol_speed = 0, combat_speed = 0;

    // Aircraft alone
    bool maintain_speed = false;                   // does not slow down for the points of its route
    Fixed patrol_altitude = 0, patrol_climb = 0;   // climbing speeds, as the next
    Fixed combat_altitude = 0, combat_climb = 0;
    Fixed min_agl = 0;   // above the ground
    Fixed min_speed = 0;

    // Files may give these, and no vehicle acts on them: it begins as its mission says, and turns and speeds up as its
    // item says.
    int32_t default_state = 0;   // AiState
    int32_t rank = 0;
    Fixed check_six_rate = 0, target_eval_rate = 0;   // 1.0 is 100 percent
    Fixed tether_dist = 0;
    Angle turn_rate = 0;   // a tick
    int32_t accel_time = 0, hunt_limit = 0;
    int32_t radio_distance = 0, radio_delay = 0;
};

// From the cache, else from the file. A file that is missing or that names no type gives a profile of type 0: its
// vehicles can be driven but neither see nor fight. Null: the cache is full.
const AiProfile* ai_LoadProfile(std::string_view fileName);
void ai_ParseProfile(AiProfile* profile, std::string_view text, std::string_view fileName);   // for tests and tools
void ai_ResetProfiles();
