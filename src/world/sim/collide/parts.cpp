#include "world/sim/collide/parts.h"
#include <algorithm>
#include "world/objects/dcb/poses.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/mission/fader.h"

const GpmModel* sim_GetShownModel(const DCB* object) {
    return object->flags & DCB_WRECK && object->husk_model ? object->husk_model : object->model;
}

const FixedMatrix& sim_GetObjectMatrix(DCB* object) {
    if (!(object->flags & DCB_MATRIX_SET)) dcb_UpdateAttachedMatrix(object);
    return object->matrix;
}

// Doors are the last parts of a model, hinged at their pivots. A second one opens the other way, as double doors do.
bool sim_GetPartPose(const DCB* object, const CModel& model, int part, FixedMatrix* pose) {
    if (object->first_fader < 0 || !object->item) return false;
    int door = part - std::max(object->item->first_door - 1, 0) + 1;
    if (door < 1 || door > object->item->door_count) return false;
    Fixed open = obj_GetDoorValue(object, door);
    if (open == 0) return false;
    auto turn = static_cast<Angle>((int64_t{open} * ANGLE_QUARTER) >> 16);
    math_EulerToFixedMatrix(pose, door & 1 ? turn : -turn, 0, 0);
    FixedVec pivot = model.objects[static_cast<size_t>(part)].pivot, turned;
    geo_RotatePoint(*pose, pivot, &turned);
    pose->t = pivot - turned;
    return true;
}
