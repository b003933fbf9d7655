// Which ground is drawn, and how finely.
#include "support/support.h"
#include "world/terrain/data/description.h"
#include "world/terrain/data/polydata.h"
#include "world/terrain/ground.h"
#include "world/terrain/terrain.h"
#include "worldrender/terrain/draw/map.h"
#include "worldrender/terrain/draw/view.h"
#include <algorithm>
#include <cmath>
#include <gtest/gtest.h>
#include <map>
#include <memory>

// The walk over the tree needs no graphics device: it only says what would be drawn.
class View : public testing::Test {
protected:
    void SetUp() override {
        test_UseContent();
        // The tree is built from the loaded and started terrain, so these steps keep their order.
        // The camera must be set before Turn, which reads it.
        ASSERT_TRUE(polytrn_LoadDescription("tarn", "tarn"));
        polytrn_Start(0, "", false);
        polytrn_BuildQuadTree();
        params.camera = {20, 40, -50};   // u, height, v
        params.farDistance = 900;
        Turn({0, -0.2f, 1});
    }
    void TearDown() override {
        polytrn_FreeQuadTree();
        polytrn_Free();
    }
    // The last row of the matrix moves the camera to the origin: it is minus the camera's dot
    // product with each column. Call this again after every change of params.camera, or the view
    // keeps the old place.
    void Turn(Vec3 direction) {
        params.view = math_FloatLookAt(direction);
        Vec3 c = params.camera;
        for (int i = 0; i < 3; ++i)
            params.view.m[3][i] = -(c.x * params.view.m[0][i] + c.y * params.view.m[1][i] + c.z * params.view.m[2][i]);
    }
    TerrainViewParams params{};
};

TEST_F(View, EveryVisibleSpotHasOneTile) {
    for (float heading : {0.0f, 0.8f, 2.5f, 4.0f}) {
        Turn({std::sin(heading), -0.3f, std::cos(heading)});
        polytrn_PrepareView(params);
        ASSERT_LT(polytrn_View.draw.size(), 224u);
        // The last spot is 810 m away, inside the far distance of 900 m, so each one has to be
        // covered.
        for (int distance = 10; distance < 850; distance += 40) {
            float u = params.camera.x + static_cast<float>(distance) * std::sin(heading);
            float v = params.camera.z + static_cast<float>(distance) * std::cos(heading);
            int tiles = 0;
            for (const TerrainDrawEntry& e : polytrn_View.draw) {
                // Only the low 9 bits of a node's position count here, its place within a sector
                // of 512 m. The entry supplies the sector's origin.
                float left = static_cast<float>(e.sectorV + (e.node->v & 511)),
                      top = static_cast<float>(e.sectorU + (e.node->u & 511));
                float size = static_cast<float>(e.node->size);
                // The near edge belongs to a tile and the far edge does not, so a spot on the
                // border of two tiles is counted once.
                tiles += u >= top && u < top + size && v >= left && v < left + size;
            }
            EXPECT_EQ(tiles, 1) << heading << ", " << distance << " m ahead";
        }
    }
}

TEST_F(View, TilesAreFineNearByAndCoarseFarAway) {
    polytrn_PrepareView(params);
    // Maps each depth in the tree to the distance of its nearest tile. Greater depths are finer,
    // so the distances must shrink from depth 1 to depth 4.
    std::map<int, float> nearest;
    for (const TerrainDrawEntry& e : polytrn_View.draw) {
        Vec3 centre = e.node->Centre() + Vec3{static_cast<float>(e.sectorU), 0, static_cast<float>(e.sectorV)};
        float d = math_Length(centre - params.camera);
        if (!nearest.count(e.depth) || d < nearest[e.depth]) nearest[e.depth] = d;
    }
    ASSERT_EQ(nearest.size(), 4u);
    EXPECT_LT(nearest[4], nearest[3]);
    EXPECT_LT(nearest[3], nearest[2]);
    EXPECT_LT(nearest[2], nearest[1]);

    size_t count = polytrn_View.draw.size();
    polytrn_SetGlobalDetail(0.4f);
    polytrn_PrepareView(params);
    EXPECT_LT(polytrn_View.draw.size(), count);
    // The detail is global and outlives the fixture, so it is put back for the tests that follow.
    polytrn_SetGlobalDetail(1);
}

TEST_F(View, TheMirrorTakesOnlyWhatRisesFromTheWaterAndLessOfIt) {
    constexpr float WATER = 12;
    polytrn_PrepareView(params);
    // This has to be a copy, because the next polytrn_PrepareView fills the same list anew.
    std::vector<TerrainDrawEntry> dry = polytrn_View.draw;
    EXPECT_TRUE(std::ranges::is_sorted(dry, {}, &TerrainDrawEntry::distance));
    // What remains is the list expected of the mirror. At least one tile must go, or the
    // comparison would prove nothing about the floor.
    ASSERT_GT(std::erase_if(dry, [](auto& e) { return e.key & FILLER || e.node->high < WATER; }), 0u);
    params.floor = WATER;
    params.coarser = 6;
    polytrn_PrepareView(params);
    ASSERT_EQ(polytrn_View.draw.size(), dry.size());
    for (size_t i = 0; i < dry.size(); ++i) {
        EXPECT_EQ(polytrn_View.draw[i].key, dry[i].key);
        // The band grows by 6 but stops at 15: band 4 becomes 10, and band 11 becomes 15.
        EXPECT_EQ(polytrn_View.draw[i].band, std::min(dry[i].band + 6, 15));
    }
}

TEST_F(View, FlatTilesCoverWhatOthersDoWithFewTriangles) {
    ASSERT_TRUE(lod_LoadPolyData("tarn.pdt"));
    for (int level = 1; level < LOD_LEVELS; ++level) {
        std::vector<LodVertex> v(static_cast<size_t>(lod.levels[level].maxVertices));
        std::vector<uint16_t> indices(static_cast<size_t>(lod.levels[level].maxIndices));
        LodList lists[LOD_LISTS];
        // Adds up twice the signed area of the triangles in the first list, ignoring height.
        // Halving is needless, as the sums are only compared with each other.
        auto area = [&](uint32_t key) {   // seen from above; what faces down counts against it
            EXPECT_TRUE(lod_DecodeTile(level, key, v.data(), indices.data(), lists));
            double sum = 0;
            for (const uint16_t* i = indices.data(); i < indices.data() + lists[0].count; i += 3) {
                const LodVertex &a = v[i[0]], &b = v[i[1]], &c = v[i[2]];
                sum += (b.x - a.x) * (c.z - a.z) - (b.z - a.z) * (c.x - a.x);
            }
            return sum;
        };
        double hilly = area(0);
        // Kept now, since the next call of area overwrites lists.
        int many = lists[0].count;
        EXPECT_EQ(area(LOD_FLAT), hilly) << level;
        EXPECT_LT(lists[0].count, many / 10);
    }
}

// The ground as it is drawn: a height every 4 m of the island.
class DrawnGround {
public:
    static constexpr int APART = 4, SIDE = GROUND_SIDE / APART;
    // Heights go back to 0 first, so places without a tile in this view count as sea level and
    // nothing stays from the last one.
    void Take() {
        std::ranges::fill(heights_, 0.0f);
        for (const TerrainDrawEntry& e : polytrn_View.draw)
            if (!(e.key & FILLER)) Take(e);
    }
    // How high it rises over the horizon of an eye, in pixels of a picture 1920 wide.
    float Outline(Vec3 eye, float heading) const {
        // Starting from 0 makes ground below the eye's level count as the horizon. A peak 50 m
        // above the eye at 500 m has a slope of 0.1 and gives about 114 pixels.
        float highest = 0;
        for (float d = 60; d < 700; d += APART) {
            float u = eye.x + d * std::sin(heading), v = eye.z + d * std::cos(heading);
            highest = std::max(highest, (At(u, v) - eye.y) / d * 1144);
        }
        return highest;
    }

private:
    // The origin of the world lies in the middle of the grid, hence SIDE / 2. The nearest stored
    // sample towards zero is taken without blending, and whatever is off the grid has height 0.
    float At(float u, float v) const {
        int row = static_cast<int>(u) / APART + SIDE / 2, column = static_cast<int>(v) / APART + SIDE / 2;
        return std::clamp(row, 0, SIDE - 1) == row && std::clamp(column, 0, SIDE - 1) == column
                   ? heights_[static_cast<size_t>(row * SIDE + column)]
                   : 0;
    }
    void Take(const TerrainDrawEntry& e) {
        // The buffers must hold the most that this level can decode to before lod_DecodeTile
        // writes into them. They are members so that their memory serves the next tile too.
        vertices_.resize(static_cast<size_t>(lod.levels[e.depth].maxVertices));
        indices_.resize(static_cast<size_t>(lod.levels[e.depth].maxIndices));
        LodList lists[LOD_LISTS];
        ASSERT_TRUE(lod_DecodeTile(e.depth, e.key, vertices_.data(), indices_.data(), lists));
        // Spreads the 16 bands evenly over the index lists of a tile. With bands up to 15 the
        // result stays below LOD_LISTS.
        const LodList& list = lists[e.band * LOD_LISTS / 16];
        for (int i = list.first; i < list.first + list.count; i += 3) {
            Vec3 corners[3];
            for (int k = 0; k < 3; ++k) {
                const LodVertex& v = vertices_[indices_[static_cast<size_t>(i + k)]];
                // From metres to grid cells: a corner at u = 40 lands 10 cells past the middle.
                // Height stays in metres.
                corners[k] = {(v.x + static_cast<float>(e.sectorU)) / APART + SIDE / 2, v.y,
                              (v.z + static_cast<float>(e.sectorV)) / APART + SIDE / 2};
            }
            Fill(corners[0], corners[1], corners[2]);
        }
    }
    // Writes the height at each grid point within the triangle. The weights toB and toC are shares
    // of the signed area, so either winding works; with both at 0.25, the height is half that of a
    // and a quarter each of b and c.
    void Fill(Vec3 a, Vec3 b, Vec3 c) {
        float area = (b.x - a.x) * (c.z - a.z) - (b.z - a.z) * (c.x - a.x);
        for (float x = std::ceil(std::min({a.x, b.x, c.x})); x <= std::max({a.x, b.x, c.x}); ++x)
            for (float z = std::ceil(std::min({a.z, b.z, c.z})); z <= std::max({a.z, b.z, c.z}); ++z) {
                float toB = ((x - a.x) * (c.z - a.z) - (z - a.z) * (c.x - a.x)) / area;
                float toC = ((b.x - a.x) * (z - a.z) - (b.z - a.z) * (x - a.x)) / area;
                // The small tolerance keeps points that lie right on an edge, which rounding could
                // otherwise drop from both neighbours and leave as holes at height 0.
                if (std::min({toB, toC, 1 - toB - toC}) < -0.001f || x >= SIDE || z >= SIDE) continue;
                heights_[static_cast<size_t>(x * SIDE + z)] = a.y + (b.y - a.y) * toB + (c.y - a.y) * toC;
            }
    }
    std::vector<float> heights_ = std::vector<float>(SIDE * SIDE);
    std::vector<LodVertex> vertices_;
    std::vector<uint16_t> indices_;
};

// The summit fell flat in one step on the way to the village, and rocks hung in the air over it.
TEST_F(View, MountainsKeepTheirOutlineWhileOneWalksTowardsThem) {
    ASSERT_TRUE(lod_LoadPolyData("tarn.pdt"));
    polytrn_SetGlobalDetail(1);   // another test may have chosen less
    auto now = std::make_unique<DrawnGround>(), before = std::make_unique<DrawnGround>();
    struct {
        const char* where;
        float east, north, heading;   // radians from the east
    } const walks[] = {{"from the beach to the village", -150, -104, 0.646f}, {"from the west wood", -150, 8, 0}};
    for (const auto& w : walks)
        for (int step = 0; step <= 200; step += 4) {
            // Every 4 m of the way is a new picture, compared with the one 4 m earlier.
            float along = static_cast<float>(step);
            Vec3 forward{-std::sin(w.heading), 0, std::cos(w.heading)};
            // u runs south and v runs east, so the start 104 m south and 150 m west becomes u =
            // 104, v = -150.
            params.camera = Vec3{-w.north, 0, w.east} + forward * along;
            // The eye is 1.7 m above the ground at that spot. The ground function wants east and
            // north, hence z and then minus x.
            params.camera.y = 1.7f + math_ToFloat(polytrn_GetGroundHeight(math_ToFixed(params.camera.z),
                                                                          math_ToFixed(-params.camera.x)));
            Turn(forward);
            polytrn_PrepareView(params);
            now->Take();
            // The first step of a walk has no picture before it, so nothing is compared there.
            for (float aside = -0.6f; step > 0 && aside <= 0.6f; aside += 0.04f) {
                float heading = std::atan2(forward.x, forward.z) + aside;
                // Both grounds are seen from the same new eye. The walker's own movement thus
                // cancels out, and only the change of tiles can shift the outline, by 8 pixels at
                // most.
                EXPECT_NEAR(now->Outline(params.camera, heading), before->Outline(params.camera, heading), 8)
                    << w.where << ", after " << step << " m, " << aside;
            }
            // Only the pointers change places; the older ground is cleared and filled again at the
            // next step.
            std::swap(now, before);
        }
}

TEST_F(View, VisibleHeights) {
    params.camera = {-152, 95, 152};   // over the lookout
    Turn({0.01f, -1, 0});
    params.angle = 40;
    polytrn_PrepareView(params);
    // Runs after polytrn_PrepareView, for the same camera and angle.
    polytrn_ComputeVisibleBounds(params);
    EXPECT_GT(polytrn_View.low, 40) << "only the hill is in sight";
    EXPECT_GT(polytrn_View.high, 90);
    // Far off the island both bounds must return to 0 and not keep the hill's values from above.
    params.camera = {5000, 50, 5000};
    Turn({0.01f, -1, 0});
    polytrn_PrepareView(params);
    polytrn_ComputeVisibleBounds(params);
    EXPECT_EQ(polytrn_View.low, 0) << "open sea";
    EXPECT_EQ(polytrn_View.high, 0);
}

TEST_F(View, CellsForPlantsStandRoundTheCamera) {
    polytrn_PrepareView(params);
    ASSERT_FALSE(polytrn_View.nearCells.empty());
    for (const NearCell& cell : polytrn_View.nearCells) {
        EXPECT_LE(cell.distance, 42);
        EXPECT_EQ(cell.node->size, 16);
    }
    // Without near detail the list must be emptied, not left with the cells of the previous call.
    params.nearDetail = false;
    polytrn_PrepareView(params);
    EXPECT_TRUE(polytrn_View.nearCells.empty());
}

TEST_F(View, MapPoints) {
    MapTerrain map;
    map.centre = {100 << 16, 50 << 16, 0};
    map.screen = {0, 0, 200, 100};
    // Two metres to a pixel: 20 m east of the centre is 10 pixels to the right, 110, and 20 m
    // north is 10 pixels up, 40. A height of 10 m is halved to 5 in the same way.
    map.scale = 2;
    polytrn_DrawMapTerrain(map);
    struct {
        FixedVec world;
        float x, y;
    } cases[] = {
        {{100 << 16, 50 << 16, 0}, 100, 50}, {{120 << 16, 50 << 16, 0}, 110, 50}, {{100 << 16, 70 << 16, 0}, 100, 40}};
    for (const auto& c : cases) {
        Vec3 p = polytrn_MapPoint(c.world);
        EXPECT_FLOAT_EQ(p.x, c.x);
        EXPECT_FLOAT_EQ(p.y, c.y);
    }
    EXPECT_FLOAT_EQ(polytrn_MapPoint({0, 0, 10 << 16}).z, 5);
    map.heading = 0;   // east up
    // polytrn_MapPoint works from the map that was drawn last, so a new heading counts only after
    // drawing again. East now points up, and the same 20 m lead from 50 to 40 on the screen.
    polytrn_DrawMapTerrain(map);
    EXPECT_NEAR(polytrn_MapPoint({120 << 16, 50 << 16, 0}).y, 40, 0.01);
}
