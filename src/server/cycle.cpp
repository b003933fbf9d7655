#include "server/cycle.h"
#include "core/text/names.h"
#include "game/game.h"
#include "game/gametypes.h"
#include "game/text/gametext.h"
#include "missions/missiontable.h"
#include "net/session/session.h"
#include "server/server.h"
#include "server/slots/admit.h"
#include "server/slots/slots.h"
#include "server/stats/serverlog.h"
#include <utility>

static MissionCycleList cycle;

const MissionCycleList& server_MissionCycle() { return cycle; }
void server_MissionCycleReset() { cycle = {}; }

static bool IsEntry(int index) { return index >= 0 && index < std::ssize(cycle.entries); }
static MissionEntry* MissionOf(const CycleEntry& entry) {
    bool known = entry.mission >= 0 && entry.mission < std::ssize(mission_Table);
    return known ? &mission_Table[static_cast<size_t>(entry.mission)] : nullptr;
}

bool server_MissionCycleAdd(int mission, bool oneShot) {
    return server_MissionCycleInsert(mission, static_cast<int>(cycle.entries.size()), oneShot);
}

bool server_MissionCycleInsert(int mission, int position, bool oneShot) {
    MissionEntry* entry = MissionOf({mission});
    if (!entry || position < 0 || position > std::ssize(cycle.entries)) return false;
    bool hasSides = (entry->gameType & GAMETYPE_BIT_TEAMS) && !(entry->gameType & GAMETYPE_BIT_COOP);
    entry->switchSides &= hasSides;
    cycle.entries.insert(cycle.entries.begin() + position, {mission, oneShot});
    cycle.current += cycle.current_gone ? cycle.current > position : cycle.current >= position;
    cycle.next += cycle.next >= position;
    return true;
}

bool server_MissionCycleRemove(int index) {
    if (!IsEntry(index)) return false;
    cycle.entries.erase(cycle.entries.begin() + index);
    cycle.current_gone |= index == cycle.current;
    cycle.current -= cycle.current > index;
    if (cycle.next == index) cycle.next = -1;
    cycle.next -= cycle.next > index;
    return true;
}

bool server_MissionCyclePlayNext(int index) {
    if (!IsEntry(index)) return false;
    cycle.next = index;
    return true;
}

void server_SetNextMission(std::string_view fileName) {
    cycle.current = -1;
    cycle.current_gone = false;
    for (int i = 0; i < std::ssize(cycle.entries); ++i) {
        const MissionEntry* mission = MissionOf(cycle.entries[static_cast<size_t>(i)]);
        if (!mission || !name_Same(mission->fileName, fileName)) continue;
        cycle.current = i;
        cycle.next = -1;
        return;
    }
}

const MissionEntry* server_GetCurrentMissionEntry() {
    return IsEntry(cycle.current) && !cycle.current_gone ? MissionOf(cycle.entries[static_cast<size_t>(cycle.current)])
                                                         : nullptr;
}

const MissionEntry* server_MissionCycleNext() {
    // Whoever plays the current one again by "next" has not moved past it.
    bool passes = IsEntry(cycle.current) && !cycle.current_gone && cycle.next != cycle.current;
    if (passes && cycle.entries[static_cast<size_t>(cycle.current)].one_shot) server_MissionCycleRemove(cycle.current);
    int next = std::exchange(cycle.next, -1);
    int inTurn = cycle.current_gone ? cycle.current : cycle.current + 1;
    cycle.current = next >= 0 ? next : inTurn;
    cycle.current_gone = false;
    if (cycle.entries.empty() || (!IsEntry(cycle.current) && !game_Match.replay)) {
        cycle.current = -1;   // another session begins with the first one
        return nullptr;
    }
    if (!IsEntry(cycle.current)) cycle.current = 0;
    return server_GetCurrentMissionEntry();
}

void server_DropCurrentMission() {
    const MissionEntry* mission = server_GetCurrentMissionEntry();
    if (!mission) return;
    server_LogEvent("Mission " + mission->fileName + " cannot be loaded, and leaves the cycle");
    server_MissionCycleRemove(cycle.current);
}

// Also those of spectators who play again.
static void SwitchSides() {
    auto other = [](uint8_t team) { return static_cast<uint8_t>(team == 1 ? 2 : team == 2 ? 1 : team); };
    for (ServerPlayerSlot& slot : server_Slots()) {
        if (!slot.inUse) continue;
        bool changes = other(slot.team) != slot.team || other(slot.rememberedTeam) != slot.rememberedTeam;
        if (changes && slot.HasPlayed()) slot.sideReason = "SIDE_SWITCHED";
        slot.rememberedTeam = other(slot.rememberedTeam);
        if (other(slot.team) != slot.team) server_SetSlotTeam(&slot, other(slot.team));
    }
}

static bool IsPlayedASecondTime(const MissionEntry* mission) {
    return mission && mission->switchSides && !cycle.sides_switched && cycle.next < 0;
}

std::string server_GetNextTitle() {
    if (server_State.last_game) return {};
    MissionCycleList kept = cycle;
    const MissionEntry* mission = server_GetCurrentMissionEntry();
    if (!IsPlayedASecondTime(mission)) mission = server_MissionCycleNext();
    bool hasCycle = !kept.entries.empty();
    cycle = std::move(kept);
    if (!hasCycle) return game_Match.replay ? text_GetMissionString("info", "title") : "";
    return !mission ? "" : mission->title.empty() ? mission->fileName : mission->title;
}

// "mp_gametype" makes flagball without teams of a deathmatch mission that does not say so itself.
static int GameTypeOf(const MissionEntry& mission) {
    bool isFlagball = mission.gameType == GAMETYPE_DM && cfg_Settings.mp_gametype == GAMETYPE_FM;
    return isFlagball ? int{GAMETYPE_FM} : mission.gameType;
}

static void Play(const MissionEntry& mission) {
    game_Start.mission_file = mission.fileName;
    game_Start.loose_file = mission.loose;
    game_Start.game_type = GameTypeOf(mission);
    net_RepublishSession();
}

bool server_PlayFirstMission() {
    const MissionEntry* first = cycle.entries.empty() ? nullptr : MissionOf(cycle.entries.front());
    if (!first) return false;
    server_SetNextMission(first->fileName);
    Play(*first);
    return true;
}

bool server_PlayNextMission() {
    if (server_State.last_game) return false;
    const MissionEntry* mission = server_GetCurrentMissionEntry();
    bool secondTime = IsPlayedASecondTime(mission);
    if (secondTime)
        SwitchSides();
    else
        mission = server_MissionCycleNext();
    cycle.sides_switched = secondTime;
    if (mission) Play(*mission);
    return mission != nullptr;
}
