// Server statistics: how long the server, the mission and each player spent loading, waiting, playing and looking at
// the results, how many came, and who killed and died. The reports (reports.h) send the times and the most players; the
// counts by side and class go into the server's log. The players' scores are elsewhere (combat/rules/score/stats.h).
#pragma once
#include <cstdint>
#include <string>

struct ServerPlayerSlot;

enum StatsState { STATS_NONE, STATS_LOADING, STATS_WAITING, STATS_PLAYING, STATS_GAME_OVER };

// Milliseconds of the system.
struct StatsTimes {
    StatsState state = STATS_NONE;
    uint32_t start = 0, state_start = 0;
    uint32_t spent[5] = {};    // by StatsState
    int32_t completions = 0;   // entries into STATS_GAME_OVER
    int32_t cycles = 0;        // from there to the next loading
};

enum SlotRecord { RECORD_SESSION, RECORD_MISSION };   // the two of a player slot

struct ClassCounters {
    int32_t present = 0;   // once a second
    int32_t kills = 0, deaths = 0;
};

struct ServerStats : StatsTimes {
    static constexpr int CLASSES = 5, SIDES = 2, SITUATIONS = 7;
    std::string country_code, mission_file;
    int32_t max_players = 0, most_players = 0;
    int32_t most_on_side[SIDES] = {};
    int32_t removals[SIDES] = {};   // players who left
    ClassCounters classes[CLASSES][SIDES];
    int32_t kills[SITUATIONS][SIDES] = {};   // by where the killer was
};
extern ServerStats stats_Server, stats_Mission;

void stats_SetSlotState(StatsTimes* record, StatsState state);   // accounts the time of the old one
void stats_ResetRecord(ServerStats* record);
void stats_ResetSlotRecords(ServerPlayerSlot* slot);
void stats_SetPlayerState(ServerPlayerSlot* slot, StatsState state);   // in both of their records; null is fine

// Both server records together.
void stats_UpdateMostPlayers();   // whenever somebody comes
void stats_SetServerState(StatsState state);
void stats_SamplePresence();
void stats_CountDeath(const ServerPlayerSlot& slot);
void stats_CountKill(const ServerPlayerSlot& killer);
void stats_CountRemoval(const ServerPlayerSlot& slot);

void stats_EndMission();          // when the results have been shown: the reports, then the mission's record anew
void stats_UpdateServerTimes();   // at server shutdown: the last report, then both records are empty
