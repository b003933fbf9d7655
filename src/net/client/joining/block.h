// A block of bytes that the server sends in pieces, each on request. Pieces come in order.
#pragma once
#include "core/lists/lists.h"

struct BlockDownload {
    static constexpr size_t MOST = 65536;

    uint32_t version = 0;   // of the server's block; a new one begins anew
    size_t total = 0;
    ByteBuffer data;
    bool complete = false;

    size_t Size() const { return bbuf_GetSize(data); }   // of what is there
    ByteReader Reader() const { return {bbuf_GetData(data), bbuf_GetSize(data)}; }
    // True: it went on, and ends or wants the next piece. A piece that does not fit what is there changes nothing.
    bool Take(uint32_t pieceVersion, size_t pieceTotal, size_t offset, std::span<const uint8_t> piece);
};
