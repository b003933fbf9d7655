// Sessions that are found in a local network, and strangers who answer.
#include "programs.h"
#include "vexa/text/address.h"
#include "vexa/text/scramble.h"
#include <gtest/gtest.h>

namespace {

struct Discovery : testing::Test {
    std::string events;
    Program host, guest;
    VexaNPConnection* client = VexaNPConnection::Create(guest.protocol, NP_CLIENT);
    VexaNPEnumerator& enumerator = *client->enumerator;

    Discovery() {
        enumerator.interval = 20;
        enumerator.onFound = [this](VexaNPSession* s) { events += "+" + s->info.name + std::to_string(s->id); };
        enumerator.onRemoved = [this](VexaNPSession* s) { events += "-" + s->info.name + std::to_string(s->id); };
        client->SetState(NP_ENUMERATING);
        host.protocol->StartHost();
    }
    bool Run(const std::function<bool()>& condition) { return RunUntil(condition, host, guest); }
};

// The broadcast address of the loopback network stands for that of a LAN.
TEST_F(Discovery, ABroadcastFindsTheSessionsOfALan) {
    Program second, other;
    other.protocol->identity.name = "ANOTHER GAME";
    for (Program* p : {&second, &other}) p->protocol->StartHost();
    host.protocol->session.name = "Island";
    host.protocol->session.maxPlayers = 32;
    host.protocol->session.texts[1] = "expansion";
    host.protocol->publishLocale = true;
    second.protocol->session.name = "Harbour";
    enumerator.address = VexaNet::ResolveHost("127.255.255.255", false);
    int ports[] = {host.Port(), second.Port(), other.Port()};
    enumerator.firstPort = *std::min_element(ports, ports + 3);
    enumerator.lastPort = *std::max_element(ports, ports + 3);
    enumerator.interval = 1000;
    enumerator.tag = 77;
    enumerator.Start();
    RunUntil([&] { return enumerator.Sessions().size() == 2; }, host, second, other, guest);
    ASSERT_EQ(enumerator.Sessions().size(), 2u);
    const VexaNPSession* island = nullptr;
    for (const VexaNPSession& session : enumerator.Sessions())
        if (session.port == host.Port()) island = &session;
    ASSERT_TRUE(island);
    EXPECT_EQ(island->info.name, "Island");
    EXPECT_EQ(island->info.maxPlayers, 32);
    EXPECT_EQ(island->info.texts[1], "expansion");
    EXPECT_EQ(island->info.reflectedPort, static_cast<uint32_t>(guest.Port()));
    EXPECT_EQ(island->info.asked.tag, 77u);
    EXPECT_EQ(island->info.identity.name, "TEST");
}

TEST_F(Discovery, SessionsAreRefreshedReplacedAndForgotten) {
    enumerator.useTargets = true;
    EXPECT_EQ(enumerator.AddTarget(ADDRESS_SELF, host.Port()), enumerator.AddTarget(ADDRESS_SELF, host.Port()));
    enumerator.Start();
    ASSERT_TRUE(Run([&] { return events == "+A game1"; }));
    host.protocol->session.players = 5;
    ASSERT_TRUE(Run([&] { return enumerator.FindSession(1)->info.players == 5; }));
    EXPECT_EQ(events, "+A game1");   // a refreshed one is no news
    host.protocol->StartHost();
    ASSERT_TRUE(Run([&] { return events == "+A game1-A game1+A game2"; }));
    enumerator.lifetime = 60;
    host.protocol->enumerationDeaf = true;
    ASSERT_TRUE(Run([&] { return enumerator.Sessions().empty(); }));
    EXPECT_EQ(events, "+A game1-A game1+A game2-A game2");
}

TEST_F(Discovery, TheSessionsGoWithTheConnection) {
    enumerator.useTargets = true;
    enumerator.AddTarget(ADDRESS_SELF, host.Port());
    enumerator.Start();
    ASSERT_TRUE(Run([&] { return events == "+A game1"; }));
    VexaNPConnection::Destroy(&client);
    EXPECT_EQ(events, "+A game1-A game1");
}

TEST_F(Discovery, TheLocaleTravelsOnlyWhileItIsPublished) {
    host.protocol->publishLocale = true;
    enumerator.useTargets = true;
    enumerator.AddTarget(ADDRESS_SELF, host.Port());
    enumerator.Start();
    ASSERT_TRUE(Run([&] { return events == "+A game1"; }));
    host.protocol->session.language = "Frisian";   // a machine need not have one
    host.protocol->publishLocale = false;
    host.protocol->session.players = 5;
    ASSERT_TRUE(Run([&] { return enumerator.FindSession(1)->info.players == 5; }));
    EXPECT_EQ(enumerator.FindSession(1)->info.language, "");
}

TEST_F(Discovery, PingModeSeesEveryVersion) {
    host.protocol->identity.versions[0] = "older";
    enumerator.useTargets = true;
    enumerator.AddTarget(ADDRESS_SELF, host.Port());
    enumerator.Start();
    EXPECT_FALSE(
        RunUntil([&, start = time_TickMs()] { return !events.empty() || time_TickMs() - start > 100; }, host, guest) &&
        !events.empty());
    enumerator.pingMode = 1;
    EXPECT_TRUE(Run([&] { return events == "+A game1"; }));
}

TEST_F(Discovery, AnyoneMayAnswerButNotWithoutEnd) {
    enumerator.active = true;
    VexaNPSessionInfo info;
    auto answer = [&](uint32_t machine) {
        for (int port = 1; port <= 2000; ++port) enumerator.OnReply(ADDRESS_SELF + (machine << 24), port, info);
        return enumerator.Sessions().size();
    };
    EXPECT_EQ(answer(0), NP_SESSIONS_EACH);
    for (uint32_t machine = 1; machine < 20; ++machine) answer(machine);
    EXPECT_EQ(answer(20), NP_SESSIONS_MOST);
}

TEST_F(Discovery, WithATagNobodyAnswersUnasked) {
    enumerator.active = true;
    enumerator.tag = 7;
    VexaNPSessionInfo info;
    enumerator.OnReply(ADDRESS_SELF, 1, info);
    EXPECT_TRUE(enumerator.Sessions().empty());
    info.asked.tag = 7;
    enumerator.OnReply(ADDRESS_SELF, 1, info);
    EXPECT_EQ(enumerator.Sessions().size(), 1u);
}

// Two programs that know each other, and the datagrams that went between them, unscrambled.
struct Strangers : testing::Test {
    std::vector<Bytes> toHost, toGuest;
    Program host, guest;
    VexaNPConnection* client = nullptr;
    VexaRand random;
    uint32_t sent = 0, forged = 0;

    static auto Keep(std::vector<Bytes>* list) {
        return [list](uint32_t, int, uint8_t, uint32_t, std::span<const uint8_t> datagram) {
            if (list->size() >= 200) return;
            Bytes plain(datagram.begin(), datagram.end());
            VexaScramble::Decode(plain.data() + 1, static_cast<int>(plain.size()) - 1, VEXA_DATAGRAM_KEY);
            list->push_back(std::move(plain));
        };
    }
    void SetUp() override {
        guest.protocol->clientEvents.onSent = Keep(&toHost);
        host.protocol->hostEvents.onSent = Keep(&toGuest);
        host.protocol->StartHost();
        client = guest.Join(host.Port());
        ASSERT_TRUE(RunUntil([&] { return client->connected && host.Peer(); }, host, guest));
        host.Peer()->Ping();
        client->SendMessage(TEXT_MESSAGE, Bytes(100000));
        client->SendMessage(TEXT_MESSAGE, Bytes(3000), 0, 0, NP_TRANSFER);
        client->SendName(0);
        client->SendParams(true, 0x7FFF);
        ASSERT_TRUE(Talk());
        guest.protocol->clientEvents.onSent = host.protocol->hostEvents.onSent = nullptr;
    }
    bool Talk() {
        for (int i = 0; i < 100; ++i) SendCounted(client, sent++);
        return RunUntil([&] { return host.inbox.next >= sent; }, host, guest);
    }
    // A real datagram again: as it was, or cut, or changed here and there, or with nothing left but its type and key.
    void SendOne(bool toTheHost, bool knowsTheKey) {
        auto byte = [this] { return static_cast<uint8_t>(random.Range(0, 255)); };
        const std::vector<Bytes>& real = toTheHost ? toHost : toGuest;
        Bytes datagram = real[static_cast<size_t>(random.Range(0, static_cast<int>(real.size()) - 1))];
        int kind = random.Range(0, 4);
        if (!knowsTheKey && kind > 0 && (datagram[0] & 15) >= NP_DATA) datagram[1] ^= 0x55;
        if (kind == 1) datagram.resize(static_cast<size_t>(random.Range(1, static_cast<int>(datagram.size()))));
        for (size_t at = 5; kind == 2 && at < datagram.size(); at += 1 + byte() % 64u) datagram[at] = byte();
        for (size_t at = 5; kind == 3 && at < datagram.size(); ++at) datagram[at] = byte();
        if (knowsTheKey && datagram[0] == (NP_TO_HOST | NP_DATA) && datagram.size() >= 14 && kind != 4) {
            ++forged;   // the packet that the host waits for
            for (int i = 0; i < 4; ++i) datagram[static_cast<size_t>(5 + i)] = static_cast<uint8_t>(forged >> (8 * i));
        }
        VexaScramble::Encode(datagram.data() + 1, static_cast<int>(datagram.size()) - 1, VEXA_DATAGRAM_KEY);
        // From the very address and port of the other program; now and then without a frame.
        (toTheHost ? guest : host)
            .manager->SendRaw(ADDRESS_SELF, (toTheHost ? host : guest).Port(), datagram, kind != 4);
    }
};

// Whoever knows the library's key can write datagrams that look right, and send old ones again. Without the
// connection's key they change nothing. TARNWATCH_LONG=1 sends a million.
TEST_F(Strangers, ChangeNothing) {
    const int COUNT = std::getenv("TARNWATCH_LONG") ? 1000000 : 60000;
    VexaNPConnection* peer = host.Peer();
    int64_t memory = VexaLib::Global()->bytesInUse;
    for (int i = 0; i < COUNT; ++i) {
        SendOne(i % 2, false);
        if (i % 100 == 0) host.Tick(), guest.Tick();
    }
    host.Tick();
    guest.Tick();
    EXPECT_EQ(host.Peer(), peer);
    EXPECT_TRUE(peer->connected && client->connected);
    EXPECT_EQ(host.protocol->Connections().size(), 1u);
    EXPECT_EQ(host.inbox.next, sent);
    EXPECT_TRUE(Talk());
    EXPECT_TRUE(host.inbox.inOrder);
    EXPECT_LT(VexaLib::Global()->bytesInUse, memory + 100000);
}

// A peer has the key, and may send what it likes. It harms nobody else.
TEST_F(Strangers, APeerThatSendsNonsenseHarmsOnlyItself) {
    guest.protocol->clientEvents.onSent = [this](uint32_t, int, uint8_t, uint32_t sequence, auto) {
        forged = std::max(forged, sequence);
    };
    ASSERT_TRUE(Talk());
    Program other;
    VexaNPConnection* bystander = other.Join(host.Port());
    ASSERT_TRUE(RunUntil([&] { return bystander->connected; }, host, other));
    VexaNPConnection* peer = host.protocol->FindConnection(NP_PEER, ADDRESS_SELF, guest.Port());
    for (int i = 0; i < 20000; ++i) {
        SendOne(true, true);
        if (i % 20) continue;
        host.manager->Process(NP_RECEIVE);
        host.protocol->Process(NP_DELIVER | NP_HOST_SIDE);
        peer->removed = false;   // nonsense soon says good-bye, too; hear the rest of it
        host.inbox.messages.clear();
    }
    int heard = 0;
    host.protocol->hostEvents.onMessage = [&heard](VexaNPConnection*, uint8_t id, auto) {
        heard += id == EMPTY_MESSAGE;
    };
    bystander->SendMessage(EMPTY_MESSAGE, {});
    EXPECT_TRUE(RunUntil([&] { return heard == 1; }, host, other));
    host.protocol->hostEvents.onMessage = nullptr;
}

}   // namespace
