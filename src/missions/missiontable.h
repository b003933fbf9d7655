// The missions that there are, for the menus' lists, the host's cycle and the administration console.
// Built at start-up and whenever the expansion changes; in order of their file names.
#pragma once
#include "game/gametypes.h"
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

struct MissionEntry {
    std::string fileName;
    bool loose = false;               // on disk rather than in an archive
    std::string title;                // empty when it names none
    std::string briefing;             // likewise
    int gameType = GAMETYPE_SINGLE;   // what to play it as
    int campaign = -1;
    int highScore = 0;       // from "hiscore.txt", which has lines like "island.bms 1200"; no menu shows it
    std::string available;   // weapons and classes: combat/weapons/availability.h

    // The menus' and the host's marks.
    bool selected = false;      // for the cycle
    bool switchSides = false;   // played twice, the second time with the sides switched
};
extern std::vector<MissionEntry> mission_Table;

void mlist_Scan();
int mlist_Find(std::string_view name);   // its index, by its file's name with or without the ending; -1: none
const char* mlist_GetText(std::string_view section, std::string_view key);   // a missing key gives "??key??"
