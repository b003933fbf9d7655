// Object poses, where things are: poses relative to a parent, and the points at which others aim and look.
#pragma once
#include "core/math/fixed.h"

struct DCB;

void dcb_LocalToWorld(FixedPose* out, const FixedPose& relative, const FixedPose& reference);
void dcb_WorldToLocal(FixedPose* out, const FixedPose& pose, const FixedPose& reference);

// The object's own scale, else its item's; 0 = none.
Fixed dcb_GetScale(const DCB* object);
void dcb_BuildMatrix(FixedMatrix* out, const DCB* object);   // from pose and scale

// An attachment stands at its point of the parent's model and looks along it; without a point it has the parent's pose.
bool dcb_IsAttachment(const DCB* object);
void dcb_PlaceAttachment(DCB* object);
// Moves what stands loose on its parent by the parent's step of this tick. Gives the turn that it took.
Angle dcb_RideParent(DCB* object);
void dcb_UpdateAttachedMatrix(DCB* object);   // places an attachment; stores the matrix and sets DCB_MATRIX_SET

// How far from its position any part of it can be: `size` alone is measured round `center_offset`.
Fixed dcb_GetReach(const DCB* object);

void dcb_GetAimPoint(FixedVec* out, const DCB* object);   // people: the chest; gunners: where they sit
bool dcb_GetCenterPoint(FixedVec* out, const DCB* object);
bool dcb_GetModelPoint(FixedVec* out, const DCB* object);   // the model's centre; false without a model
