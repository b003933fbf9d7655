#include "world/sim/view/frustum.h"
#include "core/log/assert.h"
#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <numbers>

Fixed geo_ViewRange = 1024 << 16;

static constexpr Fixed NEAR_DISTANCE = 0x3333;   // 0.2

static ViewPlane SidePlane(float outX, float outY, float outZ) {
    float length = std::sqrt(outX * outX + outY * outY + outZ * outZ);
    auto element = [length](float v) { return static_cast<int32_t>(v / length * MATRIX_ONE); };
    return {{element(outX), element(outY), element(outZ)}, 0};
}

void geo_BuildFrustum(CameraFrustum* f, const ViewRecord& view) {
    ASSERT(view.right >= view.left && view.bottom >= view.top);
    f->view = view;
    const FixedPose& pose = view.pose;
    Angle angles[] = {pose.yaw, pose.pitch, pose.roll};
    for (int i = 0; i < 3; ++i) {
        f->sine[i] = math_Sin(angles[i]);
        f->cosine[i] = math_Cos(angles[i]);
    }
    math_AnglesToMatrix(&f->toWorld, pose);
    math_InvertFixed(f->toWorld, &f->toView);
    f->viewMatrix = math_InvertFloatMatrix(math_FixedMatrixToFloat(f->toWorld));
    f->centerX = (view.left + view.right + 1) / 2;
    f->centerY = (view.top + view.bottom + 1) / 2;

    float width = static_cast<float>(std::max(view.right - view.left + 1, 1));
    float height = static_cast<float>(std::max(view.bottom - view.top + 1, 1));
    float halfAngle = std::clamp(math_ToFloat(view.fov), 1.0f, 170.0f) * std::numbers::pi_v<float> / 360;
    float across = std::tan(halfAngle), up = across * height / width;
    f->focalX = f->focalY = math_ToFixed(width / 2 / across);
    f->sides[0] = SidePlane(-across, 1, 0);
    f->sides[1] = SidePlane(-across, -1, 0);
    f->sides[2] = SidePlane(-up, 0, 1);
    f->sides[3] = SidePlane(-up, 0, -1);

    FixedVec ahead = math_GetFixedAxisX(f->toWorld);
    Fixed at = math_Dot(ahead, pose.position) + NEAR_DISTANCE;
    f->nearPlane = {{ahead.x << 6, ahead.y << 6, ahead.z << 6}, -at};
}

FixedVec geo_ToView(const CameraFrustum& f, FixedVec world) {
    FixedVec v;
    geo_TransformPoint(f.toView, world, &v);
    return v;
}

static Fixed Distance(const ViewPlane& plane, FixedVec p) {
    int64_t sum = int64_t{plane.normal[0]} * p.x + int64_t{plane.normal[1]} * p.y + int64_t{plane.normal[2]} * p.z;
    return static_cast<Fixed>(sum >> 22) + plane.distance;
}

int geo_FrustumTest(CameraFrustum* f, FixedVec* point, Fixed radius) {
    FixedVec p = *point;
    Fixed depth = p.x;
    auto pixels = [](Fixed v, Fixed focal, Fixed d) { return static_cast<int64_t>(v) * focal / d; };
    Fixed d = std::max(depth, NEAR_DISTANCE);
    f->screenX = f->centerX - static_cast<int>(std::clamp<int64_t>(pixels(p.y, f->focalX, d) >> 16, -32000, 32000));
    f->screenY = f->centerY - static_cast<int>(std::clamp<int64_t>(pixels(p.z, f->focalY, d) >> 16, -32000, 32000));
    f->screenRadius = static_cast<Fixed>(std::min<int64_t>(pixels(radius, f->focalX, d), INT32_MAX));
    *point = {f->screenX, f->screenY, depth};

    auto answer = [f](int result) { return f->result = result; };
    if (depth < -radius || depth > geo_ViewRange + radius) return answer(FRUSTUM_OUTSIDE);
    int64_t away = int64_t{p.x} * p.x + int64_t{p.y} * p.y + int64_t{p.z} * p.z;
    if (away < int64_t{radius} * radius) return answer(CLIP_ALL);
    int flags = depth < radius + NEAR_DISTANCE ? CLIP_NEAR : 0;
    for (int i = 0; i < 4; ++i) {
        Fixed out = Distance(f->sides[i], p);
        if (out > radius) return answer(FRUSTUM_OUTSIDE);
        if (out > -radius) flags |= CLIP_LEFT << i;
    }
    return answer(flags);
}
