#include "server/rules/teams.h"
#include "combat/rules/score/scoring.h"
#include "core/text/format.h"
#include "core/text/names.h"
#include "game/game.h"
#include "game/gametypes.h"
#include "game/role.h"
#include "game/text/gametext.h"
#include "lobby/lobby.h"
#include "net/messages/fireteams.h"
#include "net/messages/players.h"
#include "net/session/manager.h"
#include "net/session/send.h"
#include "net/session/session.h"
#include "server/rules/places/zones.h"
#include "server/rules/spawn/spawnqueues.h"
#include "server/server.h"
#include "server/slots/admit.h"
#include "server/slots/slots.h"
#include "world/objects/dcb/life.h"
#include "world/objects/dcb/pools.h"
#include <cstdlib>
#include <utility>

static ServerTeamRecord teams[TEAM_RECORDS];

// --- Records

ServerTeamRecord* server_GetTeamRecord(int team) { return &teams[team >= 0 && team < TEAM_RECORDS ? team : 0]; }

void server_LoadTeamNames() {
    for (int i = 0; i < TEAM_RECORDS; ++i) teams[i].name = text_GetGameString("Team Names", text_Format("TEAM%03i", i));
}

void server_ResetTeamRecords() {
    for (ServerTeamRecord& team : teams) {
        team = {std::move(team.name)};
        stats_Init(&team.stats);
    }
}

int server_CountSides() {
    bool mayHaveFour = gametype_MayHaveFourSides(game_Start.game_type);
    return !game_IsTeamGame() ? 0 : mayHaveFour && game_Match.mp_numteams == 4 ? 4 : 2;
}

int server_GetSlotResult(ServerPlayerSlot* slot) {
    return slot->result = game_IsTeamGame() ? stats_GetCounter(&slot->stats, STAT_POINTS)
                                            : stats_GetByGameType(&slot->stats, game_Start.game_type,
                                                                  slot->zoneCounters[ZONE_SECONDS]);
}

int server_GetTeamResult(int team) {
    int type = game_Start.game_type;
    if (gametype_HasZones(type)) return server_Zones.CountTeamMembers(team);
    const ServerTeamRecord* record = server_GetTeamRecord(team);
    return stats_GetByGameType(&record->stats, type, record->hold_seconds);
}

void server_TickTeamRecords() {
    if (!game_IsTeamGame()) return;
    for (ServerTeamRecord& team : teams) team.players_in_zone = 0;
    for (const ServerPlayerSlot& slot : server_Slots()) {
        if (!slot.IsInGame() || !slot.zoneCounters[ZONE_STAY_SECONDS]) continue;
        ServerTeamRecord* team = server_GetTeamRecord(slot.team);
        ++team->players_in_zone;
        ++team->zone_seconds;
    }
    for (ServerTeamRecord& team : teams)
        team.hold_seconds = team.players_in_zone ? team.hold_seconds + 1 : std::max(team.hold_seconds - HOLD_DECAY, 0);
}

// --- Changing sides

int server_CountOnTeam(int team) {
    auto playsThere = [team](const auto& slot) { return server_TakesPart(slot) && slot.team == team; };
    return static_cast<int>(std::ranges::count_if(server_Slots(), playsThere));
}

bool server_MayPlayFor(const ServerPlayerSlot& slot, int team) {
    std::string password = net_GetSidePassword(team);
    return slot.isHostSlot || password.empty() || name_Same(slot.password, password);   // the host has set them
}

std::string server_DescribeNewSide(const std::string& player, int team) {
    const char* key = team == 1 ? "C2Blue" : "C2Red";
    return game_IsTeamGame() && (team == 1 || team == 2)
               ? txt_Fill(text_GetGameString("Server", key), {text_Literal(player)})
               : "";
}

// Who came last moves first. When all have ended up on one side they move even where the host deals no sides: there
// would be nobody to play against.
void server_BalanceSides() {
    int type = game_Start.game_type, last = std::exchange(server_State.last_game_type, type);
    if (!game_Role.network_game || !gametype_HasSides(type)) return;
    bool sidesAreNew = !gametype_HasSides(last);
    int blue = server_CountOnTeam(1), red = server_CountOnTeam(2), imbalance = blue - red;
    bool lacksOne = server_CountSides() == 2 && (!blue || !red);
    if (!sidesAreNew && !lacksOne && !game_Match.autobalance) return;
    std::vector<ServerPlayerSlot*> latest;
    for (ServerPlayerSlot& slot : server_Slots())
        if (server_TakesPart(slot) && !slot.isHostSlot) latest.push_back(&slot);
    std::ranges::stable_sort(latest, std::greater(), &ServerPlayerSlot::addTick);
    for (ServerPlayerSlot* slot : latest) {
        if (std::abs(imbalance) <= 1) return;
        int larger = imbalance > 0 ? 1 : 2;
        if (slot->team != larger || !server_MayPlayFor(*slot, server_GetOpponent(larger))) continue;
        server_SetSlotTeam(slot, server_GetOpponent(larger));
        bool wasSwitched = slot->sideReason == "SIDE_SWITCHED";   // so they are back where they have played
        slot->sideReason = wasSwitched ? "SIDE_KEPT" : "SIDE_EVENED";
        imbalance += larger == 1 ? -2 : 2;
    }
}

void server_LeaveFireTeam(ServerPlayerSlot* slot) {
    slot->fireTeamLeader = NO_SLOT;
    slot->fireTeamRole = 0;
    net_Send(Relayed(ToTeam(slot->team)), FireTeamMessage{NOBODY, slot->number});
    for (int line : {0, 1}) net_Send(Relayed(ToPlayer(slot)), OrdersMessage{line});
    for (ServerPlayerSlot& member : server_Slots())
        if (member.inUse && member.fireTeamLeader == slot->number) server_LeaveFireTeam(&member);
}

void server_PartFireTeams() {
    for (ServerPlayerSlot& slot : server_Slots()) {
        const ServerPlayerSlot* leader = server_GetSlot(slot.fireTeamLeader);
        if (leader && game_IsTeamGame() && leader->team == slot.team) continue;
        slot.fireTeamLeader = NO_SLOT;
        slot.fireTeamRole = 0;
    }
}

static void MoveSlot(ServerPlayerSlot* slot, int team) {
    dcb_DropCarried(slot->player);   // else they would carry home what is their own side's from now on
    spawn_RemoveFromQueues(slot);    // they would come back in a vehicle of the enemy
    server_LeaveFireTeam(slot);      // while their old side still hears of it
    server_SetSlotTeam(slot, team);
    stats_Reset(&slot->stats);
    slot->replication = {};
    std::ranges::fill(slot->zoneCounters, 0);
    slot->waits.armory = 0;
    if (net_Manager.game_type == NET_ONLINE) lobby_PlayerVars.SetInt(slot->number, "PlayerTeam", team);
}

void server_SetPlayerTeam(DCB* object, int team) {
    if (!game_Role.host || !object || object->team == team) return;
    object->team = static_cast<int8_t>(team);
    TeamChangeMessage message{dcb_HandleOf(object), static_cast<uint8_t>(team)};
    if (ServerPlayerSlot* slot = server_FindSlotByDcb(object)) {
        MoveSlot(slot, team);
        message.avatar = slot->skin[SKIN_IN_USE];
        message.voice = slot->skinBytes[SKIN_IN_USE];
    }
    if (game_Role.network_game) net_Send(TO_PLAYERS, message);
    std::vector<DcbHandle>& changed = server_State.changed_sides;
    if (std::ranges::find(changed, message.object) == changed.end()) changed.push_back(message.object);
}

// --- Zones

bool server_IsInsideZone(const DCB* point, const DCB* person) {
    FixedVec way = person->pose.position - point->pose.position;
    int64_t radius = int64_t{point->zone_radius} * FIXED_ONE;
    return std::abs(int64_t{way.z}) <= radius / 2 && math_Length2D(way.x, way.y) <= radius;
}

void server_ScoreZoneEvent(DCB* point, DCB* claimer) {
    if (!game_IsTeamGame() || !point || !point->team || !claimer) return;
    if (!point->zone) {
        score_AddEvent(game_Start.game_type, claimer, SCORE_TAKEOVER);
        return;
    }
    for (const ServerPlayerSlot& slot : server_Slots())
        if (slot.IsPresent() && slot.player->team == claimer->team && server_IsInsideZone(point, slot.player))
            score_AddEvent(game_Start.game_type, slot.player, SCORE_FORWARD_TAKEOVER);
}
