// "MISSION" of the administration console: the list of server/cycle.h.
#include "core/text/format.h"
#include "core/text/names.h"
#include "game/ticks.h"
#include "missions/missiontable.h"
#include "server/admin/console/commands.h"
#include "server/admin/console/pages.h"
#include "server/cycle.h"
#include "server/rules/gameover.h"
#include "server/server.h"

static constexpr char USAGE[] = "USAGE -  MISSION [LIST | AVAILABLE | ADD | REMOVE | CLEAR | CYCLE | SETNEXT ] [#]";
static constexpr char ADD_USAGE[] =
    "USAGE -  MISSION ADD 'FILENAME' [AUTO_SWITCH_SIDES (1|0)] [INSERT_AT] [ONESHOT (1|0)]";
static constexpr int END_FRAMES = 10 * TICKS_PER_SECOND;   // from "CYCLE" to the next mission

static AdminReplies ListAvailable() {
    std::string text;
    for (size_t i = 0; i < mission_Table.size(); ++i)
        text += text_Format("%zu. %s (%s)\n", i, mission_Table[i].fileName.c_str(), mission_Table[i].title.c_str());
    return {text};
}

static AdminReplies Add(AdminWords words) {
    if (words.empty()) return {ADD_USAGE};
    int mission = mlist_Find(words[0]);
    if (mission < 0) return {"ERROR - File Not Found."};
    int switchSides = 1, position = static_cast<int>(server_MissionCycle().entries.size());
    if (words.size() > 1 && !admin_ReadNumber(words[1], &switchSides)) return {ADD_USAGE};
    if (words.size() > 2 && !admin_ReadNumber(words[2], &position)) return {ADD_USAGE};
    bool oneShot = words.size() > 3 && name_Same(words[3], "ONESHOT");

    MissionEntry& entry = mission_Table[static_cast<size_t>(mission)];
    bool before = entry.switchSides;
    entry.switchSides = switchSides != 0;
    if (admin_InGame() && !server_MissionCycleInsert(mission, position, oneShot)) {
        entry.switchSides = before;
        return {"ERROR - Position Not Found."};
    }
    return {"OK - Entry Added\n"};
}

static AdminReplies Clear() {
    if (admin_InGame()) server_MissionCycleReset();
    if (admin_InMenus())
        for (MissionEntry& mission : mission_Table) mission.selected = false;
    return {"OK - Mission list reset."};
}

static AdminReplies Cycle() {
    if (!admin_InGame()) return {"ERROR - Must be in Game State to cycle server."};
    server_GameOver(/*winner=*/0);
    server_State.end_countdown = END_FRAMES;
    return {"OK - Server is cycling..."};
}

AdminReplies admin_Mission(AdminWords words) {
    auto is = [&](const char* word) { return !words.empty() && name_Same(words[0], word); };
    if (is("LIST")) return {admin_MissionList("()", "<>")};
    if (is("AVAILABLE")) return ListAvailable();
    if (is("ADD")) return Add(words.subspan(1));
    if (is("CLEAR")) return Clear();
    if (is("CYCLE")) return Cycle();
    bool removes = is("REMOVE");
    if ((!removes && !is("SETNEXT")) || words.size() < 2) return {USAGE};
    int entry = -1;
    if (!admin_ReadNumber(words[1], &entry)) return {"ERROR - Mission Not Found."};
    bool done = removes ? server_MissionCycleRemove(entry) : server_MissionCyclePlayNext(entry);
    if (!done) return {"ERROR - Mission Not Found."};
    return {removes ? "OK - Mission Removed." : "OK - Next Mission Set."};
}
