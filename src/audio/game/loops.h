// Looping sounds of objects: engines, rotors, automatic fire. Nobody starts or stops them: their object asks for them
// every tick, and a loop that is no longer asked for ends after its hold time. Once a frame the eight loudest get the
// loop channels. They swell and fade in a tenth of a second.
// Safe without a device.
#pragma once
#include "core/math/fixed.h"

struct DCB;
struct SndTrigSet;

inline constexpr uint32_t LOOP_PITCH_UNCHANGED = 0x10000;
inline constexpr int LOOP_VOLUME_FULL = 0xFFFF;
inline constexpr int LOOP_SLOTS = 767;   // a request takes one for each layer of its set

struct LoopSoundRequest {
    DCB* owner = nullptr;   // the loop ends with an object of the pools; any other owner is only compared
    SndTrigSet* set = nullptr;
    FixedVec position;
    const FixedVec* velocity = nullptr;      // a tick, new place minus old
    uint16_t hold = 0;                       // ticks that it sounds on after this request
    uint32_t pitch = LOOP_PITCH_UNCHANGED;   // 0 stops it
    uint16_t volume = LOOP_VOLUME_FULL;      // only the high byte is heard; 0 stops it
    uint8_t divisor = 0;                     // above 1: damps what the velocity does to the pitch
    uint8_t key = 0;                         // tells an object's loops apart
};

void snd_SetObjectLoop(const LoopSoundRequest& request);   // a null set does nothing
void snd_LoopObjectSound(DCB* owner, SndTrigSet* set, FixedVec position, int key, int holdTicks, uint32_t pitch,
                         int volume, const FixedVec* velocity, int divisor);
void snd_StopObjectLoop(const DCB* owner, int key);
void snd_StopObjectLoops(const DCB* owner);
void snd_StopAllLoops();
void snd_SilenceLoops();         // until the next update
void snd_ForgetLoopChannels();   // somebody else has silenced them: the next update starts the loops again

void snd_SetLoopVolume(int volume);   // 0 to 255, of all loops
void snd_UpdateLoops(int32_t tick);   // once a frame, unless the game is paused
