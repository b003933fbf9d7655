#include "missions/missiontable.h"
#include "core/files/files.h"
#include "core/text/ascii.h"
#include "core/text/names.h"
#include "core/text/textres.h"
#include "game/gametypes.h"
#include "game/text/gametext.h"
#include "missions/load/bms.h"
#include "missions/load/markup.h"
#include <algorithm>
#include <cstdlib>

std::vector<MissionEntry> mission_Table;

static constexpr const char* HIGH_SCORES = "hiscore.txt";

static int GameTypeOf(uint32_t mapFlags) {
    return mapFlags & MAP_FM ? GAMETYPE_FM : GAMETYPES[std::max(mission_GameTypeIndex(mapFlags), 0)];
}

static void ReadTexts(MissionEntry* entry) {
    DiskFirst beside(entry->loose);
    std::string file = file_SetExtension(entry->fileName, "bin");
    TextResource* texts = file_ExistsAny(file) ? txt_LoadResource(file) : nullptr;
    if (!texts) return;
    if (const char* title = txt_FindLabel(texts, "Info", "TITLE")) entry->title = title;
    if (const char* briefing = txt_FindLabel(texts, "Info", "BRIEFING")) entry->briefing = briefing;
    txt_FreeResource(texts);
}

static void Add(const std::string& name, bool loose) {
    MissionListEntry read;
    bool sound = file_HasExtension(name, ".bms")
                     ? (loose ? mission_ReadListEntryDisk(name, &read) : mission_ReadListEntry(name, &read))
                     : missionxml_ReadHeader(name, loose, &read.header) == 0;
    if (!sound) return;
    MissionEntry entry;
    entry.fileName = name;
    entry.loose = loose;
    entry.title = read.header.name;
    entry.gameType = GameTypeOf(read.header.map_flags);
    entry.available = read.available;
    ReadTexts(&entry);
    mission_Table.push_back(entry);
}

// "island.bms 1200"
static int OnHighScore(const AsciiLine* line, int) {
    int index = line && line->count == 2 ? mlist_Find(line->token[0]) : -1;
    if (index >= 0) mission_Table[static_cast<size_t>(index)].highScore = std::atoi(line->token[1]);
    return 0;
}

void mlist_Scan() {
    mission_Table.clear();
    // The first place that holds a mission serves, and of its forms the quickest to load.
    std::vector<std::string> seen;
    for (const char* pattern : {"*.bms", "*.npz", "*.npj"})
        for (const auto& [name, loose] : file_FindAll(pattern)) {
            std::string stem = file_SetExtension(name, "");
            auto same = [&](const std::string& other) { return name_Same(other, stem); };
            if (std::any_of(seen.begin(), seen.end(), same)) continue;
            seen.push_back(stem);
            Add(name, loose);
        }
    std::sort(mission_Table.begin(), mission_Table.end(),
              [](const MissionEntry& a, const MissionEntry& b) { return name_Before(a.fileName, b.fileName); });
    if (file_Exists(HIGH_SCORES)) ascii_ParseDiskFile(HIGH_SCORES, OnHighScore);
}

int mlist_Find(std::string_view name) {
    std::string bare = std::string(name) + '.';
    auto hasName = [&](const MissionEntry& mission) {
        return name_Same(mission.fileName, name) || name_Same(file_SetExtension(mission.fileName, ""), bare);
    };
    auto found = std::ranges::find_if(mission_Table, hasName);
    return found == mission_Table.end() ? -1 : static_cast<int>(found - mission_Table.begin());
}

const char* mlist_GetText(std::string_view section, std::string_view key) {
    static std::string missing;
    missing = "??" + std::string(key) + "??";
    return text_GetGameStringOr(section, key, missing.c_str());
}
