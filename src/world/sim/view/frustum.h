// The view frustum, what a view can see: built from a camera pose, a part of the screen and a field of view, then asked
// about spheres.
// View space has the axes of a pose: x into the picture, y to the left, z up.
#pragma once
#include "core/math/floatmath.h"

struct ViewRecord {
    FixedPose pose;
    int width = 0, height = 0;                      // of the target, in pixels
    int left = 0, top = 0, right = 0, bottom = 0;   // the part that is drawn, all inclusive
    Fixed fov = 0;                                  // horizontal, degrees
};

// Sides that a sphere reaches across.
enum ClipFlag { CLIP_LEFT = 2, CLIP_RIGHT = 4, CLIP_TOP = 8, CLIP_BOTTOM = 16, CLIP_NEAR = 32, CLIP_ALL = 62 };
inline constexpr int FRUSTUM_OUTSIDE = 1;

struct ViewPlane {
    int32_t normal[3];   // 2.22, pointing out of the view
    Fixed distance;
};

struct CameraFrustum {
    ViewRecord view;
    int32_t sine[3], cosine[3];   // of yaw, pitch and roll, 2.22; like the near plane, for others than the game
    int centerX = 0, centerY = 0;
    Fixed focalX = 0, focalY = 0;   // pixels that a unit shows at a distance of one, 16.16
    FixedMatrix toWorld, toView;    // toView is for geo_TransformPoint
    Mat4 viewMatrix;                // renderer axes, row vectors
    ViewPlane sides[4];             // left, right, top, bottom
    ViewPlane nearPlane;            // in the world

    // Of the last geo_FrustumTest.
    int result = 0;
    Fixed screenRadius = 0;   // pixels
    int screenX = 0, screenY = 0;
};

// How far one can see, set by the environment every frame: spheres beyond it are outside.
extern Fixed geo_ViewRange;

void geo_BuildFrustum(CameraFrustum* frustum, const ViewRecord& view);
FixedVec geo_ToView(const CameraFrustum& frustum, FixedVec world);
// FRUSTUM_OUTSIDE, or the sides that the sphere reaches across (0: wholly inside; CLIP_ALL: the camera is in it).
// Replaces the view-space point by its screen x, screen y and depth.
int geo_FrustumTest(CameraFrustum* frustum, FixedVec* point, Fixed radius);
// Turned by the 3 x 3 part only.
inline Vec3 geo_TransformPointF(const Mat4& m, Vec3 vector) { return math_RotateFloat(m, vector); }
