// Fixed-point vectors, poses and matrices: the arithmetic of the simulation.
// Integer only, so that every machine computes the same world. Needs math_Init once, at start-up.
//
// World axes: x east, y north, z up; heading 0 looks along x and grows anticlockwise.
// A pose's axes: x forward, y left, z up. Roll raises the left side.
#pragma once
#include <cstdint>

using Fixed = int32_t;   // 16.16
using Angle = int32_t;   // binary angle: a full turn is 2^32, so sums wrap by themselves

inline constexpr Fixed FIXED_ONE = 0x10000;
inline constexpr int32_t MATRIX_ONE = 0x400000;   // 1.0 of a matrix element (2.22)
inline constexpr Angle ANGLE_QUARTER = 0x40000000;
inline constexpr Angle ANGLE_DEGREE = 11930464;   // rounded down: 90 of them are less than a quarter turn

struct FixedVec {
    Fixed x = 0, y = 0, z = 0;
    bool operator==(const FixedVec&) const = default;
};

constexpr FixedVec operator+(FixedVec a, FixedVec b) { return {a.x + b.x, a.y + b.y, a.z + b.z}; }
constexpr FixedVec operator-(FixedVec a, FixedVec b) { return {a.x - b.x, a.y - b.y, a.z - b.z}; }
constexpr FixedVec operator-(FixedVec a) { return {-a.x, -a.y, -a.z}; }

struct FixedPose {
    FixedVec position;
    Angle yaw = 0, pitch = 0, roll = 0;
    bool operator==(const FixedPose&) const = default;
};

// Columns of the rotation are the forward, left and up axes.
struct FixedMatrix {
    int32_t r[3][3];   // [row][column], 2.22
    FixedVec t;        // 16.16
    bool operator==(const FixedMatrix&) const = default;
};

void math_Init();   // fills the sine table; calling it again changes nothing

// 1024 entries a turn, 2.22; the cosine of entry i is entry i + 256.
inline constexpr int SIN_TABLE_SIZE = 1281;
extern int32_t math_SinTable[SIN_TABLE_SIZE];

// The table entry nearest to an angle. A few callers truncate instead (angle >> 22): they say so.
constexpr int math_SinIndex(Angle a) { return static_cast<int>((static_cast<uint32_t>(a) + 0x200000u) >> 22); }
inline int32_t math_Sin(Angle a) { return math_SinTable[math_SinIndex(a)]; }
inline int32_t math_Cos(Angle a) { return math_SinTable[math_SinIndex(a) + 256]; }

constexpr Fixed math_Mul(Fixed a, Fixed b) { return static_cast<Fixed>((int64_t{a} * b + 0x8000) >> 16); }
// Times a 2.22 value, such as a sine. Every product is rounded on its own: peers compute the same sums.
constexpr int32_t math_Mul22(int32_t a, int32_t b) { return static_cast<int32_t>((int64_t{a} * b + 0x200000) >> 22); }
Fixed math_Div(Fixed a, Fixed b);   // 0 for a divisor of 0; saturates
constexpr Fixed math_ToFixed(double v) { return static_cast<Fixed>(static_cast<int64_t>(v * 65536.0)); }
constexpr float math_ToFloat(Fixed v) { return static_cast<float>(v) / 65536.0f; }
Fixed math_ParseFixed(const char* text);   // "12.5", no sign; anything else gives 0

Angle math_FixedAtan2(Fixed y, Fixed x);   // exact to one part in 2^20, the same on every machine
uint32_t math_Sqrt64(uint64_t v);          // floor of the square root
Fixed math_Length(FixedVec v);
Fixed math_Length2D(Fixed x, Fixed y);
Fixed math_Dot(FixedVec a, FixedVec b);
void math_CrossFixed(FixedVec* out, FixedVec a, FixedVec b);
void math_NormalizeFixed(Fixed& x, Fixed& y, Fixed& z);   // zero stays zero
inline FixedVec math_Normalized(FixedVec v) {
    math_NormalizeFixed(v.x, v.y, v.z);
    return v;
}
constexpr FixedVec math_Scale(FixedVec v, Fixed factor) {
    return {math_Mul(v.x, factor), math_Mul(v.y, factor), math_Mul(v.z, factor)};
}
inline FixedVec math_Shorten(FixedVec v, Fixed most) {   // to this length; shorter ones stay
    Fixed length = math_Length(v);
    return length > most ? math_Scale(v, math_Div(most, length)) : v;
}

void math_FixedIdentity(FixedMatrix* m);
void math_FixedTranslation(FixedMatrix* m, Fixed x, Fixed y, Fixed z);
// Interpolates between the table's entries: their steps of 0.35 degrees would be 3 m at a distance of 500.
void math_EulerToFixedMatrix(FixedMatrix* out, Angle yaw, Angle pitch, Angle roll);   // translation 0
void math_AnglesToMatrix(FixedMatrix* out, const FixedPose& pose);
void math_AnglesToMatrixScaled(FixedMatrix* out, const FixedPose& pose, Fixed scale);
void math_MatrixToAngles(FixedPose* out, const FixedMatrix& m);   // leaves the position alone

void math_TransformFixed(const FixedMatrix& m, const FixedVec& in, FixedVec* out);
void geo_RotatePoint(const FixedMatrix& m, const FixedVec& in, FixedVec* out);

// Transposes the rotation and negates the translation without turning it. Only geo_TransformPoint,
// which adds first and turns afterwards, undoes a math_TransformFixed with the result.
void math_InvertFixed(const FixedMatrix& in, FixedMatrix* out);
void math_InvertFixedScaled(const FixedMatrix& in, Fixed scale, FixedMatrix* out);   // also divides by scale squared
void geo_TransformPoint(const FixedMatrix& inverse, const FixedVec& in, FixedVec* out);

void math_MulFixedMatrix(const FixedMatrix& a, const FixedMatrix& b, FixedMatrix* out);   // out may be a or b
void math_RotateFixedMatrix(FixedMatrix* m, Angle yaw, Angle pitch, Angle roll);          // m = m x R

FixedVec math_GetFixedTranslation(const FixedMatrix& m);
void math_SetFixedTranslation(FixedMatrix* m, FixedVec v);
FixedVec math_GetFixedAxisX(const FixedMatrix& m);   // forward, 16.16
FixedVec math_GetFixedAxisY(const FixedMatrix& m);   // left
FixedVec math_GetFixedAxisZ(const FixedMatrix& m);   // up
void math_SetFixedAxisX(FixedMatrix* m, FixedVec v);
void math_SetFixedAxisY(FixedMatrix* m, FixedVec v);
void math_SetFixedAxisZ(FixedMatrix* m, FixedVec v);

void math_PoseFromAngles(FixedPose* out, FixedVec position, Angle yaw, Angle pitch, Angle roll);
FixedVec math_PointAhead(const FixedPose& pose, Fixed distance);   // along the pose's forward axis
