// Frames, chunks and fields as they travel, and sockets.
#include "platform/socket.h"
#include "platform/system/timer.h"
#include "programs.h"
#include "vexa/text/address.h"
#include "vexa/text/scramble.h"
#include "vexa/wire/fields.h"
#include "vexa/wire/manager.h"
#include <gtest/gtest.h>

namespace {

// The sequence begins with the given value, so Numbers(n, 1) yields a body that Listener number 1
// accepts.
Bytes Numbers(size_t length, uint8_t first = 0) {
    Bytes bytes(length);
    for (size_t i = 0; i < length; ++i) bytes[i] = static_cast<uint8_t>(first + i * 3);
    return bytes;
}

TEST(Frame, CarriesEveryLength) {
    // A 32-bit checksum needs 32 bytes to spread over, one bit in each, so 31, 32 and 33 try both
    // sides of the change of form.
    for (size_t length : {1u, 31u, 32u, 33u, 1300u}) {
        Bytes plain = Numbers(length), frame(length + 4);
        ASSERT_EQ(VexaUdpSocket::WrapFrame(plain, frame), length + 4);
        // From 32 bytes on the checksum travels in the lowest bits, and the word keeps those that were there.
        uint32_t word = ByteReader(frame).U32();
        EXPECT_EQ(word == VexaCrc32(plain.data(), length), length < 32) << length;
        EXPECT_EQ(word & 1, length < 32 ? word & 1 : 0u);
        // Damages the first byte of the word, one near the middle and the last of the body. The
        // flipped bit is not the lowest, so it is not one of those that carry the checksum.
        for (size_t damaged : {size_t{0}, length / 2, length + 3}) {
            Bytes bad = frame;
            bad[damaged] ^= 0x20;
            EXPECT_TRUE(VexaUdpSocket::UnwrapFrame(bad).empty()) << length << " " << damaged;
        }
        auto back = VexaUdpSocket::UnwrapFrame(frame);
        EXPECT_EQ(Bytes(back.begin(), back.end()), plain);
    }
    // One byte needs a frame of 5, so wrapping into 4 reports 0. A frame of 4 has no space for a
    // body and unwraps to nothing.
    Bytes small(4);
    EXPECT_EQ(VexaUdpSocket::WrapFrame(Bytes{1}, small), 0u);
    EXPECT_TRUE(VexaUdpSocket::UnwrapFrame(small).empty());
}

TEST(Frame, AZeroWordMayMeanALongHead) {
    // All carriers even: the word of the short form is 0. Byte 9 of the frame would be the length of a long head,
    // both a small and a large one.
    for (uint8_t ninth : {2, 40, 250}) {
        Bytes plain(64, 2), frame(68);
        plain[5] = ninth;
        VexaUdpSocket::WrapFrame(plain, frame);
        ASSERT_EQ(ByteReader(frame).U32(), 0u);
        auto back = VexaUdpSocket::UnwrapFrame(frame);
        EXPECT_EQ(Bytes(back.begin(), back.end()), plain) << int{ninth};
    }
    Bytes plain = Numbers(50), frame(54);
    VexaUdpSocket::WrapFrame(plain, frame);
    Bytes longer(12);   // zeros, the word at 4, the length of the head at 9
    // Word and body both come from the wrapped frame. Wrapping has changed the lowest bits of the
    // first 32 body bytes, so the bytes of plain would not match this word.
    std::copy(frame.begin(), frame.begin() + 4, longer.begin() + 4);
    longer[9] = 12;
    longer.insert(longer.end(), frame.begin() + 4, frame.end());
    auto back = VexaUdpSocket::UnwrapFrame(longer);
    EXPECT_EQ(Bytes(back.begin(), back.end()), plain);
}

TEST(Chunks, AreReadAsTheyWereWritten) {
    // 255 and 256 lie either side of what one length byte can hold; an empty payload is still a
    // chunk that reads back.
    for (size_t length : {0u, 1u, 255u, 256u, 5000u}) {
        Bytes payload = Numbers(length);
        ByteWriter out;
        VexaNP::WriteChunk(&out, {9, NP_FIRST_PART, true, payload});
        EXPECT_EQ(out.Position(), length + static_cast<size_t>(VexaNP::ChunkHeaderSize(length)));
        ByteReader in(out.Data());
        VexaNPPacketChunk chunk;
        ASSERT_TRUE(VexaNP::ReadChunk(&in, &chunk));
        EXPECT_EQ(chunk.id, 9);
        EXPECT_EQ(chunk.flags, NP_FIRST_PART);
        EXPECT_TRUE(chunk.internal);
        EXPECT_EQ(Bytes(chunk.payload.begin(), chunk.payload.end()), payload);
        EXPECT_FALSE(VexaNP::ReadChunk(&in, &chunk));
        if (length > 0) {
            in = ByteReader(out.Data().data(), out.Position() - 1);
            EXPECT_FALSE(VexaNP::ReadChunk(&in, &chunk));   // claims more than is there
        }
    }
}

TEST(Fields, KeepDefaultsForWhatIsMissing) {
    ByteWriter out;
    VexaNPFieldWriter writer(&out);
    // The limit of 8 counts a terminator, so 7 characters remain: "a name " with its space.
    writer.Text("NA", "a name that is too long", 8);
    // An empty text is left out unless ALWAYS is given, and so is a number of 0. The reader then
    // leaves the variable as it was: password stays "kept" and players 5, while SN is written and
    // empties session.
    writer.Text("PW", "", 64);
    writer.Text("SN", "", 64, writer.ALWAYS);
    writer.Number("CI", 7);
    writer.Number("NP", 0);
    writer.Put("CU", Bytes{1});
    writer.Put("cu", Bytes{2});
    std::string name, password = "kept", session = "old";
    uint32_t id = 0, players = 5;
    VexaNPFieldReader reader{ByteReader(out.Data())};
    reader.Text("na", name, 64);
    reader.Text("PW", password, 64);
    reader.Text("SN", session, 64);
    reader.Number("ci", id);
    reader.Number("NP", players);
    EXPECT_EQ(name, "a name ");
    EXPECT_EQ(password, "kept");
    EXPECT_EQ(session, "");
    EXPECT_EQ(id, 7u);
    EXPECT_EQ(players, 5u);
    // Tags match whatever their case, so CU and cu count as the same field.
    EXPECT_EQ(reader.All("CU").size(), 2u);

    // Takes away the only value byte of the last field. That field is dropped, and the CU before
    // it still reads.
    Bytes cut = out.Data();
    cut.resize(cut.size() - 1);
    EXPECT_EQ(VexaNPFieldReader{ByteReader(cut)}.All("CU").size(), 1u);
}

VexaUdpOptions Ports(int first, int last) {
    return {.address = ADDRESS_SELF, .firstPort = first, .lastPort = last, .portStep = 1};
}

TEST(Socket, TakesTheFirstFreePort) {
    VexaUdpSocket* sockets[3] = {};
    int port = 40960;   // one that is free with its two neighbours
    for (; port < 60000; port += 3) {
        for (int i = 0; i < 3; ++i) sockets[i] = VexaUdpSocket::Open(VexaLib::Global(), Ports(port, port + 2));
        // The range holds three ports and each open socket keeps one, so a third success means
        // that all three were free.
        if (sockets[2]) break;
        for (auto& socket : sockets) VexaUdpSocket::Close(&socket);
    }
    ASSERT_TRUE(sockets[2]);
    for (int i = 0; i < 3; ++i) EXPECT_EQ(sockets[i]->BoundPort(), port + i);
    EXPECT_EQ(VexaUdpSocket::Open(VexaLib::Global(), Ports(port, port + 2)), nullptr);
    VexaUdpSocket::Close(&sockets[1]);
    VexaUdpOptions random = Ports(port, port + 2);
    // Only the middle port is free. Wherever the search starts, it has to go round the whole range
    // to find it.
    random.randomStart = true;
    sockets[1] = VexaUdpSocket::Open(VexaLib::Global(), random);
    EXPECT_EQ(sockets[1] ? sockets[1]->BoundPort() : 0, port + 1);
    for (auto& socket : sockets) VexaUdpSocket::Close(&socket);
}

TEST(Socket, SkipsBlockedAddresses) {
    VexaIpFilter filter;
    VexaUdpOptions options = Ports(0, 0);
    options.filter = &filter;
    VexaUdpSocket* socket = VexaUdpSocket::Open(VexaLib::Global(), options);
    ASSERT_TRUE(socket);
    uint32_t address;
    int port;
    std::span<uint8_t> datagram;
    EXPECT_EQ(socket->Send(ADDRESS_SELF, socket->BoundPort(), Bytes{5}, true), 0);
    // Sent before the filter had an entry, so the datagram is already on its way when its address
    // gets blocked. The ends of a range may come in either order, and adding the same range again
    // gives the same index.
    int index = filter.Add(VexaNet::ResolveHost("127.0.0.9", false), VexaNet::ResolveHost("126.0.0.0", false));
    EXPECT_EQ(index, filter.Add(VexaNet::ResolveHost("126.0.0.0", false), VexaNet::ResolveHost("127.0.0.9", false)));
    // A blocked datagram is taken off the socket and reported as success with nothing in it, which
    // differs from NOTHING, the result when none was waiting.
    EXPECT_EQ(socket->Receive(&address, &port, &datagram, true), 0);
    EXPECT_TRUE(datagram.empty());
    EXPECT_EQ(socket->Send(ADDRESS_SELF, socket->BoundPort(), Bytes{5}, true), 0);   // says so, and sends nothing
    EXPECT_EQ(socket->Receive(&address, &port, &datagram, true), VexaUdpSocket::NOTHING);
    // One hit for the datagram received and one for the send that was held back.
    EXPECT_EQ(filter.FindId(1)->hits, 2u);
    VexaUdpSocket::Close(&socket);
}

// Takes datagrams whose first body byte is its own number.
struct Listener : VexaNPInstance {
    // Registers itself here and leaves the manager in its destructor. End deletes the object, so a
    // Listener has to come from new.
    explicit Listener(VexaNPManager* m, uint8_t n) : manager(m), number(n) { manager->Add(this); }
    ~Listener() override { manager->Remove(this); }
    bool Dispatch(VexaNPDatagram& datagram) override {
        // False means that the datagram is not for this one; when no listener takes it, the
        // manager drops it as NOBODYS.
        if (datagram.body.empty() || datagram.body[0] != number) return false;
        got.emplace_back(datagram.body.begin(), datagram.body.end());
        from = {datagram.address, datagram.port};
        return true;
    }
    void Process(int steps) override {
        processed = steps;
        // The pointer is cleared before the call, because the other listener is deleted by it and
        // a later step must not reach it again.
        if (ends) std::exchange(ends, nullptr)->End();
    }
    bool HasPeerInRange(uint32_t low, uint32_t high) const override { return low <= 0x7F000001 && high >= 0x7F000001; }
    void FlushLogs() override {}
    void End() override { delete this; }

    VexaNPManager* manager;
    uint8_t number;
    std::vector<Bytes> got;
    std::pair<uint32_t, int> from;
    int processed = 0;
    Listener* ends = nullptr;   // another, in its next step
};

struct Manager : testing::Test {
    Manager() {
        manager->options.address = ADDRESS_SELF;
        manager->options.firstPort = manager->options.lastPort = 0;
        manager->onDropped = [this](uint32_t, int, auto, VexaNPDrop reason) { drops.push_back(reason); };
    }
    ~Manager() override { VexaNPManager::Destroy(&manager); }
    // The type byte stays readable; scrambling starts at the second byte. The key has to be the
    // one the manager uses, or the first body byte would match no listener.
    static Bytes Datagram(const Bytes& body) {   // a type, then the scrambled body
        Bytes bytes{NP_ENUM_REQUEST};
        bytes.insert(bytes.end(), body.begin(), body.end());
        VexaScramble::Encode(bytes.data() + 1, static_cast<int>(body.size()), VEXA_DATAGRAM_KEY);
        return bytes;
    }
    // Must stay above the listeners: members are set up in this order, and each Listener calls Add
    // on the manager as it is made. The second one added is found as protocol 2.
    VexaNPManager* manager = VexaNPManager::Create(VexaLib::Global());
    Listener *one = new Listener(manager, 1), *two = new Listener(manager, 2);
    std::vector<VexaNPDrop> drops;
};

TEST_F(Manager, AddressZeroNeedsNoNetwork) {
    manager->SendRaw(0, 777, Datagram({2, 5, 6}));
    manager->SendRaw(0, 777, Datagram({3}));
    // No socket has been opened, so a real address fails, while the two datagrams to address 0
    // wait inside the manager for the next receive.
    EXPECT_EQ(manager->SendRaw(ADDRESS_SELF, 777, Datagram({2})), -1);
    manager->Process(NP_RECEIVE);
    EXPECT_EQ(two->got, (std::vector<Bytes>{{2, 5, 6}}));
    EXPECT_EQ(two->from, (std::pair<uint32_t, int>(0, 777)));
    EXPECT_TRUE(one->got.empty());
    EXPECT_EQ(drops, std::vector{VexaNPDrop::NOBODYS});
    manager->Process(26);
    EXPECT_EQ(two->processed, 26);
    EXPECT_EQ(manager->FindProtocol(2), two);
    // The higher end is given first, while Listener expects the low one first, so the manager has
    // to put them in order.
    EXPECT_TRUE(manager->HasPeerInRange(ADDRESS_SELF, 0x0000007F));
}

TEST_F(Manager, AProtocolMayEndAnother) {
    // two is deleted and takes itself off the manager's list while the manager is still going
    // through it, so that loop must cope with a later entry vanishing.
    one->ends = two;   // the game leaves the lobby
    manager->Process(26);
    EXPECT_EQ(one->processed, 26);
    EXPECT_EQ(manager->FindProtocol(2), nullptr);
}

TEST_F(Manager, LosesWhatItIsAskedToLose) {
    // The losses are percentages and apply to address 0 as well. Clearing got first makes each
    // result count its own thousand only.
    auto delivered = [&](int receiveLoss, int sendLoss) {
        one->got.clear();
        manager->receiveLoss = receiveLoss;
        manager->sendLoss = sendLoss;
        for (int i = 0; i < 1000; ++i) manager->SendRaw(0, 1, Datagram({1}));
        manager->Process(NP_RECEIVE);
        return one->got.size();
    };
    EXPECT_EQ(delivered(0, 0), 1000u);
    EXPECT_EQ(delivered(0, 100), 0u);
    EXPECT_EQ(delivered(100, 0), 0u);
    EXPECT_EQ(drops.back(), VexaNPDrop::ALL_LOST);
    size_t half = delivered(50, 0);
    // With 1000 tries at 50 percent the spread is about 16, so 150 either side of 500 leaves
    // chance no real part in a failure.
    EXPECT_GT(half, 350u);
    EXPECT_LT(half, 650u);
    EXPECT_EQ(drops.back(), VexaNPDrop::LOST);
}

TEST_F(Manager, AnswersTheJunction) {
    ASSERT_EQ(manager->OpenSocket(), 0);
    int junction = udp_Open(ADDRESS_SELF, 0), port = 0;
    socket_GetBound(junction, nullptr, &port);
    two->answersJunction = true;
    two->instanceId = 123456;
    for (size_t size : {47u, 48u}) {
        ByteWriter request;
        request.U16(0x1071);
        // Both requests claim 48 bytes, but the first has only 47 and so is not taken for a
        // request. They name the instance id set on two.
        request.U16(48);
        request.U32(ADDRESS_SELF);
        request.U32(static_cast<uint32_t>(port));
        request.U32(123456);
        request.Zeros(size - request.Position());
        Bytes frame(size + 4);
        VexaUdpSocket::WrapFrame(request.Data(), frame);
        udp_Send(junction, ADDRESS_SELF, manager->Socket()->BoundPort(), frame.data(), static_cast<int>(frame.size()));
    }
    manager->Process(NP_RECEIVE);
    EXPECT_EQ(drops, std::vector{VexaNPDrop::NOBODYS});   // the shorter one is a datagram like any other
    Bytes answer(8);
    // 4 bytes of frame and 4 of payload: 0x1072 and the length 4, each with its low byte first.
    EXPECT_EQ(udp_Receive(junction, nullptr, nullptr, answer.data(), 8), 8);
    auto payload = VexaUdpSocket::UnwrapFrame(answer);
    EXPECT_EQ(Bytes(payload.begin(), payload.end()), (Bytes{0x72, 0x10, 4, 0}));
    socket_Close(&junction);
}

// Another program sends good and damaged datagrams; the good ones come back to it.
TEST_F(Manager, ExchangesDatagramsWithAnotherProgram) {
    constexpr int COUNT = 300;
    ASSERT_EQ(manager->OpenSocket(), 0);
    int port = manager->Socket()->BoundPort();
    OtherProgram other([port] {
        int socket = udp_Open(ADDRESS_SELF, 0), answers = 0;
        Bytes answer(2000);
        // The system's buffers are small: no more than ten are under way. One that is lost all the same ends the test.
        for (int sent = 0, start = static_cast<int>(time_TickMs()); answers < COUNT || sent < 2 * COUNT;) {
            if (static_cast<int>(time_TickMs()) - start > 30000) return false;
            while (udp_Receive(socket, nullptr, nullptr, answer.data(), 2000) > 0) ++answers;
            // Waits once everything is sent, or while more than ten good ones lack an answer. Half
            // of sent counts the good ones, as they alternate with damaged ones.
            if (sent == 2 * COUNT || sent / 2 > answers + 10) {
                usleep(100);
                continue;
            }
            Bytes plain = Datagram(Numbers(static_cast<size_t>(sent / 2 + 1), 1)), frame(plain.size() + 4);
            VexaUdpSocket::WrapFrame(plain, frame);
            // Each body goes out twice, whole and then with one bit flipped, and the place moves
            // along the frame. Datagram 7 has a frame of 9 bytes and is hurt at byte 7.
            if (sent % 2) frame[static_cast<size_t>(sent) % frame.size()] ^= 4;
            udp_Send(socket, ADDRESS_SELF, port, frame.data(), static_cast<int>(frame.size()));
            ++sent;
        }
        return true;
    });
    size_t answered = 0;
    for (uint32_t start = time_TickMs(); answered < COUNT && time_TickMs() - start < 30000; usleep(100)) {
        manager->Process(NP_RECEIVE);
        for (; answered < one->got.size(); ++answered)
            manager->SendRaw(one->from.first, one->from.second, Datagram(one->got[answered]));
    }
    EXPECT_TRUE(other.Succeeded());
    // The last damaged datagram follows the last good one and may still be unread when the loop
    // ends. The other program has sent everything by now, so this pass picks it up before the
    // drops are counted.
    manager->Process(NP_RECEIVE);
    ASSERT_EQ(one->got.size(), static_cast<size_t>(COUNT));
    for (size_t i = 0; i < one->got.size(); ++i) EXPECT_EQ(one->got[i], Numbers(i + 1, 1));
    EXPECT_EQ(std::count(drops.begin(), drops.end(), VexaNPDrop::BAD_FRAME), COUNT);
}

// Junk costs time too, and must not hold the tick longer than its budget.
TEST_F(Manager, JunkCannotHoldTheTick) {
    ASSERT_EQ(manager->OpenSocket(), 0);
    int stranger = udp_Open(ADDRESS_SELF, 0), reads = 0;
    manager->onRaw = [&](uint32_t, int, auto) {   // for each one read, another comes
        ++reads;
        udp_Send(stranger, ADDRESS_SELF, manager->Socket()->BoundPort(), "junk", 4);
    };
    // Sends the first one and already counts as one read, which is why more than 1 is asked for
    // below. The socket then never runs empty, and only the limit of 20 can end the pass.
    manager->onRaw(0, 0, {});
    manager->Process(NP_RECEIVE, 20);
    EXPECT_GT(reads, 1);
    EXPECT_EQ(manager->CutPasses(), 1);
    socket_Close(&stranger);
}

}   // namespace
