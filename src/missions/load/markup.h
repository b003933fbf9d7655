// Mark-up missions: ".npj" is text (its elements stand in markup.cpp), ".npz" the same text compressed. They carry
// objects and routes, but no events, areas, zones or weapon lists.
//
// Mission start: missionxml_Load, then the terrain, then missionxml_PlaceObjects, then the objects' set-up.
// The game itself does not call markup_ToMission.
#pragma once
#include "missions/load/records.h"
#include <optional>
#include <string>
#include <string_view>
#include <vector>

// The result when it is not 0.
inline constexpr int MISSION_FAILED = static_cast<int>(0x80004005);

// For the lists of missions: name, designer and game types, without reading the whole text.
int missionxml_ReadHeader(std::string_view fileName, bool fromDisk, MissionHeader* header);

int missionxml_Load(std::string_view fileName, bool fromDisk);
void missionxml_PlaceObjects();
void missionxml_Reset();   // forgets what the last load left for later; both loaders begin with it

// --- What such a file says

struct MarkupObject {
    MissionObjectRecord record;
    FixedPose pose;          // finer than the record's whole degrees
    bool absolute = false;   // else its height counts from the ground
    bool marker = false;     // whatever its item's kind
};

struct MarkupSky {
    std::optional<int> fog_type, height, speed, fog_color, time_of_day, day_length;
};

struct MarkupTile {
    Fixed x, y;
    uint8_t type, orientation;
};

struct ScriptGroup {
    std::string name;
    std::vector<uint16_t> members;   // SSNs
};

struct MarkupMission {
    MissionHeader header;
    std::vector<MarkupObject> objects;     // in the order in which they are created
    MissionRoute routes[MISSION_ROUTES];   // the points are SSNs of markers
    MarkupSky sky;
    std::vector<MarkupTile> tiles;
    std::vector<ScriptGroup> groups;
};

uint32_t markup_GameTypeFlag(std::string_view word);   // MAP_DM for "DM"; 0 for any other word
int markup_Read(std::span<const uint8_t> text, MarkupMission* mission);
Bytes markup_Unpack(std::span<const uint8_t> npz);   // empty when it is damaged

// The same mission as a ".bms" holds it. Heights there are absolute, so it needs the ground.
MissionFile markup_ToMission(const MarkupMission& mission, Fixed (*groundHeight)(Fixed x, Fixed y));
