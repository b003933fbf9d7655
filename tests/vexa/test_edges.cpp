// Corners of the library that the game seldom or never reaches.
#include "programs.h"
#include "vexa/data/containers.h"
#include "vexa/data/vars.h"
#include "vexa/files/folder.h"
#include "vexa/files/registry.h"
#include "vexa/files/settings.h"
#include "vexa/service/gateway.h"
#include "vexa/service/ping.h"
#include "vexa/service/statement.h"
#include <cstring>
#include <dlfcn.h>
#include <gtest/gtest.h>
#include <netdb.h>

// This program's resolver knows one more name, with two addresses.
extern "C" int getaddrinfo(const char* name, const char* service, const addrinfo* hints, addrinfo** found) {
    // RTLD_NEXT finds the next definition after this program's own, which is the system's
    // resolver. Calling getaddrinfo by name here would only come back to this function.
    auto resolve = reinterpret_cast<decltype(&getaddrinfo)>(dlsym(RTLD_NEXT, "getaddrinfo"));
    // A null name is legal for getaddrinfo but not for strcmp, so it is tested first and passed on
    // like every name but the one.
    if (!name || std::strcmp(name, "two.test") != 0) return resolve(name, service, hints, found);
    // The first address comes from a block reserved for documentation, so no real machine should
    // answer there. If this lookup fails, its error is returned and nothing is appended.
    if (int error = resolve("192.0.2.1", service, hints, found)) return error;
    addrinfo** end = found;
    while (*end) end = &(*end)->ai_next;
    return resolve("127.0.0.1", service, hints, end);
}

namespace {

TEST(GatewayNames, ANamesFirstAddressIsTheOneThatIsAsked) {
    int second = udp_Open(ADDRESS_SELF, 0);
    VexaGateManager gate(VexaLib::Global());
    gate.host = "two.test";
    gate.request = "where";
    gate.local.address = ADDRESS_SELF;   // nothing leaves the machine from there
    // The socket was opened on port 0, which lets the system choose, so the real port has to be
    // read back before the gate can aim at it.
    socket_GetBound(second, nullptr, &gate.port);
    ASSERT_EQ(gate.Start(), 0);
    // Proving that nothing comes takes time: the worker gets 100 ms in which it could send to the
    // wrong address.
    std::this_thread::sleep_for(std::chrono::milliseconds(100));
    gate.Stop();
    uint8_t datagram[64];
    EXPECT_EQ(udp_Receive(second, nullptr, nullptr, datagram, sizeof datagram), SOCKET_NOTHING);
    socket_Close(&second);
}

// Overwrites a block's link with an address that belongs to no block. The check has to report this
// and name the block it came from, not follow the link and crash.
TEST(VexaMemory, ACheckEndsAtALinkThatLeadsNowhere) {
    constexpr size_t BEFORE_DATA = 48;   // of a block's link to the next one
    VexaLibContext context;
    // Alloc returns the start of the data, so stepping back 48 bytes lands on the link in the
    // block's header. The number must follow any change of that header's layout.
    auto* link = static_cast<uint8_t*>(VexaMem::Alloc(&context, 8, 0, "first")) - BEFORE_DATA;
    uintptr_t wild = 0x1000, none = 0;
    std::memcpy(link, &wild, sizeof wild);
    std::string problem;
    EXPECT_EQ(context.CheckAll(&problem), -1);
    EXPECT_EQ(problem, "VexaMem buffer problem!!!! BUFFERSCANCRASH [first]");
    // The context is destroyed at the end of the test, so the wild link is replaced by a null one,
    // which ends the list.
    std::memcpy(link, &none, sizeof none);
}

// The pair a=1 takes 5 of the 20 bytes and the 40-character value cannot fit. The last pair is as
// small as the first and would fit in the 15 bytes left, so a result of 5 and not 10 shows that
// packing stops instead of skipping.
TEST(VexaVars, PackingEndsAtTheFirstThatDoesNotFit) {
    VexaVarManager vars;
    vars.Set(0, "a", "1");
    vars.Set(0, "long", std::string(40, 'x'));
    vars.Set(0, "b", "2");
    uint8_t buffer[20];
    size_t used = 0;
    EXPECT_EQ(vars.PackPairs(buffer, &used), -1);
    EXPECT_EQ(used, 5u);
}

// A host and a guest that are already connected when a test body starts. The tests use both ends
// directly, through client and host.Peer().
struct Joined : testing::Test {
    void SetUp() override {
        host.protocol->StartHost();
        client = guest.Join(host.Port());
        // Both ends are waited for, because the guest may know of the connection at another moment
        // than the host, and host.Peer() must not be null later.
        ASSERT_TRUE(RunUntil([&] { return client->connected && host.Peer(); }, host, guest));
    }
    // Members are destroyed in reverse order of declaration, so these stand before the programs
    // whose callbacks write into them.
    Bytes sent, received, delivered;   // outlive the programs
    Program host, guest;
    VexaNPConnection* client = nullptr;
};

// Takes the same datagram at three points, as the guest sends it, as the host receives it and as
// it is handed on as data, and expects equal bytes.
TEST_F(Joined, TheLogsSeeADatagramAsItWasSent) {
    auto keep = [](Bytes* to, std::span<const uint8_t> datagram) { to->assign(datagram.begin(), datagram.end()); };
    guest.protocol->clientEvents.onSent = [=, this](auto, auto, auto, auto, auto datagram) { keep(&sent, datagram); };
    host.protocol->hostEvents.onReceived = [=, this](auto, auto, auto, auto datagram) { keep(&received, datagram); };
    host.protocol->hostEvents.onData = [=, this](auto, auto, auto, auto datagram) { keep(&delivered, datagram); };
    SendCounted(client, 0);
    // From here on only the host is ticked, so no later datagram of the guest can overwrite the
    // one kept in sent.
    guest.Tick();
    ASSERT_TRUE(RunUntil([&] { return host.inbox.next == 1; }, host));
    EXPECT_EQ(received, sent);
    EXPECT_EQ(delivered, sent);
}

// The new name is already on its way when the client begins to close, so it arrives at an end that
// is closing.
TEST_F(Joined, AClosingEndIgnoresTheLibrarysMessages) {
    host.Peer()->secondName = "another";
    host.Peer()->SendName(1);
    host.Tick();
    client->BeginClose();
    bool arrived = false;
    // Without this sign that the datagram was really taken in, an unchanged name would prove
    // nothing.
    guest.protocol->clientEvents.onData = [&arrived](auto...) { arrived = true; };
    ASSERT_TRUE(RunUntil([&] { return arrived; }, guest));
    EXPECT_EQ(client->secondName, "A game");
}

TEST_F(Joined, TheBuffersBoundWhatTravels) {
    const Bytes datagram(100, 0xEE);
    int dropped = 0;
    // Only drops for this one reason count; the comparison adds 1 or 0.
    host.manager->onDropped = [&dropped](auto, auto, auto, VexaNPDrop why) { dropped += why == VexaNPDrop::BAD_FRAME; };
    // A datagram travels inside a frame, so a buffer of 100 bytes is too small for a datagram of
    // 100.
    host.manager->SetReceiveBuffer(100);
    EXPECT_EQ(guest.manager->SendRaw(ADDRESS_SELF, host.Port(), datagram), 0);
    EXPECT_TRUE(RunUntil([&] { return dropped == 1; }, host));
    // The sender's limit leaves 3 bytes beside the datagram, still less than the frame needs, so
    // SendRaw refuses it before it travels.
    guest.manager->SetSocketOption3(103);
    EXPECT_EQ(guest.manager->SendRaw(ADDRESS_SELF, host.Port(), datagram), -1);
    host.manager->SetSocketOption4(50);
    // Opening the socket again must keep the size that was set before it.
    ASSERT_EQ(host.manager->OpenSocket(), 0);
    EXPECT_EQ(host.manager->options.frameReceiveBuffer, 50);
}

TEST_F(Joined, TheLastHostingKeepsItsLength) {
    std::this_thread::sleep_for(std::chrono::milliseconds(5));
    host.protocol->StopHost();
    uint32_t length = host.protocol->HostingTime();
    // One millisecond less than the sleep, since times in whole milliseconds can lose a part at
    // either end.
    EXPECT_GE(length, 4u);
    std::this_thread::sleep_for(std::chrono::milliseconds(5));
    EXPECT_EQ(host.protocol->HostingTime(), length);
}

// Two blocks of 3000 bytes fit into the pool of 8192 with 2192 left for their headers. The context
// counts 6000, the sizes asked for, and removing the pool takes both blocks out of the count
// without freeing them one by one.
TEST(VexaMemory, APoolGoesWithItsBlocks) {
    VexaLibContext context("pooled", 0, 4096, /*mostPools=*/1);
    uint8_t* pool = context.AddPool(8192);
    for (int i = 0; i < 2; ++i) EXPECT_NE(VexaMem::Alloc(&context, 3000, VexaMem::POOLS_ONLY, "block"), nullptr);
    EXPECT_EQ(context.bytesInUse, 6000);
    context.RemovePool(pool);
    EXPECT_EQ(context.bytesInUse, 0);
    EXPECT_TRUE(context.pools.empty());
}

TEST(VexaTexts, SmallHelpers) {
    const VexaTextRow rows[] = {{"one", 1}, {"two", 2}, {nullptr, 0}};
    EXPECT_EQ(VexaTable::FindText(rows, "TWO"), &rows[1]);
    EXPECT_EQ(VexaTable::FindText(rows, "three"), nullptr);
    EXPECT_EQ(VexaStr::HexDump(Bytes{1, 2, 3}, 2), "01 02");

    std::string scrambled = "Gate 42";
    VexaScramble::EncodeAlnum(scrambled, "key");
    EXPECT_TRUE(VexaScramble::CheckAlnum("Gate 42", scrambled, "key"));
    EXPECT_FALSE(VexaScramble::CheckAlnum("GATE 42", scrambled, "key"));
    EXPECT_TRUE(VexaScramble::CheckAlnumNoCase("GATE 42", scrambled, "key"));
    // The text was scrambled with its digits, so a check that treats only letters as scrambled
    // does not match at 42. The first four characters are all letters, and there the two forms
    // agree.
    EXPECT_FALSE(VexaScramble::CheckLetters("Gate 42", scrambled, "key"));
    EXPECT_TRUE(VexaScramble::CheckLettersNoCase("GATE", scrambled.substr(0, 4), "key"));

    size_t length = 0;
    // Space, tab, return and line feed make 4; the space after the x is not reached.
    EXPECT_TRUE(VexaTime::SkipSpace(" \t\r\nx ", &length));
    EXPECT_EQ(length, 4u);
    EXPECT_FALSE(VexaTime::SkipSpace("x", &length));
    int32_t value = 0;
    for (const char* wrong : {"", "d", "12.5", "12h"})
        EXPECT_FALSE(VexaTime::ParseCount(wrong, &value, &length)) << wrong;
    // A leading zero does not make the count octal, and the D belongs to it, so the length is 4
    // and the value 12.
    EXPECT_TRUE(VexaTime::ParseCount("012D x", &value, &length));
    EXPECT_EQ(value, 12);
    EXPECT_EQ(length, 4u);
}

TEST(VexaFiles, NumbersImagesAndStreams) {
    auto file = VexaFile::Open({}, VexaFile::MEMORY);
    file->Write(int16_t{-2});
    file->Write(uint64_t{0x0102030405060708});
    EXPECT_EQ(file->Image(), (Bytes{0xFE, 0xFF, 8, 7, 6, 5, 4, 3, 2, 1}));
    // Cuts the 10 bytes to 7: 2 for the small number and only 5 of the large one's 8.
    file->SetMemorySize(7);
    file->Seek(0, 0);
    int16_t small = 0;
    // Must start at zero, because the short read fills just the five low bytes and leaves the
    // upper three as they were.
    uint64_t large = 0;
    EXPECT_EQ(file->Read(&small), 2);
    EXPECT_EQ(file->Read(&large), 5);
    EXPECT_EQ(small, -2);
    EXPECT_EQ(large, 0x0405060708u);

    char text[64] = {};
    std::FILE* stream = fmemopen(text, sizeof text, "w");
    EXPECT_EQ(VexaStream::WriteHexDump(stream, ">", Bytes{'A'}, 31, 1, /*characters=*/true), 0);
    // Closing flushes the stream into the array, so it has to come before the comparison.
    std::fclose(stream);
    EXPECT_STREQ(text, ">$0000001f : 41     [A]\r\n");
    EXPECT_EQ(VexaReg::DeleteKey("HKEY_NOBODY\\Software"), -1);
}

TEST(VexaFiles, ALogLetsGoOfItsFile) {
    VexaLog log;
    log.Init("_kept.txt", VexaLog::KEEP_OPEN);
    log.OpenFile();
    // The name is removed while the log may still hold the file. Once CloseFile has let go, what
    // Enable writes must create a file anew, or SizeOf would find none under that name.
    EXPECT_EQ(VexaFile::Delete("_kept.txt"), 0);
    log.CloseFile();
    log.Enable(true);
    EXPECT_GT(VexaFile::SizeOf("_kept.txt"), 0);
}

TEST(VexaFiles, AnEmptyFolderStillHasAParent) {
    VexaDir::MakeFolders("bare");
    // An empty folder gives 0 because its pattern takes in everything; a narrower pattern without
    // a match gives -1, just as a missing folder does.
    EXPECT_EQ(VexaDir::CountEntries("bare\\*.*"), 0);
    EXPECT_EQ(VexaDir::CountEntries("bare\\*.txt"), -1);
    EXPECT_EQ(VexaDir::CountEntries("missing\\*.*"), -1);
    auto list = VexaDirList::Create("bare\\*.*", VexaDirList::WITH_PARENT);
    ASSERT_EQ(list.size(), 1u);
    EXPECT_EQ(list[0].name, "..");
    // 5300 ms are 5 seconds and 300 ms, and the field keeps the low byte of 300, which is 44.
    EXPECT_EQ(VexaDirDate::FromFileTime(5300).millisecond, 300 % 256);
}

TEST(VexaSettings, DefaultsMayBeNumbersOrScrambled) {
    uint32_t mask = 0;
    char word[8] = "";
    // The length is given so that the closing zero is scrambled too; a plain literal would end
    // before it. The string must outlive the table, which keeps only its c_str().
    std::string hidden = VexaScramble::EncodeText(std::string("open\0", 5), "key");
    VexaSettingRow table[] = {{.name = "mask", .variable = &mask, .type = VexaSettingType::UINT32, .defaultNumber = -1},
                              {"word", word, VexaSettingType::SCRAMBLED, sizeof word, hidden.c_str()},
                              {}};
    VexaSettings::ResetAll(table, /*raw=*/false, "key");
    EXPECT_EQ(mask, UINT32_MAX);
    EXPECT_EQ(VexaSettings::ToText(table[0]), "-1");
    EXPECT_STREQ(word, "open");
}

// The sorter works in an array it was lent, so it cannot grow: the third Add returns null. Had
// that row been taken, its key 1 would have come first instead of 'a' with key 3.
TEST(VexaSorter, SortsInTheCallersRows) {
    VexaSortManager<char>::Row rows[2] = {};
    VexaSortManager<char> sorter;
    sorter.Attach(rows);
    sorter.Add(5, {}, 'b');
    sorter.Add(3, {}, 'a');
    EXPECT_EQ(sorter.Add(1, {}, 'x'), nullptr);
    sorter.SortAscending();
    EXPECT_EQ(rows[0].value, 'a');
}

TEST(Statements, PartsAreReadAndReleased) {
    VexaStatement document;
    auto* top = VexaStatementObject::Create(&document, nullptr, "A");
    auto* child = VexaStatementObject::Create(&document, top, "B");
    auto* param = VexaStatementParam::Create(&document, top, "k", "abc");
    char value[4];
    int length = 0;
    EXPECT_EQ(top->GetValue("other", value, 4), STATEMENT_NO_PARAM);
    // Three characters and the closing zero need 4 bytes, so a size of 3 is refused.
    EXPECT_EQ(top->GetValue("k", value, 3), STATEMENT_VALUE_TOO_LONG);
    EXPECT_EQ(top->GetValue("K", value, 4, &length), 0);
    EXPECT_STREQ(value, "abc");
    EXPECT_EQ(length, 3);
    VexaStatementObject::Release(&document, &child);
    // Without the child, the object takes 4 bytes for itself and 10 for its parameter; after the
    // next release the 4 remain.
    EXPECT_EQ(top->EncodedSize(), 14u);
    VexaStatementParam::Release(top, &param);
    EXPECT_EQ(top->EncodedSize(), 4u);
}

TEST(Workers, StatesTimesAndNamesakes) {
    VexaPingManager pings;
    VexaPingEntry* first = pings.AddTarget("Host", 0);
    pings.AddTarget("other", 1);
    pings.AddTarget("HOST", 2);
    const VexaPingEntry& last = pings.Targets().back();
    EXPECT_EQ(std::pair(last.sameNameIndex, last.SameNameCount()), std::pair(2, 2));
    pings.RemoveTarget(&first);
    // Removing the first namesake moves the other up to index 1, and a name that stands alone has
    // a count of 0. The reference is used again here, so removing one entry must not move the
    // others.
    EXPECT_EQ(std::pair(last.sameNameIndex, last.SameNameCount()), std::pair(1, 0));

    VexaGateManager gate(VexaLib::Global());
    auto run = [](auto& manager) {
        EXPECT_EQ(manager.SetState(4), -1);
        EXPECT_EQ(manager.SetState(manager.RUNNING), 0);
        std::this_thread::sleep_for(std::chrono::milliseconds(5));
        EXPECT_EQ(manager.SetState(manager.DONE), 0);
        EXPECT_GE(manager.times.lastDuration, 4u);
    };
    run(pings);
    run(gate);
    EXPECT_EQ(gate.Start(), -1);   // it has no request
    // A failed Start sticks: not even the ready state is accepted afterwards.
    EXPECT_EQ(gate.SetState(gate.READY), -1);
}

}   // namespace
