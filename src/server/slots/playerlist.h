// The player list as the server tells it: a player's entry, the roster of a side, the ranking and the scoreboard.
#pragma once
#include "net/messages/players.h"

struct ServerPlayerSlot;

PlayerInfoMessage server_DescribePlayer(const ServerPlayerSlot& slot, int parts);   // PlayerInfoPart
RosterMessage server_DescribeRoster(const ServerPlayerSlot& asker);

std::vector<ServerPlayerSlot*> server_RankPlayers();   // who plays or played, the best first; each with its `result`

void server_SendStatistics(const ServerPlayerSlot& slot);   // of their own, to them

// The server tick sends these in turn.
void server_SendChangedEntries();
void server_SendWoundedEntries();
void server_SendScoreboard(const ServerPlayerSlot* receiver = nullptr);   // null: to all
// Once a second: a kill, a flag or who comes and goes shows at once, and not with the next regular board. The hill's
// seconds can wait.
void server_SendChangedScores();
