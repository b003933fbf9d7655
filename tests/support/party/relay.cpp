#include "support/party/relay.h"
#include "platform/socket.h"
#include <algorithm>

static int Open(int* port) {
    int socket = udp_Open(ADDRESS_SELF, 0);
    socket_GetBound(socket, nullptr, port);
    socket_SetReceiveBuffer(socket, 1 << 20);
    socket_SetSendBuffer(socket, 1 << 20);
    return socket;
}

Relay::Relay(Party& party) : hostPort_(party.port), front_(Open(&party.port)) {
    party.onTick = [this, before = party.onTick] {
        if (before) before();
        Tick();
    };
}

Relay::~Relay() {
    socket_Close(&front_);
    for (Guest& guest : guests_) socket_Close(&guest.socket);
}

const Relay::Guest& Relay::GuestAt(int port) {
    auto known = std::ranges::find(guests_, port, &Guest::port);
    if (known != guests_.end()) return *known;
    int own = 0;
    return guests_.emplace_back(Guest{port, Open(&own)});
}

void Relay::Forge(std::span<const uint8_t> datagram) const {
    for (const Guest& guest : guests_)
        udp_Send(guest.socket, ADDRESS_SELF, hostPort_, datagram.data(), static_cast<int>(datagram.size()));
}

void Relay::Carry(int socket, int port, std::span<const uint8_t> bytes) {
    auto percent = [this] { return static_cast<int>(dice_() % 100); };
    for (int copies = percent() < doubled ? 2 : 1; copies > 0; --copies) {
        if (percent() < loss) continue;
        int wait = delay + static_cast<int>(dice_() % static_cast<unsigned>(jitter + 1));
        underWay_.push_back({now_ + wait, socket, port, Bytes(bytes.begin(), bytes.end())});
    }
}

void Relay::Tick() {
    ++now_;
    uint8_t buffer[65536];
    auto read = [&](int socket, auto carry) {
        int port = 0;
        for (int length; (length = udp_Receive(socket, nullptr, &port, buffer, sizeof buffer)) >= 0;)
            carry(port, std::span<const uint8_t>(buffer, static_cast<size_t>(length)));
    };
    read(front_, [this](int port, auto bytes) { Carry(GuestAt(port).socket, hostPort_, bytes); });
    for (size_t i = 0; i < guests_.size(); ++i)
        read(guests_[i].socket, [this, i](int, auto bytes) { Carry(front_, guests_[i].port, bytes); });
    for (const Datagram& one : underWay_)
        if (one.due <= now_)
            udp_Send(one.socket, ADDRESS_SELF, one.port, one.bytes.data(), static_cast<int>(one.bytes.size()));
    std::erase_if(underWay_, [this](const Datagram& one) { return one.due <= now_; });
}
