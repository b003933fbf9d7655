// A block of tile data:
//     0   the characters "0lit"
//     4   u32 record count
//     8   u32 size of the block
//     12  u32 0
//     16  records of 12 bytes: i32 x, i32 negated y, u8 type, u8 orientation, 2 spare
// A piece of it in a message:
//     0   i16 index of the first record; -1: the block's 16 bytes stand before record 0
//     2   i16 index after the last record
//     4   records
#include "world/terrain/data/tiledata.h"
#include "core/files/files.h"
#include "core/log/log.h"
#include "world/terrain/ground.h"
#include <algorithm>

static constexpr uint32_t MAGIC = 0x74696c30;   // "0lit"
static constexpr size_t HEAD = 16, RECORD = 12, PIECE_HEAD = 4;
static constexpr int WITH_HEAD = -1;
static constexpr int64_t MOST = 0x7fff;   // indexes travel as signed 16-bit numbers

// How many records the block's head tells of, or -1 without a block. polytrn.tiles holds those that have come.
static int64_t announced = -1;

void polytrn_FreeTileData() {
    polytrn.tiles = {};
    announced = -1;
}

static TileOverride ReadRecord(ByteReader* in) {
    TileOverride tile{in->I32(), in->I32(), in->U8(), in->U8()};
    in->Skip(2);
    return tile;
}

// The count of a block's head, or -1 for another kind of data.
static int64_t ReadHead(ByteReader* in) {
    bool right = in->U32() == MAGIC;
    uint32_t count = in->U32();
    in->Skip(8);
    return right && !in->Failed() ? int64_t{count} : -1;
}

bool polytrn_SetTileData(std::span<const uint8_t> block) {
    polytrn_FreeTileData();
    ByteReader in(block);
    int64_t count = ReadHead(&in);
    if (count < 0 || !in.Fits(static_cast<uint64_t>(count), RECORD)) {
        log_Problem("tile data: %s", count < 0 ? "not of this kind" : "cut off");
        return false;
    }
    for (int64_t i = 0; i < count; ++i) polytrn.tiles.push_back(ReadRecord(&in));
    announced = count;
    return true;
}

bool polytrn_LoadTileData(std::string_view fileName) {
    Bytes data;
    bool before = file_SetPreferDisk(true);
    bool read = file_ReadAll(fileName, &data);
    file_SetPreferDisk(before);
    return read && polytrn_SetTileData(data);
}

bool polytrn_WriteTileDataPiece(ByteWriter* message, size_t space, int* cursor) {
    int count = static_cast<int>(std::min<int64_t>(static_cast<int64_t>(polytrn.tiles.size()), MOST));
    if (*cursor < 0 || *cursor >= count || space < PIECE_HEAD) return false;
    space -= PIECE_HEAD;
    bool withHead = *cursor == 0 && space >= HEAD;
    if (withHead) space -= HEAD;
    int end = static_cast<int>(std::min<size_t>(count, *cursor + space / RECORD));
    if (!withHead && end == *cursor) return false;

    message->U16(static_cast<uint32_t>(withHead ? WITH_HEAD : *cursor));
    message->U16(static_cast<uint32_t>(end));
    if (withHead) {
        message->U32(MAGIC);
        message->U32(static_cast<uint32_t>(count));
        message->U32(static_cast<uint32_t>(count * RECORD + HEAD));
        message->U32(0);
    }
    for (int i = *cursor; i < end; ++i) {
        const TileOverride& tile = polytrn.tiles[i];
        message->I32(tile.x);
        message->I32(tile.y);
        message->U8(tile.type);
        message->U8(tile.orientation);
        message->U16(0);
    }
    *cursor = end;
    return true;
}

bool polytrn_ReadTileDataPiece(std::span<const uint8_t> message) {
    ByteReader in(message);
    int first = in.I16(), end = in.I16();
    bool newBlock = first == WITH_HEAD;
    int64_t count = newBlock ? ReadHead(&in) : announced;
    size_t received = newBlock ? 0 : polytrn.tiles.size();
    if (newBlock) first = 0;
    if (in.Failed() || count < 0 || count > MOST || first < 0 || end > count) return false;
    if (end > first && (static_cast<size_t>(first) > received || !in.Fits(static_cast<uint64_t>(end - first), RECORD)))
        return false;

    if (newBlock) polytrn_FreeTileData();
    announced = count;
    if (end <= first) return true;
    if (polytrn.tiles.size() < static_cast<size_t>(end)) polytrn.tiles.resize(static_cast<size_t>(end));
    for (int i = first; i < end; ++i) polytrn.tiles[i] = ReadRecord(&in);   // a piece that comes twice adds nothing
    return true;
}
