#include "server/rules/missionscore.h"
#include "combat/rules/score/scoring.h"
#include "game/game.h"
#include "game/role.h"
#include "platform/system/timer.h"
#include "server/slots/slots.h"
#include "world/objects/dcb/persondcb.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/unittypes.h"
#include "world/objects/mission/tables.h"
#include "world/objects/sides.h"
#include <algorithm>

MissionScore mission_Score;

static constexpr int SAVES_MOST = 9;

static bool IsSpecial(const DCB* target) { return target->item->attrib & ITEM_SD; }
static bool IsEnemy(const DCB* target) { return target->team != 0 && target->team != 1; }

static TargetCategory CategoryOf(const DCB* target) {
    if (itm_IsAircraft(*target->item)) return TARGET_AIRCRAFT;
    return target->item->unit_type == UNIT_INSTALLATION ? TARGET_INSTALLATION : TARGET_OTHER;
}

static int ByDifficulty(int points) {
    if (game_Start.difficulty == 0) return points * 3 >> 2;
    return game_Start.difficulty == 2 ? points * 3 >> 1 : points;
}

static void Add(ScoreTally* tally, int points) {
    ++tally->count;
    tally->points += points;
}

// --- What there is

void stats_CountTarget(const DCB* target) {
    if (!target->item) return;
    if (IsSpecial(target)) {
        ++mission_Score.special_total;
    } else if (IsEnemy(target) && target->item->kind) {
        ++mission_Score.enemy_total;
        ++mission_Score.enemies[CategoryOf(target)];
    }
}

void stats_StartMission() {
    mission_Score = {};
    for (const DCB& person : dcb_People()) stats_CountTarget(&person);
    for (const DCB& thing : dcb_Moving())
        if (thing.item && thing.item->points) stats_CountTarget(&thing);   // no hit on the others is ever counted
    const auto& listed = mission_Header.win_text;
    const uint8_t* end = std::ranges::find_if(listed, [](uint8_t text) { return text == 0 || text == UINT8_MAX; });
    mission_Score.objectives_total = static_cast<int32_t>(end - listed);
    mission_Score.saves_allowed = mission_Score.saves_left = std::clamp<uint8_t>(mission_Header.saves, 1, SAVES_MOST);
}

// --- What was hit

static void CountLocalHit(const DCB* target, float factor) {
    MissionScore& score = mission_Score;
    if (factor == 1) factor = target->flags2 & DCB2_KNIFED ? 3.0f : target->flags2 & DCB2_HEAD_SHOT ? 2.0f : 1.0f;
    int points = ByDifficulty(static_cast<int>(factor * target->item->points));
    if (IsSpecial(target)) return Add(&score.special, points);
    if (!IsEnemy(target)) {
        if (target->item->kind == KIND_PERSON) Add(target->team ? &score.local_team : &score.local_neutral, -points);
        return;
    }
    TargetCategory category = CategoryOf(target);
    Add(&score.local_enemy[category], points);
    int uncounted = std::max(score.local_enemy[category].count - score.enemies[category], 0);   // who came later
    score.enemies[category] += uncounted;
    score.enemy_total += uncounted;
}

static void CountOthersHit(const DCB* target) {
    MissionScore& score = mission_Score;
    int points = target->item->points;
    if (IsSpecial(target)) return Add(&score.special, points);
    if (IsEnemy(target)) return Add(&score.others_enemy[CategoryOf(target)], points);
    Add(target->team ? &score.others_team : &score.others_neutral, -points);
}

void stats_RecordHit(DCB* attacker, DCB* target, float factor) {
    if (!game_Role.host || !attacker || !target || !target->item || !target->item->points) return;
    score_AddEvent(game_Start.game_type, attacker, SCORE_ITEM_POINTS, target);
    if (game_Role.network_game) return;
    attacker == player_Local ? CountLocalHit(target, factor) : CountOthersHit(target);
}

int stats_AwardObjective(int points) {
    if (!game_Role.host || game_Role.network_game) return 0;
    Add(&mission_Score.objectives, ByDifficulty(points));
    return ByDifficulty(points);
}

int stats_MissionPoints() {
    const MissionScore& s = mission_Score;
    int points = s.objectives.points + s.local_team.points + s.others_team.points + s.local_neutral.points +
                 s.others_neutral.points;
    for (int category = 0; category < TARGET_CATEGORIES; ++category)
        points += s.local_enemy[category].points + s.others_enemy[category].points;
    return points;
}

int stats_EnemiesKilled() {
    int killed = 0;
    for (int category = 0; category < TARGET_CATEGORIES; ++category)
        killed += mission_Score.local_enemy[category].count + mission_Score.others_enemy[category].count;
    return std::min(killed, mission_Score.enemy_total);
}

int stats_TeamLosses(int team) {
    const MissionScore& score = mission_Score;
    return team ? score.local_team.count + score.others_team.count
                : score.local_neutral.count + score.others_neutral.count;
}

// --- Players who hurt each other

void server_ReportObjectDamage(DCB* cause, DCB* victim, DCB* attacker, int statId) {
    if (!game_Role.host || !game_Role.network_game || !attacker) return;
    if (!server_FindSlotByDcb(victim) || victim->invulnerable) return;
    DCB shot{.carrier = attacker};   // the rules ask what hit them for its owner
    score_AddEvent(game_Start.game_type, victim, SCORE_HIT, cause ? cause : &shot, statId);
}

static constexpr uint32_t QUIET_MS = 10000;

void server_OnPlayerHurtByPlayer(DCB* victim, DCB* attacker) {
    ServerPlayerSlot *slot = server_FindSlotByDcb(attacker), *other = server_FindSlotByDcb(victim);
    if (!game_Role.host || !game_Role.network_game || !slot || !other || slot == other) return;
    uint32_t now = time_TickMs();
    other->hurtBy = static_cast<uint8_t>(slot->number);
    other->hurtByTime = now;
    other->hurtInThisLife = true;
    bool defendsHimself = slot->hurtBy == other->number && now - slot->hurtByTime <= QUIET_MS;
    if (defendsHimself || (slot->entryFlags & ENTRY_HURT_A_PLAYER) || now - slot->hurtStamp <= QUIET_MS) return;
    slot->entryFlags |= ENTRY_HURT_A_PLAYER | ENTRY_OWES_ZONE_NOTICE;
    slot->hurtStamp = now;
}

DCB* server_FindRecentAttacker(const ServerPlayerSlot& slot) {
    const ServerPlayerSlot* by = server_GetSlot(slot.hurtBy);
    if (!slot.hurtInThisLife || !by || !by->player || time_TickMs() - slot.hurtByTime > QUIET_MS) return nullptr;
    return AreComrades(by->player, slot.player) ? nullptr : by->player;
}
