#include "server/slots/admission.h"
#include "core/math/random.h"
#include "core/text/format.h"
#include "core/text/names.h"
#include "game/game.h"
#include "game/role.h"
#include "lobby/client.h"
#include "lobby/hosting.h"
#include "lobby/lobby.h"
#include "net/codecs/tickets.h"
#include "net/session/joining/joinqueue.h"
#include "net/session/manager.h"
#include "net/session/peers.h"
#include "net/session/send.h"
#include "net/session/session.h"
#include "platform/system/timer.h"
#include "server/admin/bans.h"
#include "server/senders.h"
#include "server/server.h"
#include "server/slots/slots.h"
#include "vexa/np/connection.h"
#include "vexa/text/address.h"
#include "vexa/wire/fields.h"
#include <cstdlib>

HostKeyRing server_HostKeys;

void HostKeyRing::Reset() {
    *this = {};
    current = keys.size() - 1;
    Add();
}

void HostKeyRing::Add() {
    current = (current + 1) % keys.size();
    keys[current] = static_cast<int32_t>(0x1000000 + ((time_TickMs() + math_RandomC()) & 0xFFFFFF));
    count = std::min(count + 1, keys.size());
}

// Whoever knows their own must not find out the others': a checksum would give them away, and so would a seed that can
// be found by trying them all. So each try takes a while.
std::string server_PlayerPassword(uint32_t seed, std::string_view name) {
    static constexpr int ROUNDS = 100000;
    uint64_t state = seed;
    auto stir = [&state, seed](uint64_t value) {
        state = (state ^ value) * 0xBF58476D1CE4E5B9 + seed;
        state = (state ^ state >> 29) * 0x94D049BB133111EB;
        state ^= state >> 32;
    };
    for (char letter : name) stir(static_cast<uint8_t>(letter));
    for (int i = 0; i < ROUNDS; ++i) stir(UINT8_MAX + 1);
    return text_Format("%08u", static_cast<uint32_t>(state % 100000000));
}

// --- The checks, in the order in which they are made

static AdmissionRefusal CheckProgram(const NetJoinInfo& info) {
    const NetJoinInfo own;
    if (info.build != own.build) return REFUSED_BUILD;
    if (info.version != own.version) return REFUSED_VERSION;
    if (info.protocol != own.protocol) return REFUSED_PROTOCOL;
    if (info.build_type == 1) return REFUSED_KIND_1;
    if (info.build_type == 2) return REFUSED_KIND_2;
    if (info.sub_protocol != own.sub_protocol) return REFUSED_SUB_PROTOCOL;
    return net_Manager.game_type == NET_ONLINE && info.app_id != net_GetAppId() ? REFUSED_APPLICATION : ADMITTED;
}

static AdmissionRefusal CheckExpansion(const NetJoinInfo& info, const std::string& versionCrc) {
    if (info.expansion != game_Start.expansion) return REFUSED_EXPANSION;
    bool same = std::strtoll(versionCrc.c_str(), nullptr, 10) == net_ExpansionCrc();
    return game_Start.expansion.empty() || same ? ADMITTED : REFUSED_EXPANSION_VERSION;
}

static AdmissionRefusal CheckSpectator(const NetworkConnection& peer) {
    int most = cfg_Settings.mpnumspectatorsmax;   // negative: no limit
    const std::string& password = cfg_Settings.mphostspectatorpassword;
    if (!peer.spectator) return ADMITTED;
    if (most == 0) return REFUSED_SPECTATORS;
    auto watches = [](const NetworkConnection& other) { return other.spectator && !net_IsPeerClosing(&other); };
    if (most > 0 && std::ranges::count_if(net_Peers(), watches) > most) return REFUSED_TOO_MANY_SPECTATORS;
    bool knows = password.empty() || name_Same(password, peer.info.spectator_password);
    return knows ? ADMITTED : REFUSED_SPECTATOR_PASSWORD;
}

static AdmissionRefusal CheckPlayerPassword(const NetJoinInfo& info) {
    uint32_t seed = server_State.player_password_seed;
    bool knows = !seed || name_Same(info.password, server_PlayerPassword(seed, info.player_name));
    return knows ? ADMITTED : REFUSED_PLAYER_PASSWORD;
}

static AdmissionRefusal CheckSidePassword(const NetworkConnection& peer) {
    auto opens = [&](int side) {
        std::string password = net_GetSidePassword(side + 1);
        return password.empty() || name_Same(password, peer.info.password);
    };
    if (!(net_ComputeServerFlags() & SERVER_MAY_CHANGE_TEAM) || peer.spectator) return ADMITTED;
    switch (peer.info.side) {
    case 0:
        return opens(0) ? ADMITTED : REFUSED_SIDE_A_PASSWORD;
    case 1:
        return opens(1) ? ADMITTED : REFUSED_SIDE_B_PASSWORD;
    default:
        return opens(0) || opens(1) ? ADMITTED : REFUSED_ANY_SIDE_PASSWORD;
    }
}

// The others of their account go with the next check of the peers.
static AdmissionRefusal CheckSameAccount(NetworkConnection* peer) {
    if (!cfg_Settings.mphostpuntplayerswithsamepcids) return ADMITTED;
    AdmissionRefusal result = ADMITTED;
    for (NetworkConnection& other : net_Peers()) {
        if (&other == peer || other.IsLocal() || !name_Same(other.info.pc_id, peer->info.pc_id)) continue;
        other.duplicate = true;
        result = REFUSED_SAME_ACCOUNT;
        net_Manager.protocol->inOut.Write(text_Format("REJECTING connection \"%s\" because pcid \"%s\" matches \"%s\"!",
                                                      VexaNet::AddrPortToText(other.address, other.port).c_str(),
                                                      peer->info.pc_id.c_str(), other.info.pc_id.c_str()));
    }
    return result;
}

static bool ReadTicket(const NetworkConnection& peer, const char* name, std::string* payload, size_t most) {
    std::string key = net_ConcatKeyName(net_GetTicketPrefix(), name);
    return net_DecodeJoinTicket(peer.cookie, server_HostKeys.Valid(), key, payload, most) == 0;
}

// What the lobby says of them counts more than what they do.
static AdmissionRefusal CheckTicket(NetworkConnection* peer) {
    if (net_GetTicketPrefix().empty()) return ADMITTED;
    std::string name, account, ticket;
    if (peer->cookie.empty()) return REFUSED_NO_TICKET;
    if (!ReadTicket(*peer, "NAMEINFO", &name, 512)) return REFUSED_TICKET_NAME;
    peer->info.player_name = name.substr(0, 16);
    if (!ReadTicket(*peer, "PCID", &account, 31)) return REFUSED_TICKET_ACCOUNT;
    if (banlist_Find(account)) return REFUSED_BANNED_ACCOUNT;
    peer->info.pc_id = account;
    if (AdmissionRefusal refusal = CheckSameAccount(peer)) return refusal;
    bool lacksTicket =
        lobby_Client.needs_join_ticket &&
        !net_FindBlobValue(peer->cookie, net_ConcatKeyName(net_GetTicketPrefix(), "JOINTICKET"), &ticket, 512);
    return lacksTicket ? REFUSED_NO_JOIN_TICKET : ADMITTED;
}

static AdmissionRefusal FindRefusal(NetworkConnection* peer, const std::string& versionCrc) {
    AdmissionRefusal refusal = CheckProgram(peer->info);
    if (!refusal) refusal = CheckExpansion(peer->info, versionCrc);
    if (!refusal) refusal = CheckSpectator(*peer);
    if (!refusal) refusal = CheckPlayerPassword(peer->info);
    if (!refusal) refusal = CheckSidePassword(*peer);
    if (!refusal) refusal = CheckTicket(peer);
    return !refusal && server_IsNameBanned(peer->info.player_name) ? REFUSED_BANNED_NAME : refusal;
}

static int server_AdmitClient(NetworkConnection* peer, const std::string& versionCrc) {
    AdmissionRefusal refusal = peer->IsLocal() ? ADMITTED : FindRefusal(peer, versionCrc);
    if (refusal) net_DisconnectPeer(peer, "", refusal, "");
    return refusal ? -1 : 0;
}

// --- The requests

// | id | name | tag |, with tabs between them
static void ReadSquad(NetworkConnection* peer) {
    std::string squad;
    if (net_Manager.game_type != NET_ONLINE || !ReadTicket(*peer, "SQUADINFO", &squad, 96)) return;
    size_t name = squad.find('\t'), tag = name == squad.npos ? squad.npos : squad.find('\t', name + 1);
    if (tag == squad.npos) return;
    peer->squad_id = std::atoi(squad.c_str());
    peer->squad_name = text_Printable(squad.substr(name + 1, std::min<size_t>(tag - name - 1, 64)));
    peer->squad_tag = text_Printable(squad.substr(tag + 1, 8));
}

void server_OnClientHello(NetworkConnection* peer, const HelloRequest& hello) {
    if (peer->state != JOIN_CONNECTED) return;
    std::string tag, versionCrc;
    ByteReader list(hello.list), value;
    while (VexaNP::ReadField(&list, &tag, &value)) {
        if (name_Same(tag, "EXP")) peer->info.expansion = value.Text(std::min<size_t>(value.Left(), 31));
        if (name_Same(tag, "VERSIONCRCSTRING")) versionCrc = value.Text(std::min<size_t>(value.Left(), 511));
        if (name_Same(tag, "CD")) net_SetPeerCookie(peer, value.Take(value.Left()));
    }
    peer->spectator = peer->info.spectator;
    ReadSquad(peer);
    if (server_AdmitClient(peer, versionCrc) != 0) return;
    net_SetPeerState(peer, JOIN_PASSWORD);
    net_Send(ToPeer(peer), HelloAcceptedMessage{});
}

// Whoever knows the password of either side may come in; one without a password is open to those who give none. Those
// who watch need the game's, if it has one, or a side's.
static bool KnowsPassword(const NetworkConnection& peer) {
    auto isGiven = [&peer](const std::string& password) { return name_Same(peer.info.password, password); };
    const std::string& ofGame = net_Manager.session.password;
    if (!net_HasSidePasswords()) return true;   // the protocol has asked for the game's
    bool mayWatch = peer.spectator && (ofGame.empty() || isGiven(ofGame));
    return mayWatch || isGiven(net_GetSidePassword(1)) || isGiven(net_GetSidePassword(2));
}

void server_OnReady(NetworkConnection* peer, const ReadyRequest&) {
    if (peer->state != JOIN_PASSWORD) return;
    if (!KnowsPassword(*peer)) {
        net_DisconnectPeer(peer, "", REFUSED_PASSWORD, "");
        return;
    }
    bool lobbyDecides = net_Manager.game_type == NET_ONLINE && lobby_Client.needs_join_ticket;
    if (lobbyDecides) return net_SetPeerState(peer, JOIN_LOBBY_PENDING);   // net_CheckLobbyPendingPeers asks it
    net_SetPeerState(peer, JOIN_PROBING);
    net_SendBandwidthProbe(peer, static_cast<uint16_t>(math_RandomC()));
}

// A host for its own network says where that can reach it.
static void PublishLanAddress(const NetworkConnection& peer) {
    if (!lobby_IsHosting() || !cfg_Settings.mpskyharborhostlanonly) return;
    QZUClientManager::SetHostVar(&lobby_HostVars, 0, "LANIP", VexaNet::AddrToText(peer.np->reflectedAddress));
    QZUClientManager::SetHostVarInt(&lobby_HostVars, 0, "LANPORT", static_cast<int>(peer.np->reflectedPort));
}

void server_OnProbeAnswer(NetworkConnection* peer, const ProbeRequest& answer) {
    if (peer->state != JOIN_PROBING || answer.value != peer->probe_value) return;
    static constexpr uint32_t HEAD = 12;
    net_AddRateSample(&peer->rates, HEAD + static_cast<uint32_t>(answer.filler.size()), time_TickMs() - answer.time,
                      static_cast<uint32_t>(server_State.frame), answer.polls);
    net_UpdateRateSample(&peer->rates);
    net_Send(ToPeer(peer), VerdictMessage{});
    net_Send(ToPeer(peer), ConnectionNameMessage{peer->info.player_name});
    server_SendMissionInfo(*peer);
    PublishLanAddress(*peer);
    net_ApplyPeerProtocolMode(peer);
    net_SetPeerState(peer, JOIN_QUEUED);
    net_QueuePeer(peer);
    net_SendQueuePosition(peer);
}

void server_OnMedicSetting(ServerPlayerSlot* slot, const MedicSettingRequest& setting) {
    slot->request3Value = static_cast<int32_t>(setting.no_auto_medic);
}
