#include "world/terrain/ground.h"
#include "world/terrain/locate.h"
#include <algorithm>

PolyTrn polytrn;

// The most asked question of the game. Each of the eight products counts as rounded on its own, so that every
// machine of a game stands on the same ground: the four weights are math_Mul of the fractions (all of them follow
// from one product), and each share is math_Mul(sample << 8, weight).
Fixed polytrn_GetGroundHeight(Fixed x, Fixed y) {
    GroundPoint p = ground_Locate(x, -y);
    if (!p.block) return 0;
    const BlockLock& lock = polytrn.locks[p.block - 1];
    int column1 = ground_Beside(p.column, 1, lock.x), row1 = ground_Beside(p.row, 1, lock.y);

    uint32_t fx = x & 0xffff, fy = -y & 0xffff, both = fx * fy;
    uint32_t up = (both + 0x8000) >> 16, down = (both + 0x7fff) >> 16;   // for where it is added, and taken away
    auto share = [](int sample, uint32_t weight) { return (static_cast<uint32_t>(sample) * weight + 0x80) >> 8; };
    return static_cast<Fixed>(share(ground_Sample(p.column, p.row), FIXED_ONE - fx - fy + up) +
                              share(ground_Sample(column1, p.row), fx - down) +
                              share(ground_Sample(p.column, row1), fy - down) +
                              share(ground_Sample(column1, row1), up));
}

Fixed polytrn_GetSampleHeight(Fixed x, Fixed y) {
    GroundPoint p = ground_Locate(x, -y);
    return p.block ? ground_Sample(p.column, p.row) << 8 : 0;
}

void polytrn_GetSlope(Fixed x, Fixed y, int32_t* dx, int32_t* dy) {
    GroundPoint p = ground_Locate(x, -y);
    if (!p.block) return;
    const BlockLock& lock = polytrn.locks[p.block - 1];
    *dx = ground_Sample(ground_Beside(p.column, 1, lock.x), p.row) -
          ground_Sample(ground_Beside(p.column, -1, lock.x), p.row);
    *dy = ground_Sample(p.column, ground_Beside(p.row, 1, lock.y)) -
          ground_Sample(p.column, ground_Beside(p.row, -1, lock.y));
}

Fixed polytrn_GetLowestGround(Fixed x, Fixed y) {
    constexpr int LEVEL = 3, CELL = 2 << LEVEL, SIDE = GROUND_SIDE / CELL;
    GroundPoint p = ground_Locate(x, -y);
    if (!p.block || polytrn.ranges[LEVEL].empty()) return 0;
    return polytrn.ranges[LEVEL][p.row / CELL * SIDE + p.column / CELL].low << 15;
}

Fixed polytrn_GetCeilingHeight(Fixed x, Fixed y) {
    constexpr int LEVEL = 3, SIDE = 64;   // cells of 16 m
    x -= 16 << 16;
    y = -(y + (16 << 16));
    GroundPoint p = ground_Locate(x, y);
    if (!p.block || polytrn.ranges[LEVEL].empty()) return 0;
    int column = p.column >> 4, row = p.row >> 4;
    int fx = (x >> 12) & 0xff, fy = (y >> 12) & 0xff;
    auto high = [&](int r, int c) { return polytrn.ranges[LEVEL][(r & (SIDE - 1)) * SIDE + (c & (SIDE - 1))].high; };
    return (high(row, column) * (256 - fx) * (256 - fy) + high(row, column + 1) * fx * (256 - fy) +
            high(row + 1, column) * (256 - fx) * fy + high(row + 1, column + 1) * fx * fy) >>
           1;
}

static int MapCell(const GroundMap& map, int column, int row) {
    return map.cells[(row >> map.shift) * map.width + (column >> map.shift)];
}

int polytrn_GetSurfaceType(Fixed x, Fixed y) {
    if (polytrn.surfaces.cells.empty()) return SURFACE_UNKNOWN;
    GroundPoint p = ground_Locate(x, -y);
    if (!p.block) return SURFACE_OUTSIDE;
    for (const TileOverride& tile : polytrn.tiles)
        if (tile.x <= x && x <= tile.x + TILE_SIZE && -tile.y <= y && y <= -tile.y + TILE_SIZE)
            return polytrn.tileSurfaces[tile.type];
    return MapCell(polytrn.surfaces, p.column, p.row);
}

int polytrn_GetFoliageValue(Fixed x, Fixed y) {
    if (polytrn.foliage.cells.empty()) return 0;
    GroundPoint p = ground_Locate(x, -y);
    return p.block ? MapCell(polytrn.foliage, p.column, p.row) : 0;
}

bool polytrn_NearTileData(Fixed x, Fixed y, Fixed r) {
    return std::any_of(polytrn.tiles.begin(), polytrn.tiles.end(), [=](const TileOverride& tile) {
        return x + r >= tile.x && y + r >= -tile.y && tile.x + TILE_SIZE >= x - r && -tile.y + TILE_SIZE >= y - r;
    });
}

// --- Store coordinates

static int StoreIndex(Fixed column, Fixed row) {
    return ((row >> 16) & (GROUND_SIDE - 1)) * GROUND_SIDE + ((column >> 16) & (GROUND_SIDE - 1));
}

Fixed polytrn_GetBufferHeight(Fixed column, Fixed row) {
    if (polytrn.heights.empty()) return 0;
    int64_t fx = column & 0xffff, fy = row & 0xffff;
    auto along = [&](Fixed c) {   // between the two rows, in 1/512 m
        int64_t near = polytrn.heights[StoreIndex(c, row)];
        int64_t far = polytrn.heights[StoreIndex(c, row + FIXED_ONE)];
        return 2 * near + (((far - near) * fy) >> 15);
    };
    int64_t left = along(column), right = along(column + FIXED_ONE);
    return static_cast<Fixed>(((((right - left) * fx) >> 16) + left) << 7);
}

uint32_t polytrn_GetColorRaw(Fixed column, Fixed row) {
    return polytrn.colours.empty() ? 0 : polytrn.colours[StoreIndex(column, row)];
}

uint32_t polytrn_GetTintedColor(Fixed column, Fixed row) {
    uint32_t colour = polytrn_GetColorRaw(column, row), result = colour & 0xff000000;
    for (int shift : {0, 8, 16})
        result |= std::min(255u, (((colour >> shift) & 255) * ((polytrn.tint >> shift) & 255)) >> 7) << shift;
    return result;
}

int polytrn_GetFoliageValueRaw(Fixed column, Fixed negatedRow) {
    if (polytrn.foliage.cells.empty()) return 0;
    return MapCell(polytrn.foliage, (column >> 16) & (GROUND_SIDE - 1), (-negatedRow >> 16) & (GROUND_SIDE - 1));
}

void polytrn_SetTintColor(uint32_t rgb) {
    polytrn.tint = 0xff000000 | rgb;
    polytrn.halfTint = 0xff000000 | ((rgb >> 1) & 0x7f7f7f);
}

// --- Filling

void ground_Clear() { polytrn = {}; }

void ground_BuildRanges() {
    int side = GROUND_SIDE / 2;
    auto& finest = polytrn.ranges[0];
    finest.resize(side * side);
    for (int row = 0; row < side; ++row)
        for (int column = 0; column < side; ++column) {
            int low = 0xffff, high = 0;
            for (int j = 0; j < 3; ++j)
                for (int i = 0; i < 3; ++i) {   // the edge that the next cell shares belongs to both
                    int r = (2 * row + j) & (GROUND_SIDE - 1), c = (2 * column + i) & (GROUND_SIDE - 1);
                    low = std::min(low, ground_Sample(c, r));
                    high = std::max(high, ground_Sample(c, r));
                }
            finest[row * side + column] = {static_cast<uint16_t>(low >> 7), static_cast<uint16_t>((high + 127) >> 7)};
        }
    for (int level = 1; level < RANGE_LEVELS; ++level) {
        const auto& finer = polytrn.ranges[level - 1];
        auto& cells = polytrn.ranges[level];
        side /= 2;
        cells.resize(side * side);
        for (int row = 0; row < side; ++row)
            for (int column = 0; column < side; ++column) {
                const HeightRange* top = &finer[2 * row * 2 * side + 2 * column];
                const HeightRange* bottom = top + 2 * side;
                cells[row * side + column] = {std::min({top[0].low, top[1].low, bottom[0].low, bottom[1].low}),
                                              std::max({top[0].high, top[1].high, bottom[0].high, bottom[1].high})};
            }
    }
}

bool ground_SetMap(GroundMap* map, const uint8_t* pixels, int width, int height) {
    *map = {};
    int levels = 0;
    while (levels < 11 && width >> (levels + 1)) ++levels;
    if (width < 1 || levels > 10 || height < 1 << levels) return false;
    map->cells.assign(pixels, pixels + width * height);
    map->width = width;
    map->shift = 10 - levels;
    return true;
}
