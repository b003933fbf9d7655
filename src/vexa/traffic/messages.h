// The sending half of reliable delivery: messages that wait for a packet, and for each packet that left the messages
// in it that still matter. A packet is never kept as bytes; when the peer misses it, it is built again from those.
#pragma once
#include "vexa/memory.h"
#include "vexa/wire/packet.h"
#include <deque>

// Message sizes and memory that a peer's settings cannot push us beyond.
inline constexpr int NP_MESSAGE_MOST = 16 << 20;
inline constexpr int64_t NP_SLOTS_MOST = 16 << 20;   // bytes of all slots of a connection

// The data lies behind the record.
struct VexaNPMessage {
    VexaNPMessage* next;
    int offset, length;                   // what is left to send of it
    uint8_t id, flags;                    // NP_FIRST_PART, NP_LAST_PART
    bool internal, slot;                  // slot: from the connection's own block
    uint32_t lifetimeMs, lifetimeTicks;   // 0: until it is acknowledged
    uint32_t expiryTime, expiryTick;      // set when it is sent
    uint8_t* Data() { return reinterpret_cast<uint8_t*>(this + 1) + offset; }
};

struct VexaNPMessageList {
    VexaNPMessage *first = nullptr, *last = nullptr;
    void Append(VexaNPMessage* message);
    VexaNPMessage* TakeFirst();
};

class VexaNPSendQueue {
public:
    explicit VexaNPSendQueue(VexaLibContext* context) : context_(context) {}
    ~VexaNPSendQueue();
    VexaNPSendQueue(const VexaNPSendQueue&) = delete;
    VexaNPSendQueue& operator=(const VexaNPSendQueue&) = delete;

    // Slots save an allocation for each message that is no longer than one. Made with the first message.
    void UseSlots(int size, int count);
    bool Queue(const VexaNPPacketChunk& message, uint32_t lifetimeMs, uint32_t lifetimeTicks);   // false: no memory
    bool HasQueued() const { return queue_.first; }
    bool HasSent() const { return sentCount_ > 0; }
    int Count() const { return queuedCount_ + sentCount_; }

    // Makes the next packet: as many queued messages as fit into `space` bytes of chunks, the last one cut if need be.
    // How many there are.
    int Pack(int space, uint32_t now);
    void PackEmpty();
    uint32_t LastSent() const { return lastSent_; }             // the newest packet; the first is 1
    const VexaNPMessageList* Packet(uint32_t sequence) const;   // null: nothing in it matters any more

    void Acknowledge(uint32_t sequence);   // everything up to this one arrived
    void CountTick() { ++tick_; }
    void FreeExpired(uint32_t now);
    void Reset();   // for a new connection: the first packet is 1 again, nothing is queued

private:
    VexaNPMessage* Allocate(int length);
    VexaNPMessage* Split(VexaNPMessage* message, int length);
    void Free(VexaNPMessage* message);
    void FreeSent(VexaNPMessage* message);

    VexaLibContext* context_;
    VexaNPMessageList queue_, freeSlots_;
    std::deque<VexaNPMessageList> sent_;   // the last one is packet lastSent_
    int queuedCount_ = 0, sentCount_ = 0;
    int mortal_ = 0;   // sent messages with a lifetime
    uint32_t lastSent_ = 0;
    uint32_t tick_ = 1;
    uint8_t* slots_ = nullptr;
    int slotSize_ = 0;   // of the slots that exist, whatever the settings say now
};
