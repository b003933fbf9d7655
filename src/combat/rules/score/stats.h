// Statistics: what one player, or one team, has done in this game. 41 counters, and tables that break some of them down
// by weapon, class or stance. The server keeps a record in every player slot and for every team; the score rules
// (scoring.h) write them, score boards and reports read them.
// The game itself does not call stats_Clear, stats_Accumulate and stats_SetCounter.
#pragma once
#include <array>
#include <cstdint>
#include <vector>

struct DCB;

// Statistics events. Each changes the counter of its number; peers and reports carry these numbers.
enum StatCounter : int {
    STAT_SHOTS = 1,   // value: the weapon's statid
    STAT_HIT_BY,      // value: statid
    STAT_FRIENDLY_KILLS,
    STAT_ENEMY_KILLS,   // value: the victim's class; a: the own class; b: stance code
    STAT_SUICIDES,
    STAT_DEATHS,   // value: the own class
    STAT_MEDIC_HEALS,
    STAT_MEDIC_SAVES,
    STAT_REVIVES,
    STAT_FLAGS_SAVED,
    STAT_FLAGS_CAPTURED,
    STAT_FLAG_PICKUPS,
    STAT_TARGETS_DESTROYED,
    STAT_TAKEOVER_ATTEMPTS,
    STAT_TAKEOVERS,
    STAT_MULTIPLE_KILLS,
    STAT_HEADSHOT_KILLS,
    STAT_KNIFE_KILLS,
    STAT_SKILL_KILLS,
    STAT_FLAG_CARRIER_KILLS,
    STAT_THEM_IN_ZONE_KILLS,
    STAT_ME_IN_ZONE_KILLS,
    STAT_THEM_IN_MY_ZONE_KILLS,
    STAT_ME_IN_MY_ZONE_KILLS,
    STAT_THEM_IN_THEIR_ZONE_KILLS,
    STAT_ME_IN_THEIR_ZONE_KILLS,
    STAT_ASSISTS,
    STAT_POINTS,        // adds the value; a: a StatCredit
    STAT_ITEM_POINTS,   // this and the next three add the value
    STAT_ZONE_SECONDS,
    STAT_ATTACK_ZONE_SECONDS,
    STAT_DEFEND_ZONE_SECONDS,
    STAT_HITS,            // value: statid
    STAT_RESULT,          // sets the value: a GameResult
    STAT_WEAPON_SAMPLE,   // this and the next two count in their tables only; value: statid
    STAT_CLASS_SAMPLE,    // value: the own class
    STAT_WEAPON_KILL,     // value: statid
    STAT_FORWARD_TAKEOVERS,
    STAT_ALIVE_TIME,   // this and the next add the value
    STAT_FREE,
    STAT_COUNTERS,
};
enum StatCredit : int { CREDIT_SHARED = 0, CREDIT_OWN = 1 };   // shared: fire-team leaders get a part
enum GameResult : int { RESULT_PLAYED = 1, RESULT_WON = 2 };

enum StatTable : int {
    STATS_SHOTS_BY_WEAPON = 1,
    STATS_HIT_BY_WEAPON,
    STATS_KILLS_BY_VICTIM_CLASS,
    STATS_KILLS_BY_OWN_CLASS,
    STATS_KILLS_BY_STANCE,
    STATS_DEATHS_BY_CLASS,
    STATS_HITS_BY_WEAPON,
    STATS_HELD_BY_WEAPON,
    STATS_KILLS_BY_WEAPON,
    STATS_SAMPLES_BY_CLASS,
    STAT_TABLES,
};

struct StatEntry {
    int32_t key = 0;   // a statid, a class or a stance code
    int32_t count = 0;
};

struct PlayerStats {
    DCB* owner = nullptr;   // the player's object, once it has scored; teams have none
    std::array<int32_t, STAT_COUNTERS> counters = {};
    std::array<std::vector<StatEntry>, STAT_TABLES> arrays;   // empty before stats_Init
};

// Both start the record anew, with a column for each weapon of the present table.
void stats_Init(PlayerStats* stats);    // when a slot is filled
void stats_Reset(PlayerStats* stats);   // at mission start, and when a player changes team
void stats_Free(PlayerStats* stats);
void stats_Clear(PlayerStats* stats);   // the same

int stats_AddEvent(PlayerStats* stats, int event, int value = 0, int a = 0, int b = 0);   // always 0
void stats_Accumulate(PlayerStats* sum, const PlayerStats* stats);                        // the counters only

int stats_GetCounter(const PlayerStats* stats, int counter);                         // 0 for an unknown one
bool stats_SetCounter(PlayerStats* stats, int counter, int value);                   // false for an unknown one
const std::vector<StatEntry>* stats_GetArray(const PlayerStats* stats, int table);   // null for an unknown one
int stats_GetByGameType(const PlayerStats* stats, int gameType, int hillSeconds);    // what decides such a game
int stats_GetFieldValue(const PlayerStats* stats, int field);                        // a ScoreField (scoretable.h)
