// A small gateway on this machine: answers whoever asks with the same lines. `Tick` does the work; the client's worker
// waits meanwhile.
#pragma once
#include "platform/socket.h"
#include "vexa/keys.h"
#include "vexa/text/scramble.h"
#include "vexa/wire/socket.h"

class TestGateway {
public:
    explicit TestGateway(std::string reply, int port = 0)   // 0: a free one
        : lines(std::move(reply)),
          socket_(
              VexaUdpSocket::Open(VexaLib::Global(), {.address = ADDRESS_SELF, .firstPort = port, .lastPort = port})) {}
    ~TestGateway() { VexaUdpSocket::Close(&socket_); }
    int Port() const { return socket_ ? socket_->BoundPort() : 0; }   // 0: it was taken
    void Tick() {
        uint32_t address;
        int port;
        std::span<uint8_t> datagram;
        while (socket_->Receive(&address, &port, &datagram, true) == 0) {
            VexaScramble::Decode(datagram.data(), static_cast<int>(datagram.size()), VEXA_GATEWAY_KEY);
            requests.push_back(ByteReader(datagram).TextZ());
            std::string reply = lines;
            VexaScramble::Encode(reply.data(), static_cast<int>(reply.size()), VEXA_GATEWAY_KEY);
            if (!lines.empty())
                socket_->Send(address, port, {reinterpret_cast<const uint8_t*>(reply.data()), reply.size()}, true);
        }
    }

    std::string lines;   // "VAR LOBBYNAME \"Test lobby\"\r\n"; without any it stays silent
    std::vector<std::string> requests;

private:
    VexaUdpSocket* socket_;
};
