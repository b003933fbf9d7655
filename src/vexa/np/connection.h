// A connection of a protocol: at the host one for each peer, made by the handshake; at a client the one that its owner
// creates, lets enumerate or connect, and sends with. docs/network.md tells how a message travels.
//
// A client's states: IDLE or ENUMERATING, CONNECTING, then CONNECTED or FAILED; from CONNECTED to DISCONNECTED.
// The game itself does not call HasUnacknowledged, SendName, Ping, SetSendHoldoff, Describe and FreeTransfers.
#pragma once
#include "vexa/data/samplers.h"
#include "vexa/np/protocol.h"
#include "vexa/traffic/arrivals.h"
#include "vexa/traffic/stream.h"
#include "vexa/traffic/transfer.h"

struct VexaNPEnumerator;

enum VexaNPState { NP_IDLE, NP_HOSTED, NP_ENUMERATING, NP_CONNECTING, NP_FAILED, NP_CONNECTED, NP_DISCONNECTED };

enum VexaNPFailure {
    NP_REFUSED = 1,   // without a reason
    NP_NO_ANSWER = 2,
    NP_OLD_SESSION = 3,   // the host began anew since it was found
    NP_WRONG_PASSWORD = 4,
    NP_NO_NAME = 5,
    NP_LOCKED = 6,
    NP_WRONG_VERSION = 7,
    NP_NO_MEMORY = 11,
    NP_REFUSED_BY_OWNER = 12,   // unless it names a code of its own
};

// A client that lost its host looks for it again, after waits that grow from step to step. Milliseconds.
struct VexaNPReconnect {
    bool on = false;
    int firstDelay = 0, window = 10000;
    int initialDelay = 0, step = 1000, minimum = 0, maximum = 60000;
    int delay = 0;   // the current one
    uint32_t nextAttempt = 0;
};

// A host behind an address translator is reached through a junction; all six are needed.
struct VexaNPJunction {
    uint32_t on = 0, code = 0, address = 0, port = 0, hostAddress = 0, hostPort = 0;
};

struct VexaNPConnection {
    // ---- Life ----

    static VexaNPConnection* Create(VexaNPProtocol* protocol, VexaNPType type);
    static void Destroy(VexaNPConnection** connection);

    int Connect(const VexaNPSession* session);   // 0 or -1; the outcome is a later state. None: ConnectDirect
    int ConnectDirect();                         // to the session that this protocol hosts; waits. 0: connected
    int Disconnect();                            // now; a peer goes with the next step. -1: not connected
    int BeginClose();   // tells the peer why (SetDisconnectInfo first) and takes no more messages
    int SetState(VexaNPState to);
    bool HasUnacknowledged() const { return queue_.Count() > 0; }   // messages that the peer may still lack
    int QueueLength() const { return queue_.Count(); }
    uint32_t Silence() const;   // milliseconds since the peer was heard

    // ---- Sending ----

    // Lifetimes of 0 keep a message until it is acknowledged; 1 tick means sent once and never again. Flags are
    // VexaNPMessageFlags; `slice` serves NP_TRANSFER. 0, or -1: not connected, or the queue is full.
    int SendMessage(uint8_t id, std::span<const uint8_t> body, uint32_t lifetimeTicks = 0, uint32_t lifetimeMs = 0,
                    int flags = 0, int slice = 1024);
    int SendName(int which);                   // 0 the name, 1 the second name
    int SendParams(bool own, uint32_t mask);   // this end's settings, or what it holds for the peer's
    int Ping();
    int SendHoldoff() const { return holdoff_; }   // ticks until the next flush
    void ClearSendHoldoff() { holdoff_ = 0; }
    void SetSendHoldoff(int ticks) { holdoff_ = ticks; }
    void ReloadSendHoldoff();   // to NP_SEND_HOLDOFF

    // ---- What the owner sets and reads ----

    int SetName(VexaText text);                                // -1: longer than 62 characters, and cut at 63
    std::string Describe() const;                              // "C#3 10.0.0.1:4096 [name]"
    void SetDisconnectInfo(const VexaNPDisconnectInfo& why);   // unless one is there
    int AddChunk(uint8_t kind, VexaText chunkName, std::span<const uint8_t> data);
    void DropChunks(uint8_t kind);
    void FreeTransfers() { transfers.Clear(); }

    VexaNPProtocol* protocol;
    VexaNPType type;
    int32_t id = 0;
    int32_t member = 0;   // the id of the host's end, at both ends
    VexaNPState state = NP_IDLE;
    bool connected = false, wasConnected = false;
    bool heard = false;     // a peer: it has sent data, so the accept reached it
    bool closing = false;   // takes messages and drops them
    bool removed = false;   // a peer that the next step destroys
    bool ended = false;     // destroyed; whoever still works with it lets go
    bool quiet = false, deaf = false;

    uint32_t address = 0;   // the peer's; 0: in this process
    int port = 0;
    uint32_t askedAddress = 0, askedPort = 0;           // as the client asked for the host
    uint32_t reflectedAddress = 0, reflectedPort = 0;   // this end as the peer sees it
    std::string name, secondName, password;             // a client's second name is the session's
    std::vector<VexaNPChunk> chunks;
    VexaNPParams own{}, peer{};   // this end's settings, and what is known of the other's

    void* user = nullptr;
    std::array<void*, 4> words{};                        // the owner's; FindConnectionByUser
    std::function<int(VexaNPConnection*)> onConnected;   // a client's; negative disconnects
    std::function<void(VexaNPConnection*)> onRemoved;

    int failure = 0, failureNumber = 0;   // why a client could not connect; a refusing onPeerJoining sets them
    std::string failureText;
    VexaNPDisconnectInfo why;   // why it ended

    int retryInterval = 2000, connectTimeout = 60000;   // milliseconds
    bool connectOnFind = false;
    VexaNPEnumerator* enumerator = nullptr;   // a client's
    VexaNPReconnect reconnect;
    VexaNPJunction junction;
    uint8_t netFlow = 0;
    int32_t drops = 0, reconnects = 0;
    VexaSampleRing sent{20}, received{20};   // bytes of data packets
    VexaNPTransfers transfers;
    VexaNPDSP stream;

    // ---- For the protocol ----

    bool IsHostSide() const { return type == NP_PEER; }
    uint8_t PacketType(VexaNPPacket kind) const {
        return static_cast<uint8_t>(kind | (IsHostSide() ? NP_TO_CLIENT : NP_TO_HOST));
    }
    void Process(int steps);

    void OnData(std::span<uint8_t> body);   // in the deferred pass
    void DeliverStored();                   // what waited behind a gap, and asks for what still lacks
    void HandleAck(ByteReader in);
    void OnPing(ByteReader in);
    void OnDisconnect(ByteReader in);

    bool IsRepeatOf(const struct VexaNPConnectRequest& request) const;
    void Take(const struct VexaNPConnectRequest& request, uint32_t fromAddress, int fromPort);
    void OnReply(const struct VexaNPConnectReply& reply, uint32_t fromAddress, int fromPort);
    void SendConnectAccept();
    uint32_t OwnKey() const { return ownKey_; }

    VexaNPConnection(VexaNPProtocol* protocol, VexaNPType type);
    ~VexaNPConnection();

private:
    // Changing state (connection.cpp)
    int Establish();
    void Close();
    void MakeSessionKey();
    void ProcessTimeouts(uint32_t now);
    bool IsSilent(uint32_t now);
    void TryAgain(uint32_t now);
    void OnParamUpdate(ByteReader in);
    void OnNameUpdate(ByteReader in);
    void OnDisconnectInfo(ByteReader in, int side);
    int SendInternal(uint8_t message, std::span<const uint8_t> body, int flags = 0);
    int SendDisconnect();
    int SendPing(bool wantsReply, uint32_t tick);
    int SendConnectRequest();

    // Reliable delivery (delivery.cpp)
    bool QueueMessage(const VexaNPPacketChunk& message, int flags, uint32_t lifetimeTicks, uint32_t lifetimeMs);
    void SendStep(uint32_t now);
    void Flush(uint32_t now);
    int SendData(uint32_t sequence);
    void EarnResends(int bytes);
    void SendAgain(uint32_t sequence);
    void SendAck(uint32_t now);
    void CheckResend(uint32_t now);
    void ReceiveData(std::span<uint8_t> body);
    void DeliverChunk(const VexaNPPacketChunk& message);
    void DeliverInternal(const VexaNPPacketChunk& message);

    uint32_t ownKey_ = 0, peerKey_ = 0;   // each packet carries the key of the end that receives it
    uint32_t peerId_ = 0;                 // at the host: the client's id for its end
    uint32_t hostKey_ = 0;                // of the session being joined
    bool sendPassword_ = false;
    std::string ownText_;   // and each end scrambles its chunks with a text of its own
    VexaScrambleKey ownScrambler_, peerScrambler_;

    VexaNPSendQueue queue_;
    VexaNPArrivals arrivals_;
    bool forcePacket_ = false;   // the next flush sends one, and with it an acknowledgement
    bool ackDue_ = false;        // a packet came ahead of its turn
    int mayResend_ = 0;          // bytes that acks may still ask for
    uint32_t resentTo_ = 0;      // in this round
    uint32_t steps_ = 0;         // of sending
    int holdoff_ = 0;            // ticks until the next flush

    uint32_t connectStart_ = 0, lastRequest_ = 0;   // ticks
    uint32_t lastHeard_ = 0, lastFlush_ = 0, lastData_ = 0, lastAck_ = 0;
};
