// The mission cycle: what a host plays one after another. The host file, the host screen and the administration console
// fill it; "Post Menu" asks it after every game. It outlives the session, so that leaving for the menus does not empty
// it. Without a list the host plays its mission again, as "replay" says.
#pragma once
#include <string>
#include <string_view>
#include <vector>

struct MissionEntry;

struct CycleEntry {
    int mission = 0;         // in mission_Table
    bool one_shot = false;   // leaves the list when the cycle moves past it
};
struct MissionCycleList {
    std::vector<CycleEntry> entries;
    int current = -1;              // index; -1: none yet
    bool current_gone = false;     // its entry was removed; `current` is the one after it
    int next = -1;                 // index of the one to play next, out of turn; -1: none
    bool sides_switched = false;   // the current mission is played for the second time
};
const MissionCycleList& server_MissionCycle();

void server_MissionCycleReset();                                                   // no entries
bool server_MissionCycleAdd(int mission, bool oneShot = false);                    // false: there is no such mission
bool server_MissionCycleInsert(int mission, int position, bool oneShot = false);   // or no such position
bool server_MissionCycleRemove(int index);
bool server_MissionCyclePlayNext(int index);
void server_SetNextMission(std::string_view fileName);   // the first entry of that mission becomes the current one
const MissionEntry* server_GetCurrentMissionEntry();     // null: none

// The step to the next mission; null: the cycle has ended, or there is none.
const MissionEntry* server_MissionCycleNext();

// The title of what server_PlayNextMission would choose now; empty: nothing more is played.
std::string server_GetNextTitle();

// The current mission cannot be loaded: the others go on without it.
void server_DropCurrentMission();

// Before the first game, and after each: puts the mission into game_Start, after a game also the same one again with
// its sides switched. False: there is none, or the session is over.
bool server_PlayFirstMission();
bool server_PlayNextMission();
