#include "audio/game/sound.h"

NamedSounds snd_Named;
void (*snd_TestSpy)(SndTrigSet* set);

// Weak, so that a test can put a spy in its place until this is built.
[[gnu::weak]] SndTrigSet* snd_FindSound(std::string_view) {
    return nullptr;   // PENDING: the mission's banks
}

Fixed snd_GetRange(const SndTrigSet*) {
    return 0;   // PENDING: the ranges of a set's layers
}

int snd_Play2D(SndTrigSet* set) {
    if (set && snd_TestSpy) snd_TestSpy(set);
    return 0;   // PENDING: sndtrig_PlaySet
}

int snd_Play3D(SndTrigSet* set, FixedVec, DCB*) {
    if (set && snd_TestSpy) snd_TestSpy(set);
    return 0;   // PENDING: distance, occlusion and direction from the listener; sndtrig_PlaySet
}

int snd_Play3DAt(SndTrigSet* set, FixedVec position) { return snd_Play3D(set, position, nullptr); }

void snd_QueueDelayed(SndTrigSet*, FixedVec, int, int) {
    // PENDING: the table of delayed sounds and snd_TickDelayed
}
