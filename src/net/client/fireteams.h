// Fire teams on a client: what the command map asks for, and what the answers change. Who follows whom stands in the
// player list (players.h). The waypoints that a leader sends are markers of the fifth pool, as the player's own are.
#pragma once
#include "net/messages/fireteams.h"
#include <span>

struct MarkerDcb;

void client_SendJoinFireTeam(int leader);   // a slot; their own leaves
void client_SendRecruit(int slot);
void client_SendFireTeamAssign(int fireTeam, std::span<const uint8_t> slots);   // 0 none, 1 to 3
void client_SendOrder(int line, std::span<const uint8_t> slots, std::string_view text);
void client_SendGoCode(int code);                                // 0 to 5
void client_SendWaypoint(int target, const MarkerDcb* marker);   // a slot, or NOBODY for their whole fire team
void client_SendWaypointDelete(MarkerDcb* marker);               // and removes it here
void client_SendTeamChange();
void client_SendVote(int slot);

void client_OnFireTeam(const FireTeamMessage& message);
void client_OnRecruit(const RecruitMessage& message);
void client_OnAssign(const AssignMessage& message);
void client_OnOrders(const OrdersMessage& message);
void client_OnGoCode(const GoCodeMessage& message);
void client_OnWaypoint(const WaypointMessage& message);
void client_OnDeleteWaypoint(const DeleteWaypointMessage& message);
