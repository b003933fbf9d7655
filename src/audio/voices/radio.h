// The radio: one voice at a time on its own channel, which follows its speaker. The mixer meters that channel
// (mix_GetVoiceLevel).
// Safe without a device.
// The game itself does not call radio_PlayFile.
#pragma once
#include "audio/mixer/channels.h"
#include "core/math/fixed.h"
#include <string_view>

struct DCB;
struct SndTrigSet;

struct RadioState {
    AudioHandle handle = 0;   // 0: no voice plays
    DCB* speaker = nullptr;
    DCB* addressee = nullptr;            // whom it is meant for; all hear it alike
    AudioSample* own_sample = nullptr;   // loaded from a file, and the radio's to free; null for a bank's
    uint32_t pitch = PITCH_UNCHANGED;
    int volume = 0;
    Fixed range = 0;
};
extern RadioState radio_State;

int radio_PlaySet(SndTrigSet* set, DCB* speaker);      // 0: another voice plays, and this one as a plain 3D sound
int radio_PlayFile(SndTrigSet* set, DCB* addressee);   // spoken by the local player; 0: another voice plays
// What missions play, in place of the voice that plays. Null: it cannot be loaded. It stays the radio's.
const AudioSample* radio_PlayOwnFile(std::string_view fileName, DCB* speaker, DCB* addressee = nullptr,
                                     Fixed range = 0);

float radio_GetLoudness(const DCB* person);   // of their voice, while it plays: 1.0 at a loud word

void radio_Update();   // once a frame
void radio_Reset();    // stops the voice and frees its sample
