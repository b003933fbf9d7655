#include "server/slots/admit.h"
#include "core/log/log.h"
#include "core/text/format.h"
#include "core/text/names.h"
#include "game/game.h"
#include "game/gametypes.h"
#include "game/role.h"
#include "lobby/hosting.h"
#include "lobby/lobby.h"
#include "missions/history.h"
#include "net/session/manager.h"
#include "net/session/peers.h"
#include "net/session/send.h"
#include "net/session/session.h"
#include "platform/system/timer.h"
#include "server/life/respawn.h"
#include "server/rules/spawn/spawnqueues.h"
#include "server/rules/teams.h"
#include "server/senders.h"
#include "server/server.h"
#include "server/setup/setup.h"
#include "server/slots/loadout.h"
#include "server/slots/playerlist.h"
#include "server/slots/slots.h"
#include "server/stats/records.h"
#include "server/stats/reports.h"
#include "server/stats/serverlog.h"
#include "server/talk/players.h"
#include "vexa/text/address.h"
#include "world/objects/avatars.h"
#include "world/objects/dcb/life.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/mission/tables.h"
#include "world/sim/soldier/person.h"
#include <algorithm>
#include <cstdio>
#include <utility>

static constexpr int RIFLEMAN = 8;
static constexpr int PLAYER_ITEM_BASE = 4999;   // plus their class

static int SideOf(int team) { return team == 1 || team == 3 ? 0 : 1; }
static uint32_t UsableClass(int asked) { return asked >= FIRST_CLASS && asked <= LAST_CLASS ? asked : RIFLEMAN; }

// --- Names

// Capitals and blanks tell nobody apart in a list, nor do characters that no font draws. Names are written without any
// above "~".
static bool ReadAlike(std::string a, std::string b) {
    for (std::string* name : {&a, &b}) std::erase_if(*name, [](char c) { return c <= ' ' || c > '~'; });
    return name_Same(a, b);
}

static bool HasNamesake(const ServerPlayerSlot& slot) {
    return std::ranges::any_of(server_Slots(), [&slot](const ServerPlayerSlot& other) {
        return &other != &slot && other.inUse && ReadAlike(other.name, slot.name);
    });
}

// In the score, the votes and the kills two of one name would be one. Whoever comes later gets a number; their program
// learns it with the mission's facts.
static void GiveName(ServerPlayerSlot* slot, const std::string& asked) {
    server_SetSlotName(slot, asked);
    std::string name = slot->name;
    for (int number = 2; HasNamesake(*slot); ++number)
        server_SetSlotName(slot, text_Format("%.24s (%d)", name.c_str(), number));
}

void server_RenewName(ServerPlayerSlot* slot) {
    if (slot->isHostSlot || !slot->connection) return;
    GiveName(slot, slot->connection->info.player_name);
    if (net_Manager.game_type == NET_ONLINE) lobby_PlayerVars.Set(slot->number, "PlayerName", slot->name);
}

// --- Sides

static int ChooseTeam(const ServerPlayerSlot& slot, int wish) {
    if (!game_Role.network_game || !gametype_HasSides(game_Start.game_type)) return 1;
    int teams = server_CountSides();
    bool hasWish = wish >= 1 && wish <= teams;
    if (slot.isSpectator) return hasWish ? wish : 1;

    // Their password's sides; without one, those that have none.
    auto isTheirs = [&slot](int team) {
        std::string password = net_GetSidePassword(team);
        return !password.empty() && name_Same(slot.password, password);
    };
    bool knowsAny = false;
    for (int team = 1; team <= teams; ++team) knowsAny |= isTheirs(team);
    auto isOpen = [&](int team) { return knowsAny ? isTheirs(team) : net_GetSidePassword(team).empty(); };
    if (hasWish && isOpen(wish) && (game_Match.mpattrib & RULE_MAY_CHANGE_TEAM)) return wish;

    int emptiest = 0;   // none, when every side has a password
    for (int team = 1; team <= teams; ++team)
        if (isOpen(team) && (!emptiest || server_CountOnTeam(team) < server_CountOnTeam(emptiest))) emptiest = team;
    return emptiest;
}

// Who asks for a side reads why they play on the other one.
static std::string_view WhyNot(const ServerPlayerSlot& slot, int wish) {
    bool hasSides = gametype_HasSides(game_Start.game_type);
    if (!hasSides || slot.isSpectator || wish < 1 || wish > 2 || slot.team == wish) return {};
    std::string password = net_GetSidePassword(3 - wish);   // the other side's
    return !password.empty() && name_Same(slot.password, password) ? "SIDE_PASSWORD" : "SIDE_DEALT";
}

static void TakeLooks(ServerPlayerSlot* slot, const uint16_t skins[2], const auto& voices) {
    for (int side = 0; side < 2; ++side) {
        bool valid = avatar_Table.IsValidCode(skins[side]);
        slot->skin[SKIN_SIDE_A + side] = valid ? skins[side] : avatar_Table.GetDefault(side + 1);
        slot->skinBytes[SKIN_SIDE_A + side] = static_cast<uint8_t>(voices[side]);
    }
}

void server_SetSlotTeam(ServerPlayerSlot* slot, int team) {
    slot->team = static_cast<uint8_t>(team);
    slot->skin[SKIN_IN_USE] = slot->skin[SKIN_SIDE_A + SideOf(team)];
    slot->skinBytes[SKIN_IN_USE] = slot->skinBytes[SKIN_SIDE_A + SideOf(team)];
    if (!slot->player) return;
    slot->player->team = static_cast<int8_t>(slot->Side());
    slot->player->voice = slot->skinBytes[SKIN_IN_USE];
    if (game_Role.network_game)
        avatar_Table.BindObject(slot->player, slot->skin[SKIN_IN_USE]);   // else the mission dresses them
}

// --- The player's object

static PersonDcb* FindMissionPlayer() {
    for (PersonDcb& person : dcb_People())
        if (person.item_index && (person.flags & DCB_PLAYER) && !server_FindSlotByDcb(&person)) return &person;
    return nullptr;
}

static PersonDcb* MakePerson(const ServerPlayerSlot& slot) {
    int item = itm_FindById(PLAYER_ITEM_BASE + static_cast<int>(slot.playerClass));
    auto* person = item ? dcb_AsPerson(dcb_AllocObject(POOL_PEOPLE, /*key=*/1)) : nullptr;
    if (!person) {
        log_Problem("%s gets no object: their class has no item, or there are too many people", slot.name.c_str());
        return nullptr;
    }
    dcb_Clear(person);
    dcb_EnableItemType(item);
    person->flags = DCB_PLAYER | DCB_HIDDEN;   // until they enter
    itm_BindObject(person, item);
    mission_AllocAiRecord(person);
    mission_SetupObject(person);
    sim_AttachAnimation(person);
    sim_ResetMotionState(person);
    return person;
}

void server_CreatePlayerObject(ServerPlayerSlot* slot) {
    bool fromMission = slot->isHostSlot && !game_Role.network_game;
    if (game_Role.network_game)   // they need not ask for the weapons of another
        slot->playerClass =
            static_cast<uint32_t>(loadout_PickClass(server_AllowedClasses(), static_cast<int>(slot->playerClass)));
    PersonDcb* player = slot->player = fromMission ? FindMissionPlayer() : MakePerson(*slot);
    if (!player) return;
    player->connection = slot->connectionId;
    player->character_class = static_cast<int32_t>(slot->playerClass);
    if (!fromMission) dcb_SetFullHealth(player);   // with the bonus of their class
    std::snprintf(player->name, sizeof player->name, "%s", slot->name.c_str());
    server_SetSlotTeam(slot, slot->team);
    player->original_team = player->team;
    server_ProtectPlayer(player);
    if (slot->isSpectator) server_HideSpectator(player);
    server_LoadSlotWeapons(slot);
    server_ListSlotWeapons(slot);
    server_ReloadSlotWeapons(slot);
}

// --- Squads

static void JoinSquad(ServerPlayerSlot* slot, const NetworkConnection* peer) {
    if (!peer || !peer->squad_id) return;
    slot->squadId = peer->squad_id;
    if (server_CountSquadMembers(slot->squadId) > 1) return;
    lpool_SetEntry(&server_State.squads, peer->squad_id, peer->squad_name, peer->squad_tag);
    net_Send(TO_REMOTE_SLOTS, SquadMessage{SquadMessage::JOINED, peer->squad_id, peer->squad_name, peer->squad_tag});
    net_Send(TO_PLAYERS, ListChangeMessage{ListChangeMessage::SQUAD_JOINED, peer->squad_name});
}

static void LeaveSquad(ServerPlayerSlot* slot) {
    int id = std::exchange(slot->squadId, 0);
    const LabelNode* squad = lpool_FindByKey(&server_State.squads, id);
    if (!squad || server_CountSquadMembers(id) > 0) return;
    net_Send(TO_PLAYERS, ListChangeMessage{ListChangeMessage::SQUAD_LEFT, squad->name});
    net_Send(TO_REMOTE_SLOTS, SquadMessage{SquadMessage::LEFT, id});
    server_State.squads.nodes.erase(id);
}

// --- Coming

static void Bind(ServerPlayerSlot* slot, const PlayerAddRequest& request) {
    slot->connection = request.connection;
    slot->connectionId = request.connectionId;
    if (request.connection) request.connection->slot = slot;
}

static void Fill(ServerPlayerSlot* slot, const PlayerAddRequest& request) {
    bool sidesAreDealt = game_Start.game_type == GAMETYPE_TDM && (game_Match.autobalance || cfg_Settings.balance_join);
    server_ClearSlot(slot);
    slot->inUse = true;
    stats_ResetSlotRecords(slot);
    Bind(slot, request);
    slot->isSpectator = request.isSpectator;
    slot->addTick = time_TickMs();
    GiveName(slot, request.name);
    JoinSquad(slot, request.connection);
    slot->password = request.password.substr(0, 16);
    TakeLooks(slot, request.skins, request.voices);
    server_SetSlotTeam(slot, ChooseTeam(*slot, sidesAreDealt ? TEAM_ANY : request.team));
    slot->askedTeam = request.team;
    slot->sideReason = WhyNot(*slot, request.team);
    slot->playerClass = UsableClass(request.playerClass);
    if (server_State.join_steps) server_CreatePlayerObject(slot);
}

// In the lobby's list of the hosted game's players.
static void Publish(const ServerPlayerSlot& slot) {
    if (net_Manager.game_type != NET_ONLINE) return;
    const NetworkConnection* peer = slot.connection;
    lobby_PlayerVars.Set(slot.number, "PlayerName", slot.name);
    lobby_PlayerVars.Set(slot.number, "PlayerIpAndPort",
                         peer ? VexaNet::AddrPortToText(peer->address, peer->port) : std::string());
    lobby_PlayerVars.Set(slot.number, "PlayerPCID", peer ? peer->info.pc_id : std::string());
    lobby_PlayerVars.SetInt(slot.number, "PlayerTeam", slot.Side());
    lobby_PlayerVars.SetInt(slot.number, "PlayerType", static_cast<int>(slot.playerClass));
    QZUClientManager::HostPlayerAdded(&slot);
    if (!slot.isHostSlot) QZUClientManager::UpdateHost(/*all=*/false);
}

ServerPlayerSlot* server_PlayerAdd(const PlayerAddRequest& request) {
    if (!server_GetHostSlot()) return nullptr;
    ServerPlayerSlot* slot = request.isLoopback ? server_GetHostSlot() : server_FindFreeSlot();
    if (!slot) {
        server_Log("server_PlayerAdd(): Unable to find empty slot!?");
        return nullptr;
    }
    if (request.isLoopback)
        Bind(slot, request);
    else
        Fill(slot, request);
    net_Send(TO_PLAYERS, ListChangeMessage{ListChangeMessage::JOINED, slot->name, slot->Side()});
    net_Send(TO_PLAYERS, server_DescribePlayer(*slot, INFO_ALL));
    sph_DefinePlayer(slot->player);
    stats_UpdateMostPlayers();
    Publish(*slot);
    server_LogPlayer(*slot, text_Format("joined as %s %d", slot->isSpectator ? "spectator" : "player", slot->number));
    stats_Init(&slot->stats);
    return slot;
}

ServerPlayerSlot* server_NewSlotForPeer(NetworkConnection* peer) {
    const NetJoinInfo& info = peer->info;
    PlayerAddRequest request{.connection = peer, .isLoopback = peer->IsLocal(), .connectionId = peer->connection_id};
    if (peer->IsLocal()) return server_PlayerAdd(request);
    request.name = info.player_name;
    request.password = info.password;
    request.team = info.side < 0 ? TEAM_ANY : static_cast<uint8_t>(info.side + 1);
    request.playerClass = info.classes[info.side != 0];
    request.isSpectator = peer->spectator;
    for (int side = 0; side < 2; ++side) {
        request.skins[side] = info.skins[side];
        request.voices[side] = static_cast<uint8_t>(info.voices[side]);
    }
    return server_PlayerAdd(request);
}

void server_InitLocalPlayerSlot(const NetJoinInfo& info) {
    ServerPlayerSlot* slot = server_GetHostSlot();
    if (!slot || !game_Role.client) return;
    server_SetSlotName(slot, info.player_name);
    slot->isSpectator = info.spectator;
    TakeLooks(slot, info.skins, info.voices);
    server_SetSlotTeam(slot, info.side >= 0 ? info.side + 1 : slot->isSpectator ? 0 : 1);
    slot->playerClass = UsableClass(info.classes[SideOf(slot->team)]);
    slot->loadoutBlock = game_Start.loadout;
}

// --- Going

static void Unbind(ServerPlayerSlot* slot) {
    if (slot->connection) slot->connection->slot = nullptr;
    slot->connection = nullptr;
}

void server_PlayerRemove(ServerPlayerSlot* slot) {
    if (!slot || !slot->inUse) return;
    lobby_PlayerVars.RemoveGroup(slot->number);
    QZUClientManager::HostPlayerRemoved(slot);
    if (!slot->isHostSlot) {
        if (game_Role.network_game && net_Manager.hosting) stats_CountRemoval(*slot);
        stats_SetPlayerState(slot, STATS_NONE);
        stats_SendSlotReport(*slot);
        server_LogPlayer(*slot, "left");
    }
    server_ForgetVotes(slot->number);
    for (ServerPlayerSlot& other : server_Slots())
        if (other.hurtBy == slot->number) other.hurtBy = NO_SLOT;   // the next one with this number has not done it
    Unbind(slot);
    if (slot->isHostSlot) return sph_RemovePlayer(slot->player);
    net_Send(TO_PLAYERS, ListChangeMessage{ListChangeMessage::LEFT, slot->name, slot->Side()});
    LeaveSquad(slot);
    spawn_RemoveFromQueues(slot);
    server_SendObjectDelete(std::exchange(slot->player, nullptr));
    server_LeaveFireTeam(slot);
    server_ClearSlot(slot);
    net_Send(TO_PLAYERS, server_DescribePlayer(*slot, INFO_ALL));
}

void server_RemoveSlotOnDisconnect(NetworkConnection* peer) { server_PlayerRemove(peer->slot); }
