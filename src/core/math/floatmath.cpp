/*
 * Float counterpart of the fixed-point arithmetic, and the bridge between world and renderer. A
 * Mat4 takes row vectors, so in a product the left matrix acts first; a Mat3 keeps the column form
 * of the fixed matrices. World data comes in through math_FixedMatrixToFloat and goes back through
 * math_FloatMatrixToFixed, which swap the axes as well as the number format. No state is kept
 * here, but converting a FixedPose needs math_Init first.
 */
#include "core/math/floatmath.h"
#include <cmath>
#include <numbers>

float math_Length(Vec3 v) { return std::sqrt(math_Dot(v, v)); }

Vec3 math_Normalize(Vec3 v) {
    float length = math_Length(v);
    // The test avoids a division by zero; math_FloatLookAt relies on the zero result to notice a
    // vertical direction.
    return length > 0 ? v * (1 / length) : Vec3{};
}

Mat4 math_FloatIdentity() { return {{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}}}; }

Mat4 math_FloatTranslation(float x, float y, float z) {
    return {{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {x, y, z, 1}}};
}

Mat4 math_FloatScale(float x, float y, float z) { return {{{x, 0, 0, 0}, {0, y, 0, 0}, {0, 0, z, 0}, {0, 0, 0, 1}}}; }

// A positive angle turns y towards z; the next two functions turn z towards x and x towards y.
Mat4 math_FloatRotationX(float a) {
    float s = std::sin(a), c = std::cos(a);
    return {{{1, 0, 0, 0}, {0, c, s, 0}, {0, -s, c, 0}, {0, 0, 0, 1}}};
}

Mat4 math_FloatRotationY(float a) {
    float s = std::sin(a), c = std::cos(a);
    return {{{c, 0, -s, 0}, {0, 1, 0, 0}, {s, 0, c, 0}, {0, 0, 0, 1}}};
}

Mat4 math_FloatRotationZ(float a) {
    float s = std::sin(a), c = std::cos(a);
    return {{{c, s, 0, 0}, {-s, c, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}}};
}

// The fourth column stays that of the identity, so a projection needs math_MulFloatMatrix4. Row 3
// is a point, hence b's translation is added there alone: 5 along x followed by a scale of 2 ends
// at 10.
Mat4 math_MulFloatMatrix(const Mat4& a, const Mat4& b) {
    Mat4 out = math_FloatIdentity();
    for (int i = 0; i < 4; ++i)
        for (int j = 0; j < 3; ++j)
            out.m[i][j] =
                a.m[i][0] * b.m[0][j] + a.m[i][1] * b.m[1][j] + a.m[i][2] * b.m[2][j] + (i == 3 ? b.m[3][j] : 0);
    return out;
}

Mat4 math_MulFloatMatrix4(const Mat4& a, const Mat4& b) {
    Mat4 out;
    for (int i = 0; i < 4; ++i)
        for (int j = 0; j < 4; ++j)
            out.m[i][j] = a.m[i][0] * b.m[0][j] + a.m[i][1] * b.m[1][j] + a.m[i][2] * b.m[2][j] + a.m[i][3] * b.m[3][j];
    return out;
}

// Divides the cofactors of the upper 3 x 3 part by its determinant, so scale and shear are undone
// too, not just a rotation.
Mat4 math_InvertFloatMatrix(const Mat4& in) {
    const auto& m = in.m;
    float c00 = m[1][1] * m[2][2] - m[1][2] * m[2][1];
    float c01 = m[1][2] * m[2][0] - m[1][0] * m[2][2];
    float c02 = m[1][0] * m[2][1] - m[1][1] * m[2][0];
    float det = m[0][0] * c00 + m[0][1] * c01 + m[0][2] * c02;
    if (det == 0) return math_FloatIdentity();
    float d = 1 / det;
    Mat4 out = {{{c00 * d, (m[0][2] * m[2][1] - m[0][1] * m[2][2]) * d, (m[0][1] * m[1][2] - m[0][2] * m[1][1]) * d, 0},
                 {c01 * d, (m[0][0] * m[2][2] - m[0][2] * m[2][0]) * d, (m[0][2] * m[1][0] - m[0][0] * m[1][2]) * d, 0},
                 {c02 * d, (m[0][1] * m[2][0] - m[0][0] * m[2][1]) * d, (m[0][0] * m[1][1] - m[0][1] * m[1][0]) * d, 0},
                 {0, 0, 0, 1}}};
    // From q = p x R + t follows p = q x R' - t x R', with R' the inverse of R: the old
    // translation must pass through R' before it is negated. A scale of 2 with a translation of 10
    // gives 0.5 and -5.
    Vec3 t = math_RotateFloat(out, math_GetMatrixPosition(in));
    out.m[3][0] = -t.x;
    out.m[3][1] = -t.y;
    out.m[3][2] = -t.z;
    return out;
}

Mat4 math_FloatLookAt(Vec3 direction) {
    Vec3 f = math_Normalize(direction);
    // The cross product of the renderer's y axis and f, so right stays horizontal; a direction
    // along z gives (1, 0, 0).
    Vec3 right = math_Normalize({f.z, 0, -f.x});
    Vec3 up = math_Normalize(math_Cross(f, right));
    // A vertical direction leaves right and up at zero; forward is cleared to match.
    if (right == Vec3{}) f = {};
    return {{{right.x, up.x, f.x, 0}, {right.y, up.y, f.y, 0}, {right.z, up.z, f.z, 0}, {0, 0, 0, 1}}};
}

Vec3 math_GetMatrixPosition(const Mat4& m) { return {m.m[3][0], m.m[3][1], m.m[3][2]}; }
Vec3 math_GetMatrixForward(const Mat4& m) { return {m.m[2][0], m.m[2][1], m.m[2][2]}; }
Vec3 math_GetMatrixUp(const Mat4& m) { return {m.m[1][0], m.m[1][1], m.m[1][2]}; }

Vec3 math_RotateFloat(const Mat4& m, Vec3 v) {
    return {v.x * m.m[0][0] + v.y * m.m[1][0] + v.z * m.m[2][0], v.x * m.m[0][1] + v.y * m.m[1][1] + v.z * m.m[2][1],
            v.x * m.m[0][2] + v.y * m.m[1][2] + v.z * m.m[2][2]};
}

Vec3 math_TransformFloat(const Mat4& m, Vec3 p) { return math_RotateFloat(m, p) + math_GetMatrixPosition(m); }

// A float has 24 significant bits, so coordinates beyond 256 units can lose their lowest bits and
// need not come back unchanged.
Vec3 math_FixedToFloatVec(FixedVec v) { return {-v.y / 65536.0f, v.z / 65536.0f, v.x / 65536.0f}; }

FixedVec math_FloatToFixedVec(Vec3 v) { return {math_ToFixed(v.z), math_ToFixed(-v.x), math_ToFixed(v.y)}; }

// A renderer row is the image of a renderer axis: right is the pose's left axis turned round, up and forward
// are its third and first columns.
Mat4 math_FixedMatrixToFloat(const FixedMatrix& m) {
    constexpr float S = 1.0f / MATRIX_ONE;
    Vec3 t = math_FixedToFloatVec(m.t);
    return {{{m.r[1][1] * S, -m.r[2][1] * S, -m.r[0][1] * S, 0},
             {-m.r[1][2] * S, m.r[2][2] * S, m.r[0][2] * S, 0},
             {-m.r[1][0] * S, m.r[2][0] * S, m.r[0][0] * S, 0},
             {t.x, t.y, t.z, 1}}};
}

FixedMatrix math_FloatMatrixToFixed(const Mat4& in) {
    // The cast cuts towards zero. An element must stay below 512 in size, or it does not fit in 32
    // bits with 22 for the fraction.
    auto e = [&](int row, int column) { return static_cast<int32_t>(in.m[row][column] * MATRIX_ONE); };
    return {{{e(2, 2), -e(0, 2), e(1, 2)}, {-e(2, 0), e(0, 0), -e(1, 0)}, {e(2, 1), -e(0, 1), e(1, 1)}},
            math_FloatToFixedVec(math_GetMatrixPosition(in))};
}

Mat4 math_ObjectToFloatMatrix(const FixedPose& pose) {
    FixedMatrix m;
    math_AnglesToMatrix(&m, pose);
    return math_FixedMatrixToFloat(m);
}

Mat3 math_Mul3x3(const Mat3& a, const Mat3& b) {
    Mat3 out;
    for (int i = 0; i < 3; ++i)
        for (int j = 0; j < 3; ++j) out.m[i][j] = a.m[i][0] * b.m[0][j] + a.m[i][1] * b.m[1][j] + a.m[i][2] * b.m[2][j];
    return out;
}

Mat3 math_Transpose3x3(const Mat3& m) {
    Mat3 out;
    for (int i = 0; i < 3; ++i)
        for (int j = 0; j < 3; ++j) out.m[i][j] = m.m[j][i];
    return out;
}

// Goes from column to row vectors but leaves the axes alone: a matrix in world axes stays in world
// axes.
Mat4 math_3x3To4x4(const Mat3& m) {
    Mat4 out = math_FloatIdentity();
    for (int i = 0; i < 3; ++i)
        for (int j = 0; j < 3; ++j) out.m[i][j] = m.m[j][i];
    return out;
}

// Columns are forward, left and up, as in the fixed matrices.
Mat3 math_DegreesToFloatMatrix(float yaw, float pitch, float roll) {
    constexpr float RADIANS = std::numbers::pi_v<float> / 180;
    float sy = std::sin(yaw * RADIANS), cy = std::cos(yaw * RADIANS);
    float sp = std::sin(pitch * RADIANS), cp = std::cos(pitch * RADIANS);
    float sr = std::sin(roll * RADIANS), cr = std::cos(roll * RADIANS);
    // The product yaw x pitch x roll: a column vector is rolled first and turned to its heading
    // last. Positive pitch lifts the nose: yaw 0 and pitch 30 point forward along (0.87, 0, 0.5).
    return {{{cy * cp, -cy * sp * sr - sy * cr, -cy * sp * cr + sy * sr},
             {sy * cp, -sy * sp * sr + cy * cr, -sy * sp * cr - cy * sr},
             {sp, cp * sr, cp * cr}}};
}

// The hypotenuse is not negative, so pitch comes out within 90 degrees either way: yaw 30 with
// pitch 120 reads as yaw -150, pitch 60 and half a turn of roll. Close to 90 the inputs of yaw and
// roll shrink towards zero and those two become unreliable.
void math_FloatMatrixToDegrees(const Mat3& m, float* yaw, float* pitch, float* roll) {
    constexpr float DEGREES = 180 / std::numbers::pi_v<float>;
    *yaw = std::atan2(m.m[1][0], m.m[0][0]) * DEGREES;
    *pitch = std::atan2(m.m[2][0], std::hypot(m.m[0][0], m.m[1][0])) * DEGREES;
    *roll = std::atan2(m.m[2][1], m.m[2][2]) * DEGREES;
}

// Clears w too, so this is not a unit quaternion, although math_QuatToMatrix makes the identity of
// it.
void math_ClearQuat(Quat* q) { *q = {}; }

Quat math_MatrixToQuat(const Mat3& r) {
    const auto& m = r.m;
    float trace = m[0][0] + m[1][1] + m[2][2];
    if (trace > 0) {
        // For a pure rotation the trace is 4w² - 1, so s is 2w and h is 1 / 4w.
        float s = std::sqrt(trace + 1);
        float h = 0.5f / s;
        return {(m[2][1] - m[1][2]) * h, (m[0][2] - m[2][0]) * h, (m[1][0] - m[0][1]) * h, s * 0.5f};
    }
    // With w small, dividing by it would magnify rounding errors, so the largest diagonal element
    // picks the part to divide by. Half a turn about z has the diagonal -1, -1, 1: i is 2, s is 2,
    // and the result is z = 1, w = 0.
    int i = m[1][1] > m[0][0] ? 1 : 0;
    if (m[2][2] > m[i][i]) i = 2;
    // The cyclic order of i, j and k gives w its right sign below.
    int j = (i + 1) % 3, k = (j + 1) % 3;
    float s = std::sqrt(m[i][i] - m[j][j] - m[k][k] + 1);
    float h = s > 0 ? 0.5f / s : 0;
    float q[3];
    q[i] = s * 0.5f;
    q[j] = (m[j][i] + m[i][j]) * h;
    q[k] = (m[k][i] + m[i][k]) * h;
    return {q[0], q[1], q[2], (m[k][j] - m[j][k]) * h};
}

// Expects unit length and does not normalise.
Mat3 math_QuatToMatrix(const Quat& q) {
    float x2 = q.x * 2, y2 = q.y * 2, z2 = q.z * 2;
    return {{{1 - q.y * y2 - q.z * z2, q.x * y2 - q.w * z2, q.x * z2 + q.w * y2},
             {q.x * y2 + q.w * z2, 1 - q.x * x2 - q.z * z2, q.y * z2 - q.w * x2},
             {q.x * z2 - q.w * y2, q.y * z2 + q.w * x2, 1 - q.x * x2 - q.y * y2}}};
}

Quat math_QuatSlerp(const Quat& a, const Quat& b, float t) {
    float dot = a.x * b.x + a.y * b.y + a.z * b.z + a.w * b.w;
    // A quaternion and its negative are the same rotation; turning b's sign when the dot product
    // is negative picks the shorter way.
    float sign = dot < 0 ? -1.0f : 1.0f;
    dot *= sign;
    float wa = 1 - t, wb = t;
    // Nearly equal rotations keep the linear weights: the sine would approach zero, and a dot
    // product rounded above 1 has no arc cosine.
    if (dot < 0.9999f) {
        float angle = std::acos(dot), s = 1 / std::sin(angle);
        wa = std::sin((1 - t) * angle) * s;
        wb = std::sin(t * angle) * s;
    }
    wb *= sign;
    return {a.x * wa + b.x * wb, a.y * wa + b.y * wb, a.z * wa + b.z * wb, a.w * wa + b.w * wb};
}
