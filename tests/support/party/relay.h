// A bad line between a party's guests and its host: it loses datagrams in both directions, doubles some, and delivers
// all of them late and none at the same time as another.
//
//     Relay relay(party);
//     party.Join("Vic");
#pragma once
#include "core/bytes/bytes.h"
#include "support/party/party.h"
#include <random>

class Relay {
public:
    explicit Relay(Party& party);   // once its host runs; whoever joins from now on comes this way
    ~Relay();
    Relay(const Relay&) = delete;
    Relay& operator=(const Relay&) = delete;

    void Forge(std::span<const uint8_t> datagram) const;   // to the host, in the name of each who came this way

    int loss = 10, doubled = 5;   // percent, in each direction
    int delay = 9, jitter = 3;    // ticks of 16 ms: 150 ms each way, and up to 48 ms more

private:
    struct Guest {
        int port;     // the guest's own
        int socket;   // what the host takes for them
    };
    struct Datagram {
        int due, socket, port;
        Bytes bytes;
    };
    void Tick();
    void Carry(int socket, int port, std::span<const uint8_t> bytes);
    const Guest& GuestAt(int port);

    int hostPort_, front_, now_ = 0;
    std::vector<Guest> guests_;
    std::vector<Datagram> underWay_;
    std::mt19937 dice_{1};
};
