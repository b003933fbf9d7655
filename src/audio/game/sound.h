// Game sounds: plays a sound set without a position, at a place in the world, or some ticks from now.
// Every play accepts a null set and a missing sound device; it then does nothing and returns 0.
// Safe without a device.
#pragma once
#include "core/math/fixed.h"
#include <string_view>

struct DCB;
struct SndTrigSet;

// The sets that the program itself asks for, looked up at the start of a mission; null when no bank has one.
// PENDING: the other named sets, and the look-up
struct NamedSounds {
    SndTrigSet* scope_magnify = nullptr;      // "GF_SCOPE"
    SndTrigSet* scope_zero = nullptr;         // "GF_SCOPE_ZERO"
    SndTrigSet* night_vision_on = nullptr;    // "NV_ON"
    SndTrigSet* night_vision_off = nullptr;   // "NV_OFF"
    SndTrigSet* no_weapon = nullptr;          // "DRY_CLAYSATCH"
};
extern NamedSounds snd_Named;

enum DelayedSoundFlag {
    DELAYED_AT_POSITION = 0,
    DELAYED_WITHOUT_POSITION = 0x2,
};

SndTrigSet* snd_FindSound(std::string_view name);   // from the first bank that has it; null when none has
Fixed snd_GetRange(const SndTrigSet* set);          // how far it is heard; 0 for no set

int snd_Play2D(SndTrigSet* set);
int snd_Play3D(SndTrigSet* set, FixedVec position, DCB* owner);
inline int snd_Play3DDelayed(SndTrigSet* set, FixedVec position, DCB* owner) {
    return snd_Play3D(set, position, owner);   // PENDING: the delay by distance
}
int snd_Play3DAt(SndTrigSet* set, FixedVec position);                              // without an owner
void snd_QueueDelayed(SndTrigSet* set, FixedVec position, int ticks, int flags);   // DelayedSoundFlag

// PENDING: goes when tests can listen to the channels. Until then it is told every set that is played at once.
extern void (*snd_TestSpy)(SndTrigSet* set);
