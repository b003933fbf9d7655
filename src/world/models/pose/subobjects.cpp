#include "world/models/pose/subobjects.h"
#include "core/log/assert.h"
#include "gfx/system/camera.h"
#include "world/models/animmap.h"
#include "world/sim/view/frustum.h"
#include <algorithm>
#include <numbers>

static Mat4 workspace[MODEL_SUB_OBJECTS], same[MODEL_SUB_OBJECTS];

Mat4* gsys_GetSubObjectMatrices() { return workspace; }

const Mat4* gsys_SameMatrix(const RModel& level, const Mat4& matrix) {
    std::fill_n(same, level.subObjects.size(), matrix);
    return same;
}

static void Move(Mat4* m, Vec3 by) { m->m[3][0] += by.x, m->m[3][1] += by.y, m->m[3][2] += by.z; }
static Vec3 Row(const Mat4& m, int row) { return {m.m[row][0], m.m[row][1], m.m[row][2]}; }
static Mat4 WithoutPlace(Mat4 m) {
    m.m[3][0] = m.m[3][1] = m.m[3][2] = 0;
    return m;
}
// Scales about a pivot, which ends up in the origin.
static Mat4 ScaleAbout(Vec3 pivot, Vec3 s) {
    Mat4 m = math_FloatScale(s.x, s.y, s.z);
    Move(&m, {-s.x * pivot.x, -s.y * pivot.y, -s.z * pivot.z});
    return m;
}

static Vec3 ScaleOf(const RModelSubObjAnim& a) {
    auto value = [](const ValueSource& s) { return s.kind ? modelgpm_EvalValue(s) / 65536 : 1.0f; };
    if (a.flags & SUBANIM_SCALE_AXES) return {value(a.scale[0]), value(a.scale[1]), value(a.scale[2])};
    float all = a.flags & SUBANIM_SCALE ? value(a.scale[0]) : 1;
    return {all, all, all};
}

// About y, x and z, or the other way round. With an axis matrix: in its frame.
static Mat4 Turned(Mat4 m, const RModelSubObjAnim& a, const Mat4* frame) {
    constexpr float UNIT = 2 * std::numbers::pi_v<float> / 4194304;   // radians in a source's 1/256 units
    static constexpr int ORDER[2][3] = {{0, 1, 2}, {2, 1, 0}};
    Mat4 (*const turns[3])(float) = {math_FloatRotationY, math_FloatRotationX, math_FloatRotationZ};
    if (frame) m = math_MulFloatMatrix(m, *frame);
    for (int i : ORDER[(a.flags & SUBANIM_ROTATE_REVERSED) != 0])
        if (a.rotate[i].kind) m = math_MulFloatMatrix(m, turns[i](modelgpm_EvalValue(a.rotate[i]) * UNIT));
    return frame ? math_MulFloatMatrix(m, math_InvertFloatMatrix(*frame)) : m;
}

// The pivot stays where the base matrix has it; the axes are the camera's.
static Mat4 FacingCamera(const Mat4& base, Vec3 pivot, Vec3 scale, bool upright) {
    const Mat4& camera = gsys_Camera.viewInverse;
    Vec3 scaled = upright ? pivot : Vec3{scale.x * pivot.x, scale.y * pivot.y, scale.z * pivot.z};
    Mat4 m = WithoutPlace(camera);
    Move(&m, animmap_TransformPoint(base, pivot) - geo_TransformPointF(camera, scaled));
    if (!upright) return math_MulFloatMatrix(math_FloatScale(scale.x, scale.y, scale.z), m);
    m.m[1][0] = m.m[1][2] = m.m[2][1] = 0;
    m.m[1][1] = 1;
    m.m[2][0] = -m.m[0][2], m.m[2][2] = m.m[0][0];
    return m;
}

static Mat4 Animate(const RModel& level, size_t i, const Mat4* base) {
    const RModelSubObjAnim& a = level.animation[i];
    const Mat4& parent = workspace[a.parent];
    Vec3 pivot = level.subObjects[a.source].pivot;
    Vec3 scale = a.flags & SUBANIM_ANIMATED ? ScaleOf(a) : Vec3{1, 1, 1};
    bool turns = a.flags & SUBANIM_ROTATE;
    Mat4 m;
    if (!turns && a.flags & (SUBANIM_FACE_CAMERA | SUBANIM_FACE_CAMERA_UPRIGHT)) {
        m = FacingCamera(base[i], level.subObjects[i].pivot, scale, !(a.flags & SUBANIM_FACE_CAMERA));
    } else {
        m = ScaleAbout(pivot, scale);
        if (turns)
            m = Turned(m, a,
                       a.axisMatrix >= 1 ? &level.owner->matrices[static_cast<size_t>(a.axisMatrix) - 1] : nullptr);
        m = math_MulFloatMatrix(m, WithoutPlace(base[a.source]));
        Move(&m, animmap_TransformPoint(parent, pivot));
    }
    for (int axis = 0; axis < 3; ++axis)
        if (a.flags & SUBANIM_SLIDE_X << axis) Move(&m, Row(base[i], axis) * (modelgpm_EvalValue(a.slide) / 65536));
    return m;
}

const Mat4* gsys_EvaluateSubObjects(const RModel& level, const Mat4* base, const Mat4* world) {
    ASSERT(level.subObjects.size() <= MODEL_SUB_OBJECTS);
    if (level.animation.empty() && !world) return base;
    size_t count = level.subObjects.size();
    std::copy_n(base, count, workspace);
    for (size_t i = 0; i < level.animation.size(); ++i) {
        workspace[i] = Animate(level, i, base);
        workspace[i].m[3][3] = base[level.animation[i].source].m[3][3];
    }
    if (!world) return workspace;
    for (size_t i = 0; i < count; ++i) {
        float visible = workspace[i].m[3][3];
        workspace[i] = math_MulFloatMatrix(workspace[i], *world);
        workspace[i].m[3][3] = visible == 0 || base[i].m[3][3] == 0 ? 0.0f : 1.0f;
    }
    return workspace;
}
