// Reliable delivery. A sender never repeats a packet by itself: the receiver names the gaps it sees, and the sender
// builds those packets again. So that a lost last packet is seen too, one goes out after a quiet while (CheckResend).
#include "platform/system/timer.h"
#include "vexa/np/connection.h"
#include "vexa/np/enumerator.h"
#include <algorithm>

// | type | key, 4 bytes | sequence, 4 | acknowledged, 4 | 0 | chunks, scrambled with the sender's own text |
static constexpr int DATA_HEAD = 14;
static constexpr size_t BODY_HEAD = DATA_HEAD - 1;   // without the type
static constexpr int PACKET_LEAST = 26;
static constexpr int ACK_MOST = 16;   // sequence numbers in one ack

// Acks are small and packets large. So what they have us send again is earned, in bytes: by what goes out anew, four
// times over, and a little by each step, lest a gap stay for ever. A line that was dead for a minute has saved enough
// for what it misses; who has just connected, and maybe never joins, gets next to nothing.
static constexpr int RESENDS_MOST = 1 << 19, RESENDS_EACH_STEP = 16;
static constexpr uint32_t STEPS_A_ROUND = 6;   // in which no packet goes out again twice

// ---- Sending ----

int VexaNPConnection::SendMessage(uint8_t message, std::span<const uint8_t> body, uint32_t lifetimeTicks,
                                  uint32_t lifetimeMs, int flags, int slice) {
    if (!connected) return -1;
    if (closing) return 0;
    bool taken = flags & NP_TRANSFER ? transfers.Begin(message, /*internal=*/false, body, slice)
                                     : QueueMessage({message, 0, false, body}, flags, lifetimeTicks, lifetimeMs);
    return taken ? 0 : -1;
}

bool VexaNPConnection::QueueMessage(const VexaNPPacketChunk& message, int flags, uint32_t lifetimeTicks,
                                    uint32_t lifetimeMs) {
    int limit = own[NP_MESSAGE_LIMIT], count = queue_.Count() + 1;
    if (!(flags & NP_UNLIMITED) && limit >= 0 && count > limit) {
        if (own[NP_LIMIT_DISCONNECTS]) {
            SetDisconnectInfo({1, IsHostSide() ? VexaNPDisconnectInfo::HOST : VexaNPDisconnectInfo::CLIENT,
                               VexaNPDisconnectInfo::QUEUE_FULL, count, limit, "", 0, "NP.C:MSGCRE"});
            Disconnect();
        }
        return false;
    }
    if (heard || !IsHostSide()) queue_.UseSlots(own[NP_SLOT_SIZE], own[NP_SLOT_COUNT]);   // they are large
    return queue_.Queue(message, lifetimeMs, lifetimeTicks);
}

void VexaNPConnection::SendStep(uint32_t now) {
    if (enumerator) enumerator->Ask(now);
    if (!connected) return;
    EarnResends(RESENDS_EACH_STEP);
    if (++steps_ % STEPS_A_ROUND == 0) resentTo_ = 0;
    int interval = own[NP_FLUSH_INTERVAL];
    if (holdoff_ == 0 && (interval < 0 || now - lastFlush_ >= static_cast<uint32_t>(interval))) {
        lastFlush_ = now;
        if (queue_.HasQueued() || forcePacket_) {
            Flush(now);
            queue_.FreeExpired(now);
        }
    }
    stream.SendPending(now, [this](std::span<const uint8_t> packet) {
        ByteWriter& out = protocol->Begin(PacketType(NP_STREAM));
        out.U32(peerKey_);
        out.Put(packet);
        if (!quiet) protocol->Send(type, address, port);
    });
}

void VexaNPConnection::Flush(uint32_t now) {
    int size = std::clamp<int>(own[NP_PACKET_SIZE], PACKET_LEAST, NP_DATAGRAM_MOST);   // the peer may have set it
    int most = own[NP_PACKETS_PER_FLUSH], packets = 0, messages;
    do {
        messages = queue_.Pack(size - NP_FRAME_HEAD - DATA_HEAD, now);   // none: this packet only acknowledges
        EarnResends(4 * SendData(queue_.LastSent()));
        lastData_ = now;
    } while (messages > 0 && queue_.HasQueued() && (most < 0 || ++packets < most));
    if (!queue_.HasQueued()) forcePacket_ = false;
}

void VexaNPConnection::EarnResends(int bytes) { mayResend_ = std::min(mayResend_ + bytes, RESENDS_MOST); }

// How many bytes it has. A packet that is asked for again holds what still matters of it; with nothing left it goes out
// empty, to close the gap.
int VexaNPConnection::SendData(uint32_t sequence) {
    if (!connected || sequence > queue_.LastSent() || quiet) return 0;
    ByteWriter& out = protocol->Begin(PacketType(NP_DATA));
    out.U32(peerKey_);
    out.U32(sequence);
    out.U32(arrivals_.Last());
    out.U8(0);
    if (const VexaNPMessageList* packet = queue_.Packet(sequence)) {
        for (VexaNPMessage* m = packet->first; m; m = m->next)
            VexaNP::WriteChunk(&out, {m->id, m->flags, m->internal, {m->Data(), static_cast<size_t>(m->length)}});
    }
    ownScrambler_.Encode(out.From(DATA_HEAD));
    const int bytes = static_cast<int>(out.Position());
    sent.Add(bytes);
    protocol->Send(type, address, port, sequence);
    return bytes;
}

void VexaNPConnection::SendAck(uint32_t now) {
    lastAck_ = now;
    if (!connected || quiet) return;
    ByteWriter& out = protocol->Begin(PacketType(NP_ACK));
    out.U32(peerKey_);
    for (uint32_t sequence : arrivals_.BuildAckList()) out.U32(sequence);
    protocol->Send(type, address, port);
    if (const auto& tell = protocol->Events(type).onAckSent) tell(this);
}

// However many come, the peer decides only which packets leave again, not how much. It names a gap with every packet
// that comes early, until what was sent again is there: once a round is enough.
void VexaNPConnection::SendAgain(uint32_t sequence) {
    if (mayResend_ > 0 && sequence > resentTo_ && sequence <= queue_.LastSent())
        mayResend_ -= SendData(resentTo_ = sequence);
}

// After a dead minute a thousand are missing. A list that is full of neighbours has no room for the rest of its gap:
// one way there and back for each sixteen would take longer than the peer is waited for.
void VexaNPConnection::HandleAck(ByteReader in) {
    static constexpr uint32_t BEYOND = 48;
    bool any = false;
    uint32_t first = 0, last = 0;
    for (int i = 0; i < ACK_MOST && in.Left() >= 4; ++i) {
        last = in.U32();   // 0 and the next one ask for a new packet
        if (i == 0) first = last;
        any |= last != 0;
        if (last == 0 || last == queue_.LastSent() + 1)
            forcePacket_ = true;
        else
            SendAgain(last);
    }
    if (first && last - first == ACK_MOST - 1)
        for (uint32_t more = 1; more <= BEYOND; ++more) SendAgain(last + more);
    const auto& tell = protocol->Events(type).onAckReceived;
    if (any && tell) tell(this);
}

// A peer in this process loses nothing.
void VexaNPConnection::CheckResend(uint32_t now) {
    if (address == 0) return;
    auto due = [now](int limit, uint32_t since) { return limit >= 0 && now - since > static_cast<uint32_t>(limit); };
    bool resend = queue_.HasSent() && due(own[NP_RESEND_PROBE], lastData_);
    bool ack = arrivals_.HasStored() && due(own[NP_ACK_TIMER], lastAck_);
    bool idle = !queue_.HasSent() && !arrivals_.HasStored() && due(own[NP_IDLE_PACKET], lastData_);
    if (resend || (idle && !ack)) {
        forcePacket_ = true;
        Flush(now);
        queue_.FreeExpired(now);
    }
    if (ack) SendAck(now);
}

// ---- Receiving ----

void VexaNPConnection::OnData(std::span<uint8_t> body) {
    ByteReader head(body);
    head.Skip(4);
    uint32_t sequence = head.U32();
    if (body.size() < BODY_HEAD || sequence == 0) return;
    if (arrivals_.IsNext(sequence)) {
        ReceiveData(body);
    } else if (arrivals_.IsEarly(sequence)) {
        arrivals_.Store(sequence, body, own[NP_STORE_LIMIT]);
        ackDue_ = true;
    }
}

void VexaNPConnection::DeliverStored() {
    for (Bytes body; connected && arrivals_.TakeNext(&body);) ReceiveData(body);
    if (std::exchange(ackDue_, false) && connected && arrivals_.HasStored()) SendAck(time_TickMs());
}

void VexaNPConnection::ReceiveData(std::span<uint8_t> body) {
    ByteReader in(body);
    in.Skip(4);
    uint32_t sequence = in.U32(), acknowledged = in.U32();
    if (const auto& tell = protocol->Events(type).onData)
        tell(this, sequence, acknowledged,
             VexaNPProtocol::AsReceived(NP_DATA | (IsHostSide() ? NP_TO_HOST : NP_TO_CLIENT), body));
    lastHeard_ = lastAck_ = time_TickMs();
    arrivals_.Count(sequence);
    received.Add(static_cast<int>(body.size() + 1));
    queue_.Acknowledge(acknowledged);

    peerScrambler_.Decode(body.subspan(BODY_HEAD));
    in.Seek(BODY_HEAD);
    // Only a packet that holds something is answered: two empty ones would answer each other for ever.
    Bytes joined;
    for (VexaNPPacketChunk chunk; connected && VexaNP::ReadChunk(&in, &chunk);) {
        forcePacket_ = true;
        if (arrivals_.Join(&chunk, &joined, protocol->messageMost)) DeliverChunk(chunk);
    }
}

void VexaNPConnection::DeliverChunk(const VexaNPPacketChunk& message) {
    if (message.internal) {
        if (!closing) DeliverInternal(message);
        return;
    }
    VexaNPEvents& events = protocol->Events(type);
    VexaNPHandler handler = protocol->HandlerFor(type, message.id);
    if (!handler) {
        if (events.onUnknown) events.onUnknown(this, message.id, message.payload);
        return;
    }
    if (closing || removed) return;
    if (events.onMessage) events.onMessage(this, message.id, message.payload);
    ByteReader body(message.payload);
    if (connected) handler(this, body);
}
