/*
 * Does fixed-point geometry: lengths and positions have 16 fraction bits, matrix elements have 22,
 * and an angle spreads one turn over 32 bits. math_Init fills the sine table and must run before a
 * matrix is built from angles. Matrices are then combined, scaled, inverted or applied to points.
 * An inverse from math_InvertFixed keeps its translation unrotated, so it belongs with
 * geo_TransformPoint, while ordinary matrices go through math_TransformFixed.
 */
#include "core/math/fixed.h"
#include "core/log/assert.h"
#include <algorithm>
#include <bit>
#include <cmath>
#include <cstdlib>
#include <iterator>
#include <numbers>

int32_t math_SinTable[SIN_TABLE_SIZE];

namespace {

// From 22 fraction bits to 16, losing the low six: 4194304, which is 1.0 in a matrix, comes out as
// 65536.
FixedVec Column(const FixedMatrix& m, int c) { return {m.r[0][c] >> 6, m.r[1][c] >> 6, m.r[2][c] >> 6}; }

void SetColumn(FixedMatrix* m, int c, FixedVec v) {
    m->r[0][c] = v.x << 6;
    m->r[1][c] = v.y << 6;
    m->r[2][c] = v.z << 6;
}

}   // namespace

void math_Init() {
    for (int i = 0; i < SIN_TABLE_SIZE; ++i)
        math_SinTable[i] = static_cast<int32_t>(std::sin(i * 2 * std::numbers::pi / 1024) * 4194304);
}

Fixed math_Div(Fixed a, Fixed b) {
    if (b == 0) return 0;
    return static_cast<Fixed>(std::clamp<int64_t>((int64_t{a} << 16) / b, INT32_MIN, INT32_MAX));
}

// A sign or a leading "." gives 0. The fraction is summed with 24 bits, and step reaches 0 after
// seven digits. The 127 makes up for the steps being rounded down: in "1.5", 5 * 1677721 + 127 =
// 8388732, and >> 8 gives 32768, where 32767 would come out without it.
Fixed math_ParseFixed(const char* text) {
    if (!text || *text < '0' || *text > '9') return 0;
    uint32_t whole = 0, fraction = 0;
    while (*text >= '0' && *text <= '9') whole = whole * 10 + static_cast<uint32_t>(*text++ - '0');
    if (*text == '.') {
        ++text;
        for (uint32_t step = (1u << 24) / 10; *text >= '0' && *text <= '9' && step; step /= 10)
            fraction += static_cast<uint32_t>(*text++ - '0') * step;
        fraction += 127;
    }
    return static_cast<Fixed>(whole * 65536 + (fraction >> 8));
}

// Turns the vector onto the x axis in ever smaller steps, summing the steps' angles: integer only.
Angle math_FixedAtan2(Fixed y, Fixed x) {
    // STEP[i] is the angle whose tangent is 1 / 2^i, with 2^32 to the turn: the first is 45
    // degrees, 536870912.
    static constexpr uint32_t STEP[] = {536870912, 316933406, 167458907, 85004756, 42667331, 21354465, 10679838,
                                        5340245,   2670163,   1335087,   667544,   333772,   166886,   83443,
                                        41722,     20861,     10430,     5215,     2608,     1304,     652,
                                        326,       163,       81,        41,       20,       10,       5};
    if (x == 0 && y == 0) return 0;
    int64_t u = x, v = y;
    uint32_t angle = 0;
    // The steps together reach little more than a quarter turn either way, so a vector in the left
    // half is turned by half a turn first.
    if (u < 0) {
        u = -u;
        v = -v;
        angle = 0x80000000u;
    }
    // Moves the highest set bit to bit 59: small inputs keep their digits through the right
    // shifts, and the growth of u in the loop, less than threefold, still fits.
    int shift = std::countl_zero(static_cast<uint64_t>(u | std::abs(v))) - 4;
    u <<= shift;
    v <<= shift;
    if (v == 0) return static_cast<Angle>(angle);
    for (size_t i = 0; i < std::size(STEP); ++i) {
        int64_t du = v >> i, dv = u >> i;
        if (v > 0) {
            u += du;
            v -= dv;
            angle += STEP[i];
        } else {
            u -= du;
            v += dv;
            angle -= STEP[i];
        }
    }
    return static_cast<Angle>(angle);
}

// The double is only an estimate, so the two loops settle on the root rounded down. The cap of
// 0xFFFFFFFF keeps the squares within 64 bits.
uint32_t math_Sqrt64(uint64_t v) {
    auto root = static_cast<uint64_t>(std::sqrt(static_cast<double>(v)));
    root = std::min<uint64_t>(root, 0xFFFFFFFFu);
    while (root * root > v) --root;
    while (root < 0xFFFFFFFFu && (root + 1) * (root + 1) <= v) ++root;
    return static_cast<uint32_t>(root);
}

static uint64_t Square(Fixed v) { return static_cast<uint64_t>(int64_t{v} * v); }

Fixed math_Length(FixedVec v) {
    return static_cast<Fixed>(std::min<uint32_t>(math_Sqrt64(Square(v.x) + Square(v.y) + Square(v.z)), INT32_MAX));
}

Fixed math_Length2D(Fixed x, Fixed y) {
    return static_cast<Fixed>(std::min<uint32_t>(math_Sqrt64(Square(x) + Square(y)), INT32_MAX));
}

Fixed math_Dot(FixedVec a, FixedVec b) { return math_Mul(a.x, b.x) + math_Mul(a.y, b.y) + math_Mul(a.z, b.z); }

void math_CrossFixed(FixedVec* out, FixedVec a, FixedVec b) {
    *out = {math_Mul(a.y, b.z) - math_Mul(a.z, b.y), math_Mul(a.z, b.x) - math_Mul(a.x, b.z),
            math_Mul(a.x, b.y) - math_Mul(a.y, b.x)};
}

void math_NormalizeFixed(Fixed& x, Fixed& y, Fixed& z) {
    uint64_t bits = static_cast<uint64_t>(std::abs(int64_t{x}) | std::abs(int64_t{y}) | std::abs(int64_t{z}));
    // A zero vector stays as it is; this also keeps length from being 0 below.
    if (bits == 0) return;
    // Short vectors are lengthened first, so that their root has enough digits.
    int shift = std::max(0, std::countl_zero(bits) - 34);
    int64_t u = int64_t{x} << shift, v = int64_t{y} << shift, w = int64_t{z} << shift;
    auto length = static_cast<int64_t>(
        math_Sqrt64(static_cast<uint64_t>(u * u) + static_cast<uint64_t>(v * v) + static_cast<uint64_t>(w * w)));
    auto scaled = [length](int64_t c) {
        // One bit more than the result needs, for rounding to the nearest: for the vector (3, 4,
        // 0), x gives 78643, then 78644 / 2 = 39322.
        int64_t twice = c * 0x20000 / length;
        return static_cast<Fixed>((twice + (twice > 0) - (twice < 0)) / 2);
    };
    x = scaled(u);
    y = scaled(v);
    z = scaled(w);
}

void math_FixedIdentity(FixedMatrix* m) { math_FixedTranslation(m, 0, 0, 0); }

void math_FixedTranslation(FixedMatrix* m, Fixed x, Fixed y, Fixed z) {
    *m = {{{MATRIX_ONE, 0, 0}, {0, MATRIX_ONE, 0}, {0, 0, MATRIX_ONE}}, {x, y, z}};
}

// The top 10 bits pick the entry and the low 22 are the way to the next one. Index 1023 also reads
// entry 1024, so the table must hold it.
static int32_t FineSin(Angle angle) {
    auto turn = static_cast<uint32_t>(angle);
    const int32_t* entry = &math_SinTable[turn >> 22];
    return entry[0] + math_Mul22(entry[1] - entry[0], static_cast<int32_t>(turn & 0x3FFFFF));
}

void math_EulerToFixedMatrix(FixedMatrix* out, Angle yaw, Angle pitch, Angle roll) {
    ASSERT(math_SinTable[256] == MATRIX_ONE);
    int32_t sy = FineSin(yaw), cy = FineSin(yaw + ANGLE_QUARTER);
    int32_t sp = FineSin(pitch), cp = FineSin(pitch + ANGLE_QUARTER);
    int32_t sr = FineSin(roll), cr = FineSin(roll + ANGLE_QUARTER);
    int32_t spsr = math_Mul22(sp, sr), spcr = math_Mul22(sp, cr);
    *out = {
        {{math_Mul22(cy, cp), -math_Mul22(cy, spsr) - math_Mul22(sy, cr), -math_Mul22(cy, spcr) + math_Mul22(sy, sr)},
         {math_Mul22(sy, cp), -math_Mul22(sy, spsr) + math_Mul22(cy, cr), -math_Mul22(sy, spcr) - math_Mul22(cy, sr)},
         {sp, math_Mul22(cp, sr), math_Mul22(cp, cr)}},
        {}};
}

void math_AnglesToMatrix(FixedMatrix* out, const FixedPose& pose) {
    math_EulerToFixedMatrix(out, pose.yaw, pose.pitch, pose.roll);
    out->t = pose.position;
}

void math_AnglesToMatrixScaled(FixedMatrix* out, const FixedPose& pose, Fixed scale) {
    math_AnglesToMatrix(out, pose);
    if (scale == FIXED_ONE) return;
    for (auto& row : out->r)
        for (int32_t& e : row) e = math_Mul(e, scale);
}

// The first column is (cos yaw * cos pitch, sin yaw * cos pitch, sin pitch), so level is the size
// of cos pitch. It is not negative, which keeps pitch within a quarter turn of the horizontal.
void math_MatrixToAngles(FixedPose* out, const FixedMatrix& m) {
    Fixed level = math_Length2D(m.r[0][0], m.r[1][0]);
    out->pitch = math_FixedAtan2(m.r[2][0], level);
    if (level > 64) {
        out->yaw = math_FixedAtan2(m.r[1][0], m.r[0][0]);
        out->roll = math_FixedAtan2(m.r[2][1], m.r[2][2]);
    } else {   // looking straight up or down: yaw and roll turn about the same axis
        // Yaw gets the joint turn: straight up with yaw 30 and roll 10 degrees comes back as yaw
        // 40, roll 0.
        out->yaw = math_FixedAtan2(-m.r[0][1], m.r[1][1]);
        out->roll = 0;
    }
}

void geo_RotatePoint(const FixedMatrix& m, const FixedVec& in, FixedVec* out) {
    // A copy, so that in and out may be the same vector.
    FixedVec v = in;
    auto row = [&](int i) {
        return math_Mul22(m.r[i][0], v.x) + math_Mul22(m.r[i][1], v.y) + math_Mul22(m.r[i][2], v.z);
    };
    *out = {row(0), row(1), row(2)};
}

void math_TransformFixed(const FixedMatrix& m, const FixedVec& in, FixedVec* out) {
    geo_RotatePoint(m, in, out);
    *out = *out + m.t;
}

void geo_TransformPoint(const FixedMatrix& inverse, const FixedVec& in, FixedVec* out) {
    geo_RotatePoint(inverse, in + inverse.t, out);
}

// The transpose undoes a rotation only while the columns are perpendicular and of length one. The
// translation is just negated, as geo_TransformPoint adds it before rotating.
void math_InvertFixed(const FixedMatrix& in, FixedMatrix* out) {
    FixedMatrix m;
    for (int i = 0; i < 3; ++i)
        for (int j = 0; j < 3; ++j) m.r[i][j] = in.r[j][i];
    m.t = -in.t;
    *out = m;
}

// The transpose still carries the scale, so dividing by its square leaves 1 / scale: with scale
// 2.0, an element of 2.0 becomes 0.5. A scale of 0 leaves the plain transpose.
void math_InvertFixedScaled(const FixedMatrix& in, Fixed scale, FixedMatrix* out) {
    math_InvertFixed(in, out);
    int64_t square = int64_t{scale} * scale;
    if (square == 0 || scale == FIXED_ONE) return;
    for (auto& row : out->r)
        for (int32_t& e : row) e = static_cast<int32_t>((int64_t{e} << 32) / square);
}

// The result applies b first, then a. The three products are summed in 64 bits and rounded once,
// 0x200000 being half of the last place. It is built in m, so out may be a or b, as
// math_RotateFixedMatrix needs.
void math_MulFixedMatrix(const FixedMatrix& a, const FixedMatrix& b, FixedMatrix* out) {
    FixedMatrix m;
    for (int i = 0; i < 3; ++i)
        for (int j = 0; j < 3; ++j)
            m.r[i][j] = static_cast<int32_t>((int64_t{a.r[i][0]} * b.r[0][j] + int64_t{a.r[i][1]} * b.r[1][j] +
                                              int64_t{a.r[i][2]} * b.r[2][j] + 0x200000) >>
                                             22);
    math_TransformFixed(a, b.t, &m.t);
    *out = m;
}

void math_RotateFixedMatrix(FixedMatrix* m, Angle yaw, Angle pitch, Angle roll) {
    if (!yaw && !pitch && !roll) return;
    FixedMatrix turn;
    math_EulerToFixedMatrix(&turn, yaw, pitch, roll);
    // The turn stands on the right, so it is about the matrix's own axes; its translation is zero,
    // so the position is kept.
    math_MulFixedMatrix(*m, turn, m);
}

FixedVec math_GetFixedTranslation(const FixedMatrix& m) { return m.t; }
void math_SetFixedTranslation(FixedMatrix* m, FixedVec v) { m->t = v; }
FixedVec math_GetFixedAxisX(const FixedMatrix& m) { return Column(m, 0); }
FixedVec math_GetFixedAxisY(const FixedMatrix& m) { return Column(m, 1); }
FixedVec math_GetFixedAxisZ(const FixedMatrix& m) { return Column(m, 2); }
// The setters leave the other two columns as they are; math_InvertFixed relies on all three being
// perpendicular.
void math_SetFixedAxisX(FixedMatrix* m, FixedVec v) { SetColumn(m, 0, v); }
void math_SetFixedAxisY(FixedMatrix* m, FixedVec v) { SetColumn(m, 1, v); }
void math_SetFixedAxisZ(FixedMatrix* m, FixedVec v) { SetColumn(m, 2, v); }

void math_PoseFromAngles(FixedPose* out, FixedVec position, Angle yaw, Angle pitch, Angle roll) {
    *out = {position, yaw, pitch, roll};
}

// Ahead is along the pose's own x axis; a negative distance gives a point behind.
FixedVec math_PointAhead(const FixedPose& pose, Fixed distance) {
    FixedMatrix m;
    math_AnglesToMatrix(&m, pose);
    FixedVec point;
    math_TransformFixed(m, {distance, 0, 0}, &point);
    return point;
}
