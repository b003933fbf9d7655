// The score table and its built-in defaults.
#include "combat/rules/score/scoretable.h"
#include "core/files/files.h"
#include "core/text/names.h"
#include "game/game.h"
#include "game/gametypes.h"
#include <optional>

static constexpr const char* FILE_NAME = "score.ini";
static std::optional<ScoreTable> current;

static constexpr const char* FIELD_NAMES[SCORE_FIELDS] = {"",
                                                          "NUMSUICIDES",
                                                          "NUMFRIENDLYKILLS",
                                                          "NUMENEMYKILLS",
                                                          "NUMDEATHS",
                                                          "NUMSECONDSINZONE",
                                                          "NUMFLAGSCAPTURED",
                                                          "NUMFLAGSSAVED",
                                                          "NUMTARGETSDESTROYED",
                                                          "NUMSHOTSFIRED",
                                                          "NUMMEDICSAVES",
                                                          "NUMREVIVES",
                                                          "NUMPSPATTEMPTS",
                                                          "NUMPSPTAKEOVERS",
                                                          "NUMFLAGCARRIERKILLS",
                                                          "NUMMULTIPLEKILLS",
                                                          "NUMHEADSHOTKILLS",
                                                          "NUMKNIFEKILLS",
                                                          "NUMTHEMINZONEKILLS",
                                                          "EXPERIENCEPOINTS",
                                                          "ITEMPOINTS",
                                                          "NUMSHOTSPERKILL",
                                                          "NUMMEINZONEKILLS",
                                                          "NUMTHEMINMYZONEKILLS",
                                                          "NUMMEINMYZONEKILLS",
                                                          "NUMTHEMINTHEIRZONEKILLS",
                                                          "NUMMEINTHEIRZONEKILLS",
                                                          "NUMSKILLKILL",
                                                          "NUMTHEMINFLAGZONEKILLS",
                                                          "NUMMEINFLAGZONEKILLS",
                                                          "NUMASSISTS",
                                                          "NUMENEMYSNIPERKILLS",
                                                          "NUMLFPTAKEOVERS"};
static constexpr const char* VAR_NAMES[SCORE_VARS] = {"FIRE",
                                                      "HIT",
                                                      "FRIENDLYKILL",
                                                      "ENEMYKILL",
                                                      "SUICIDE",
                                                      "DEATH",
                                                      "MEDICHEAL",
                                                      "MEDICSAVE",
                                                      "RESPAWN",
                                                      "FLAGSAVE",
                                                      "FLAGCAPTURE",
                                                      "FLAGPICKUP",
                                                      "ZONEQUANTUM",
                                                      "DESTROYTARGET",
                                                      "PSPATTEMPT",
                                                      "PSPTAKEOVER",
                                                      "MULTIPLEKILL",
                                                      "HEADSHOTKILL",
                                                      "KNIFEKILL",
                                                      "SKILLKILL",
                                                      "FLAGCARRIERKILL",
                                                      "THEMINZONEKILL",
                                                      "MEINZONEKILL",
                                                      "THEMINMYZONEKILL",
                                                      "MEINMYZONEKILL",
                                                      "THEMINTHEIRZONEKILL",
                                                      "MEINTHEIRZONEKILL",
                                                      "ASSISTS",
                                                      "ENEMYSNIPERKILL",
                                                      "SNIPERSKILLKILLDISTANCEMIN",
                                                      "SNIPERSKILLKILLDISTANCEMAX",
                                                      "INAZONE",
                                                      "INDZONE",
                                                      "INZONE",
                                                      "LFPTAKEOVER",
                                                      "ALIVE",
                                                      "ALIVEQUANTUM",
                                                      ""};

const char* score_GetFieldName(int id) { return id >= 0 && id < SCORE_FIELDS ? FIELD_NAMES[id] : ""; }
const char* score_GetVarName(int id) { return id >= 0 && id < SCORE_VARS ? VAR_NAMES[id] : ""; }

// Defaults

static constexpr uint8_t SHOWN = 1, COMPACT = 0;   // the second: only in the compact score board

struct Points {
    ScoreVar var;
    int value;
};

// In every game type these kills earn more.
static GameTypeRules Rules(std::string_view name, std::initializer_list<ScoreColumn> columns,
                           std::initializer_list<Points> points) {
    GameTypeRules rules{name, columns};
    rules.vars[VAR_MULTIPLE_KILL] = 10;
    rules.vars[VAR_HEADSHOT_KILL] = 5;
    rules.vars[VAR_KNIFE_KILL] = 1;
    for (Points p : points) rules.vars[p.var] = p.value;
    return rules;
}

static GameTypeRules TeamDeathmatch() {
    return Rules("TDM",
                 {{FIELD_EXPERIENCE_POINTS, SHOWN},
                  {FIELD_ENEMY_KILLS, SHOWN},
                  {FIELD_FRIENDLY_KILLS, COMPACT},
                  {FIELD_DEATHS, SHOWN},
                  {FIELD_SUICIDES, COMPACT},
                  {FIELD_ASSISTS, SHOWN},
                  {FIELD_MEDIC_SAVES, SHOWN},
                  {FIELD_REVIVES, COMPACT},
                  {FIELD_PSP_ATTEMPTS, COMPACT},
                  {FIELD_PSP_TAKEOVERS, COMPACT},
                  {FIELD_HEADSHOT_KILLS, COMPACT},
                  {FIELD_KNIFE_KILLS, COMPACT},
                  {FIELD_SKILL_KILLS, COMPACT},
                  {FIELD_SHOTS_PER_KILL, SHOWN}},
                 {{VAR_ENEMY_KILL, 5}, {VAR_MEDIC_HEAL, 1}, {VAR_MEDIC_SAVE, 2}, {VAR_PSP_TAKEOVER, 12}});
}

static GameTypeRules Cooperative() {
    return Rules("COOP",
                 {{FIELD_EXPERIENCE_POINTS, SHOWN},
                  {FIELD_ENEMY_KILLS, SHOWN},
                  {FIELD_DEATHS, SHOWN},
                  {FIELD_ASSISTS, SHOWN},
                  {FIELD_MEDIC_SAVES, SHOWN},
                  {FIELD_REVIVES, SHOWN},
                  {FIELD_SHOTS_PER_KILL, SHOWN}},
                 {{VAR_ENEMY_KILL, 5}, {VAR_MEDIC_HEAL, 1}, {VAR_MEDIC_SAVE, 2}, {VAR_PSP_TAKEOVER, 12}});
}

static GameTypeRules TeamKingOfTheHill() {
    return Rules("TKOTH",
                 {{FIELD_EXPERIENCE_POINTS, SHOWN},
                  {FIELD_SECONDS_IN_ZONE, SHOWN},
                  {FIELD_ME_IN_ZONE_KILLS, SHOWN},
                  {FIELD_THEM_IN_ZONE_KILLS, SHOWN},
                  {FIELD_ENEMY_KILLS, SHOWN},
                  {FIELD_FRIENDLY_KILLS, COMPACT},
                  {FIELD_DEATHS, SHOWN},
                  {FIELD_SUICIDES, COMPACT},
                  {FIELD_ASSISTS, SHOWN},
                  {FIELD_MEDIC_SAVES, SHOWN},
                  {FIELD_REVIVES, COMPACT},
                  {FIELD_PSP_ATTEMPTS, COMPACT},
                  {FIELD_PSP_TAKEOVERS, SHOWN},
                  {FIELD_MULTIPLE_KILLS, COMPACT},
                  {FIELD_HEADSHOT_KILLS, COMPACT},
                  {FIELD_KNIFE_KILLS, COMPACT},
                  {FIELD_SKILL_KILLS, COMPACT},
                  {FIELD_SHOTS_PER_KILL, SHOWN}},
                 {{VAR_ENEMY_KILL, 2},
                  {VAR_MEDIC_HEAL, 1},
                  {VAR_MEDIC_SAVE, 2},
                  {VAR_ZONE_QUANTUM, 10},
                  {VAR_PSP_TAKEOVER, 12},
                  {VAR_THEM_IN_ZONE_KILL, 5},
                  {VAR_ME_IN_ZONE_KILL, 5},
                  {VAR_IN_ZONE, 1}});
}

static GameTypeRules KingOfTheHill() {
    return Rules("KOTH",
                 {{FIELD_EXPERIENCE_POINTS, SHOWN},
                  {FIELD_SECONDS_IN_ZONE, SHOWN},
                  {FIELD_ME_IN_ZONE_KILLS, SHOWN},
                  {FIELD_THEM_IN_ZONE_KILLS, SHOWN},
                  {FIELD_ENEMY_KILLS, SHOWN},
                  {FIELD_DEATHS, SHOWN},
                  {FIELD_SUICIDES, COMPACT},
                  {FIELD_MULTIPLE_KILLS, COMPACT},
                  {FIELD_HEADSHOT_KILLS, COMPACT},
                  {FIELD_KNIFE_KILLS, COMPACT},
                  {FIELD_SKILL_KILLS, COMPACT},
                  {FIELD_SHOTS_PER_KILL, SHOWN}},
                 {{VAR_ENEMY_KILL, 2},
                  {VAR_ZONE_QUANTUM, 5},
                  {VAR_THEM_IN_ZONE_KILL, 5},
                  {VAR_ME_IN_ZONE_KILL, 5},
                  {VAR_IN_ZONE, 1}});
}

static GameTypeRules SearchAndDestroy() {
    return Rules("SD",
                 {{FIELD_EXPERIENCE_POINTS, SHOWN},
                  {FIELD_TARGETS_DESTROYED, SHOWN},
                  {FIELD_ENEMY_KILLS, SHOWN},
                  {FIELD_FRIENDLY_KILLS, COMPACT},
                  {FIELD_DEATHS, SHOWN},
                  {FIELD_SUICIDES, COMPACT},
                  {FIELD_ASSISTS, SHOWN},
                  {FIELD_MEDIC_SAVES, SHOWN},
                  {FIELD_REVIVES, COMPACT},
                  {FIELD_PSP_ATTEMPTS, COMPACT},
                  {FIELD_PSP_TAKEOVERS, SHOWN},
                  {FIELD_MULTIPLE_KILLS, COMPACT},
                  {FIELD_HEADSHOT_KILLS, COMPACT},
                  {FIELD_KNIFE_KILLS, COMPACT},
                  {FIELD_SKILL_KILLS, COMPACT},
                  {FIELD_SHOTS_PER_KILL, SHOWN}},
                 {{VAR_ENEMY_KILL, 5},
                  {VAR_MEDIC_HEAL, 1},
                  {VAR_MEDIC_SAVE, 2},
                  {VAR_DESTROY_TARGET, 50},
                  {VAR_PSP_TAKEOVER, 12},
                  {VAR_ME_IN_MY_ZONE_KILL, 2},
                  {VAR_ME_IN_THEIR_ZONE_KILL, 2}});
}

static GameTypeRules AttackAndDefend() {
    GameTypeRules rules = Rules("AD", {},
                                {{VAR_ENEMY_KILL, 5},
                                 {VAR_MEDIC_HEAL, 1},
                                 {VAR_MEDIC_SAVE, 2},
                                 {VAR_DESTROY_TARGET, 50},
                                 {VAR_PSP_TAKEOVER, 12},
                                 {VAR_THEM_IN_MY_ZONE_KILL, 1},
                                 {VAR_ME_IN_MY_ZONE_KILL, 2}});
    rules.fields = SearchAndDestroy().fields;
    return rules;
}

static GameTypeRules CaptureTheFlag() {
    return Rules("CTF",
                 {{FIELD_EXPERIENCE_POINTS, SHOWN},
                  {FIELD_FLAGS_CAPTURED, SHOWN},
                  {FIELD_FLAGS_SAVED, SHOWN},
                  {FIELD_FLAG_CARRIER_KILLS, SHOWN},
                  {FIELD_ENEMY_KILLS, SHOWN},
                  {FIELD_FRIENDLY_KILLS, COMPACT},
                  {FIELD_DEATHS, SHOWN},
                  {FIELD_SUICIDES, COMPACT},
                  {FIELD_ASSISTS, SHOWN},
                  {FIELD_MEDIC_SAVES, SHOWN},
                  {FIELD_REVIVES, COMPACT},
                  {FIELD_PSP_ATTEMPTS, COMPACT},
                  {FIELD_PSP_TAKEOVERS, COMPACT},
                  {FIELD_MULTIPLE_KILLS, COMPACT},
                  {FIELD_HEADSHOT_KILLS, COMPACT},
                  {FIELD_KNIFE_KILLS, COMPACT},
                  {FIELD_SKILL_KILLS, COMPACT},
                  {FIELD_SHOTS_PER_KILL, SHOWN}},
                 {{VAR_ENEMY_KILL, 5},
                  {VAR_MEDIC_HEAL, 1},
                  {VAR_MEDIC_SAVE, 2},
                  {VAR_FLAG_SAVE, 10},
                  {VAR_FLAG_CAPTURE, 20},
                  {VAR_FLAG_PICKUP, 2},
                  {VAR_PSP_TAKEOVER, 12},
                  {VAR_FLAG_CARRIER_KILL, 5}});
}

static GameTypeRules Flagball() {
    return Rules("FB",
                 {{FIELD_EXPERIENCE_POINTS, SHOWN},
                  {FIELD_FLAGS_CAPTURED, SHOWN},
                  {FIELD_FLAG_CARRIER_KILLS, SHOWN},
                  {FIELD_ME_IN_FLAG_ZONE_KILLS, SHOWN},
                  {FIELD_THEM_IN_FLAG_ZONE_KILLS, SHOWN},
                  {FIELD_ENEMY_KILLS, SHOWN},
                  {FIELD_FRIENDLY_KILLS, COMPACT},
                  {FIELD_DEATHS, SHOWN},
                  {FIELD_SUICIDES, COMPACT},
                  {FIELD_ASSISTS, SHOWN},
                  {FIELD_MEDIC_SAVES, SHOWN},
                  {FIELD_REVIVES, COMPACT},
                  {FIELD_PSP_ATTEMPTS, COMPACT},
                  {FIELD_PSP_TAKEOVERS, COMPACT},
                  {FIELD_MULTIPLE_KILLS, COMPACT},
                  {FIELD_HEADSHOT_KILLS, COMPACT},
                  {FIELD_KNIFE_KILLS, COMPACT},
                  {FIELD_SKILL_KILLS, COMPACT},
                  {FIELD_SHOTS_PER_KILL, SHOWN}},
                 {{VAR_ENEMY_KILL, 5},
                  {VAR_MEDIC_HEAL, 1},
                  {VAR_MEDIC_SAVE, 2},
                  {VAR_FLAG_CAPTURE, 40},
                  {VAR_FLAG_PICKUP, 2},
                  {VAR_PSP_TAKEOVER, 12},
                  {VAR_FLAG_CARRIER_KILL, 5}});
}

static GameTypeRules AdvanceAndSecure() {
    return Rules("AAS",
                 {{FIELD_EXPERIENCE_POINTS, SHOWN},
                  {FIELD_ENEMY_KILLS, SHOWN},
                  {FIELD_FRIENDLY_KILLS, COMPACT},
                  {FIELD_DEATHS, SHOWN},
                  {FIELD_SUICIDES, COMPACT},
                  {FIELD_ASSISTS, SHOWN},
                  {FIELD_MEDIC_SAVES, SHOWN},
                  {FIELD_REVIVES, COMPACT},
                  {FIELD_LFP_TAKEOVERS, SHOWN},
                  {FIELD_PSP_ATTEMPTS, COMPACT},
                  {FIELD_PSP_TAKEOVERS, SHOWN},
                  {FIELD_MULTIPLE_KILLS, COMPACT},
                  {FIELD_HEADSHOT_KILLS, COMPACT},
                  {FIELD_KNIFE_KILLS, COMPACT},
                  {FIELD_SKILL_KILLS, COMPACT},
                  {FIELD_SHOTS_PER_KILL, SHOWN}},
                 {{VAR_ENEMY_KILL, 5},
                  {VAR_MEDIC_HEAL, 1},
                  {VAR_MEDIC_SAVE, 2},
                  {VAR_ZONE_QUANTUM, 5},
                  {VAR_PSP_TAKEOVER, 12},
                  {VAR_ME_IN_MY_ZONE_KILL, 2},
                  {VAR_ME_IN_THEIR_ZONE_KILL, 2},
                  {VAR_IN_ATTACK_ZONE, 1},
                  {VAR_LFP_TAKEOVER, 15}});
}

static GameTypeRules ConquerAndControl() {
    GameTypeRules rules = Rules("CAC",
                                {{FIELD_EXPERIENCE_POINTS, SHOWN},
                                 {FIELD_FLAGS_CAPTURED, SHOWN},
                                 {FIELD_FLAG_CARRIER_KILLS, SHOWN},
                                 {FIELD_ME_IN_FLAG_ZONE_KILLS, SHOWN},
                                 {FIELD_THEM_IN_FLAG_ZONE_KILLS, SHOWN},
                                 {FIELD_ENEMY_KILLS, SHOWN},
                                 {FIELD_FRIENDLY_KILLS, COMPACT},
                                 {FIELD_DEATHS, SHOWN},
                                 {FIELD_SUICIDES, COMPACT},
                                 {FIELD_ASSISTS, SHOWN},
                                 {FIELD_MEDIC_SAVES, SHOWN},
                                 {FIELD_REVIVES, COMPACT},
                                 {FIELD_LFP_TAKEOVERS, SHOWN},
                                 {FIELD_PSP_ATTEMPTS, COMPACT},
                                 {FIELD_PSP_TAKEOVERS, SHOWN},
                                 {FIELD_MULTIPLE_KILLS, COMPACT},
                                 {FIELD_HEADSHOT_KILLS, COMPACT},
                                 {FIELD_KNIFE_KILLS, COMPACT},
                                 {FIELD_SKILL_KILLS, COMPACT},
                                 {FIELD_SHOTS_PER_KILL, SHOWN}},
                                {});
    rules.vars = AdvanceAndSecure().vars;
    return rules;
}

static GameTypeRules Deathmatch() {
    return Rules("DM",
                 {{FIELD_EXPERIENCE_POINTS, SHOWN},
                  {FIELD_ENEMY_KILLS, SHOWN},
                  {FIELD_DEATHS, SHOWN},
                  {FIELD_SUICIDES, COMPACT},
                  {FIELD_MULTIPLE_KILLS, COMPACT},
                  {FIELD_HEADSHOT_KILLS, COMPACT},
                  {FIELD_KNIFE_KILLS, COMPACT},
                  {FIELD_SKILL_KILLS, COMPACT},
                  {FIELD_SHOTS_PER_KILL, SHOWN}},
                 {{VAR_ENEMY_KILL, 5}});
}

ScoreTable score_MakeDefaults() {
    ScoreTable table;
    table.records[RECORD_TDM] = TeamDeathmatch();
    table.records[RECORD_COOP] = Cooperative();
    table.records[RECORD_TKOTH] = TeamKingOfTheHill();
    table.records[RECORD_KOTH] = KingOfTheHill();
    table.records[RECORD_SD] = SearchAndDestroy();
    table.records[RECORD_AD] = AttackAndDefend();
    table.records[RECORD_CTF] = CaptureTheFlag();
    table.records[RECORD_FB] = Flagball();
    table.records[RECORD_AAS] = AdvanceAndSecure();
    table.records[RECORD_CAC] = ConquerAndControl();
    table.records[RECORD_DM] = Deathmatch();
    return table;
}

// The table

void score_Create() {
    current = score_MakeDefaults();
    if (file_IsPlainFile(FILE_NAME))
        score_Read(&*current, FILE_NAME);
    else
        score_Write(&*current, FILE_NAME);
}

void score_Reload() { score_Create(); }
void score_Free() { current.reset(); }
ScoreTable* score_GetTable() { return current ? &*current : nullptr; }

int score_GetRecordIndex(int gameType) {
    static constexpr struct {
        GameType type;
        ScoreRecord record;
    } RECORDS[] = {{GAMETYPE_TDM, RECORD_TDM},   {GAMETYPE_COOP, RECORD_COOP}, {GAMETYPE_TKOTH, RECORD_TKOTH},
                   {GAMETYPE_KOTH, RECORD_KOTH}, {GAMETYPE_SD, RECORD_SD},     {GAMETYPE_AD, RECORD_AD},
                   {GAMETYPE_CTF, RECORD_CTF},   {GAMETYPE_FB, RECORD_FB},     {GAMETYPE_AAS, RECORD_AAS},
                   {GAMETYPE_CAC, RECORD_CAC},   {GAMETYPE_DM, RECORD_DM},     {GAMETYPE_FM, RECORD_FB}};
    for (auto row : RECORDS)
        if (row.type == gameType) return row.record;
    return RECORD_OTHER;
}

const GameTypeRules* score_GetRecord(const ScoreTable* table, int index) {
    if (!table || index < 0 || index >= SCORE_RECORDS) return nullptr;
    return &table->records[static_cast<size_t>(index == RECORD_OTHER ? RECORD_COOP : index)];
}

GameTypeRules* score_FindGameType(ScoreTable* table, std::string_view name) {
    for (GameTypeRules& record : table->records)
        if (name_Same(record.name, name)) return &record;
    return nullptr;
}

void score_AddField(GameTypeRules* record, int id, int shown) {
    if (record->fields.size() < SCORE_COLUMNS_MOST) record->fields.push_back({id, static_cast<uint8_t>(shown)});
}

void score_SetFanfare(ScoreTable* table, int low, int high) {
    table->fanfare_low = static_cast<uint8_t>(low);
    table->fanfare_high = static_cast<uint8_t>(high);
}

static const GameTypeRules* RunningRules() {
    return score_GetRecord(score_GetTable(), score_GetRecordIndex(game_Start.game_type));
}

std::span<const ScoreColumn> score_GetColumns() {
    const GameTypeRules* rules = RunningRules();
    return rules ? std::span<const ScoreColumn>(rules->fields) : std::span<const ScoreColumn>();
}

int score_GetVar(int id) {
    const GameTypeRules* rules = RunningRules();
    return rules && id >= 0 && id < SCORE_VARS ? rules->vars[static_cast<size_t>(id)] : 0;
}
