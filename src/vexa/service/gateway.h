// Asks the online service's gateway where its lobby is: a worker sends one small datagram again and again until an
// answer comes. The owner sets host, port and request, starts it, looks at State() every frame, and reads the lines
// once that is DONE. tests/support/online/gateway.h has a small gateway to try it with.
#pragma once
#include "vexa/data/samplers.h"
#include "vexa/service/runtimes.h"
#include "vexa/system/thread.h"
#include "vexa/wire/socket.h"

class VexaGateManager {
public:
    enum States {
        ENDED = 0,
        READY = 1,
        RUNNING = 2,   // also after the time-out, until the owner stops it: that has a deadline of its own
        DONE = 3,
        NO_HOST = -3,   // these three stay until the manager is made anew
        NO_PORT = -4,
        NO_REQUEST = -5,
        NO_SOCKET = -6,
    };

    static VexaGateManager* Create(VexaLibContext* context) {
        return VexaNew<VexaGateManager>(context, "VexaGateManager", context);
    }
    static void Destroy(VexaGateManager** manager) { VexaDelete(manager); }   // may wait for a name to be looked up

    std::string host = "127.0.0.1";   // "255.255.255.255" asks everyone, and takes anyone's answer
    int port = 7597;
    std::string request;
    int resendInterval = 3000, timeout = 30000;   // milliseconds
    VexaUdpOptions local{.firstPort = 49152, .portStep = 1, .randomStart = true};
    VexaRateSample *receiveRate = nullptr, *sendRate = nullptr;

    int Start();   // 0 or -1; the state says why
    void Stop();
    bool TryStop();   // without waiting; true: it has ended, and may be destroyed at once
    int State() const { return state_; }
    int SetState(int to);   // ends the worker; RUNNING opens the socket. -1: no such state, or one that stays
    VexaRunTimes times;
    uint32_t BoundAddress() const { return boundAddress_; }   // of the last socket; 0 for the port: there was none
    int BoundPort() const { return boundPort_; }

    // How many words the next line has; 0 for an empty one and for comments ("//"); -1 at the end. Quotes group.
    int NextLine(std::vector<std::string>* words);
    void Rewind() { read_ = 0; }
    const std::string& Reply() const { return reply_; }

    explicit VexaGateManager(VexaLibContext* context) : context_(context) {}
    ~VexaGateManager() { Stop(); }

private:
    int Enter(int to);
    void Work();
    bool Receive(uint32_t from);

    VexaLibContext* context_;
    std::atomic<int> state_ = READY;
    VexaUdpSocket* socket_ = nullptr;   // the worker's while it runs, and so is the reply
    uint32_t boundAddress_ = 0;
    int boundPort_ = 0;
    std::string reply_;
    size_t read_ = 0;
    VexaThread worker_;   // last: ends before what it uses
};
