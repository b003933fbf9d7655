/*
 * Builds view and projection matrices for perspective, parallel and slanted cameras, and texture
 * matrices for projected light. The camera setters all end in Apply, which stores the result in
 * gsys_Camera and passes it to the device. gsys_SetCamera reads the near and far planes from
 * gsys_State, so change them before it. Vectors are rows: translation is in row 3, and products
 * run from left to right.
 */
#include "gfx/system/camera.h"
#include "gfx/ghw/device/device.h"
#include "gfx/ghw/frame/scene.h"
#include "gfx/ghw/material/stages.h"
#include "gfx/system/gsys.h"
#include <cmath>
#include <utility>

GsysCamera gsys_Camera;

float gsys_SetFarPlane(float distance) { return std::exchange(gsys_State.farPlane, distance); }
float gsys_SetNearPlane(float distance) { return std::exchange(gsys_State.nearPlane, distance); }
float gsys_GetAspectScale() { return gsys_State.aspectScale; }
float gsys_GetAspect() { return gsys_State.aspect; }

void gsys_SetAspectType(int type) {
    GpuRect rect;
    Ghw::GetViewportRect(&rect);
    float own = rect.right > 0 ? static_cast<float>(rect.bottom) / static_cast<float>(rect.right) : 0.75f;
    static constexpr float ASPECTS[] = {0.75f, 0.6f, 0.5625f, 0.625f};
    bool known = type >= 0 && type < 4;
    gsys_State.aspect = known ? ASPECTS[type] : own;
    // On a 1920 by 1080 screen `own` is 0.5625; type 0 gives 0.75 and a scale of 1.333, an unknown
    // type 0.5625 and 1.
    gsys_State.aspectScale = known && own > 0 ? gsys_State.aspect / own : 1;
}

Mat4 gsys_LookAlong(Vec3 direction) {
    // Only straight up or down is handled below; a zero direction still goes to math_FloatLookAt.
    if (direction.x != 0 || direction.z != 0 || direction.y == 0) return math_FloatLookAt(direction);
    float y = direction.y > 0 ? 1.0f : -1.0f;
    return {{{1, 0, 0, 0}, {0, 0, y, 0}, {0, -y, 0, 0}, {0, 0, 0, 1}}};
}

Mat4 gsys_RotationOf(const Mat4& matrix) {
    Mat4 m = matrix;
    m.m[0][3] = m.m[1][3] = m.m[2][3] = m.m[3][0] = m.m[3][1] = m.m[3][2] = 0;
    m.m[3][3] = 1;
    return m;
}

// `view` and `projection` go to the device as they are; the inverse is the caller's own.
static void Apply(const Mat4& view, const Mat4& inverse, const Mat4& projection) {
    gsys_State.cameraDirty = true;
    gsys_Camera.view = view;
    gsys_Camera.viewInverse = inverse;
    gsys_Camera.projection = projection;
    gsys_Camera.viewProjection = math_MulFloatMatrix4(view, projection);
    if (GpuDevice* gpu = Ghw::GetDevice()) {
        gpu->SetTransform(TS_VIEW, view);
        gpu->SetTransform(TS_PROJECTION, projection);
    }
    // For reflections looked up in cube maps, which are made in the world's axes.
    Ghw::textureMatrices[2] = gsys_State.caps.cubeTextures ? gsys_RotationOf(inverse) : math_FloatIdentity();
}

void gsys_SetCamera(const Mat4& view, float fieldOfView, float scaleX, float scaleY) {
    const GsysState& s = gsys_State;
    float width = std::max(static_cast<float>(s.viewport.width) * scaleX, 1.0f),
          height = std::max(static_cast<float>(s.viewport.height) * scaleY, 1.0f);
    float half = std::tan(fieldOfView * 0.0055555557f * 3.141592f * 0.5f);   // of the width, at distance 1
    float depth = s.farPlane / (s.farPlane - s.nearPlane);
    // Depth runs from 0 at the near plane to 1 at the far one: with planes 1 and 101 `depth` is
    // 1.01, and distance 101 gives 1.01 * 100 / 101 = 1. The planes must differ.
    Mat4 projection = {
        {{1 / half, 0, 0, 0}, {0, width / height / half, 0, 0}, {0, 0, depth, 1}, {0, 0, -s.nearPlane * depth, 0}}};
    Apply(view, math_InvertFloatMatrix(view), projection);
}

void gsys_SetCameraFov(const Mat4& view, float fieldOfView) {
    gsys_SetCamera(view, fieldOfView, 1, gsys_State.aspectScale);
}

// Sideways, halfSize maps to 1; depth goes from 0 at `near` to 1 at `near + range`, with no
// shrinking by distance.
static Mat4 Parallel(float halfSize, float range, float near) {
    float scale = 1 / halfSize;
    return {{{scale, 0, 0, 0}, {0, scale, 0, 0}, {0, 0, 1 / range, 0}, {0, 0, -near / range, 1}}};
}

// The scene is pushed back, so that what lies behind the origin is seen as well. The inverse does not know of it.
void gsys_SetProjection(Vec3 direction, float halfSize) {
    Mat4 view = gsys_LookAlong(direction), inverse = math_InvertFloatMatrix(view);
    // With halfSize 50 the origin is at depth 100, and points up to 99.8 behind it pass the near
    // plane.
    view.m[3][2] = 2 * halfSize;
    Apply(view, inverse, Parallel(halfSize, 5000, 0.2f));
}

void gsys_SetObliqueCamera(Vec3 d, float halfSize) {
    if (d.y != 0) d = d * (1 / d.y);
    // Depth is the height, and height also shifts the picture: d = (0.5, 1, 0) puts a point 10 up
    // at (0, -5, 10).
    Mat4 view = {{{0, -1, 0, 0}, {d.z, -d.x, d.y, 0}, {1, 0, 0, 0}, {0, 0, 0, 1}}};
    Mat4 inverse = math_InvertFloatMatrix(view);
    view.m[3][2] += 0.1f;
    Apply(view, inverse, Parallel(halfSize, 2000, 0.1f));
}

void gsys_SetViewProjection(const Mat4& view, const Mat4& projection) {
    Apply(view, math_InvertFloatMatrix(view), projection);
}

// The light's view, scaled so that the picture's half size is a half and the centre is the origin.
static Mat4 LightSpace(Vec3 direction, float scale, Vec3 centre, bool cameraSpace) {
    Mat4 m = gsys_LookAlong(direction);
    for (int row = 0; row < 3; ++row)
        for (int column = 0; column < 3; ++column) m.m[row][column] *= scale;
    Vec3 moved = math_RotateFloat(m, centre);
    m.m[3][0] = -moved.x, m.m[3][1] = -moved.y, m.m[3][2] = -moved.z;
    return cameraSpace ? math_MulFloatMatrix(gsys_Camera.viewInverse, m) : m;
}

void gsys_BuildLightProjection(Mat4* mapping, Mat4* fade, Vec3 direction, float halfSize, Vec3 centre,
                               Vec3 fadeDirection, bool cameraSpace) {
    float scale = 0.5f / halfSize;
    Mat4 light = LightSpace(direction, scale, centre, cameraSpace),
         other = LightSpace(fadeDirection, scale, centre, cameraSpace);
    *mapping = light;
    // The flip goes before the shift, or the centre would land at -0.5. With halfSize 10 the scale
    // is 0.05, and a point 10 to the side lands at 0.5 + 0.5 = 1, the picture's edge.
    for (auto& row : mapping->m) row[1] = -row[1];
    mapping->m[3][0] += 0.5f;
    mapping->m[3][1] += 0.5f;
    *fade = {};
    for (int row = 0; row < 4; ++row) {
        fade->m[row][0] = other.m[row][2];
        fade->m[row][1] = light.m[row][2] * scale * 0.333f;
    }
    fade->m[3][0] += 0.5f;
    fade->m[3][1] += 0.5f;
}

// The matrices take positions in camera space, so set the camera first and call this again
// whenever it changes.
void gsys_SetLightProjection(Vec3 direction, float halfSize, Vec3 centre, Vec3 fadeDirection) {
    gsys_BuildLightProjection(&Ghw::textureMatrices[12], &Ghw::textureMatrices[13], direction, halfSize, centre,
                              fadeDirection, /*cameraSpace=*/true);
}
