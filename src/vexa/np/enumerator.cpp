#include "vexa/np/enumerator.h"
#include "platform/system/machine.h"
#include "platform/system/timer.h"
#include "vexa/np/connection.h"
#include "vexa/text/address.h"
#include <algorithm>

static constexpr uint32_t LOCAL_INTERVAL = 3000;
static constexpr int LOCAL_LIFETIME = 10000;

VexaNPEnumerator* VexaNPEnumerator::Create(VexaNPConnection* connection) {
    Destroy(&connection->enumerator);
    return VexaNew<VexaNPEnumerator>(connection->protocol->Manager()->Context(), "VexaNPEnumerator", connection);
}

void VexaNPEnumerator::Destroy(VexaNPEnumerator** enumerator) {
    if (*enumerator) (*enumerator)->PurgeSessions();
    VexaDelete(enumerator);
}

void VexaNPEnumerator::Start() {
    if (active) return;
    active = true;
    asked_ = false;
    started = time_TickMs();
}

// ---- Sessions and targets ----

VexaNPSession* VexaNPEnumerator::FindSession(int32_t id) {
    auto found = std::find_if(sessions_.begin(), sessions_.end(), [id](const auto& s) { return s.id == id; });
    return found == sessions_.end() ? nullptr : &*found;
}

VexaNPSession* VexaNPEnumerator::FindSessionByAddress(uint32_t from, int port) {
    auto found = std::find_if(sessions_.begin(), sessions_.end(),
                              [&](const auto& s) { return s.address == from && s.port == port; });
    return found == sessions_.end() ? nullptr : &*found;
}

VexaNPEnumeratorTarget* VexaNPEnumerator::FindTarget(uint32_t to, int port) {
    auto found = std::find_if(targets_.begin(), targets_.end(),
                              [&](const auto& t) { return t.address == to && t.port == port; });
    return found == targets_.end() ? nullptr : &*found;
}

VexaNPEnumeratorTarget* VexaNPEnumerator::AddTarget(uint32_t to, int port) {
    if (VexaNPEnumeratorTarget* known = FindTarget(to, port)) return known;
    targets_.push_back({to, port, VexaNet::AddrPortToText(to, port)});
    return &targets_.back();
}

// The owner hears of it while the session still exists, but is on the list no more.
void VexaNPEnumerator::Forget(std::list<VexaNPSession>::iterator session) {
    std::list<VexaNPSession> gone;
    gone.splice(gone.begin(), sessions_, session);
    if (!local && onRemoved) onRemoved(&gone.front());
}

void VexaNPEnumerator::PurgeSessions() {
    while (!sessions_.empty()) Forget(sessions_.begin());
}

void VexaNPEnumerator::ForgetSilent(uint32_t now) {
    int most = local ? LOCAL_LIFETIME : lifetime;
    if (!active || most < 0) return;
    for (;;) {
        auto silent = std::find_if(sessions_.begin(), sessions_.end(),
                                   [&](const auto& s) { return now - s.lastSeen > static_cast<uint32_t>(most); });
        if (silent == sessions_.end()) return;
        Forget(silent);
    }
}

// ---- Asking ----

void VexaNPEnumerator::Ask(uint32_t now) {
    if (!active || (asked_ && now - lastAsked_ <= (local ? LOCAL_INTERVAL : static_cast<uint32_t>(interval)))) return;
    asked_ = true;
    lastAsked_ = now;
    SendJunctionProbe();
    if (local) {
        SendEnumRequest(0, 0, tag);
        return;
    }
    if (useTargets) {
        for (const VexaNPEnumeratorTarget& target : targets_) SendEnumRequest(target.address, target.port, target.tag);
        if (!broadcastToo) return;
    }
    int first = firstPort, last = lastPort, step = portStep;
    VexaNet::NormalizePortRange(&first, &last, &step, 0);
    for (int i = 0; i < VexaNet::CountPorts(first, last, step); ++i) SendEnumRequest(address, first + i * step, tag);
}

struct VexaNPEnumRequest {
    VexaNPIdentity identity;
    uint32_t connectionId = 0, pingMode = 0;
    VexaNPDestination to;
    bool sameLibrary = false;

    template <typename Fields> void Describe(Fields& fields) {
        sameLibrary = VexaNPIdentity::DescribeLibrary(fields);
        identity.DescribeProgram(fields);
        identity.DescribeProtocol(fields);
        fields.Number("CI", connectionId);
        fields.Number("PM", pingMode);
        to.Describe(fields);
    }
};

void VexaNPEnumerator::SendEnumRequest(uint32_t to, int port, uint32_t requestTag) {
    if (connection_->quiet) return;
    VexaNPProtocol* protocol = connection_->protocol;
    VexaNPFieldWriter fields(&protocol->Begin(NP_ENUM_REQUEST));
    VexaNPEnumRequest request{protocol->identity,
                              static_cast<uint32_t>(connection_->id),
                              local ? 0 : pingMode,
                              {to, static_cast<uint32_t>(port), requestTag}};
    request.Describe(fields);
    protocol->Send(NP_CLIENT, to, port);
}

// | 0, 4 bytes | 0x40, 2 | host's port, 2 | host's address, 4 | code, 4 | zeros to 48 bytes |
void VexaNPEnumerator::SendJunctionProbe() {
    const VexaNPJunction& j = connection_->junction;
    if (!j.on || !j.code || !j.address || !j.port || !j.hostAddress || !j.hostPort || connection_->quiet ||
        connection_->protocol->quiet)
        return;
    ByteWriter out;
    out.U32(0);
    out.U16(0x40);
    out.U16(j.hostPort);
    out.U32(j.hostAddress);
    out.U32(j.code);
    out.Zeros(48 - out.Position());
    connection_->protocol->Manager()->SendRaw(j.address, static_cast<int>(j.port), out.Data());
}

// ---- Answering ----

// An answer can be several times as long as its request, whose sender may be forged. So an address gets about as much
// as seems to have come from there, and beyond that what the players need who may share it. However many ask in a
// player's name, their own request to connect is answered: it is as long as the answer.
bool VexaNPProtocol::MayAnswer(const VexaNPDatagram& request) {
    static constexpr int64_t ANSWER = 512, BEYOND_MOST = 100 * ANSWER;   // bytes
    if (request.address == 0) return true;
    uint32_t now = time_TickMs();
    if (now - answeredSince_ >= 1000) answered_.clear(), answeredSince_ = now;
    int64_t& beyond = answered_[request.address];
    beyond -= static_cast<int64_t>(request.body.size());
    if (beyond >= BEYOND_MOST) return false;
    beyond += ANSWER;
    return true;
}

// A host. Whoever pings sees it whatever its version; such a request stays there for the other protocols too.
bool VexaNPProtocol::OnEnumRequest(const VexaNPDatagram& datagram) {
    if (onEnumRequest) onEnumRequest(datagram.address, datagram.port, datagram.body);
    if (!hosting_ || enumerationDeaf) return false;
    VexaNPFieldReader fields{ByteReader(datagram.body)};
    VexaNPEnumRequest request;
    request.Describe(fields);
    if (request.pingMode == 0 && (!request.sameLibrary || !request.identity.SpeaksWith(identity))) return false;
    if (publishLocale != localeKnown_) {
        session.country = publishLocale ? machine_CountryName() : "";
        session.language = publishLocale ? machine_LanguageName() : "";
        session.timeZoneBias = publishLocale ? machine_TimeZoneBias() : 0;
        localeKnown_ = publishLocale;
    }
    if (MayAnswer(datagram)) SendEnumReply(datagram, request.connectionId, request.to);
    return request.pingMode == 0;
}

void VexaNPProtocol::SendEnumReply(const VexaNPDatagram& request, uint32_t connectionId,
                                   const VexaNPDestination& asked) {
    session.identity = identity;
    session.uptime = HostingTime();
    session.hasPassword = !password.empty();
    session.connections = static_cast<int32_t>(peers_.size());
    session.reflectedAddress = request.address;
    session.reflectedPort = static_cast<uint32_t>(request.port);
    session.asked = asked;
    ByteWriter& out = Begin(NP_ENUM_REPLY);
    VexaNPFieldWriter fields(&out);
    fields.Number("CI", connectionId, fields.ALWAYS);
    session.Describe(fields);
    if (onEnumReply) onEnumReply(request.address, request.port, out.Data());
    Send(NP_PEER, request.address, request.port);
}

bool VexaNPProtocol::OnEnumReply(VexaNPDatagram& datagram) {
    VexaNPFieldReader fields{ByteReader(datagram.body)};
    VexaNPSessionInfo info;
    uint32_t connectionId = 0;
    fields.Number("CI", connectionId);
    VexaNPConnection* connection = FindConnectionById(static_cast<int32_t>(connectionId));
    VexaNPEnumerator* enumerator = connection ? connection->enumerator : nullptr;
    if (!enumerator || !enumerator->active || (enumerator->local && datagram.address != 0)) return false;
    info.Describe(fields);
    bool pinging = !enumerator->local && enumerator->pingMode != 0;
    if (!pinging && !info.identity.SpeaksWith(identity)) return false;
    if (!datagram.deferred)
        Defer(datagram);
    else
        enumerator->OnReply(datagram.address, datagram.port, info);
    return !pinging;
}

void VexaNPEnumerator::OnReply(uint32_t from, int port, const VexaNPSessionInfo& info) {
    // Anyone may send a reply unasked, but only who was asked knows the tag. A target may answer from another port.
    bool hearsAnyone = local || !useTargets || broadcastToo;
    bool isAnswer = hearsAnyone ? !tag || info.asked.tag == tag
                                : std::ranges::count(targets_, from, &VexaNPEnumeratorTarget::address) > 0;
    if (!isAnswer) return;
    uint32_t now = time_TickMs();
    VexaNPSession* session = FindSessionByAddress(from, port);
    bool same = session && session->info.hostKey == info.hostKey && session->info.name == info.name;
    if (session && !same)
        Forget(std::find_if(sessions_.begin(), sessions_.end(), [session](const auto& s) { return &s == session; }));
    if (same) {
        session->info = info;
        session->lastSeen = now;
    } else {
        auto known = static_cast<size_t>(std::ranges::count(sessions_, from, &VexaNPSession::address));
        if (sessions_.size() >= NP_SESSIONS_MOST || known >= NP_SESSIONS_EACH) return;
        lastId_ = lastId_ == -1 ? 1 : lastId_ + 1;
        session = &sessions_.emplace_back(VexaNPSession{lastId_, from, port, info, now, now});
        if (!local && onFound) onFound(session);
        if (!(session = FindSessionByAddress(from, port))) return;   // the owner may have purged them
    }

    if (connection_->connected || connection_->state == NP_CONNECTING || connection_->ended) return;
    bool again = connection_->wasConnected && connection_->reconnect.on;
    if (!again && !connection_->connectOnFind) return;
    Stop();
    int drops = connection_->drops, reconnects = connection_->reconnects;
    connection_->Connect(session);
    if (!again) return;
    connection_->drops = drops;
    connection_->reconnects = reconnects;
    connection_->reconnect.nextAttempt =
        now + static_cast<uint32_t>(connection_->reconnect.firstDelay + connection_->connectTimeout);
}
