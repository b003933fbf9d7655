// The stream sender of a connection: bytes that owners write into channels go out in packets of about 1200 bytes of
// tagged fields, each repeated every five seconds until the connection ends. Receivers take them and do nothing more.
//
// "B" begins a message (16-bit id, channel), "D" holds up to 300 bytes of it (id, bytes), "E" ends it (id).
// The game itself does not call AddMessage, Write and EndMessage.
#pragma once
#include "vexa/data/fifo.h"
#include <functional>
#include <list>

struct VexaNPDSPOutgoingMessage {
    uint16_t id;
    uint8_t channel;
    bool begun = false, ended = false;
    VexaFifo bytes;
};

class VexaNPDSP {
public:
    void Open();                                             // its connection stands; it begins empty
    VexaNPDSPOutgoingMessage* AddMessage(uint8_t channel);   // or the one that this channel has; null: not open
    int Write(VexaNPDSPOutgoingMessage* message, const void* bytes, int count);   // count, or -1 after its end
    void EndMessage(VexaNPDSPOutgoingMessage* message) { message->ended = true; }
    uint32_t AddPacket(Bytes data);   // ready made; its number, never 0

    void SendPending(uint32_t now, const std::function<void(std::span<const uint8_t> packet)>& send);
    void Clear();   // and it is closed

private:
    struct Packet {
        uint32_t number;
        Bytes data;
        bool sent;
        uint32_t lastSent;
    };
    void MakePackets();
    std::list<VexaNPDSPOutgoingMessage> messages_;
    std::vector<Packet> packets_;
    uint16_t lastId_ = 0;
    uint32_t lastPacket_ = 0;
    bool open_ = false;
};
