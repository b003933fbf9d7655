// Points on the parts of a model.
#include "support/game.h"
#include "world/models/models.h"
#include "world/objects/dcb/pools.h"
#include "world/sim/collide/parts.h"
#include <gtest/gtest.h>

TEST(Parts, APointLiesOnAFaceHoweverItIsTurned) {
    // The same triangle on the floor, on two walls and on a slope; the part's own vertices begin at the second.
    constexpr int16_t M = 256;
    std::vector<CVertex> triangles[] = {{{}, {0, 0, 0, 0}, {4 * M, 0, 0, 0}, {0, 4 * M, 0, 0}},
                                        {{}, {0, 0, 0, 0}, {0, 4 * M, 0, 0}, {0, 0, 4 * M, 0}},
                                        {{}, {0, 0, 0, 0}, {4 * M, 0, 0, 0}, {0, 0, 4 * M, 0}},
                                        {{}, {0, 0, 0, 0}, {4 * M, 0, 4 * M, 0}, {0, 4 * M, 0, 0}}};
    CObject part{};
    part.firstVertex = 1;
    for (auto& vertices : triangles)
        for (bool turned : {false, true}) {
            CFace face{};
            face.vertex[turned ? 2 : 1] = 1;
            face.vertex[turned ? 1 : 2] = 2;
            // Along the two sides from the first corner, in quarters of them.
            auto at = [&](int a, int b) {
                auto mix = [&](int16_t p, int16_t q) { return (p * a + q * b) * 64; };
                return FixedVec{mix(vertices[2].x, vertices[3].x), mix(vertices[2].y, vertices[3].y),
                                mix(vertices[2].z, vertices[3].z)};
            };
            EXPECT_TRUE(geo_PointInPolygon(at(1, 1), face, vertices, part));
            EXPECT_TRUE(geo_PointInPolygon(at(2, 2), face, vertices, part)) << "the edge belongs to it";
            EXPECT_FALSE(geo_PointInPolygon(at(3, 2), face, vertices, part));
            EXPECT_FALSE(geo_PointInPolygon(at(-1, 1), face, vertices, part));
            EXPECT_FALSE(geo_PointInPolygon(at(1, -1), face, vertices, part));
        }
}

TEST(Parts, UserpointsAreWhereTheObjectIs) {
    PlayedGame game("island.bms", 0);
    ASSERT_TRUE(game.ok);
    DCB* truck = obj_FindBySsn(POOL_MOVING, 100);
    ASSERT_TRUE(truck);
    const GpmUserpoint* point = modelgpm_GetUserpoint(truck->model, 1);
    ASSERT_TRUE(point);
    FixedVec byNumber, byName;
    ASSERT_TRUE(sim_GetUserpointWorld(truck, nullptr, 1, &byNumber));
    ASSERT_TRUE(sim_GetUserpointWorld(truck, point->name.c_str(), 0, &byName));
    EXPECT_EQ(byNumber, byName);
    EXPECT_NEAR(math_Length(byNumber - truck->pose.position), math_Length(point->position), 64);
    EXPECT_FALSE(sim_GetUserpointWorld(truck, "no such point", 1, &byName));
    EXPECT_FALSE(sim_GetUserpointWorld(truck, nullptr, 500, &byName));
}
