// The packet format, what a datagram is made of: its type, then tagged fields or, in data packets, chunks.
// docs/network.md draws it.
#pragma once
#include "core/bytes/bytes.h"
#include "vexa/text/str.h"

// 0x4n travels from a client to a host, 0x8n from a host to a client.
enum VexaNPPacket : uint8_t {
    NP_ENUM_REQUEST = 0x41,
    NP_CONNECT_REQUEST = 0x42,
    NP_DATA = 0x03,   // these five go both ways: with NP_TO_HOST or NP_TO_CLIENT
    NP_ACK = 0x04,
    NP_PING = 0x05,
    NP_DISCONNECT = 0x06,
    NP_STREAM = 0x07,
    NP_ENUM_REPLY = 0x81,
    NP_CONNECT_REPLY = 0x82,

    NP_TO_HOST = 0x40,
    NP_TO_CLIENT = 0x80,
};

inline constexpr size_t NP_DATAGRAM_MOST = 65507;   // what UDP carries
inline constexpr int NP_FRAME_HEAD = 4;             // the integrity word before each datagram

// A received datagram on its way to a handler.
struct VexaNPDatagram {
    uint32_t address;   // 0: from this process
    int port;
    uint8_t type;
    bool deferred;             // false at its arrival, true in the protocol's next step
    std::span<uint8_t> body;   // behind the type, unscrambled
};

// How a message is cut over several packets. A middle part is both.
enum VexaNPMessageFlags : uint8_t {
    NP_FIRST_PART = 0x02,
    NP_LAST_PART = 0x04,
    NP_TRANSFER = 0x08,    // goes as a bulk transfer
    NP_UNLIMITED = 0x10,   // is taken even when the queue is full
};

// | flags | message type | length, 0 to 2 bytes | sub-id, 0 to 2 bytes, never written here | payload |
struct VexaNPPacketChunk {
    uint8_t id = 0;
    uint8_t flags = 0;       // NP_FIRST_PART, NP_LAST_PART
    bool internal = false;   // one of the library's own messages
    std::span<const uint8_t> payload;
};

namespace VexaNP {

int ChunkHeaderSize(size_t length);
void WriteChunk(ByteWriter* out, const VexaNPPacketChunk& chunk);
bool ReadChunk(ByteReader* in, VexaNPPacketChunk* chunk);   // false at the end, or when it claims more than is there

}   // namespace VexaNP
