#include "world/objects/dcb/poses.h"
#include "core/log/assert.h"
#include "world/models/models.h"
#include "world/objects/dcb/persondcb.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include <algorithm>

void dcb_LocalToWorld(FixedPose* out, const FixedPose& relative, const FixedPose& reference) {
    FixedMatrix own, base, world;
    math_AnglesToMatrix(&own, relative);
    math_AnglesToMatrix(&base, reference);
    math_MulFixedMatrix(base, own, &world);
    FixedPose pose;
    math_MatrixToAngles(&pose, world);
    math_TransformFixed(base, relative.position, &pose.position);
    *out = pose;
}

void dcb_WorldToLocal(FixedPose* out, const FixedPose& pose, const FixedPose& reference) {
    FixedMatrix own, base, inverse, local;
    math_AnglesToMatrix(&own, pose);
    math_AnglesToMatrix(&base, reference);
    math_InvertFixed(base, &inverse);
    FixedPose result;
    geo_TransformPoint(inverse, pose.position, &result.position);
    inverse.t = own.t = {};
    math_MulFixedMatrix(inverse, own, &local);
    math_MatrixToAngles(&result, local);
    *out = result;
}

Fixed dcb_GetScale(const DCB* object) {
    if (object->scale) return object->scale;
    return object->item ? object->item->scale : 0;
}

void dcb_BuildMatrix(FixedMatrix* out, const DCB* object) {
    if (Fixed scale = dcb_GetScale(object))
        math_AnglesToMatrixScaled(out, object->pose, scale);
    else
        math_AnglesToMatrix(out, object->pose);
}

bool dcb_IsAttachment(const DCB* object) { return object->attachment && object->parent && object->parent->item; }

void dcb_PlaceAttachment(DCB* object) {
    ASSERT(dcb_IsAttachment(object));
    const DCB* parent = object->parent;
    object->pose = parent->pose;
    int number = parent->item->attachments[object->attachment - 1].point_number;
    const GpmUserpoint* point = modelgpm_GetUserpoint(parent->model, number);
    if (!point) return;
    Angle turn = math_FixedAtan2(point->orientation.y, point->orientation.x);
    if (turn) dcb_LocalToWorld(&object->pose, {.position = {}, .yaw = turn}, parent->pose);
    FixedMatrix matrix;
    dcb_BuildMatrix(&matrix, parent);
    math_TransformFixed(matrix, point->position, &object->pose.position);
}

Angle dcb_RideParent(DCB* object) {
    const DCB* parent = object->parent;
    if (!parent || dcb_PoolOf(parent) != POOL_MOVING || parent->pose == parent->previous) return 0;
    FixedMatrix before, now;
    math_AnglesToMatrix(&before, parent->previous);
    math_InvertFixed(before, &before);
    math_AnglesToMatrix(&now, parent->pose);
    FixedVec onParent;
    geo_TransformPoint(before, object->pose.position, &onParent);
    math_TransformFixed(now, onParent, &object->pose.position);
    Angle turn = parent->pose.yaw - parent->previous.yaw;
    object->pose.yaw += turn;
    return turn;
}

void dcb_UpdateAttachedMatrix(DCB* object) {
    if (dcb_IsAttachment(object)) dcb_PlaceAttachment(object);
    dcb_BuildMatrix(&object->matrix, object);
    object->flags |= DCB_MATRIX_SET;
}

Fixed dcb_GetReach(const DCB* object) {
    int64_t reach = int64_t{math_Length(object->center_offset)} + std::max(object->size, object->bounds_radius);
    return static_cast<Fixed>(std::min<int64_t>(reach, 0x40000000));
}

bool dcb_GetCenterPoint(FixedVec* out, const DCB* object) {
    if (!object->item_index) return false;
    FixedMatrix matrix;
    math_AnglesToMatrix(&matrix, object->pose);   // the offset is scaled already
    math_TransformFixed(matrix, object->center_offset, out);
    return true;
}

bool dcb_GetModelPoint(FixedVec* out, const DCB* object) { return object->model && dcb_GetCenterPoint(out, object); }

void dcb_GetAimPoint(FixedVec* out, const DCB* object) {
    const PersonDcb* person = dcb_AsPerson(object);
    if (!person) {
        if (!dcb_GetCenterPoint(out, object)) *out = object->pose.position;
        return;
    }
    *out = person->pose.position;
    const VehicleDcb* gun = dcb_AsVehicle(person->mounted_on);
    const GpmUserpoint* seat = gun ? modelgpm_GetUserpoint(gun->model, gun->operator_point) : nullptr;
    if (person->mount_kind == MOUNT_GUNNER && seat) {
        FixedMatrix matrix;
        dcb_BuildMatrix(&matrix, gun);
        math_TransformFixed(matrix, seat->position, out);
    }
    out->z += person->eye_offset.z / 4 * 3;   // the chest
}
