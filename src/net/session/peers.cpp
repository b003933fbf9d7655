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
#include <unordered_map>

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

// Anybody may write somebody else's address on a request to connect: only who has been heard takes a place.
static bool TakesPlace(const NetworkConnection& peer) {
    return peer.IsLocal() || (peer.np->heard && !peer.np->removed);
}

static int CountPlaces() {
    const NetSessionDesc& session = net_Manager.session;
    return session.max_players + (session.spectators_allowed ? std::max(session.max_spectators, 0) : 0);
}

// At one step of joining, for so long that others may have their place.
static bool Lingers(const NetworkConnection& peer) {
    static constexpr uint32_t TO_ANSWER = 3000, TO_LOAD = 360000;   // milliseconds
    const uint32_t since = time_TickMs() - peer.state_since;
    switch (peer.state) {
    case JOIN_CONNECTED:
    case JOIN_PASSWORD:
    case JOIN_PROBING:   // their program answers by itself, and repeats once a second what was lost
        return since > TO_ANSWER;
    case JOIN_ADMITTED:
    case JOIN_SETUP:   // the player chooses their weapons
        return since > TO_LOAD;
    default:
        return false;
    }
}

// Several at one address who take minutes to load, and have not played yet, may be there only to close the server.
// Three slow machines in one house are not disturbed, nor is anybody whose next mission loads.
static constexpr int LOADING_TOGETHER = 3;
static bool LoadsForLong(const NetworkConnection& peer) {
    static constexpr uint32_t TO_LOAD = 60000;   // milliseconds
    const bool loads = peer.state == JOIN_ADMITTED || peer.state == JOIN_SETUP;
    return loads && !peer.in_game_ms && time_TickMs() - peer.state_since > TO_LOAD;
}
static bool MayBlock(const NetworkConnection& peer, uint32_t newcomer) {
    auto isOneOfThem = [&peer](const NetworkConnection& other) {
        return other.address == peer.address && LoadsForLong(other) && !net_IsPeerClosing(&other);
    };
    const bool isCandidate = !peer.IsLocal() && peer.address != newcomer && isOneOfThem(peer);
    return isCandidate && std::ranges::count_if(peers, isOneOfThem) > LOADING_TOGETHER;
}

NetworkConnection* net_FindWhoBlocks(uint32_t newcomer) {
    auto found = std::ranges::find_if(peers, [newcomer](const auto& peer) { return MayBlock(peer, newcomer); });
    return found == peers.end() ? nullptr : &*found;
}

// Who gives way to a newcomer in a full server: one of those who are only about to come in, from the address with most
// of them. Strangers who say hello again and again so throw out each other, and nobody whose line is slow. Between
// equals it is who lingers. Null: all are there to play.
static NetworkConnection* FindWhoGivesWay(const VexaNPConnection& newcomer) {
    const bool room = server_CountConnectedSlots() < net_Manager.session.max_players;
    auto comesIn = [&](const NetworkConnection& peer) {
        const bool waitsForTurn = peer.state == JOIN_QUEUED && room;   // as many have come from their address
        const bool isOther = !peer.IsLocal() && peer.np != &newcomer;
        return isOther && TakesPlace(peer) && (peer.state < JOIN_QUEUED || waitsForTurn || Lingers(peer));
    };
    std::unordered_map<uint32_t, int> crowds{{newcomer.address, 1}};
    for (const NetworkConnection& peer : peers)
        if (comesIn(peer)) ++crowds[peer.address];

    NetworkConnection* found = net_FindWhoBlocks(newcomer.address);
    if (found) return found;
    int most = crowds[newcomer.address] - 1;
    for (NetworkConnection& peer : peers) {
        if (!comesIn(peer)) continue;
        const int crowd = crowds[peer.address];
        const bool mayStay = crowd == crowds[newcomer.address] && !Lingers(peer);
        if (crowd > most && !mayStay) found = &peer, most = crowd;
    }
    return found;
}

static Refusal CheckNewcomer(const VexaNPConnection& newcomer) {
    if (game_Role.network_game && server_State.locked) return REFUSED_LOCKED;
    if (server_IsAddressBanned(newcomer.address)) return REFUSED_BANNED;
    auto staysThere = [&newcomer](const NetworkConnection& peer) {
        bool isReplaced = peer.address == newcomer.address && peer.port == newcomer.port;   // their program began again
        return TakesPlace(peer) && !isReplaced;
    };
    if (std::ranges::count_if(peers, staysThere) < CountPlaces() || FindWhoGivesWay(newcomer)) return ACCEPTED;
    return CountPlaces() > net_Manager.session.max_players ? REFUSED_FULL_WITH_SPECTATORS : REFUSED_FULL;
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

// They are where their request said: a forged address is sent no more than the answer. More may have asked than there
// are places.
static void OnPeerHeard(VexaNPConnection* connection) {
    ++connection->protocol->session.players;
    const NetworkConnection* peer = net_GetPeer(connection);
    if (peer && peer->info.packet_size)
        for (bool own : {true, false}) connection->SendParams(own, 1 << NP_PACKET_SIZE);
    if (std::ranges::count_if(peers, TakesPlace) <= CountPlaces()) return;
    const NetworkConnection* leaves = FindWhoGivesWay(*connection);
    VexaNPConnection* ended = leaves ? leaves->np : connection;
    server_LogRefusal(ended->address, /*name=*/"", net_DescribeDisconnect(PUNT_BANNED, WHY_FULL));
    ended->SetDisconnectInfo({.side = VexaNPDisconnectInfo::HOST,
                              .code = VexaNPDisconnectInfo::GAME,
                              .text = WHY_FULL,
                              .secondCode = PUNT_BANNED});
    ended->Disconnect();
}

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
        ++peer->slot->lineProblems;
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
