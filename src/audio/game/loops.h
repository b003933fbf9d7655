// Looping sounds of objects: engines, rotors, automatic fire. Nobody starts or stops them: their object asks for them
// every tick, and a loop that is no longer asked for ends after its hold time.
// Safe without a device.
#pragma once
#include "core/math/fixed.h"

struct DCB;
struct SndTrigSet;

inline constexpr uint32_t LOOP_PITCH_UNCHANGED = 0x10000;
inline constexpr int LOOP_VOLUME_FULL = 0xFFFF;

// `key` tells an object's loops apart. `velocity` is in units per tick, or null; a `divisor` above 1 damps its effect
// on the pitch. A null set does nothing.
void snd_LoopObjectSound(DCB* owner, SndTrigSet* set, FixedVec position, int key, int holdTicks, uint32_t pitch,
                         int volume, const FixedVec* velocity, int divisor);
void snd_StopObjectLoops(const DCB* owner);
