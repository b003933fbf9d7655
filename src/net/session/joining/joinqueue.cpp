#include "net/session/joining/joinqueue.h"
#include "core/math/random.h"
#include "core/text/format.h"
#include "core/text/names.h"
#include "game/game.h"
#include "game/role.h"
#include "lobby/client.h"
#include "lobby/hosting.h"
#include "net/messages/admission.h"
#include "net/session/manager.h"
#include "net/session/peers.h"
#include "net/session/send.h"
#include "net/session/session.h"
#include "platform/system/timer.h"
#include "server/checks/checks.h"
#include "server/senders.h"
#include "server/slots/admit.h"
#include "server/slots/slots.h"
#include "vexa/np/connection.h"
#include <cmath>
#include <unordered_map>

// --- The probe, and what follows from it

void net_SendBandwidthProbe(NetworkConnection* peer, uint16_t value) {
    peer->probe_value = value;
    net_ResetRates(&peer->rates);
    ProbeMessage probe{.time = time_TickMs(), .value = value};
    probe.filler.resize(ProbeMessage::SIZE - 12);
    for (uint8_t& byte : probe.filler) byte = static_cast<uint8_t>(math_Random() >> 3);
    net_Send(ToPeer(peer), std::move(probe));
    net_AddRateSample(&peer->rates, ProbeMessage::SIZE, 0, 0, 0);
}

void net_ApplyPeerProtocolMode(NetworkConnection* peer) {
    if (!peer->np) return;
    bool near = !game_Role.network_game || peer->IsLocal();
    int interval = net_GetProtocolModeFlags(&peer->bandwidth_class);
    if (near) interval = 1, peer->bandwidth_class = 0;
    peer->np->own[NP_SEND_HOLDOFF] = peer->np->peer[NP_SEND_HOLDOFF] = interval;
    for (bool own : {true, false}) peer->np->SendParams(own, 1 << NP_SEND_HOLDOFF);
    peer->np->ClearSendHoldoff();
}

// --- The queue

void net_QueuePeer(NetworkConnection* peer) {
    uint32_t last = 0;
    for (const NetworkConnection& other : net_Peers()) last = std::max(last, other.queue_number);
    if (!peer->queue_number) peer->queue_number = last + 1;
    peer->queue_message_time = 0;
}

int net_PeerChainLength(const NetworkConnection* peer) {
    auto isBefore = [peer](const auto& other) {
        return other.queue_number && other.queue_number <= peer->queue_number;
    };
    return static_cast<int>(std::ranges::count_if(net_Peers(), isBefore));
}

void net_SendQueuePosition(const NetworkConnection* peer) {
    net_Send(ToPeer(peer), QueueMessage{peer->queue_number != 0, static_cast<uint16_t>(net_PeerChainLength(peer)),
                                        static_cast<uint16_t>(net_CountPeers(PEERS_QUEUED))});
}

// As their password decides it, where it opens only one; else as they ask.
static int WantedSide(const NetworkConnection& peer) {
    auto opens = [&peer](int team) { return name_Same(peer.info.password, net_GetSidePassword(team)); };
    return opens(1) == opens(2) ? peer.info.side : opens(1) ? 0 : 1;
}

// Who would make one side too strong has to wait.
static bool KeepsBalance(const NetworkConnection& peer) {
    bool sides = net_ComputeServerFlags() & (SERVER_SIDE_A_PASSWORD | SERVER_SIDE_B_PASSWORD);
    int side = sides ? WantedSide(peer) : -1;
    if (side < 0 || peer.spectator || !cfg_Settings.balance_join) return true;
    int players[2] = {server_CountTeamPlayers(0), server_CountTeamPlayers(1)};
    float share = static_cast<float>(std::min(players[0], players[1])) * cfg_Settings.balance_join_percent;
    int allowed = std::max(static_cast<int>(std::ceil(share)), 1);
    ++players[side];
    return std::abs(players[0] - players[1]) <= allowed;
}

// False: there is no slot, and they wait on.
static bool AdmitToSlot(NetworkConnection* peer) {
    ServerPlayerSlot* slot = server_NewSlotForPeer(peer);
    if (!slot) return false;
    peer->queue_number = 0;
    net_SendQueuePosition(peer);
    net_Send(ToPeer(peer), QueueLeftMessage{});
    net_Send(ToPeer(peer), OwnSlotMessage{.difficulty = static_cast<uint8_t>(game_Start.difficulty),
                                          .slot = static_cast<uint8_t>(slot->number),
                                          .slots = static_cast<uint8_t>(server_Slots().size()),
                                          .team = slot->team});
    server_SendMissionInfo(*peer);
    net_SetPeerState(peer, JOIN_ADMITTED);
    server_ResetSlotChecks(slot);
    return true;
}

// Everybody reads who comes and who goes. An address may bring all players of a server at once; whoever comes and goes
// without end waits in the queue for their turn.
static std::unordered_map<uint32_t, int> comers;   // by address: in how many seconds all who came are forgotten
static constexpr int SECONDS_EACH = 2;

static bool IsInTurn(uint32_t address) {
    auto known = comers.find(address);
    return known == comers.end() || known->second <= (PLAYERS_MOST - 1) * SECONDS_EACH;
}

// Whoever reads that they are next comes in next, also if somebody with a slower line had connected before them.
static std::vector<NetworkConnection*> InOrderOfPlaces() {
    std::vector<NetworkConnection*> queued;
    for (NetworkConnection& peer : net_Peers())
        if (peer.queue_number && !net_IsPeerClosing(&peer)) queued.push_back(&peer);
    std::ranges::sort(queued, {}, &NetworkConnection::queue_number);
    return queued;
}

// One at a time.
static void MakeRoomFor(const NetworkConnection& newcomer) {
    if (std::ranges::any_of(net_Peers(), [](const auto& peer) { return peer.slot && net_IsPeerClosing(&peer); }))
        return;
    if (NetworkConnection* blocker = net_FindWhoBlocks(newcomer.address))
        net_DisconnectPeer(blocker, WHY_FULL, PUNT_BANNED, "");
}

void net_AdmitQueuedPeers() {
    static constexpr uint32_t POSITION_PERIOD = 900;   // milliseconds; less than a second of the game, which is 992
    for (auto& [address, seconds] : comers) --seconds;
    std::erase_if(comers, [](const auto& comer) { return comer.second <= 0; });
    for (NetworkConnection* peer : InOrderOfPlaces()) {
        bool room = server_CountConnectedSlots() < net_Manager.session.max_players;
        bool mayCome = room && !game_Session.game_over && KeepsBalance(*peer) && IsInTurn(peer->address);
        if (mayCome && AdmitToSlot(peer)) {
            comers[peer->address] += SECONDS_EACH;
            continue;
        }
        if (!room) MakeRoomFor(*peer);
        uint32_t now = time_TickMs();
        if (peer->queue_message_time && now - peer->queue_message_time <= POSITION_PERIOD) continue;
        net_SendQueuePosition(peer);
        peer->queue_message_time = std::max(now, 1u);
    }
}

// --- Those who have to go

void net_CheckLobbyPendingPeers() {
    static constexpr uint32_t PATIENCE = 120000;   // milliseconds
    for (NetworkConnection& peer : net_Peers()) {
        bool waited = time_TickMs() - peer.state_since > PATIENCE;
        if (peer.state == JOIN_LOBBY_PENDING && lobby_IsHosting()) {
            QZUClientManager::SendPlayerEnterRequest(&peer);
            net_SetPeerState(&peer, JOIN_LOBBY_ASKED);
        } else if (peer.state == JOIN_LOBBY_PENDING && waited) {
            net_DisconnectPeer(&peer, "", PUNT_NO_LOBBY, "N.C:NOQZTOVALU");
        } else if (peer.state == JOIN_LOBBY_ASKED && !lobby_IsHosting()) {
            net_DisconnectPeer(&peer, "N.C:NOQZTOVALU", PUNT_NO_LOBBY, "");
        } else if (peer.state == JOIN_LOBBY_ASKED && waited) {
            net_DisconnectPeer(&peer, "N.C:QZJTICKTMOUT", PUNT_BY_LOBBY, "");
        }
    }
}

void net_DropSilentPeers() {
    static constexpr uint32_t TO_GO = 5000, TO_SPEAK = 10000;   // milliseconds
    uint32_t now = time_TickMs();
    for (NetworkConnection& peer : net_Peers()) {
        bool stays = net_IsPeerClosing(&peer) && now - peer.closing_since > TO_GO;
        bool never = peer.state == JOIN_CONNECTED && now - peer.state_since > TO_SPEAK;   // their hello comes at once
        if (stays || never) peer.np->Disconnect();
    }
}

void net_PuntDuplicatePcIds() {
    for (NetworkConnection& peer : net_Peers()) {
        if (!peer.duplicate || peer.IsLocal() || !peer.np) continue;
        peer.np->SetDisconnectInfo({.side = VexaNPDisconnectInfo::HOST,
                                    .code = VexaNPDisconnectInfo::GAME,
                                    .text = text_Format("N.C:SPTWNTBP[%s]", peer.info.pc_id.c_str())});
        peer.np->Disconnect();
    }
}
