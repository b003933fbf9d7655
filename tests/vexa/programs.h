// Two programs on a network for the tests of the protocol. Everything stays on this machine's loopback addresses.
#pragma once
#include "platform/socket.h"
#include "platform/system/timer.h"
#include "vexa/np/connection.h"
#include "vexa/np/enumerator.h"
#include <chrono>
#include <csignal>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>

// What each message handler of these tests notes at its connection's user pointer.
struct Inbox {
    std::vector<std::pair<int, Bytes>> messages;   // number, body
    // Counts on even after a wrong number, so it tells how many counted messages came, while
    // inOrder tells whether they were the right ones.
    uint32_t next = 0;                             // of the counted ones
    bool inOrder = true;
};

// Numbers start at 1 because a row with number 0 and no handler ends the table.
inline constexpr int TEXT_MESSAGE = 1, COUNTED_MESSAGE = 2, EMPTY_MESSAGE = 3;

// Needs the user pointer to be set: Join does it for clients, onPeerAdded for the host's peers.
inline Inbox* InboxOf(VexaNPConnection* connection) { return static_cast<Inbox*>(connection->user); }
// The handler is not told the message number, so each number gets its own instance of the
// template.
template <int MESSAGE> void Note(VexaNPConnection* from, ByteReader& body) {
    auto bytes = body.Take(body.Left());
    InboxOf(from)->messages.emplace_back(MESSAGE, Bytes(bytes.begin(), bytes.end()));
}
inline void Count(VexaNPConnection* from, ByteReader& body) {
    Inbox* inbox = InboxOf(from);
    // The &= makes a failure stick: if 5 comes while 4 is expected, later messages in the right
    // order cannot hide it. After the four bytes of the number, 28 of the 32 must be left.
    inbox->inOrder &= body.U32() == inbox->next++ && body.Left() == 28 && !body.Failed();
}
inline constexpr VexaNPMessageRow MESSAGES[] = {{TEXT_MESSAGE, "", Note<TEXT_MESSAGE>},
                                                {COUNTED_MESSAGE, "", Count},
                                                {EMPTY_MESSAGE, "", Note<EMPTY_MESSAGE>},
                                                {0, nullptr, nullptr}};

// A message of 32 bytes with its number.
inline int SendCounted(VexaNPConnection* to, uint32_t number) {
    // Low byte first, as Count reads it back: 5000 goes out as 88 13 00 00. The other 28 bytes are
    // zero.
    uint8_t body[32] = {static_cast<uint8_t>(number), static_cast<uint8_t>(number >> 8),
                        static_cast<uint8_t>(number >> 16), static_cast<uint8_t>(number >> 24)};
    return to->SendMessage(COUNTED_MESSAGE, body);
}

// One program's end of the network.
struct Program {
    explicit Program(bool socket = true) {
        manager->options.address = ADDRESS_ANY;   // a broadcast reaches only such sockets
        // Port 0 lets the system choose a free one, so programs can run side by side; Port() tells
        // which it became.
        manager->options.firstPort = manager->options.lastPort = 0;
        manager->options.sendBuffer = manager->options.receiveBuffer = 1 << 20;
        if (socket) manager->OpenSocket();
        protocol->identity.name = "TEST";
        protocol->identity.guid = VexaGuid::FromText("0123456789abcdef0123456789abcdef");
        protocol->identity.versions = {"1", "one", ""};
        protocol->clientTable = protocol->hostTable = MESSAGES;
        protocol->EnableMessageTables(true);
        protocol->session.name = "A game";
        // Peers write into the same inbox as this program's own clients. A test that replaces this
        // callback has to set the user pointer itself if its peers receive messages.
        protocol->onPeerAdded = [this](VexaNPConnection* peer) {
            peer->user = &inbox;
            return 0;
        };
    }
    // The inbox is a member and outlives this body, so handlers called during the destruction can
    // still write to it.
    ~Program() { VexaNPManager::Destroy(&manager); }
    Program(const Program&) = delete;
    Program& operator=(const Program&) = delete;

    // Receiving comes first, so that what it brings can be answered in the same tick.
    void Tick() {
        manager->Process(NP_RECEIVE, 250);
        manager->Process(NP_EVERYTHING & ~NP_RECEIVE);
    }
    int Port() const { return manager->Socket()->BoundPort(); }
    VexaNPConnection* Peer(int index = 0) { return protocol->FindConnectionByIndex(NP_PEER, index); }

    // A client connection that joins whoever answers there.
    VexaNPConnection* Join(int port, uint32_t address = ADDRESS_SELF) {
        // Only prepares the search; the connection comes about in later ticks. A test can
        // therefore still change the client, for instance switch off connectOnFind, before
        // anything happens.
        VexaNPConnection* client = VexaNPConnection::Create(protocol, NP_CLIENT);
        client->SetName("Vic");
        client->user = &inbox;
        client->connectOnFind = true;
        client->enumerator->useTargets = true;
        client->enumerator->interval = 100;
        client->enumerator->AddTarget(address, port);
        client->enumerator->Start();
        client->retryInterval = 100;
        client->SetState(NP_ENUMERATING);
        return client;
    }

    // Declared before the protocol, which is created from it.
    VexaNPManager* manager = VexaNPManager::Create(VexaLib::Global());
    VexaNPProtocol* protocol = VexaNPProtocol::Create(manager);
    Inbox inbox;
};

// Runs the programs until the condition holds; false after 20 seconds.
template <typename Condition, typename... Programs> bool RunUntil(Condition condition, Programs&... programs) {
    // The condition is tested before the first tick and once per round, so it may do work of its
    // own, such as sending. Programs tick in the order given, and anything with a Tick() will do,
    // a BadLine too.
    for (uint32_t start = time_TickMs(); !condition();) {
        if (time_TickMs() - start > 20000) return false;
        (programs.Tick(), ...);
        std::this_thread::yield();
    }
    return true;
}

// A bad line in front of a host: loses datagrams, doubles some and brings some too late, in both directions.
class BadLine {
public:
    explicit BadLine(int hostPort) : hostPort_(hostPort) {
        socket_GetBound(front_, nullptr, &port_);
        for (int* s : {&front_, &back_}) {
            socket_SetReceiveBuffer(*s, 1 << 20);
            socket_SetSendBuffer(*s, 1 << 20);
        }
        // A fixed seed gives the same row of random numbers in each run, though the datagrams may
        // meet them in another order.
        random_.Init(1);
    }
    ~BadLine() {
        socket_Close(&front_);
        socket_Close(&back_);
    }
    int Port() const { return port_; }
    // Clients talk to the front socket, the host sees the back one. Answers go to the port that
    // was heard last, so the line serves one client at a time.
    void Tick() {
        uint8_t buffer[65536];
        uint32_t from;
        for (int length, port; (length = udp_Receive(front_, &from, &port, buffer, sizeof buffer)) >= 0;) {
            clientPort_ = port;
            Carry(back_, hostPort_, {buffer, buffer + length});
        }
        for (int length; (length = udp_Receive(back_, nullptr, nullptr, buffer, sizeof buffer)) >= 0;)
            Carry(front_, clientPort_, {buffer, buffer + length});
    }

    int loss = 30, doubled = 10, late = 10;   // percent

private:
    struct Datagram {
        int socket, port;
        Bytes bytes;
        int wait;   // datagrams that pass it
    };
    void Carry(int socket, int port, Bytes bytes) {
        // Waiting is counted in datagrams of either direction, not in time. With a wait of 3, two
        // later ones go ahead and the third call sends it before its own. When traffic stops, it
        // stays here.
        for (Datagram& waiting : late_)
            if (--waiting.wait == 0)
                udp_Send(waiting.socket, ADDRESS_SELF, waiting.port, waiting.bytes.data(),
                         static_cast<int>(waiting.bytes.size()));
        std::erase_if(late_, [](const Datagram& waiting) { return waiting.wait <= 0; });
        // Each copy draws its own fate. With the defaults about 30 of 100 copies are lost, 7 are
        // late and 63 go straight through.
        int copies = random_.Range(1, 100) <= doubled ? 2 : 1;
        for (; copies > 0; --copies) {
            if (random_.Range(1, 100) <= loss) continue;
            if (random_.Range(1, 100) <= late)
                late_.push_back({socket, port, bytes, random_.Range(1, 20)});
            else
                udp_Send(socket, ADDRESS_SELF, port, bytes.data(), static_cast<int>(bytes.size()));
        }
    }

    int hostPort_, clientPort_ = 0, port_ = 0;
    int front_ = udp_Open(ADDRESS_SELF, 0), back_ = udp_Open(ADDRESS_SELF, 0);
    VexaRand random_;
    std::vector<Datagram> late_;
};

// Runs a function in a process of its own.
class OtherProgram {
public:
    explicit OtherProgram(const std::function<bool()>& run) : id_(fork()) {
        // The child ends here with _exit, so it neither returns into the test nor runs the
        // parent's destructors. It works on a copy of the memory; only the exit code comes back.
        if (id_ == 0) _exit(run() ? 0 : 1);
    }
    ~OtherProgram() {
        if (id_ <= 0) return;
        kill(id_, SIGKILL);
        // Collects the killed child, which would otherwise remain as a zombie.
        waitpid(id_, nullptr, 0);
    }
    OtherProgram(const OtherProgram&) = delete;
    OtherProgram& operator=(const OtherProgram&) = delete;

    // Clearing id_ once the child is collected keeps the later calls and the destructor from
    // waiting for or killing a process number that is no longer ours.
    bool Ended() { return id_ == 0 || (waitpid(id_, &status_, WNOHANG) == id_ && (id_ = 0, true)); }
    // Waits for its end; false when it failed.
    bool Succeeded() {
        if (id_ > 0) waitpid(std::exchange(id_, 0), &status_, 0);
        // A child ended by a signal counts as failed, as it has no exit code.
        return WIFEXITED(status_) && WEXITSTATUS(status_) == 0;
    }

private:
    int status_ = 0;
    pid_t id_;
};
