// A mission as files hold it: the header, one record for each object, and the tables. ".bms" files store it as it
// stands here (bms.h); mark-up missions (markup.h) are turned into the same records, so that one piece of code
// creates the objects of both (create.h).
// The game itself does not call mission_WriteObject.
#pragma once
#include "core/bytes/bytes.h"
#include "missions/events.h"
#include "world/objects/mission/tables.h"
#include <string>
#include <string_view>
#include <vector>

inline constexpr int MISSION_VERSION = 19;   // the oldest that is accepted, and the one that is written
inline constexpr size_t HEADER_SIZE = 616;
inline constexpr size_t OBJECT_SIZE = 172;
inline constexpr size_t WEAPON_LIST_MOST = 2048;

// Types with a meaning of their own.
enum MissionType {
    TYPE_LOCATION = 2044,
    TYPE_PLAYER_START = 5305,
    TYPE_WAYPOINT = 6005,
    TYPE_ZONE = 6006,
    TYPE_EFFECT_MARKER = 6088,
};

enum RecordFlag : uint32_t {
    RECORD_BLIND = 0x1,
    RECORD_GUARD = 0x2,
    RECORD_FROM_PLAYERS = 0x10,   // only in network games of at least least_players
    RECORD_TO_PLAYERS = 0x20,     // in network games only up to most_players
    RECORD_NOT_NETWORK = 0x40,
    RECORD_ONLY_NETWORK = 0x80,
    RECORD_HORN = 0x4000,
    RECORD_COWARD = 0x10000,
    RECORD_HOVER = 0x20000,
    RECORD_INDESTRUCTIBLE = 0x200000,
    RECORD_CHAINED = 0x400000,   // waypoints
    RECORD_REFLECTIVE = 0x800000,
    RECORD_NO_SHADOW = 0x1000000,
    RECORD_NO_RADAR = 0x2000000,
};

// Times are seconds, ranges metres, angles degrees.
struct MissionObjectRecord {
    int32_t type = 0;   // an item's id
    int32_t name_id = 0;
    int32_t ssn = 0;
    uint32_t flags = 0;   // RecordFlag
    FixedVec position;
    int32_t radius = 0;
    int32_t accuracy = 0, second_accuracy = 0;   // percent
    int32_t hearing = 0;                         // 0 = the vision range
    int32_t vision_range = 0;
    int32_t route_point = 0;                           // effect markers: the key that starts them
    int16_t second_miss_chance = 0, miss_chance = 0;   // percent; "ACCURACY2" and "ACCURACY1" in mark-up
    int16_t heading = 90;                              // clockwise from north, as on a compass
    int16_t pitch = 0, roll = 0;
    int16_t respawn = 0;
    int16_t search_timer = 0;
    int16_t fire_timer = 0;
    int16_t completing_event = 0;
    uint8_t alert = 0;
    uint8_t team = 0;
    int8_t most_players = 0, least_players = 0;
    int8_t designer_setting = 0, soldier_setting = 0;
    int8_t group = 0;
    int8_t route = 0;   // 0 = none
    int8_t angle = 0;
    int8_t designer_value = 0;
    int32_t reaction_timer = 0;
    int32_t text_id = 0;   // waypoints and zones
    int32_t waypoint_value = 0;
    char profile[8] = {};   // AI profile, not ended when it is full
    char effect[31] = {};   // effect markers
    uint8_t object_set = 0;
    uint8_t designer_byte1 = 0;
    uint8_t spawn_group = 0;
    int32_t max_attack = 0;   // 0 = the vision range
    int32_t linked = 0;
    uint8_t designer_byte2 = 0;
    uint8_t team_budget = 0;
};

struct MissionFile {
    MissionHeader header;
    std::string weapons;     // four texts for each weapon, each ended by a NUL; then an empty text
    std::string available;   // a text and a state byte for each; then an empty text
    std::vector<MissionObjectRecord> items, decorations, markers, organics;
    MissionRoute routes[MISSION_ROUTES];
    MissionGroup groups[MISSION_GROUPS];   // their designer_values
    std::vector<MissionArea> areas;
    EventBlock events;
    std::vector<MissionZone> zones;
};

bool mission_ReadHeader(ByteReader* file, MissionHeader* header);   // false: not a mission, or too old
void mission_WriteHeader(ByteWriter* file, const MissionHeader& header);
void mission_ReadObject(ByteReader* file, MissionObjectRecord* record);
void mission_WriteObject(ByteWriter* file, const MissionObjectRecord& record);
