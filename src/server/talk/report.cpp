#include "server/talk/report.h"
#include "combat/rules/score/scoretable.h"
#include "game/game.h"
#include "net/session/peers.h"
#include "net/session/send.h"
#include "server/rules/teams.h"
#include "server/slots/playerlist.h"
#include "server/slots/slots.h"
#include "world/objects/dcb/persondcb.h"

static Bytes report;

static GameOverReport::Player DescribePlayer(const ServerPlayerSlot& slot, std::span<const ScoreColumn> columns) {
    auto counter = [&slot](int index) { return stats_GetCounter(&slot.stats, index); };
    int kills = counter(STAT_ENEMY_KILLS);
    GameOverReport::Player player{.slot = slot.number,
                                  .name = slot.name,
                                  .squad_tag = slot.connection ? slot.connection->squad_tag : "",
                                  .team = slot.rememberedTeam ? slot.rememberedTeam : slot.team,
                                  .state = slot.player->state_byte,
                                  .result = slot.result,
                                  .points = counter(STAT_POINTS),
                                  .item_points = counter(STAT_ITEM_POINTS),
                                  .kills = kills,
                                  .deaths = counter(STAT_DEATHS),
                                  .flags_saved = counter(STAT_FLAGS_SAVED),
                                  .shots_per_kill = kills ? counter(STAT_SHOTS) / kills : -1};
    for (const ScoreColumn& column : columns)
        player.values.push_back(column.id == FIELD_SECONDS_IN_ZONE ? slot.zoneCounters[ZONE_SECONDS]
                                                                   : stats_GetFieldValue(&slot.stats, column.id));
    return player;
}

static std::vector<int> DescribeTeam(int team, std::span<const ScoreColumn> columns) {
    const ServerTeamRecord* record = server_GetTeamRecord(team);
    std::vector<int> values;
    for (const ScoreColumn& column : columns)
        values.push_back(column.id == FIELD_SECONDS_IN_ZONE ? record->hold_seconds
                                                            : stats_GetFieldValue(&record->stats, column.id));
    return values;
}

// Columns in which nobody has anything are left out.
static std::vector<ScoreColumn> ListColumns(const std::vector<ServerPlayerSlot*>& ranked) {
    std::vector<ScoreColumn> used;
    for (const ScoreColumn& column : score_GetColumns())
        for (const ServerPlayerSlot* slot : ranked)
            if (DescribePlayer(*slot, {&column, 1}).values[0]) {
                used.push_back(column);
                break;
            }
    return used;
}

void server_BuildReport() {
    std::vector<ServerPlayerSlot*> ranked = server_RankPlayers();
    std::vector<ScoreColumn> columns = ListColumns(ranked);
    GameOverReport content{.reason = game_Session.winner,
                           .results = {server_GetTeamResult(1), server_GetTeamResult(2)}};
    for (const ScoreColumn& column : columns) content.columns.push_back({column.id, column.shown});
    for (const ServerPlayerSlot* slot : ranked) content.players.push_back(DescribePlayer(*slot, columns));
    if (int sides = server_CountSides())
        for (int team = 0; team <= sides; ++team) content.teams.push_back(DescribeTeam(team, columns));
    ByteWriter out;
    net_WriteMessage(&out, content);
    report.assign(out.Data().begin(), out.Data().end());
}

void server_OnReport(ServerPlayerSlot* slot, const ReportRequest& request) {
    auto offset = static_cast<size_t>(request.offset);
    if (!game_Session.game_over || offset >= report.size()) return;
    auto piece = std::span(report).subspan(offset).first(std::min(ReportMessage::PIECE, report.size() - offset));
    net_Send(Relayed(ToSlot(slot)),
             ReportMessage{static_cast<int>(report.size()), request.offset, {piece.begin(), piece.end()}});
}
