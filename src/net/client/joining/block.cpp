#include "net/client/joining/block.h"

bool BlockDownload::Take(uint32_t pieceVersion, size_t pieceTotal, size_t offset, std::span<const uint8_t> piece) {
    if (pieceTotal > MOST || offset > pieceTotal || piece.size() > pieceTotal - offset) return false;
    if (offset == 0)
        *this = {.version = pieceVersion, .total = pieceTotal};
    else if (complete || pieceVersion != version || pieceTotal != total || offset != data.size())
        return false;
    if (piece.empty() && pieceTotal) return false;   // it would be asked for for ever
    data.insert(data.end(), piece.begin(), piece.end());
    complete = data.size() == total;
    return true;
}
