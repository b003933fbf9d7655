// IPv4 sockets that never wait, host names, and ICMP echo.
// An address is 32 bits with the first dotted number in the lowest byte; a port is a plain number.
// A socket belongs to the thread that opened it.
// The game itself does not call host_OwnAddresses.
#pragma once
#include <cstdint>
#include <string>
#include <vector>

inline constexpr uint32_t ADDRESS_ANY = 0;
inline constexpr uint32_t ADDRESS_BROADCAST = 0xFFFFFFFF;
inline constexpr uint32_t ADDRESS_SELF = 0x0100007F;   // 127.0.0.1

// What the calls below return in place of a socket or a length.
enum SocketResult : int {
    SOCKET_FAILED = -1,
    SOCKET_NOTHING = -2,   // nothing waiting, no space to send, not connected yet: try again later
    SOCKET_CUT = -3,       // the datagram was longer than the buffer; what fits is there
    SOCKET_PORT_TAKEN = -4,
    SOCKET_ENDED = -5,   // TCP: the other side closed
};

// UDP. Broadcast is allowed. Port 0 takes any free one. Two sockets never share a port.
int udp_Open(uint32_t address, int port);
// 0, SOCKET_NOTHING or SOCKET_FAILED. ADDRESS_BROADCAST goes out on every network that this machine is on, and
// reaches programs on this machine too, also when it is on none.
int udp_Send(int socket, uint32_t address, int port, const void* data, int length);
int udp_Receive(int socket, uint32_t* address, int* port, void* buffer, int capacity);   // the length
// For one peer. Some time after something was sent there, its machine may answer that nobody listens at the port.
int udp_OpenTo(uint32_t address, int port);
bool udp_IsRefused(int socket);   // it has, since this was last asked

// The system may grant less than was asked for; the granted size, or SOCKET_FAILED.
int socket_SetSendBuffer(int socket, int bytes);
int socket_SetReceiveBuffer(int socket, int bytes);
bool socket_GetBound(int socket, uint32_t* address, int* port);
void socket_Close(int* socket);   // and sets it to SOCKET_FAILED

// TCP.
int tcp_Listen(uint32_t address, int port, int backlog);
int tcp_Accept(int listener, uint32_t* address, int* port);
int tcp_Connect(uint32_t address, int port);               // a socket that is connecting
int tcp_ConnectState(int socket);                          // 0 connected, SOCKET_NOTHING, SOCKET_FAILED
int tcp_Send(int socket, const void* data, int length);    // how many bytes went
int tcp_Receive(int socket, void* buffer, int capacity);   // how many bytes came

// ICMP echo. Opening is often refused: then nobody can be pinged. Packets are the ICMP bytes alone, and a reply
// carries the identifier that was sent, whatever kind of socket the system allows.
struct IcmpSocket {
    int handle = SOCKET_FAILED;
    bool raw = false;
    uint16_t identifier = 0;   // of the last packet sent, as it lies in memory
};
bool icmp_Open(IcmpSocket* socket);
int icmp_Send(IcmpSocket* socket, uint32_t address, const void* packet, int length);   // 0 or a SocketResult
int icmp_Receive(IcmpSocket* socket, uint32_t* address, void* packet, int capacity);   // the length
void icmp_Close(IcmpSocket* socket);

// Names. The look-up waits for its answer: call it from a worker.
std::vector<uint32_t> host_Addresses(const std::string& name);
// From the network interfaces; 127.0.0.1 only when there is no other.
std::vector<uint32_t> host_OwnAddresses();
