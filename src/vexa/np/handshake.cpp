// How a client becomes a peer of a host. It repeats its request until an answer comes; the host checks it, makes its
// end of the connection and sends keys, settings and its own chunks. A repeated request gets the same answer again.
#include "platform/system/timer.h"
#include "vexa/np/connection.h"
#include "vexa/np/enumerator.h"
#include <algorithm>

static constexpr size_t CHUNK_FIELD_MOST = 2048;   // a "CU" value stays below
static constexpr size_t CHUNKS_MOST = 64;

// ---- The two packets ----

// "CU": | kind | name, NUL | length, 2 bytes | data |
template <typename Fields> static bool DescribeChunks(Fields& fields, std::vector<VexaNPChunk>& chunks) {
    if constexpr (Fields::WRITES) {
        for (const VexaNPChunk& chunk : chunks) {
            ByteWriter value;
            value.U8(chunk.kind);
            value.TextZ(chunk.name);
            value.U16(static_cast<uint32_t>(chunk.data.size()));
            value.Put(chunk.data);
            if (value.Position() < CHUNK_FIELD_MOST) fields.Put("CU", value.Data());
        }
        return true;
    } else {
        std::vector<ByteReader> values = fields.All("CU");
        for (ByteReader& value : values) {
            if (value.Size() >= CHUNK_FIELD_MOST) return false;
            VexaNPChunk chunk{value.U8(), value.TextZ(), {}};
            auto data = value.Take(value.U16());
            chunk.data.assign(data.begin(), data.end());
            if (!value.Failed()) chunks.push_back(std::move(chunk));
        }
        return values.size() <= CHUNKS_MOST;
    }
}

struct VexaNPConnectRequest {
    VexaNPIdentity identity;
    uint32_t connectionId = 0, hostKey = 0, key = 0;
    std::string name, password;
    uint32_t askedAddress = 0, askedPort = 0;
    std::vector<VexaNPChunk> chunks;
    std::string scrambler;
    uint32_t netFlow = 0;
    int32_t drops = 0, reconnects = 0;
    bool sameLibrary = false, sound = true;

    template <typename Fields> void Describe(Fields& fields) {
        sameLibrary = VexaNPIdentity::DescribeLibrary(fields);
        identity.DescribeProgram(fields);
        identity.DescribeProtocol(fields);
        fields.Number("CI", connectionId);
        fields.Number("HK", hostKey);
        fields.Number("CK", key);
        fields.Text("NA", name, NP_NAME);
        fields.Text("PW", password, NP_TEXT);
        fields.Number("SIP", askedAddress);
        fields.Number("SPN", askedPort);
        sound = DescribeChunks(fields, chunks);
        fields.Text("SCRK", scrambler, NP_NAME);
        fields.Number("NF", netFlow);
        fields.Number("DCNT", drops);
        fields.Number("RCNT", reconnects);
    }
};

struct VexaNPConnectReply {
    uint32_t connectionId = 0, key = 0, accepted = 0;
    // Refused:
    int32_t failure = NP_REFUSED, failureNumber = 0;
    std::string failureText;
    // Accepted:
    int32_t member = 0;
    uint32_t hostKey = 0;         // of the host's end of this connection
    VexaNPParams own{}, peer{};   // as the client sees them
    std::vector<VexaNPChunk> chunks;
    std::string scrambler, name;
    uint32_t reflectedAddress = 0, reflectedPort = 0;
    int32_t reconnects = 0;
    bool sound = true;

    template <typename Fields> void Describe(Fields& fields) {
        fields.Number("CI", connectionId, fields.ALWAYS);
        if (accepted) fields.Number("MI", member, fields.ALWAYS);
        fields.Number("CK", key, fields.ALWAYS);
        fields.Number("CR", accepted, fields.ALWAYS);
        if (!accepted) {
            fields.Number("JFC", failure, fields.ALWAYS);
            fields.Number("JFP", failureNumber, fields.ALWAYS);
            fields.Text("JFS", failureText, NP_NAME);
            return;
        }
        fields.Number("SK", hostKey, fields.ALWAYS);
        DescribeParams(fields);
        sound = DescribeChunks(fields, chunks);
        fields.Text("SCRK", scrambler, NP_NAME);
        fields.Text("NA", name, NP_NAME, fields.ALWAYS);
        fields.Number("RIP", reflectedAddress, fields.ALWAYS);
        fields.Number("RPN", reflectedPort, fields.ALWAYS);
        fields.Number("RCNT", reconnects, fields.ALWAYS);
    }

    // "CS": | 1: the client's own, 0: its peer's | index | value, 4 bytes |
    template <typename Fields> void DescribeParams(Fields& fields) {
        if constexpr (Fields::WRITES) {
            for (uint8_t block : {1, 0}) {
                for (uint8_t i = 0; i < NP_PARAM_COUNT; ++i) {
                    ByteWriter value;
                    value.U8(block);
                    value.U8(i);
                    value.I32((block ? own : peer)[i]);
                    fields.Put("CS", value.Data());
                }
            }
        } else {
            for (ByteReader& value : fields.All("CS")) {
                VexaNPParams& block = value.U8() ? own : peer;
                uint8_t index = value.U8();
                int32_t number = value.I32();
                if (index < NP_PARAM_COUNT && !value.Failed()) block[index] = number;
            }
        }
    }
};

// ---- The client asks ----

int VexaNPConnection::Connect(const VexaNPSession* session) {
    if (!session) return ConnectDirect();
    if (IsHostSide() || ended || connected || state == NP_CONNECTING) return -1;
    enumerator->Stop();
    drops = reconnects = 0;
    hostKey_ = session->info.hostKey;
    sendPassword_ = session->info.hasPassword & 1;
    address = askedAddress = session->address;
    port = session->port;
    askedPort = static_cast<uint32_t>(port);
    secondName = session->info.name;
    peerKey_ = 0;
    MakeSessionKey();
    failure = failureNumber = 0;
    failureText.clear();
    own = protocol->clientParams;
    peer = protocol->hostParams;
    return SetState(NP_CONNECTING);
}

int VexaNPConnection::SendConnectRequest() {
    if (quiet) return 0;
    VexaNPConnectRequest request{.identity = protocol->identity,
                                 .connectionId = static_cast<uint32_t>(id),
                                 .hostKey = hostKey_,
                                 .key = ownKey_,
                                 .name = name,
                                 .password = sendPassword_ ? password : "",
                                 .askedAddress = askedAddress,
                                 .askedPort = askedPort,
                                 .chunks = chunks,
                                 .scrambler = ownText_,
                                 .netFlow = netFlow,
                                 .drops = drops,
                                 .reconnects = reconnects};
    std::erase_if(request.chunks, [](const VexaNPChunk& chunk) { return chunk.kind == 3; });
    VexaNPFieldWriter fields(&protocol->Begin(NP_CONNECT_REQUEST));
    request.Describe(fields);
    return protocol->Send(type, address, port);
}

// ---- The host answers ----

// Each check has its number; the order is the one in which a client learns of its mistakes.
static int Check(const VexaNPProtocol& host, const VexaNPConnectRequest& request) {
    if (request.hostKey != host.session.hostKey) return NP_OLD_SESSION;
    if (!host.password.empty() && !VexaStr::EqualNoCase(request.password, host.password)) return NP_WRONG_PASSWORD;
    if (request.identity.versions[1] != host.identity.versions[1]) return NP_WRONG_VERSION;
    if (request.name.empty()) return NP_NO_NAME;
    return host.locked ? NP_LOCKED : 0;
}

bool VexaNPProtocol::OnConnectRequest(VexaNPDatagram& datagram) {
    if (!hosting_) return false;
    VexaNPFieldReader fields{ByteReader(datagram.body)};
    VexaNPConnectRequest request;
    request.Describe(fields);
    if (!request.sound) return true;
    if (!request.sameLibrary || !request.identity.SpeaksWith(identity)) return false;
    if (!datagram.deferred) return Defer(datagram);

    VexaNPConnectReply refusal{
        .connectionId = request.connectionId, .key = request.key, .failure = Check(*this, request)};
    if (refusal.failure) {
        SendConnectRefusal(datagram, refusal);
        return true;
    }
    if (!MayAnswer(datagram)) return true;
    for (VexaNPConnection* known : PeersAt(datagram.address, datagram.port)) {
        if (!known->IsRepeatOf(request)) continue;
        known->SendConnectAccept();   // the first one was lost
        return true;
    }
    MakeRoomForNewcomer();
    VexaNPConnection* peer = VexaNPConnection::Create(this, NP_PEER);
    if (!peer) return true;
    peer->Take(request, datagram.address, datagram.port);
    if (onPeerJoining) {
        peer->failure = NP_REFUSED_BY_OWNER;
        if (onPeerJoining(peer) < 0) {
            refusal.failure = peer->failure;
            refusal.failureNumber = peer->failureNumber;
            refusal.failureText = peer->failureText;
            SendConnectRefusal(datagram, refusal);
            peer->SetDisconnectInfo(
                {1, VexaNPDisconnectInfo::HOST, VexaNPDisconnectInfo::REFUSED, 0, 0, "", 0, "NP.C:PCCR:ILC"});
            VexaNPConnection::Destroy(&peer);
            return true;
        }
        peer->failure = peer->failureNumber = 0;
        peer->failureText.clear();
    }
    peer->SetState(NP_HOSTED);   // and sends the answer
    return true;
}

// Whoever forges a sender can ask, but never hears the answer. So a request costs nobody their place: only the
// newcomer's first data packet, which has the key of the answer, ends an older connection from there.
void VexaNPProtocol::MakeRoomForNewcomer() {
    static constexpr int UNHEARD_MOST = 1024;
    auto isUnheard = [](const auto* peer) { return peer->IsHostSide() && !peer->heard && !peer->removed; };
    if (std::ranges::count_if(connections_, isUnheard) < UNHEARD_MOST) return;
    VexaNPConnection* oldest = *std::ranges::find_if(connections_, isUnheard);
    VexaNPConnection::Destroy(&oldest);
}

void VexaNPProtocol::OnFirstWord(VexaNPConnection* peer) {
    peer->heard = true;
    for (VexaNPConnection* older : PeersAt(peer->address, peer->port))
        if (older->id < peer->id) VexaNPConnection::Destroy(&older);
    if (onPeerHeard) onPeerHeard(peer);
}

void VexaNPProtocol::SendConnectRefusal(const VexaNPDatagram& to, const VexaNPConnectReply& why) {
    VexaNPConnectReply reply = why;
    VexaNPFieldWriter fields(&Begin(NP_CONNECT_REPLY));
    reply.Describe(fields);
    Send(NP_PEER, to.address, to.port);
    if (onPeerRefused) onPeerRefused(to.address, why.failure, why.failureNumber);
}

bool VexaNPConnection::IsRepeatOf(const VexaNPConnectRequest& request) const {
    return state == NP_HOSTED && peerId_ == request.connectionId && peerKey_ == request.key;
}

void VexaNPConnection::Take(const VexaNPConnectRequest& request, uint32_t from, int fromPort) {
    address = from;
    port = fromPort;
    protocol->KnowPeer(this);
    name = request.name;
    MakeSessionKey();
    peerId_ = request.connectionId;
    peerKey_ = request.key;
    peerScrambler_ = VexaScrambleKey(request.scrambler);
    askedAddress = reflectedAddress = request.askedAddress;
    askedPort = reflectedPort = request.askedPort;
    for (const VexaNPChunk& chunk : request.chunks)
        if (chunk.kind == 1 || chunk.kind == 2) chunks.push_back(chunk);
    netFlow = static_cast<uint8_t>(request.netFlow);
    drops = request.drops;
    reconnects = request.reconnects + (drops > 0);
}

void VexaNPConnection::SendConnectAccept() {
    if (!connected || quiet) return;
    VexaNPConnectReply reply{.connectionId = peerId_,
                             .key = peerKey_,
                             .accepted = 1,
                             .member = member,
                             .hostKey = ownKey_,
                             .own = peer,
                             .peer = own,
                             .chunks = chunks,
                             .scrambler = ownText_,
                             .name = name,
                             .reflectedAddress = address,
                             .reflectedPort = static_cast<uint32_t>(port),
                             .reconnects = reconnects};
    std::erase_if(reply.chunks, [](const VexaNPChunk& chunk) { return chunk.kind != 3; });
    VexaNPFieldWriter fields(&protocol->Begin(NP_CONNECT_REPLY));
    reply.Describe(fields);
    protocol->Send(type, address, port);
}

// ---- The client hears ----

bool VexaNPProtocol::OnConnectReply(VexaNPDatagram& datagram) {
    VexaNPFieldReader fields{ByteReader(datagram.body)};
    uint32_t connectionId = 0;
    fields.Number("CI", connectionId);
    VexaNPConnection* client = FindConnectionById(static_cast<int32_t>(connectionId));
    if (!client || client->state != NP_CONNECTING || client->address != datagram.address ||
        client->port != datagram.port)
        return false;
    VexaNPConnectReply reply{.own = clientParams, .peer = hostParams, .name = client->name};
    fields.Number("CR", reply.accepted);   // says which of the two forms it is
    reply.Describe(fields);
    if (!reply.sound) return true;
    if (reply.key != client->OwnKey()) return false;
    if (!datagram.deferred) return Defer(datagram);
    client->OnReply(reply, datagram.address, datagram.port);
    return true;
}

void VexaNPConnection::OnReply(const VexaNPConnectReply& reply, uint32_t from, int fromPort) {
    if (!reply.accepted) {
        failure = reply.failure;
        failureNumber = reply.failureNumber;
        failureText = reply.failureText;
        SetState(NP_FAILED);
        return;
    }
    name = reply.name;
    peerKey_ = reply.hostKey;
    member = reply.member;
    peerScrambler_ = VexaScrambleKey(reply.scrambler);
    own = reply.own;
    peer = reply.peer;
    reflectedAddress = reply.reflectedAddress;
    reflectedPort = reply.reflectedPort;
    DropChunks(3);
    for (const VexaNPChunk& chunk : reply.chunks)
        if (chunk.kind == 3) chunks.push_back(chunk);
    transfers.Clear();
    askedAddress = from;
    askedPort = static_cast<uint32_t>(fromPort);
    reconnects = reply.reconnects;
    SetState(NP_CONNECTED);
}

// ---- The host's own player ----

// Finds and joins the session of this very protocol through address 0.
int VexaNPConnection::ConnectDirect() {
    static constexpr uint32_t SEARCH = 60000;   // milliseconds
    if (!enumerator || connected || state == NP_CONNECTING) return -1;
    VexaNPBusy guard(protocol);
    bool wasLocal = enumerator->local;
    auto pump = [this] {
        protocol->Manager()->Process(NP_RECEIVE, 250);
        protocol->Manager()->Process(NP_EVERYTHING & ~NP_RECEIVE);
        time_Sleep(1);
    };
    password = protocol->password;
    retryInterval = 2000;
    connectTimeout = 30000;
    junction = {};
    enumerator->Stop();   // it may have been looking elsewhere
    enumerator->PurgeSessions();
    enumerator->local = true;
    enumerator->Start();
    uint32_t start = time_TickMs();
    while (enumerator->Sessions().empty() && protocol->IsHosting() && !ended && time_TickMs() - start < SEARCH) pump();
    enumerator->Stop();
    if (!enumerator->Sessions().empty()) {
        VexaNPSession host = enumerator->Sessions().front();
        if (state == NP_CONNECTING || Connect(&host) == 0)   // a client that connects on finding is on its way
            while (state == NP_CONNECTING) pump();
    }
    enumerator->PurgeSessions();
    enumerator->local = wasLocal;
    return state == NP_CONNECTED ? 0 : -1;
}
