// What events can test and do, numbered as in mission files. conditions.cpp and actions.cpp carry them out; a, b and c
// are the parameters of the record. "Group" is a mission group, 1 to 63, and 0 names nobody; distances are metres.
#pragma once
#include <cstdint>

enum ConditionType : int32_t {
    CONDITION_GROUP = 1,   // of group a: a GroupCondition
    CONDITION_SSN,         // of the object with SSN a: a GroupCondition or an SsnCondition
    CONDITION_EVENT,       // event a has fired, and its delay is over
    CONDITION_VARIABLE,    // script variable Va against b: a VariableTest
    CONDITION_PARITY,      // turns over with every load
    CONDITION_START,       // a StartCondition
    CONDITION_GAME,        // a GameCondition
};

enum GroupCondition : int32_t {
    HAS_TARGETED_GROUP = 1,   // b
    HAS_SPOTTED_GROUP = 2,    // b
    IS_ENGAGED = 3,
    IS_DEAD = 4,       // of an object also: it is not there
    IS_ALIVE = 5,      // of a group: anybody
    HAS_LOST = 6,      // at least b members, or as much health
    HAS_REACHED = 7,   // point c of route b; of a group: anybody
    IS_WHOLE = 9,      // no losses, or full health
    IS_IN_AREA = 10,   // b; of a group: anybody
    CARRIES = 11,      // something of group b
    HAS_LEFT = 12,     // at least b members, or as much health
    HAS_HIT_GROUP = 13,
    IS_ALERTED = 14,
    HAS_SPOTTED_SSN = 15,   // b
    HAS_TARGETED_SSN = 16,
    HAS_HIT_SSN = 17,
};
enum SsnCondition : int32_t {
    IS_ON_SSN = 42,     // b
    IS_NEAR_SSN = 43,   // within c, as are the next two
    HAS_SIGHT_OF_SSN = 44,
    SEES_SSN = 45,   // and looks there
};

enum VariableTest : int32_t { IS_EQUAL = 1, IS_LESS, IS_GREATER, IS_AT_MOST, IS_AT_LEAST };

enum StartCondition : int32_t { SINGLE_PLAYER_START = 1, AIRLIFT_UNDER_WAY = 2, AIRLIFT_UNDER_WAY_TOO = 3 };

enum GameCondition : int32_t {
    PLAYER_ATTACKS_ALL = 18,
    ASKED_RADIO = 19,   // the player has just used this; see playercommands.h
    ASKED_OBJECTIVES = 20,
    ASKED_MEDIC = 21,
    ASKED_USE = 22,
    ASKED_NEXT_WAYPOINT = 23,
    ASKED_MAP = 24,
    ASKED_BINOCULARS = 25,
    HUD_OFF = 26,
    HUD_ON = 27,
    ASKED_WEAPON = 28,
    ASKED_NIGHT_VISION = 29,
    ASKED_RELOAD = 30,
    ASKED_BIT = 32,         // of the player command word: a
    ASKED_HIGH_BIT = 33,    // a + 15
    DIALOGUE_SILENT = 34,   // dialogue a neither waits nor is being spoken
    DIALOGUE_DONE = 35,     // ... and has been queued before
    OUT_OF_BOUNDS = 36,     // the player, for a rounds of 64 ms
    SATCHEL_IN_AREA = 37,   // a
    PLAYER_IN_SEAT = 38,    // of the object with SSN a, as are the next three
    PLAYER_RIDES = 39,
    PLAYER_DRIVES = 40,
    PLAYER_ON_GUN = 41,
};

enum ActionType : int32_t {
    ACT_GROUP_TAKE_ROUTE = 1,   // group a, route b, from point c; -1: from the nearest
    ACT_GROUP_KILL = 2,
    ACT_GROUP_AI = 3,   // an AiSetting with b and c for group a
    ACT_GROUP_REMOVE = 4,
    ACT_VARIABLE = 5,      // a VariableStep of Va by b
    ACT_TEXT = 6,          // "Triggered Text" a
    ACT_DIALOGUE = 7,      // a; b: also after the end
    ACT_GAME_OVER_1 = 8,   // won
    ACT_GAME_OVER_2 = 9,
    ACT_GAME_OVER_0 = 10,      // lost
    ACT_GROUP_SPEED = 11,      // b
    ACT_AREA_AI_TEAM_2 = 12,   // an AiSetting with b for everybody of the team in area a
    ACT_AREA_AI_TEAM_1 = 13,
    ACT_WIN_CONDITION = 14,   // a is met
    ACT_LOSE_CONDITION = 15,
    ACT_GROUP_TEAM = 16,       // b
    ACT_GROUP_JOIN = 17,       // group b
    ACT_GROUP_MOVE = 18,       // to the effect marker with key b
    ACT_SSN_TAKE_ROUTE = 19,   // from here on a is the SSN of one object
    ACT_SSN_KILL = 20,
    ACT_SSN_AI = 21,
    ACT_SSN_REMOVE = 22,
    ACT_SSN_TEAM = 24,
    ACT_SSN_JOIN = 25,
    ACT_SSN_MOVE = 26,
    ACT_EFFECT = 27,       // of all effect markers with key a
    ACT_HUD = 28,          // a HudAction
    ACT_OPEN_DOORS = 30,   // of group a
    ACT_CLOSE_DOORS = 31,
    ACT_GROUP_FORGET_ROUTES = 32,   // which points of routes 0 to 31 it has reached
    ACT_SSN_FORGET_ROUTES = 33,
    ACT_REARM = 34,      // event a
    ACT_SHOW_WIN = 35,   // win condition a is an objective from now on; b 0: no longer
    ACT_SHOW_LOSE = 36,
    ACT_SSN_USE = 37,   // boards what it follows
    ACT_LAMPS = 38,     // switch a, 0 to 3: on with b
    ACT_AIRLIFT = 39,   // unit a to marker b; subtype 2: by helicopter
    ACT_SHOW_WAYPOINTS = 40,
    ACT_SSN_TARGET_SSN = 42,   // the object looks only for b ...
    ACT_SSN_PREFER_SSN = 43,   // ... or first for b
    ACT_SSN_TARGET_GROUP = 44,
    ACT_SSN_PREFER_GROUP = 45,
    ACT_GROUP_TARGET_SSN = 46,
    ACT_GROUP_PREFER_SSN = 47,
    ACT_GROUP_TARGET_GROUP = 48,
    ACT_GROUP_PREFER_GROUP = 49,
};

enum VariableStep : int32_t { VARIABLE_SET = 1, VARIABLE_ADD, VARIABLE_SUBTRACT, VARIABLE_UP, VARIABLE_DOWN };
enum HudAction : int32_t { HUD_FLASH_ELEMENT = 37, HUD_FORGET_COMMANDS = 38 };   // a for b ticks
