// The score table: for each game type the columns of its score board and the points that each deed is worth.
// Built from defaults at program start; "score.ini" in the program's folder then has its say (scorefile.cpp).
#pragma once
#include <array>
#include <cstdint>
#include <span>
#include <string_view>
#include <vector>

// Columns of the score board; stats_GetFieldValue gives their values. Peers carry these numbers.
enum ScoreField : int {
    FIELD_SUICIDES = 1,
    FIELD_FRIENDLY_KILLS,
    FIELD_ENEMY_KILLS,
    FIELD_DEATHS,
    FIELD_SECONDS_IN_ZONE,
    FIELD_FLAGS_CAPTURED,
    FIELD_FLAGS_SAVED,
    FIELD_TARGETS_DESTROYED,
    FIELD_SHOTS_FIRED,
    FIELD_MEDIC_SAVES,
    FIELD_REVIVES,
    FIELD_PSP_ATTEMPTS,   // PSP: a spawn point that anybody may take
    FIELD_PSP_TAKEOVERS,
    FIELD_FLAG_CARRIER_KILLS,
    FIELD_MULTIPLE_KILLS,
    FIELD_HEADSHOT_KILLS,
    FIELD_KNIFE_KILLS,
    FIELD_THEM_IN_ZONE_KILLS,
    FIELD_EXPERIENCE_POINTS,
    FIELD_ITEM_POINTS,
    FIELD_SHOTS_PER_KILL,
    FIELD_ME_IN_ZONE_KILLS,
    FIELD_THEM_IN_MY_ZONE_KILLS,
    FIELD_ME_IN_MY_ZONE_KILLS,
    FIELD_THEM_IN_THEIR_ZONE_KILLS,
    FIELD_ME_IN_THEIR_ZONE_KILLS,
    FIELD_SKILL_KILLS,
    FIELD_THEM_IN_FLAG_ZONE_KILLS,
    FIELD_ME_IN_FLAG_ZONE_KILLS,
    FIELD_ASSISTS,
    FIELD_ENEMY_SNIPER_KILLS,
    FIELD_LFP_TAKEOVERS,   // LFP: a forward position, taken in order
    SCORE_FIELDS,
};

// Point values, and a few settings of the rules that stand among them.
enum ScoreVar : int {
    VAR_FIRE,
    VAR_HIT,
    VAR_FRIENDLY_KILL,
    VAR_ENEMY_KILL,
    VAR_SUICIDE,
    VAR_DEATH,
    VAR_MEDIC_HEAL,
    VAR_MEDIC_SAVE,
    VAR_RESPAWN,
    VAR_FLAG_SAVE,
    VAR_FLAG_CAPTURE,
    VAR_FLAG_PICKUP,
    VAR_ZONE_QUANTUM,   // seconds in a zone between two credits
    VAR_DESTROY_TARGET,
    VAR_PSP_ATTEMPT,
    VAR_PSP_TAKEOVER,
    VAR_MULTIPLE_KILL,
    VAR_HEADSHOT_KILL,
    VAR_KNIFE_KILL,
    VAR_SKILL_KILL,
    VAR_FLAG_CARRIER_KILL,
    VAR_THEM_IN_ZONE_KILL,
    VAR_ME_IN_ZONE_KILL,
    VAR_THEM_IN_MY_ZONE_KILL,
    VAR_ME_IN_MY_ZONE_KILL,
    VAR_THEM_IN_THEIR_ZONE_KILL,
    VAR_ME_IN_THEIR_ZONE_KILL,
    VAR_ASSISTS,
    VAR_ENEMY_SNIPER_KILL,
    VAR_SNIPER_DISTANCE_MIN,
    VAR_SNIPER_DISTANCE_MAX,
    VAR_IN_ATTACK_ZONE,
    VAR_IN_DEFEND_ZONE,
    VAR_IN_ZONE,
    VAR_LFP_TAKEOVER,
    VAR_ALIVE,
    VAR_ALIVE_QUANTUM,   // seconds alive between two credits
    VAR_UNNAMED,         // stays 0
    SCORE_VARS,
};

// Where a game type's rules stand in the table.
enum ScoreRecord : int {
    RECORD_OTHER,   // has none of its own: it scores as RECORD_COOP
    RECORD_TDM,
    RECORD_COOP,
    RECORD_TKOTH,
    RECORD_KOTH,
    RECORD_SD,
    RECORD_AD,
    RECORD_CTF,
    RECORD_FB,
    RECORD_AAS,
    RECORD_CAC,
    RECORD_DM,
    SCORE_RECORDS,   // as an index: the game type has no rules
};

struct ScoreColumn {
    int32_t id = 0;      // ScoreField
    uint8_t shown = 0;   // 1: in the full score board too
    bool operator==(const ScoreColumn&) const = default;
};
inline constexpr size_t SCORE_COLUMNS_MOST = 34;

struct GameTypeRules {
    std::string_view name;             // as "GAMETYPE" lines have it
    std::vector<ScoreColumn> fields;   // in the order of display
    std::array<int32_t, SCORE_VARS> vars = {};
    bool operator==(const GameTypeRules&) const = default;
};

struct ScoreTable {
    uint8_t fanfare_low = 0, fanfare_high = 0;   // kept for the mission record
    std::array<GameTypeRules, SCORE_RECORDS> records;
    bool operator==(const ScoreTable&) const = default;
};

void score_Create();   // the defaults, then "score.ini"; it is written when there is none
void score_Reload();
void score_Free();              // without a table nothing is scored
ScoreTable* score_GetTable();   // null before score_Create

ScoreTable score_MakeDefaults();
int score_Write(const ScoreTable* table, std::string_view fileName);   // 0, or -1
// A file of another version is kept beside as ".damaged", and written anew from the table.
void score_Read(ScoreTable* table, std::string_view fileName);

int score_GetRecordIndex(int gameType);                                        // a ScoreRecord
const GameTypeRules* score_GetRecord(const ScoreTable* table, int index);      // null: no table, or no such record
GameTypeRules* score_FindGameType(ScoreTable* table, std::string_view name);   // in any case; null: none
void score_AddField(GameTypeRules* record, int id, int shown);                 // the 35th is dropped
void score_SetFanfare(ScoreTable* table, int low, int high);
const char* score_GetFieldName(int id);   // "NUMDEATHS"; "" for an unknown one
const char* score_GetVarName(int id);

// Of the running game's type.
std::span<const ScoreColumn> score_GetColumns();
int score_GetVar(int id);   // 0 for an unknown one
