#include "net/session/peers.h"
#include "game/role.h"
#include "menu/online.h"
#include "net/session/joining/errors.h"
#include "net/session/manager.h"
#include "net/session/quality.h"
#include "platform/system/timer.h"
#include "server/admin/bans.h"
#include "server/server.h"
#include "server/slots/admit.h"
#include "server/slots/slots.h"
#include "server/stats/records.h"
#include "server/stats/serverlog.h"
#include "vexa/np/connection.h"

static std::list<NetworkConnection> peers;

std::list<NetworkConnection>& net_Peers() { return peers; }

NetworkConnection* net_GetPeer(const VexaNPConnection* connection) {
    return connection && connection->IsHostSide() ? static_cast<NetworkConnection*>(connection->user) : nullptr;
}

// --- Join states

int net_CountPeers(JoinGroup group) {
    auto isInGroup = [group](const NetworkConnection& peer) {
        JoinGroup own = peer.state < JOIN_QUEUED    ? PEERS_JOINING
                        : peer.state == JOIN_QUEUED ? PEERS_QUEUED
                                                    : PEERS_PLAYING;
        return peer.state != JOIN_NONE && own == group;
    };
    return static_cast<int>(std::ranges::count_if(peers, isInGroup));
}

static void AccountState(NetworkConnection* peer, uint32_t elapsed) {
    switch (peer->state) {
    case JOIN_NONE:
        peer->queued_ms = peer->setup_ms = peer->in_game_ms = peer->after_game_ms = 0;
        break;
    case JOIN_QUEUED:
        peer->queued_ms += elapsed;
        break;
    case JOIN_ADMITTED:
    case JOIN_SETUP:
        peer->setup_ms += elapsed;
        break;
    case JOIN_IN_GAME:
        peer->in_game_ms += elapsed;
        break;
    case JOIN_AFTER_GAME:
        peer->after_game_ms += elapsed;
        break;
    default:
        break;
    }
}

// What entering and leaving the game do to the slot comes with its own state: server_ChangeSlotState.
void net_SetPeerState(NetworkConnection* peer, JoinState state) {
    if (!peer || state == peer->state) return;
    uint32_t now = time_TickMs();
    AccountState(peer, now - peer->state_since);
    peer->state = state;
    peer->state_since = now;
    bool begins = server_State.start_countdown;
    if (state == JOIN_SETUP) stats_SetPlayerState(peer->slot, STATS_LOADING);
    if (state == JOIN_IN_GAME) stats_SetPlayerState(peer->slot, begins ? STATS_WAITING : STATS_PLAYING);
    if (state == JOIN_AFTER_GAME) stats_SetPlayerState(peer->slot, STATS_GAME_OVER);
}

bool net_IsPeerClosing(const NetworkConnection* peer) { return peer && peer->np && peer->np->closing; }

int net_DisconnectPeer(NetworkConnection* peer, std::string_view text, int code, std::string_view reason) {
    if (!peer || !peer->np || peer->np->closing) return 0;
    if (!peer->slot) server_LogRefusal(peer->address, peer->info.player_name, net_DescribeDisconnect(code));
    peer->np->SetDisconnectInfo({.side = VexaNPDisconnectInfo::HOST,
                                 .code = VexaNPDisconnectInfo::GAME,
                                 .text = std::string(text.substr(0, 127)),
                                 .secondCode = code,
                                 .reason = std::string(reason.substr(0, 31))});
    peer->closing_since = time_TickMs();
    return peer->np->BeginClose();
}

void net_SetPeerCookie(NetworkConnection* peer, std::span<const uint8_t> blob) {
    peer->cookie.assign(blob.begin(), blob.end());
}

void net_AttachLocalSlot(int index) {
    auto local = std::ranges::find_if(peers, &NetworkConnection::IsLocal);
    ServerPlayerSlot* slot = server_GetSlot(index);
    if (local == peers.end() || !slot) return;
    local->slot = slot;
    slot->connection = &*local;
}

// --- What the protocol tells the host

// The client looks the number up in "MPGameConnectCodes".
enum Refusal { ACCEPTED, REFUSED_LOCKED = 2, REFUSED_BANNED, REFUSED_FULL, REFUSED_FULL_WITH_SPECTATORS };
static constexpr int FAILURE_OF_THE_GAME = 14;

static Refusal CheckNewcomer(const VexaNPConnection& newcomer) {
    const NetSessionDesc& session = net_Manager.session;
    if (game_Role.network_game && server_State.locked) return REFUSED_LOCKED;
    if (server_IsAddressBanned(newcomer.address)) return REFUSED_BANNED;
    int spectators = session.spectators_allowed ? std::max(session.max_spectators, 0) : 0;
    auto takesPlace = [&newcomer](const NetworkConnection& peer) {
        bool isReplaced = peer.address == newcomer.address && peer.port == newcomer.port;   // their program began again
        return peer.IsLocal() || (peer.np->heard && !isReplaced);
    };
    if (std::ranges::count_if(peers, takesPlace) < session.max_players + spectators) return ACCEPTED;
    return spectators ? REFUSED_FULL_WITH_SPECTATORS : REFUSED_FULL;
}

static int OnPeerJoining(VexaNPConnection* connection) {
    Refusal refusal = CheckNewcomer(*connection);
    if (refusal == ACCEPTED) return 0;
    connection->failure = FAILURE_OF_THE_GAME;
    connection->failureNumber = refusal;
    connection->failureText.clear();
    return -1;
}

static void AgreePacketSize(VexaNPConnection* connection, int wish) {
    if (!wish) return;
    int size = std::max(std::min(wish, connection->own[NP_PACKET_SIZE]), NET_PACKET_LEAST);
    connection->own[NP_PACKET_SIZE] = connection->peer[NP_PACKET_SIZE] = size;
    for (bool own : {true, false}) connection->SendParams(own, 1 << NP_PACKET_SIZE);
}

// The host's own player is called as the online service knows them, and so is their connection.
static void TakeLobbyName(NetworkConnection* peer) {
    std::string name = mnu_GetOnlineCookie("CHAR");
    peer->info.pc_id = mnu_GetOnlineCookie("PCID");
    if (name.empty()) return;
    peer->info.player_name = net_Manager.join_info.player_name = name.substr(0, 31);
    peer->np->SetName(name);
}

static int OnPeerAdded(VexaNPConnection* connection) {
    net_CloseLog("SERVER");
    NetworkConnection* peer = &peers.emplace_back();
    *peer = {.np = connection,
             .connection_id = connection->member,
             .key = std::max(VexaNPManager::RandomKey() >> 1, 1u),
             .address = connection->address,
             .port = connection->port,
             .state_since = time_TickMs()};
    connection->user = peer;
    peer->info = peer->IsLocal() ? net_Manager.join_info : net_ReadJoinInfo(connection);
    AgreePacketSize(connection, peer->info.packet_size);
    ++net_Manager.peers_connected;
    if (!peer->IsLocal()) {
        net_SetPeerState(peer, JOIN_CONNECTED);   // their hello comes next: server/slots/admission.h
        return 0;
    }
    peer->spectator = peer->info.spectator;
    if (net_Manager.game_type == NET_ONLINE) TakeLobbyName(peer);
    return server_NewSlotForPeer(peer) ? 0 : -1;
}

static void OnPeerHeard(VexaNPConnection* connection) { ++connection->protocol->session.players; }

static void OnPeerRemoved(VexaNPConnection* connection) {
    NetworkConnection* peer = net_GetPeer(connection);
    if (!peer) return;
    server_RemoveSlotOnDisconnect(peer);
    connection->user = nullptr;
    if (connection->heard) --connection->protocol->session.players;
    peers.remove_if([peer](const NetworkConnection& other) { return &other == peer; });
}

static void OnPeerRefused(uint32_t address, int failure, int failureNumber) {
    server_LogRefusal(address, /*name=*/"", net_DescribeRefusal(failure, failureNumber));
}

static void SetSocketBuffers(int players) {
    static constexpr int LEAST = 65536, SEND_EACH = 2048, RECEIVE_EACH = 5120;
    net_Manager.manager->SetSendBufferSize(std::max(players * SEND_EACH, LEAST));
    net_Manager.manager->SetRecvBufferSize(std::max(players * RECEIVE_EACH, LEAST));
}

// Each acknowledgement names packets that were lost on the way to who sent it.
static void WatchTraffic(VexaNPEvents* events) {
    events->onAckSent = [](VexaNPConnection*) { net_ReportNetProblem(PROBLEM_RECEIVING); };
    events->onAckReceived = [](VexaNPConnection* connection) {
        net_ReportNetProblem(PROBLEM_SENDING);
        NetworkConnection* peer = net_GetPeer(connection);
        if (!peer || !peer->slot) return;
        peer->slot->halveBudget = true;
        ++peer->slot->line_problems;
    };
}

void net_InstallHostCallbacks(VexaNPProtocol* protocol) {
    WatchTraffic(&protocol->hostEvents);
    protocol->onHostStarted = [] {
        net_Manager.peers_connected = 0;
        SetSocketBuffers(net_Manager.session.max_players);
    };
    protocol->onHostStopped = [] { SetSocketBuffers(0); };
    protocol->onPeerJoining = OnPeerJoining;
    protocol->onPeerRefused = OnPeerRefused;
    protocol->onPeerAdded = OnPeerAdded;
    protocol->onPeerHeard = OnPeerHeard;
    protocol->onPeerRemoved = OnPeerRemoved;
}
