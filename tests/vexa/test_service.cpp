// Statements to the online service, and pings.
#include "programs.h"
#include "support/online/gateway.h"
#include "support/support.h"
#include "vexa/files/file.h"
#include "vexa/service/gateway.h"
#include "vexa/service/ping.h"
#include "vexa/service/statement.h"
#include "vexa/text/address.h"
#include <gtest/gtest.h>

namespace {

// ---- Statements ----

TEST(Statement, HasItsBytes) {
    VexaStatement document;
    VexaBuf buffer;
    EXPECT_EQ(document.Encode(&buffer), 0);
    // An empty document is still one byte long, the one that ends it.
    EXPECT_EQ(VexaStr::HexDump(buffer.Used()), "01");
    VexaStatementObject* object = VexaStatementObject::Create(&document, nullptr, "A");
    VexaStatementObject* child = VexaStatementObject::Create(&document, object, "B");
    VexaStatementParam::Create(&document, object, "k", "v");   // made later, written earlier
    VexaStatementParam::Create(&document, child, "e", "");
    EXPECT_EQ(document.Encode(&buffer), 0);
    EXPECT_EQ(VexaStr::HexDump(buffer.Used()),
              "02 41 00 04 6b 00 01 00 76 00 05 02 42 00 04 65 00 00 00 00 05 03 03 01");
    // The object takes 23 of the 24 bytes; the last is the ending byte that an empty document has
    // too.
    EXPECT_EQ(object->EncodedSize() + 1, static_cast<size_t>(buffer.Length()));

    VexaStatement copy;
    EXPECT_EQ(copy.Decode(buffer.Used()), 0);
    // Names are found whatever their case: it was written as k and is asked for as K.
    EXPECT_EQ(copy.objects.front().GetValue("K"), "v");
    EXPECT_EQ(copy.objects.front().FindParam("none"), nullptr);
    // One long value, to show that the dump puts a note in its place while the document keeps it.
    VexaStatementParam::Create(&copy, &copy.objects.front(), "long", std::string(1025, 'x'));
    VexaBuf dump;
    copy.DumpToBuffer(&dump);
    EXPECT_EQ(dump.Text(), "A k=v long=<too big to show>\r\n    B e=\r\n");
    EXPECT_EQ(copy.DumpToFile("statement.txt", false, "Sent"), 0);
    EXPECT_EQ(VexaFile::SizeOf("statement.txt"), dump.Length() + 8);

    // A damaged copy may still happen to be readable, so no particular result is expected, only
    // that the returned code and the failed flag agree.
    test_DamagedCopies(Bytes(buffer.Used().begin(), buffer.Used().end()), 100, 500, [](const Bytes& bad) {
        VexaStatement broken;
        EXPECT_EQ(broken.Decode(bad) != 0, broken.failed);
    });
}

// A name holds at most 63 characters and a value 4095. One more returns null and marks the
// document, and Encode then refuses all of it until Clear, so a statement that lacks a part cannot
// be sent by mistake.
TEST(Statement, NothingHalfBuiltGoesOut) {
    VexaStatement document;
    VexaBuf buffer;
    VexaStatementObject* object = VexaStatementObject::Create(&document, nullptr, std::string(63, 'n'));
    EXPECT_TRUE(VexaStatementParam::Create(&document, object, "most", std::string(4095, 'v')));
    EXPECT_EQ(document.Encode(&buffer), 0);
    EXPECT_EQ(VexaStatementParam::Create(&document, object, "more", std::string(4096, 'v')), nullptr);
    EXPECT_EQ(document.Encode(&buffer), STATEMENT_HALF_BUILT);
    document.Clear();
    EXPECT_EQ(VexaStatementObject::Create(&document, nullptr, std::string(64, 'n')), nullptr);
    EXPECT_EQ(VexaStatementObject::Create(&document, nullptr, ""), nullptr);

    Bytes deep;
    // 100000 objects, each inside the one before and none closed. The reader must stop at a depth
    // of its own, since one that simply called itself for each would run out of stack.
    for (int i = 0; i < 100000; ++i) deep.insert(deep.end(), {2, 'x', 0});
    EXPECT_EQ(document.Decode(deep), STATEMENT_TOO_DEEP);
    // Inside an object a 9 begins nothing that is known. The next case opens two objects and
    // closes one.
    EXPECT_EQ(document.Decode(Bytes{2, 'x', 0, 9}), STATEMENT_BAD_OBJECT);
    EXPECT_EQ(document.Decode(Bytes{2, 'x', 0, 2, 'y', 0, 3}), STATEMENT_OPEN_OBJECT);
    // What follows the ending byte is ignored. The zero also shows that Decode starts afresh after
    // the failures above.
    EXPECT_EQ(document.Decode(Bytes{1, 9, 9}), 0);
}

// A lobby and its client, as two protocols would speak.
TEST(Statement, GoesBothWays) {
    // Both programs use this one table, and the name of the object tells the sides apart: a
    // welcome is noted in the inbox, and anything else is answered with one. A welcome is never
    // answered, so the exchange ends.
    static constexpr VexaNPMessageRow LOBBY[] = {
        {0, "",
         [](VexaNPConnection* from, ByteReader& body) {
             VexaStatement said, answer;
             VexaBuf buffer;
             // The statement fills the whole message, so everything left in the body belongs to
             // it.
             ASSERT_EQ(said.Decode(body.Take(body.Left())), 0);
             const VexaStatementObject& object = said.objects.front();
             if (object.name == "ServerWelcome") {
                 InboxOf(from)->messages.emplace_back(0, Bytes(1, static_cast<uint8_t>(object.GetValue("Name")[0])));
                 return;
             }
             VexaStatementObject* welcome = VexaStatementObject::Create(&answer, nullptr, "ServerWelcome");
             VexaStatementParam::Create(&answer, welcome, "Name", object.GetValue("name"));
             answer.Encode(&buffer);
             from->SendMessage(0, buffer.Used());
         }},
        {0, nullptr, nullptr}};
    Program lobby, player;
    for (Program* p : {&lobby, &player}) {
        // The tables are in place before either side starts or joins, in both roles, so it does
        // not matter which one a program plays.
        p->protocol->clientTable = p->protocol->hostTable = LOBBY;
        p->protocol->EnableMessageTables(true);
    }
    lobby.protocol->StartHost();
    VexaNPConnection* client = player.Join(lobby.Port());
    ASSERT_TRUE(RunUntil([&] { return client->connected; }, lobby, player));
    VexaStatement hello;
    VexaBuf buffer;
    VexaStatementParam::Create(&hello, VexaStatementObject::Create(&hello, nullptr, "ClientHello"), "Name", "Vic");
    hello.Encode(&buffer);
    client->SendMessage(0, buffer.Used());
    ASSERT_TRUE(RunUntil([&] { return !player.inbox.messages.empty(); }, lobby, player));
    // The first letter of Vic has gone to the lobby in the hello and come back in the welcome.
    EXPECT_EQ(player.inbox.messages[0].second[0], 'V');
}

// ---- The gateway ----

struct Gateway : testing::Test {
    // Four lines for NextLine to take apart: a quoted name, an empty line, one commented out, and
    // an address. They end in different ways, and the last has no end at all.
    TestGateway gateway{"VAR LOBBYNAME \"Test lobby\"\r\n\n//VAR POSTIPPORT 1\nVAR UDPSKYHARBOR 127.0.0.1:7598"};
    VexaGateManager* client = VexaGateManager::Create(VexaLib::Global());
    Gateway() {
        client->host = "localhost";
        client->port = gateway.Port();
        client->request = "gate tag";
        // A short interval, so that repeated requests appear within a test's few dozen
        // milliseconds.
        client->resendInterval = 20;
        client->local.address = ADDRESS_SELF;
    }
    // Destroys whatever client points to at that time, since a test may have put a new manager
    // there.
    ~Gateway() override { VexaGateManager::Destroy(&client); }
};

TEST_F(Gateway, TellsWhereTheLobbyIs) {
    EXPECT_EQ(client->Start(), 0);
    EXPECT_EQ(client->State(), VexaGateManager::RUNNING);
    // The client has its own worker, but the test gateway answers only when ticked, so the loop
    // has to keep it going. It gives up after 5000 rounds of at least a millisecond.
    for (int i = 0; i < 5000 && client->State() == VexaGateManager::RUNNING;
         ++i, std::this_thread::sleep_for(std::chrono::milliseconds(1)))
        gateway.Tick();
    ASSERT_EQ(client->State(), VexaGateManager::DONE);
    EXPECT_EQ(gateway.requests.at(0), "gate tag");
    std::vector<std::string> words;
    // The quotes hold Test lobby together, so the line has three words and not four.
    EXPECT_EQ(client->NextLine(&words), 3);
    EXPECT_EQ(words[2], "Test lobby");
    // The empty line and the commented one both count as lines without words; -1 comes only when
    // the text is used up.
    EXPECT_EQ(client->NextLine(&words), 0);
    EXPECT_EQ(client->NextLine(&words), 0);
    EXPECT_EQ(client->NextLine(&words), 3);
    EXPECT_EQ(words[2], "127.0.0.1:7598");
    EXPECT_EQ(client->NextLine(&words), -1);
    // Reading starts over on the same reply, without asking the gateway again.
    client->Rewind();
    EXPECT_EQ(client->NextLine(&words), 3);
    client->Stop();
    EXPECT_EQ(client->State(), VexaGateManager::READY);
}

TEST_F(Gateway, NobodyElseMayAnswer) {
    std::string lines = std::exchange(gateway.lines, "");
    uint32_t elsewhere = VexaNet::ResolveHost("127.0.0.2", false);
    VexaUdpSocket* trap = VexaUdpSocket::Open(VexaLib::Global(), {.address = elsewhere, .firstPort = 0, .lastPort = 0});
    ASSERT_TRUE(trap);
    // The trap has to know where to send, so the client gets a fixed port. It is derived from the
    // trap's own and lies between 40000 and 59999: 33000 gives 53000.
    client->local.firstPort = client->local.lastPort = 40000 + trap->BoundPort() % 20000;
    ASSERT_EQ(client->Start(), 0);
    for (int i = 0; i < 5; ++i, std::this_thread::sleep_for(std::chrono::milliseconds(20)))
        trap->Send(ADDRESS_SELF, client->local.firstPort, Bytes{'V', 'A', 'R'}, true);
    VexaUdpSocket::Close(&trap);
    // Had one of the trap's datagrams been accepted, the client would be done by now.
    EXPECT_EQ(client->State(), VexaGateManager::RUNNING);
    gateway.Tick();
    EXPECT_GE(gateway.requests.size(), 2u);   // it kept asking
    gateway.lines = lines;
    for (int i = 0; i < 5000 && client->State() == VexaGateManager::RUNNING;
         ++i, std::this_thread::sleep_for(std::chrono::milliseconds(1)))
        gateway.Tick();
    // Equal to the gateway's text to the last byte, so nothing of the trap's has slipped in.
    EXPECT_EQ(client->Reply(), lines);
}

TEST_F(Gateway, SaysWhatItLacks) {
    client->host = "no.such.host.invalid";
    client->timeout = 50;
    EXPECT_EQ(client->Start(), 0);   // sends nothing, and waits for its owner
    // Longer than the timeout of 50. The state is still running after it, so the timeout alone
    // does not end the work.
    std::this_thread::sleep_for(std::chrono::milliseconds(80));
    EXPECT_EQ(client->State(), VexaGateManager::RUNNING);
    client->Stop();   // the worker reads the settings
    client->request.clear();
    EXPECT_EQ(client->Start(), -1);
    EXPECT_EQ(client->State(), VexaGateManager::NO_REQUEST);
    client->request = "late";
    // The request is there now, but the earlier failure sticks, which is why the next case needs a
    // new manager.
    EXPECT_EQ(client->Start(), -1);
    VexaGateManager::Destroy(&client);
    client = VexaGateManager::Create(VexaLib::Global());
    client->request = "x";
    // The range is a single port that the gateway already holds, so no socket can be opened.
    client->local = {.address = ADDRESS_SELF, .firstPort = gateway.Port(), .lastPort = gateway.Port()};
    EXPECT_EQ(client->Start(), -1);
    EXPECT_EQ(client->State(), VexaGateManager::NO_SOCKET);
}

// ---- Ping ----

struct Ping : testing::Test {
    std::vector<std::pair<int, int>> news;   // the caller's number, the state
    VexaPingManager* pings = VexaPingManager::Create(VexaLib::Global());
    Ping() {
        pings->onChange = [this](VexaPingEntry* entry) { news.emplace_back(entry->user, entry->state); };
    }
    ~Ping() override { VexaPingManager::Destroy(&pings); }
    // Starts a round and polls until it is done, for at most 500 waits of 10 ms. A list that never
    // finishes fails the last check instead of hanging the test.
    void Run() {
        ASSERT_EQ(pings->Start(), 0);
        for (int i = 0; i < 500 && pings->State() == VexaPingManager::RUNNING;
             ++i, std::this_thread::sleep_for(std::chrono::milliseconds(10)))
            pings->Poll();
        EXPECT_EQ(pings->State(), VexaPingManager::DONE);
    }
};

TEST_F(Ping, MeasuresAndReportsEveryTarget) {
    // Not every system lets a program open an ICMP socket. Trying one first tells which outcome to
    // expect, so the test holds either way.
    IcmpSocket probe;
    bool allowed = icmp_Open(&probe);
    icmp_Close(&probe);
    int answered = allowed ? VexaPingEntry::ANSWERED : VexaPingEntry::NO_SOCKET;
    pings->AddTarget("LocalHost", 1);
    pings->AddTarget("no.such.host.invalid", 2);
    pings->AddTarget("localhost", 3);   // the same one: asked once, told twice
    Run();
    // The order in which the targets report is not fixed, so the news is sorted. Each target
    // appears twice, once with state 1 and once with its outcome.
    std::sort(news.begin(), news.end());
    EXPECT_EQ(news, (std::vector<std::pair<int, int>>{{1, answered}, {1, 1}, {2, -1}, {2, 1}, {3, answered}, {3, 1}}));
    // The flag serves as a number: one attempt for both spellings where sockets are allowed, and
    // none elsewhere.
    EXPECT_EQ(pings->FindTarget("LOCALHOST")->attempts, allowed);
    // Two targets of three are 66.67 percent, cut to 66.
    EXPECT_EQ(pings->PercentAnswered(), allowed ? 66 : 0);
    EXPECT_LT(pings->FindTarget("localhost")->roundTrip, 1000u);

    // A callback may change the list.
    pings->onChange = [this](VexaPingEntry*) { pings->RemoveAll(); };
    // Start itself reports a change, so the callback has emptied the list before the call returns.
    // Code that walks the list there must survive that.
    pings->Start();
    EXPECT_EQ(pings->FindTarget("localhost"), nullptr);
    Run();   // with an empty list it is done at once
}

TEST(PingPackets, HaveAChecksum) {
    Bytes echo = VexaNet::BuildEcho(7);
    EXPECT_EQ(echo.size(), 32u);
    // In ICMP an echo request has type 8.
    EXPECT_EQ(echo[0], 8);
    EXPECT_EQ(echo[1], 0);                       // without rights the system sends no other
    EXPECT_EQ(VexaNet::InetChecksum(echo), 0);   // over a packet with its sum
    // The words add up to 2DDF0; folding the carry in gives DDF2, whose complement is 220D. The
    // result appears as 0D22 because its bytes are kept in network order and read on a
    // little-endian machine.
    EXPECT_EQ(VexaNet::InetChecksum(Bytes{0x00, 0x01, 0xF2, 0x03, 0xF4, 0xF5, 0xF6, 0xF7}), 0x0D22);
}

}   // namespace
