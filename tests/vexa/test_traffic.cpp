// Messages, transfers and streams over a line that loses packets.
#include "programs.h"
#include "vexa/wire/fields.h"
#include <gtest/gtest.h>

namespace {

// ---- The sending half ----

struct SendQueue : testing::Test {
    VexaNPSendQueue queue{VexaLib::Global()};
    // Ticks come first here but Queue takes milliseconds first, so the two swap places in the
    // call. Zero sets no limit: message 4 in the expiry test has neither and outlasts the others.
    bool Add(uint8_t id, size_t length, uint32_t ticks = 0, uint32_t ms = 0) {
        return queue.Queue({id, 0, false, Bytes(length, id)}, ms, ticks);
    }
    // Gives one digit for each message part the queue still holds for a packet, in list order, so
    // ids must stay below 10. A message that was cut shows its digit under both packets.
    std::string Ids(uint32_t packet) const {
        std::string ids;
        const VexaNPMessageList* list = queue.Packet(packet);
        for (VexaNPMessage* m = list ? list->first : nullptr; m; m = m->next) ids += static_cast<char>('0' + m->id);
        return list ? ids : "gone";
    }
};

TEST_F(SendQueue, PacksWhatFitsAndForgetsWhatArrived) {
    for (uint8_t id = 1; id <= 6; ++id) Add(id, 20);
    // A 20-byte message takes 23 bytes with its header, so 46 holds exactly two. The 5 bytes added
    // next hold a header and 2 bytes of message 5, which leaves its other 18 for packet 3.
    EXPECT_EQ(queue.Pack(46, 0), 2);
    EXPECT_EQ(queue.Pack(46 + 5, 0), 3);   // the rest holds two bytes of the next one
    EXPECT_EQ(queue.Pack(1000, 0), 2);
    EXPECT_FALSE(queue.HasQueued());
    EXPECT_EQ(Ids(1) + " " + Ids(2) + " " + Ids(3), "12 345 56");
    EXPECT_EQ(queue.Packet(2)->last->flags, NP_FIRST_PART);
    EXPECT_EQ(queue.Packet(3)->first->flags, NP_LAST_PART);
    EXPECT_EQ(queue.Packet(3)->first->length, 18);
    queue.Acknowledge(2);
    EXPECT_EQ(Ids(2), "gone");
    EXPECT_EQ(queue.Count(), 2);
    // Number 99 was never sent, yet it clears packet 3: an acknowledgement covers the packets up
    // to its number, and LastSent does not move with it.
    queue.Acknowledge(99);
    EXPECT_EQ(Ids(3), "gone");
    EXPECT_EQ(queue.LastSent(), 3u);
}

TEST_F(SendQueue, LetsMessagesExpire) {
    Add(1, 5, 1);   // sent once
    Add(2, 5, 310);
    Add(3, 5, 0, 50);
    Add(4, 5);
    queue.Pack(1000, 1000);
    // A limit runs out one short of its number. Message 1, with 1 tick, goes before any CountTick;
    // message 3, packed at 1000 with 50 ms, is gone at 1049; message 2, with 310 ticks, survives
    // 308 of them and goes at the 309th.
    queue.FreeExpired(1000);
    EXPECT_EQ(Ids(1), "234");
    queue.FreeExpired(1049);
    EXPECT_EQ(Ids(1), "24");
    for (int i = 0; i < 308; ++i) queue.CountTick();
    queue.FreeExpired(1049);
    EXPECT_EQ(Ids(1), "24");
    queue.CountTick();
    queue.FreeExpired(1049);
    EXPECT_EQ(Ids(1), "4");
    Add(5, 200, 1);   // one that was cut has to arrive whole
    queue.Pack(100, 0);
    queue.Pack(1000, 0);
    queue.FreeExpired(1049);
    EXPECT_EQ(Ids(2) + Ids(3), "55");
}

TEST_F(SendQueue, SlotsAreUsedAgain) {
    queue.UseSlots(20, 2);
    queue.UseSlots(50, 9);   // too late: these have their size
    // Taken after UseSlots, so memory set aside for the slots is already in the figure.
    int before = VexaLib::Global()->heapBlocks;
    for (int round = 0; round < 3; ++round) {
        EXPECT_TRUE(Add(1, 20) && Add(2, 3));
        EXPECT_EQ(VexaLib::Global()->heapBlocks, before);
        // Both slots are taken, so the one-byte message goes to the heap although it would fit
        // one, and 21 bytes are too long for a slot of 20. That makes the two extra blocks.
        EXPECT_TRUE(Add(3, 1) && Add(4, 21));
        EXPECT_EQ(VexaLib::Global()->heapBlocks, before + 2);
        queue.Pack(1000, 0);
        // Has to release both heap blocks and give back both slots, or the next round would not
        // start from the same count.
        queue.Acknowledge(queue.LastSent());
    }
    VexaNPSendQueue greedy(VexaLib::Global());
    greedy.UseSlots(INT32_MAX, INT32_MAX);   // a host may name any number
    EXPECT_LE(VexaLib::Global()->bytesInUse, 64 << 20);
}

// ---- The receiving half ----

TEST(Arrivals, NameTheGapsAndCloseThem) {
    VexaNPArrivals arrivals;
    const Bytes body{7};
    arrivals.Count(3);
    EXPECT_FALSE(arrivals.IsEarly(4));
    // The last argument limits how many packets may wait; -1 sets no limit. 6 is offered twice.
    for (uint32_t early : {6u, 8u, 6u, 30u}) arrivals.Store(early, body, -1);
    // The gaps below 30 are 4, 5, 7 and 9 to 29, but the list stops at 16 numbers: those three and
    // 9 to 21.
    EXPECT_EQ(arrivals.BuildAckList(),
              (std::vector<uint32_t>{4, 5, 7, 9, 10, 11, 12, 13, 14, 15, 16, 17, 18, 19, 20, 21}));
    Bytes next;
    EXPECT_FALSE(arrivals.TakeNext(&next));
    arrivals.Count(4);
    arrivals.Count(5);
    EXPECT_TRUE(arrivals.TakeNext(&next));
    // 7 comes, and 8 once more, ahead of the one that waits.
    arrivals.Count(6);
    arrivals.Count(7);
    arrivals.Count(8);
    // The stored 8 now lies behind the count, so it must not be handed out a second time. 30 still
    // waits for 9 to 29.
    EXPECT_FALSE(arrivals.TakeNext(&next));
    // 30 is waiting, so a limit of 1 turns 31 away. Had it been kept, HasStored would be true at
    // the end.
    arrivals.Store(31, body, 1);   // full
    arrivals.Count(29);
    EXPECT_TRUE(arrivals.TakeNext(&next));
    EXPECT_FALSE(arrivals.HasStored());
}

// ---- Bulk transfers ----

struct Transfers : testing::Test {
    // Two ends; what one sends waits in the other's mail.
    struct End {
        VexaNPTransfers transfers;
        std::vector<Bytes> mail, got;
    } ends[2];
    std::string operations;
    Transfers() {
        for (int i : {0, 1}) {
            ends[i].transfers.send = [this, i](std::span<const uint8_t> operation) {
                operations += static_cast<char>('0' + operation[0]);
                ends[1 - i].mail.emplace_back(operation.begin(), operation.end());
                return true;
            };
            ends[i].transfers.deliver = [this, i](const VexaNPPacketChunk& message) {
                EXPECT_EQ(message.id, 9);
                // The payload is copied only after Clear, so it must outlive that call. The
                // transfer must be off the list by then too, or Clear would add an abort to the
                // operations the tests compare.
                ends[i].transfers.Clear();   // as a handler does that ends the connection
                ends[i].got.emplace_back(message.payload.begin(), message.payload.end());
            };
        }
    }
    // Carries mail back and forth until neither end has more to say. Each mailbox is emptied as it
    // is handed over, and answers land in the other one.
    void Exchange() {
        while (!ends[0].mail.empty() || !ends[1].mail.empty())
            for (End& end : ends)
                for (const Bytes& operation : std::exchange(end.mail, {}))
                    end.transfers.OnTransferMessage(ByteReader(operation));
    }
};

TEST_F(Transfers, GoSliceBySlice) {
    // Each 4 from the receiver calls for the next step: a slice (1), or the end (2) once nothing
    // is left. With slices of 10, 11 bytes take two slices and so three 4s.
    for (auto [size, expected] : {std::pair{0, "042"}, {10, "04142"}, {11, "0414142"}}) {
        operations.clear();
        Bytes body(static_cast<size_t>(size), 3);
        EXPECT_TRUE(ends[0].transfers.Begin(9, false, body, 10));
        Exchange();
        EXPECT_EQ(operations, expected);
        ASSERT_FALSE(ends[1].got.empty());
        EXPECT_EQ(ends[1].got.back(), body);
        EXPECT_EQ(ends[0].transfers.Count() + ends[1].transfers.Count(), 0u);
    }
}

TEST_F(Transfers, AnAbortIsAnsweredOnce) {
    for (auto [end, expected] : {std::pair{0, "35"}, {1, "53"}}) {
        ends[0].transfers.Begin(9, false, Bytes(20), 10);
        // Hands over only the opening operation. The 4 that answers it is thrown away next, which
        // leaves both ends in the middle of the transfer.
        ends[1].transfers.OnTransferMessage(ByteReader(std::exchange(ends[1].mail, {})[0]));
        ends[0].mail.clear();
        operations.clear();
        // The sender aborts with 3 and the receiver with 5, and each replies with its own code.
        // The reply must not be answered again, or the string would grow.
        ends[end].transfers.Clear();
        Exchange();
        EXPECT_EQ(operations, expected);
        EXPECT_EQ(ends[0].transfers.Count() + ends[1].transfers.Count(), 0u);
    }
}

TEST_F(Transfers, APeerCannotBreakThem) {
    auto receive = [this](const Bytes& operation) { ends[1].transfers.OnTransferMessage(ByteReader(operation)); };
    // Looks at the latest operation only; end 0 never handles its mail here, so everything sent
    // piles up for the count at the end.
    auto answer = [this] { return ends[0].mail.empty() ? -1 : ends[0].mail.back()[0]; };
    receive({0, 1, 0, 9, 0, 0, 0, 0, 0xFF, 0xFF, 0xFF, 0xFF, 0x01});   // a length that nobody has space for
    EXPECT_EQ(answer(), 5);
    receive({0, 1, 0, 9, 0, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF});   // two that wrap to a small sum
    EXPECT_EQ(answer(), 5);
    EXPECT_EQ(ends[1].transfers.Count(), 0u);
    // The operation, the transfer's number in two bytes, the message id, a flag byte, then two
    // 32-bit values with the lowest byte first. The second is the length of the body, here 4.
    receive({0, 1, 0, 9, 0, 0, 0, 0, 0, 4, 0, 0, 0});
    EXPECT_EQ(answer(), 4);
    receive({1, 1, 0, 'a', 'b'});
    receive({0, 1, 0, 9, 0, 0, 0, 0, 0, 3, 0, 0, 0});   // begins anew: in silence, and without the old bytes
    EXPECT_EQ(answer(), 4);
    receive({1, 1, 0, 'c', 'd'});
    // Only 2 of the 3 bytes are there, "cd", so the end is refused and the transfer dropped.
    receive({2, 1, 0});   // too early
    EXPECT_EQ(answer(), 5);
    EXPECT_TRUE(ends[1].got.empty());
    receive({1, 1, 0, 'x'});   // of a transfer that is no more
    EXPECT_EQ(answer(), 5);
    // A 4 is what a receiver says, so an unknown one is answered as a sender would, with 3 and not
    // 5.
    receive({4, 1, 0});
    EXPECT_EQ(answer(), 3);
    receive({0, 1});
    receive({77, 1, 0});
    // Nine operations were answered once each; the one cut short and the unknown 77 get nothing.
    EXPECT_EQ(ends[0].mail.size(), 9u);
}

TEST(Bulk, TenMegabytesArriveWhole) {
    Program host, guest;
    host.protocol->StartHost();
    VexaNPConnection* client = guest.Join(host.Port());
    ASSERT_TRUE(RunUntil([&] { return client->connected && host.Peer(); }, host, guest));
    Bytes body(10 << 20);
    for (size_t i = 0; i < body.size(); ++i) body[i] = static_cast<uint8_t>(i * i >> 5);
    EXPECT_EQ(client->SendMessage(TEXT_MESSAGE, body, 0, 0, NP_TRANSFER, 32768), 0);
    client->SendMessage(EMPTY_MESSAGE, {});   // does not wait for it
    // The empty message was sent second but must come first, so the test waits for both before it
    // looks at their order.
    ASSERT_TRUE(RunUntil([&] { return host.inbox.messages.size() == 2; }, host, guest));
    EXPECT_EQ(host.inbox.messages[0].first, EMPTY_MESSAGE);
    EXPECT_EQ(host.inbox.messages[1].first, TEXT_MESSAGE);
    EXPECT_TRUE(host.inbox.messages[1].second == body);
}

// ---- The stream sender ----

TEST(Stream, CutsIntoFieldsAndRepeats) {
    VexaNPDSP stream;
    EXPECT_EQ(stream.AddMessage(4), nullptr) << "not connected";
    stream.Open();
    VexaNPDSPOutgoingMessage* message = stream.AddMessage(4);
    EXPECT_EQ(stream.AddMessage(4), message);
    Bytes data(650, 1);
    EXPECT_EQ(stream.Write(message, data.data(), 650), 650);
    std::vector<Bytes> packets;
    auto send = [&](std::span<const uint8_t> packet) { packets.emplace_back(packet.begin(), packet.end()); };
    stream.SendPending(1000, send);
    ASSERT_EQ(packets.size(), 1u);
    std::string tags, tag;
    ByteReader in(packets[0]), value;
    while (VexaNP::ReadField(&in, &tag, &value)) tags += tag + std::to_string(value.Size()) + " ";
    // Each D value is 2 bytes longer than the data it carries: 300, 300 and 50 make up the 650.
    EXPECT_EQ(tags, "B3 D302 D302 D52 E2 ");
    // Exactly 5000 after the first sending is still too soon to repeat; one more is enough.
    stream.SendPending(6000, send);
    EXPECT_EQ(packets.size(), 1u);
    stream.SendPending(6001, send);
    EXPECT_EQ(packets.size(), 2u);
    EXPECT_EQ(stream.AddPacket({1, 2}), 2u);
    stream.Clear();
    stream.SendPending(20000, send);
    EXPECT_EQ(packets.size(), 2u);
}

}   // namespace
