/*
 * Keeps the connections of both ends, starts and stops hosting, and passes datagrams between the
 * manager and the connections. Datagrams enter through Dispatch; data and disconnect packets wait
 * in the queue of their side and come back through Dispatch when Process runs with NP_DELIVER,
 * while acks and pings reach the connection at once. Begin and Send share one outgoing buffer. An
 * ended connection moves to ended_, and its memory goes in a later Process that finds no
 * VexaNPBusy alive, or in the destructor.
 */
#include "vexa/np/protocol.h"
#include "core/text/format.h"
#include "platform/system/machine.h"
#include "platform/system/timer.h"
#include "vexa/np/connection.h"
#include "vexa/text/address.h"
#include <algorithm>

static const VexaScrambleKey& DatagramKey() {
    static const VexaScrambleKey key(VEXA_DATAGRAM_KEY);
    return key;
}

VexaNPBusy::VexaNPBusy(VexaNPProtocol* protocol) : count_(&protocol->busy) { ++*count_; }

// ---- Life ----

VexaNPProtocol::VexaNPProtocol(VexaNPManager* manager) : manager_(manager) {
    static constexpr int LOG = VexaLog::FRESH_FILE | VexaLog::TIME_STAMPS;
    netFlow.Init("_netflow.txt", VexaLog::BUFFERED, LOG, 5000);
    conDump.Init("_condump.txt", VexaLog::BUFFERED, LOG, 5000);
    inOut.Init("_inout.txt", VexaLog::BUFFERED, LOG, 5000);
    for (Side& side : sides_) side.queue.growStep = 65536;
    NewInstanceId();
    manager->Add(this);
}

VexaNPProtocol::~VexaNPProtocol() {
    // A hosting protocol ends its connections here, with HOST_STOPPED; the DestroyAll below serves
    // one that only joined. Bury is needed because no Process follows, and the manager comes last
    // because Send goes through it.
    StopHost();
    DestroyAll(
        {1, VexaNPDisconnectInfo::HOST, VexaNPDisconnectInfo::PROTOCOL_ENDED, 0, 0, "", 0, "NP.C:ECL[all]:EMPTY"});
    Bury();
    manager_->Remove(this);
}

VexaNPProtocol* VexaNPProtocol::Create(VexaNPManager* manager) {
    return manager ? VexaNew<VexaNPProtocol>(manager->Context(), "VexaNPProtocol", manager) : nullptr;
}
void VexaNPProtocol::Destroy(VexaNPProtocol** protocol) { VexaDelete(protocol); }
void VexaNPProtocol::End() {
    VexaNPProtocol* self = this;
    Destroy(&self);
}

// Six digits without a leading zero: the remainder is 0 to 899999, so a random 900001 leaves 1 and
// gives 100001.
void VexaNPProtocol::NewInstanceId() { instanceId = 100000 + machine_Random32() % 900000; }

void VexaNPProtocol::EnableMessageTables(bool on) {
    // Emptying first drops the handlers of an earlier table; with on false it stays at that. Of
    // two rows with the same id the later wins.
    handlers_ = {};
    for (size_t side = 0; on && side < 2; ++side) {
        for (const VexaNPMessageRow* row = side ? hostTable : clientTable; row && row->name; ++row)
            if (row->id >= 0 && row->id < 256) handlers_[side][static_cast<size_t>(row->id)] = row->handler;
    }
}

// ---- Hosting ----

int VexaNPProtocol::StartHost() {
    StopHost();
    session.hostKey = VexaNPManager::RandomKey();
    hostStart_ = time_TickMs();
    hosting_ = true;
    const VexaUdpSocket* socket = manager_->Socket();
    Log("HOST STARTED", socket ? socket->BoundAddress() : 0, socket ? socket->BoundPort() : -1, session.name);
    if (onHostStarted) onHostStarted();
    return 0;
}

void VexaNPProtocol::StopHost() {
    if (!hosting_) return;
    // hosting_ stays true while the connections end. If a callback calls StopHost, that inner call
    // writes the log line and runs onHostStopped, and this one leaves at the exchange.
    DestroyAll({1, VexaNPDisconnectInfo::HOST, VexaNPDisconnectInfo::HOST_STOPPED, 0, 0, "", 0, "NP.C:SH:STOP"});
    if (!std::exchange(hosting_, false)) return;   // a callback stopped it too
    lastHosting_ = time_TickMs() - hostStart_;
    const VexaUdpSocket* socket = manager_->Socket();
    Log("HOST STOPPED", socket ? socket->BoundAddress() : 0, socket ? socket->BoundPort() : -1, session.name);
    if (onHostStopped) onHostStopped();
}

uint32_t VexaNPProtocol::HostingTime() const { return hosting_ ? time_TickMs() - hostStart_ : lastHosting_; }

// ---- Connections ----

void VexaNPProtocol::Add(VexaNPConnection* connection) {
    connection->id = lastConnectionId_ = lastConnectionId_ == -1 ? 1 : lastConnectionId_ + 1;
    connections_.push_back(connection);
}

// Several peers can share a place, so the entry is found by its pointer and the others stay. The
// address and port must still be those that KnowPeer saw.
void VexaNPProtocol::Remove(VexaNPConnection* connection) {
    std::erase(connections_, connection);
    auto [first, last] = peers_.equal_range(Place(connection->address, connection->port));
    auto found = std::find_if(first, last, [connection](const auto& entry) { return entry.second == connection; });
    if (found != last) peers_.erase(found);
    ended_.push_back(connection);
}

void VexaNPProtocol::Bury() {
    for (VexaNPConnection* connection : std::exchange(ended_, {})) VexaDelete(&connection);
}

// Once for each connection: Remove erases a single entry, and a second would be left pointing to
// freed memory.
void VexaNPProtocol::KnowPeer(VexaNPConnection* peer) { peers_.emplace(Place(peer->address, peer->port), peer); }

void VexaNPProtocol::DestroyAll(const VexaNPDisconnectInfo& why, int type) {
    VexaNPBusy guard(this);
    // A copy, because destroying takes entries out of connections_. The guard keeps the memory of
    // those that a callback destroys meanwhile, so the copy's pointers stay readable.
    for (VexaNPConnection* connection : std::vector(connections_)) {
        if (type != 0 && connection->type != type) continue;
        connection->SetDisconnectInfo(why);
        VexaNPConnection::Destroy(&connection);
    }
}

void VexaNPProtocol::DestroyConnectionsOfType(VexaNPType type) {
    DestroyAll({1, VexaNPDisconnectInfo::HOST, VexaNPDisconnectInfo::TYPE_ENDED, 0, 0, "", 0, "NP.C:ECL[t]:EMPTY"},
               type);
}

static VexaNPConnection* Find(const auto& connections, auto test) {
    auto found = std::ranges::find_if(connections, test);
    return found == connections.end() ? nullptr : *found;
}

VexaNPConnection* VexaNPProtocol::FindConnection(VexaNPType type, uint32_t address, int port) const {
    if (type == NP_CLIENT)
        return Find(connections_, [&](auto* c) { return c->type == type && c->address == address && c->port == port; });
    auto peers = PeersAt(address, port);
    VexaNPConnection* heard = Find(peers, [](auto* peer) { return peer->heard; });
    return heard || peers.empty() ? heard : peers.front();
}

VexaNPConnection* VexaNPProtocol::FindConnectionById(int32_t wanted) const {
    return Find(connections_, [wanted](auto* c) { return c->id == wanted; });
}

VexaNPConnection* VexaNPProtocol::FindConnectionByMember(VexaNPType type, int32_t member) const {
    return Find(connections_, [&](auto* c) { return c->type == type && c->member == member; });
}

VexaNPConnection* VexaNPProtocol::FindConnectionByIndex(VexaNPType type, int index) const {
    // index counts down only at connections of the wanted type, since && stops before it
    // otherwise. With client, peer, peer and index 1 for peers, the first peer lowers 1 to 0 and
    // the second is returned.
    return Find(connections_, [&](auto* c) { return c->type == type && index-- == 0; });
}

VexaNPConnection* VexaNPProtocol::FindConnectionByUser(VexaNPType type, size_t word, const void* value) const {
    return Find(connections_,
                [&](auto* c) { return c->type == type && word < c->words.size() && c->words[word] == value; });
}

bool VexaNPProtocol::HasPeerInRange(uint32_t low, uint32_t high) const {
    // Client connections count as well as peers. Only in host order do the numbers compare as a
    // range; both bounds belong to it.
    return Find(connections_, [&](auto* c) {
        uint32_t address = VexaNet::HostOrder(c->address);
        return c->connected && address >= low && address <= high;
    });
}

// ---- Sending ----

ByteWriter& VexaNPProtocol::Begin(uint8_t type) {
    // The buffer is shared by the whole protocol: a Begin before the earlier datagram was sent
    // discards that one.
    out_.Clear();
    out_.U8(type);
    return out_;
}

int VexaNPProtocol::Send(VexaNPType side, uint32_t address, int port, uint32_t sequence) {
    if (quiet) return 0;
    // The type byte stays readable; from byte 1 on the buffer is scrambled in place. It keeps that
    // form afterwards, for onSent, so a second Send needs a new Begin. onSent is told whatever
    // SendRaw returns.
    DatagramKey().Encode(out_.From(1));
    int result = manager_->SendRaw(address, port, out_.Data());
    if (const auto& tell = Events(side).onSent) tell(address, port, out_.Data()[0], sequence, out_.Data());
    return result;
}

// ---- Receiving ----

Bytes VexaNPProtocol::AsReceived(uint8_t type, std::span<const uint8_t> body) {
    ByteWriter whole;
    whole.U8(type);
    whole.Put(body);
    DatagramKey().Encode(whole.From(1));
    return whole.Release();
}

// Discovery, acks, pings and streams are answered at once. What may run the owner's code waits for NP_DELIVER.
bool VexaNPProtocol::Dispatch(VexaNPDatagram& datagram) {
    if (deaf) return false;
    VexaNPBusy guard(this);
    switch (datagram.type) {
    case NP_ENUM_REQUEST:
        return OnEnumRequest(datagram);
    case NP_ENUM_REPLY:
        return OnEnumReply(datagram);
    case NP_CONNECT_REQUEST:
        return OnConnectRequest(datagram);
    case NP_CONNECT_REPLY:
        return OnConnectReply(datagram);
    default:
        return OnPeerPacket(datagram);
    }
}

bool VexaNPProtocol::OnPeerPacket(VexaNPDatagram& datagram) {
    int kind = datagram.type & 0x0F, direction = datagram.type & 0xF0;
    if ((direction != NP_TO_HOST && direction != NP_TO_CLIENT) || kind < NP_DATA || kind > NP_STREAM) return false;
    ByteReader in(datagram.body);
    uint32_t key = in.U32();
    auto isMeant = [&](auto* c) {   // by the key: there may be several at one place
        return c->OwnKey() == key && c->address == datagram.address && c->port == datagram.port &&
               c->IsHostSide() == (direction == NP_TO_HOST);
    };
    VexaNPConnection* connection =
        direction == NP_TO_HOST ? Find(PeersAt(datagram.address, datagram.port), isMeant) : Find(connections_, isMeant);
    // A body shorter than the key reads as zeros and could match a key of 0, hence the test of
    // in.Failed().
    if (!connection || connection->deaf || in.Failed()) return false;
    if (kind == NP_STREAM) return true;
    // Also before a client is connected: the accept may wait in the queue, with the host's first packet behind it.
    if (!datagram.deferred && (kind == NP_DATA || kind == NP_DISCONNECT)) return Defer(datagram);
    if (!connection->connected) return false;
    if (kind == NP_ACK) {
        connection->HandleAck(in);
    } else if (kind == NP_PING) {
        connection->OnPing(in);
    } else if (kind == NP_DISCONNECT) {
        connection->OnDisconnect(in);
    } else {
        if (connection->IsHostSide() && !connection->heard) OnFirstWord(connection);
        // OnData gets the body from its start, key included, while the others read on behind the
        // key.
        connection->OnData(datagram.body);
    }
    return true;
}

// | address, 4 bytes | port, 2 | type | and the body as the record's second part.
static constexpr size_t DEFERRED_HEAD = 7;

bool VexaNPProtocol::Defer(VexaNPDatagram& datagram) {
    ByteWriter head;
    // Order and widths must match what ProcessDeferred reads back: 4 + 2 + 1 bytes make the 7 of
    // DEFERRED_HEAD.
    head.U32(datagram.address);
    head.U16(static_cast<uint32_t>(datagram.port));
    head.U8(datagram.type);
    QueueOf(datagram.type & NP_TO_HOST ? NP_PEER : NP_CLIENT).WriteRecord(head.Data(), datagram.body);
    return true;
}

void VexaNPProtocol::ProcessDeferred(VexaNPType type) {
    Side& side = sides_[type == NP_PEER];
    if (side.delivering) return;   // a handler runs the network: later messages must not pass the one it is at
    side.delivering = true;
    Bytes head(DEFERRED_HEAD), body;
    // Peeking gives the lengths, so body can be sized before the read. Datagrams that a handler's
    // network run adds to the queue are dealt with in this pass too.
    for (int headLength, length; side.queue.PeekRecord(&headLength, &length);) {
        body.resize(static_cast<size_t>(length));
        side.queue.ReadRecord(head, &headLength, body, &length);
        ByteReader in(head);
        // Braces evaluate from left to right, so the three reads follow the order in which Defer
        // wrote. The true marks the datagram as deferred; without it OnPeerPacket would queue it
        // again and this loop would not end.
        VexaNPDatagram datagram{in.U32(), in.U16(), in.U8(), true, body};
        if (const auto& tell = Events(type).onReceived)
            tell(datagram.address, datagram.port, datagram.type, AsReceived(datagram.type, body));
        Dispatch(datagram);
    }
    for (VexaNPConnection* connection : std::vector(connections_))
        if (connection->type == type && connection->connected) connection->DeliverStored();
    side.delivering = false;
}

void VexaNPProtocol::Process(int steps) {
    // In a Process that a handler runs, busy is above 0, and connections further down the stack
    // are still in use. The test must precede the guard, which raises busy itself.
    if (busy == 0) Bury();
    VexaNPBusy guard(this);
    if (steps & NP_DELIVER && steps & NP_HOST_SIDE) ProcessDeferred(NP_PEER);
    if (steps & NP_DELIVER && steps & NP_CLIENT_SIDE) ProcessDeferred(NP_CLIENT);
    constexpr int EACH = NP_COUNT_HOLDOFF | NP_SEND | NP_TIMEOUTS | NP_COUNT_TICK | NP_FREE_EXPIRED | NP_RELOAD_HOLDOFF;
    if (steps & EACH) {
        for (VexaNPConnection* connection : std::vector(connections_)) {
            // The values of VexaNPType, 1 and 2, serve as bits of steps here and choose the side.
            // The removed test below ignores the side and comes after Process, so a connection
            // marked during its turn goes in the same pass.
            if (!connection->ended && !connection->removed && steps & connection->type) connection->Process(steps);
            if (!connection->removed) continue;
            connection->SetDisconnectInfo(
                {1, VexaNPDisconnectInfo::HOST, VexaNPDisconnectInfo::REMOVED, 0, 0, "", 0, "NP.C:PMP:PDESTME"});
            VexaNPConnection::Destroy(&connection);
        }
    }
    if (steps & NP_DELIVER)
        for (VexaLog* log : {&netFlow, &conDump, &inOut}) log->Poll();
}

// ---- The log of who comes and goes ----

void VexaNPProtocol::FlushLogs() {
    for (VexaLog* log : {&netFlow, &conDump, &inOut}) log->Flush();
}

// Names come from peers: their control characters must not make lines of their own.
void VexaNPProtocol::Log(const char* event, uint32_t address, int port, VexaText name,
                         const VexaNPDisconnectInfo* why) {
    if (!inOut.Enabled()) return;
    // A port below 0 means that there is no socket, as StartHost and StopHost pass it, and gives
    // the placeholder.
    std::string place = port < 0 ? "???.???.???.???:?????" : VexaNet::AddrPortToText(address, port);
    std::string line = text_Format("%s : %s \"%s\".", place.c_str(), event, text_Printable(name).c_str());
    if (why)
        line += text_Format(" [%d,%d,%d,%d,\"%s\",%d,\"%s\"]", why->side, why->code, why->number1, why->number2,
                            text_Printable(why->text).c_str(), why->secondCode, text_Printable(why->reason).c_str());
    inOut.Write(line);
}
