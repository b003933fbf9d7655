// Plants on the ground.
#include "core/files/pff.h"
#include "core/memory.h"
#include "gfx/ghw/ghw_fixture.h"
#include "support/support.h"
#include "world/env/environment.h"
#include "world/models/models.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include "world/sim/near/proximity.h"
#include "world/sim/view/frustum.h"
#include "world/terrain/data/description.h"
#include "world/terrain/surfaces.h"
#include "world/terrain/terrain.h"
#include "worldrender/terrain/draw/frame.h"
#include "worldrender/terrain/draw/pictures/detailcache.h"
#include "worldrender/terrain/draw/pictures/textures.h"
#include "worldrender/terrain/draw/view.h"
#include "worldrender/terrain/foliage/foliage.h"
#include "worldrender/terrain/foliage/layers.h"
#include "worldrender/terrain/foliage/placement.h"
#include <gtest/gtest.h>

// Checks where plants are placed, which models get buffers, and what is drawn on real terrain. The
// first test needs only a key, while the others run on a device that records its calls, so they
// clear the record before the step they look at. The last test draws a meadow, reads the plants'
// vertices back into world places, puts a house among them and draws again.
TEST(Foliage, AKeyAlwaysGrowsTheSamePlants) {
    PlantPlace a[CELL_PLANTS], b[CELL_PLANTS];
    foliage_GetPlaces(0x12304450, a);
    // Worked out by hand: the first four draws are 59953, 34149, 63070 and 51184.
    EXPECT_NEAR(a[0].v, 2.64666, 1e-4);
    EXPECT_NEAR(a[0].u, 1.93793, 1e-4);
    // The third draw as a part of a full turn: 63070 / 65536 * 6.28319 = 6.04676.
    EXPECT_NEAR(a[0].angle, 6.04676, 1e-4);
    EXPECT_NEAR(a[1].v, 5.00581, 1e-4);
    for (const PlantPlace& p : a) {
        EXPECT_GE(p.v, 1);
        EXPECT_LT(p.v, 16);
        EXPECT_LT(p.u, 16);
        EXPECT_LT(p.angle, 6.2832);
    }
    // The key becomes 0x9030c650. The angles must stay, so these bits may not reach the random
    // draws; the next key differs only in bit 4 and must change them.
    foliage_GetPlaces(0x12304450 ^ 0x80008000 ^ 0x02000200, b);   // another sector
    for (int i = 0; i < CELL_PLANTS; ++i) EXPECT_EQ(a[i].angle, b[i].angle);
    foliage_GetPlaces(0x12304440, b);
    EXPECT_NE(a[0].angle, b[0].angle);
}

// A device that remembers what is drawn.
using FoliageDrawing = GhwTest;

TEST_F(FoliageDrawing, ModelsOfTooManyVerticesAreLeftOut) {
    ASSERT_EQ(Start(), 0);
    // Each limit is tried at the last count that passes and the first that fails: 1820 and 1821
    // for cells, 3120 and 3121 for patches.
    struct {
        size_t vertices;
        bool cells, patches;
    } cases[] = {{4, true, true}, {1820, true, true}, {1821, false, true}, {3120, false, true}, {3121, false, false}};
    for (const auto& c : cases) {
        foliage_Layers[0].vertices.resize(c.vertices);
        foliage_Layers[0].indices.assign(6, 0);
        gpu.Forget();
        foliage_CreateCells();
        // The bool counts as 0 or 1, since only one layer has a model here.
        EXPECT_EQ(gpu.Count("CreateVertexBuffer"), c.cells) << c.vertices;
        gpu.Forget();
        foliage_CreatePatches();
        EXPECT_EQ(gpu.Count("CreateVertexBuffer"), c.patches) << c.vertices;
        foliage_FreeLayers();
    }
}

// The corners of the plants' triangles, in metres from the view's sector; those of nothing are left out.
static std::vector<Vec3> ListCorners(const GpuRecorder& gpu) {
    // Follows the indices three at a time, jumps to each vertex and reads the position that it
    // begins with.
    std::vector<Vec3> corners;
    for (const GpuDraw& draw : gpu.draws) {
        if (draw.fvf != FOLIAGE_FORMAT) continue;
        for (size_t i = 0; i < draw.indices.size(); i += 3) {
            // Two equal indices make a triangle without area, which shows nothing.
            if (draw.indices[i] == draw.indices[i + 1]) continue;
            for (size_t k = i; k < i + 3; ++k) {
                ByteReader in(draw.vertices);
                in.Skip(draw.indices[k] * sizeof(FoliageVertex));
                Vec3& corner = corners.emplace_back();
                corner.x = in.F32(), corner.y = in.F32(), corner.z = in.F32();
            }
        }
    }
    return corners;
}

TEST_F(FoliageDrawing, PlantsStandOnTheGroundWhereTheMapHasThemButNotInHouses) {
    // Runs once in the process, however often the test is repeated.
    static bool ready = (mem_Init(), math_Init(), true);
    (void)ready;
    test_UseContent();
    ASSERT_EQ(Start(), 0);
    ASSERT_TRUE(polytrn_LoadDescription("tarn", "tarn"));
    polytrn_Start(0, "", false);
    polytrn_BuildQuadTree();
    polytrn_LoadTextures();
    polytrn_CreateDetailTargets();
    polytrn_RestoreDeviceObjects();

    ViewRecord view;   // over the meadow to the bare ground and the tiles of the village
    // From 22 m up, turned by an eighth of a circle, 45 degrees.
    view.pose = {{-68 * FIXED_ONE, -68 * FIXED_ONE, 22 * FIXED_ONE}, 0x20000000, 0, 0};
    view.width = 640, view.height = 480, view.right = 639, view.bottom = 479, view.fov = 80 * FIXED_ONE;
    CameraFrustum camera;
    geo_BuildFrustum(&camera, view);
    polytrn_PrepareFrameView(camera, false);
    gpu.Forget();
    polytrn_DrawDetailObjects(1, false, false);
    ASSERT_FALSE(polytrn_View.nearCells.empty());
    int sectorU = polytrn_View.nearCells[0].sectorU, sectorV = polytrn_View.nearCells[0].sectorV;
    // Vertices count from their sector, so a single offset can bring them all back to the world
    // only if the near cells share one.
    for (const NearCell& cell : polytrn_View.nearCells) ASSERT_TRUE(cell.sectorU == sectorU && cell.sectorV == sectorV);

    constexpr float REACH = 1.4f;   // of a plant round the place where it stands
    int roots = 0;
    for (const GpuDraw& draw : gpu.draws) {
        if (draw.fvf != FOLIAGE_FORMAT) continue;
        // One round reads a whole vertex: 12 bytes of position, 12 skipped, 4 with the sway and 8
        // skipped. A change of FoliageVertex must be followed here, or every later vertex is
        // misread.
        for (ByteReader in(draw.vertices); in.Left() >= sizeof(FoliageVertex);) {
            Vec3 p{in.F32(), in.F32(), in.F32()};
            in.Skip(12);
            uint32_t sway = in.U32() >> 16;
            in.Skip(8);
            // Vertices that sway are above the ground; those that stay still are the roots.
            if (sway) continue;
            ++roots;
            // The device has height in y, the world's x in z and the world's y, negated, in x.
            // With both sectors 0, a vertex at (60, 5, -40) stands at x = -40, y = -60.
            float x = p.z + static_cast<float>(sectorV), y = -p.x - static_cast<float>(sectorU);
            float depth = math_ToFloat(polytrn_GetGroundHeight(math_ToFixed(x), math_ToFixed(y))) - p.y;
            ASSERT_TRUE(depth > -0.01f && depth < 0.3f) << depth;   // tufts spread from a point in the ground
            // A root may lie some way from its plant's own place, so it is enough that one of 36
            // points round it, half a metre apart, has foliage and no tile near by.
            bool grows = false;
            for (float dx = -REACH; dx <= REACH; dx += 0.5f)
                for (float dy = -REACH; dy <= REACH; dy += 0.5f)
                    grows |= polytrn_GetFoliageValue(math_ToFixed(x + dx), math_ToFixed(y + dy)) != 0 &&
                             !polytrn_NearTileData(math_ToFixed(x + dx), math_ToFixed(y + dy), 2 * FIXED_ONE);
            ASSERT_TRUE(grows) << x << ' ' << y;
            ASSERT_NE(polytrn_GetSurfaceType(math_ToFixed(x), math_ToFixed(y)), TSD_PACKEDDIRT) << x << ' ' << y;
        }
    }
    EXPECT_GT(roots, 1000);

    std::vector<Vec3> before = ListCorners(gpu);
    // A corner that was really drawn, so the house is sure to stand among plants.
    Vec3 place = before[before.size() / 2];
    // A little less than the house's 6 by 8 m. After its quarter turn the 8 m side runs along the
    // world's x, which is the device's z.
    auto isInside = [place](Vec3 at) { return std::abs(at.x - place.x) < 2.9f && std::abs(at.z - place.z) < 3.9f; };
    EXPECT_GT(std::ranges::count_if(before, isInside), 30);
    dcb_CreatePools();
    ItemDef item;
    item.kind = KIND_BUILDING;
    DCB* house = dcb_AllocObject(POOL_STATIC, 0);
    house->item = &item, house->item_index = 1;
    house->model = modelgpm_GetModel("house.3di");   // 6 m by 8, and its doorstep
    // Half the diagonal of 6 by 8 m: the root of 9 + 16 is 5.
    house->size = 5 * FIXED_ONE;
    house->pose = {
        {math_ToFixed(place.z + static_cast<float>(sectorV)), math_ToFixed(-place.x - static_cast<float>(sectorU)), 0},
        ANGLE_QUARTER,
        0,
        0};
    // The house must be in the static list before the cells are reset, so that the next drawing
    // places the plants anew with the house there.
    sim_BuildStaticList();
    foliage_ResetCells();
    polytrn_PrepareFrameView(camera, false);
    gpu.Forget();
    polytrn_DrawDetailObjects(1, false, false);
    std::vector<Vec3> after = ListCorners(gpu);
    EXPECT_EQ(std::ranges::count_if(after, isInside), 0);
    // Plants may go only round the house, so nine tenths of the corners must be left.
    EXPECT_GT(after.size(), before.size() * 9 / 10);
    dcb_FreePools();
    // Built again from the emptied pools, so that the list does not keep the house that was freed.
    sim_BuildStaticList();

    // Undoes the set-up in reverse order, from the device's objects down to the terrain.
    polytrn_ReleaseDeviceObjects();
    polytrn_ReleaseDetailTargets();
    polytrn_FreeTextures();
    polytrn_FreeQuadTree();
    polytrn_Free();
    modelgpm_FreeAll();
    pff_Close(0);
}
