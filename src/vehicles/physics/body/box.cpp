#include "vehicles/physics/body/box.h"
#include "world/models/gpm.h"
#include "world/objects/dcb/poses.h"
#include "world/objects/dcb/vehicledcb.h"

static bool HasArea(const FixedBox& box) { return box.min.x < box.max.x && box.min.y < box.max.y; }

bool veh_HasWheelBox(const VehicleDcb* vehicle) {
    return vehicle->model && HasArea(vehicle->model->collision.baseFootprint);
}

VehicleBox veh_GetBox(const VehicleDcb* vehicle) {
    if (!vehicle->model) return {};
    const CModel& model = vehicle->model->collision;
    const FixedBox& all = model.bounds;
    const FixedBox& body = HasArea(model.lowerFootprint) ? model.lowerFootprint : all;
    const FixedBox& base = HasArea(model.baseFootprint) ? model.baseFootprint : all;
    Fixed scale = dcb_GetScale(vehicle);
    auto at = [scale](Fixed v) { return scale ? math_Mul(v, scale) : v; };
    return {.rear = at(body.min.x),
            .front = at(body.max.x),
            .right = at(body.min.y),
            .left = at(body.max.y),
            .bottom = at(all.min.z),
            .top = at(all.max.z),
            .wheel_rear = at(base.min.x),
            .wheel_front = at(base.max.x),
            .wheel_right = at(base.min.y),
            .wheel_left = at(base.max.y)};
}
