// How a vehicle is knocked about. A tumble, a shot or a hit pushes corners of its footprint; the body is fitted to the
// pushed corners, and the difference is its spin, which turns the body beyond its pose until it has decayed.
//
// Corners are numbered like the wheels: 0 front-left, 1 front-right, 2 rear-right, 3 rear-left. Each has one slot in
// VehicleDcb::impulses. The spin is stored back into the pose every tick, so that it acts as a rate.
// The game itself does not call veh_MoveMirrorCorner, veh_SetMirrorWheelAir, veh_ReorderCorner and veh_SetSpinFromPose.
#pragma once
#include "vehicles/physics/state.h"
#include <array>

using Corners = std::array<FixedVec, 4>;

// The axes are unit vectors, the spans whole lengths. `u` and `v` are the left and the forward axis as a rule.
Corners veh_GetFootprintCorners(Fixed spanU, Fixed spanV, FixedVec u, FixedVec v, FixedVec centre);
// Of a body that stands on edge: 0 in front, 1 behind, 2 and 3 above them.
Corners veh_GetUprightCorners(const VehicleDcb* vehicle, Fixed spanU, Fixed spanV, FixedVec v, FixedVec centre);

void veh_RaiseCorner(Corners* corners, int corner, Fixed by);   // there are 0 to 3; others stay as they are

// By the number that a corner or a wheel has on the other side of the vehicle: 0 and 1 change places, 2 and 3 too.
void veh_MoveMirrorCorner(Corners* corners, int corner, FixedVec by);
void veh_SetMirrorWheelAir(VehicleDcb* vehicle, int wheel, int32_t air);
// From the order in which one reads them (front-left, front-right, rear-left, rear-right), and back.
int veh_ReorderCorner(int corner);

enum SpinFit {
    FIT_NORMALS,   // for flat corners
    FIT_EDGES,     // for upright ones
};

// The first push of a tick on a corner wins; a tilt (tilt.h) locks them all.
void veh_AddImpulse(VehicleDcb* vehicle, int corner, int32_t strength, FixedVec direction);
void veh_SetImpulse(VehicleDcb* vehicle, int corner, int32_t strength, FixedVec direction);   // in any case
// Turns the waiting pushes into spin, and empties the slots.
void veh_ApplyImpulses(VehicleDcb* vehicle, const Corners& corners, SpinFit fit = FIT_NORMALS);
void veh_FitSpin(VehicleDcb* vehicle, const Corners& corners, SpinFit fit);
void veh_FitEdgeFrame(VehicleDcb* vehicle, const Corners& corners, FixedMatrix* matrix);
void veh_FitCornerNormalFrame(VehicleDcb* vehicle, const Corners& corners, FixedMatrix* matrix);

void veh_ApplySpin(VehicleDcb* vehicle, FixedMatrix* matrix);   // and lets it decay
void veh_ClearSpinDecay(VehicleDcb* vehicle);                   // it stays until it is reset
void veh_SetSpinFromPose(VehicleDcb* vehicle, int ticks);       // decays from the turn that undoes the pose

// The body that stands on four corners; `centre` may be null.
void veh_FrameFromCorners(const Corners& corners, FixedMatrix* matrix, FixedVec* centre);

// Both keep the heading, store the angles in the pose and give the body's matrix.
void veh_SetUpright(VehicleDcb* vehicle, FixedMatrix* matrix);
void veh_Capsize(VehicleDcb* vehicle, FixedMatrix* matrix);   // onto its roof, as a burning wreck

bool veh_SamePose(const FixedPose& a, const FixedPose& b);   // but for the height
