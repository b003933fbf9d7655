#include "server/stats/records.h"
#include "core/text/format.h"
#include "game/game.h"
#include "net/session/manager.h"
#include "platform/system/timer.h"
#include "server/rules/teams.h"
#include "server/slots/slots.h"
#include "server/stats/reports.h"
#include "server/stats/serverlog.h"
#include "world/objects/dcb/persondcb.h"
#include "world/objects/items/unittypes.h"
#include <algorithm>
#include <utility>

ServerStats stats_Server, stats_Mission;

// --- Times

void stats_SetSlotState(StatsTimes* record, StatsState state) {
    if (state == record->state) return;
    uint32_t now = time_TickMs();
    if (record->state != STATS_NONE) record->spent[record->state] += now - record->state_start;
    record->cycles += record->state == STATS_GAME_OVER && state == STATS_LOADING;
    record->completions += state == STATS_GAME_OVER;
    record->state = state;
    record->state_start = now;
}

static StatsTimes FreshTimes() {
    uint32_t now = time_TickMs();
    return {.start = now, .state_start = now};
}

void stats_ResetSlotRecords(ServerPlayerSlot* slot) { std::ranges::fill(slot->slotStats, FreshTimes()); }

void stats_SetPlayerState(ServerPlayerSlot* slot, StatsState state) {
    if (!slot) return;
    for (StatsTimes& record : slot->slotStats) stats_SetSlotState(&record, state);
}

void stats_SetServerState(StatsState state) {
    stats_SetSlotState(&stats_Server, state);
    stats_SetSlotState(&stats_Mission, state);
}

// --- Players

static int SideOf(const ServerPlayerSlot& slot) { return game_IsTeamGame() && slot.team == 2; }

static void RaiseMost(ServerStats* record) {
    int players = 0, sides[ServerStats::SIDES] = {};
    for (const ServerPlayerSlot& slot : server_Slots()) {
        if (!server_IsPlayerSlot(slot)) continue;
        ++players;
        if (int side = slot.Side(); game_IsTeamGame() && (side == 1 || side == 2)) ++sides[side - 1];
    }
    record->most_players = std::max(record->most_players, players);
    for (int side = 0; side < ServerStats::SIDES; ++side)
        record->most_on_side[side] = std::max(record->most_on_side[side], sides[side]);
}

void stats_UpdateMostPlayers() {
    RaiseMost(&stats_Server);
    RaiseMost(&stats_Mission);
}

void stats_ResetRecord(ServerStats* record) {
    *record = {FreshTimes()};
    record->country_code = net_Manager.country_code;
    record->max_players = cfg_Settings.mpmaxplayers;
    RaiseMost(record);
}

void stats_CountRemoval(const ServerPlayerSlot& slot) {
    for (ServerStats* record : {&stats_Server, &stats_Mission}) ++record->removals[SideOf(slot)];
}

// --- By class and side

static int ClassOf(const ServerPlayerSlot& slot) {
    return slot.playerClass >= FIRST_CLASS && slot.playerClass <= 8 ? static_cast<int>(slot.playerClass) - FIRST_CLASS
                                                                    : ServerStats::CLASSES - 1;
}

static void Count(const ServerPlayerSlot& slot, int32_t ClassCounters::*counter) {
    for (ServerStats* record : {&stats_Server, &stats_Mission})
        ++(record->classes[ClassOf(slot)][SideOf(slot)].*counter);
}

void stats_SamplePresence() {
    for (const ServerPlayerSlot& slot : server_Slots())
        if (server_TakesPart(slot)) Count(slot, &ClassCounters::present);
}

void stats_CountDeath(const ServerPlayerSlot& slot) { Count(slot, &ClassCounters::deaths); }

enum Situation { IN_OTHER_VEHICLE, IN_AIRCRAFT, IN_LAND_VEHICLE, IN_BOAT, ON_FOOT, IN_WATER, IN_THE_AIR };

static Situation SituationOf(const DCB& killer, const DCB* vehicle) {
    if (!vehicle) return killer.flags & DCB_IN_WATER ? IN_WATER : killer.flags & DCB_AIRBORNE ? IN_THE_AIR : ON_FOOT;
    if (!vehicle->item) return IN_OTHER_VEHICLE;
    if (itm_IsAircraft(*vehicle->item)) return IN_AIRCRAFT;
    if (itm_IsBoat(*vehicle->item)) return IN_BOAT;
    const int type = vehicle->item->unit_type;
    return type == UNIT_CAR || type == UNIT_TANK || type == UNIT_BIKE ? IN_LAND_VEHICLE : IN_OTHER_VEHICLE;
}

void stats_CountKill(const ServerPlayerSlot& slot) {
    Count(slot, &ClassCounters::kills);
    if (!slot.player) return;
    const DCB* vehicle = slot.player->mounted_on;
    // A gun stands on one, and may have a turret between.
    for (int up = 0; up < 2 && vehicle && vehicle->parent && !obj_IsVehicle(vehicle); ++up) vehicle = vehicle->parent;
    for (ServerStats* record : {&stats_Server, &stats_Mission})
        ++record->kills[SituationOf(*slot.player, vehicle)][SideOf(slot)];
}

// "Rebels: left 1; medics 310 s, kills 2, deaths 4; kills on foot 2"
static void LogSide(const ServerStats& record, int side) {
    static constexpr const char* CLASSES[] = {"medics", "snipers", "gunners", "riflemen", "engineers"};
    static constexpr const char* PLACES[] = {"in other vehicles", "in aircraft",  "in land vehicles", "in boats",
                                             "on foot",           "in the water", "in the air"};
    std::string line = game_IsTeamGame() ? server_GetTeamRecord(side + 1)->name : "Players";
    line += text_Format(": left %i", record.removals[side]);
    for (size_t i = 0; i < std::size(CLASSES); ++i)
        if (const ClassCounters& count = record.classes[i][side]; count.present)
            line += text_Format("; %s %i s, kills %i, deaths %i", CLASSES[i], count.present, count.kills, count.deaths);
    for (size_t i = 0; i < std::size(PLACES); ++i)
        if (int kills = record.kills[i][side]) line += text_Format("; kills %s %i", PLACES[i], kills);
    server_Log(line);
}

// --- The ends

void stats_EndMission() {
    LogSide(stats_Mission, 0);
    if (game_IsTeamGame()) LogSide(stats_Mission, 1);
    stats_SetSlotState(&stats_Mission, STATS_NONE);
    stats_Mission.mission_file = game_Start.mission_file;
    stats_SendServerMissionReport();
    std::string country = stats_Server.country_code;
    int players = stats_Server.max_players;
    stats_ResetRecord(&stats_Mission);
    stats_Mission.mission_file = game_Start.mission_file;
    stats_Mission.country_code = country;
    stats_Mission.max_players = players;
    for (ServerPlayerSlot& slot : server_Slots()) {
        StatsTimes& record = slot.slotStats[RECORD_MISSION];
        stats_SetSlotState(&record, STATS_NONE);
        stats_SendPlayerMissionReport(slot);
        record = FreshTimes();   // or the next report would count this mission again
    }
}

void stats_UpdateServerTimes() {
    stats_UpdateMostPlayers();
    stats_SetServerState(STATS_NONE);
    stats_SendServerReport();
    stats_Server = stats_Mission = {};
}
