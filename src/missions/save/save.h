// Saved games: the running mission of a single player goes into a file, and comes back from it.
//
// Saving happens at once, between two ticks. A load first starts the mission afresh; once the player has entered it the
// host answers request 48, and save_PerformPendingLoad puts the saved state over the fresh one.
// The file's format stands in format.h; writer.cpp and loader.cpp are the two ways through it.
// The game itself does not call save_CountSlots, save_DeleteSlots and save_DeleteAll.
#pragma once
#include "core/bytes/bytes.h"
#include <cstdint>
#include <span>
#include <string>
#include <string_view>

inline constexpr int NEXT_SLOT = -1;

// --- What the player asks for. Each outcome is a line in the chat log; a network game refuses all of it.

bool save_SaveToSlot(int slot, std::string_view label);   // slots count from 1
void save_RequestLoad(std::string_view fileName);         // restarts the mission, or tells why not
void save_RequestLoadSlot(int slot);

// --- The mission's start

// A menu has left a slot to load (game_Start.save_slot): the mission is the one that its file names. Before the mission
// is loaded; save_BeginStartSlot, once it is, lets the slot's game wait for the host's answer.
void save_TakeStartMission();
void save_BeginStartSlot();
void save_ShowLoadStatus();       // after the restart that follows a failed load
void save_ListSlots();            // into the HUD's feed
bool save_PerformPendingLoad();   // false: the mission has to start afresh

// --- Files

struct SaveHeader {
    std::string mission, label;   // 23 characters
    uint32_t stamp = 0;           // of the mission file
    uint32_t win_met = 0, lose_met = 0, win_active = 0, lose_active = 0;
    uint32_t load_parity = 0;
    int32_t ticks = 0;          // played
    uint32_t weapon_stat = 0;   // of the player's weapon in hand, 0 = none
};
bool save_ReadHeader(std::string_view fileName, SaveHeader* header);   // false: no saved game

// "0m013.bmx": profile 0, mission "m01.bms", slot 3.
std::string save_MakeSlotFileName(int profile, std::string_view missionFile, int slot);

enum SaveResult { SAVE_WRITTEN = 0, SAVE_NONE_LEFT = 1, SAVE_NO_FILE = 3, SAVE_NOT_WRITTEN = 4 };
SaveResult save_WriteGame(std::string_view fileName, std::string_view label);
// False: one line in the log says why. The second one goes over the freshly started mission.
bool save_FitsMission(std::string_view fileName);   // the one that is played
bool save_LoadGame(std::string_view fileName);

// The file's bytes, for the two above, for benchmarks and for tests.
Bytes save_BuildGame(std::string_view label, int savesLeft);
const char* save_RestoreGame(std::span<const uint8_t> file);   // null, or what is wrong; nothing has changed then
void save_Seal(std::span<uint8_t> file);                       // writes the checksum, when there is a place for it

// Of the slots 0 to 9; pictures go with their games.
int save_CountSlots(int profile, std::string_view missionFile);
int save_DeleteSlots(int profile, std::string_view missionFile);   // how many games there were
void save_DeleteAll();                                             // whatever is a saved game in the current folder
