// What players decide about themselves and each other: side, class and giving up, votes, and the lists that they read.
#pragma once
#include "net/messages/joining.h"
#include "net/messages/players.h"

struct ServerPlayerSlot;

void server_OnSwitchSides(ServerPlayerSlot* slot, const SwitchSidesRequest& request);
void server_OnClass(ServerPlayerSlot* slot, const ClassRequest& request);
void server_OnSuicide(ServerPlayerSlot* slot, const SuicideRequest& request);
// For the other side, or to watch: who has just hurt them has killed them.
void server_LeaveFight(ServerPlayerSlot* slot);

void server_OnVote(ServerPlayerSlot* slot, const VoteRequest& vote);
void server_EvaluateVotes();
void server_ForgetVotes(int slot);   // who had this number has left

void server_OnNextSquad(ServerPlayerSlot* slot, const NextSquadRequest& request);
void server_OnListQuality(ServerPlayerSlot* slot, const QualityRequest& report);
void server_OnQualityReport(ServerPlayerSlot* slot, const QualityReportRequest& report);
