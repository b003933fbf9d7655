// The camera of every 3D view: the world, scopes, menus with models, shadow and ground projections. There is one;
// who draws a special view sets the main camera again afterwards.
// Matrices take renderer space (x right, y up, z forward) to the left-handed view space of the device, depth 0 to 1.
// Safe without a device.
#pragma once
#include "core/math/floatmath.h"
#include <cstdint>

struct GsysCamera {
    Mat4 viewProjection = math_FloatIdentity();
    Mat4 projection = math_FloatIdentity();
    Mat4 viewInverse = math_FloatIdentity();   // its fourth row is where the camera is
    Mat4 view = math_FloatIdentity();          // its third column gives the depth of a point
    uint32_t timeStamp = 0;                    // milliseconds; the render queue's
};
extern GsysCamera gsys_Camera;

inline Vec3 gsys_CameraPosition() { return math_GetMatrixPosition(gsys_Camera.viewInverse); }
// How deep a point lies in the view.
inline float gsys_ViewDepth(Vec3 p) {
    const Mat4& v = gsys_Camera.view;
    return p.x * v.m[0][2] + p.y * v.m[1][2] + p.z * v.m[2][2] + v.m[3][2];
}

float gsys_SetFarPlane(float distance);   // both give the previous value, to be put back
float gsys_SetNearPlane(float distance);
void gsys_SetAspectType(int type);   // 0 4:3, 1 5:3, 2 16:9, 3 16:10, else the viewport's own
float gsys_GetAspectScale();
float gsys_GetAspect();   // height over width

// Perspective. Horizontal field of view in degrees; the scales stretch the viewport that the picture is made for.
void gsys_SetCamera(const Mat4& view, float fieldOfView, float scaleX, float scaleY);
void gsys_SetCameraFov(const Mat4& view, float fieldOfView);   // for the chosen aspect
// Parallel, along a direction, so far to each side of the origin.
void gsys_SetProjection(Vec3 direction, float halfSize);
// From above: height becomes depth, and the picture is sheared along the direction.
void gsys_SetObliqueCamera(Vec3 direction, float halfSize);
void gsys_SetViewProjection(const Mat4& view, const Mat4& projection);

// Texture matrices of a picture that is thrown along a direction on what lies round a centre: where on the picture,
// and how it fades along the other direction. From camera space (as generated coordinates are) or renderer space.
void gsys_BuildLightProjection(Mat4* mapping, Mat4* fade, Vec3 direction, float halfSize, Vec3 centre,
                               Vec3 fadeDirection, bool cameraSpace);
// The same pair into the texture matrices 12 and 13.
void gsys_SetLightProjection(Vec3 direction, float halfSize, Vec3 centre, Vec3 fadeDirection);

// math_FloatLookAt, but a vertical direction keeps sound axes too: x stays to the right.
Mat4 gsys_LookAlong(Vec3 direction);
// A matrix's rotation alone, as lookups by direction want it.
Mat4 gsys_RotationOf(const Mat4& matrix);
