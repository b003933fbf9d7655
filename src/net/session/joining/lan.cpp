#include "net/session/joining/lan.h"
#include "core/text/names.h"
#include "game/game.h"
#include "lobby/lobby.h"
#include "net/session/manager.h"
#include "net/session/quality.h"
#include "net/session/session.h"
#include "platform/socket.h"
#include "platform/system/timer.h"
#include "vexa/np/connection.h"
#include "vexa/text/address.h"

static constexpr uint32_t BROADCAST = 0xFFFFFFFF;
static constexpr int PORTS_MOST = 100;

// --- The search

static void LogSession(const NetworkSession* session, const char* event) {
    net_Log(event, VexaNet::AddrPortToText(session->address, session->port).c_str(), session->info.name.c_str());
}

// What a session says in its numbers: the flags, and one more than the game type. Older hosts leave that out.
uint32_t net_FlagsOf(const NetworkSession& session) { return static_cast<uint32_t>(session.info.numbers[0]); }
int net_GameTypeOf(const NetworkSession& session) { return session.info.numbers[1] - 1; }

static bool IsWanted(const NetworkSession& session) {
    uint32_t flags = net_FlagsOf(session);
    switch (cfg_Settings.networkconnecttype) {
    case NET_ONLINE:
        return (flags & SERVER_ONLINE) || !(flags & (SERVER_LAN | SERVER_DIRECT));
    case NET_LAN:
        return !(flags & SERVER_ONLINE) && ((flags & SERVER_LAN) || !(flags & SERVER_DIRECT));
    default:
        return !(flags & (SERVER_ONLINE | SERVER_LAN));
    }
}

static VexaNPEnumerator* Search() { return net_Manager.client ? net_Manager.client->enumerator : nullptr; }

static void Pump() {
    if (!net_Manager.manager) return;
    net_PollManager();
    net_Manager.protocol->Process(NP_EVERYTHING & ~NP_RECEIVE);
}

int net_CreateClientConnection() {
    NetworkManager& net = net_Manager;
    if (!net.protocol || (net.game_type != NET_ONLINE && net.game_type != NET_LAN)) return -1;
    net_DisconnectClient("N.C:CSSAC");
    VexaNPConnection::Destroy(&net.client);
    net.client = VexaNPConnection::Create(net.protocol, NP_CLIENT);
    if (!net.client) return -1;
    net_WatchClientConnection();
    net.client->SetState(NP_ENUMERATING);
    game_Session.disconnected = false;
    return 0;
}

// The game that was chosen on the service's pages: no other may answer, for the player brings their tickets. Behind an
// address translator it needs a junction, which asks it to open the way.
static void AimAtLink(VexaNPConnection* client) {
    const LobbyLink& link = lobby_Link;
    bool near = link.lan && link.lan_address;
    client->enumerator->useTargets = true;
    client->enumerator->AddTarget(near ? link.lan_address : link.address, near ? link.lan_port : link.port);
    client->junction = {.on = link.junction_address != 0,
                        .code = static_cast<uint32_t>(link.junction_code),
                        .address = link.junction_address,
                        .port = static_cast<uint32_t>(link.junction_port),
                        .hostAddress = link.address,
                        .hostPort = static_cast<uint32_t>(link.port)};
}

int net_JoinGame(bool lanSearch, std::string_view host) {
    if (net_CreateClientConnection() != 0) return -1;
    bool online = net_Manager.game_type == NET_ONLINE, byLink = online && !lanSearch;
    if (byLink && !lobby_Link.address) return -1;
    PortRange ports = online ? cfg_Settings.mpskyharborlanenumsessionport : cfg_Settings.mplanservertojoinport;
    VexaNPEnumerator* search = Search();
    // Whose own address is this machine's alone finds the games on it.
    const std::string& own = cfg_Settings.mpipaddressstring;
    search->address = own.starts_with("127.") ? VexaNet::ResolveHost(own, /*lookUp=*/false) : BROADCAST;
    int port = 0;
    if (!host.empty() && VexaNet::ParseHostPort(std::string(host), /*lookUp=*/true, &search->address, &port) != 0)
        return -1;
    if (!search->address) return -1;   // nobody knows the host's name
    if (port) ports = {port, port, 1, 0};
    if (byLink) AimAtLink(net_Manager.client);
    VexaNet::NormalizePortRange(&ports.min, &ports.max, &ports.delta, PORTS_MOST);
    search->firstPort = ports.min;
    search->lastPort = ports.max;
    search->portStep = ports.delta;
    search->tag = VexaNPManager::RandomKey();
    search->interval = 3000;
    search->lifetime = 30000;
    search->onFound = [](NetworkSession* session) {
        if (IsWanted(*session)) LogSession(session, "NET SESSION DISCOVERED AT %s [%s]");
    };
    search->onRemoved = [](NetworkSession* session) {
        if (IsWanted(*session)) LogSession(session, "NET SESSION AT %s [%s] HAS BEEN REMOVED.");
    };
    search->Start();
    Pump();
    return 0;
}

void net_RefreshLanSearch() {
    if (!Search()) return;
    if (!Search()->active) Search()->Start();
    Pump();
}

void net_StopLanSearch() {
    if (Search()) Search()->Stop();
}

void net_PurgeSessionList() {
    if (Search()) Search()->PurgeSessions();
}

std::vector<const NetworkSession*> net_Sessions() {
    static constexpr uint32_t SILENCE_MOST = 10000;   // milliseconds: three answers may be lost
    std::vector<const NetworkSession*> found;
    if (!Search()) return found;
    uint32_t now = time_TickMs();
    for (const NetworkSession& session : Search()->Sessions())
        if (IsWanted(session) && (!Search()->active || now - session.lastSeen <= SILENCE_MOST))
            found.push_back(&session);
    return found;
}

const NetworkSession* net_FindSessionByName(std::string_view serverId) {
    for (const NetworkSession* session : net_Sessions())
        if (name_Same(session->info.texts[0], serverId)) return session;
    return nullptr;
}

// --- A server that ends without a word
//
// It was killed. A bad line gets two minutes to come back, so silence alone says nothing; but where nobody listens any
// more, the server's machine answers so, and one that was started again names another session.

static struct {
    uint32_t host_key = 0;        // of the session that was joined
    uint32_t asked = 0;           // milliseconds of the system
    int socket = SOCKET_FAILED;   // while it is silent
} watch;

// A firewall may refuse a stranger's socket and let the game through; but on a LAN nobody could join such a server.
static bool IsPortClosed(const VexaNPConnection& client) {
    static constexpr uint8_t NOTHING = 0;   // too short for any message
    bool refused = udp_IsRefused(watch.socket);
    udp_Send(watch.socket, client.address, client.port, &NOTHING, sizeof NOTHING);
    return refused && net_Manager.game_type == NET_LAN;
}

static bool IsAnotherSession(const VexaNPConnection& client) {
    client.enumerator->Start();
    const NetworkSession* session = client.enumerator->FindSessionByAddress(client.address, client.port);
    return session && session->info.hostKey != watch.host_key;
}

static void EndWatch(const VexaNPConnection* client) {
    if (watch.socket < 0) return;
    socket_Close(&watch.socket);
    if (client && client->connected) client->enumerator->Stop();
}

static void GiveUp(VexaNPConnection* client) {
    if (client->state == NP_CONNECTING) {
        client->failure = NP_NO_ANSWER;
        client->SetState(NP_FAILED);
        return;
    }
    client->SetDisconnectInfo({.side = VexaNPDisconnectInfo::HOST, .code = VexaNPDisconnectInfo::HOST_STOPPED});
    client->Disconnect();
}

void net_WatchServer() {
    static constexpr uint32_t PERIOD = 1000, SILENCE = 3000;   // milliseconds
    VexaNPConnection* client = net_Manager.client;
    bool connects = client && client->state == NP_CONNECTING;
    bool isSilent = client && client->address && (connects || (client->connected && client->Silence() > SILENCE));
    if (!isSilent) return EndWatch(client);
    uint32_t now = time_TickMs();
    if (now - watch.asked < PERIOD) return;
    if (watch.socket < 0) watch.socket = udp_OpenTo(client->address, client->port);
    watch.asked = now;
    if (watch.socket < 0) return;   // there is no network: nothing can be found out
    if (!IsPortClosed(*client) && (connects || !IsAnotherSession(*client))) return;
    EndWatch(client);
    GiveUp(client);
}

// --- The connection

NetJoinTarget net_JoinTarget;

int net_StartDirectJoin(const NetworkSession* session, std::string_view password, const NetJoinInfo& info) {
    NetworkManager& net = net_Manager;
    if (!session || !net.client) return -1;
    net.last_disconnect.Clear();
    net_StopLanSearch();
    net.join_info = info;
    if (net.join_info.player_name.empty()) net.join_info.player_name = NET_NO_NAME;
    net.client->SetName(net.join_info.player_name);
    watch.host_key = session->info.hostKey;
    net.client->password = password.substr(0, 63);
    net.client->retryInterval = 2000;
    net.client->connectTimeout = 30000;
    net_AttachJoinInfo(net.client, net.join_info);
    net_ResetNetIcon();
    net_ResetQualityMeter();
    game_Session.disconnected = false;
    return net.client->Connect(session);
}

int net_PollConnectResult() {
    Pump();
    if (!net_Manager.client) return -1;
    if (net_Manager.client->state == NP_CONNECTING) return 1;
    return net_Manager.client->state == NP_CONNECTED ? 0 : -1;
}
