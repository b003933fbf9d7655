// The files that terrain is read from, and the tile data that travels to guests.
#include "core/files/files.h"
#include "core/files/pff.h"
#include "game/game.h"
#include "support/game.h"
#include "support/support.h"
#include "world/env/environment.h"
#include "world/terrain/data/description.h"
#include "world/terrain/data/polydata.h"
#include "world/terrain/data/tiledata.h"
#include "world/terrain/surfaces.h"
#include "world/terrain/terrain.h"
#include <cmath>
#include <gtest/gtest.h>

static constexpr Fixed M = FIXED_ONE;

static void WriteText(const char* name, std::string_view text) {
    ASSERT_TRUE(file_Replace(name, {reinterpret_cast<const uint8_t*>(text.data()), text.size()}));
}

class Terrain : public testing::Test {
protected:
    void SetUp() override {
        math_Init();      // for the sun's path
        pff_CloseAll();   // loose files are found
    }
    void TearDown() override {
        polytrn_Free();
        for (const char* name : {"d.trn", "d.env", "d.tsd", "d.til", "d.pdt"}) std::remove(name);
    }
};

// --- Description

TEST_F(Terrain, DescriptionLines) {
    WriteText("d.trn",
              "polytrn_colormap c.tga\nPOLYTRN_DETAILMAP d.tga\npolytrn_polydata p.pdt\npolytrn_tilestrip strip.tga\n"
              "polytrn_wrapx 1\npolytrn_sectorcount 2\npolytrn_sectors 1 2 3\npolytrn_sectors 7\n"
              "lock_bottomleft 3 4\npolytrn_origin -2 5\nfog_level 123\n"
              "foliage\ngraphic fern.3di\nmatch 4 5 6 7 8 9\nattrib shadow forceon odd\nstampdown_radius "
              "1.5\nfog_level 9\nend\n"
              "foliage\nmatch 4\nend\n");
    WriteText("d.env", "polytrn_colormap later.tga\npolytrn_detaildensity 64\n");
    ASSERT_TRUE(polytrn_LoadDescription("d", "d"));
    const PolyTrnDesc& d = polytrn_Desc;
    EXPECT_EQ(d.colorMap, "later.tga") << "the environment file is read last";
    EXPECT_EQ(d.detailMap, "d.tga");
    EXPECT_EQ(d.surfaceDefinitions, "strip.TSD");
    EXPECT_EQ(d.detailDensity, 64);
    EXPECT_EQ(d.originColumn, -2);
    EXPECT_EQ(d.locks[1].y, 4);
    int repeated[] = {1, 2, 1, 2, 1};
    EXPECT_TRUE(std::equal(repeated, repeated + 5, d.sectors[0])) << "wraps along x; the third value was one too many";
    EXPECT_EQ(d.sectors[1][0], 0) << "no such block";
    EXPECT_EQ(d.sectors[1][1], 0) << "a short line";
    EXPECT_EQ(d.sectors[15][3], 0) << "does not wrap along y: the last row goes on";
    EXPECT_EQ(envState.FogDist.base, 9 << 16) << "the environment sees every line, also those of a block";
    EXPECT_EQ(d.foliage[0].flags, FOLIAGE_FORCE_ON | FOLIAGE_SHADOW);
    EXPECT_EQ(d.foliage[0].stampdownRadius, M + M / 2);
    EXPECT_EQ(foliage_LayerMask(7), 1);
    EXPECT_EQ(foliage_LayerMask(8), 0) << "only four values match";
    EXPECT_EQ(foliage_LayerMask(4), 1) << "the second layer has no model";
}

TEST_F(Terrain, UnusableDescriptions) {
    const std::string good = "polytrn_colormap c\npolytrn_detailmap d\npolytrn_polydata p\n";
    struct {
        const char* text;
        bool usable;
    } cases[] = {
        {"", true},
        {"polytrn_sectorcount 3\n", false},
        {"polytrn_sectorcount 32\n", false},
        {"polytrn_sectorcount -4\n", false},
        {"polytrn_polydata\n", false},
        {"polytrn_sectorcount 1\npolytrn_sectors 1\npolytrn_sectors 1\npolytrn_sectors 1\n", false},
    };
    for (const auto& c : cases) {
        ProblemLog problems;
        WriteText("d.trn", good + c.text);
        EXPECT_EQ(polytrn_LoadDescription("d", ""), c.usable) << c.text;
        EXPECT_EQ(problems.Lines().empty(), c.usable) << c.text;
    }
    ProblemLog problems;
    EXPECT_FALSE(polytrn_LoadDescription("none", "none"));
    EXPECT_TRUE(problems.Mentions("none.trn"));
}

TEST_F(Terrain, SurfaceDefinitions) {
    WriteText("d.tsd", "index_5 tsd_mud\nINDEX_300 TSD_MUD\nINDEX_6 TSD_CHEESE\nother TSD_ICE\nINDEX_7 TSD_FLESH\n");
    polytrn_LoadSurfaceDefinitions("d.tsd");
    EXPECT_EQ(polytrn.tileSurfaces[5], TSD_MUD);
    EXPECT_EQ(polytrn.tileSurfaces[6], TSD_NULL);
    EXPECT_EQ(polytrn.tileSurfaces[7], TSD_FLESH);
    polytrn_LoadSurfaceDefinitions("none.tsd");
    EXPECT_EQ(polytrn.tileSurfaces[5], TSD_NULL);
}

TEST_F(Terrain, Scorches) {
    polytrn_Scorches.clear();
    for (int type = 3; type <= 6; ++type) polytrn_AddScorch(0, 0, type);
    EXPECT_TRUE(polytrn_Scorches.empty());
    polytrn_AddScorch(0, 0, 8);
    ASSERT_EQ(polytrn_Scorches.size(), 1u);
    EXPECT_EQ(polytrn_Scorches[0].west, -0xc0000);
    EXPECT_EQ(polytrn_Scorches[0].north, 0x140000);
    for (int i = 0; i < 5000; ++i) polytrn_AddScorchSized(0, 0, 2, M);
    EXPECT_EQ(polytrn_Scorches.size(), SCORCH_MOST);
    envState.waterLevel = 3 * M;
    polytrn_Restart(0);
    EXPECT_TRUE(polytrn_Scorches.empty());
    EXPECT_EQ(envState.waterLevel, 3 * M);
    polytrn_Restart(static_cast<int32_t>(0x80000000u | 5 * M));
    EXPECT_EQ(envState.waterLevel, 5 * M) << "the mission's own water, as when it started";
}

TEST_F(Terrain, AMissionWhoseGroundCannotBeDrawnIsNotBegun) {
    WriteText("tarn_c.tga", "no picture");
    bool preferred = file_SetPreferDisk(true);
    {
        PlayedGame game;
        EXPECT_EQ(game_ExitReason, EXIT_LOAD_FAILED);
    }
    file_SetPreferDisk(preferred);
    std::remove("tarn_c.tga");
    PlayedGame game;
    EXPECT_EQ(game_ExitReason, EXIT_NONE);
}

// --- Tile data

static Bytes TileBlock(int records) {
    ByteWriter w;
    w.Put("0lit", 4);
    w.U32(static_cast<uint32_t>(records));
    w.Zeros(8);
    for (int i = 0; i < records; ++i) w.I32(i * M), w.I32(-i * M), w.U8(i), w.U8(1), w.U16(0);
    return w.Release();
}

TEST_F(Terrain, TileDataTravelsInPieces) {
    ASSERT_TRUE(polytrn_SetTileData(TileBlock(100)));
    ASSERT_EQ(polytrn.tiles.size(), 100u);
    std::vector<Bytes> pieces;
    int cursor = 0;
    for (;;) {
        ByteWriter piece;
        if (!polytrn_WriteTileDataPiece(&piece, 4 + 16 + 12 * 30 + 5, &cursor)) break;
        pieces.push_back(piece.Release());
    }
    ASSERT_EQ(pieces.size(), 4u);
    EXPECT_EQ(pieces[0].size(), 4u + 16 + 12 * 30);
    EXPECT_EQ(pieces[0][0] & pieces[0][1], 0xff) << "the first carries the head";

    polytrn_FreeTileData();
    EXPECT_FALSE(polytrn_ReadTileDataPiece(pieces[1])) << "before the head";
    const uint8_t onlyHead[] = {0xff, 0xff, 0, 0, '0', 'l', 'i', 't', 100, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0};
    const uint8_t nothing[] = {50, 0, 50, 0};
    EXPECT_TRUE(polytrn_ReadTileDataPiece(onlyHead));
    EXPECT_TRUE(polytrn_ReadTileDataPiece(nothing));
    EXPECT_TRUE(polytrn.tiles.empty()) << "a piece without records adds none";
    for (const Bytes& piece : pieces) {
        EXPECT_TRUE(polytrn_ReadTileDataPiece(piece));
        EXPECT_TRUE(polytrn_ReadTileDataPiece(piece)) << "again";
    }
    ASSERT_EQ(polytrn.tiles.size(), 100u);
    EXPECT_EQ(polytrn.tiles[99].x, 99 * M);
    EXPECT_EQ(polytrn.tiles[99].type, 99);

    // 16 + 12 bytes behind the piece's head: the block's head and one record. Less than 16: records without it.
    for (int space : {28, 15}) {
        cursor = 0;
        ByteWriter piece;
        EXPECT_TRUE(polytrn_WriteTileDataPiece(&piece, 4 + space, &cursor));
        EXPECT_EQ(cursor, 1);
        EXPECT_EQ(piece.Data().size(), space == 28 ? 32u : 16u);
    }

    size_t before = polytrn.tiles.size();
    test_DamagedCopies(pieces[0], 50, 300, [](const Bytes& bad) { polytrn_ReadTileDataPiece(bad); });
    EXPECT_LE(polytrn.tiles.size(), before);
}

TEST_F(Terrain, TileDataFiles) {
    ProblemLog problems;
    EXPECT_FALSE(polytrn_LoadTileData("none.til"));
    EXPECT_TRUE(problems.Lines().empty()) << "many missions have none";
    Bytes block = TileBlock(3);
    ASSERT_TRUE(file_Replace("d.til", block));
    EXPECT_TRUE(polytrn_LoadTileData("d.til"));
    EXPECT_EQ(polytrn.tiles.size(), 3u);
    block[4] = 4;
    EXPECT_FALSE(polytrn_SetTileData(block)) << "a record is missing";
    EXPECT_TRUE(polytrn.tiles.empty());
    block[0] = 'x';
    EXPECT_FALSE(polytrn_SetTileData(block));
}

// --- The data file. A small one: eight heights, and one level of which one tile serves all: a triangle in eight lists.

class BitWriter {
public:
    BitWriter& operator()(uint32_t value, int count) {
        for (int i = 0; i < count; ++i, ++bit)
            if (bit % 8 == 0)
                data.push_back(value >> i & 1);
            else
                data.back() |= (value >> i & 1) << (bit % 8);
        return *this;
    }
    BitWriter& Align(size_t bytes) {
        bit = (bit + 8 * bytes - 1) / (8 * bytes) * 8 * bytes;
        data.resize(bit / 8);
        return *this;
    }
    Bytes data;
    size_t bit = 0;
};

static Bytes PolyFile(int lists, uint32_t lastIndex, const char* tag = "POLY") {
    BitWriter w;
    w.Align(1);
    w.data.resize(160), w.bit = 160 * 8;
    w.data[6] = 1;
    for (char c : std::string("junkCDEP")) w(c, 8);
    w(2, 16)(4, 16);
    w(8, 4)(1000, 16)(0, 8)(255, 8)(2, 8)(3, 8);
    w(0, 4)(65535, 16);
    w.Align(4);
    for (int i = 0; i < 4; ++i) w(tag[i], 8);
    w(0, 20)(3, 16)(10, 4)(lists, 7)(1, 1)(2, 8);
    w(0, 10)(0, 10)(1, 10)(0, 10)(512, 10)(2, 10);
    w.Align(4);
    for (int i = 0; i < lists; ++i) w.Align(1)(3, 16)(3, 15)(0, 1)(1, 4)(0, 12)(0, 1)(1, 1)(0, 4)(lastIndex, 12);
    w.Align(4)(0, 32);
    return w.data;
}

TEST_F(Terrain, PolygonData) {
    polytrn.heights.assign(GROUND_SIDE * GROUND_SIDE, 7);
    ASSERT_TRUE(file_Replace("d.pdt", PolyFile(8, 2)));
    ASSERT_TRUE(lod_LoadPolyData("d.pdt"));
    uint16_t heights[] = {1000, 1255, 1002, 1003, 65535, 65535, 65535, 65535, 0};
    EXPECT_TRUE(std::equal(heights, heights + 9, polytrn.heights.begin()));
    ASSERT_EQ(lod.levels[0].tileSize, 1024);
    EXPECT_EQ(lod.levels[0].maxVertices, 3);
    EXPECT_EQ(lod.levels[0].maxIndices, 24);
    EXPECT_EQ(lod.levels[1].tileSize, 0);

    LodVertex v[3];
    uint16_t indices[24];
    LodList lists[LOD_LISTS];
    polytrn.heights[512] = 256;
    lod_SetDetailDensity(128);
    EXPECT_FALSE(lod_DecodeTile(1, 0, v, indices, lists));
    ASSERT_TRUE(lod_DecodeTile(0, 0, v, indices, lists));
    EXPECT_FLOAT_EQ(v[1].y, 1255 / 256.0f);
    EXPECT_FLOAT_EQ(v[2].z, 512);
    EXPECT_FLOAT_EQ(v[2].x, 2);
    EXPECT_FLOAT_EQ(v[2].u, 0.5f);
    EXPECT_FLOAT_EQ(v[2].detailU, 128);
    EXPECT_EQ(lists[7].first, 21);
    EXPECT_EQ(indices[23], 2);
    ASSERT_TRUE(lod_DecodeTile(0, LOD_FLAT, v, indices, lists));
    EXPECT_FLOAT_EQ(v[1].y, 0);
    EXPECT_FLOAT_EQ(v[2].u, 0);

    // Fewer than eight lists: the last one serves for the rest.
    ASSERT_TRUE(file_Replace("d.pdt", PolyFile(2, 2)));
    ASSERT_TRUE(lod_LoadPolyData("d.pdt"));
    ASSERT_TRUE(lod_DecodeTile(0, 0, v, indices, lists));
    EXPECT_EQ(lists[7].first, 3);

    ASSERT_TRUE(file_Replace("d.pdt", PolyFile(8, 2, "DPTH")));
    ASSERT_TRUE(lod_LoadPolyData("d.pdt"));
    EXPECT_EQ(polytrn.heights[1], 1255) << "heights without meshes are fine";
    EXPECT_EQ(lod.levels[0].tileSize, 0);
}

// A long hillside, 20 m wide: from above its detail pictures would be drawn out to more than twice their length.
TEST_F(Terrain, DetailsAreNotDrawnOutOnSteepGround) {
    constexpr int FOOT = 500, TOP = 520, SLOPE = 2;
    auto heightAt = [=](int column) { return SLOPE * (std::clamp(column, FOOT, TOP) - FOOT); };
    lod_FreeStream();
    polytrn.heights.resize(GROUND_SIDE * GROUND_SIDE);
    for (int i = 0; i < GROUND_SIDE * GROUND_SIDE; ++i)   // it ends before the store does
        polytrn.heights[i] = i % GROUND_SIDE < 900 ? static_cast<uint16_t>(256 * heightAt(i % GROUND_SIDE)) : 0;
    EXPECT_EQ(lod_GetSpread(510, 512), std::pair(0.0f, 0.0f));
    lod_SpreadDetails();
    auto across = [](int from, int to) {
        return static_cast<float>(to - from) + lod_GetSpread(to, 512).first - lod_GetSpread(from, 512).first;
    };
    const float longer = std::hypot(1.0f, static_cast<float>(SLOPE));
    for (int column = FOOT; column < TOP; column += 4) EXPECT_NEAR(across(column, column + 4), 4 * longer, 1.5f);
    for (int column = 300; column < 480; column += 20) EXPECT_NEAR(across(column, column + 20), 20, 5);

    polytrn.locks[2].x = 1;   // a block beside itself: its edges would not meet
    lod_FreeStream();
    lod_SpreadDetails();
    EXPECT_TRUE(lod.spread.empty());
    polytrn.locks[2].x = 0;
}

TEST_F(Terrain, DamagedPolygonData) {
    ProblemLog problems;
    polytrn.heights.assign(GROUND_SIDE * GROUND_SIDE, 7);
    EXPECT_FALSE(lod_LoadPolyData("none.pdt"));
    EXPECT_EQ(polytrn.heights[0], 0) << "flat, not the last mission's";
    EXPECT_TRUE(problems.Mentions("none.pdt"));

    LodVertex v[65535];
    static uint16_t indices[1 << 20];
    LodList lists[LOD_LISTS];
    ASSERT_TRUE(file_Replace("d.pdt", PolyFile(8, 3)));   // a vertex that is not there
    ASSERT_TRUE(lod_LoadPolyData("d.pdt"));
    EXPECT_FALSE(lod_DecodeTile(0, 0, v, indices, lists));
    test_DamagedCopies(PolyFile(8, 2), 60, 200, [&](const Bytes& bad) {
        ASSERT_TRUE(file_Replace("d.pdt", bad));
        lod_LoadPolyData("d.pdt");
        for (int level = 0; level < LOD_LEVELS; ++level)
            if (lod.levels[level].maxIndices < 1 << 20) lod_DecodeTile(level, 0, v, indices, lists);
    });
}

// --- The island Tarn. Missions rely on what the head of its source promises.

TEST_F(Terrain, TheIslandKeepsItsPromises) {
    test_UseContent();
    ProblemLog problems;
    ASSERT_TRUE(polytrn_LoadDescription("tarn", "tarn"));
    polytrn_Start(0, "", true);
    EXPECT_TRUE(problems.Lines().empty()) << problems.Lines()[0];

    auto above = [](int x, int y) { return (polytrn_GetGroundHeight(x * M, y * M) - envState.waterLevel) / 65536.0; };
    EXPECT_EQ(envState.waterLevel, 12 * M);
    EXPECT_NEAR(above(-165, -112), 1.5, 1.4) << "landing beach";
    EXPECT_EQ(polytrn_GetSurfaceType(-165 * M, -112 * M), TSD_SAND);
    for (int x = -80; x <= 0; x += 10) EXPECT_NEAR(above(x, -20), 7, 0.5) << "village, " << x;
    EXPECT_NEAR(above(152, 152), 80, 1) << "hill top";
    EXPECT_LT(above(-30, 130), -3) << "the tarn";
    EXPECT_LT(above(-120, -200), -3) << "harbour bay";
    EXPECT_EQ(above(900, 900), -12) << "the sea goes on";
    EXPECT_EQ(polytrn_GetSurfaceType(-40 * M, -20 * M), TSD_STONE) << "cobbles";
    EXPECT_EQ(polytrn_GetSurfaceType(196 * M, -54 * M), TSD_CEMENT) << "landing place";

    // From the lookout one sees the village and the beach; from the beach the hill's foot is hidden.
    FixedVec top{152 * M, 152 * M, polytrn_GetGroundHeight(152 * M, 152 * M) + 2 * M};
    FixedVec village{-40 * M, -20 * M, polytrn_GetGroundHeight(-40 * M, -20 * M) + 2 * M};
    EXPECT_TRUE(polytrn_LineOfSight(top, village));

    // A soldier can walk up: along the path no step is steeper than 45 degrees.
    double path[][2] = {{-150, -95}, {-90, -60}, {-40, -20}, {30, 10}, {70, 60}, {120, 80}, {150, 150}};
    for (int i = 0; i < 6; ++i)
        for (double t = 0; t < 1; t += 0.02) {
            double x = path[i][0] + t * (path[i + 1][0] - path[i][0]),
                   y = path[i][1] + t * (path[i + 1][1] - path[i][1]);
            int32_t dx = 0, dy = 0;
            polytrn_GetSlope(math_ToFixed(x), math_ToFixed(y), &dx, &dy);
            EXPECT_LT(std::hypot(dx, dy) / 512, 1.2) << x << ' ' << y;
        }
}
