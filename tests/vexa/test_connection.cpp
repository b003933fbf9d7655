// Connections between a host and its guests, from the first packet to the last.
#include "programs.h"
#include "vexa/files/file.h"
#include "vexa/text/address.h"
#include <gtest/gtest.h>

namespace {

// Drives a host and a guest in one process through joining, refusal, loss, time-outs and delivery,
// by ticking both until a condition holds. Connect is the plain way in; tests that change the
// handshake do its steps themselves, since passwords, callbacks and limits have to be set before
// the ticks that use them. The members are destroyed from the last to the first, so the counter
// outlives both programs and the callbacks that write to it. Further tests use a single program
// that joins itself without a socket, or put a line that loses datagrams between the two.
struct Connection : testing::Test {
    int packets = 0;   // for callbacks, which are called to the very end
    Program host, guest;
    VexaNPConnection* client = nullptr;

    void Connect() {
        host.protocol->StartHost();
        client = guest.Join(host.Port());
        ASSERT_TRUE(RunUntil([&] { return client->state == NP_CONNECTED && host.Peer(); }, host, guest));
    }
    bool Run(const std::function<bool()>& condition) { return RunUntil(condition, host, guest); }
    static Bytes Text(std::string_view text) { return Bytes(text.begin(), text.end()); }
};

// ---- Joining and leaving ----

TEST_F(Connection, JoinsTalksAndLeaves) {
    VexaFile::Delete("_inout.txt");
    host.protocol->inOut.Enable(true);
    host.protocol->password = "Sesame";
    // Runs at the host before the accept. It sees what the client sent along, and what it changes
    // here, the chunk and the name, travels back with the accept.
    host.protocol->onPeerJoining = [](VexaNPConnection* peer) {
        EXPECT_EQ(peer->chunks.size(), 1u);
        EXPECT_EQ(peer->chunks.at(0).name, "VN");
        peer->AddChunk(3, "motd", Text("welcome"));
        return peer->SetName("Vic\nthe 1st"), 0;
    };
    host.protocol->StartHost();
    client = guest.Join(host.Port());
    // Passwords are compared without regard to case.
    client->password = "SESAME";
    client->AddChunk(2, "VN", Text("2"));
    client->AddChunk(2, "too long", Bytes(2048));   // stays at home
    std::string removed;
    // The reason is copied, as the callback gets the connection at its end.
    client->onRemoved = [&](VexaNPConnection* c) { removed = c->why.text; };
    ASSERT_TRUE(Run([&] { return client->connected; }));
    VexaNPConnection* peer = host.Peer();
    EXPECT_EQ(client->member, peer->id);
    EXPECT_EQ(client->name, "Vic\nthe 1st");
    EXPECT_EQ(client->secondName, "A game");
    EXPECT_EQ(client->chunks.back().name, "motd");
    // The host tells the client from which port it was heard, which without a line in between is
    // the guest's own.
    EXPECT_EQ(client->reflectedPort, static_cast<uint32_t>(guest.Port()));
    EXPECT_TRUE(host.manager->HasPeerInRange(ADDRESS_SELF, ADDRESS_SELF));

    client->SendMessage(TEXT_MESSAGE, Text("hello"));
    client->SendMessage(EMPTY_MESSAGE, {});
    peer->SendMessage(TEXT_MESSAGE, Text("and good day"));
    // A message without a body is still a message and keeps its place behind "hello".
    ASSERT_TRUE(Run([&] { return host.inbox.messages.size() == 2 && guest.inbox.messages.size() == 1; }));
    EXPECT_EQ(host.inbox.messages[0].second, Text("hello"));
    EXPECT_EQ(host.inbox.messages[1].first, EMPTY_MESSAGE);

    peer->SetDisconnectInfo({0, VexaNPDisconnectInfo::HOST, VexaNPDisconnectInfo::GAME, 0, 0, "too loud", 36, "N.C"});
    EXPECT_EQ(peer->BeginClose(), 0);
    // Closing twice is allowed and changes nothing.
    EXPECT_EQ(peer->BeginClose(), 0);
    // Once closing has begun, a message is accepted but dropped: the guest's inbox still holds one
    // at the end. After the disconnection the answer is -1 instead.
    EXPECT_EQ(peer->SendMessage(TEXT_MESSAGE, Text("never sent")), 0);
    ASSERT_TRUE(Run([&] { return client->state == NP_DISCONNECTED && !host.Peer(); }));
    EXPECT_EQ(removed, "too loud");
    EXPECT_EQ(client->why.secondCode, 36);
    EXPECT_EQ(client->SendMessage(TEXT_MESSAGE, {}), -1);
    EXPECT_EQ(guest.inbox.messages.size(), 1u);

    host.protocol->StopHost();
    // The log has to be written out before it can be read below.
    host.protocol->FlushLogs();
    Bytes log;
    VexaFile::ReadAll("_inout.txt", &log);
    // The line break in the name is logged as ?, so that a name cannot begin a line of its own.
    // The brackets repeat the disconnect info without its first number.
    std::string place = VexaNet::AddrPortToText(ADDRESS_SELF, guest.Port()), text(log.begin(), log.end());
    for (const std::string& line :
         {std::string("HOST STARTED \"A game\".\r\n"), place + " : SERVER PLAYER ADDED \"Vic?the 1st\".\r\n",
          place + " : SERVER PLAYER REMOVED \"Vic?the 1st\". [1,2,0,0,\"too loud\",36,\"N.C\"]\r\n"})
        EXPECT_NE(text.find(line), text.npos) << line << text;
}

TEST_F(Connection, IsRefusedWithAReason) {
    struct Case {
        int failure;
        std::function<void()> spoil;   // the request that follows
    };
    host.protocol->password = "x";
    host.protocol->StartHost();
    uint32_t hostKey = host.protocol->session.hostKey;
    // The lambdas hold the client by reference, so each spoils the one that its own round of the
    // loop has made.
    const Case cases[] = {{NP_WRONG_PASSWORD, [&] { client->password = "y"; }},
                          {NP_NO_NAME, [&] { client->name.clear(); }},
                          {NP_WRONG_VERSION, [&] { guest.protocol->identity.versions[1] = "two"; }},
                          {NP_LOCKED, [&] { host.protocol->locked = true; }},
                          {14,
                           [&] {
                               host.protocol->onPeerJoining = [](VexaNPConnection* peer) {
                                   // The owner may refuse with a number and a text of its own, and
                                   // both must reach the client unchanged.
                                   peer->failure = 14;
                                   peer->failureText = "full";
                                   return -1;
                               };
                           }},
                          {NP_OLD_SESSION, [&] { host.protocol->session.hostKey = hostKey + 1; }}};
    for (const Case& c : cases) {
        client = guest.Join(host.Port());
        client->password = "x";
        // The session must be found before something is spoilt, so the test connects by hand.
        client->connectOnFind = false;
        ASSERT_TRUE(Run([&] { return !client->enumerator->Sessions().empty(); }));
        c.spoil();
        VexaNPSession session = client->enumerator->Sessions().front();
        EXPECT_EQ(client->Connect(&session), 0);
        // While a request is on its way, neither a second one nor a disconnect is accepted.
        EXPECT_EQ(client->Connect(&session), -1);
        EXPECT_EQ(client->Disconnect(), -1);
        ASSERT_TRUE(Run([&] { return client->state != NP_CONNECTING; }));
        EXPECT_EQ(client->state, NP_FAILED);
        EXPECT_EQ(client->failure, c.failure);
        // The library's own refusals carry only a number; the text comes from the owner's
        // callback.
        EXPECT_EQ(client->failureText, c.failure == 14 ? "full" : "");
        EXPECT_EQ(host.Peer(), nullptr);
        VexaNPConnection::Destroy(&client);
        // Everything spoilt at the host or in the guest's identity is put back, or the next case
        // would fail for the wrong reason. The client's own password and name went with the
        // client.
        host.protocol->locked = false;
        host.protocol->onPeerJoining = nullptr;
        host.protocol->session.hostKey = hostKey;
        guest.protocol->identity.versions[1] = "one";
    }
    // Nobody there.
    client = guest.Join(1);
    // A session made by hand, with a port where nobody listens; the search would never find it.
    VexaNPSession nobody{1, ADDRESS_SELF, 1, {}, 0, 0};
    client->connectTimeout = 50;
    client->Connect(&nobody);
    ASSERT_TRUE(Run([&] { return client->state == NP_FAILED; }));
    EXPECT_EQ(client->failure, NP_NO_ANSWER);
}

TEST_F(Connection, ALostAcceptIsSentAgain) {
    host.protocol->StartHost();
    // The callback is called for lost packets too. The first reply is lost at 100 percent, then
    // the loss is switched off, so the second gets through: two in all.
    host.protocol->hostEvents.onSent = [this](uint32_t, int, uint8_t type, uint32_t, auto) {
        packets += type == NP_CONNECT_REPLY;
        host.manager->sendLoss = 0;
    };
    client = guest.Join(host.Port());
    client->connectOnFind = false;
    ASSERT_TRUE(Run([&] { return !client->enumerator->Sessions().empty(); }));
    client->Connect(&client->enumerator->Sessions().front());
    // Set only after the session was found, or the host's answer to the search would be lost
    // instead.
    host.manager->sendLoss = 100;
    ASSERT_TRUE(Run([&] { return client->connected; }));
    EXPECT_EQ(packets, 2);
    // The repeated request was recognised and did not make a second connection.
    EXPECT_EQ(host.protocol->Connections().size(), 1u);
    // A program that begins anew from the same port takes the place of its old connection.
    VexaNPConnection::Destroy(&client);
    client = guest.Join(host.Port());
    ASSERT_TRUE(Run([&] { return client->connected; }));
    EXPECT_EQ(host.protocol->Connections().size(), 1u);
    // The remaining connection is the new one, as the client's number matches it.
    EXPECT_EQ(client->member, host.Peer()->id);
}

// The host's own player takes the same road, without a socket.
TEST(LocalPlayer, JoinsItsOwnHost) {
    // No socket is opened, so whatever arrives has gone through the program itself.
    Program program(false);
    program.protocol->StartHost();
    // The client is given no password below, yet it gets in: the direct way does not need the
    // player to type it.
    program.protocol->password = "secret";
    VexaNPConnection* client = VexaNPConnection::Create(program.protocol, NP_CLIENT);
    client->name = "Host";
    client->user = &program.inbox;
    ASSERT_EQ(client->ConnectDirect(), 0);
    // The peer is there as soon as ConnectDirect returns, without a tick by the test. Address 0
    // marks the local player.
    EXPECT_EQ(program.Peer()->address, 0u);
    for (uint32_t i = 0; i < 1000; ++i) SendCounted(client, i);
    RunUntil([&] { return program.inbox.next == 1000; }, program);
    EXPECT_TRUE(program.inbox.inOrder);
    int stopped = 0;
    program.protocol->onHostStopped = [&stopped] { ++stopped; };
    // Stopping removes the peer, which calls StopHost again from inside. The count of 1 shows that
    // the inner call does not report a second stop.
    program.protocol->onPeerRemoved = [&program](auto) { program.protocol->StopHost(); };   // it is stopping already
    program.protocol->StopHost();                                                           // the client goes too
    EXPECT_TRUE(program.protocol->Connections().empty());
    EXPECT_EQ(stopped, 1);
}

// Its first words follow the accept at once, and may be read in the same pass.
TEST(LocalPlayer, HearsWhatTheHostSaysWhenItJoins) {
    Program program(false);
    // Replaces the callback that sets the peer's user pointer. That does no harm here, as the
    // client sends nothing that would need the host's inbox.
    program.protocol->onPeerAdded = [](VexaNPConnection* peer) { return SendCounted(peer, 0); };
    program.protocol->password = "secret";
    program.protocol->StartHost();
    VexaNPConnection* client = VexaNPConnection::Create(program.protocol, NP_CLIENT);
    client->name = "Host";
    client->user = &program.inbox;
    client->connectOnFind = true;   // or a client that comes back: the enumerator connects it
    ASSERT_EQ(client->ConnectDirect(), 0);
    // A fixed number of ticks instead of a condition: a message handled twice would show as 2, one
    // that was dropped as 0.
    for (int i = 0; i < 5; ++i) program.Tick();
    EXPECT_EQ(program.inbox.next, 1u);
}

// Whoever hosts while answers of a LAN search still come in joins the own session, and gives the password to nobody.
TEST_F(Connection, TheOwnSessionIsNotMistakenForAnother) {
    host.protocol->StartHost();
    client = guest.Join(host.Port());
    client->connectOnFind = false;
    // Sends the question of the search, which the host answers in its tick below. The guest does
    // not tick again, so the answer lies unread when it begins to host.
    guest.Tick();
    host.Tick();   // its answer is waiting now
    guest.protocol->StartHost();
    EXPECT_EQ(client->ConnectDirect(), 0);
    // Address 0 is the own host. Had the waiting answer been taken, the other host would have a
    // peer.
    EXPECT_EQ(client->address, 0u);
    EXPECT_EQ(host.Peer(), nullptr);
}

TEST(LocalPlayer, DoesNotWaitForAHostThatIsNotThere) {
    Program program(false);
    VexaNPConnection* client = VexaNPConnection::Create(program.protocol, NP_CLIENT);
    uint32_t start = time_TickMs();
    // Fails without a tick by the test, and well before the 20 seconds after which RunUntil gives
    // up.
    EXPECT_EQ(client->ConnectDirect(), -1);
    EXPECT_LT(time_TickMs() - start, 10000u);
}

TEST_F(Connection, AHandlerMayEndEverything) {
    // Static, because a handler in the table is a plain function and its lambda cannot capture
    // anything.
    static VexaNPConnection* doomed;
    static VexaNPProtocol* hosting;
    static constexpr VexaNPMessageRow FATAL[] = {{TEXT_MESSAGE, "",
                                                  [](VexaNPConnection* from, ByteReader& body) {
                                                      // Noted before the connection is destroyed, as the
                                                      // inbox is reached through it.
                                                      InboxOf(from)->messages.emplace_back(1, Bytes());
                                                      if (from == doomed)
                                                          VexaNPConnection::Destroy(&doomed);
                                                      else
                                                          hosting->StopHost();
                                                      // The connection is gone by now, but the message
                                                      // must stay readable until the handler returns.
                                                      EXPECT_EQ(body.U8(), 'x');   // still there
                                                  }},
                                                 {0, nullptr, nullptr}};
    // The same table serves both ends; the handler tells them apart by comparing the connection
    // with the client.
    host.protocol->hostTable = guest.protocol->clientTable = FATAL;
    for (Program* p : {&host, &guest}) p->protocol->EnableMessageTables(true);
    hosting = host.protocol;
    // First the client destroys itself in its handler, then the host stops in its own. The passes
    // fill different inboxes, so each expects exactly one message.
    for (bool atHost : {false, true}) {
        Connect();
        doomed = client;
        // All three are queued before the next tick, so they can arrive together and the last two
        // meet a connection that has ended.
        for (int i = 0; i < 3; ++i) (atHost ? client : host.Peer())->SendMessage(TEXT_MESSAGE, Text("xyz"));
        Inbox& inbox = atHost ? host.inbox : guest.inbox;
        ASSERT_TRUE(Run([&] { return !inbox.messages.empty(); }));
        EXPECT_EQ(inbox.messages.size(), 1u);   // the other two found nobody
        ASSERT_TRUE(Run([&] { return !host.Peer(); }));
        // The end of a client leaves the host running; only the second pass stops it.
        EXPECT_EQ(host.protocol->IsHosting(), !atHost);
    }
}

TEST_F(Connection, ACallbackMayDestroyItToo) {
    Connect();
    client->onRemoved = [this](VexaNPConnection* gone) {
        // Destroy sets the member to null at once, while Disconnect is still at work on the
        // object. The tick inside the callback gives the library a chance to free it too early.
        VexaNPConnection::Destroy(&client);
        guest.Tick();
        EXPECT_EQ(gone->name, "Vic");   // it keeps its memory until nobody works with it
    };
    client->Disconnect();
    EXPECT_EQ(client, nullptr);
    // It is off the list although its memory was kept for the callback.
    EXPECT_TRUE(guest.protocol->Connections().empty());
}

TEST_F(Connection, AHostThatStopsWhileSomebodyJoinsHasNoPeer) {
    // The callback agrees to the peer with 0, but has just ended the host that would take it.
    host.protocol->onPeerJoining = [this](VexaNPConnection*) {
        host.protocol->StopHost();
        return 0;
    };
    host.protocol->StartHost();
    client = guest.Join(host.Port());
    ASSERT_TRUE(Run([&] { return !host.protocol->IsHosting(); }));
    // Time for an accept that should not have been sent to arrive.
    for (int i = 0; i < 5; ++i) host.Tick(), guest.Tick();
    EXPECT_FALSE(client->connected);
}

// ---- Time-outs ----

TEST_F(Connection, SilenceEndsItAndTheClientComesBack) {
    guest.protocol->hostParams[NP_SILENCE_LIMIT] = 50;
    host.protocol->clientParams[NP_SILENCE_LIMIT] = 50;
    Connect();
    EXPECT_EQ(client->own[NP_SILENCE_LIMIT], 50);   // the host decides
    client->reconnect.on = true;
    client->reconnect.window = 200;
    client->reconnect.step = 10;
    // The host stays there but says nothing, so the client learns of the loss only by its own time
    // limit.
    host.protocol->quiet = true;
    ASSERT_TRUE(Run([&] { return client->state == NP_DISCONNECTED; }));
    EXPECT_EQ(client->why.code, VexaNPDisconnectInfo::TIMEOUT);
    EXPECT_EQ(client->why.reason, "NP.C:PT:CLNTTMOUT");
    host.protocol->quiet = false;
    // The same client object comes back without a new Join, and counts one drop and one reconnect.
    ASSERT_TRUE(Run([&] { return client->connected; }));
    EXPECT_EQ(client->drops, 1);
    EXPECT_EQ(client->reconnects, 1);
    EXPECT_EQ(client->Ping(), 0);
}

TEST_F(Connection, AFullQueueRefusesAndDisconnects) {
    guest.protocol->clientParams[NP_MESSAGE_LIMIT] = host.protocol->clientParams[NP_MESSAGE_LIMIT] = 10;
    // First the variant in which a full queue only refuses.
    host.protocol->clientParams[NP_LIMIT_DISCONNECTS] = 0;
    Connect();
    // There is no tick between these, so nothing leaves the queue and the tenth fills it.
    for (uint32_t i = 0; i < 10; ++i) EXPECT_EQ(SendCounted(client, i), 0);
    EXPECT_EQ(SendCounted(client, 10), -1);
    EXPECT_TRUE(client->connected);
    // The same send now ends the connection as well, at once and without a tick.
    client->own[NP_LIMIT_DISCONNECTS] = 1;
    EXPECT_EQ(SendCounted(client, 10), -1);
    EXPECT_EQ(client->state, NP_DISCONNECTED);
    EXPECT_EQ(client->why.code, VexaNPDisconnectInfo::QUEUE_FULL);
    // The ten that wait and the one that did not fit.
    EXPECT_EQ(client->why.number1, 11);
}

TEST_F(Connection, SettingsTravel) {
    Connect();
    VexaNPConnection* peer = host.Peer();
    peer->own[NP_PACKET_SIZE] = 777;
    peer->peer[NP_SEND_HOLDOFF] = 6;
    // The ends mirror each other: what the host sends as its own arrives in the client's peer
    // settings, and what it sends for its peer becomes the client's own.
    peer->SendParams(true, 1 << NP_PACKET_SIZE);
    peer->SendParams(false, 1 << NP_SEND_HOLDOFF | 1 << 16);
    // This was sent second, so the packet size must have arrived before it.
    ASSERT_TRUE(Run([&] { return client->own[NP_SEND_HOLDOFF] == 6; }));
    EXPECT_EQ(client->peer[NP_PACKET_SIZE], 777);

    // The client may not set the host's end, unless that allows it.
    client->peer[NP_IDLE_PACKET] = 5;
    for (bool allowed : {false, true}) {
        peer->own[NP_PEER_MAY_SET] = allowed;
        client->SendParams(false, 1 << NP_IDLE_PACKET);
        client->name = "New";
        client->SendName(0);
        // Sent last as a marker: once it has arrived, the settings and the name before it have
        // been handled, and a value that did not change was really refused.
        client->SendMessage(EMPTY_MESSAGE, {});
        // The host has just given this client a holdoff of 6; clearing it sends without that wait.
        client->ClearSendHoldoff();
        // The inbox is not emptied between the passes, hence 1 and then 2.
        ASSERT_TRUE(Run([&] { return host.inbox.messages.size() == (allowed ? 2u : 1u); }));
        EXPECT_EQ(peer->own[NP_IDLE_PACKET] == 5, allowed);
        EXPECT_EQ(peer->name, allowed ? "New" : "Vic");
    }
}

// ---- Delivery ----

TEST_F(Connection, CutsLargeMessagesAndPutsThemTogether) {
    for (Program* p : {&host, &guest}) p->protocol->clientParams[NP_PACKET_SIZE] = 1300;
    Connect();
    // Counts data packets to the host only; acknowledgements and other kinds would spoil the
    // numbers.
    guest.protocol->clientEvents.onSent = [&](uint32_t, int, uint8_t type, uint32_t, auto) {
        packets += type == (NP_TO_HOST | NP_DATA);
    };
    // Of 1300 bytes 18 are taken in each packet, and 4 more once per message. So 1278 just fits
    // one packet and 1279 needs two; 100000 + 4 bytes at 1282 each make 78 full packets and a
    // rest, 79.
    for (auto [size, count] : {std::pair{1300 - 18 - 4, 1}, {1300 - 18 - 3, 2}, {3000, 3}, {100000, 79}}) {
        Bytes body(static_cast<size_t>(size));
        // The bytes differ from piece to piece, so pieces joined in the wrong order would be
        // noticed.
        for (size_t i = 0; i < body.size(); ++i) body[i] = static_cast<uint8_t>(i * i >> 3);
        packets = 0;
        host.inbox.messages.clear();
        client->SendMessage(TEXT_MESSAGE, body);
        // Sends the whole message in one call, so the count is taken before anything can be sent
        // again.
        client->Process(NP_SEND);
        EXPECT_EQ(packets, count) << size;
        ASSERT_TRUE(Run([&] { return !host.inbox.messages.empty(); }));
        EXPECT_EQ(host.inbox.messages[0].second, body);
    }
    // One byte over the limit is refused at the sender.
    EXPECT_EQ(client->SendMessage(TEXT_MESSAGE, Bytes(NP_MESSAGE_MOST + 1)), -1);
}

TEST_F(Connection, AnOwnerMayBearOnlyShorterMessages) {
    host.protocol->messageMost = 4000;
    Connect();
    // The two large ones go first. The host must drop them and keep the connection, so that the
    // one of exactly 4000 bytes arrives as the first.
    for (size_t size : {20000, 60000, 4000}) client->SendMessage(TEXT_MESSAGE, Bytes(size));
    ASSERT_TRUE(Run([&] { return !host.inbox.messages.empty(); }));
    EXPECT_EQ(host.inbox.messages[0].second.size(), 4000u);
}

TEST_F(Connection, NothingIsSentWhenThereIsNothingToSay) {
    Connect();
    client->SendMessage(EMPTY_MESSAGE, {});
    ASSERT_TRUE(Run([&] { return host.inbox.messages.size() == 1; }));
    auto note = [&](auto...) { ++packets; };
    // Lets the acknowledgements of the message and of the joining pass before the counting begins.
    for (int i = 0; i < 5; ++i) host.Tick(), guest.Tick();
    packets = 0;
    host.protocol->hostEvents.onSent = guest.protocol->clientEvents.onSent = note;
    for (int i = 0; i < 100; ++i) host.Tick(), guest.Tick();
    EXPECT_EQ(packets, 0);   // empty packets must not answer each other
}

TEST_F(Connection, ThousandsOfMessagesSurviveABadLine) {
    host.protocol->StartHost();
    // The client is given the line's port and never learns the host's.
    BadLine line(host.Port());
    client = guest.Join(line.Port());
    ASSERT_TRUE(RunUntil([&] { return client->connected && host.Peer(); }, host, line, guest));
    constexpr uint32_t COUNT = 5000;
    uint32_t there = 0, back = 0;
    guest.protocol->clientEvents.onAckReceived = [this](VexaNPConnection*) { ++packets; };
    EXPECT_TRUE(RunUntil(
        [&] {
            // The condition also sends, 50 messages each way per round, so sending goes on while
            // earlier ones are lost and repeated. All 5000 are queued after 100 rounds.
            for (int i = 0; i < 50; ++i) {
                if (there < COUNT) SendCounted(client, there++);
                if (back < COUNT) SendCounted(host.Peer(), back++);
            }
            return host.inbox.next == COUNT && guest.inbox.next == COUNT;
        },
        host, line, guest));
    EXPECT_TRUE(host.inbox.inOrder && guest.inbox.inOrder);
    EXPECT_EQ(host.inbox.next, COUNT);
    EXPECT_EQ(guest.inbox.next, COUNT);
    EXPECT_GT(packets, 0);
}

// Two programs. TARNWATCH_LONG=1 exchanges the full million; the everyday test is content with less.
TEST(TwoPrograms, ExchangeCountedMessagesOverABadLine) {
    const uint32_t COUNT = std::getenv("TARNWATCH_LONG") ? 1000000 : 100000;
    // The lambda carries its own count of what was sent. After the fork each process has its own
    // copy, so the two directions count separately.
    auto talk = [COUNT, sent = 0u](Program& program, VexaNPConnection* connection) mutable {
        // At most 400 per round, and no more than 20000 ahead of what has come from the other
        // side. This holds back the faster end and keeps its queue bounded.
        for (int i = 0; i < 400 && sent < COUNT && sent < program.inbox.next + 20000; ++i)
            SendCounted(connection, sent++);
        program.Tick();
        std::this_thread::yield();
    };
    // One minute and a millisecond per message: 160 seconds for the everyday count. The child
    // inherits the start, so both give up at about the same time.
    auto inTime = [COUNT, start = time_TickMs()] { return time_TickMs() - start < 60000 + COUNT; };

    Program host;
    host.protocol->StartHost();
    // Made before the fork, but only the parent ticks it and the host; the child uses nothing of
    // it but the port number.
    BadLine line(host.Port());
    OtherProgram other([&] {
        Program guest;
        VexaNPConnection* client = guest.Join(line.Port());
        // Having received everything is not enough. If the child left while messages of its own
        // were unacknowledged, those lost on the line would never be sent again and the host would
        // wait in vain.
        while ((guest.inbox.next < COUNT || client->HasUnacknowledged()) && inTime()) {
            if (client->connected)
                talk(guest, client);
            else
                guest.Tick();
        }
        // The child's checks reach the test only through this result, which becomes its exit code.
        return guest.inbox.next == COUNT && guest.inbox.inOrder;
    });
    while (!other.Ended() && inTime()) {
        line.Tick();
        // Asked anew in each round, because the peer appears only when the child has joined and
        // may go before the loop ends.
        if (VexaNPConnection* peer = host.Peer())
            talk(host, peer);
        else
            host.Tick();
    }
    // Waits for the child if the time ran out first; the child stops by the same limit.
    EXPECT_TRUE(other.Succeeded());
    EXPECT_EQ(host.inbox.next, COUNT);
    EXPECT_TRUE(host.inbox.inOrder);
}

}   // namespace
