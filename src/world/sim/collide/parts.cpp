#include "world/sim/collide/parts.h"
#include "world/models/models.h"
#include "world/objects/dcb/husks.h"
#include "world/objects/dcb/poses.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/mission/fader.h"
#include <algorithm>
#include <cstdlib>

const GpmModel* sim_GetShownModel(const DCB* object) {
    const GpmModel* husk = dcb_GetHusks(object).current;
    return husk ? husk : object->model;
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

bool sim_GetUserpointWorld(DCB* object, const char* name, int number, FixedVec* out) {
    const GpmModel* model = sim_GetShownModel(object);
    if (name && name[0]) number = modelgpm_FindUserpointNumber(model, name);
    const GpmUserpoint* point = modelgpm_GetUserpoint(model, number);
    if (!point) return false;
    math_TransformFixed(sim_GetObjectMatrix(object), point->position, out);
    return true;
}

// Seen along the axis that the face looks along most, so that it is never seen from its edge.
bool geo_PointInPolygon(FixedVec point, const CFace& face, const std::vector<CVertex>& vertices, const CObject& part) {
    int64_t corner[3][3], at[3] = {point.x, point.y, point.z};
    for (int i = 0; i < 3; ++i) {
        const CVertex& v = vertices[static_cast<size_t>(part.firstVertex + face.vertex[i])];
        corner[i][0] = v.x * 256;
        corner[i][1] = v.y * 256;
        corner[i][2] = v.z * 256;
    }
    // Twice the area of the triangle a, b, c in the plane of two axes.
    auto area = [](const int64_t* a, const int64_t* b, const int64_t* c, int u, int v) {
        return (b[u] - a[u]) * (c[v] - a[v]) - (b[v] - a[v]) * (c[u] - a[u]);
    };
    int u = 0, v = 1;
    for (int axis : {0, 1}) {
        int other = (axis + 1) % 3, third = (axis + 2) % 3;
        if (std::abs(area(corner[0], corner[1], corner[2], other, third)) >
            std::abs(area(corner[0], corner[1], corner[2], u, v))) {
            u = other;
            v = third;
        }
    }
    int64_t whole = area(corner[0], corner[1], corner[2], u, v);
    for (int i = 0; i < 3; ++i) {
        int64_t side = area(corner[i], corner[(i + 1) % 3], at, u, v);
        if (whole == 0 || (whole > 0 ? side < 0 : side > 0)) return false;
    }
    return true;
}

FixedBox sim_BoxOf(FixedVec a, FixedVec b) {
    return {{std::min(a.x, b.x), std::min(a.y, b.y), std::min(a.z, b.z)},
            {std::max(a.x, b.x), std::max(a.y, b.y), std::max(a.z, b.z)}};
}
