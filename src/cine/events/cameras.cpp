#include "cine/events/cameras.h"
#include "cine/player.h"
#include "cine/views.h"
#include "core/math/floatmath.h"
#include "core/math/waves.h"
#include "game/state.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/dcb/poses.h"
#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <numbers>

// --- Attachments

static const DCB* FindObject(int ssn) { return ssn ? dcb_FindBySsn(ssn) : nullptr; }

static FixedMatrix MatrixOf(const DCB& object) {
    FixedMatrix matrix = object.matrix;
    if (!(object.flags & DCB_MATRIX_SET)) math_AnglesToMatrix(&matrix, object.pose);
    return matrix;
}

static void AttachPosition(FixedPose* pose, const CineAttachment& a) {
    const DCB* object = a.position_type == CINE_POSITION_SET ? nullptr : FindObject(a.position_ssn);
    if (!object) return;
    if (a.position_type == CINE_POSITION_RELATIVE) {
        pose->position = object->pose.position + a.offset;
        return;
    }
    math_TransformFixed(MatrixOf(*object), {-a.offset.x, -a.offset.y, a.offset.z}, &pose->position);
}

// A slow sway about the base; the three angles are at different places of the same wave.
static CineAngles Shake(const CineAttachment& a) {
    auto swing = [](Angle base, Angle most, int lag) {
        int wave = wave_Sample(WAVE_SMOOTH_NOISE, static_cast<uint32_t>((cine_Player.tick + lag) % 65535));
        return base + static_cast<Angle>(int64_t{most} * (wave - 32768) / 32768);
    };
    return {swing(a.base.yaw, a.angle_offset.yaw, 0), swing(a.base.pitch, a.angle_offset.pitch, 20000),
            swing(a.base.roll, a.angle_offset.roll, 40000)};
}

static CineAngles LookAt(FixedVec target, FixedVec from, const CineAngles& offset) {
    FixedVec d = target - from;
    Angle yaw = offset.yaw + math_FixedAtan2(d.y, d.x);
    Fixed ahead = math_Mul22(d.x, math_Cos(yaw)) + math_Mul22(d.y, math_Sin(yaw));
    return {yaw, offset.pitch + math_FixedAtan2(d.z, ahead), offset.roll};
}

static CineAngles LinkTo(const FixedPose& object, const CineAngles& offset) {
    return {object.yaw + offset.yaw, object.pitch + offset.pitch, object.roll + offset.roll};
}

static void AttachAngles(FixedPose* pose, const CineAttachment& a, FixedVec camera) {
    const DCB* object = a.angle_type == CINE_ANGLE_SET ? nullptr : FindObject(a.angle_ssn);
    if (!object) return;
    CineAngles now = a.angle_type == CINE_ANGLE_SHAKY    ? Shake(a)
                     : a.angle_type == CINE_ANGLE_TARGET ? LookAt(object->pose.position, camera, a.angle_offset)
                                                         : LinkTo(object->pose, a.angle_offset);
    *pose = {pose->position, now.yaw, now.pitch, now.roll};
}

void cine_ResolveAttachment(FixedPose* pose, const CineAttachment& attachment, FixedVec camera) {
    AttachPosition(pose, attachment);
    AttachAngles(pose, attachment, camera);
}

bool cine_AttachPositionAt(CineAttachment* attachment, const FixedPose& camera) {
    const DCB* object = FindObject(attachment->position_ssn);
    if (!object) return false;
    attachment->offset = camera.position - object->pose.position;
    if (attachment->position_type == CINE_POSITION_ATTACHED) {
        FixedMatrix inverse;
        FixedVec inside;
        math_InvertFixed(MatrixOf(*object), &inverse);
        geo_TransformPoint(inverse, camera.position, &inside);
        attachment->offset = {-inside.x, -inside.y, inside.z};
    }
    return true;
}

// The heading first: how high a target lies ahead depends on it.
bool cine_AttachAnglesAt(CineAttachment* attachment, const FixedPose& camera) {
    if (!FindObject(attachment->angle_ssn)) return false;
    attachment->angle_offset = {};
    FixedPose without = camera;
    AttachAngles(&without, *attachment, camera.position);
    attachment->angle_offset.yaw = camera.yaw - without.yaw;
    AttachAngles(&without, *attachment, camera.position);
    attachment->angle_offset.pitch = camera.pitch - without.pitch;
    attachment->angle_offset.roll = camera.roll - without.roll;
    return true;
}

// --- The way from one pose to the other

static double Ease(int curve, double progress) {
    using std::numbers::pi;
    switch (curve) {
    case CINE_EASE_IN:
        return 1 - std::cos(progress * pi / 2);
    case CINE_EASE_OUT:
        return std::sin(progress * pi / 2);
    case CINE_S_CURVE:
        return (std::cos(progress * pi + pi) + 1) / 2;
    default:
        return progress;
    }
}

int32_t cine_Between(int32_t from, int32_t to, double part) {
    return static_cast<int32_t>(from + static_cast<int64_t>((double(to) - from) * part));
}

FixedVec cine_Between(FixedVec from, FixedVec to, double part) {
    return {cine_Between(from.x, to.x, part), cine_Between(from.y, to.y, part), cine_Between(from.z, to.z, part)};
}

static Quat ToQuat(const FixedPose& pose) {
    return math_MatrixToQuat(math_DegreesToFloatMatrix(static_cast<float>(cine_ToDegrees(pose.yaw)),
                                                       static_cast<float>(cine_ToDegrees(pose.pitch)),
                                                       static_cast<float>(cine_ToDegrees(pose.roll))));
}

static void TurnBetween(FixedPose* out, const FixedPose& a, const FixedPose& b, double part) {
    float yaw, pitch, roll;
    Quat q = math_QuatSlerp(ToQuat(a), ToQuat(b), static_cast<float>(part));
    math_FloatMatrixToDegrees(math_QuatToMatrix(q), &yaw, &pitch, &roll);
    out->yaw = cine_FromDegrees(yaw);
    out->pitch = cine_FromDegrees(pitch);
    out->roll = cine_FromDegrees(roll);
}

double cine_ToDegrees(Angle angle) {
    double degrees = angle * 360.0 / 4294967296.0;
    return angle < 0 ? degrees + 360 : degrees;
}

Angle cine_FromDegrees(double degrees) {
    return static_cast<Angle>(static_cast<int64_t>(std::fmod(degrees, 360) * 11930465.0));
}

CineEventCamera::CineEventCamera(int startTick, int ticks, const CineCameraMove& way, uint32_t eventFlags)
    : CineEvent(startTick, ticks, eventFlags), move(way), current(way.from), from_(way.from), to_(way.to) {}

void CineEventCamera::Begin() {
    from_ = move.from;
    to_ = move.to;
}

// A camera that begins where another one has ended goes on; anything farther is a cut, and nothing is drawn between.
static bool IsCut(const FixedPose& before, const FixedPose& now) {
    constexpr Fixed STEP = FIXED_ONE;
    constexpr Angle TURN = ANGLE_QUARTER / 18;   // five degrees
    FixedVec d = now.position - before.position;
    return std::abs(d.x) > STEP || std::abs(d.y) > STEP || std::abs(d.z) > STEP ||
           std::abs(int64_t{now.yaw - before.yaw}) > TURN || std::abs(int64_t{now.pitch - before.pitch}) > TURN;
}

void CineEventCamera::Update() {
    double part = Ease(move.curve, progress);
    // Twice: it looks at a target from where it is by now, and that depends on both ends.
    for (int pass = 0; pass < 2; ++pass) {
        cine_ResolveAttachment(&from_, move.from_attachment, current.position);
        cine_ResolveAttachment(&to_, move.to_attachment, current.position);
        current.position = cine_Between(from_.position, to_.position, part);
    }
    TurnBetween(&current, from_, to_, part);

    CineCamera& camera = cine_Player.cameras[move.camera & (CINE_CAMERAS - 1)];
    camera.pose = current;
    if (cine_Player.tick == start && IsCut(camera.before, current)) camera.before = current;
}

void CineEventMoveCamera::Begin() {
    CineEventCamera::Begin();
    cine_RefreshCameraFov();
}

CineEventCacheCamera::CineEventCacheCamera(int startTick, int ticks, const CineCameraMove& way, uint32_t eventFlags)
    : CineEventCamera(std::max(startTick, 0), ticks + std::min(startTick, 0), way, eventFlags),
      lost_(std::max(-startTick, 0)) {
    system_made = true;
}

// The one that the editor stands in, else the first. An edited start may be out of the list's order.
static Fixed FovOf(int camera) {
    const CineEventMoveCamera* found = nullptr;
    auto isNearer = [&found](int start) {
        int tick = cine_Player.editor_tick;
        return start <= tick && (found->start > tick || start >= found->start);
    };
    for (const CineEvent* e = cine_Player.head; e; e = e->next) {
        if (e->GetTypeId() != CINE_MOVE_CAMERA) continue;
        auto* move = static_cast<const CineEventMoveCamera*>(e);
        if (move->move.camera == camera && (!found || isNearer(e->start))) found = move;
    }
    return found ? found->move.fov : CINE_FOV;
}

void cine_RefreshCameraFov() {
    cine_Player.fov = FovOf(cine_Player.primary);
    cine_Player.pip_fov = FovOf(cine_Player.pip);
}

void CineEventMoveCamera::DrawPreview() { cine_DrawCameraPreview(from_.position, to_.position, current); }

// --- From one camera to another

static constexpr float SLOWER = 1.66f;   // two views take so much longer

CineEventEditFade::CineEventEditFade(int startTick, int ticks, int firstCamera, int secondCamera, uint32_t eventFlags)
    : CineEvent(startTick, ticks, eventFlags), first(firstCamera), second(secondCamera) {}

void CineEventEditFade::Begin() {
    seen_progress_ = progress;
    if (cine_Player.playing) state_ScaleFrameTime(SLOWER);
}

void CineEventEditFade::Update() {
    CinePlayer& p = cine_Player;
    bool before = progress < 0.5f;
    p.primary = before ? first : second;
    p.pip = before ? second : first;
    p.pip_active = true;
    p.pip_coming = before;
    p.pip_fraction = before ? progress : 1 - progress;
    if (!before && seen_progress_ < 0.5f) cine_RefreshCameraFov();
    seen_progress_ = progress;
}

void CineEventEditFade::End() {
    cine_Player.primary = second;
    cine_Player.pip_active = false;
    if (cine_Player.playing) state_ScaleFrameTime(1 / SLOWER);
}

void CineEventEditFade::Draw() {
    if (cine_Player.pip_active && !cine_Player.editing) cine_DrawSecondView(cine_Player.pip_fraction);
}
