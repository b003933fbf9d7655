// The loaded mission: fixed tables that the loaders fill, that events, scripts and AI read and change, and that save
// games keep. mission_Reset empties all of them, and the object pools, before a load.
#pragma once
#include "world/objects/mission/airecord.h"
#include <array>
#include <cstdint>
#include <vector>

struct DCB;

inline constexpr int MISSION_GROUPS = 64;
inline constexpr int MISSION_ROUTES = 128;
inline constexpr int ROUTE_POINTS = 32;
inline constexpr int MISSION_AREAS = 148;
inline constexpr int MISSION_ZONES = 128;
inline constexpr int AI_RECORDS = 1456;
inline constexpr int LOCATION_NAMES = 256;

enum MapFlag : uint32_t {
    MAP_WATER = 0x1,
    MAP_FOG_DISTANCE = 0x2,
    MAP_FOG_COLOR = 0x4,
    MAP_SP_RESPAWN = 0x40,
    MAP_AAS = 0x10000,
    MAP_CAC = 0x20000,
    MAP_FM = 0x40000,              // beside MAP_DM: it has a flag to carry
    MAP_POOR_AIM = 0x100000,       // computer soldiers aim worse
    MAP_NIGHT_VISION = 0x400000,   // the player starts with it on
    MAP_AD = 0x800000,
    MAP_COOP = 0x1000000,
    MAP_DM = 0x2000000,
    MAP_KOTH = 0x4000000,
    MAP_FB = 0x8000000,
    MAP_CTF = 0x10000000,
    MAP_TDM = 0x20000000,
    MAP_TKOTH = 0x40000000,
    MAP_SD = 0x80000000,
};

// The layout in files and messages stands in missions/load/records.cpp.
struct MissionHeader {
    int8_t version = 0;
    char name[32] = {};
    char designer[32] = {};
    char terrain[16] = {};
    char dialogue[48] = {};     // empty: named like the mission file
    int32_t terrain_kind = 0;   // 0 desert, 1 jungle, 2 arctic
    uint32_t map_flags = 0;     // MapFlag
    int32_t water_level = 0;    // half metres
    Fixed fog_distance = 0;
    uint32_t fog_color = 0;         // 0xRRGGBB
    int32_t item_count = 0;         // moving things
    int32_t decoration_count = 0;   // static things
    int32_t marker_count = 0;
    int32_t organic_count = 0;   // people
    int32_t event_count = 0;     // as the editor wrote it
    uint8_t win_text[8] = {}, lose_text[8] = {};
    char environment[26] = {};
    uint8_t water_color[3] = {};               // red, green, blue; all 0 = the environment's
    uint8_t water_murk = 0;                    // percent; 0 = the environment's
    int32_t sun_parameter = 0;                 // how far its path leans; for both see env_SetSunPath
    int32_t sun_angle = 0;                     // degrees
    uint8_t win_result = 0, lose_result = 0;   // bit k - 1: condition k's message is also the result
    uint16_t health_change = 0;                // the player's, outside every zone
    uint16_t mana_change = 0;
    int32_t music_value = 0;
    int32_t reverb = 0;   // outside every zone
    char tileset[256] = {};
    uint8_t list_value = 0;
    uint8_t saves = 0;
    uint8_t win_score[8] = {};   // hundreds of points
    float player_value = 0;      // between 0 and 1: the share of their health that a single player starts with
    int16_t area_count = 0;
    int16_t weapon_length = 0;              // bytes of the weapon list
    int16_t time_limit = 0;                 // minutes, 0 = 15
    int16_t available_length = 0;           // bytes of the availability list
    int16_t time_of_day = 0;                // 256 an hour
    int16_t day_length = 0;                 // real minutes
    std::array<uint8_t, 616> stored = {};   // as it came, so that bytes without a meaning here travel on
};

enum GroupState : int32_t { GROUP_IDLE, GROUP_ALERTED, GROUP_ENGAGED };

struct MissionGroup {
    int32_t designer_values[3] = {};   // from the mission file; no rule reads them
    int32_t spare = 0;                 // kept by saves
    int32_t state = GROUP_IDLE;
    int32_t members = 0;   // at mission start
    int32_t alive = 0;     // at the last census
    int32_t censuses = 0;
    Fixed speed = 0;   // metres a second; events set it from km/h and saves keep it, but no rule reads it
};

enum RouteFlag : uint32_t {
    ROUTE_ENDS = 0x1,         // it does not go round; a route of one point never does
    ROUTE_OF_PLAYERS = 0x2,   // its points are their waypoints
};

struct MissionRoute {
    uint32_t flags = 0;
    uint32_t count = 0;
    uint32_t points[ROUTE_POINTS] = {};   // indexes of markers; no such marker: beyond their count
};

enum AreaFlag : uint8_t { AREA_BOUNDARY = 0x1, AREA_HEIGHT = 0x2 };

struct MissionArea {
    int32_t id = 0;
    Fixed x0 = 0, x1 = 0, y0 = 0, y1 = 0, z0 = 0, z1 = 0;
    uint8_t flags = 0;   // AREA_HEIGHT: the z range counts
};

enum ZoneKind : int32_t { ZONE_HEALTH = 1, ZONE_MANA, ZONE_NEXT_MISSION, ZONE_REVERB, ZONE_LOCATION, ZONE_MUSIC };

struct MissionZone {
    FixedVec low, high;
    int32_t kind = 0;                 // ZoneKind
    int32_t value1 = 0, value2 = 0;   // ZONE_NEXT_MISSION: eight characters, see mission_GetNextMission
};

extern MissionHeader mission_Header;
extern MissionGroup mission_Groups[MISSION_GROUPS];   // 0 means no group, its counts stay 0
extern MissionAiRecord mission_AiRecords[AI_RECORDS];
extern MissionRoute mission_Routes[MISSION_ROUTES];
extern MissionArea mission_Areas[MISSION_AREAS];   // as many as the header says
extern MissionZone mission_Zones[MISSION_ZONES];
extern int mission_ZoneCount;
extern char mission_LocationNames[LOCATION_NAMES][64];
extern int mission_LocationCount;
extern int mission_ThinkCounter;   // spreads the objects' thinks over the ticks

void mission_Reset();

MissionAiRecord* mission_AllocAiRecord(DCB* object);   // null: none is free
void mission_FreeAiRecord(DCB* object);

// Groups. Numbers outside 0 to 63 change nothing.
void mission_SetGroupIdle(int group);
void mission_SetGroupAlerted(int group);
void mission_SetGroupEngaged(int group);
void mission_CountGroupMembers();   // at mission start
void mission_CountGroupsAlive();    // every server tick
void obj_SetGroupValueD(int group, int value);

// Routes.
DCB* mission_GetRoutePoint(int route, int point);           // null: there is none
int mission_FindPlayersRoute();                             // whose points are the players' waypoints; -1: none
int obj_NearestGroupMarker(const DCB* object, int route);   // index of the nearest point

// Areas and zones.
const MissionArea* mission_FindArea(int id);
bool mission_IsAcross(const MissionArea& area, FixedVec point);        // at any height
bool mission_IsInArea(const MissionArea& area, FixedVec point);        // at its own heights, if it has any
bool mission_IsInZone(const MissionZone& zone, FixedVec point);        // strictly
const MissionZone* mission_FindZone(int kind, FixedVec point);         // the last that holds it
bool mission_GetNextMission(const MissionZone& zone, char name[13]);   // false: no bare file name
bool obj_PlayerOutsideBoundary();
void obj_BoundaryCounterTick();
void obj_BoundaryCounterReset();
int obj_BoundaryCounter();
void obj_SetBoundaryCounter(int outside);   // from a saved game

// Object sets: a vehicle and its guns, or whatever a designer gave the same key. Key 0 means none.
using TDynArray = std::vector<DCB*>;
struct ObjectSetTable {
    bool used[256] = {};
    TDynArray lists[256];

    void Reset();
    int Add(int key, DCB* object);   // its place in the list; once only
    void Remove(int key, DCB* object);
    int FirstFree() const;   // 1 to 255, 0 = none
};
extern ObjectSetTable mission_ObjectSets;
