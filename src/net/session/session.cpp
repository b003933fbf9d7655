#include "net/session/session.h"
#include "core/log/log.h"
#include "core/text/format.h"
#include "game/game.h"
#include "game/role.h"
#include "lobby/client.h"
#include "lobby/lobby.h"
#include "net/client/client.h"
#include "net/session/gate.h"
#include "net/session/joining/lan.h"
#include "net/session/manager.h"
#include "net/session/peers.h"
#include "net/session/quality.h"
#include "server/admin/advertise.h"
#include "server/admin/bans.h"
#include "server/checks/punts.h"
#include "server/server.h"
#include "server/slots/admit.h"
#include "server/slots/slots.h"
#include "server/stats/records.h"
#include "server/stats/serverlog.h"
#include "vexa/np/connection.h"
#include "vexa/text/address.h"
#include <algorithm>
#include <cstdlib>
#include <utility>

static constexpr int HOST_FAILED = -2;

// --- The client's connection

static int OnConnected(VexaNPConnection* connection) {
    net_Manager.connection_id = connection->member;
    net_Manager.last_disconnect.Clear();
    game_Session.disconnected = false;
    net_Log("NET CONNECTED TO SERVER %s [yourip=%s]",
            VexaNet::AddrPortToText(connection->address, connection->port).c_str(),
            VexaNet::AddrToText(connection->reflectedAddress).c_str());
    return 0;
}

// The game's own reasons end the mission; after any other the player is told, and leaves by themselves.
static void EndMissionFor(int code) {
    static constexpr int GAME_ENDED = 34, FIRST_WITH_TEXT = 36, LAST_WITH_TEXT = 46;
    if (code == 0) return;
    if (code >= FIRST_WITH_TEXT && code <= LAST_WITH_TEXT)
        game_ExitReason = EXIT_DISCONNECTED + code - FIRST_WITH_TEXT;
    else
        game_ExitReason = code == GAME_ENDED ? EXIT_GAME_OVER : EXIT_LEFT;
}

static void OnDisconnected(VexaNPConnection* connection) {
    const VexaNPDisconnectInfo& why = connection->why;
    net_Log("NET DISCONNECTING FROM SERVER %s [%d,%d,%d,%d,\"%s\",%d,\"%s\"]",
            VexaNet::AddrPortToText(connection->address, connection->port).c_str(), why.side, why.code, why.number1,
            why.number2, why.text.c_str(), why.secondCode, why.reason.c_str());
    net_Manager.connection_id = 0;
    game_Session.disconnected = true;
    for (std::string& text : client_State.briefing) text.clear();
    if (!net_Manager.last_disconnect.valid) net_Manager.last_disconnect = why;
    if (why.code == VexaNPDisconnectInfo::GAME) EndMissionFor(why.secondCode);
}

void net_WatchClientConnection() {
    net_Manager.client->onConnected = OnConnected;
    net_Manager.client->onRemoved = OnDisconnected;
}

static bool ConnectOwnPlayer() {
    NetworkManager& net = net_Manager;
    net.client = VexaNPConnection::Create(net.protocol, NP_CLIENT);
    if (!net.client) return false;
    net.client->SetName(net.join_info.player_name);
    net_WatchClientConnection();
    net.client->SetState(NP_ENUMERATING);
    return net.client->ConnectDirect() == 0;
}

void net_DisconnectClient(std::string_view text) {
    VexaNPConnection* client = net_Manager.client;
    net_ResetNetIcon();
    if (!net_IsClientConnected()) return;
    client->SetDisconnectInfo({.side = VexaNPDisconnectInfo::CLIENT,
                               .code = VexaNPDisconnectInfo::GAME,
                               .text = std::string(text.substr(0, 127))});
    client->Disconnect();
}

std::string net_GetTicketPrefix() { return net_Manager.game_type == NET_ONLINE ? "PUB" : ""; }

bool net_IsClientConnected() { return net_Manager.client && net_Manager.client->connected; }
int net_GetConnectionId() { return net_Manager.connection_id; }

int net_SecondsSinceConnect() {
    return net_IsClientConnected() && !net_Manager.hosting ? static_cast<int>(net_Manager.client->Silence() / 1000) : 0;
}

// --- Hosting

uint32_t net_ComputeServerFlags() {
    static constexpr uint32_t BY_TYPE[] = {0, SERVER_ONLINE, SERVER_LAN | SERVER_NOT_ONLINE,
                                           SERVER_DIRECT | SERVER_NOT_ONLINE};
    if (!game_Role.network_game) return 0;
    const NetSessionDesc& session = net_Manager.session;
    bool sides = session.flags & NetSessionDesc::SIDE_PASSWORDS;
    bool spectators = cfg_Settings.mpnumspectatorsmax != 0;
    uint32_t flags = BY_TYPE[net_Manager.game_type];
    if ((game_Match.mpattrib & RULE_MAY_CHANGE_TEAM) || (sides && (session.options & RULE_MAY_CHANGE_TEAM)))
        flags |= SERVER_MAY_CHANGE_TEAM;
    if (!session.password.empty()) flags |= SERVER_PASSWORD;
    if (sides && !session.side_passwords[0].empty()) flags |= SERVER_SIDE_A_PASSWORD;
    if (sides && !session.side_passwords[1].empty()) flags |= SERVER_SIDE_B_PASSWORD;
    if (spectators) flags |= SERVER_SPECTATORS;
    if (spectators && !cfg_Settings.mphostspectatorpassword.empty()) flags |= SERVER_SPECTATOR_PASSWORD;
    if (game_Match.mp_permanent_death) flags |= SERVER_PERMANENT_DEATH;
    if (game_Match.mp_allowsniperscopezoom) flags |= SERVER_FREE_SNIPER_ZOOM;
    return flags;
}

static void TakeDescription(NetSessionDesc session, NetJoinInfo info) {
    if (net_Manager.game_type == NET_LAN) session.host_text = "255.255.255.255";
    if (session.name.empty()) session.name = "Untitled";
    session.max_players = std::clamp(session.max_players, 1, PLAYERS_MOST);
    if (!(session.flags & NetSessionDesc::SIDE_PASSWORDS))
        for (std::string& password : session.side_passwords) password.clear();
    if (info.player_name.empty()) info.player_name = NET_NO_NAME;
    net_Manager.session = session;
    net_Manager.join_info = info;
}

bool net_HasSidePasswords() {
    return std::ranges::any_of(net_Manager.session.side_passwords, [](const std::string& own) { return !own.empty(); });
}

std::string net_GetSidePassword(int team) {
    const NetSessionDesc& session = net_Manager.session;
    bool hasOwn = (team == 1 || team == 2) && !session.side_passwords[team - 1].empty();
    return hasOwn ? session.side_passwords[team - 1] : net_HasSidePasswords() ? session.password : "";
}

static void Describe(VexaNPProtocol* protocol) {
    const NetSessionDesc& session = net_Manager.session;
    protocol->password = net_HasSidePasswords() ? "" : session.password.substr(0, NP_TEXT - 1);
    VexaNPSessionInfo& shown = protocol->session;   // the rest is the protocol's, and still holds
    shown.name = session.name.substr(0, NP_NAME - 1);
    shown.numbers = {static_cast<int32_t>(net_ComputeServerFlags()), static_cast<int32_t>(session.flags) + 1};
    shown.maxPlayers = session.max_players;
    shown.texts = {lobby_Client.game_server_id, net_Manager.join_info.expansion};
    protocol->publishLocale = net_Manager.game_type == NET_ONLINE && lobby_Gate.extended_metrics;
}

static void Advertise(VexaNPProtocol* protocol) {
    protocol->session.players = 0;
    Describe(protocol);
    protocol->answersJunction = net_Manager.game_type == NET_ONLINE;
    if (protocol->answersJunction) protocol->NewInstanceId();
}

static int FailToHost(const char* why) {
    log_Problem("The game cannot be hosted: %s", why);
    net_StopSession();
    return HOST_FAILED;
}

int net_StartHost(const NetSessionDesc* session, const NetJoinInfo* info) {
    NetworkManager& net = net_Manager;
    if (net.hosting) {
        net_StopSession();
        server_Start();   // the slots went with the old session
    }
    if (!session || !info) return -1;
    if (cfg_Settings.mpreset) {
        log_Problem("No game can be started: \"mpreset\" in game.cfg is %d", cfg_Settings.mpreset);
        std::exit(EXIT_SUCCESS);
    }
    if (!net.protocol) return FailToHost("the network layer does not run");
    if (!game_Role.host || !server_GetHostSlot()) return FailToHost("this program is no server");
    if (game_Role.network_game && !net.manager->Socket()) return FailToHost("no port is free");

    TakeDescription(*session, *info);
    net_ApplyPacketSize();
    Advertise(net.protocol);
    net_InstallHostCallbacks(net.protocol);
    VexaNPConnection::Destroy(&net.client);
    if (net.protocol->StartHost() != 0) return FailToHost("the protocol does not start");
    server_InitLocalPlayerSlot(net.join_info);   // first: as they connect, the lobby is told who they are
    if (game_Role.client && !ConnectOwnPlayer()) return FailToHost("its own player cannot connect");

    server_State.send_interval = net_GetProtocolModeFlags();
    banlist_Reload();
    stats_ResetRecord(&stats_Server);
    stats_ResetRecord(&stats_Mission);
    net_ResetNetIcon();
    net_ResetQualityMeter();
    net.hosting = true;
    net_ApplySessionRules();
    if (game_Role.network_game)
        server_LogEvent(text_Format("\"%s\" runs on UDP port %d for %d players", net.session.name.c_str(),
                                    net.manager->Socket()->BoundPort(), net.session.max_players));
    return 0;
}

void net_RepublishSession() {
    if (!net_Manager.hosting || !game_Role.network_game) return;
    NetSessionDesc& session = net_Manager.session;
    session.name = cfg_Settings.game_name.empty() ? "Untitled" : cfg_Settings.game_name;
    session.password = cfg_Settings.mphostgamepassword;
    session.flags = static_cast<uint32_t>(game_Start.game_type);
    session.options = cfg_GetHostedRules();
    bool sides = session.flags & NetSessionDesc::SIDE_PASSWORDS;
    session.side_passwords[0] = sides ? cfg_Settings.mphostsidepassworda : "";
    session.side_passwords[1] = sides ? cfg_Settings.mphostsidepasswordb : "";
    Describe(net_Manager.protocol);
}

void net_ApplySessionRules() {
    if (net_Manager.hosting) game_Match.mpattrib = static_cast<int>(net_Manager.session.options);
    // As the others know them.
    if (game_Role.network_game) game_Start.player_name = net_Manager.join_info.player_name;
}

// The client's connection goes first: StopHost would destroy it behind our back.
void net_StopSession() {
    NetworkManager& net = net_Manager;
    if (net.hosting) {
        server_PublishInfo(/*only_local=*/true);
        server_WritePuntLog();
    }
    VexaNPConnection::Destroy(&net.client);
    if (net.protocol) net.protocol->StopHost();
    if (!std::exchange(net.hosting, false)) return;
    if (game_Role.network_game) server_LogEvent("\"" + net.session.name + "\" ends");
    stats_UpdateServerTimes();   // after the players' last reports, which name the server's country
    server_Cleanup();
    client_Cleanup();
}

void net_LeaveGame(int reason) {
    net_DisconnectClient(text_Format("N.C:SWWAD[1]:%d", reason));
    net_StopSession();
    net_ResetSessionDesc();
    if (cfg_Settings.networkconnecttype != NET_ONLINE || net_Manager.game_type != NET_ONLINE) {
        net_SetGameType(NET_NO_NETWORK);
        net_SetRole(ROLE_NONE);
        net_SetSocketMode(SOCKET_NONE);
    }
    server_Start();
    client_InitGameOverStats();
}

// --- The steps of a tick

static constexpr int POLL_BUDGET_MS = 250;
static constexpr int FIRST_PHASE = NP_DELIVER | NP_COUNT_HOLDOFF;
static constexpr int LAST_PHASE = NP_SEND | NP_TIMEOUTS | NP_COUNT_TICK | NP_RELOAD_HOLDOFF;

static void Pump(int steps) {
    if (net_Manager.protocol) net_Manager.protocol->Process(steps);
}

void net_PollManager() {
    if (!net_Manager.manager) return;
    net_Manager.manager->Process(NP_RECEIVE, POLL_BUDGET_MS);
    net_WatchServer();
}

void net_PumpClientPhase1() { Pump(NP_CLIENT_SIDE | FIRST_PHASE); }
void net_PumpClientPhase2() { Pump(NP_CLIENT_SIDE | LAST_PHASE); }

void net_PumpHostPhase1() {
    if (!net_Manager.hosting) return;
    net_TakeWaitingRequests();
    Pump(NP_HOST_SIDE | FIRST_PHASE);
}

void net_PumpHostPhase2() {
    if (net_Manager.hosting) Pump(NP_HOST_SIDE | LAST_PHASE);
}

void net_SettleLoopBack() {
    static constexpr int EXCHANGES = 3;   // entering takes two; a third answers what the second asked
    for (int i = 0; i < EXCHANGES && net_Manager.hosting; ++i) {
        net_PumpClientPhase2();
        net_PollManager();
        net_PumpHostPhase1();
        net_PumpHostPhase2();
        net_PollManager();
        net_PumpClientPhase1();
    }
}
