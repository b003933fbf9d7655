/*
 * Wraps the system's IPv4 sockets for UDP, TCP and ICMP echo, and looks up host addresses. Sockets
 * are plain integer handles opened so that calls return at once, and results are a handle, a count
 * or a SOCKET_ code. Open and Bind create sockets, Failure turns errno into a code, and Place and
 * Unpack translate addresses. ICMP sends and receives through the UDP functions and adjusts the
 * packets. Addresses stay in network byte order throughout, while ports are in the machine's order
 * outside Place and Unpack.
 */
#include "platform/socket.h"
#include <algorithm>
#include <arpa/inet.h>
#include <cerrno>
#include <climits>
#include <cstring>
#include <ctime>
#include <ifaddrs.h>
#include <net/if.h>
#include <netdb.h>
#include <netinet/in.h>
#include <netinet/ip_icmp.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

// The port is cut to 16 bits here, so a caller that must refuse larger numbers checks before.
static sockaddr_in Place(uint32_t address, int port) {
    sockaddr_in place{};
    place.sin_family = AF_INET;
    place.sin_addr.s_addr = address;
    place.sin_port = htons(static_cast<uint16_t>(port));
    return place;
}

// Either pointer may be null when the caller does not want that part.
static void Unpack(const sockaddr_in& place, uint32_t* address, int* port) {
    if (address) *address = place.sin_addr.s_addr;
    if (port) *port = ntohs(place.sin_port);
}

// ENOBUFS is a full queue of the network card.
static int Failure() {
    // Reads errno, so it must be called straight after the call that failed. EINPROGRESS comes
    // from a connect that is still under way.
    return errno == EAGAIN || errno == EWOULDBLOCK || errno == ENOBUFS || errno == EINPROGRESS ? SOCKET_NOTHING
                                                                                               : SOCKET_FAILED;
}

// Non-blocking, so that no send or receive holds up the caller; close-on-exec, so that programs
// started from this one do not inherit the socket.
static int Open(int type, int protocol) { return socket(AF_INET, type | SOCK_NONBLOCK | SOCK_CLOEXEC, protocol); }

// Takes over the handle: it returns it bound, or closes it and returns a code, so callers need no
// clean-up. Port 0 lets the system choose, and socket_GetBound then tells which.
static int Bind(int handle, uint32_t address, int port) {
    sockaddr_in place = Place(address, port);
    // Without the range check, 65616 would be cut to 16 bits and bind port 80.
    if (port >= 0 && port <= 65535 && bind(handle, reinterpret_cast<sockaddr*>(&place), sizeof place) == 0)
        return handle;
    // Settled before close, which may change errno. The range is tested again because bind was not
    // called for a bad port and errno would be an old one.
    int result = port >= 0 && port <= 65535 && errno == EADDRINUSE ? SOCKET_PORT_TAKEN : SOCKET_FAILED;
    close(handle);
    return result;
}

void socket_Close(int* handle) {
    // The handle is reset afterwards, so closing twice does nothing and cannot hit a newer socket
    // that was given the same number.
    if (*handle >= 0) close(*handle);
    *handle = SOCKET_FAILED;
}

bool socket_GetBound(int handle, uint32_t* address, int* port) {
    sockaddr_in place{};
    socklen_t size = sizeof place;
    if (getsockname(handle, reinterpret_cast<sockaddr*>(&place), &size) != 0) return false;
    Unpack(place, address, port);
    return true;
}

// The system keeps its own notes in the buffer and reports twice the size for them.
static int SetBuffer(int handle, int option, int bytes) {
    int granted = 0;
    socklen_t size = sizeof granted;
    // The system may grant another size than asked, so the real one is read back. If 65536 is
    // granted in full, it reports 131072 and the caller gets 65536.
    if (setsockopt(handle, SOL_SOCKET, option, &bytes, sizeof bytes) != 0 ||
        getsockopt(handle, SOL_SOCKET, option, &granted, &size) != 0)
        return SOCKET_FAILED;
    return granted / 2;
}

int socket_SetSendBuffer(int handle, int bytes) { return SetBuffer(handle, SO_SNDBUF, bytes); }
int socket_SetReceiveBuffer(int handle, int bytes) { return SetBuffer(handle, SO_RCVBUF, bytes); }

// ---- UDP ----

int udp_Open(uint32_t address, int port) {
    int handle = Open(SOCK_DGRAM, IPPROTO_UDP), on = 1;
    if (handle < 0) return SOCKET_FAILED;
    // Without this option the system refuses to send to broadcast addresses. A failure is ignored,
    // as other sending still works.
    setsockopt(handle, SOL_SOCKET, SO_BROADCAST, &on, sizeof on);
    return Bind(handle, address, port);
}

// The broadcast address of every network that this machine is on. A search for games sends to many ports in a row,
// so the answer is kept for a second.
static const std::vector<uint32_t>& Networks() {
    // One list per thread, so no lock is needed. The returned reference shows new contents after
    // this thread's next refresh.
    static thread_local std::vector<uint32_t> networks;
    static thread_local time_t asked = 0;
    timespec now;
    clock_gettime(CLOCK_MONOTONIC, &now);
    // The stored second is one higher than the clock's, so 0 means never asked even in the clock's
    // first second. The list is renewed when the second changes: one made at 10.9 is replaced at
    // 11.0.
    if (asked == now.tv_sec + 1) return networks;
    asked = now.tv_sec + 1;
    networks.clear();
    ifaddrs* list = nullptr;
    // After a failure the pointer's content is not defined; null makes the loop find nothing.
    if (getifaddrs(&list) != 0) list = nullptr;
    for (const ifaddrs* i = list; i; i = i->ifa_next) {
        constexpr unsigned WANTED = IFF_UP | IFF_RUNNING | IFF_BROADCAST;
        // All three flags must be set. The broadcast field shares its place with the partner's
        // address of a point-to-point link, so it counts only with IFF_BROADCAST.
        if (!i->ifa_addr || i->ifa_addr->sa_family != AF_INET || (i->ifa_flags & WANTED) != WANTED || !i->ifa_broadaddr)
            continue;
        uint32_t address = reinterpret_cast<const sockaddr_in*>(i->ifa_broadaddr)->sin_addr.s_addr;
        // Two addresses on the same network share a broadcast address; without this check each
        // packet would go out twice there.
        if (std::find(networks.begin(), networks.end(), address) == networks.end()) networks.push_back(address);
    }
    freeifaddrs(list);
    // On no network at all, the machine's own broadcast address still reaches its programs.
    if (networks.empty()) networks.push_back(htonl(0x7FFFFFFF));
    return networks;
}

int udp_Send(int handle, uint32_t address, int port, const void* data, int length) {
    if (address == ADDRESS_BROADCAST) {
        int best = INT_MIN;   // one network is enough
        // Sends to each network in turn and keeps the highest result, so one success, 0, outweighs
        // failures elsewhere.
        for (uint32_t network : Networks()) best = std::max(best, udp_Send(handle, network, port, data, length));
        return best;
    }
    sockaddr_in place = Place(address, port);
    ssize_t sent;
    do
        sent = sendto(handle, data, static_cast<size_t>(length), MSG_NOSIGNAL, reinterpret_cast<sockaddr*>(&place),
                      sizeof place);
    while (sent < 0 && errno == EINTR);
    // Success is 0 and not a byte count, since a datagram is sent whole or not at all.
    return sent < 0 ? Failure() : 0;
}

int udp_Receive(int handle, uint32_t* address, int* port, void* buffer, int capacity) {
    sockaddr_in place{};
    iovec part{buffer, static_cast<size_t>(capacity)};
    // recvmsg reports through msg_flags whether the datagram was longer than the buffer; a plain
    // byte count would not show it.
    msghdr message{};
    message.msg_name = &place;
    message.msg_namelen = sizeof place;
    message.msg_iov = &part;
    message.msg_iovlen = 1;
    ssize_t got;
    do got = recvmsg(handle, &message, 0);
    while (got < 0 && errno == EINTR);
    if (got < 0) return Failure();
    Unpack(place, address, port);
    // When cut, the buffer holds the beginning, the sender is filled in and the rest is lost. A
    // result of 0 is an empty datagram, not an end.
    return message.msg_flags & MSG_TRUNC ? static_cast<int>(SOCKET_CUT) : static_cast<int>(got);
}

int udp_OpenTo(uint32_t address, int port) {
    int handle = Open(SOCK_DGRAM, IPPROTO_UDP);
    sockaddr_in place = Place(address, port);
    // Connecting a UDP socket sends nothing. It fixes the partner, so that the system reports a
    // refusal from there to this socket, where udp_IsRefused finds it.
    if (handle >= 0 && connect(handle, reinterpret_cast<sockaddr*>(&place), sizeof place) != 0) socket_Close(&handle);
    return handle >= 0 ? handle : static_cast<int>(SOCKET_FAILED);
}

static int TakeError(int handle) {
    int error = 0;
    socklen_t size = sizeof error;
    // Reading SO_ERROR also clears it, so each error is reported once.
    return getsockopt(handle, SOL_SOCKET, SO_ERROR, &error, &size) == 0 ? error : errno;
}

bool udp_IsRefused(int handle) { return TakeError(handle) == ECONNREFUSED; }

// ---- TCP ----

int tcp_Listen(uint32_t address, int port, int backlog) {
    int handle = Open(SOCK_STREAM, IPPROTO_TCP), on = 1;
    if (handle < 0) return SOCKET_FAILED;
    // Only so that a port is free again at once after its last program ended; two listeners still exclude each other.
    setsockopt(handle, SOL_SOCKET, SO_REUSEADDR, &on, sizeof on);
    handle = Bind(handle, address, port);
    // With SO_REUSEADDR two sockets may both bind a port as long as neither listens, so a taken
    // port can first show here.
    if (handle >= 0 && listen(handle, backlog) != 0) {
        int result = errno == EADDRINUSE ? SOCKET_PORT_TAKEN : SOCKET_FAILED;
        close(handle);
        return result;
    }
    return handle;
}

int tcp_Accept(int listener, uint32_t* address, int* port) {
    sockaddr_in place{};
    socklen_t size = sizeof place;
    // On Linux an accepted socket does not inherit the listener's flags, so they are given again.
    int handle = accept4(listener, reinterpret_cast<sockaddr*>(&place), &size, SOCK_NONBLOCK | SOCK_CLOEXEC);
    // A client that gave up before it was accepted, or a signal, says nothing against the
    // listener; the caller just tries again later.
    if (handle < 0) return errno == ECONNABORTED || errno == EINTR ? static_cast<int>(SOCKET_NOTHING) : Failure();
    Unpack(place, address, port);
    return handle;
}

int tcp_Connect(uint32_t address, int port) {
    int handle = Open(SOCK_STREAM, IPPROTO_TCP);
    if (handle < 0) return SOCKET_FAILED;
    sockaddr_in place = Place(address, port);
    // Usually the connection is still being made when this returns. The handle is then valid but
    // not ready, and tcp_ConnectState tells when it is.
    if (connect(handle, reinterpret_cast<sockaddr*>(&place), sizeof place) == 0 || Failure() == SOCKET_NOTHING)
        return handle;
    close(handle);
    return SOCKET_FAILED;
}

int tcp_ConnectState(int handle) {
    pollfd wait{handle, POLLOUT, 0};
    // A timeout of 0 only looks. The socket becomes writable on success and on failure alike, so
    // the pending error decides which it was. Asking takes that error away, so a caller must act
    // on the first failure.
    if (poll(&wait, 1, 0) < 1) return SOCKET_NOTHING;
    return TakeError(handle) == 0 ? 0 : static_cast<int>(SOCKET_FAILED);
}

int tcp_Send(int handle, const void* data, int length) {
    ssize_t sent;
    // May take fewer bytes than given; the caller sends the rest later. MSG_NOSIGNAL turns a
    // connection closed by the partner into an error instead of a signal that ends the program.
    do sent = send(handle, data, static_cast<size_t>(length), MSG_NOSIGNAL);
    while (sent < 0 && errno == EINTR);
    return sent < 0 ? Failure() : static_cast<int>(sent);
}

int tcp_Receive(int handle, void* buffer, int capacity) {
    ssize_t got;
    do got = recv(handle, buffer, static_cast<size_t>(capacity), 0);
    while (got < 0 && errno == EINTR);
    // No bytes mean that the partner has finished sending, unless none were asked for.
    if (got == 0 && capacity > 0) return SOCKET_ENDED;
    return got < 0 ? Failure() : static_cast<int>(got);
}

// ---- ICMP echo ----

bool icmp_Open(IcmpSocket* socket) {
    // Closes what the socket held before, so opening again leaks no handle. Its handle must
    // therefore be set, open or negative, on the first call too.
    icmp_Close(socket);
    // The kind that needs no rights first, where the administrator allows it.
    socket->handle = Open(SOCK_DGRAM, IPPROTO_ICMP);
    // Remembered because the two kinds deliver packets differently, which icmp_Receive has to even
    // out.
    socket->raw = socket->handle < 0;
    if (socket->raw) socket->handle = Open(SOCK_RAW, IPPROTO_ICMP);
    if (socket->handle < 0) socket->handle = SOCKET_FAILED;
    return socket->handle >= 0;
}

int icmp_Send(IcmpSocket* socket, uint32_t address, const void* packet, int length) {
    // An echo head is 8 bytes long, with the identifier in bytes 4 and 5; a shorter packet could
    // not be read below.
    if (length < 8) return SOCKET_FAILED;
    // Kept for icmp_Receive. Only the latest is remembered, so packets in flight together should
    // share one identifier.
    std::memcpy(&socket->identifier, static_cast<const char*>(packet) + 4, 2);
    return udp_Send(socket->handle, address, 0, packet, length);
}

int icmp_Receive(IcmpSocket* socket, uint32_t* address, void* packet, int capacity) {
    auto* bytes = static_cast<uint8_t*>(packet);
    // A raw socket's buffer also needs room for the IP head, up to 60 bytes, or the packet is
    // reported as cut.
    int length = udp_Receive(socket->handle, address, /*port=*/nullptr, packet, capacity);
    if (length < 0) return length;
    if (socket->raw) {   // the IP head comes first; its length in words is in the lowest four bits
        // A first byte of 0x45 gives 5 words, 20 bytes; a packet of 84 then leaves 64.
        int head = length > 0 ? (bytes[0] & 15) * 4 : 0;
        length = std::max(0, length - head);
        // Source and target overlap, hence memmove.
        std::memmove(bytes, bytes + head, static_cast<size_t>(length));
    } else if (length >= 8) {   // the system put an identifier of its own into what we sent
        std::memcpy(bytes + 4, &socket->identifier, 2);
    }
    return length;
}

void icmp_Close(IcmpSocket* socket) {
    socket_Close(&socket->handle);
    socket->raw = false;
}

// ---- Names ----

std::vector<uint32_t> host_Addresses(const std::string& name) {
    std::vector<uint32_t> addresses;
    addrinfo wanted{}, *found = nullptr;
    wanted.ai_family = AF_INET;
    // Naming one socket type makes each address appear once instead of once per type.
    wanted.ai_socktype = SOCK_DGRAM;
    // The lookup may block until the resolver answers. On failure there is no list to free, and
    // the result is empty.
    if (name.empty() || getaddrinfo(name.c_str(), nullptr, &wanted, &found) != 0) return addresses;
    for (const addrinfo* i = found; i; i = i->ai_next)
        addresses.push_back(reinterpret_cast<const sockaddr_in*>(i->ai_addr)->sin_addr.s_addr);
    freeaddrinfo(found);
    return addresses;
}

std::vector<uint32_t> host_OwnAddresses() {
    std::vector<uint32_t> addresses;
    ifaddrs* list = nullptr;
    if (getifaddrs(&list) != 0) list = nullptr;
    for (const ifaddrs* i = list; i; i = i->ifa_next)
        if (i->ifa_addr && i->ifa_addr->sa_family == AF_INET && (i->ifa_flags & IFF_UP) &&
            !(i->ifa_flags & IFF_LOOPBACK))
            addresses.push_back(reinterpret_cast<const sockaddr_in*>(i->ifa_addr)->sin_addr.s_addr);
    freeifaddrs(list);
    // Callers get at least one address, even on a machine without a network.
    if (addresses.empty()) addresses.push_back(ADDRESS_SELF);
    return addresses;
}
