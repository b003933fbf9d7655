// The ground of the current mission and every answer about it: height, slope, surface, what a segment or a line
// of sight meets. Integer arithmetic on one store of heights; needs no window and no graphics device.
// Filled at mission start by polytrn_Start (terrain.h), read by everything that moves. The queries keep no
// state of their own, allocate nothing and never fail: outside the terrain they give a fixed value.
//
// Heights lie in a store of 1024 x 1024 samples, one a metre, made of four blocks of 512 m, numbered down first:
//     1 3
//     2 4
// A map of 16 x 16 sectors says which block shows where in the world; 0 is no terrain. Columns run along x, rows
// along *negated* y, so north is up. Only ground_Locate turns world coordinates into those of the store.
// The game itself does not call polytrn_GetCeilingHeight, polytrn_SegmentHitNoPoint and polytrn_GetTintedColor.
#pragma once
#include "core/math/fixed.h"
#include <vector>

inline constexpr int GROUND_SIDE = 1024;    // samples along each side of the store
inline constexpr int GROUND_SECTORS = 16;   // sectors along each side of the map
inline constexpr int SECTOR_METRES = 512;
inline constexpr Fixed SECTOR_SIZE = SECTOR_METRES << 16;
inline constexpr Fixed TILE_SIZE = 16 << 16;   // of an override tile

inline constexpr int SURFACE_UNKNOWN = 1;   // the answer without a surface map
inline constexpr int SURFACE_OUTSIDE = 7;   // the answer where there is no terrain

// What stands beyond a block's edge: the block itself again (nonzero) or the next quarter of the store.
struct BlockLock {
    int32_t x, y;
};

// Lowest and highest ground of a cell, in half metres.
struct HeightRange {
    uint16_t low, high;
};
inline constexpr int RANGE_LEVELS = 10;   // cells of 2 m in level 0, the whole store in level 9

// One byte for each cell of a grid over the whole store: surface types, or which plants grow.
struct GroundMap {
    std::vector<uint8_t> cells;
    int width = 0;
    int shift = 0;   // from samples to cells
};

// A square of 16 m that lies over the ground with a surface and a look of its own.
struct TileOverride {
    Fixed x;               // west edge
    Fixed y;               // negated y of the south edge
    uint8_t type;          // picks the surface and the picture in the tile strip
    uint8_t orientation;   // bit 0 mirrors u, bit 1 v, bit 2 exchanges them
};

struct PolyTrn {
    int32_t sectors[GROUND_SECTORS][GROUND_SECTORS];   // [row][column]: block 1 to 4, or 0
    int32_t originColumn, originRow;                   // the map's first sector
    int32_t wrapMaskX, wrapMaskY;                      // 0: the map repeats; -16: its edge sectors do
    BlockLock locks[4];

    std::vector<uint16_t> heights;   // in 1/256 m, row by row; empty without terrain
    std::vector<HeightRange> ranges[RANGE_LEVELS];
    GroundMap surfaces;
    GroundMap foliage;
    std::vector<uint32_t> colours;         // 0xAARRGGBB for each sample
    std::vector<uint32_t> coarseColours;   // 256 x 256; nothing that is drawn needs them

    std::vector<TileOverride> tiles;   // the first of two that overlap wins
    uint8_t tileSurfaces[256];         // a tile's type to its surface type
    uint32_t tint, halfTint;
};
extern PolyTrn polytrn;

// --- Queries. Points are in world coordinates, 16.16 metres.

Fixed polytrn_GetGroundHeight(Fixed x, Fixed y);    // between the samples
Fixed polytrn_GetSampleHeight(Fixed x, Fixed y);    // of the sample to the north-west, not of the nearest
Fixed polytrn_GetLowestGround(Fixed x, Fixed y);    // in the cell of 16 m round the point
Fixed polytrn_GetCeilingHeight(Fixed x, Fixed y);   // smooth, and nowhere below the ground
// Differences over two metres in 1/256 m, rising towards higher x and towards lower y. Outside the terrain they
// are left as they were: set them first.
void polytrn_GetSlope(Fixed x, Fixed y, int32_t* dx, int32_t* dy);
inline constexpr int32_t SLOPE_BASE = 2 * 256;                 // the two metres, in the same unit
int polytrn_GetSurfaceType(Fixed x, Fixed y);                  // a SurfaceType (surfaces.h)
int polytrn_GetFoliageValue(Fixed x, Fixed y);                 // bit k: plants of layer k grow here
bool polytrn_NearTileData(Fixed x, Fixed y, Fixed halfSize);   // does an override tile touch the square?

// 0: the segment meets the ground, and `hit` is where; 1: it does not. The end point itself is never tested, and
// up to a metre only the start is. Segments under 1/16 m across, so also vertical ones, compare both ends with the
// height at the start; for them `hit` is always that point of the ground.
int polytrn_SegmentHit(const FixedVec& start, const FixedVec& end, FixedVec* hit = nullptr);
int polytrn_SegmentHitRefined(const FixedVec& start, const FixedVec& end, FixedVec* hit);   // hit on the surface
inline int polytrn_SegmentHitExt(const FixedVec& start, const FixedVec& end, FixedVec* hit) {
    return polytrn_SegmentHitRefined(start, end, hit);
}
inline int polytrn_SegmentHitNoPoint(const FixedVec& start, const FixedVec& end) {
    return polytrn_SegmentHit(start, end);
}

// 1: clear; 0: the ground surely rises above the line, and `blocked` is where. A clear line leaves it at `to`.
int polytrn_LineOfSight(const FixedVec& from, const FixedVec& to, FixedVec* blocked = nullptr);
// Can a thing of this size at the point be seen from the camera, over the top or past a side of the terrain?
int polytrn_IsVisibleFromCamera(const FixedVec& eye, const FixedMatrix& camera, const FixedVec& point, Fixed size);

// --- Queries in store coordinates: columns and rows as 16.16, repeating every 1024. For plants and pictures.

Fixed polytrn_GetBufferHeight(Fixed column, Fixed row);
uint32_t polytrn_GetColorRaw(Fixed column, Fixed row);
uint32_t polytrn_GetTintedColor(Fixed column, Fixed row);   // 0x80 in a channel of the tint changes nothing
int polytrn_GetFoliageValueRaw(Fixed column, Fixed negatedRow);
void polytrn_SetTintColor(uint32_t rgb);

// --- Filling. The loader sets the records above, then has these derive what the queries read.

void ground_Clear();         // back to no terrain
void ground_BuildRanges();   // after the heights
// False when a picture of this shape cannot cover the store; the map is then absent.
bool ground_SetMap(GroundMap* map, const uint8_t* pixels, int width, int height);
