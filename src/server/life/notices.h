// Notices: hits and events of the game that the server scores and tells everybody. Nothing without the server role.
// The game itself does not call server_RemoveObjectsByKey.
#pragma once
#include "net/messages/talk.h"
#include <functional>

struct DCB;
struct VehicleDcb;

// A CannedCode about up to three people, at the place of the first.
CannedMessage server_MakeNotice(int code, const DCB* a, const DCB* b = nullptr, const DCB* c = nullptr);

void server_BroadcastObjectHit(DCB* hitter, DCB* object);   // in network games; a target scores
void server_RemoveObjectsByKey(const DCB* carrier, int pool, int itemId, int limit);   // the oldest beyond the limit
// For one more thing that a player leaves behind: when there are `most` of its kind, the oldest gives way. The pool
// would be full of them else. Their `moved_tick` is when they were left.
void server_MakeRoom(int most, const std::function<bool(const VehicleDcb&)>& isOfKind);

// Flags
void server_ScoreEvent10(DCB* player);                                     // they have picked one up
void server_AnnounceFlagDropped(const DCB* player, int side, DCB* flag);   // by whom, who may be gone by now
void server_AnnounceFlagTaken(DCB* player, DCB* flag);
void server_AnnounceFlagSaved(DCB* player, DCB* flag);
void server_AnnounceFlagReturned(DCB* flag);               // by itself
void server_AnnounceObjectEvent(DCB* player, DCB* flag);   // they have brought it home

// Takeovers of a spawn point
void server_AnnounceTakeoverStart(DCB* point, int team, DCB* claimer);
void server_AnnounceTakeoverDone(DCB* point, DCB* claimer);
