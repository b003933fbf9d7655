#include "vehicles/physics/state.h"
#include "game/ticks.h"
#include "vehicles/physics/body/spin.h"
#include "world/objects/items/itemdef.h"
#include <algorithm>

int32_t veh_ToInt(double value) { return static_cast<int32_t>(std::clamp<double>(value, INT32_MIN, INT32_MAX)); }

Fixed veh_GetSuspRest(const ItemDef& item) { return veh_ToInt((100 - item.spring_comp) * 0xFFFF * double{0.01f}); }

void veh_ClearMotionState(VehicleDcb* vehicle) { math_FixedIdentity(&vehicle->spin_matrix); }

void veh_ResetPhysicsState(VehicleDcb* vehicle) {
    veh_ClearMotionState(vehicle);
    math_ClearQuat(&vehicle->spin_quat);
    vehicle->spin_active = false;
    veh_ClearSpinDecay(vehicle);
    vehicle->push_lock = false;
}

void veh_MarkMoved(DCB* object) {
    object->flags |= DCB_MOVED;
    object->moved_tick = game_WorldTicks;
}
