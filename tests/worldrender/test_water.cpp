// The water: the rows of its surface, and the light that dances below it.
#include "worldrender/env/water/water_rows.h"
#include "worldrender/pictures/island_scene.h"
#include <algorithm>
#include <cmath>
#include <gtest/gtest.h>

// A camera 10 m above water at 5 m, 90 degrees wide, on a viewport of 400 x 300. Pitch upwards, roll to the right.
static WaterView Look(float pitch, float roll = 0, float above = 10) {
    WaterView v{};
    v.left = 0, v.top = 0, v.width = 400, v.height = 300;
    v.level = 5;
    v.projection.m[0][0] = 1, v.projection.m[1][1] = 4.0f / 3;
    Mat4 camera =
        math_MulFloatMatrix(math_FloatRotationZ(roll * 0.01745329f), math_FloatRotationX(-pitch * 0.01745329f));
    camera.m[3][1] = 5 + above;
    v.view = math_InvertFloatMatrix(camera);
    return v;
}

TEST(Water, RowsLieWhereTheWaterIs) {
    auto rows = water_GetRows(Look(0));
    ASSERT_GT(rows.size(), 20u);
    EXPECT_NEAR(rows[0].y[1], 151, 0.1) << "2000 m away, 10 m down: a pixel below the middle";
    for (const WaterRow& row : rows) {
        // At a distance d the water shows 10 / d below the middle, which is 200 pixels a unit.
        EXPECT_NEAR(row.y[1], 150 + 200 * 10 / row.depth, 0.1);
        for (int i = 0; i < 3; ++i) EXPECT_NEAR(row.point[i].y, 5, 0.05);
        EXPECT_NEAR(row.point[1].z, row.depth, 0.1);
        EXPECT_NEAR(row.point[2].x, row.depth, row.depth * 0.001) << "45 degrees to the right";
        EXPECT_EQ(row.x[0], 0);
        EXPECT_EQ(row.x[2], 400);
    }
    EXPECT_GE(rows.back().y[1], 300) << "no gap at the viewport's edge";
    EXPECT_LT(rows.back().y[1], 310);
    EXPECT_NEAR(rows[1].y[1] - rows[0].y[1], 2, 0.01) << "far rows are fine";
    EXPECT_GT(rows[rows.size() - 3].y[1] - rows[rows.size() - 4].y[1], 8) << "near rows are coarse";
}

TEST(Water, InAndOutOfSight) {
    EXPECT_TRUE(water_GetRows(Look(60)).empty()) << "looking at the sky";
    auto down = water_GetRows(Look(-60));
    ASSERT_FALSE(down.empty());
    EXPECT_NEAR(down.front().y[1], 0, 0.1) << "all is water: rows begin at the top";
    EXPECT_NEAR(water_GetRows(Look(-90)).front().point[1].y, 5, 0.01);
    EXPECT_TRUE(water_GetRows(Look(0, 0, 0)).empty()) << "the eye in the surface";

    auto below = water_GetRows(Look(0, 0, -2));   // from below, the surface is overhead
    ASSERT_FALSE(below.empty());
    EXPECT_LE(below.back().y[1], 0);
    EXPECT_GT(below.front().depth, below.back().depth);
}

TEST(Water, ATiltedViewIsCoveredToItsCorners) {
    for (float roll : {30.0f, -60.0f, 90.0f, 180.0f}) {
        WaterView v = Look(-20, roll);
        auto rows = water_GetRows(v);
        ASSERT_FALSE(rows.empty()) << roll;
        for (const WaterRow& row : rows)
            for (int i = 0; i < 3; ++i) ASSERT_NEAR(row.point[i].y, 5, 0.2) << roll;
        // The last row touches the corner that is deepest under water.
        float deepest = 1e9f;
        for (int i = 0; i < 4; ++i)
            for (int k = 0; k < 3; k += 2)
                deepest = std::min(deepest, std::hypot(rows.back().x[k] - (i & 1 ? 400.0f : 0),
                                                       rows.back().y[k] - (i & 2 ? 300.0f : 0)));
        EXPECT_LT(deepest, 25) << roll;
    }
}

TEST(Water, LightDancesOnTheGroundForWhoDivesAndLooksDown) {
    IslandScene scene(320, 240);
    ASSERT_TRUE(scene.ok);
    polytrn_SetOptions({.textures = 1});   // the finest ground has no place for them
    polytrn_LoadTextures();
    scene.SetHour(13);
    CameraFrustum down = scene.Look({-120, -150, -1.2f, 80, -80});
    auto see = [&] {
        std::vector<uint32_t> seen;
        for (int i = 0; i < 6; ++i) {   // by then it is known that no surface is in sight
            scene.Draw(down);
            seen = TakePicture().pixels;
        }
        return seen;
    };
    auto before = see();
    ASSERT_EQ(see(), before) << "something else moves, too";
    game_WorldTicks += 40;
    EXPECT_TRUE(see() != before);
}
