#include "server/talk/fireteams.h"
#include "net/session/send.h"
#include "server/rules/teams.h"
#include "server/slots/slots.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/sides.h"

static constexpr int FIRE_TEAMS = 3, ORDERS_LINES = 2;

// What a leader does on the command map comes in a rush, such as eight orders in two seconds, and nobody would notice
// that one of them was lost. So those limits are high, and hold for longer than a second.
static constexpr uint32_t RUSH = 10000;   // milliseconds

// Who is recruited, or hears a go code, reads a line and hears a voice.
static bool MayCall(ServerPlayerSlot* slot) {
    static constexpr int CALLS_MOST = 3;   // a second
    return slot->reports.Take(CALLS_MOST);
}

// A leader's program answers whoever joins them with all its waypoints.
static bool MayJoin(ServerPlayerSlot* slot) {
    static constexpr int JOININGS_MOST = 4;
    return slot->joinings.Take(JOININGS_MOST, RUSH);
}

static bool MayOrder(ServerPlayerSlot* slot) {
    static constexpr int ORDERS_MOST = 30;
    return slot->orders.Take(ORDERS_MOST, RUSH);
}

// Waypoints, and who is in which fire team. Each who joins is sent up to 16 waypoints.
static bool MayMark(ServerPlayerSlot* slot) {
    static constexpr int MARKINGS_MOST = 300;
    return slot->markings.Take(MARKINGS_MOST, RUSH);
}

// --- Membership

static bool IsMemberOf(const ServerPlayerSlot& slot, const ServerPlayerSlot& leader) {
    return slot.inUse && slot.fireTeamLeader == leader.number && &slot != &leader;
}

// A mate of their side who is in the game; null for any other number.
static ServerPlayerSlot* FindMate(const ServerPlayerSlot& slot, int number) {
    ServerPlayerSlot* mate = server_GetSlot(number);
    return mate && mate != &slot && mate->IsInGame() && AreComrades(mate->player, slot.player) ? mate : nullptr;
}

static bool Follows(const ServerPlayerSlot* slot, const ServerPlayerSlot* leader) {
    for (size_t steps = 0; slot && steps < server_Slots().size(); ++steps) {
        if (slot == leader) return true;
        slot = server_GetSlot(slot->fireTeamLeader);
    }
    return false;
}

void server_OnFireTeam(ServerPlayerSlot* slot, const FireTeamRequest& request) {
    if (request.leader == NOBODY || request.leader == slot->number) {
        if (slot->fireTeamLeader != NO_SLOT) server_LeaveFireTeam(slot);
        return;
    }
    const ServerPlayerSlot* leader = FindMate(*slot, request.leader);
    if (!leader || slot->fireTeamLeader == leader->number || Follows(leader, slot) || !MayJoin(slot)) return;
    slot->fireTeamLeader = static_cast<uint8_t>(leader->number);
    slot->fireTeamRole = 0;
    net_Send(Relayed(ToTeam(slot->team)), FireTeamMessage{leader->number, slot->number});
}

void server_OnRecruit(ServerPlayerSlot* slot, const RecruitRequest& request) {
    if (const ServerPlayerSlot* wanted = FindMate(*slot, request.member); wanted && MayCall(slot))
        net_Send(Relayed(ToPlayer(wanted)), RecruitMessage{slot->number});
}

void server_OnAssign(ServerPlayerSlot* slot, const AssignRequest& request) {
    if (request.fire_team > FIRE_TEAMS) return;
    for (uint8_t number : request.members) {
        ServerPlayerSlot* member = server_GetSlot(number);
        if (!member || !IsMemberOf(*member, *slot) || member->fireTeamRole == request.fire_team) continue;
        if (!MayMark(slot)) return;
        member->fireTeamRole = static_cast<uint8_t>(request.fire_team);
        net_Send(Relayed(ToTeam(slot->team)), AssignMessage{number, request.fire_team});
    }
}

// --- What a leader says. Each receiver gets it once, however often they are named.

void server_OnOrders(ServerPlayerSlot* slot, const OrdersRequest& request) {
    if (request.line >= ORDERS_LINES || !MayOrder(slot)) return;
    for (const ServerPlayerSlot& mate : server_Slots())
        if (std::ranges::count(request.members, mate.number) && FindMate(*slot, mate.number))
            net_Send(Relayed(ToPlayer(&mate)), OrdersMessage{request.line, request.text});
}

template <typename Message> static void SendToMembers(const ServerPlayerSlot& leader, const Message& message) {
    for (const ServerPlayerSlot& slot : server_Slots())
        if (IsMemberOf(slot, leader)) net_Send(Relayed(ToPlayer(&slot)), message);
}

void server_OnGoCode(ServerPlayerSlot* slot, const GoCodeRequest& request) {
    if (request.code < GoCodeMessage::CODES && MayCall(slot))
        SendToMembers(*slot, GoCodeMessage{{slot->number, request.code}});
}

void server_OnWaypoint(ServerPlayerSlot* slot, const WaypointRequest& request) {
    if (!MayMark(slot)) return;
    WaypointMessage message{request.name, request.position, dcb_GetIndex(POOL_PEOPLE, slot->player)};
    if (request.target == NOBODY)
        SendToMembers(*slot, message);
    else if (const ServerPlayerSlot* mate = FindMate(*slot, request.target))
        net_Send(Relayed(ToPlayer(mate)), message);
}

void server_OnDeleteWaypoint(ServerPlayerSlot* slot, const DeleteWaypointRequest& request) {
    if (MayMark(slot)) SendToMembers(*slot, DeleteWaypointMessage{{request.object}});
}
