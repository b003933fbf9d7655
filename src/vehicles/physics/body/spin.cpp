#include "vehicles/physics/body/spin.h"
#include "core/log/assert.h"
#include "core/math/floatmath.h"
#include "game/ticks.h"
#include "vehicles/ai/effects.h"
#include "vehicles/physics/body/box.h"
#include "vehicles/physics/emitters.h"
#include "worldrender/particles/particles.h"
#include <algorithm>
#include <cstdlib>

namespace {

constexpr int32_t PUSH_KIND = 3;

FixedVec Cross(FixedVec a, FixedVec b) {
    FixedVec out;
    math_CrossFixed(&out, a, b);
    return out;
}

FixedVec UnitCross(FixedVec a, FixedVec b) { return math_Normalized(Cross(a, b)); }

// The mean of four sums of unit vectors.
FixedVec Quarter(FixedVec v) { return {v.x / 4, v.y / 4, v.z / 4}; }
FixedVec Half(FixedVec v) { return {v.x / 2, v.y / 2, v.z / 2}; }

void SetAxes(FixedMatrix* matrix, FixedVec forward, FixedVec left, FixedVec up) {
    math_SetFixedAxisX(matrix, forward);
    math_SetFixedAxisY(matrix, left);
    math_SetFixedAxisZ(matrix, up);
}

Corners Pushed(VehicleDcb* vehicle, const Corners& corners) {
    Corners moved = corners;
    for (size_t i = 0; i < 4; ++i) {
        ImpulseSlot& slot = vehicle->impulses[i];
        if (!slot.strength) continue;
        slot.direction = math_Normalized(slot.direction);
        auto along = [&](Fixed d) { return static_cast<Fixed>(int64_t{d} * slot.strength / FIXED_ONE); };
        moved[i] = moved[i] + FixedVec{along(slot.direction.x), along(slot.direction.y), along(slot.direction.z)};
    }
    return moved;
}

Mat3 RotationOf(const FixedMatrix& m) {
    Mat3 out;
    for (int i = 0; i < 3; ++i)
        for (int j = 0; j < 3; ++j) out.m[i][j] = static_cast<float>(m.r[i][j]) / MATRIX_ONE;
    return out;
}

void SetRotation(FixedMatrix* matrix, const Mat3& m) {
    for (int i = 0; i < 3; ++i)
        for (int j = 0; j < 3; ++j) matrix->r[i][j] = veh_ToInt(double{m.m[i][j]} * MATRIX_ONE);
}

}   // namespace

// --- Corners

Corners veh_GetFootprintCorners(Fixed spanU, Fixed spanV, FixedVec u, FixedVec v, FixedVec centre) {
    FixedVec a = math_Scale(u, spanU / 2), b = math_Scale(v, spanV / 2);
    return {centre + a + b, centre - a + b, centre - a - b, centre + a - b};
}

Corners veh_GetUprightCorners(const VehicleDcb* vehicle, Fixed spanU, Fixed spanV, FixedVec v, FixedVec centre) {
    FixedMatrix pose;
    math_AnglesToMatrix(&pose, vehicle->pose);
    FixedVec top = centre + math_Scale(math_GetFixedAxisZ(pose), std::abs(veh_GetBox(vehicle).Height()) / 2);
    FixedVec ahead = math_Scale(v, std::max(std::abs(spanU), std::abs(spanV)) / 2);
    return {centre + ahead, centre - ahead, top - ahead, top + ahead};
}

static bool IsCorner(int corner) { return corner >= 0 && corner < 4; }

void veh_RaiseCorner(Corners* corners, int corner, Fixed by) {
    if (IsCorner(corner)) (*corners)[static_cast<size_t>(corner)].z += by;
}

void veh_MoveMirrorCorner(Corners* corners, int corner, FixedVec by) {
    if (!IsCorner(corner)) return;
    FixedVec& moved = (*corners)[static_cast<size_t>(corner ^ 1)];
    moved = moved + by;
}

void veh_SetMirrorWheelAir(VehicleDcb* vehicle, int wheel, int32_t air) {
    if (IsCorner(wheel)) vehicle->wheel_air[wheel ^ 1] = air;
}

int veh_ReorderCorner(int corner) { return corner == 2 ? 3 : corner == 3 ? 2 : corner == 1 ? 1 : 0; }

// --- Pushes

void veh_SetImpulse(VehicleDcb* vehicle, int corner, int32_t strength, FixedVec direction) {
    ASSERT(IsCorner(corner));
    vehicle->impulses[corner] = {direction, strength, PUSH_KIND};
}

void veh_AddImpulse(VehicleDcb* vehicle, int corner, int32_t strength, FixedVec direction) {
    if (!IsCorner(corner) || vehicle->push_lock || vehicle->impulses[corner].strength >= 1) return;
    veh_SetImpulse(vehicle, corner, strength, direction);
}

void veh_ApplyImpulses(VehicleDcb* vehicle, const Corners& corners, SpinFit fit) {
    auto waits = [](const ImpulseSlot& slot) { return slot.strength != 0; };
    if (std::any_of(std::begin(vehicle->impulses), std::end(vehicle->impulses), waits))
        veh_FitSpin(vehicle, corners, fit);
    for (ImpulseSlot& slot : vehicle->impulses) slot = {};
}

void veh_FitSpin(VehicleDcb* vehicle, const Corners& corners, SpinFit fit) {
    FixedMatrix pose, fitted;
    math_EulerToFixedMatrix(&pose, vehicle->pose.yaw, vehicle->pose.pitch, vehicle->pose.roll);
    math_FixedIdentity(&fitted);
    if (fit == FIT_EDGES)
        veh_FitEdgeFrame(vehicle, corners, &fitted);
    else
        veh_FitCornerNormalFrame(vehicle, corners, &fitted);
    math_InvertFixed(pose, &pose);
    math_MulFixedMatrix(pose, fitted, &pose);
    math_MulFixedMatrix(vehicle->spin_matrix, pose, &vehicle->spin_matrix);
    vehicle->spin_quat = math_MatrixToQuat(RotationOf(vehicle->spin_matrix));
    vehicle->spin_active = true;
}

void veh_FitEdgeFrame(VehicleDcb* vehicle, const Corners& corners, FixedMatrix* matrix) {
    Corners q = Pushed(vehicle, corners);
    FixedVec ahead = math_Normalized(Half(math_Normalized(q[0] - q[1]) + math_Normalized(q[3] - q[2])));
    FixedVec above = math_Normalized(Half(math_Normalized(q[3] - q[0]) + math_Normalized(q[2] - q[1])));
    FixedVec left = UnitCross(above, ahead), up = UnitCross(ahead, left);
    SetAxes(matrix, UnitCross(left, up), left, up);
}

void veh_FitCornerNormalFrame(VehicleDcb* vehicle, const Corners& corners, FixedMatrix* matrix) {
    veh_FrameFromCorners(Pushed(vehicle, corners), matrix, /*centre=*/nullptr);
}

void veh_FrameFromCorners(const Corners& c, FixedMatrix* matrix, FixedVec* centre) {
    FixedVec left_side = math_Normalized(c[0] - c[3]), right_side = math_Normalized(c[1] - c[2]);
    FixedVec rear = math_Normalized(c[3] - c[2]), front = math_Normalized(c[0] - c[1]);
    FixedVec at3 = UnitCross(left_side, rear);   // counts twice
    FixedVec up = at3 + at3 + UnitCross(right_side, rear) + UnitCross(right_side, front);
    FixedVec forward = left_side + left_side + right_side + right_side, left = rear + rear + rear + front;
    SetAxes(matrix, math_Normalized(Quarter(forward)), math_Normalized(Quarter(left)), math_Normalized(Quarter(up)));
    if (!centre) return;
    auto mean = [](int64_t a, int64_t b) { return static_cast<Fixed>((a + b) >> 1); };
    *centre = {mean(c[0].x, c[2].x), mean(c[0].y, c[2].y), mean(mean(c[0].z, c[2].z), mean(c[1].z, c[3].z))};
}

// --- The spin

void veh_ApplySpin(VehicleDcb* vehicle, FixedMatrix* matrix) {
    if (!vehicle->spin_active) return;
    for (int32_t& air : vehicle->wheel_air) air = 0;
    FixedVec position = math_GetFixedTranslation(*matrix);
    math_MulFixedMatrix(*matrix, vehicle->spin_matrix, matrix);
    math_SetFixedTranslation(matrix, position);
    if (vehicle->spin_ticks > 0) {
        int64_t passed = int64_t{game_WorldTicks} - vehicle->spin_start_tick;
        float t = static_cast<float>(passed) / static_cast<float>(vehicle->spin_ticks);
        if (t >= 1)
            veh_ResetPhysicsState(vehicle);
        else
            SetRotation(&vehicle->spin_matrix, math_QuatToMatrix(math_QuatSlerp(vehicle->spin_quat, {0, 0, 0, 1}, t)));
    }
    SetAxes(matrix, math_Normalized(math_GetFixedAxisX(*matrix)), math_Normalized(math_GetFixedAxisY(*matrix)),
            math_Normalized(math_GetFixedAxisZ(*matrix)));
}

void veh_ClearSpinDecay(VehicleDcb* vehicle) { vehicle->spin_start_tick = vehicle->spin_ticks = 0; }

void veh_SetSpinFromPose(VehicleDcb* vehicle, int ticks) {
    FixedMatrix pose;
    math_AnglesToMatrix(&pose, vehicle->pose);
    math_InvertFixed(pose, &pose);
    vehicle->spin_quat = math_MatrixToQuat(RotationOf(pose));
    vehicle->spin_start_tick = game_WorldTicks;
    vehicle->spin_ticks = ticks;
}

// --- The right way up, and on its roof

static void SetAbove(VehicleDcb* vehicle, FixedMatrix* matrix, Fixed above) {
    math_AnglesToMatrix(matrix, vehicle->pose);
    FixedVec forward = math_Normalized(math_GetFixedAxisX(*matrix));
    FixedVec left = UnitCross({0, 0, above}, forward);
    SetAxes(matrix, forward, left, UnitCross(forward, left));
    math_MatrixToAngles(&vehicle->pose, *matrix);
    vehicle->overturned = vehicle->body_contact = false;
    ptl_StopEffectIfAny(vehicle->fire_effect);
    vehicle->fire_effect = {};
}

void veh_SetUpright(VehicleDcb* vehicle, FixedMatrix* matrix) {
    SetAbove(vehicle, matrix, FIXED_ONE);
    vehicle->wrecked = false;
    veh_ResetPhysicsState(vehicle);
}

void veh_Capsize(VehicleDcb* vehicle, FixedMatrix* matrix) {
    SetAbove(vehicle, matrix, -FIXED_ONE);
    vehicle->wrecked = true;
    vehicle->fire_effect =
        ptl_SpawnStockEffect(vehicle, /*direction=*/nullptr, vehicle->pose.position, veh_Effects.smoke);
    veh_KillAttachedEffects(vehicle);
}

bool veh_SamePose(const FixedPose& a, const FixedPose& b) {
    return a.position.x == b.position.x && a.position.y == b.position.y && a.yaw == b.yaw && a.pitch == b.pitch &&
           a.roll == b.roll;
}
