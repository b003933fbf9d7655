// One UDP socket and the protocol instances that share it: the game's and the lobby's. The owner calls
// Process(NP_RECEIVE, budget) once a tick; it reads what is waiting and offers each datagram to the instances in turn.
// What is sent to address 0 comes back to this process without the network: a host's own player takes that road.
// Everything runs on the thread that calls it.
// The game itself does not call SetSocketOption3, SetSocketOption4, SetReceiveBuffer, LargestPass, CutPasses,
// FindProtocol and HasPeerInRange.
#pragma once
#include "vexa/data/fifo.h"
#include "vexa/files/log.h"
#include "vexa/system/random.h"
#include "vexa/wire/packet.h"
#include "vexa/wire/socket.h"
#include <functional>

// Steps of a tick. The game's server tick takes 25 early and 737 last, its client tick 26 and 738.
enum VexaNPStep {
    NP_HOST_SIDE = 0x001,     // which connections: those of peers that joined this host
    NP_CLIENT_SIDE = 0x002,   // and those to a host
    NP_RECEIVE = 0x004,       // the manager's: read the socket
    NP_DELIVER = 0x008,       // act on what was received; message handlers run here
    NP_COUNT_HOLDOFF = 0x010,
    NP_SEND = 0x020,
    NP_TIMEOUTS = 0x040,
    NP_COUNT_TICK = 0x080,   // for the lifetimes of messages
    NP_FREE_EXPIRED = 0x100,
    NP_RELOAD_HOLDOFF = 0x200,
    NP_EVERYTHING = -1,
};

class VexaNPManager;

// A protocol as its manager sees it; np/protocol.h is the one there is.
class VexaNPInstance {
public:
    virtual ~VexaNPInstance() = default;
    virtual bool Dispatch(VexaNPDatagram& datagram) = 0;   // true: it was meant for this one
    virtual void Process(int steps) = 0;
    virtual bool HasPeerInRange(uint32_t low, uint32_t high) const = 0;   // in host order
    virtual void FlushLogs() = 0;
    virtual void End() = 0;   // destroys the instance

    int32_t id = 0;
    bool answersJunction = false;   // a client behind an address translator asks a junction to have us open the way
    uint32_t instanceId = 0;        // by which the junction names this one
};

enum class VexaNPDrop { ALL_LOST = 1, LOST = 2, BAD_FRAME = 3, NOBODYS = 4 };   // the first two are simulated

class VexaNPManager {
public:
    using Datagram = std::span<const uint8_t>;

    static VexaNPManager* Create(VexaLibContext* context);
    static void Destroy(VexaNPManager** manager);   // with all its instances

    VexaUdpOptions options;              // of the socket to open
    int receiveLoss = 0, sendLoss = 0;   // percent, simulated
    VexaFifo loopBack;                   // how much may wait on the way from this process to itself
    VexaLog netLog;                      // "_netlog.txt"
    VexaRateSample *receiveRate = nullptr, *sendRate = nullptr;

    std::function<void(uint32_t address, int port, Datagram)> onRaw;      // as it came from the network
    std::function<void(uint32_t address, int port, Datagram)> onFramed;   // its frame holds
    std::function<void(uint32_t address, int port, Datagram)> onJunction;
    std::function<void(VexaNPInstance*, uint32_t address, int port, Datagram)> onTaken;
    std::function<void(uint32_t address, int port, Datagram, VexaNPDrop)> onDropped;

    int OpenSocket();   // 0, or -1: no port is free
    void CloseSocket() { VexaUdpSocket::Close(&socket_); }
    const VexaUdpSocket* Socket() const { return socket_; }
    void DrainSocket();                 // what is waiting there is lost
    int SetSendBufferSize(int bytes);   // now, and for sockets to come
    int SetRecvBufferSize(int bytes);
    int SetSocketOption3(int bytes);   // the same for the longest frame to send ...
    int SetSocketOption4(int bytes);   // ... and to receive
    int SetReceiveBuffer(int bytes);   // only shorter datagrams are taken; below 1 nothing is read

    // 0 or -1. Lost by simulation counts as sent.
    int SendRaw(uint32_t address, int port, Datagram datagram, bool framed = true);
    void Process(int steps, int budget = -1);   // milliseconds for NP_RECEIVE; negative: until nothing is waiting
    int LargestPass() const { return largestPass_; }   // bytes
    int CutPasses() const { return cutPasses_; }       // ended by the budget

    void Add(VexaNPInstance* instance);   // gives it its id
    void Remove(VexaNPInstance* instance);
    VexaNPInstance* FindProtocol(int32_t id) const;
    bool HasPeerInRange(uint32_t a, uint32_t b) const;
    void FlushLogs();
    VexaLibContext* Context() const { return context_; }

    static uint32_t RandomKey();   // never 0; nobody can guess it

    explicit VexaNPManager(VexaLibContext* context);
    ~VexaNPManager();

private:
    int ReadOne(uint32_t* address, int* port, std::span<uint8_t>* datagram);
    bool IsLost(int percent);
    void Dispatch(uint32_t address, int port, std::span<uint8_t> datagram);
    void AnswerJunction(Datagram request);
    void Receive(int budget);

    VexaLibContext* context_;
    VexaUdpSocket* socket_ = nullptr;
    Bytes loopBackBuffer_;
    std::vector<VexaNPInstance*> instances_;
    VexaRand random_;
    size_t receiveBuffer_ = 65536;   // bytes
    int32_t lastId_ = 0;
    int largestPass_ = 0, cutPasses_ = 0;
};
