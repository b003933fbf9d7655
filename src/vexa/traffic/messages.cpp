/*
 * Holds messages from Queue until they are acknowledged or expire. Pack moves them from queue_
 * into a new list at the back of sent_, one list per packet, and Packet finds that list again by
 * its distance from lastSent_. Acknowledge frees lists from the front, while FreeExpired takes
 * single messages out of them. Messages come from the slot block or the heap, and Free sends each
 * back to where it came from.
 */
#include "vexa/traffic/messages.h"
#include <algorithm>
#include <cstring>

void VexaNPMessageList::Append(VexaNPMessage* message) {
    message->next = nullptr;
    (last ? last->next : first) = message;
    last = message;
}

VexaNPMessage* VexaNPMessageList::TakeFirst() {
    VexaNPMessage* message = first;
    // An emptied list must forget last too, or the next Append would link to the message that was
    // taken.
    if (message && !(first = message->next)) last = nullptr;
    return message;
}

VexaNPSendQueue::~VexaNPSendQueue() {
    // Reset has to come first, because it still touches messages that may lie in the slot block.
    Reset();
    VexaMem::Free(slots_);
}

// ---- Memory ----

void VexaNPSendQueue::UseSlots(int size, int count) {
    if (slots_ || size < 1 || count < 1) return;
    size = std::min(size, NP_MESSAGE_MOST);
    // Rounded up to a multiple of 16, so that each record in the block stays aligned: 140 bytes of
    // record and data take 144.
    int64_t each = (static_cast<int64_t>(sizeof(VexaNPMessage)) + size + 15) / 16 * 16;
    int64_t slots = std::min<int64_t>(count, NP_SLOTS_MOST / each);
    slots_ = static_cast<uint8_t*>(
        VexaMem::Alloc(context_, static_cast<int>(each * slots), 0, "VexaNPConnection staticmessagebuffer"));
    if (!slots_) return;
    slotSize_ = size;
    for (int64_t i = 0; i < slots; ++i) freeSlots_.Append(reinterpret_cast<VexaNPMessage*>(slots_ + i * each));
}

VexaNPMessage* VexaNPSendQueue::Allocate(int length) {
    VexaNPMessage* message = length <= slotSize_ ? freeSlots_.TakeFirst() : nullptr;
    bool slot = message;
    if (!slot)
        message = static_cast<VexaNPMessage*>(
            VexaMem::Alloc(context_, static_cast<int>(sizeof *message) + length, 0, "VexaNPMessage"));
    // This also zeroes the fields not named, such as the offset that Split may have left in a
    // reused slot.
    if (message) *message = {.length = length, .slot = slot};
    return message;
}

void VexaNPSendQueue::Free(VexaNPMessage* message) {
    if (message->slot)
        freeSlots_.Append(message);
    else
        VexaMem::Free(message);
}

void VexaNPSendQueue::FreeSent(VexaNPMessage* message) {
    --sentCount_;
    // The same test as in Pack, so that mortal_ goes down exactly for the messages it counted.
    mortal_ -= message->lifetimeMs || message->lifetimeTicks;
    Free(message);
}

void VexaNPSendQueue::Reset() {
    while (VexaNPMessage* message = queue_.TakeFirst()) Free(message);
    queuedCount_ = 0;
    // Covers all sent packets, and must run before lastSent_ is cleared, since Acknowledge works
    // out their numbers from it.
    Acknowledge(lastSent_);
    lastSent_ = 0;
}

// ---- Packing ----

bool VexaNPSendQueue::Queue(const VexaNPPacketChunk& from, uint32_t lifetimeMs, uint32_t lifetimeTicks) {
    if (from.payload.size() > NP_MESSAGE_MOST) return false;
    VexaNPMessage* message = Allocate(static_cast<int>(from.payload.size()));
    if (!message) return false;
    if (!from.payload.empty()) std::memcpy(message->Data(), from.payload.data(), from.payload.size());
    message->id = from.id;
    message->flags = from.flags;
    message->internal = from.internal;
    message->lifetimeMs = lifetimeMs;
    message->lifetimeTicks = lifetimeTicks;
    queue_.Append(message);
    ++queuedCount_;
    return true;
}

// Cuts `length` bytes off the front. Parts live until they are acknowledged: the peer cannot use some of them.
VexaNPMessage* VexaNPSendQueue::Split(VexaNPMessage* message, int length) {
    VexaNPMessage* part = Allocate(length);
    if (!part) return nullptr;
    std::memcpy(part->Data(), message->Data(), static_cast<size_t>(length));
    part->id = message->id;
    part->internal = message->internal;
    // A message cut into three gets the first flag, then both flags, then the last flag alone,
    // which is how Join tells the end from a middle part.
    part->flags = message->flags | NP_FIRST_PART;
    message->flags |= NP_LAST_PART;
    message->offset += length;
    message->length -= length;
    message->lifetimeMs = message->lifetimeTicks = 0;
    return part;
}

void VexaNPSendQueue::PackEmpty() {
    while (!sent_.empty() && !sent_.front().first) sent_.pop_front();   // a peer may never acknowledge anything
    // Even an empty packet needs its list, because positions in sent_ stand for sequence numbers.
    // For that reason only empty lists at the front are dropped.
    sent_.emplace_back();
    ++lastSent_;
}

int VexaNPSendQueue::Pack(int space, uint32_t now) {
    PackEmpty();
    int before = sentCount_;
    while (queue_.first && space > 0) {
        VexaNPMessage* message = queue_.first;
        int head = VexaNP::ChunkHeaderSize(static_cast<size_t>(message->length));
        // With 100 bytes of space and a header of 3, a message of 150 gives a part of 97. The
        // other 53 stay first in the queue and still count as one queued message.
        if (head + message->length <= space) {
            queue_.TakeFirst();
            --queuedCount_;
        } else if (space - head < 1 || !(message = Split(message, space - head))) {
            break;
        }
        space -= head + message->length;
        // The last millisecond is taken off because FreeExpired compares with >=: 50 ms from 1000
        // gives 1049. Without a lifetime the value is not looked at.
        message->expiryTime = now + message->lifetimeMs - 1;
        message->expiryTick = tick_ + message->lifetimeTicks - 1;
        mortal_ += message->lifetimeMs || message->lifetimeTicks;
        ++sentCount_;
        sent_.back().Append(message);
    }
    return sentCount_ - before;
}

const VexaNPMessageList* VexaNPSendQueue::Packet(uint32_t sequence) const {
    // With lastSent_ 10 and three lists, packet 8 has age 2 and is the front one. A number above
    // lastSent_ wraps to a huge age and gives null.
    uint32_t age = lastSent_ - sequence;
    return age < sent_.size() ? &sent_[sent_.size() - 1 - age] : nullptr;
}

// ---- Letting go ----

void VexaNPSendQueue::Acknowledge(uint32_t sequence) {
    while (!sent_.empty() && lastSent_ - sent_.size() + 1 <= sequence) {
        while (VexaNPMessage* message = sent_.front().TakeFirst()) FreeSent(message);
        sent_.pop_front();
    }
}

void VexaNPSendQueue::FreeExpired(uint32_t now) {
    if (mortal_ == 0) return;
    for (VexaNPMessageList& packet : sent_) {
        // The survivors go back in their old order, and an emptied list stays in place so that the
        // numbering holds.
        VexaNPMessageList all = std::exchange(packet, {});
        while (VexaNPMessage* message = all.TakeFirst()) {
            // The signed difference stays right when the 32-bit clock wraps.
            bool late = message->lifetimeMs && static_cast<int32_t>(now - message->expiryTime) >= 0;
            bool old = message->lifetimeTicks && static_cast<int32_t>(tick_ - message->expiryTick) >= 0;
            if (late || old)
                FreeSent(message);
            else
                packet.Append(message);
        }
    }
}
