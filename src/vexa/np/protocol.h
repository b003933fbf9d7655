// A protocol instance: an identity on the shared socket, the session that this program hosts under it, and its
// connections. The game has one, the lobby client another.
//
// The owner sets identity, message tables, parameters and callbacks, then hosts (StartHost) or joins (a client
// connection, np/connection.h). Message handlers run inside Process(NP_DELIVER).
// The game itself does not call Connections, FindConnection, FindConnectionByMember, FindConnectionByIndex,
// FindConnectionByUser and DestroyConnectionsOfType.
#pragma once
#include "vexa/np/records.h"
#include "vexa/text/scramble.h"
#include "vexa/traffic/messages.h"
#include "vexa/wire/manager.h"
#include <unordered_map>
#include <vector>

struct VexaNPConnection;
struct VexaNPSession;
class VexaNPProtocol;

// Handlers and callbacks may destroy the connection that somebody below them on the stack works with. While one of
// these lives, destroyed connections keep their memory.
class VexaNPBusy {
public:
    explicit VexaNPBusy(VexaNPProtocol* protocol);
    ~VexaNPBusy() { --*count_; }
    VexaNPBusy(const VexaNPBusy&) = delete;
    VexaNPBusy& operator=(const VexaNPBusy&) = delete;

private:
    int* count_;
};

enum VexaNPType { NP_PEER = 1, NP_CLIENT = 2 };   // a connection's end: at the host, one for each peer; at the client

// The body gives zeros for fields beyond its end. A handler may disconnect or destroy the connection.
using VexaNPHandler = void (*)(VexaNPConnection* from, ByteReader& body);

// A table ends with a row without a name.
struct VexaNPMessageRow {
    int id;   // 0 to 255, as it travels
    const char* name;
    VexaNPHandler handler;
};

// What is told about the packets of one side; a whole datagram is told as it travels, with its type and scrambled.
// All may be left empty.
struct VexaNPEvents {
    using Datagram = std::span<const uint8_t>;
    std::function<void(uint32_t address, int port, uint8_t type, Datagram)> onReceived;   // when it is acted on
    std::function<void(uint32_t address, int port, uint8_t type, uint32_t sequence, Datagram)> onSent;
    std::function<void(VexaNPConnection*, uint32_t sequence, uint32_t acknowledged, Datagram)> onData;
    std::function<void(VexaNPConnection*, uint8_t id, Datagram body)> onMessage;   // just before its handler
    std::function<void(VexaNPConnection*, uint8_t id, Datagram body)> onUnknown;   // it has none
    std::function<void(VexaNPConnection*)> onAckSent, onAckReceived;               // packets were lost
};

class VexaNPProtocol final : public VexaNPInstance {
public:
    static VexaNPProtocol* Create(VexaNPManager* manager);
    static void Destroy(VexaNPProtocol** protocol);   // with its connections; not from its own callbacks

    // ---- Set by the owner ----

    VexaNPIdentity identity;
    const VexaNPMessageRow *clientTable = nullptr, *hostTable = nullptr;   // what clients and hosts receive
    void EnableMessageTables(bool on);                                     // after each change of the two
    size_t messageMost =
        NP_MESSAGE_MOST;   // bytes of one in several packets; a longer one is dropped. Set before the first connection
    VexaNPParams hostParams = NP_DEFAULT_PARAMS, clientParams = NP_DEFAULT_PARAMS;

    bool quiet = false;             // sends nothing
    bool deaf = false;              // hears nothing
    bool enumerationDeaf = false;   // cannot be found
    bool locked = false;            // takes no new peers

    VexaNPSessionInfo session;   // what it advertises
    std::string password;
    bool publishLocale = false;

    VexaNPEvents hostEvents, clientEvents;
    std::function<void()> onHostStarted, onHostStopped;
    std::function<int(VexaNPConnection*)> onPeerJoining;   // negative refuses, with the connection's failure fields
    std::function<void(uint32_t address, int failure, int failureNumber)> onPeerRefused;
    std::function<int(VexaNPConnection*)> onPeerAdded;    // negative removes it again
    std::function<void(VexaNPConnection*)> onPeerHeard;   // its first data packet: it is where its request said
    std::function<void(VexaNPConnection*)> onPeerRemoved;
    std::function<void(uint32_t address, int port, VexaNPEvents::Datagram)> onEnumRequest, onEnumReply;

    VexaFifo& QueueOf(VexaNPType type) { return sides_[type == NP_PEER].queue; }   // received, until NP_DELIVER

    VexaLog netFlow, conDump, inOut;   // "_netflow.txt", "_condump.txt", "_inout.txt"; off until enabled

    // ---- Hosting ----

    int StartHost();
    void StopHost();   // ends all connections
    bool IsHosting() const { return hosting_; }
    uint32_t HostingTime() const;   // milliseconds; when it does not host, of the last time it did
    void NewInstanceId();

    // ---- Connections ----

    const std::vector<VexaNPConnection*>& Connections() const { return connections_; }   // in the order they were made
    VexaNPConnection* FindConnection(VexaNPType type, uint32_t address, int port) const;   // one that was heard first
    VexaNPConnection* FindConnectionById(int32_t id) const;
    VexaNPConnection* FindConnectionByMember(VexaNPType type, int32_t member) const;
    VexaNPConnection* FindConnectionByIndex(VexaNPType type, int index) const;
    VexaNPConnection* FindConnectionByUser(VexaNPType type, size_t word, const void* value) const;
    void DestroyConnectionsOfType(VexaNPType type);
    bool HasPeerInRange(uint32_t low, uint32_t high) const override;

    void Process(int steps) override;   // a sum of VexaNPStep
    void FlushLogs() override;

    // ---- For the library ----

    VexaNPManager* Manager() const { return manager_; }
    void KnowPeer(VexaNPConnection* peer);   // its address is set: packets from there are its own
    VexaNPEvents& Events(VexaNPType type) { return type == NP_PEER ? hostEvents : clientEvents; }
    VexaNPHandler HandlerFor(VexaNPType type, uint8_t message) const { return handlers_[type == NP_PEER][message]; }
    bool Dispatch(VexaNPDatagram& datagram) override;
    static Bytes AsReceived(uint8_t type, std::span<const uint8_t> body);   // undoes the manager's unscrambling
    void End() override;

    // Builds a datagram: type and what follows, then Send.
    ByteWriter& Begin(uint8_t type);
    int Send(VexaNPType side, uint32_t address, int port, uint32_t sequence = 0);
    void Log(const char* event, uint32_t address, int port, VexaText name, const VexaNPDisconnectInfo* why = nullptr);

    explicit VexaNPProtocol(VexaNPManager* manager);
    ~VexaNPProtocol() override;
    int busy = 0;   // VexaNPBusy

private:
    friend struct VexaNPConnection;
    static uint64_t Place(uint32_t address, int port) { return uint64_t{address} << 16 | static_cast<uint16_t>(port); }
    std::vector<VexaNPConnection*> PeersAt(uint32_t address, int port) const {
        std::vector<VexaNPConnection*> peers;
        for (auto [at, last] = peers_.equal_range(Place(address, port)); at != last; ++at) peers.push_back(at->second);
        return peers;
    }
    void Add(VexaNPConnection* connection);
    void Remove(VexaNPConnection* connection);   // its memory goes with the next Process
    void Bury();
    void DestroyAll(const VexaNPDisconnectInfo& why, int type = 0);
    void ProcessDeferred(VexaNPType type);
    bool Defer(VexaNPDatagram& datagram);

    bool OnEnumRequest(const VexaNPDatagram& datagram);
    bool MayAnswer(const VexaNPDatagram& request);
    bool OnEnumReply(VexaNPDatagram& datagram);
    bool OnConnectRequest(VexaNPDatagram& datagram);
    void MakeRoomForNewcomer();
    void OnFirstWord(VexaNPConnection* peer);
    void SendConnectRefusal(const VexaNPDatagram& request, const struct VexaNPConnectReply& why);
    bool OnConnectReply(VexaNPDatagram& datagram);
    bool OnPeerPacket(VexaNPDatagram& datagram);
    void SendEnumReply(const VexaNPDatagram& request, uint32_t connectionId, const VexaNPDestination& asked);

    VexaNPManager* manager_;
    std::array<std::array<VexaNPHandler, 256>, 2> handlers_{};   // of clients, of hosts
    bool hosting_ = false, localeKnown_ = false;
    uint32_t hostStart_ = 0, lastHosting_ = 0;

    std::vector<VexaNPConnection*> connections_, ended_;
    std::unordered_multimap<uint64_t, VexaNPConnection*> peers_;   // by place; several, while a newcomer is not heard
    int32_t lastConnectionId_ = 0;
    std::unordered_map<uint32_t, int64_t> answered_;   // bytes beyond the asked ones, by address, within a second ...
    uint32_t answeredSince_ = 0;                       // ... that began at this tick

    struct Side {
        VexaFifo queue;   // datagrams until the next NP_DELIVER
        bool delivering = false;
    } sides_[2];   // of clients, of hosts
    ByteWriter out_;
};
