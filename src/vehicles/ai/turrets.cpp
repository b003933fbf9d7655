// Guns that ride on a vehicle: other vehicles of its object set, each at a point "agun" of its model.
#include "core/text/names.h"
#include "vehicles/ai/record.h"
#include "world/models/gpm.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/dcb/poses.h"
#include <algorithm>

static FixedVec PlaceOf(const VehicleDcb& vehicle, const GpmUserpoint& point) {
    FixedMatrix matrix;
    dcb_BuildMatrix(&matrix, &vehicle);
    FixedVec place;
    math_TransformFixed(matrix, point.position, &place);
    return place;
}

static int64_t SquareDistance(FixedVec a, FixedVec b) {   // of whole 1/256 metres
    int64_t x = (int64_t{a.x} - b.x) >> 8, y = (int64_t{a.y} - b.y) >> 8, z = (int64_t{a.z} - b.z) >> 8;
    return x * x + y * y + z * z;
}

// The nearest point that no other gun has.
static const GpmUserpoint* TakePoint(const VehicleDcb& vehicle, FixedVec place) {
    const AiVehicleRecord& record = *vehicle.vehicle_ai;
    const GpmUserpoint* best = nullptr;
    int64_t nearest = INT64_MAX;
    int points = 0;
    for (const GpmUserpoint& point : vehicle.model->userpoints) {
        if (!name_Begins(point.name, "agun") || ++points > AI_POINTS_MOST) continue;
        bool taken = std::ranges::any_of(record.children, [&](const AiTurretChild& c) { return c.point == &point; });
        int64_t distance = SquareDistance(PlaceOf(vehicle, point), place);
        if (taken || distance >= nearest) continue;
        nearest = distance;
        best = &point;
    }
    return best;
}

void ai_AttachTurrets(VehicleDcb* vehicle) {
    AiVehicleRecord* record = vehicle->vehicle_ai;
    std::fill(std::begin(record->children), std::end(record->children), AiTurretChild{});
    record->child_count = 0;
    if (!vehicle->group || !vehicle->model) return;
    for (VehicleDcb& gun : dcb_Moving()) {
        bool rides = gun.item_index && &gun != vehicle && gun.group == vehicle->group;
        if (!rides || record->child_count >= AI_POINTS_MOST) continue;
        record->children[record->child_count++] = {TakePoint(*vehicle, gun.pose.position), &gun};
    }
    if (record->child_count == 0 || vehicle->move == ai_UpdateTurretChildren) return;
    record->tick_hook = vehicle->move;
    vehicle->move = ai_UpdateTurretChildren;
}

void ai_UpdateTurretChildren(DCB* object) {
    VehicleDcb* vehicle = dcb_AsVehicle(object);
    AiVehicleRecord* record = vehicle->vehicle_ai;
    if (!record) return;
    if (record->tick_hook) record->tick_hook(vehicle);
    for (AiTurretChild& child : record->children) {
        VehicleDcb* gun = child.object;
        if (!gun || !child.point) continue;
        gun->pose = vehicle->pose;
        gun->pose.position = PlaceOf(*vehicle, *child.point);
        bool isOver = gun->health < 1 || gun->flags & (DCB_DEAD | DCB_WRECK);
        gun->velocity = isOver ? FixedVec{} : vehicle->velocity;
    }
}
