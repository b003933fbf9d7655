// Dust, spray, wakes and exhaust: particle effects at the points of a vehicle's model that its item names
// ("particlefxs" and "particlefxw1" to "particlefxw4"). Far from the camera nothing happens.
#pragma once
#include "core/math/fixed.h"
#include <cstdint>

struct VehicleDcb;

enum EmitterSet { EMITTER_DUST, EMITTER_1, EMITTER_2, EMITTER_3, EMITTER_4 };   // as in ItemDef::emitters

void veh_EmitDust(VehicleDcb* vehicle);   // one puff at each point

// Starts, moves and scales an effect at each point of the set; 0x8000 is full strength, the sign does not count, and 0
// stops them.
void veh_UpdateEmitter(VehicleDcb* vehicle, EmitterSet set, int32_t strength);

void veh_FoamUp(VehicleDcb* vehicle, FixedVec surface);   // once, where it has driven into the water

// Stops them all, until `effects_suppressed` is cleared.
void veh_KillAttachedEffects(VehicleDcb* vehicle);
