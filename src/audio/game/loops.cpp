#include "audio/game/loops.h"

void snd_LoopObjectSound(DCB*, SndTrigSet*, FixedVec, int, int, uint32_t, int, const FixedVec*, int) {
    // PENDING: the table of loops and snd_UpdateLoops
}

void snd_StopObjectLoops(const DCB*) {
    // PENDING: the table of loops
}
