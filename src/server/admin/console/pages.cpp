#include "server/admin/console/pages.h"
#include "combat/rules/score/gameinfo.h"
#include "combat/rules/score/stats.h"
#include "core/text/format.h"
#include "game/game.h"
#include "missions/missiontable.h"
#include "server/admin/console/commands.h"
#include "server/checks/latency.h"
#include "server/cycle.h"
#include "server/slots/slots.h"
#include "world/env/daytime.h"
#include <algorithm>

static constexpr size_t PAGE_MOST = 16383, QUEUE_MOST = 2047;   // characters

// Clients find the columns by these very characters.
std::string admin_PlayerList() {
    std::string text = "NAME            \t #\tTEAM\tClass\tKills\tDeaths\tPING\n";
    for (const ServerPlayerSlot& slot : server_Slots()) {
        if (!server_IsPlayerSlot(slot)) continue;
        text += text_Format("%-16s\t%2d\t%2d\t%d\t%d\t%d\t%d\n", text_Printable(slot.name).c_str(), slot.number,
                            slot.Side(), slot.isSpectator ? 0 : static_cast<int>(slot.playerClass),
                            stats_GetCounter(&slot.stats, STAT_ENEMY_KILLS), stats_GetCounter(&slot.stats, STAT_DEATHS),
                            server_GetLatency(slot));
    }
    return text.substr(0, PAGE_MOST);
}

std::string admin_MissionList(std::string_view noMark, std::string_view noTurn) {
    const MissionCycleList& cycle = server_MissionCycle();
    if (!admin_InGame() || cycle.entries.empty()) return "No missions in queue.";
    auto mark = [](bool set, const char* text, std::string_view none) { return set ? text : std::string(none); };
    std::string text;
    for (int i = 0; i < std::ssize(cycle.entries); ++i) {
        const CycleEntry& entry = cycle.entries[static_cast<size_t>(i)];
        if (entry.mission >= std::ssize(mission_Table)) continue;   // of an expansion that was left
        const MissionEntry& mission = mission_Table[static_cast<size_t>(entry.mission)];
        bool current = i == cycle.current && !cycle.current_gone;
        text += text_Format(
            "%d: %s - %s %s %s %s %s\n", i, mission.fileName.c_str(), mark(mission.switchSides, "(2x)", noMark).c_str(),
            mark(current && cycle.sides_switched, "(IS FLIPPED)", noMark).c_str(),
            mark(entry.one_shot, "(ONE_SHOT)", noMark).c_str(), mark(current, "<CURRENT MISSION>", noTurn).c_str(),
            mark(i == cycle.next, "<NEXT MISSION>", noTurn).c_str());
    }
    return text;
}

static std::string UpTime() {
    uint32_t seconds = gameinfo_GetUptime(&game_Info) / 1000;
    return text_Format("%u %02u:%02u:%02u", seconds / 86400, seconds / 3600 % 24, seconds / 60 % 60, seconds % 60);
}

std::string admin_StatusPage() {
    auto players = std::ranges::count_if(server_Slots(), server_IsPlayerSlot);
    std::string text = text_Format("SERVER: %s\r\n", game_Match.game_name.c_str());
    text += text_Format("UP-TIME: %s\r\n", UpTime().c_str());
    text += text_Format("CURRENT TOD: %d\r\n", env_GetTimeOfDay());
    text += text_Format("CURRENT # PLAYERS: %d\r\n", static_cast<int>(players));
    text += text_Format("CURRENT MAP: %s\r\n", game_Start.mission_file.c_str());
    text += text_Format("CURRENT GAME TYPE: %s\r\n", game_GetGameTypeName(game_Start.game_type, /*form=*/0).c_str());
    text += "CURRENT PLAYERS: \r\n" + admin_PlayerList();
    text += "MAP QUEUE: \r\n" + admin_MissionList("", "").substr(0, QUEUE_MOST);
    return text.substr(0, PAGE_MOST);
}
