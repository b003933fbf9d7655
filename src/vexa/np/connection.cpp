#include "vexa/np/connection.h"
#include "core/text/format.h"
#include "platform/system/machine.h"
#include "platform/system/timer.h"
#include "vexa/np/enumerator.h"
#include "vexa/text/address.h"
#include <algorithm>

// The library's own messages, by their number.
enum Internal : uint8_t { PARAMS, NAME, TRANSFER, REASONS };

// ---- Life ----

VexaNPConnection::VexaNPConnection(VexaNPProtocol* p, VexaNPType t)
    : protocol(p), type(t), queue_(p->Manager()->Context()) {
    own = IsHostSide() ? p->hostParams : p->clientParams;
    peer = IsHostSide() ? p->clientParams : p->hostParams;
    transfers.most = protocol->messageMost;
    transfers.send = [this](std::span<const uint8_t> operation) { return SendInternal(TRANSFER, operation) == 0; };
    transfers.deliver = [this](const VexaNPPacketChunk& message) {
        // One that ends another transfer, which ends another one ..., would use up the stack.
        if (!message.internal || message.id != TRANSFER) DeliverChunk(message);
    };
}

VexaNPConnection::~VexaNPConnection() { VexaNPEnumerator::Destroy(&enumerator); }

VexaNPConnection* VexaNPConnection::Create(VexaNPProtocol* protocol, VexaNPType type) {
    if (!protocol || (type != NP_PEER && type != NP_CLIENT)) return nullptr;
    auto* connection = VexaNew<VexaNPConnection>(protocol->Manager()->Context(), "VexaNPConnection", protocol, type);
    if (!connection) return nullptr;
    protocol->Add(connection);
    if (type == NP_CLIENT && !(connection->enumerator = VexaNPEnumerator::Create(connection))) {
        connection->SetDisconnectInfo(
            {1, VexaNPDisconnectInfo::HOST, VexaNPDisconnectInfo::NO_ENUMERATOR, 0, 0, "", 0, "NP.C:CC:CCENUM"});
        Destroy(&connection);
    }
    return connection;
}

void VexaNPConnection::Destroy(VexaNPConnection** owners) {
    VexaNPConnection* connection = *owners;
    if (!connection || connection->ended) return;
    connection->ended = true;   // before the callbacks: they may destroy it once more
    connection->state = NP_IDLE;
    VexaNPBusy guard(connection->protocol);
    connection->Close();
    if (VexaNPEnumerator* enumerator = connection->enumerator) {   // now, while the owner expects its callbacks
        enumerator->Stop();
        enumerator->PurgeSessions();
    }
    connection->protocol->Remove(connection);
    if (*owners == connection) *owners = nullptr;   // unless a callback put another one there
}

int VexaNPConnection::SetState(VexaNPState to) {
    if (ended || to < NP_IDLE || to > NP_DISCONNECTED) return -1;
    if (to == state) return 0;
    VexaNPBusy guard(protocol);
    state = to;
    Close();
    if (state != to) return 0;   // the owner was told, and went on from here
    if (to == NP_HOSTED || to == NP_CONNECTED) return Establish();
    if (to == NP_CONNECTING) {
        connectStart_ = time_TickMs();
        lastRequest_ = connectStart_ - static_cast<uint32_t>(retryInterval) - 1;   // the first one goes at once
    }
    return 0;
}

// The connection stands.
int VexaNPConnection::Establish() {
    uint32_t now = time_TickMs();
    why.Clear();
    arrivals_.Reset();
    queue_.Reset();
    stream.Open();
    sent.Clear();
    received.Clear();
    forcePacket_ = ackDue_ = false;
    holdoff_ = mayResend_ = 0;
    resentTo_ = 0;
    lastHeard_ = lastData_ = lastAck_ = now;
    lastFlush_ = now - static_cast<uint32_t>(own[NP_FLUSH_INTERVAL]);   // the first flush is not held back
    connected = true;
    wasConnected = closing = false;

    if (IsHostSide()) {
        member = id;
        if (protocol->onPeerAdded && protocol->onPeerAdded(this) < 0) {
            removed = true;
            return -1;
        }
        SendConnectAccept();
    } else {
        reconnect.nextAttempt = 0;
        if (onConnected && onConnected(this) < 0) {
            Disconnect();
            return -1;
        }
    }
    if (connected) protocol->Log(IsHostSide() ? "SERVER PLAYER ADDED" : "CLIENT PLAYER ADDED", address, port, name);
    return 0;
}

// It does not stand any more.
void VexaNPConnection::Close() {
    if (!connected) return;
    protocol->Log(IsHostSide() ? "SERVER PLAYER REMOVED" : "CLIENT PLAYER REMOVED", address, port, name, &why);
    ++drops;
    // Nobody asks again for what was lost of this. Who was never heard may know nothing of us.
    int farewells = address == 0 || (IsHostSide() && !heard) ? 1 : 3;
    while (farewells-- > 0) SendDisconnect();
    connected = false;
    wasConnected = true;
    member = 0;
    askedAddress = askedPort = 0;
    ownText_.clear();
    stream.Clear();
    reconnect.delay = reconnect.initialDelay;
    reconnect.nextAttempt = time_TickMs() + static_cast<uint32_t>(reconnect.firstDelay);
    const auto& tell = IsHostSide() ? protocol->onPeerRemoved : onRemoved;
    if (tell) tell(this);   // last: the owner may destroy it, or connect anew
}

int VexaNPConnection::Disconnect() {
    if (state == NP_CONNECTED) return SetState(NP_DISCONNECTED);
    if (state != NP_HOSTED) return -1;
    removed = true;   // a handler may be at work with it; the next step destroys it
    return 0;
}

int VexaNPConnection::BeginClose() {
    if (closing) return 0;
    if (!connected) return -1;
    ByteWriter reasons;
    VexaNPFieldWriter fields(&reasons);
    why.Describe(fields);
    if (SendInternal(REASONS, reasons.Data(), NP_UNLIMITED) != 0) return -1;
    closing = true;
    return 0;
}

void VexaNPConnection::SetDisconnectInfo(const VexaNPDisconnectInfo& reason) {
    if (why.valid) return;
    why = reason;
    why.valid = 1;
}

int VexaNPConnection::SetName(VexaText text) {
    name = text.substr(0, NP_NAME - 1);
    return text.size() < NP_NAME - 1 ? 0 : -1;
}

std::string VexaNPConnection::Describe() const {
    return text_Format("%c#%d %s [%s]", IsHostSide() ? 'S' : 'C', id, VexaNet::AddrPortToText(address, port).c_str(),
                       name.c_str());
}

int VexaNPConnection::AddChunk(uint8_t kind, VexaText chunkName, std::span<const uint8_t> data) {
    if (kind < 1 || kind > 3 || chunkName.Missing()) return -1;
    chunks.push_back({kind, std::string(chunkName), Bytes(data.begin(), data.end())});
    return 0;
}

void VexaNPConnection::DropChunks(uint8_t kind) {
    std::erase_if(chunks, [kind](const VexaNPChunk& chunk) { return chunk.kind == kind; });
}

// Each connection has fresh ones, which nobody can guess.
void VexaNPConnection::MakeSessionKey() {
    ownKey_ = VexaNPManager::RandomKey();
    ownText_.clear();
    while (ownText_.size() < VEXA_CONNECTION_KEY_LENGTH) {
        uint8_t draws[VEXA_CONNECTION_KEY_LENGTH];   // at once: each call asks the system
        machine_RandomBytes(draws, sizeof draws);
        for (uint8_t draw : draws)
            if (draw < 248 && ownText_.size() < VEXA_CONNECTION_KEY_LENGTH)
                ownText_ += VEXA_KEY_LETTERS[draw % 31];   // 248 is 8 * 31: every letter alike
    }
    ownScrambler_ = VexaScrambleKey(ownText_);
}

// ---- The tick ----

void VexaNPConnection::Process(int steps) {
    uint32_t now = time_TickMs();
    if (steps & NP_COUNT_HOLDOFF && holdoff_ > 0) --holdoff_;
    if (steps & NP_SEND) SendStep(now);
    if (steps & NP_TIMEOUTS && !ended) ProcessTimeouts(now);
    if (removed || ended) return;
    if (steps & NP_COUNT_TICK) queue_.CountTick();
    if (steps & NP_FREE_EXPIRED) queue_.FreeExpired(now);
    if (steps & NP_RELOAD_HOLDOFF && holdoff_ == 0) ReloadSendHoldoff();
}

void VexaNPConnection::ReloadSendHoldoff() { holdoff_ = std::max(own[NP_SEND_HOLDOFF], 0); }

static bool HasElapsed(uint32_t now, uint32_t since, int limit) {
    return limit >= 0 && now - since > static_cast<uint32_t>(limit);
}

void VexaNPConnection::ProcessTimeouts(uint32_t now) {
    switch (state) {
    case NP_HOSTED:
        CheckResend(now);
        IsSilent(now);
        break;
    case NP_CONNECTED:
        if (IsSilent(now)) return;
        CheckResend(now);
        break;
    case NP_ENUMERATING:
        enumerator->ForgetSilent(now);
        break;
    case NP_CONNECTING:
        if (HasElapsed(now, connectStart_, connectTimeout)) {
            failure = NP_NO_ANSWER;
            failureNumber = 0;
            failureText.clear();
            SetState(NP_FAILED);
        } else if (HasElapsed(now, lastRequest_, retryInterval)) {
            lastRequest_ = now;
            SendConnectRequest();
        }
        break;
    default:
        break;
    }
    if (!IsHostSide() && !ended && !connected && wasConnected && reconnect.on) TryAgain(now);
}

uint32_t VexaNPConnection::Silence() const { return time_TickMs() - lastHeard_; }

bool VexaNPConnection::IsSilent(uint32_t now) {
    if (address == 0 || !HasElapsed(now, lastHeard_, own[NP_SILENCE_LIMIT])) return false;
    SetDisconnectInfo({1, IsHostSide() ? VexaNPDisconnectInfo::HOST : VexaNPDisconnectInfo::CLIENT,
                       VexaNPDisconnectInfo::TIMEOUT, static_cast<int32_t>(now - lastHeard_), own[NP_SILENCE_LIMIT], "",
                       0, IsHostSide() ? "NP.C:PT:SERTMOUT" : "NP.C:PT:CLNTTMOUT"});
    Disconnect();
    return true;
}

// Looks for the lost host in turns: a while of enumerating, a growing while of waiting. A session that is found
// connects at once.
void VexaNPConnection::TryAgain(uint32_t now) {
    if (static_cast<int32_t>(now - reconnect.nextAttempt) <= 0) return;
    auto grow = [this] {
        reconnect.delay = std::clamp(reconnect.delay + reconnect.step, reconnect.minimum,
                                     std::max(reconnect.minimum, reconnect.maximum));
    };
    if (state == NP_CONNECTING) {
        reconnect.nextAttempt = now + static_cast<uint32_t>(reconnect.delay + connectTimeout);
        grow();
    } else if (!enumerator->active) {
        enumerator->PurgeSessions();
        enumerator->Start();
        reconnect.nextAttempt = now + static_cast<uint32_t>(reconnect.window);
    } else if (HasElapsed(now, enumerator->started, reconnect.window)) {
        enumerator->Stop();
        reconnect.nextAttempt = now + static_cast<uint32_t>(reconnect.delay);
        grow();
    }
}

// ---- Settings and names ----

int VexaNPConnection::SendInternal(uint8_t message, std::span<const uint8_t> body, int flags) {
    if (!connected) return -1;
    if (closing) return 0;
    return QueueMessage({message, 0, true, body}, flags, 0, 0) ? 0 : -1;
}

// | 1: the receiver's own settings, 0: what it holds for this end | mask, 32 bits | a value for each bit |
int VexaNPConnection::SendParams(bool ours, uint32_t mask) {
    if (!connected) return 0;
    ByteWriter out;
    out.U8(!ours);
    out.U32(mask);
    for (size_t i = 0; i < 32; ++i)
        if (mask >> i & 1) out.I32(i < NP_PARAM_COUNT ? (ours ? own : peer)[i] : 0);
    return SendInternal(PARAMS, out.Data());
}

void VexaNPConnection::OnParamUpdate(ByteReader in) {
    bool ours = in.U8() == 1;
    uint32_t mask = in.U32();
    if (ours && IsHostSide() && !own[NP_PEER_MAY_SET]) return;
    for (size_t i = 0; i < 32 && !in.Failed(); ++i) {
        if (!(mask >> i & 1)) continue;
        int32_t value = in.I32();
        if (i < NP_PARAM_COUNT && !in.Failed()) (ours ? own : peer)[i] = value;
    }
}

int VexaNPConnection::SendName(int which) {
    const std::string& text = which ? secondName : name;
    if (text.size() > 2046) return -1;
    ByteWriter out;
    out.U8(which != 0);
    out.TextZ(text);
    return SendInternal(NAME, out.Data());
}

void VexaNPConnection::OnNameUpdate(ByteReader in) {
    uint8_t which = in.U8();
    std::string text = in.Text(in.Left());
    if (IsHostSide() && !own[NP_PEER_MAY_SET]) return;
    if (which == 0) SetName(text);
    if (which == 1) secondName = text.substr(0, NP_NAME - 1);
}

void VexaNPConnection::DeliverInternal(const VexaNPPacketChunk& message) {
    ByteReader in(message.payload);
    switch (message.id) {
    case PARAMS:
        OnParamUpdate(in);
        break;
    case NAME:
        OnNameUpdate(in);
        break;
    case TRANSFER:
        transfers.OnTransferMessage(in);
        break;
    case REASONS:
        OnDisconnectInfo(in, IsHostSide() ? VexaNPDisconnectInfo::HOST : VexaNPDisconnectInfo::CLIENT);
        break;
    default:
        break;
    }
}

// ---- Ping and disconnect packets ----

int VexaNPConnection::SendDisconnect() {
    if (!connected) return -1;
    if (quiet) return 0;
    ByteWriter& out = protocol->Begin(PacketType(NP_DISCONNECT));
    out.U32(peerKey_);
    VexaNPFieldWriter fields(&out);
    why.Describe(fields);
    return protocol->Send(type, address, port);
}

int VexaNPConnection::Ping() { return SendPing(/*wantsReply=*/true, time_TickMs()); }

int VexaNPConnection::SendPing(bool wantsReply, uint32_t tick) {
    if (!connected) return -1;
    if (quiet) return 0;
    ByteWriter& out = protocol->Begin(PacketType(NP_PING));
    out.U32(peerKey_);
    VexaNPFieldWriter fields(&out);
    const uint8_t wants = wantsReply;
    fields.Put("WR", {&wants, 1});
    fields.Number("MS", tick, fields.ALWAYS);
    return protocol->Send(type, address, port);
}

void VexaNPConnection::OnPing(ByteReader in) {
    lastHeard_ = time_TickMs();
    VexaNPFieldReader fields(in);
    uint32_t tick = 0;
    fields.Number("MS", tick);
    auto wants = fields.All("WR");
    if (!wants.empty() && wants[0].U8() != 0) SendPing(/*wantsReply=*/false, tick);
}

// The peer's reason, as the message that announces the end or as the packet that is it.
void VexaNPConnection::OnDisconnectInfo(ByteReader in, int side) {
    VexaNPDisconnectInfo reason;
    VexaNPFieldReader fields(in);
    reason.Describe(fields);
    reason.side = side;
    SetDisconnectInfo(reason);
    Disconnect();
}

void VexaNPConnection::OnDisconnect(ByteReader in) {
    OnDisconnectInfo(in, IsHostSide() ? VexaNPDisconnectInfo::CLIENT : VexaNPDisconnectInfo::HOST);   // who sent it
}
