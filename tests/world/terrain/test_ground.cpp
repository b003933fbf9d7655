// The ground as the rules see it: heights, lines of sight and surfaces.
#include "world/terrain/ground.h"
#include "world/terrain/surfaces.h"
#include <gtest/gtest.h>

static constexpr Fixed M = FIXED_ONE;
static constexpr Fixed OUT_OF_MAP = -600 * M;   // one sector west of column 0

static uint16_t& Sample(int row, int column) { return polytrn.heights[row * GROUND_SIDE + column]; }

// Flat ground at 10 m. The world: blocks 1 and 3 above 2 and 4, with sector 0, 0 at the origin; no terrain beyond
// the fourth sector column.
class Ground : public testing::Test {
protected:
    void SetUp() override {
        ground_Clear();
        polytrn.heights.assign(GROUND_SIDE * GROUND_SIDE, 10 * 256);
        polytrn.wrapMaskX = polytrn.wrapMaskY = -16;
        for (int row = 0; row < GROUND_SECTORS; ++row)
            for (int column = 0; column < 4; ++column) polytrn.sectors[row][column] = 1 + (row & 1) + 2 * (column & 1);
        math_Init();
    }
    void TearDown() override { ground_Clear(); }
    static void Raise(int row, int column, int metres) { Sample(row, column) = static_cast<uint16_t>(metres * 256); }
};

TEST_F(Ground, HeightsBetweenSamples) {
    Raise(10, 20, 10), Raise(10, 21, 20), Raise(11, 20, 0), Raise(11, 21, 5);
    struct {
        const char* what;
        double x, y;
        Fixed height;
    } cases[] = {
        {"on a sample", 20, -10, 10 * M},
        {"its east neighbour", 21, -10, 20 * M},
        {"its south neighbour", 20, -11, 0},
        {"half way east", 20.5, -10, 15 * M},
        {"a quarter east, half south: 3.75 + 2.5 + 0 + 0.625", 20.25, -10.5, 0x6E000},
        {"the same place in the third sector column", 20.25 + 1024, -10.5, 0x6E000},
        {"the same place two sectors down", 20.25, -10.5 - 1024, 0x6E000},
        {"other block", 20.25 + 512, -10.5, 10 * M},
        {"no terrain", 4 * 512 + 20, -10, 0},
        {"west of the map: the edge sector again", 20.25 - 512, -10.5, 0x6E000},
        {"north of the map: the edge sector again", 20.25, -10.5 + 512, 0x6E000},
    };
    for (const auto& c : cases)
        EXPECT_EQ(polytrn_GetGroundHeight(math_ToFixed(c.x), math_ToFixed(c.y)), c.height) << c.what;
    EXPECT_EQ(polytrn_GetSampleHeight(math_ToFixed(20.9), math_ToFixed(-10.9)), 10 * M) << "truncated, not nearest";

    polytrn.wrapMaskX = 0;   // 16 sectors further on, the map begins again
    EXPECT_EQ(polytrn_GetGroundHeight(math_ToFixed(20.25 + 8192), math_ToFixed(-10.5)), 0x6E000);
    EXPECT_EQ(polytrn_GetGroundHeight(math_ToFixed(20.25 - 512), math_ToFixed(-10.5)), 0) << "the sixteenth column";
}

TEST_F(Ground, EachTermIsRoundedOnItsOwn) {
    // Ground at 1/256 m: 256 x 0.498... = 127.5 and 256 x 0.501... = 128.5 both round up.
    std::fill(polytrn.heights.begin(), polytrn.heights.end(), uint16_t{1});
    EXPECT_EQ(polytrn_GetGroundHeight(0x8080, 0), 257);
}

TEST_F(Ground, TheShortCutEqualsEightRoundedProducts) {
    uint32_t state = 7;
    auto next = [&state] { return (state = state * 1664525 + 1013904223) >> 16; };
    for (int i = 0; i < 20000; ++i) {
        for (int j = 0; j < 4; ++j) Sample(j / 2, j % 2) = static_cast<uint16_t>(next());
        Fixed fx = i & 1 ? next() : next() & 1, fy = i & 2 ? next() : next() & 1, gx = M - fx, gy = M - fy;
        Fixed height = math_Mul(Sample(0, 0) << 8, math_Mul(gy, gx)) + math_Mul(Sample(0, 1) << 8, math_Mul(gy, fx)) +
                       math_Mul(Sample(1, 0) << 8, math_Mul(fy, gx)) + math_Mul(Sample(1, 1) << 8, math_Mul(fy, fx));
        ASSERT_EQ(polytrn_GetGroundHeight(fx, -fy), height) << fx << ' ' << fy;
    }
}

TEST_F(Ground, LocksDecideWhatLiesBeyondABlock) {
    Raise(0, 0, 100), Raise(0, 512, 50), Raise(511, 5, 30), Raise(512, 5, 70);
    Fixed edge = 511 * M + M / 2;
    EXPECT_EQ(polytrn_GetGroundHeight(edge, 0), 30 * M) << "half way from 10 to block 3's 50";
    int32_t dx = 0, dy = 0;
    polytrn_GetSlope(511 * M, 0, &dx, &dy);
    EXPECT_EQ(dx, 40 * 256);
    polytrn_GetSlope(5 * M, 0, &dx, &dy);
    EXPECT_EQ(dy, 0) << "above row 0 lies row 1023";

    polytrn.locks[0] = {1, 1};
    EXPECT_EQ(polytrn_GetGroundHeight(edge, 0), 55 * M) << "half way from 10 to the block's own 100";
    polytrn_GetSlope(511 * M, 0, &dx, &dy);
    EXPECT_EQ(dx, 90 * 256);
    polytrn_GetSlope(5 * M, 0, &dx, &dy);
    EXPECT_EQ(dy, -20 * 256) << "above row 0 lies row 511: rising towards higher y";
    EXPECT_EQ(polytrn_GetGroundHeight(1023 * M + M / 2, 0), 55 * M) << "block 3 has no lock: from 10 to column 0";

    dx = 77, dy = 78;
    polytrn_GetSlope(4 * SECTOR_SIZE, 0, &dx, &dy);
    EXPECT_EQ(dx, 77);
    EXPECT_EQ(dy, 78);
}

TEST_F(Ground, RangesAndCeiling) {
    Raise(100, 100, 200);
    Raise(101, 100, 4);
    ground_BuildRanges();
    // Row 100 is the edge of two cells of 2 m; half metres, with high ground that a byte could not hold.
    for (int row : {49, 50}) {
        HeightRange cell = polytrn.ranges[0][row * 512 + 50];
        EXPECT_EQ(cell.high, 400) << row;
        EXPECT_EQ(cell.low, row == 50 ? 8 : 20) << row;
    }
    EXPECT_EQ(polytrn.ranges[9][0].high, 400);
    EXPECT_EQ(polytrn.ranges[9][0].low, 8);
    // Cells of 16 m, each looked up one to the south-west: the middle of four cells, one of them at 200 m.
    EXPECT_EQ(polytrn_GetCeilingHeight((6 * 16 + 16) * M, (-6 * 16 - 16) * M), 200 * M);
    EXPECT_EQ(polytrn_GetCeilingHeight((6 * 16 + 24) * M, (-6 * 16 - 24) * M), (200 + 3 * 10) * M / 4);
    EXPECT_EQ(polytrn_GetCeilingHeight(4 * SECTOR_SIZE + 100 * M, 0), 0);
}

TEST_F(Ground, Segments) {
    for (int row = 0; row < GROUND_SIDE; ++row) Raise(row, 30, 20);   // a ridge, from 29 to 31 m east
    struct {
        const char* what;
        FixedVec a, b;
        int result;
        FixedVec hit;
    } cases[] = {
        {"over the ridge", {10 * M, -5 * M, 21 * M}, {50 * M, -5 * M, 21 * M}, 1, {}},
        {"into the ridge", {10 * M, -5 * M, 15 * M}, {42 * M, -5 * M, 15 * M}, 0, {30 * M, -5 * M, 15 * M}},
        {"2^32 / 40 m is cut to 1638: 20 steps of 65520",
         {10 * M, -5 * M, 15 * M},
         {50 * M, -5 * M, 15 * M},
         0,
         {10 * M + 20 * 65520, -5 * M, 15 * M}},
        {"down to the ground: the ray's height at the hit",
         {10 * M, -5 * M, 15 * M},
         {18 * M, -5 * M, 7 * M},
         0,
         {15 * M, -5 * M, 10 * M}},
        {"the end is not tested", {10 * M, -5 * M, 12 * M}, {12 * M, -5 * M, 10 * M}, 1, {}},
        {"up to a metre, only the start is", {10 * M, -5 * M, 11 * M}, {10 * M, -6 * M, 1 * M}, 1, {}},
        {"starting under ground", {10 * M, -5 * M, 9 * M}, {50 * M, -5 * M, 90 * M}, 0, {10 * M, -5 * M, 9 * M}},
        {"vertical, through the ground", {10 * M, -5 * M, 20 * M}, {10 * M, -5 * M, 0}, 0, {10 * M, -5 * M, 10 * M}},
        {"vertical, above it", {10 * M, -5 * M, 20 * M}, {10 * M, -5 * M, 11 * M}, 1, {10 * M, -5 * M, 10 * M}},
        {"vertical, touching it", {10 * M, -5 * M, 20 * M}, {10 * M, -5 * M, 10 * M}, 0, {10 * M, -5 * M, 10 * M}},
        {"where no terrain is, the ground is at 0", {2100 * M, 0, 2 * M}, {2108 * M, 0, -6 * M}, 0, {2102 * M, 0, 0}},
        {"from one sector into the next",
         {500 * M, -5 * M, 22 * M},
         {516 * M, -5 * M, 6 * M},
         0,
         {512 * M, -5 * M, 10 * M}},
    };
    for (const auto& c : cases) {
        FixedVec hit{};
        EXPECT_EQ(polytrn_SegmentHit(c.a, c.b, &hit), c.result) << c.what;
        EXPECT_EQ(hit, c.hit) << c.what << ": " << hit.x / 65536.0 << ' ' << hit.y / 65536.0 << ' ' << hit.z / 65536.0;
    }

    // A slope of the ridge rises 10 m in one: at 15 m height it stands 29.5 m east.
    FixedVec hit{};
    EXPECT_EQ(polytrn_SegmentHitExt({10 * M, -5 * M, 15 * M}, {50 * M, -5 * M, 15 * M}, &hit), 0);
    EXPECT_NEAR(hit.x / 65536.0, 29.5, 0.01);
    EXPECT_EQ(hit.z, 15 * M);

    polytrn.heights = {};
    hit = {1, 2, 3};
    EXPECT_EQ(polytrn_SegmentHitRefined({0, 0, M}, {9 * M, 0, M}, &hit), 0) << "no terrain loaded counts as a hit";
    EXPECT_EQ(hit, (FixedVec{1, 2, 3}));
}

TEST_F(Ground, LinesOfSight) {
    for (int row = 0; row < GROUND_SIDE; ++row)
        for (int column = 40; column <= 48; ++column) Raise(row, column, 150);   // a wall of two cells of 4 m
    Raise(200, 100, 90);   // a single peak hides nothing: only cells that are high all over do
    ground_BuildRanges();
    FixedVec here{20 * M, -5 * M, 12 * M};
    struct {
        const char* what;
        FixedVec from, to;
        int result;
        FixedVec blocked;
    } cases[] = {
        {"along the wall", here, {20 * M, -300 * M, 12 * M}, 1, {20 * M, -300 * M, 12 * M}},
        {"through the wall", here, {84 * M, -5 * M, 12 * M}, 0, {40 * M, -5 * M, 12 * M}},
        {"over the wall", {20 * M, -5 * M, 151 * M}, {80 * M, -5 * M, 151 * M}, 1, {80 * M, -5 * M, 151 * M}},
        {"past a peak", {80 * M, -200 * M, 12 * M}, {120 * M, -200 * M, 12 * M}, 1, {120 * M, -200 * M, 12 * M}},
        {"to a target under ground", here, {25 * M, -5 * M, 9 * M}, 0, here},
        {"near by", here, {21 * M, -5 * M, 12 * M}, 1, {21 * M, -5 * M, 12 * M}},
        {"near by, from under ground", {20 * M, -5 * M, 9 * M}, {21 * M, -5 * M, 12 * M}, 0, {20 * M, -5 * M, 9 * M}},
    };
    for (const auto& c : cases) {
        FixedVec blocked{};
        EXPECT_EQ(polytrn_LineOfSight(c.from, c.to, &blocked), c.result) << c.what;
        EXPECT_EQ(blocked, c.blocked) << c.what << ": " << blocked.x / 65536.0;
    }

    // Behind the wall, a thing of 300 m shows over it.
    FixedMatrix camera;
    math_FixedIdentity(&camera);
    FixedVec behind{80 * M, -5 * M, 12 * M};
    EXPECT_FALSE(polytrn_IsVisibleFromCamera(here, camera, behind, 2 * M));
    EXPECT_TRUE(polytrn_IsVisibleFromCamera(here, camera, behind, 400 * M));

    polytrn.ranges[1] = {};
    FixedVec blocked{};
    EXPECT_EQ(polytrn_LineOfSight(here, {80 * M, -5 * M, 12 * M}, &blocked), 0);
    EXPECT_EQ(blocked.x, 80 * M);
}

TEST_F(Ground, SurfacesAndPlants) {
    EXPECT_EQ(polytrn_GetSurfaceType(0, 0), TSD_DIRT) << "without a map";
    EXPECT_EQ(polytrn_GetFoliageValue(0, 0), 0);
    uint8_t cells[4 * 4] = {TSD_GRASS, TSD_SAND, TSD_MUD, TSD_STONE, TSD_SNOW};   // 256 m each
    ASSERT_TRUE(ground_SetMap(&polytrn.surfaces, cells, 4, 4));
    ASSERT_TRUE(ground_SetMap(&polytrn.foliage, cells, 4, 4));

    EXPECT_EQ(polytrn_GetSurfaceType(255 * M, -255 * M), TSD_GRASS);
    EXPECT_EQ(polytrn_GetSurfaceType(256 * M, 0), TSD_SAND);
    EXPECT_EQ(polytrn_GetSurfaceType(0, -256 * M), TSD_SNOW);
    EXPECT_EQ(polytrn_GetSurfaceType(4 * SECTOR_SIZE, 0), TSD_UNDERWATER) << "where no terrain is";
    EXPECT_EQ(polytrn_GetFoliageValue(512 * M, 0), TSD_MUD);
    EXPECT_EQ(polytrn_GetFoliageValueRaw(300 * M, 0), TSD_SAND);
    EXPECT_EQ(polytrn_GetFoliageValueRaw(0, -256 * M), 0 + TSD_SNOW);

    // Two tiles side by side; the first in the list has their common edge.
    polytrn.tiles = {{32 * M, 64 * M, 5, 0}, {48 * M, 64 * M, 6, 0}};
    polytrn.tileSurfaces[5] = TSD_CEMENT;
    polytrn.tileSurfaces[6] = TSD_WOOD;
    EXPECT_EQ(polytrn_GetSurfaceType(48 * M, -50 * M), TSD_CEMENT);
    EXPECT_EQ(polytrn_GetSurfaceType(48 * M + 1, -50 * M), TSD_WOOD);
    EXPECT_EQ(polytrn_GetSurfaceType(40 * M, -47 * M), TSD_GRASS) << "the tile reaches from y -64 to -48";
    EXPECT_TRUE(polytrn_NearTileData(40 * M, -46 * M, 2 * M));
    EXPECT_FALSE(polytrn_NearTileData(40 * M, -45 * M, 2 * M));

    // Maps that do not cover the store are refused.
    std::vector<uint8_t> big(2048 * 4);
    EXPECT_FALSE(ground_SetMap(&polytrn.surfaces, big.data(), 2048, 4));
    EXPECT_FALSE(ground_SetMap(&polytrn.surfaces, cells, 4, 3));
    EXPECT_FALSE(ground_SetMap(&polytrn.surfaces, cells, 0, 4));
    EXPECT_EQ(polytrn_GetSurfaceType(0, 0), TSD_DIRT);
    ASSERT_TRUE(ground_SetMap(&polytrn.surfaces, cells, 1, 1));
    EXPECT_EQ(polytrn_GetSurfaceType(1000 * M, 0), TSD_GRASS);
}

TEST_F(Ground, StoreCoordinates) {
    Raise(0, 0, 100), Raise(1, 0, 40), Raise(0, 1, 20), Raise(1, 1, 0);
    EXPECT_EQ(polytrn_GetBufferHeight(M / 2, M / 2), 40 * M);
    EXPECT_EQ(polytrn_GetBufferHeight(1024 * M, -1024 * M), 100 * M) << "repeats";
    EXPECT_EQ(polytrn_GetBufferHeight(1023 * M + M / 2, 0), 55 * M);

    EXPECT_EQ(polytrn_GetColorRaw(0, 0), 0u);
    polytrn.colours.assign(GROUND_SIDE * GROUND_SIDE, 0);
    polytrn.colours[3 * GROUND_SIDE + 2] = 0x40804020;
    polytrn_SetTintColor(0x80ff00);
    EXPECT_EQ(polytrn_GetTintedColor(2 * M, 3 * M), 0x40807f00u);
    EXPECT_EQ(polytrn.halfTint, 0xff407f00u);
}
