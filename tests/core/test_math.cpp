// Fixed-point numbers, angles, matrices, random streams and checksums.
#include "core/bytes/bytes.h"
#include "core/bytes/crc.h"
#include "core/math/fixed.h"
#include "core/math/floatmath.h"
#include "core/math/random.h"
#include <cmath>
#include <cstdlib>
#include <gtest/gtest.h>

namespace {

// Checks the number code against values that can be worked out by hand, and conversions against
// their way back. Fixed numbers have 16 fraction bits, so 1 is 0x10000, and angles are integers
// with 2^32 to the full turn. The fixture calls math_Init before each of its tests; the random,
// checksum and byte tests do without it.
struct Math : testing::Test {
    Math() { math_Init(); }
};

TEST_F(Math, SineTableTruncatesAndAnglesRoundToTheNearestEntry) {
    // Sines are scaled by 2^22 = 4194304, and entry 256 of 1024 is the quarter turn.
    EXPECT_EQ(math_SinTable[256], 4194304);
    EXPECT_EQ(math_SinTable[1], 25735);   // 25735.5... cut, not rounded
    // One entry spans 2^32 / 1024 = 0x400000, so half of that, 0x200000, is where rounding goes
    // up. At -0x200000 the tie goes up as well, to 0.
    EXPECT_EQ(math_SinIndex(0x1FFFFF), 0);
    EXPECT_EQ(math_SinIndex(0x200000), 1);
    EXPECT_EQ(math_SinIndex(-0x200001), 1023);
    EXPECT_EQ(math_SinIndex(-0x200000), 0);
    // Cosine is the sine a quarter turn further on: 256 + 256 = 512.
    EXPECT_EQ(math_Cos(ANGLE_QUARTER), math_SinTable[512]);
}

TEST_F(Math, DecimalTextToFixed) {
    struct {
        const char* text;
        Fixed value;
    } cases[] = {{"0", 0},  {"1", 0x10000}, {"12.5", 0xC8000}, {"0.1", 6554},    {"-1", 0},
                 {".5", 0}, {"", 0},        {"3x", 0x30000},   {"0.25", 0x4000}, {"0.999", 65470}};
    // Fractions round to the nearest: 0.1 * 65536 = 6553.6 gives 6554. A text must start with a
    // digit, so "-1" and ".5" give 0, and reading stops at the first stranger, as in "3x".
    for (auto& c : cases) EXPECT_EQ(math_ParseFixed(c.text), c.value) << c.text;
}

TEST_F(Math, MatrixColumnsAreForwardLeftAndUp) {
    FixedMatrix m;
    math_AnglesToMatrix(&m, {{1, 2, 3}, ANGLE_QUARTER, 0, 0});   // facing north
    EXPECT_EQ(math_GetFixedAxisX(m), (FixedVec{0, FIXED_ONE, 0}));
    EXPECT_EQ(math_GetFixedAxisY(m), (FixedVec{-FIXED_ONE, 0, 0}));
    EXPECT_EQ(m.t, (FixedVec{1, 2, 3}));
    math_AnglesToMatrix(&m, {{}, 0, ANGLE_QUARTER, 0});   // looking up
    EXPECT_EQ(math_GetFixedAxisX(m), (FixedVec{0, 0, FIXED_ONE}));
    math_AnglesToMatrix(&m, {{}, 0, 0, ANGLE_QUARTER});   // left side up
    EXPECT_EQ(math_GetFixedAxisY(m), (FixedVec{0, 0, FIXED_ONE}));
}

TEST_F(Math, AnglesSurviveTheWayThroughAMatrix) {
    // Pitch stays short of a quarter turn, where yaw and roll would turn about the same axis and
    // could not be told apart.
    for (Angle yaw = -0x78000000; yaw < 0x70000000; yaw += 0x13400000)
        for (Angle pitch : {-0x30000000, 0, 0x11000000})
            for (Angle roll : {-0x50000000, 0, 0x0A000000}) {
                FixedMatrix m;
                FixedPose pose{{7, 8, 9}, 0, 0, 0};
                math_AnglesToMatrix(&m, {{}, yaw, pitch, roll});
                math_MatrixToAngles(&pose, m);
                EXPECT_LT(std::abs(pose.yaw - yaw), 0x4000);
                EXPECT_LT(std::abs(pose.pitch - pitch), 0x4000);
                EXPECT_LT(std::abs(pose.roll - roll), 0x4000);
                // The matrix was built with a zero position, so 7, 8, 9 shows that
                // math_MatrixToAngles leaves the position alone.
                EXPECT_EQ(pose.position, (FixedVec{7, 8, 9}));
            }
}

TEST_F(Math, InverseOnlyWorksWithTheOperationThatAddsFirst) {
    FixedMatrix m, inverse;
    math_AnglesToMatrix(&m, {{100 * FIXED_ONE, -20 * FIXED_ONE, FIXED_ONE}, 0x12345678, 0x05000000, 0x01000000});
    math_InvertFixed(m, &inverse);
    // The position is only negated, not turned. The inverse therefore fits geo_TransformPoint,
    // which adds first and then turns, and not math_TransformFixed, which turns first.
    EXPECT_EQ(inverse.t, (FixedVec{-100 * FIXED_ONE, 20 * FIXED_ONE, -FIXED_ONE}));
    FixedVec p{3 * FIXED_ONE, 4 * FIXED_ONE, 5 * FIXED_ONE}, q;
    math_TransformFixed(m, p, &q);
    // Input and output are the same vector here.
    geo_TransformPoint(inverse, q, &q);
    FixedVec off = q - p;
    EXPECT_LT(std::abs(off.x) + std::abs(off.y) + std::abs(off.z), 16);
}

TEST_F(Math, ProductOfMatricesTurnsAndMovesLikeOneAfterTheOther) {
    FixedMatrix a, b;
    math_AnglesToMatrix(&a, {{5 * FIXED_ONE, 0, 0}, ANGLE_QUARTER, 0, 0});
    math_FixedTranslation(&b, FIXED_ONE, 0, 0);
    math_MulFixedMatrix(a, b, &a);   // out may be an operand
    // The second operand acts first: b's step along x is turned by a into a step along y, then a's
    // own 5 is added.
    EXPECT_EQ(a.t, (FixedVec{5 * FIXED_ONE, FIXED_ONE, 0}));
}

TEST_F(Math, ArcTangentAndLengths) {
    // Stops short of 180 degrees, which would be 2^31 and no longer fit a signed angle.
    for (int degree = -179; degree < 180; ++degree) {
        double a = degree * 3.14159265358979 / 180;
        Angle got = math_FixedAtan2(static_cast<Fixed>(std::sin(a) * 1e6), static_cast<Fixed>(std::cos(a) * 1e6));
        EXPECT_LT(std::abs(got - static_cast<Angle>(degree / 360.0 * 4294967296.0)), 0x1000) << degree;
    }
    EXPECT_EQ(math_FixedAtan2(0, 0), 0);
    EXPECT_EQ(math_Length(FixedVec{3, 4, 12}), 13);
    // The true length is about 1.73 * 2^31, so the result is held at the largest value.
    EXPECT_EQ(math_Length(FixedVec{INT32_MIN, INT32_MIN, INT32_MIN}), INT32_MAX);
    Fixed x = 3, y = 0, z = -4;
    math_NormalizeFixed(x, y, z);
    // 3/5 and 4/5 of 65536 are 39321.6 and 52428.8, rounded to the nearest.
    EXPECT_EQ(x, 39322);
    EXPECT_EQ(z, -52429);
    EXPECT_EQ(math_Sqrt64(UINT64_MAX), UINT32_MAX);
}

TEST_F(Math, RendererAxes) {
    FixedVec v{FIXED_ONE, 2 * FIXED_ONE, 3 * FIXED_ONE};
    // The renderer's axes are right, up and forward, so left changes its sign and forward moves to
    // the end.
    EXPECT_EQ(math_FixedToFloatVec(v), (Vec3{-2, 3, 1}));
    EXPECT_EQ(math_FloatToFixedVec(math_FixedToFloatVec(v)), v);
    FixedPose pose{{10 * FIXED_ONE, 20 * FIXED_ONE, 30 * FIXED_ONE}, 0x20000000, 0x08000000, -0x04000000};
    FixedMatrix m;
    math_AnglesToMatrix(&m, pose);
    FixedVec moved;
    math_TransformFixed(m, v, &moved);
    Vec3 a = math_TransformFloat(math_ObjectToFloatMatrix(pose), math_FixedToFloatVec(v)),
         b = math_FixedToFloatVec(moved);
    // Moving the point in fixed numbers and then converting must agree with converting first and
    // moving in floats.
    EXPECT_LT(math_Length(a - b), 0.001f);
    FixedMatrix back = math_FloatMatrixToFixed(math_FixedMatrixToFloat(m));
    for (int i = 0; i < 9; ++i) EXPECT_NEAR(back.r[i / 3][i % 3], m.r[i / 3][i % 3], 2);
    Mat4 inverse = math_InvertFloatMatrix(math_ObjectToFloatMatrix(pose));
    EXPECT_LT(math_Length(math_TransformFloat(inverse, b) - math_FixedToFloatVec(v)), 0.001f);
}

TEST_F(Math, LookAtGivesZeroAxesForVerticalDirections) {
    Mat4 m = math_FloatLookAt({0, 5, 0});
    EXPECT_EQ(math_GetMatrixForward(m), Vec3{});
    m = math_FloatLookAt({0, 0, 2});
    // Only the direction matters, not its length of 2, and z is the renderer's forward.
    EXPECT_EQ(m, math_FloatIdentity());
}

TEST_F(Math, QuaternionsTakeTheShorterArc) {
    Quat a = math_MatrixToQuat(math_DegreesToFloatMatrix(170, 0, 0));
    Quat b = math_MatrixToQuat(math_DegreesToFloatMatrix(-170, 0, 0));
    float yaw, pitch, roll;
    math_FloatMatrixToDegrees(math_QuatToMatrix(math_QuatSlerp(a, b, 0.25f)), &yaw, &pitch, &roll);
    // The short way from 170 to -170 is 20 degrees through 180, and a quarter of it is 5. The long
    // way would give 85.
    EXPECT_NEAR(yaw, 175, 0.01);
    EXPECT_NEAR(pitch, 0, 0.01);
}

TEST(Random, StreamsFollowTheSharedRule) {
    math_SeedRandom(1);
    // 1 + rotl(1, 11) = 0x801; rotl 4 = 0x8010; xor 1
    EXPECT_EQ(math_Random(), 0x8011u);
    math_SeedRandomB(1);
    EXPECT_EQ(math_RandomB(), 0x8011u);
}

TEST(Crc, KnownValue) { EXPECT_EQ(crc_Compute("123456789", 9), 0x0376E6E7u); }

TEST(Bytes, ReadsPastTheEndGiveZerosAndStayFailed) {
    ByteWriter w;
    w.U16(0x1234);
    w.Text("abcdef", 4);
    w.TextZ("hi");
    w.F32(1.5f);
    ByteReader r(w.Data());
    EXPECT_EQ(r.U16(), 0x1234);
    // A field of four bytes brings back three characters.
    EXPECT_EQ(r.Text(4), "abc");
    EXPECT_EQ(r.TextZ(), "hi");
    EXPECT_EQ(r.F32(), 1.5f);
    EXPECT_FALSE(r.Failed());
    // Asking does not fail the reader; only the read below does, and it gives zero.
    EXPECT_FALSE(r.Fits(1));
    EXPECT_EQ(r.U32(), 0u);
    EXPECT_TRUE(r.Failed());
    ByteReader unended("abc", 3);
    // No zero byte ends the text within its 3 bytes, so the result is empty and the reader fails.
    EXPECT_EQ(unended.TextZ(), "");
    EXPECT_TRUE(unended.Failed());
    // The product is 2^64 + 4, which wraps to 4 and would seem to fit.
    EXPECT_FALSE(ByteReader("abcd", 4).Fits(0x4000000000000001u, 4));
}

}   // namespace
