// Rotor wash: the air below a helicopter, which raises dust and spray, bends smoke and pushes what stands in it.
// Owns up to 127 volumes, which their aircraft create, move every tick and delete. Lengths are 16.16 metres.
// Safe without a device.
#pragma once
#include "core/math/fixed.h"
#include "worldrender/particles/handle.h"

using RotorWashHandle = int32_t;   // slot | 0x8000; 0: none

struct RotorWashVolume {
    uint16_t owner = 0xFFFF;   // a DcbHandle; 0xFFFF: the slot is free
    int32_t last_tick = 0;
    FixedVec box_min, box_max;
    FixedVec centre;            // of the rotor
    FixedMatrix matrix = {};    // the aircraft's pose
    Fixed inner_radius = 0;     // round the axis: the air goes down and out
    Fixed outer_radius = 0;     // up to here it curls back up
    Fixed margin = 0;           // of the box
    Fixed height = 0;           // how far down it reaches; 0 until the first move, and so long it does nothing
    Fixed strength = 0;         // below 1/8 it pushes nothing
    Fixed speed_fraction = 0;   // of the aircraft's top speed
    Fixed dust_level = 0;       // 0.5 is a puff a tick
    EffectHandle dust_effect;
    int dust_stock = 0;
};

void rotorwash_Reset();   // at a mission's start
RotorWashHandle rotorwash_Create(uint16_t owner, Fixed innerRadius, Fixed outerRadius, Fixed strength);   // 0: full
// Null, and nothing changes, when the volume is not this owner's.
RotorWashVolume* rotorwash_Move(RotorWashHandle handle, uint16_t owner, const FixedMatrix& pose, Fixed height,
                                Fixed strength, Fixed speedFraction);
void rotorwash_Delete(RotorWashHandle handle, uint16_t owner);
void rotorwash_Tick();   // once per world tick

// The nearest whose box holds the position; for dust that is being raised, the one that raises it.
RotorWashHandle rotorwash_FindVolume(FixedVec position);
const RotorWashVolume* rotorwash_QueryPush(FixedVec position, Fixed range);   // the nearest above it, or null
// The first that has the point within its inner radius. Falloff: 1.0 on the axis, 0 at the radius. The direction is
// away from the axis, and zero on it.
RotorWashHandle rotorwash_SampleAt(FixedVec point, Fixed* falloff, FixedVec* direction);
FixedVec rotorwash_GetBend(FixedVec foot);   // which way a tree there leans, and how far: at most 1.0
void rotorwash_Push(RotorWashHandle handle, FixedVec* position, FixedVec* velocity);
// Sets the velocity instead of adding to it. Returns how hard it pushed.
Fixed rotorwash_PushDirect(RotorWashHandle handle, FixedVec* position, FixedVec* velocity);
