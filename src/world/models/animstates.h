// The animation states: what a body or a weapon can be doing. Missions, scripts and ".adm" files name them; peers
// and saves carry the numbers.
#pragma once
#include <cstdint>
#include <string_view>

inline constexpr int ANIMATION_STATES = 252;

enum AnimationState : int32_t {
    ANIM_RESET = 0,
    ANIM_WALK = 1,   // 1 to 8: forward, then clockwise in eighths
    ANIM_RUN_2 = 9,
    ANIM_RUN_3 = 10,
    ANIM_CROUCH_WALK = 11,   // 11 to 18 likewise
    ANIM_PRONE_WALK = 19,    // 19 to 26 likewise
    ANIM_WASH_WALK = 28,
    ANIM_WASH_RUN = 29,
    ANIM_JUMP_START = 30,
    ANIM_JUMP_LOOP = 31,
    ANIM_CLIMB_IDLE = 32,
    ANIM_CLIMB_UP = 33,
    ANIM_CLIMB_DOWN = 34,
    ANIM_CLIMB_TOP = 35,
    ANIM_SWIM_IDLE = 36,
    ANIM_SWIM_FORWARD = 37,
    ANIM_SWIM_LEFT = 38,
    ANIM_SWIM_RIGHT = 39,
    ANIM_SWIM_BACK = 40,
    ANIM_IDLE = 43,
    ANIM_IDLE_2 = 44,
    ANIM_IDLE_CROUCH = 45,
    ANIM_PARACHUTE = 47,
    ANIM_IDLE_PRONE = 48,
    ANIM_KNIFE = 50,
    ANIM_PISTOL = 51,
    ANIM_GRENADE = 52,
    ANIM_KNIFE_ATTACK = 62,
    ANIM_GRENADE_ATTACK = 63,
    ANIM_BINOCULARS = 64,
    ANIM_RELOAD = 65,
    ANIM_EMPLACED = 67,     // at a gun that stands on the ground
    ANIM_EMPLACED_2 = 68,   // ... on a vehicle: closer
    ANIM_SIT = 76,
    ANIM_DRIVE = 77,
    ANIM_SIT_24 = 100,
    ANIM_SIT_24_STOP = 107,   // 107 to 110: stops, and leans back, left, right
    ANIM_TURN_LEFT = 125,     // "idle_look": steps round on the spot
    ANIM_TURN_RIGHT = 126,    // "idle_2_look"
    ANIM_TURN_PRONE = 143,    // "guard_cover"; either way
    ANIM_RUN = 149,
    ANIM_ATTACK = 155,
    ANIM_TURN_CROUCHED = 163,   // "cover_idle"; either way
    ANIM_RUN_TO_CROUCH = 169,
    ANIM_RUN_LEFT_TO_CROUCH = 170,
    ANIM_RUN_RIGHT_TO_CROUCH = 171,
    ANIM_RUN_TO_PRONE = 172,
    ANIM_DEATH_FIRE = 173,
    ANIM_DEATH_DROWN = 175,
    ANIM_DEATH_GRENADE = 176,   // 176 to 179: thrown forward, right, back, left
    ANIM_DEATH_BULLET = 180,    // 15 body parts by four directions
    ANIM_WEAPON_RESET = 240,
    ANIM_WEAPON_IDLE = 241,
    ANIM_WEAPON_EMPTY_IDLE = 242,
    ANIM_WEAPON_FIRE = 243,
    ANIM_WEAPON_RELOAD = 245,
    ANIM_WEAPON_SWITCH_TO = 247,
    ANIM_WEAPON_SWITCH_FROM = 248,
};

std::string_view anim_GetStateName(int state);   // "walk_forward"; empty beyond the last
bool anim_BlendsSlowly(int state);               // in over 15 ticks instead of 10
