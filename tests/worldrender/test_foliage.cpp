#include "worldrender/terrain/foliage/placement.h"
#include <gtest/gtest.h>

TEST(Foliage, AKeyAlwaysGrowsTheSamePlants) {
    PlantPlace a[CELL_PLANTS], b[CELL_PLANTS];
    foliage_GetPlaces(0x12304450, a);
    // Worked out by hand: the first four draws are 59953, 34149, 63070 and 51184.
    EXPECT_NEAR(a[0].v, 2.64666, 1e-4);
    EXPECT_NEAR(a[0].u, 1.93793, 1e-4);
    EXPECT_NEAR(a[0].angle, 6.04676, 1e-4);
    EXPECT_NEAR(a[1].v, 5.00581, 1e-4);
    for (const PlantPlace& p : a) {
        EXPECT_GE(p.v, 1);
        EXPECT_LT(p.v, 16);
        EXPECT_LT(p.u, 16);
        EXPECT_LT(p.angle, 6.2832);
    }
    foliage_GetPlaces(0x12304450 ^ 0x80008000 ^ 0x02000200, b);   // another sector
    for (int i = 0; i < CELL_PLANTS; ++i) EXPECT_EQ(a[i].angle, b[i].angle);
    foliage_GetPlaces(0x12304440, b);
    EXPECT_NE(a[0].angle, b[0].angle);
}
