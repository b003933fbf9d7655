// Round-trip times to a list of hosts. A worker sends echo requests and waits for the answers; the owner calls Poll
// every frame, which hands the results to its callback. Where the system lets nobody ping, every target ends as
// NO_SOCKET.
// The game itself does not call SameNameCount, RemoveTarget, FindTarget and PercentAnswered.
#pragma once
#include "core/bytes/bytes.h"
#include "core/text/names.h"
#include "platform/socket.h"
#include "vexa/memory.h"
#include "vexa/service/runtimes.h"
#include "vexa/system/thread.h"
#include <functional>
#include <list>
#include <map>

struct VexaPingEntry {
    enum States {
        ANSWERED = 0,
        RESOLVING = 1,
        SENDING = 2,
        WAITING = 3,
        UNKNOWN_HOST = -1,
        NO_SOCKET = -2,
        SEND_FAILED = -3,
        TIMED_OUT = -4,
    };
    std::string name;   // of the host, or a dotted address
    int32_t user = 0;   // the caller's, such as the row of a list
    std::atomic<int> state = RESOLVING;
    uint32_t address = 0;
    uint32_t roundTrip = 0;   // milliseconds; after a time-out, how long was waited

    // All entries of this name, itself too. Only the first is pinged, and its result goes to all.
    std::vector<VexaPingEntry*>* namesakes = nullptr;
    int sameNameIndex = 1;   // among them, from 1
    int SameNameCount() const { return namesakes->size() > 1 ? static_cast<int>(namesakes->size()) : 0; }
    bool IsPinged() const { return sameNameIndex == 1; }

    // The worker's.
    bool changed = false;
    uint16_t requests = 0;
    int attempts = 0;
    uint32_t sentAt = 0;
};

class VexaPingManager {
public:
    enum States { ENDED = 0, READY = 1, RUNNING = 2, DONE = 3, NO_THREAD = -1 };

    static VexaPingManager* Create(VexaLibContext* context) {
        return VexaNew<VexaPingManager>(context, "VexaPingManager");
    }
    static void Destroy(VexaPingManager** manager) { VexaDelete(manager); }

    int replyTimeout = 3000, sendInterval = 1;      // milliseconds
    int attempts = 2;                               // requests for each host
    std::function<void(VexaPingEntry*)> onChange;   // only from Start and Poll

    // Changing the list cancels what is running.
    VexaPingEntry* AddTarget(VexaText name, int32_t user);
    void RemoveTarget(VexaPingEntry** entry);
    void RemoveAll();
    VexaPingEntry* FindTarget(VexaText name);   // in any letter case
    // While it runs, an entry's address and round trip are the worker's until its state is 0 or below.
    const std::list<VexaPingEntry>& Targets() const { return targets_; }

    int Start();   // 0, or -1 without a thread
    void Poll();   // at most every 100 ms
    void Cancel();
    int State() const { return state_; }
    int SetState(int to);   // -1: no such state
    VexaRunTimes times;
    int PercentAnswered() const;

    VexaPingManager() { icmp_Open(&socket_); }
    ~VexaPingManager();

private:
    void Tell(const std::vector<VexaPingEntry*>& entries);
    void Work();
    void Step(VexaPingEntry* entry);
    void Send(VexaPingEntry* entry);
    void Receive();
    void Finish(VexaPingEntry* entry, int result, uint32_t roundTrip);
    bool IsPending();

    IcmpSocket socket_;
    int state_ = READY;
    uint32_t lastPoll_ = 0, lastSend_ = 0;
    std::list<VexaPingEntry> targets_;
    std::map<std::string, std::vector<VexaPingEntry*>, NameOrder> names_;
    int changes_ = 0;   // of the list: a callback may make some
    VexaMutex results_;
    VexaThread worker_;   // last: ends before what it uses
};

namespace VexaNet {

uint16_t InetChecksum(std::span<const uint8_t> bytes);   // of the internet's own protocols
Bytes BuildEcho(uint16_t sequence);                      // an echo request of 32 bytes

}   // namespace VexaNet
