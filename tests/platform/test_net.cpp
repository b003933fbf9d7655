// Sockets on this machine.
#include "platform/socket.h"
#include <chrono>
#include <cstring>
#include <gtest/gtest.h>
#include <sys/socket.h>
#include <thread>

namespace {

// What arrives within a second.
template <typename Receive> int Await(Receive receive) {
    // Starting at SOCKET_NOTHING lets the loop run at least once. The first other result ends it,
    // errors included, and after 1000 tries SOCKET_NOTHING itself comes back, so a missing packet
    // fails an expectation and does not hang the test.
    int got = SOCKET_NOTHING;
    for (int i = 0; i < 1000 && got == SOCKET_NOTHING; ++i) {
        got = receive();
        if (got == SOCKET_NOTHING) std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    return got;
}

struct Udp : testing::Test {
    // Port 0 leaves the choice to the system, so the constructor has to read the real ports back
    // before a test can send to them.
    int a = udp_Open(ADDRESS_SELF, 0), b = udp_Open(ADDRESS_ANY, 0), portA = 0, portB = 0;
    Udp() {
        socket_GetBound(a, nullptr, &portA);
        socket_GetBound(b, nullptr, &portB);
    }
    // One test closes b itself, so socket_Close may get the same variable a second time here.
    ~Udp() override {
        socket_Close(&a);
        socket_Close(&b);
    }
};

TEST_F(Udp, DatagramsCarryTheirSender) {
    char buffer[16];
    uint32_t from = 0;
    int port = 0;
    // Receiving must not block: with nothing sent yet, a blocking call would hang here.
    EXPECT_EQ(udp_Receive(b, &from, &port, buffer, sizeof buffer), SOCKET_NOTHING);
    // A send that worked gives 0, while receiving gives the length.
    EXPECT_EQ(udp_Send(a, ADDRESS_SELF, portB, "hello", 5), 0);
    EXPECT_EQ(Await([&] { return udp_Receive(b, &from, &port, buffer, sizeof buffer); }), 5);
    EXPECT_EQ(from, ADDRESS_SELF);
    EXPECT_EQ(port, portA);
    EXPECT_EQ(udp_Send(a, ADDRESS_SELF, portB, "", 0), 0);   // an empty one is not "nothing waiting"
    EXPECT_EQ(Await([&] { return udp_Receive(b, &from, &port, buffer, sizeof buffer); }), 0);
}

TEST_F(Udp, ACutDatagramIsToldApart) {
    char small[4];
    // Eight bytes do not fit into four. The cut datagram is used up by the first receive, so the
    // second gets "fits" whole, and a datagram that just fills the buffer does not count as cut.
    udp_Send(a, ADDRESS_SELF, portB, "too long", 8);
    udp_Send(a, ADDRESS_SELF, portB, "fits", 4);
    EXPECT_EQ(Await([&] { return udp_Receive(b, nullptr, nullptr, small, 4); }), SOCKET_CUT);
    EXPECT_EQ(Await([&] { return udp_Receive(b, nullptr, nullptr, small, 4); }), 4);
    // An IPv4 packet holds 65535 bytes at most: less 20 for its header and 8 for UDP's, 65507 are
    // left. One more has to fail when it is sent.
    std::vector<char> most(65536);
    EXPECT_EQ(udp_Send(a, ADDRESS_SELF, portB, most.data(), 65507), 0);
    EXPECT_EQ(Await([&] { return udp_Receive(b, nullptr, nullptr, most.data(), 65536); }), 65507);
    EXPECT_EQ(udp_Send(a, ADDRESS_SELF, portB, most.data(), 65508), SOCKET_FAILED);
}

TEST_F(Udp, TwoProgramsNeverShareAPort) {
    EXPECT_EQ(udp_Open(ADDRESS_SELF, portA), SOCKET_PORT_TAKEN);
    // Socket a holds the port on one address only, but ADDRESS_ANY includes that address.
    EXPECT_EQ(udp_Open(ADDRESS_ANY, portA), SOCKET_PORT_TAKEN);
    EXPECT_EQ(udp_Open(0x010000CB, 0), SOCKET_FAILED);   // an address of somebody else
    // Cut to 16 bits, 70000 would become port 4464, so the range has to be checked before the
    // number is narrowed.
    EXPECT_EQ(udp_Open(ADDRESS_ANY, 70000), SOCKET_FAILED);
}

TEST_F(Udp, APortWhereNobodyListensIsRefused) {
    // The system reports a refusal to a UDP socket that is tied to one peer, hence udp_OpenTo and
    // not udp_Open.
    int toB = udp_OpenTo(ADDRESS_SELF, portB);
    udp_Send(toB, ADDRESS_SELF, portB, "?", 1);
    EXPECT_FALSE(udp_IsRefused(toB));
    socket_Close(&b);
    udp_Send(toB, ADDRESS_SELF, portB, "?", 1);
    // Turns the yes or no into what Await understands: 1 ends the wait, SOCKET_NOTHING goes on
    // with it.
    EXPECT_EQ(Await([&] { return udp_IsRefused(toB) ? 1 : static_cast<int>(SOCKET_NOTHING); }), 1);
    EXPECT_FALSE(udp_IsRefused(toB));   // it is told once
    socket_Close(&toB);
}

TEST_F(Udp, BroadcastReachesProgramsOnThisMachine) {
    char buffer[16];
    // Sent from b to its own port: b is bound to ADDRESS_ANY, whereas a is bound to one address.
    ASSERT_EQ(udp_Send(b, ADDRESS_BROADCAST, portB, "anyone", 6), 0);
    EXPECT_EQ(Await([&] { return udp_Receive(b, nullptr, nullptr, buffer, sizeof buffer); }), 6);
}

TEST_F(Udp, BuffersReportWhatIsGranted) {
    int granted = socket_SetReceiveBuffer(a, 65536);
    // Linux keeps twice the size that is asked for and reports the double; the result here has to
    // be the plain size.
    EXPECT_EQ(granted, 65536);
    EXPECT_GE(socket_SetSendBuffer(a, 1300000), 65536);   // capped by the system, and still a success
}

TEST(Tcp, ConnectSendAndEnd) {
    int port = 0, listener = tcp_Listen(ADDRESS_SELF, 0, 5);
    ASSERT_GE(listener, 0);
    socket_GetBound(listener, nullptr, &port);
    EXPECT_EQ(tcp_Listen(ADDRESS_SELF, port, 5), SOCKET_PORT_TAKEN);
    EXPECT_EQ(tcp_Accept(listener, nullptr, nullptr), SOCKET_NOTHING);
    // The connection may still be under way when this returns, so tcp_ConnectState is asked until
    // it says 0.
    int client = tcp_Connect(ADDRESS_SELF, port);
    uint32_t from = 0;
    int server = Await([&] { return tcp_Accept(listener, &from, nullptr); });
    ASSERT_GE(server, 0);
    EXPECT_EQ(from, ADDRESS_SELF);
    EXPECT_EQ(Await([&] { return tcp_ConnectState(client); }), 0);
    char buffer[8];
    // Connected but silent is SOCKET_NOTHING, which differs from the SOCKET_ENDED that follows the
    // other side's close.
    EXPECT_EQ(tcp_Receive(server, buffer, 8), SOCKET_NOTHING);
    EXPECT_EQ(tcp_Send(client, "abc", 3), 3);
    EXPECT_EQ(Await([&] { return tcp_Receive(server, buffer, 8); }), 3);
    socket_Close(&server);
    EXPECT_EQ(Await([&] { return tcp_Receive(client, buffer, 8); }), SOCKET_ENDED);
    // The first send after the other side has closed may still succeed; it draws a reset. The
    // pause lets that arrive, so that the second send fails.
    tcp_Send(client, "x", 1);
    std::this_thread::sleep_for(std::chrono::milliseconds(10));
    EXPECT_EQ(tcp_Send(client, "x", 1), SOCKET_FAILED);   // and no signal ends the program
    socket_Close(&client);
    socket_Close(&listener);
    int refused = tcp_Connect(ADDRESS_SELF, port);
    // A refusal may show at once or only in the state, and both ways have to end in SOCKET_FAILED.
    EXPECT_EQ(refused < 0 ? refused : Await([&] { return tcp_ConnectState(refused); }), SOCKET_FAILED);
    socket_Close(&refused);
}

TEST(Icmp, AnEchoComesBackWithTheIdentifierThatWasSent) {
    IcmpSocket ping;
    if (!icmp_Open(&ping)) GTEST_SKIP() << "this system lets nobody ping";
    // Type 8 is an echo request. Bytes 2 and 3 are the checksum and must be 0 while it is summed;
    // then come the identifier 0x1234, the sequence number 1 and the data.
    uint8_t request[32] = {8, 0, 0, 0, 0x12, 0x34, 0, 1, 'A'}, reply[1024];
    uint32_t sum = 0;
    for (int i = 0; i < 32; i += 2) {
        uint16_t word;
        std::memcpy(&word, request + i, 2);
        sum += word;
    }
    // Folds the carries back in and inverts. On a little-endian machine the words 0x0008, 0x3412,
    // 0x0100 and 0x0041 give 0x355B, and so 0xCAA4. Reading and writing in the machine's own order
    // gives the right bytes on either kind.
    auto checksum = static_cast<uint16_t>(~((sum & 0xFFFF) + (sum >> 16)));
    std::memcpy(request + 2, &checksum, 2);
    ASSERT_EQ(icmp_Send(&ping, ADDRESS_SELF, request, sizeof request), 0);
    uint32_t from = 0;
    int got;
    do got = Await([&] { return icmp_Receive(&ping, &from, reply, sizeof reply); });
    while (got >= 0 && reply[0] != 0);   // a raw socket also sees the request
    EXPECT_EQ(got, 32);
    EXPECT_EQ(from, ADDRESS_SELF);
    // Type and checksum differ in a reply, so the comparison starts at the identifier.
    EXPECT_EQ(std::memcmp(reply + 4, request + 4, 28), 0);
    icmp_Close(&ping);
}

TEST(Hosts, Names) {
    EXPECT_EQ(host_Addresses("127.0.0.1"), std::vector<uint32_t>{ADDRESS_SELF});
    // Where the system's table has its name beside ::1, too, the same address comes twice.
    for (uint32_t address : host_Addresses("localhost")) EXPECT_EQ(address, ADDRESS_SELF);
    EXPECT_FALSE(host_Addresses("localhost").empty());
    // The ending .invalid is reserved and resolves nowhere.
    EXPECT_TRUE(host_Addresses("no.such.host.invalid").empty());
    EXPECT_FALSE(host_OwnAddresses().empty());
}

}   // namespace
