// Fire teams on the server: players of a side who follow a leader. They may follow somebody themselves, but never in a
// ring. The server keeps who follows whom; orders, go codes and waypoints it only passes on, from the leader to their
// members.
#pragma once
#include "net/messages/fireteams.h"

struct ServerPlayerSlot;

void server_OnFireTeam(ServerPlayerSlot* slot, const FireTeamRequest& request);
void server_OnRecruit(ServerPlayerSlot* slot, const RecruitRequest& request);
void server_OnAssign(ServerPlayerSlot* slot, const AssignRequest& request);
void server_OnOrders(ServerPlayerSlot* slot, const OrdersRequest& request);
void server_OnGoCode(ServerPlayerSlot* slot, const GoCodeRequest& request);
void server_OnWaypoint(ServerPlayerSlot* slot, const WaypointRequest& request);
void server_OnDeleteWaypoint(ServerPlayerSlot* slot, const DeleteWaypointRequest& request);
