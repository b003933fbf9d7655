// Float matrices and quaternions for the renderer and the cinematics.
// Row vectors: a point is p x M, the translation is row 3, element [row][column].
// Renderer axes: x right (= -y of the world), y up (= z), z forward (= x).
// Results come by value: no shared scratch matrix that the next call would overwrite.
#pragma once
#include "core/math/fixed.h"

struct Vec3 {
    float x = 0, y = 0, z = 0;
    bool operator==(const Vec3&) const = default;
};
constexpr Vec3 operator+(Vec3 a, Vec3 b) { return {a.x + b.x, a.y + b.y, a.z + b.z}; }
constexpr Vec3 operator-(Vec3 a, Vec3 b) { return {a.x - b.x, a.y - b.y, a.z - b.z}; }
constexpr Vec3 operator*(Vec3 a, float s) { return {a.x * s, a.y * s, a.z * s}; }
constexpr float math_Dot(Vec3 a, Vec3 b) { return a.x * b.x + a.y * b.y + a.z * b.z; }
constexpr Vec3 math_Cross(Vec3 a, Vec3 b) {
    return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}
float math_Length(Vec3 v);
Vec3 math_Normalize(Vec3 v);   // zero stays zero

struct Mat4 {
    float m[4][4];
    const float* Data() const { return &m[0][0]; }
    bool operator==(const Mat4&) const = default;
};
struct Mat3 {
    float m[3][3];
};
struct Quat {
    float x = 0, y = 0, z = 0, w = 0;
};

Mat4 math_FloatIdentity();
Mat4 math_FloatTranslation(float x, float y, float z);
Mat4 math_FloatScale(float x, float y, float z);
Mat4 math_FloatRotationX(float radians);
Mat4 math_FloatRotationY(float radians);
Mat4 math_FloatRotationZ(float radians);
Mat4 math_MulFloatMatrix(const Mat4& a, const Mat4& b);    // both affine
Mat4 math_MulFloatMatrix4(const Mat4& a, const Mat4& b);   // full product
Mat4 math_InvertFloatMatrix(const Mat4& m);                // affine; a singular one gives the identity
// Columns 0 to 2 are right, up and forward. A zero or vertical direction gives zero axes.
Mat4 math_FloatLookAt(Vec3 direction);
Vec3 math_GetMatrixPosition(const Mat4& m);   // row 3
Vec3 math_GetMatrixForward(const Mat4& m);    // row 2
Vec3 math_GetMatrixUp(const Mat4& m);         // row 1
Vec3 math_TransformFloat(const Mat4& m, Vec3 point);
Vec3 math_RotateFloat(const Mat4& m, Vec3 vector);

Mat4 math_FixedMatrixToFloat(const FixedMatrix& m);
FixedMatrix math_FloatMatrixToFixed(const Mat4& m);
Vec3 math_FixedToFloatVec(FixedVec v);
FixedVec math_FloatToFixedVec(Vec3 v);
Mat4 math_ObjectToFloatMatrix(const FixedPose& pose);

Mat3 math_Mul3x3(const Mat3& a, const Mat3& b);
Mat3 math_Transpose3x3(const Mat3& m);
Mat4 math_3x3To4x4(const Mat3& m);   // the upper 3 x 3 part is the transpose
Mat3 math_DegreesToFloatMatrix(float yaw, float pitch, float roll);
void math_FloatMatrixToDegrees(const Mat3& m, float* yaw, float* pitch, float* roll);

void math_ClearQuat(Quat* q);
Quat math_MatrixToQuat(const Mat3& m);
Mat3 math_QuatToMatrix(const Quat& q);
Quat math_QuatSlerp(const Quat& a, const Quat& b, float t);   // along the shorter arc
