// The terrain's data file: packed heights, and ready-made meshes in levels of detail. Read once at terrain start;
// it stays packed in memory, and the drawing decodes a tile when it needs one. Meshes hold no heights: a vertex
// takes its own from the store, so one mesh can serve every place of its level.
// The file's layout stands above the reader in polydata.cpp; content/tools/terrain writes it.
#pragma once
#include "core/bytes/bytes.h"
#include <string_view>
#include <utility>
#include <vector>

inline constexpr int LOD_LEVELS = 5;               // tiles of 1024, 512, 256, 128 and 64 m
inline constexpr int LOD_LISTS = 8;                // index lists of a tile, finest first
inline constexpr uint32_t LOD_FLAT = 0x80000000;   // in a tile's key: ground at height 0, where no terrain is

struct LodLevel {
    int tileSize = 0;                      // metres; 0: the level is not there
    bool singleTile = false;               // its first tile serves everywhere
    int maxVertices = 0, maxIndices = 0;   // of any tile, all its lists together
    std::vector<uint32_t> tiles;           // where each tile starts in the stream, row by row; 0: a bad one
};

struct LodStorage {
    Bytes stream;
    LodLevel levels[LOD_LEVELS];
    std::vector<uint32_t> normals;                 // lod_GetNormals
    float detailScale = 0.25f;                     // from metres to detail coordinates
    std::vector<std::pair<float, float>> spread;   // lod_SpreadDetails
    // Pixels of a tile's picture. The middles of its outer ones lie on the tile's edge, so that two tiles have the same
    // colour where they meet. 0: the picture's edge lies there.
    int pictureSide = 0;
    int32_t checkValue = -1;   // byte sum of the file's first half; -1: no file
};
extern LodStorage lod;

// Fills the height store, which must be allocated. False, with the store flat, when there is no such file.
bool lod_LoadPolyData(std::string_view fileName);
inline void lod_SetDetailDensity(int density) { lod.detailScale = static_cast<float>(density) / 512.0f; }
inline void lod_SetPictureSide(int pixels) { lod.pictureSide = pixels; }
void lod_FreeStream();

// A normal for each sample, 0x80RRGGBB: its column, row and height, 0x7f being 0. Computed at the first call when the
// file has none; only pictures need it.
const std::vector<uint32_t>& lod_GetNormals();

// Lays the detail pictures on steep ground without drawing them out: a vertex takes its place on them from
// `lod.spread`, metres along columns and rows for every fourth sample. Until then, and where a block repeats, it lies
// below them.
void lod_SpreadDetails();
inline constexpr int SPREAD_STEP = 4;
std::pair<float, float> lod_GetSpread(int column, int row);

// --- Decoding, for the drawing

struct LodVertex {   // renderer axes, metres within the sector
    float x, y, z;
    uint32_t colour;
    float u, v;   // on the tile's picture
    float detailU, detailV;
};
struct LodList {
    int first, count, vertices;   // indices count from `first`
    bool strip;
};
// A key is the tile's first row, its first column << 16, and perhaps LOD_FLAT. False for a tile that is not there.
bool lod_DecodeTile(int level, uint32_t key, LodVertex* vertices, uint16_t* indices, LodList (&lists)[LOD_LISTS]);
