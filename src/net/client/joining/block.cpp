#include "net/client/joining/block.h"

bool BlockDownload::Take(uint32_t pieceVersion, size_t pieceTotal, size_t offset, std::span<const uint8_t> piece) {
    if (pieceTotal > MOST || offset > pieceTotal || piece.size() > pieceTotal - offset) return false;
    if (offset == 0) {
        version = pieceVersion, total = pieceTotal;
        bbuf_Init(&data);
        complete = false;
    } else if (complete || pieceVersion != version || pieceTotal != total || offset != Size()) {
        return false;
    }
    if (piece.empty() && pieceTotal) return false;   // it would be asked for for ever
    complete = bbuf_Write(&data, offset, piece.data(), piece.size()) && Size() == total;
    return true;
}
