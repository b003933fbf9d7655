#include "combat/rules/score/stats.h"
#include "combat/rules/score/scoretable.h"
#include "combat/weapons/defs/weapondef.h"
#include "core/log/assert.h"
#include "game/game.h"
#include "game/gametypes.h"
#include "server/slots/slots.h"

static constexpr int STATIDS = 1000;   // higher ones count in no table
static constexpr int CLASSES = 16, STANCE_CODES = 7;

static std::vector<StatEntry> WeaponColumns() {
    std::vector<StatEntry> columns;
    for (int id = 0; id < WEAPONS_MOST; ++id)
        if (const WeaponDef* weapon = wpn_GetDef(id)) columns.push_back({weapon->statid});
    return columns;
}

static std::vector<StatEntry> Numbered(int count) {
    std::vector<StatEntry> entries;
    for (int key = 0; key < count; ++key) entries.push_back({key});
    return entries;
}

void stats_Init(PlayerStats* stats) { stats_Reset(stats); }

void stats_Reset(PlayerStats* stats) {
    *stats = {};
    stats->counters[STAT_RESULT] = RESULT_PLAYED;
    std::vector<StatEntry> columns = WeaponColumns();
    for (StatTable table : {STATS_SHOTS_BY_WEAPON, STATS_HIT_BY_WEAPON, STATS_HITS_BY_WEAPON, STATS_HELD_BY_WEAPON,
                            STATS_KILLS_BY_WEAPON})
        stats->arrays[table] = columns;
    for (StatTable table :
         {STATS_KILLS_BY_VICTIM_CLASS, STATS_KILLS_BY_OWN_CLASS, STATS_DEATHS_BY_CLASS, STATS_SAMPLES_BY_CLASS})
        stats->arrays[table] = Numbered(CLASSES);
    stats->arrays[STATS_KILLS_BY_STANCE] = Numbered(STANCE_CODES);
}

void stats_Free(PlayerStats* stats) { *stats = {}; }
void stats_Clear(PlayerStats* stats) { stats_Free(stats); }

// Of two weapons with one statid, the later one's column counts.
static void CountIn(PlayerStats* stats, StatTable table, int key) {
    if (key < 0 || key >= STATIDS) return;
    std::vector<StatEntry>& entries = stats->arrays[table];
    for (auto entry = entries.rbegin(); entry != entries.rend(); ++entry)
        if (entry->key == key) {
            ++entry->count;
            return;
        }
}

static ServerPlayerSlot* LeaderOf(const ServerPlayerSlot* slot) {
    ServerPlayerSlot* leader = slot ? server_GetSlot(slot->fireTeamLeader) : nullptr;
    return leader && leader->inUse && leader != slot ? leader : nullptr;
}

static void Assist(ServerPlayerSlot* leader, int points) {
    stats_AddEvent(&leader->stats, STAT_POINTS, points, CREDIT_SHARED);
    stats_AddEvent(&leader->stats, STAT_ASSISTS);
}

// Half goes to the player's leader and a quarter to that one's leader, and each passes their share on in turn. The
// shares shrink, so this ends even if leaders should follow each other in a circle.
static void ShareWithLeaders(const DCB* player, int points) {
    ServerPlayerSlot* leader = LeaderOf(server_FindSlotByDcb(player));
    if (!leader) return;
    Assist(leader, points >> 1);
    if (ServerPlayerSlot* above = LeaderOf(leader)) Assist(above, points >> 2);
}

static void CountInTables(PlayerStats* stats, int event, int value, int a, int b) {
    switch (event) {
    case STAT_SHOTS:
        return CountIn(stats, STATS_SHOTS_BY_WEAPON, value);
    case STAT_HIT_BY:
        return CountIn(stats, STATS_HIT_BY_WEAPON, value);
    case STAT_HITS:
        return CountIn(stats, STATS_HITS_BY_WEAPON, value);
    case STAT_WEAPON_SAMPLE:
        return CountIn(stats, STATS_HELD_BY_WEAPON, value);
    case STAT_WEAPON_KILL:
        return CountIn(stats, STATS_KILLS_BY_WEAPON, value);
    case STAT_DEATHS:
        return CountIn(stats, STATS_DEATHS_BY_CLASS, value);
    case STAT_CLASS_SAMPLE:
        return CountIn(stats, STATS_SAMPLES_BY_CLASS, value);
    case STAT_ENEMY_KILLS:
        CountIn(stats, STATS_KILLS_BY_VICTIM_CLASS, value);
        CountIn(stats, STATS_KILLS_BY_OWN_CLASS, a);
        return CountIn(stats, STATS_KILLS_BY_STANCE, b);
    }
}

int stats_AddEvent(PlayerStats* stats, int event, int value, int a, int b) {
    ASSERT(event >= STAT_SHOTS && event < STAT_COUNTERS);
    if (event < STAT_SHOTS || event >= STAT_COUNTERS) return 0;
    CountInTables(stats, event, value, a, b);
    int32_t& counter = stats->counters[static_cast<size_t>(event)];
    switch (event) {
    case STAT_WEAPON_SAMPLE:
    case STAT_CLASS_SAMPLE:
    case STAT_WEAPON_KILL:
        break;
    case STAT_RESULT:
        counter = value;
        break;
    case STAT_POINTS:
        counter += value;
        if (a == CREDIT_SHARED && value > 0 && stats->owner) ShareWithLeaders(stats->owner, value);
        break;
    case STAT_ITEM_POINTS:
    case STAT_ZONE_SECONDS:
    case STAT_ATTACK_ZONE_SECONDS:
    case STAT_DEFEND_ZONE_SECONDS:
    case STAT_ALIVE_TIME:
    case STAT_FREE:
        counter += value;
        break;
    default:
        ++counter;
    }
    return 0;
}

void stats_Accumulate(PlayerStats* sum, const PlayerStats* stats) {
    for (size_t i = 0; i < STAT_COUNTERS; ++i) sum->counters[i] += stats->counters[i];
}

static bool IsCounter(int counter) { return counter >= 0 && counter < STAT_COUNTERS; }

int stats_GetCounter(const PlayerStats* stats, int counter) {
    return IsCounter(counter) ? stats->counters[static_cast<size_t>(counter)] : 0;
}

bool stats_SetCounter(PlayerStats* stats, int counter, int value) {
    if (IsCounter(counter)) stats->counters[static_cast<size_t>(counter)] = value;
    return IsCounter(counter);
}

const std::vector<StatEntry>* stats_GetArray(const PlayerStats* stats, int table) {
    return table >= 0 && table < STAT_TABLES ? &stats->arrays[static_cast<size_t>(table)] : nullptr;
}

int stats_GetByGameType(const PlayerStats* stats, int gameType, int hillSeconds) {
    switch (GameType{gameType}) {   // no default: the compiler names a type that is missing
    case GAMETYPE_SINGLE:
    case GAMETYPE_COOP:
        return stats->counters[STAT_POINTS];
    case GAMETYPE_DM:
    case GAMETYPE_TDM:
        return stats->counters[STAT_ENEMY_KILLS];
    case GAMETYPE_KOTH:
    case GAMETYPE_TKOTH:
        return hillSeconds;
    case GAMETYPE_FM:
    case GAMETYPE_CTF:
    case GAMETYPE_FB:
        return stats->counters[STAT_FLAGS_CAPTURED];
    case GAMETYPE_AD:
    case GAMETYPE_SD:
        return stats->counters[STAT_TARGETS_DESTROYED];
    case GAMETYPE_AAS:
    case GAMETYPE_CAC:
        return stats->counters[STAT_FORWARD_TAKEOVERS];
    }
    return 0;
}

// The columns that show one counter as it is.
static constexpr struct {
    ScoreField field;
    StatCounter counter;
} PLAIN_FIELDS[] = {
    {FIELD_SUICIDES, STAT_SUICIDES},
    {FIELD_FRIENDLY_KILLS, STAT_FRIENDLY_KILLS},
    {FIELD_ENEMY_KILLS, STAT_ENEMY_KILLS},
    {FIELD_DEATHS, STAT_DEATHS},
    {FIELD_FLAGS_CAPTURED, STAT_FLAGS_CAPTURED},
    {FIELD_FLAGS_SAVED, STAT_FLAGS_SAVED},
    {FIELD_TARGETS_DESTROYED, STAT_TARGETS_DESTROYED},
    {FIELD_SHOTS_FIRED, STAT_SHOTS},
    {FIELD_MEDIC_SAVES, STAT_MEDIC_SAVES},
    {FIELD_REVIVES, STAT_REVIVES},
    {FIELD_PSP_ATTEMPTS, STAT_TAKEOVER_ATTEMPTS},
    {FIELD_PSP_TAKEOVERS, STAT_TAKEOVERS},
    {FIELD_FLAG_CARRIER_KILLS, STAT_FLAG_CARRIER_KILLS},
    {FIELD_MULTIPLE_KILLS, STAT_MULTIPLE_KILLS},
    {FIELD_HEADSHOT_KILLS, STAT_HEADSHOT_KILLS},
    {FIELD_KNIFE_KILLS, STAT_KNIFE_KILLS},
    {FIELD_THEM_IN_ZONE_KILLS, STAT_THEM_IN_ZONE_KILLS},
    {FIELD_EXPERIENCE_POINTS, STAT_POINTS},
    {FIELD_ITEM_POINTS, STAT_ITEM_POINTS},
    {FIELD_ME_IN_ZONE_KILLS, STAT_ME_IN_ZONE_KILLS},
    {FIELD_THEM_IN_MY_ZONE_KILLS, STAT_THEM_IN_MY_ZONE_KILLS},
    {FIELD_ME_IN_MY_ZONE_KILLS, STAT_ME_IN_MY_ZONE_KILLS},
    {FIELD_THEM_IN_THEIR_ZONE_KILLS, STAT_THEM_IN_THEIR_ZONE_KILLS},
    {FIELD_ME_IN_THEIR_ZONE_KILLS, STAT_ME_IN_THEIR_ZONE_KILLS},
    {FIELD_SKILL_KILLS, STAT_SKILL_KILLS},
    {FIELD_THEM_IN_FLAG_ZONE_KILLS, STAT_THEM_IN_ZONE_KILLS},
    {FIELD_ME_IN_FLAG_ZONE_KILLS, STAT_ME_IN_ZONE_KILLS},
    {FIELD_ASSISTS, STAT_ASSISTS},
    {FIELD_LFP_TAKEOVERS, STAT_FORWARD_TAKEOVERS},
};

int stats_GetFieldValue(const PlayerStats* stats, int field) {
    const auto& counters = stats->counters;
    if (field == FIELD_SECONDS_IN_ZONE)
        return gametype_HasHill(game_Start.game_type)
                   ? counters[STAT_ZONE_SECONDS]
                   : counters[STAT_ATTACK_ZONE_SECONDS] + counters[STAT_DEFEND_ZONE_SECONDS];
    if (field == FIELD_SHOTS_PER_KILL)
        return counters[STAT_ENEMY_KILLS] > 0 ? counters[STAT_SHOTS] / counters[STAT_ENEMY_KILLS] : -1;
    for (auto row : PLAIN_FIELDS)
        if (row.field == field) return counters[row.counter];
    return 0;
}
