// Playing a set: chooses a member of each layer that suits the view, gives it its pitch and its volume at that
// distance, and starts it on a channel of the pool.
// Owns a random generator of its own, so that what is heard never changes what happens. Main thread only.
// Safe without a device.
#pragma once
#include "audio/banks/bank.h"
#include "audio/mixer/channels.h"
#include "core/math/fixed.h"

struct SndTrigPlayParams {
    uint32_t pitch = PITCH_UNCHANGED;   // 0 means the same
    int direction = DIRECTION_AHEAD;
    int volume = 255;
    Fixed distance = 0;
    AudioKey key = nullptr;
};

uint32_t sndtrig_SetConditions(uint32_t bits);   // LayerFlag: which views' layers play. Gives those before
void sndtrig_SetUnderWater(bool on);             // the listener is: every distance gain is halved

uint32_t sndtrig_Random(uint32_t count);   // 0 to count - 1

// Falls with the square of what is left of the range, to 0 at its end; `spread` caps the volume. Distance and range in
// the same unit. The volume is in bits 8 and up of the result, the spread in its low byte.
int sndtrig_DistanceGain(int32_t distance, int32_t range, int volume, int spread);
constexpr int sndtrig_GainVolume(int gain) { return gain >> 8; }
constexpr int sndtrig_GainSpread(int gain) { return gain & 255; }

int sndtrig_PlaySet(SndTrigSet* set, const SndTrigPlayParams& params);   // 8; 0 for a null set
int sndtrig_PlayByName(std::string_view name, const SndTrigPlayParams& params, SndTrigBank* bank);

// Choose without playing, from the first layer that suits. Null leaves the outputs alone.
AudioSample* sndtrig_PickEntry(SndTrigSet* set, uint32_t* pitch, int* volume, Fixed* range);
SndTrigEntry* sndtrig_PickSample(SndTrigSet* set, int* volume, Fixed* range);   // loads nothing

int sndtrig_LoadSetSamples(SndTrigSet* set);                                // all of them; 0 for a null set
bool sndtrig_HasSample(const SndTrigSet* set, const AudioSample* sample);   // a loaded one; never in a null set
