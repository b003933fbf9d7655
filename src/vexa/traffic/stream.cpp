/*
 * Turns bytes written into channels into packets of tagged fields and repeats those packets on a
 * timer. AddMessage and Write only collect; SendPending first lets MakePackets empty the messages
 * into packets_, then sends what is new or due. Packets stay in packets_ until Clear, so the list
 * grows as long as the connection is open.
 */
#include "vexa/traffic/stream.h"
#include "vexa/wire/fields.h"
#include <algorithm>

static constexpr int DATA_MOST = 300;
static constexpr size_t PACKET_FULL = 1200;
static constexpr uint32_t REPEAT = 5000;   // milliseconds

void VexaNPDSP::Open() {
    Clear();
    open_ = true;
}

VexaNPDSPOutgoingMessage* VexaNPDSP::AddMessage(uint8_t channel) {
    if (!open_) return nullptr;
    auto has = [this](auto test) { return std::find_if(messages_.begin(), messages_.end(), test); };
    if (auto found = has([channel](const auto& m) { return m.channel == channel; }); found != messages_.end())
        return &*found;
    do ++lastId_;   // at most 256 channels: there is always a free one
    while (lastId_ == 0 || has([this](const auto& m) { return m.id == lastId_; }) != messages_.end());
    messages_.push_back({.id = lastId_, .channel = channel});
    return &messages_.back();
}

int VexaNPDSP::Write(VexaNPDSPOutgoingMessage* message, const void* bytes, int count) {
    return !message->ended && message->bytes.Write(bytes, count) == 0 ? count : -1;
}

uint32_t VexaNPDSP::AddPacket(Bytes data) {
    if (++lastPacket_ == 0) lastPacket_ = 1;
    packets_.push_back({.number = lastPacket_, .data = std::move(data), .sent = false, .lastSent = 0});
    return lastPacket_;
}

void VexaNPDSP::Clear() {
    // The id and packet counters are kept, so numbering goes on after the next Open.
    open_ = false;
    messages_.clear();
    packets_.clear();
}

void VexaNPDSP::MakePackets() {
    ByteWriter out;
    // Packets are closed only after a field takes them past the limit, so they can be longer than
    // 1200 bytes by part of that field. The final call with 0 closes whatever is left.
    auto finish = [&](size_t atLeast) {
        if (out.Position() > atLeast) AddPacket(out.Release());
    };
    auto field = [&](const char* tag, uint16_t id, std::span<const uint8_t> data) {
        ByteWriter value;
        value.U16(id);
        value.Put(data);
        VexaNP::WriteField(&out, tag, value.Data());
        finish(PACKET_FULL);
    };
    for (VexaNPDSPOutgoingMessage& message : messages_) {
        if (!message.begun) field("B", message.id, {&message.channel, 1});
        message.begun = true;
        message.ended |= message.bytes.Used() > 0;   // what is there now is all of it
        // 700 bytes become fields of 300, 300 and 100.
        while (int count = std::min(message.bytes.Used(), DATA_MOST)) {
            uint8_t data[DATA_MOST];
            message.bytes.Read(data, count);
            field("D", message.id, std::span(data).first(static_cast<size_t>(count)));
        }
        if (message.ended) field("E", message.id, {});
    }
    // This ends the life of the pointer that AddMessage returned. A message without bytes that
    // nobody ended stays, and its begun flag prevents a second "B".
    messages_.remove_if([](const auto& message) { return message.ended; });
    finish(0);
}

void VexaNPDSP::SendPending(uint32_t now, const std::function<void(std::span<const uint8_t>)>& send) {
    if (!messages_.empty()) MakePackets();
    for (Packet& packet : packets_) {
        // A packet sent at 1000 goes out again from 6001 on; the unsigned difference survives a
        // wrap of the clock.
        if (packet.sent && now - packet.lastSent <= REPEAT) continue;
        packet.sent = true;
        packet.lastSent = now;
        send(packet.data);
    }
}
