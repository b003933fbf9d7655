/*
 * Writes and reads the chunks of a data packet; ChunkHeaderSize must agree with the header that
 * WriteChunk produces.
 */
#include "vexa/wire/packet.h"

// First and last are 0x04 and 0x02 here but 0x02 and 0x04 in VexaNPMessageFlags, so the flags are
// translated one by one and cannot be copied.
enum ChunkFlags : uint8_t {
    CHUNK_INTERNAL = 0x80,
    CHUNK_LENGTH16 = 0x40,
    CHUNK_LENGTH8 = 0x20,
    CHUNK_SUBID16 = 0x10,
    CHUNK_SUBID8 = 0x08,
    CHUNK_FIRST = 0x04,
    CHUNK_LAST = 0x02,
};

int VexaNP::ChunkHeaderSize(size_t length) { return length == 0 ? 2 : length < 256 ? 3 : 4; }

void VexaNP::WriteChunk(ByteWriter* out, const VexaNPPacketChunk& chunk) {
    size_t length = chunk.payload.size();
    // A first part of 300 bytes gets the flags 0x44 and a length of two bytes.
    int flags = (chunk.internal ? CHUNK_INTERNAL : 0) |
                (length >= 256 ? CHUNK_LENGTH16
                 : length > 0  ? CHUNK_LENGTH8
                               : 0) |
                (chunk.flags & NP_FIRST_PART ? CHUNK_FIRST : 0) | (chunk.flags & NP_LAST_PART ? CHUNK_LAST : 0);
    out->U8(static_cast<uint32_t>(flags));
    out->U8(chunk.id);
    if (length >= 256)
        out->U16(static_cast<uint32_t>(length));
    else if (length > 0)
        out->U8(static_cast<uint32_t>(length));
    out->Put(chunk.payload);
}

bool VexaNP::ReadChunk(ByteReader* in, VexaNPPacketChunk* chunk) {
    if (in->Left() == 0) return false;
    uint8_t flags = in->U8();
    chunk->id = in->U8();
    size_t length = flags & CHUNK_LENGTH16 ? in->U16() : flags & CHUNK_LENGTH8 ? in->U8() : 0;
    // A sub-id is not used, but must be skipped for the payload to start in the right place.
    in->Skip(flags & CHUNK_SUBID16 ? 2 : flags & CHUNK_SUBID8 ? 1 : 0);
    chunk->flags =
        static_cast<uint8_t>((flags & CHUNK_FIRST ? NP_FIRST_PART : 0) | (flags & CHUNK_LAST ? NP_LAST_PART : 0));
    chunk->internal = flags & CHUNK_INTERNAL;
    chunk->payload = in->Take(length);
    // One check covers all reads above; on false the chunk may be half filled.
    return !in->Failed();
}
