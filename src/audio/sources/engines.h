// Engine sounds: turn a vehicle's speed into the pitches and volumes of its loops. Called by its movement, each tick.
// Safe without a device.
#pragma once
#include "core/math/fixed.h"

struct DCB;

// Ground vehicles and boats. Speeds are those of a tick, negative in reverse; the drive loop fades in over a sixteenth
// of `fadeSpeed`, the idle loop out over all of it. `idle`: only that is heard. All 0 stops the loops.
void snd_UpdateVehicleSounds(DCB* vehicle, Fixed speed, Fixed topSpeed, Fixed pitchOffset, Fixed fadeSpeed, bool idle,
                             Fixed trackSpeed);

// Rotor craft. `climb` is the vertical speed as a share of the type's own, 16.16.
void snd_UpdateEngine(DCB* vehicle, int32_t rotorSpeed, int32_t fullRotorSpeed, Fixed climb);

// y0 below x0, y1 above x1, a line between them. Leaves the output alone unless x0 is below x1.
void snd_Ramp(int32_t* output, int32_t x, int32_t x0, int32_t x1, int32_t y0, int32_t y1);
