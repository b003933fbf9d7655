// The data file. Little-endian; bit fields fill each byte from its lowest bit.
//     0    6 bytes, not read
//     6    u16 number of mesh levels
//     8    152 bytes, not read
//     160  chunks, each at a multiple of 4 with a tag of four characters; unknown words are passed over
// CDEP     heights: 16 group count, 16 samples in a group; each group: 4 width, 16 base, then base + value of
//          `width` bits each
// NMAP     1024 x 1024 normals, u32 each; computed when it is missing
// DPTH     end of the file, without meshes
// POLY     meshes, then end of the file. For each level its tiles row by row, each at a multiple of 4:
//              10, 10 not read, 16 vertices, 4 width of an offset, 7 index lists, 1 this tile serves the whole level,
//              8 run length; for each vertex its column and its row within the tile;
//              at a multiple of 4 the lists, each from a whole byte on: 16 indices, 15 vertices, 1 strip;
//              runs of: 4 width, 12 base, then base + value of `width` bits each
#include "world/terrain/data/polydata.h"
#include "core/bytes/checksum.h"
#include "core/files/files.h"
#include "core/log/log.h"
#include "world/terrain/locate.h"
#include <algorithm>
#include <cmath>
#include <utility>

LodStorage lod;

namespace {

// Reads past the end give zeros and mark the reader, as with ByteReader.
class BitReader {
public:
    BitReader(const Bytes& data, size_t start) : data_(data), bit_(start * 8) {}
    uint32_t Bits(unsigned count) {
        size_t byte = bit_ >> 3;
        uint32_t word = 0;
        if (byte + 4 <= data_.size())
            word = data_[byte] | data_[byte + 1] << 8 | data_[byte + 2] << 16 |
                   static_cast<uint32_t>(data_[byte + 3]) << 24;
        else
            for (size_t i = byte; i < data_.size(); ++i) word |= static_cast<uint32_t>(data_[i]) << (8 * (i - byte));
        word = word >> (bit_ & 7) & ((1u << count) - 1);
        bit_ += count;
        return Failed() ? 0 : word;
    }
    void Align(size_t bytes) { bit_ = (bit_ + 8 * bytes - 1) / (8 * bytes) * (8 * bytes); }
    size_t Position() const { return bit_ >> 3; }
    bool Failed() const { return bit_ > data_.size() * 8; }

private:
    const Bytes& data_;
    size_t bit_;
};

struct TileHeader {
    int vertices, lists, run;
    unsigned width;
    bool single;
    explicit TileHeader(BitReader* in) {
        in->Bits(10), in->Bits(10);
        vertices = static_cast<int>(in->Bits(16));
        width = in->Bits(4);
        lists = static_cast<int>(in->Bits(7));
        single = in->Bits(1);
        run = static_cast<int>(in->Bits(8));
    }
};

struct ListHeader {
    int count, vertices;
    bool strip;
    explicit ListHeader(BitReader* in) {
        in->Align(1);
        count = static_cast<int>(in->Bits(16));
        vertices = static_cast<int>(in->Bits(15));
        strip = in->Bits(1);
    }
};

// Hands each index of a list to take(index).
template <class Take> void ReadIndices(BitReader* in, int count, int run, Take take) {
    for (int left = count; left > 0 && !in->Failed(); left -= run) {
        unsigned width = in->Bits(4);
        int base = static_cast<int>(in->Bits(12));
        for (int i = std::min(run, left); i > 0; --i) take(base + static_cast<int>(in->Bits(width)));
    }
}

enum TileState { TILE_GOOD, TILE_BAD, TILE_ENDS_FILE };

// Checks a tile whole, so that decoding need not, and moves behind it.
TileState IndexTile(BitReader* in, LodLevel* level) {
    TileHeader tile(in);
    for (int i = 0; i < 2 * tile.vertices && !in->Failed(); ++i) in->Bits(tile.width);
    in->Align(4);
    int indices = 0, most = -1;
    for (int i = 0; i < tile.lists; ++i) {
        ListHeader list(in);
        if (list.count > 0 && tile.run == 0) return TILE_ENDS_FILE;   // no telling how long it is
        ReadIndices(in, list.count, tile.run, [&most](int index) { most = std::max(most, index); });
        if (i < LOD_LISTS) indices += list.count;
    }
    if (in->Failed()) return TILE_ENDS_FILE;
    if (most >= tile.vertices || tile.lists == 0) return TILE_BAD;
    level->singleTile = tile.single;
    level->maxVertices = std::max(level->maxVertices, tile.vertices);
    level->maxIndices = std::max(level->maxIndices, indices);
    return TILE_GOOD;
}

void IndexMeshes(BitReader* in, int levelCount, std::string_view fileName) {
    int bad = 0;
    for (int i = 0; i < std::min(levelCount, LOD_LEVELS); ++i) {
        LodLevel& level = lod.levels[i];
        level.tileSize = GROUND_SIDE >> i;
        level.tiles.assign(size_t{1} << (2 * i), 0);
        for (uint32_t& tile : level.tiles) {
            in->Align(4);
            auto start = static_cast<uint32_t>(in->Position());
            TileState state = IndexTile(in, &level);
            if (state == TILE_GOOD)
                tile = start;
            else
                ++bad;
            if (state == TILE_ENDS_FILE) {
                log_Problem("%.*s: the meshes end early, in level %d", static_cast<int>(fileName.size()),
                            fileName.data(), i);
                return;
            }
            if (level.singleTile) break;
        }
    }
    if (bad) log_Problem("%.*s: %d damaged tiles", static_cast<int>(fileName.size()), fileName.data(), bad);
}

void ReadHeights(BitReader* in) {
    uint32_t groups = in->Bits(16), each = in->Bits(16);
    size_t at = 0;
    for (uint32_t g = 0; g < groups && !in->Failed(); ++g) {
        unsigned width = in->Bits(4);
        uint32_t base = in->Bits(16);
        for (uint32_t i = 0; i < each; ++i) {
            uint32_t value = in->Bits(width);
            if (in->Failed() || at == polytrn.heights.size()) return;
            polytrn.heights[at++] = static_cast<uint16_t>(base + value);
        }
    }
}

void ReadNormals(BitReader* in) {
    in->Align(1);
    lod.normals.resize(GROUND_SIDE * GROUND_SIDE);
    for (uint32_t& normal : lod.normals) {
        normal = in->Bits(16);
        normal |= in->Bits(16) << 16;
    }
}

void ComputeNormals() {
    lod.normals.resize(GROUND_SIDE * GROUND_SIDE);
    for (int row = 0; row < GROUND_SIDE; ++row)
        for (int column = 0; column < GROUND_SIDE; ++column) {
            const BlockLock& lock = polytrn.locks[2 * (column / SECTOR_METRES) + row / SECTOR_METRES];
            auto slope = [](int after, int before) { return static_cast<float>(after - before) / 256.0f; };
            float dx = slope(ground_Sample(ground_Beside(column, 1, lock.x), row),
                             ground_Sample(ground_Beside(column, -1, lock.x), row));
            float dy = slope(ground_Sample(column, ground_Beside(row, 1, lock.y)),
                             ground_Sample(column, ground_Beside(row, -1, lock.y)));
            float length = std::sqrt(dx * dx + dy * dy + 4.0f);
            auto byte = [length](float n) { return static_cast<uint32_t>((n / length + 1.0f) * 127.5f); };
            lod.normals[row * GROUND_SIDE + column] = 0x80000000 | byte(-dx) << 16 | byte(-dy) << 8 | byte(2.0f);
        }
}

// Flat ground needs no more vertices than its fog does, which is worked out at each of them.
constexpr int FLAT_CELLS = 8;   // along an edge
constexpr int FLAT_VERTICES = (FLAT_CELLS + 1) * (FLAT_CELLS + 1), FLAT_INDICES = 6 * FLAT_CELLS * FLAT_CELLS;

void ListFlatGrid(uint16_t* indices) {
    constexpr int ROW = FLAT_CELLS + 1;
    for (int down = 0; down < FLAT_CELLS; ++down)
        for (int right = 0; right < FLAT_CELLS; ++right)
            for (int corner : {0, ROW, 1, 1, ROW, ROW + 1})
                *indices++ = static_cast<uint16_t>(down * ROW + right + corner);
}

uint32_t Tag(const char (&text)[5]) {
    return static_cast<uint32_t>(text[0] | text[1] << 8 | text[2] << 16 | text[3] << 24);
}

}   // namespace

void lod_FreeStream() {
    float scale = lod.detailScale;
    int side = lod.pictureSide;
    lod = {};
    lod.detailScale = scale, lod.pictureSide = side;
}

bool lod_LoadPolyData(std::string_view fileName) {
    lod_FreeStream();
    std::fill(polytrn.heights.begin(), polytrn.heights.end(), uint16_t{0});
    if (!file_ReadAll(fileName, &lod.stream)) {
        log_Problem("%.*s: missing, so the ground is flat", static_cast<int>(fileName.size()), fileName.data());
        return false;
    }
    lod.checkValue = static_cast<int32_t>(util_SumFirstHalf(lod.stream.data(), lod.stream.size()));

    BitReader header(lod.stream, 6), in(lod.stream, 160);
    int levels = static_cast<int>(header.Bits(16));
    bool hasHeights = false;
    for (;;) {
        in.Align(4);
        uint32_t tag = in.Bits(16);
        tag |= in.Bits(16) << 16;
        if (in.Failed()) {
            log_Problem("%.*s: ends without meshes", static_cast<int>(fileName.size()), fileName.data());
            break;
        }
        if (tag == Tag("CDEP")) {
            // 48 bytes can fill the whole store, so a small file could keep us busy for minutes.
            if (std::exchange(hasHeights, true)) {
                log_Problem("%.*s: has heights twice", static_cast<int>(fileName.size()), fileName.data());
                break;
            }
            ReadHeights(&in);
        } else if (tag == Tag("NMAP")) {
            ReadNormals(&in);
        } else if (tag == Tag("DPTH")) {
            lod.stream = {};
            return true;
        } else if (tag == Tag("POLY")) {
            IndexMeshes(&in, levels, fileName);
            break;
        }
    }
    return true;
}

const std::vector<uint32_t>& lod_GetNormals() {
    if (lod.normals.empty() && !polytrn.heights.empty()) ComputeNormals();
    return lod.normals;
}

bool lod_DecodeTile(int levelNumber, uint32_t key, LodVertex* vertices, uint16_t* indices,
                    LodList (&lists)[LOD_LISTS]) {
    const LodLevel& level = lod.levels[levelNumber];
    int row = key & (GROUND_SIDE - 1), column = key >> 16 & (GROUND_SIDE - 1), size = level.tileSize;
    if (size == 0) return false;
    uint32_t start = level.tiles[level.singleTile ? 0 : row / size * (GROUND_SIDE / size) + column / size];
    if (start == 0) return false;

    BitReader in(lod.stream, start);
    TileHeader tile(&in);
    bool flat = key & LOD_FLAT;
    float half = lod.pictureSide ? 0.5f / static_cast<float>(lod.pictureSide) : 0;   // of a pixel
    auto onPicture = [&](int metres) {
        return half + (1 - 2 * half) * static_cast<float>(metres) / static_cast<float>(size);
    };
    const BlockLock& lock = polytrn.locks[2 * (column / SECTOR_METRES) + row / SECTOR_METRES];
    auto place = [&](LodVertex& v, int right, int down) {
        int sample = flat ? 0 : ground_Sample(ground_Beside(column, right, lock.x), ground_Beside(row, down, lock.y));
        v.x = static_cast<float>((row & (SECTOR_METRES - 1)) + down);
        v.y = static_cast<float>(sample) / 256.0f;
        v.z = static_cast<float>((column & (SECTOR_METRES - 1)) + right);
        v.colour = 0xffffffff;
        v.u = flat ? 0.0f : onPicture(right);
        v.v = flat ? 0.0f : onPicture(down);
        auto [aside, along] = flat ? std::pair(0.0f, 0.0f) : lod_GetSpread(column + right, row + down);
        v.detailU = (v.z + aside) * lod.detailScale;
        v.detailV = (v.x + along) * lod.detailScale;
    };
    if (flat && level.maxVertices >= FLAT_VERTICES && level.maxIndices >= FLAT_INDICES) {
        for (int i = 0; i < FLAT_VERTICES; ++i)
            place(vertices[i], i % (FLAT_CELLS + 1) * size / FLAT_CELLS, i / (FLAT_CELLS + 1) * size / FLAT_CELLS);
        ListFlatGrid(indices);
        std::ranges::fill(lists, LodList{0, FLAT_INDICES, FLAT_VERTICES, false});
        return true;
    }
    for (int i = 0; i < tile.vertices; ++i) {
        int right = static_cast<int>(in.Bits(tile.width)), down = static_cast<int>(in.Bits(tile.width));
        place(vertices[i], right, down);
    }

    in.Align(4);
    int at = 0;
    for (int i = 0; i < LOD_LISTS; ++i) {
        if (i >= tile.lists) {   // a tile with fewer lists shows its last one
            lists[i] = lists[i - 1];
            continue;
        }
        ListHeader list(&in);
        lists[i] = {at, list.count, list.vertices, list.strip};
        ReadIndices(&in, list.count, tile.run, [&](int index) { indices[at++] = static_cast<uint16_t>(index); });
    }
    return true;
}
