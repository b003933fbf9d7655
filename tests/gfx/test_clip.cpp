// Clipping of what is drawn flat.
#include "gfx/clip2d.h"
#include <cmath>
#include <gtest/gtest.h>
#include <vector>

// z, texture and colour follow from the place, so that a crossing can be checked by the same rule.
static GhwVertex2D At(float x, float y) { return {x, y, x / 1000, 1, 0x80FFFFFF, 0, x / 100, y / 100, x, y}; }

// The three given corners stay at the front of the vertices, even when the fan no longer uses
// them. Corners made by a cut are appended, and vertexCount grows with them.
struct Clipped {
    std::vector<GhwVertex2D> vertices;
    int vertexCount = 3;
    std::vector<uint16_t> fan;
};

static Clipped Clip(const GhwVertex2D& a, const GhwVertex2D& b, const GhwVertex2D& c) {
    Clipped result{{a, b, c}};
    // A triangle gains at most one corner at each of the four edges, so a fan has up to 3 + 4 = 7
    // indices. If all seven are new, they follow the 3 given corners, which makes 10 vertices.
    result.vertices.resize(10);
    constexpr uint16_t TRIANGLE[3] = {0, 1, 2};
    uint16_t fan[7];
    int count = Ghw::ClipTriangle2D(result.vertices.data(), &result.vertexCount, TRIANGLE, fan, 0);
    result.fan.assign(fan, fan + count);
    return result;
}

// Adds the signed areas of the triangles around the fan's first corner and drops the sign only at
// the end, so either winding will do. Fewer than three indices give 0.
static float FanArea(const Clipped& clipped) {
    float twice = 0;
    for (size_t i = 2; i < clipped.fan.size(); ++i) {
        const auto &a = clipped.vertices[clipped.fan[0]], &b = clipped.vertices[clipped.fan[i - 1]],
                   &c = clipped.vertices[clipped.fan[i]];
        twice += (b.x - a.x) * (c.y - a.y) - (c.x - a.x) * (b.y - a.y);
    }
    return std::abs(twice) / 2;
}

TEST(Clip2D, TrianglesBecomeFans) {
    Ghw::SetClipBounds(0, 0, 100, 100);
    struct {
        const char* what;
        GhwVertex2D a, b, c;
        // The length of the fan, while vertexCount also includes given corners that were cut away.
        // With one corner beyond the right edge, 2 old and 2 new corners make a fan of 4 in an
        // array of 3 + 2 = 5.
        size_t corners;
        int vertexCount;
        float area;
    } cases[] = {
        {"inside", At(10, 10), At(50, 10), At(10, 50), 3, 3, 800},
        {"touching the right edge", At(10, 10), At(100, 10), At(10, 50), 3, 3, 1800},
        {"left of it", At(-50, 10), At(-10, 10), At(-10, 50), 0, 3, 0},
        {"one corner beyond the right edge", At(50, 0), At(150, 50), At(50, 100), 4, 5, 3750},
        {"two corners above the top", At(50, 50), At(0, -50), At(100, -50), 3, 5, 1250},
        {"around all of it", At(-400, -400), At(600, -400), At(50, 900), 4, 7, 10000},
        {"every edge cut", At(20, -40), At(140, 50), At(-40, 130), 7, 10, 8516},
    };
    for (const auto& c : cases) {
        Clipped clipped = Clip(c.a, c.b, c.c);
        EXPECT_EQ(clipped.fan.size(), c.corners) << c.what;
        EXPECT_EQ(clipped.vertexCount, c.vertexCount) << c.what;
        EXPECT_NEAR(FanArea(clipped), c.area, 0.5f) << c.what;
        for (uint16_t index : clipped.fan) {
            // Every corner has an rhw of 1, so blending along an edge is plainly linear and must
            // agree with what At gives for the same place.
            const GhwVertex2D &v = clipped.vertices[index], expected = At(v.x, v.y);
            EXPECT_TRUE(v.x >= 0 && v.x <= 100 && v.y >= 0 && v.y <= 100) << c.what;
            EXPECT_NEAR(v.u0, expected.u0, 1e-4f) << c.what;
            EXPECT_NEAR(v.v0, expected.v0, 1e-4f) << c.what;
            EXPECT_NEAR(v.z, expected.z, 1e-4f) << c.what;
            // All corners have this colour, so a blend of two must give it back exactly, alpha
            // included.
            EXPECT_EQ(v.diffuse, 0x80FFFFFF);
        }
    }
}

TEST(Clip2D, TexturesFollowThePerspective) {
    Ghw::SetClipBounds(0, 0, 100, 100);
    // Both edges that leave this corner cross x = 100 halfway. Blending u alone would give 0.5
    // there; u times rhw has to be blended and then divided by the blended rhw, (1 + 0.25) / 2 =
    // 0.625.
    GhwVertex2D far = At(200, 50);
    far.rhw = 0.25f;
    far.u0 = 1;
    GhwVertex2D near = At(0, 50), other = At(0, 60);
    near.u0 = other.u0 = 0;
    Clipped clipped = Clip(near, far, other);
    // The first three vertices are the given ones, so the crossings start at 3.
    for (int i = 3; i < clipped.vertexCount; ++i) {
        EXPECT_EQ(clipped.vertices[static_cast<size_t>(i)].x, 100);
        EXPECT_FLOAT_EQ(clipped.vertices[static_cast<size_t>(i)].u0, 0.2f);   // 0.5 x 0.25 / 0.625
    }
}

// Both triangles have the edge from corner 0 to corner 1, which crosses x = 100 at (100, 25). The
// first call appends that crossing, and the second must find it in the array instead of adding
// another.
TEST(Clip2D, EqualCornersAreSharedBetweenTriangles) {
    Ghw::SetClipBounds(0, 0, 100, 100);
    std::vector<GhwVertex2D> vertices = {At(50, 0), At(150, 50), At(50, 100), At(150, -50)};
    vertices.resize(20);
    int count = 4;
    uint16_t first[3] = {0, 1, 2}, second[3] = {0, 3, 1}, fan[7];
    ASSERT_EQ(Ghw::ClipTriangle2D(vertices.data(), &count, first, fan, 0), 4);
    // Going round, the crossing of edge 0-1 follows corner 0. It is therefore the second index if
    // the fan starts with corner 0, and the first if the fan starts right behind it.
    uint16_t shared = fan[0] == 0 ? fan[1] : fan[0];
    ASSERT_EQ(count, 6);
    int corners = Ghw::ClipTriangle2D(vertices.data(), &count, second, fan, 0);
    EXPECT_NE(std::find(fan, fan + corners, shared), fan + corners);
}

TEST(Clip2D, PlacesThatAreNoNumbersDoNoHarm) {
    Ghw::SetClipBounds(0, 0, 100, 100);
    // Products of two values of 1e30 overflow a float, so infinities and NaN also arise within the
    // calculation. Only the vertex count is checked, as it must stay within the 10 that Clip
    // provides.
    float values[] = {NAN, INFINITY, -INFINITY, 50, 1e30f, -1e30f};
    for (float x : values)
        for (float y : values)
            for (float z : values) EXPECT_LE(Clip(At(x, y), At(y, z), At(z, 20)).vertexCount, 10);
}

TEST(Clip2D, LinesEndAtTheEdges) {
    Ghw::SetClipBounds(0, 0, 100, 100);
    struct {
        GhwPointF a, b;
        // 0 means that a part is left and both ends were moved in place, -1 that nothing is left.
        // The whole-pixel rule holds for the step, not for the place: 10.5 + 3 gives 13.5 and
        // keeps its half.
        int result;
        GhwPointF clippedA, clippedB;
    } cases[] = {
        {{10, 10}, {20, 30}, 0, {10, 10}, {20, 30}},
        {{-50, 50}, {150, 50}, 0, {0, 50}, {100, 50}},
        {{50, 150}, {50, 50}, 0, {50, 100}, {50, 50}},
        {{10.5f, -3}, {20.5f, 7}, 0, {13.5f, 0}, {20.5f, 7}},
        {{10, -4}, {15, 4}, 0, {12, 0}, {15, 4}},   // 2.5 to the right, of which whole pixels count
        {{-10, 5}, {-1, 90}, -1, {}, {}},
    };
    for (auto& c : cases) {
        GhwPointF a = c.a, b = c.b;
        ASSERT_EQ(Ghw::ClipLine2D(&a, &b), c.result) << c.a.x << "," << c.a.y;
        if (c.result) continue;
        EXPECT_FLOAT_EQ(a.x, c.clippedA.x);
        EXPECT_FLOAT_EQ(a.y, c.clippedA.y);
        EXPECT_FLOAT_EQ(b.x, c.clippedB.x);
        EXPECT_FLOAT_EQ(b.y, c.clippedB.y);
    }
}

TEST(Clip2D, QuadsAreMappedFromASquare) {
    Ghw::SetQuadMap({10, 10}, {110, 10}, {210, 110}, {10, 60});
    GhwPoint corner = Ghw::MapQuadPointInt(65536, 65536);
    EXPECT_EQ(corner.x, 210);
    EXPECT_EQ(corner.y, 110);
    GhwPointF a, b;
    // 65536 stands for a full side of the square, so this line runs down its middle and on to
    // twice its height. It is cut at the lower side, halfway between (10, 60) and (210, 110),
    // which is (110, 85).
    ASSERT_EQ(Ghw::MapQuadLine(32768, 0, 32768, 131072, &a, &b), 0);
    EXPECT_FLOAT_EQ(a.x, 60);
    EXPECT_FLOAT_EQ(b.x, 110);
    EXPECT_FLOAT_EQ(b.y, 85);
    Ghw::SetQuadMapBounds(0, 0, 100, 100);
    EXPECT_EQ(Ghw::MapQuadLine(200, 0, 300, 100, &a, &b), -1);
}

TEST(Clip2D, PolygonsAreCutByDepth) {
    // z is x / 1000, so a limit of 0.25 cuts at x = 250. One cut adds at most one corner to a
    // convex polygon, hence five places for the result.
    GhwVertex2D square[4] = {At(0, 0), At(1000, 0), At(1000, 1000), At(0, 1000)}, out[5];   // z from 0 to 1
    ASSERT_EQ(Ghw::ClipPolygonZMin(4, square, out, 0.25f), 4);
    for (int i = 0; i < 4; ++i) EXPECT_GE(out[i].x, 249.99f);
    ASSERT_EQ(Ghw::ClipPolygonZMax(4, square, out, 0.25f), 4);
    for (int i = 0; i < 4; ++i) EXPECT_LE(out[i].x, 250.01f);
    EXPECT_EQ(Ghw::ClipPolygonZMax(4, square, out, -1), 0);

    uint16_t fan[5] = {9, 1, 2, 3, 4}, triangles[9];
    // The result counts triangles, not indices: 5 corners give 5 - 2 = 3 triangles and fill 9
    // indices, each triangle starting with the fan's first index.
    EXPECT_EQ(Ghw::FanToTriangleList(fan, triangles, 5), 3);
    EXPECT_EQ(std::vector<uint16_t>(triangles, triangles + 9), (std::vector<uint16_t>{9, 1, 2, 9, 2, 3, 9, 3, 4}));
    EXPECT_EQ(Ghw::FanToTriangleList(fan, triangles, 2), 0);
}
