// The report of the game that is over: made once, when it ends, and given to clients piece by piece.
#pragma once
#include "net/messages/report.h"

struct ServerPlayerSlot;

void server_BuildReport();   // of the running game, with the winner in game_Session
void server_OnReport(ServerPlayerSlot* slot, const ReportRequest& request);
