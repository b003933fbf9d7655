#include "server/slots/playerlist.h"
#include "game/game.h"
#include "game/gametypes.h"
#include "game/role.h"
#include "net/session/peers.h"
#include "net/session/send.h"
#include "server/life/death.h"
#include "server/rules/teams.h"
#include "server/server.h"
#include "server/slots/slots.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/mission/airecord.h"
#include "world/objects/sides.h"
#include <algorithm>
#include <array>
#include <utility>

static constexpr int CHANGED_ENTRIES_A_SECOND = 8;

// Who has chosen to call for a medic themselves is not shown as wounded until they do.
static uint8_t WoundedByte(const ServerPlayerSlot& slot) {
    if (!(slot.player->flags & DCB_DEAD) || (slot.request3Value && !slot.medicRequested)) return 0;
    return static_cast<uint8_t>(slot.waits.medic | (slot.medicRequested ? PlayerInfoMessage::CALLS_MEDIC : 0));
}

PlayerInfoMessage server_DescribePlayer(const ServerPlayerSlot& slot, int parts) {
    if (!server_IsPlayerSlot(slot) || !slot.player) return {slot.number, INFO_NOBODY | (parts & INFO_WALK)};
    return {.slot = slot.number,
            .parts = parts & ~INFO_NOBODY,
            .person = dcb_GetIndex(POOL_PEOPLE, slot.player),
            .name = slot.name,
            .connection = slot.connection ? slot.connection->info.player_name : "",
            .team = slot.Side(),
            .wounded = WoundedByte(slot),
            .character_class = static_cast<uint8_t>(slot.playerClass),
            .spectator = slot.isSpectator,
            .leader = slot.fireTeamLeader,
            .fire_team = slot.fireTeamRole,
            .quality = slot.listStatus,
            .squad = slot.squadId};
}

RosterMessage server_DescribeRoster(const ServerPlayerSlot& asker) {
    RosterMessage roster;
    for (const ServerPlayerSlot& slot : server_Slots()) {
        if (server_TakesPart(slot) && AreComrades(slot.player, asker.player))
            roster.members.push_back({slot.number, dcb_HandleOf(slot.player)});
    }
    return roster;
}

static std::vector<ServerPlayerSlot*> RankAll() {
    std::vector<ServerPlayerSlot*> ranked;
    for (ServerPlayerSlot& slot : server_Slots()) {
        bool inGame = slot.state == SLOT_IN_GAME || slot.state == SLOT_AFTER_GAME;
        if (!server_IsPlayerSlot(slot) || !inGame || !slot.player) continue;
        server_GetSlotResult(&slot);
        ranked.push_back(&slot);
    }
    std::ranges::stable_sort(ranked, std::greater(), &ServerPlayerSlot::result);
    return ranked;
}

std::vector<ServerPlayerSlot*> server_RankPlayers() {
    std::vector<ServerPlayerSlot*> ranked = RankAll();
    std::erase_if(ranked, [](const ServerPlayerSlot* slot) { return !slot->HasPlayed(); });
    return ranked;
}

void server_SendChangedEntries() {
    auto count = static_cast<int>(server_Slots().size());
    for (int looked = 0, sent = 0; looked < count && sent < CHANGED_ENTRIES_A_SECOND; ++looked) {
        ServerPlayerSlot* slot = server_GetSlot(server_State.list_turn % count);
        server_State.list_turn = slot->number + 1;
        if (!slot->inUse || !slot->connection || !std::exchange(slot->listChanged, false)) continue;
        net_Send(TO_PLAYERS, server_DescribePlayer(*slot, INFO_QUALITY));
        ++sent;
    }
}

void server_SendWoundedEntries() {
    for (const ServerPlayerSlot& slot : server_Slots())
        if (slot.inUse && slot.player && server_CanBeRevived(slot.player))
            net_Send(ToTeam(slot.team), server_DescribePlayer(slot, INFO_WOUNDED));
}

static ScoreboardMessage::Team DescribeTeam(int team) {
    const ServerTeamRecord* record = server_GetTeamRecord(team);
    ScoreboardMessage::Team row{server_GetTeamResult(team), stats_GetCounter(&record->stats, STAT_POINTS)};
    int type = game_Start.game_type;
    if (type == GAMETYPE_TKOTH && team > 0) row.hill = record->players_in_zone;
    if (team != 1 && team != 2) return row;
    if (gametype_HasTargets(type)) row.objectives = server_State.team_targets[team];
    if (type == GAMETYPE_CTF) row.objectives = server_State.team_flags[team];
    return row;
}

void server_SendScoreboard(const ServerPlayerSlot* receiver) {
    ScoreboardMessage board;
    if (game_IsTeamGame()) board.flags |= ScoreboardMessage::TEAM_VALUES;
    if (game_Start.game_type == GAMETYPE_KOTH) board.flags |= ScoreboardMessage::SHOWS_TIME;
    for (const ServerPlayerSlot* slot : RankAll()) {
        int points = stats_GetCounter(&slot->stats, STAT_POINTS);
        board.rows.push_back({slot->number, dcb_HandleOf(slot->player), slot->result, points, slot->isSpectator});
    }
    board.sides = server_CountSides();
    for (int team = 0; team <= board.sides; ++team) board.teams.push_back(DescribeTeam(team));
    board.players = static_cast<int>(std::ranges::count_if(server_Slots(), server_IsPlayerSlot));
    board.spectators = board.players - static_cast<int>(std::ranges::count_if(server_Slots(), server_TakesPart));
    net_Send(receiver ? ToSlot(receiver) : Recipients{TARGET_WITH_SLOT}, std::move(board));
}

void server_SendChangedScores() {
    static std::array<int, 4> last = {};
    if (!game_Role.network_game) return;
    auto count = [](auto which) { return static_cast<int>(std::ranges::count_if(server_Slots(), which)); };
    std::vector<ServerPlayerSlot*> ranked = server_RankPlayers();
    int sum = 0;
    if (!gametype_HasHill(game_Start.game_type)) {
        for (const ServerPlayerSlot* slot : ranked) sum += slot->result;
        for (int team = 1; team <= server_CountSides(); ++team) sum += server_GetTeamResult(team);
    }
    std::array now = {count(server_IsPlayerSlot), count(server_TakesPart), static_cast<int>(ranked.size()), sum};
    if (std::exchange(last, now) != now) server_SendScoreboard();
}

static StatisticsMessage::Counters ListCounters(const PlayerStats& stats, int hillSeconds) {
    const auto& c = stats.counters;
    return {c[STAT_POINTS],      c[STAT_ITEM_POINTS],
            c[STAT_SUICIDES],    c[STAT_FRIENDLY_KILLS],
            c[STAT_ENEMY_KILLS], c[STAT_DEATHS],
            hillSeconds,         c[STAT_FLAGS_CAPTURED],
            c[STAT_FLAGS_SAVED], c[STAT_TARGETS_DESTROYED],
            c[STAT_SHOTS],       c[STAT_MEDIC_SAVES],
            c[STAT_REVIVES],     c[STAT_TAKEOVER_ATTEMPTS],
            c[STAT_TAKEOVERS]};
}

void server_SendStatistics(const ServerPlayerSlot& slot) {
    const ServerTeamRecord* team = server_GetTeamRecord(slot.team);
    net_Send(ToPlayer(&slot), StatisticsMessage{.slot = slot.number,
                                                .name = slot.name,
                                                .counters = ListCounters(slot.stats, slot.zoneCounters[ZONE_SECONDS]),
                                                .has_team = game_IsTeamGame() && slot.player && slot.Side(),
                                                .team = slot.team,
                                                .team_counters = ListCounters(team->stats, team->zone_seconds),
                                                .players_in_zone = team->players_in_zone,
                                                .hold_seconds = team->hold_seconds});
}
