// Height lookup, from world coordinates to the store of heights: for the terrain's own files. ground.h describes the
// store.
#pragma once
#include "core/log/assert.h"
#include "world/terrain/ground.h"

struct GroundPoint {
    int block;         // 1 to 4; 0: no terrain here
    int column, row;   // of the store
};

inline int ground_SectorIndex(int index, int32_t wrapMask) {
    if (index & wrapMask) return index < 0 ? 0 : GROUND_SECTORS - 1;   // beyond a map that does not repeat
    return index & (GROUND_SECTORS - 1);
}

inline int ground_BlockAt(int sectorColumn, int sectorRow) {
    return polytrn.sectors[ground_SectorIndex(sectorRow - polytrn.originRow, polytrn.wrapMaskY)]
                          [ground_SectorIndex(sectorColumn - polytrn.originColumn, polytrn.wrapMaskX)];
}

inline GroundPoint ground_Locate(Fixed x, Fixed negatedY) {
    int block = polytrn.heights.empty() ? 0 : ground_BlockAt(x >> 25, negatedY >> 25);
    constexpr int IN_BLOCK = SECTOR_METRES - 1;
    return {block, ((x >> 16) & IN_BLOCK) + SECTOR_METRES * ((block - 1) >> 1 & 1),
            ((negatedY >> 16) & IN_BLOCK) + SECTOR_METRES * ((block - 1) & 1)};
}

// A column or row some steps away from one of the store, when the block it lies in has this lock.
inline int ground_Beside(int index, int step, int32_t lock) {
    if (lock) return (index & SECTOR_METRES) | ((index + step) & (SECTOR_METRES - 1));
    return (index + step) & (GROUND_SIDE - 1);
}

inline int ground_Sample(int column, int row) {
    ASSERT(column >= 0 && column < GROUND_SIDE && row >= 0 && row < GROUND_SIDE);
    return polytrn.heights[row * GROUND_SIDE + column];
}
