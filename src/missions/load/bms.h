// Binary missions, ".bms": checking, loading, writing, and reading what the menus list.
// The game itself does not call mission_ReadListHeader and bms_Write.
#pragma once
#include "missions/load/records.h"
#include <span>
#include <string_view>

// --- Mission start

// Reads the header of the mission that is to be played and computes its stamp, which save games carry. The player is
// asked whether to go on when it has more objects than there is space for; mission_LoadBms drops those.
bool mission_CheckBmsHeader(std::string_view fileName, bool fromDisk);
// Resets the mission and loads it whole. False: no such file, or not a mission; nothing has changed then.
bool mission_LoadBms(std::string_view fileName, bool fromDisk);

inline constexpr uint32_t NO_STAMP = 0xCCCCCCCC;
uint32_t mission_GetStamp();   // CRC of the last checked file
void mission_ComputeStamp(std::span<const uint8_t> file);

// --- Lists of missions. `header` is cleared when the file is no mission.

struct MissionListEntry {
    MissionHeader header;
    std::string weapons;   // with four texts for every weapon
    std::string available;
};
bool mission_ReadListHeader(std::string_view fileName, MissionHeader* header);   // of the archives, and no more of it
bool mission_ReadListEntry(std::string_view fileName, MissionListEntry* entry);
bool mission_ReadListEntryDisk(std::string_view path, MissionListEntry* entry);
int mission_GameTypeIndex(uint32_t mapFlags);   // 1 to 11, -1 for a single-player map

// A weapon's fourth text may be missing: "-1" then takes its place.
std::string mission_NormaliseWeaponList(std::string_view list);

// --- The format itself

// Reads what is sound and says in one line each what is not. False: not a mission.
bool bms_Read(std::span<const uint8_t> data, std::string_view fileName, MissionFile* mission);
Bytes bms_Write(const MissionFile& mission);   // sets the header's counts and lengths

// Creates the world of a mission that has been read: tables, objects, attachments.
void bms_Build(const MissionFile& mission, std::string_view fileName);
