#include "vehicles/physics/emitters.h"

// PENDING: all of it
void veh_EmitDust(VehicleDcb*) {}
void veh_UpdateEmitter(VehicleDcb*, EmitterSet, int32_t) {}
void veh_KillAttachedEffects(VehicleDcb*) {}
