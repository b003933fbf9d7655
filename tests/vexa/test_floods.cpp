// What strangers, and a peer that means harm, can do with datagrams that are each in order: ask for places that they
// never take, ask in somebody else's name, and ask for more than there is.
#include "programs.h"
#include "vexa/text/scramble.h"
#include <gtest/gtest.h>

namespace {

// A host with one connected player. The tests disturb the host with datagrams and then use Talk to
// show that this player's connection still carries messages.
struct Floods : testing::Test {
    void SetUp() override {
        host.protocol->StartHost();
        client = guest.Join(host.Port());
        ASSERT_TRUE(RunUntil([&] { return client->connected; }, host, guest));
        ASSERT_TRUE(Talk());
    }
    // Sends the next number and waits until the host's inbox has counted that far. The first call
    // sends 0 and waits for a count of 1, so a lost message makes it run out of time.
    bool Talk() {
        SendCounted(client, sent++);
        return RunUntil([&] { return host.inbox.next == sent; }, host, guest);
    }
    // A connect request as it was sent, with keys that nobody has seen before.
    Bytes MakeRequest() {
        // This program lives only as long as the call, so whoever made the request can never take
        // the place it asks for.
        Program asking;
        Bytes request;
        asking.protocol->clientEvents.onSent = [&](uint32_t, int, uint8_t type, uint32_t, auto datagram) {
            if (type == NP_CONNECT_REQUEST) request.assign(datagram.begin(), datagram.end());
        };
        VexaNPConnection* joining = asking.Join(host.Port());
        // Keeps the program from connecting by itself once it finds the session, so that Connect
        // is called by hand.
        joining->connectOnFind = false;
        EXPECT_TRUE(RunUntil([&] { return !joining->enumerator->Sessions().empty(); }, host, asking));
        joining->Connect(&joining->enumerator->Sessions().front());
        EXPECT_TRUE(RunUntil([&] { return !request.empty(); }, asking));   // the host does not hear this one
        // Throws away the request still waiting in the host's socket, so the host first meets it
        // when a test sends it.
        host.manager->DrainSocket();
        return request;
    }

    Program host, guest;
    VexaNPConnection* client = nullptr;
    uint32_t sent = 0;
};

TEST_F(Floods, ARequestInAPlayersNameCostsThemNothing) {
    Bytes request = MakeRequest();
    guest.manager->SendRaw(ADDRESS_SELF, host.Port(), request);   // from the player's very address and port
    // Gives the host time to answer and the guest time to react, should the request have done any
    // harm.
    for (int i = 0; i < 50; ++i) host.Tick(), guest.Tick();
    EXPECT_TRUE(client->connected);
    EXPECT_TRUE(Talk());
}

// Sends one request from 4000 addresses. Places for those who only ask must stay bounded, while
// the player already there keeps talking and an honest newcomer still gets in.
TEST_F(Floods, WhoeverIsReallyThereComesInBesideThousandsWhoOnlyAsk) {
    Bytes request = MakeRequest();
    VexaNPManager* senders = VexaNPManager::Create(VexaLib::Global());
    senders->options.address = ADDRESS_SELF;
    senders->options.firstPort = senders->options.lastPort = 0;
    int64_t memory = 0;
    for (int i = 0; i < 4000; ++i) {
        // Measured halfway, when the bounded places are long since full. The 2000 requests after
        // it may add less than 100000 bytes, which is under 50 for each.
        if (i == 2000) memory = VexaLib::Global()->bytesInUse;
        senders->options.address = ADDRESS_SELF + (static_cast<uint32_t>(i) << 16);   // 127.0.0.1, 127.0.1.1 ...
        ASSERT_EQ(senders->OpenSocket(), 0);
        senders->SendRaw(ADDRESS_SELF, host.Port(), request);
        if (i % 100 == 0) host.Tick(), guest.Tick();
    }
    host.Tick();
    // More than a thousand are kept, but nowhere near the 4000 that asked.
    EXPECT_GT(host.protocol->Connections().size(), 1000u);
    EXPECT_LT(host.protocol->Connections().size(), 1100u);
    EXPECT_LT(VexaLib::Global()->bytesInUse, memory + 100000);
    VexaNPManager::Destroy(&senders);

    EXPECT_TRUE(Talk());
    Program other;
    VexaNPConnection* honest = other.Join(host.Port());
    ASSERT_TRUE(RunUntil([&] { return honest->connected; }, host, other));
    honest->SendMessage(EMPTY_MESSAGE, {});
    EXPECT_TRUE(RunUntil([&] { return !host.inbox.messages.empty(); }, host, other));
}

// The host decides how much it sends, however small and many the acks are that ask for it.
TEST_F(Floods, AcksThatAskForEverythingGetNextToNothing) {
    // The host's acks have to carry the connection's key. The hook reads it from the guest's own
    // data: past the type byte the datagram is scrambled, and the key is its first number. The
    // Talk that follows makes such a datagram travel.
    uint32_t key = 0;
    guest.protocol->clientEvents.onSent = [&](uint32_t, int, uint8_t type, uint32_t, auto datagram) {
        Bytes plain(datagram.begin(), datagram.end());
        VexaScramble::Decode(plain.data() + 1, static_cast<int>(plain.size()) - 1, VEXA_DATAGRAM_KEY);
        if (type == (NP_TO_HOST | NP_DATA)) key = ByteReader(std::span(plain).subspan(1)).U32();
    };
    ASSERT_TRUE(Talk());
    size_t bytes = 0;
    host.protocol->hostEvents.onSent = [&](uint32_t, int, uint8_t, uint32_t, auto datagram) {
        bytes += datagram.size();
    };
    VexaNPConnection* peer = host.Peer();
    client->deaf = true;   // it acknowledges nothing
    peer->own[NP_PACKET_SIZE] = 1300;
    for (int i = 0; i < 20; ++i) peer->SendMessage(TEXT_MESSAGE, Bytes(1200));
    host.Tick();
    // What it costs to send the twenty messages once; the limit below is measured against it.
    const size_t anew = bytes;

    static constexpr int TICKS = 500, ACKS_A_TICK = 10;
    size_t asked = 0;
    // Four kinds of numbers: all zero, a run from 1, a run from 21, and a run that ends at the
    // highest 32-bit number without wrapping.
    for (uint32_t first : {0u, 1u, 21u, 0xFFFFFFF0u}) {
        for (int tick = 0; tick < TICKS; ++tick) {
            for (int i = 0; i < ACKS_A_TICK; ++i) {
                ByteWriter& ack = guest.protocol->Begin(NP_TO_HOST | NP_ACK);
                ack.U32(key);
                for (uint32_t n = 0; n < 16; ++n) ack.U32(first ? first + n : 0);
                asked += ack.Position();
                guest.protocol->Send(NP_CLIENT, ADDRESS_SELF, host.Port());
            }
            host.Tick();
        }
    }
    // The 20000 acks hold at least 68 bytes each, 4 for the key and 64 for sixteen numbers. The
    // host may send five times the first cost and a quarter of what was asked with.
    EXPECT_LT(bytes, 5 * anew + asked / 4);
    // The hooks refer to locals of this test, but the programs outlive its body, so both are taken
    // off before it returns.
    guest.protocol->clientEvents.onSent = nullptr;
    host.protocol->hostEvents.onSent = nullptr;
}

// An answer is much longer than the shortest request, and goes wherever that says it came from.
TEST_F(Floods, WhoeverAsksForSessionsWithoutEndGetsFewAnswers) {
    size_t asked = 0, answered = 0, answers = 0;
    host.protocol->hostEvents.onSent = [&](uint32_t, int, uint8_t type, uint32_t, auto datagram) {
        if (type == NP_ENUM_REPLY) answered += datagram.size(), ++answers;
    };
    for (int i = 0; i < 2000; ++i) {
        ByteWriter& request = guest.protocol->Begin(NP_ENUM_REQUEST);
        VexaNPFieldWriter(&request).Number("PM", 1);
        // Position is read before Send, while it still tells this request's length.
        asked += request.Position();
        guest.protocol->Send(NP_CLIENT, ADDRESS_SELF, host.Port());
        if (i % 100 == 0) host.Tick();
    }
    host.Tick();
    // The limit must not silence the host altogether, or the next check would hold for nothing.
    EXPECT_GT(answers, 0u);
    EXPECT_LT(answered, asked * 2);
    host.protocol->hostEvents.onSent = nullptr;
}

// All of the guest's datagrams are lost until the first goodbye is reported, and then none.
TEST_F(Floods, AGoodByeIsHeardWhereOneOfItsDatagramsIsLost) {
    guest.protocol->clientEvents.onSent = [this](uint32_t, int, uint8_t type, uint32_t, auto) {
        if (type == (NP_TO_HOST | NP_DISCONNECT)) guest.manager->sendLoss = 0;
    };
    guest.manager->sendLoss = 100;
    client->Disconnect();
    // Only the host ticks, so it has to manage with what Disconnect itself sent.
    EXPECT_TRUE(RunUntil([&] { return host.protocol->Connections().empty(); }, host));
    guest.protocol->clientEvents.onSent = nullptr;
}

}   // namespace
