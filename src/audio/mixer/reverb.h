// Reverb presets, from "reverb.def". The player's surroundings choose one, the mixer latches it and the sound's debug
// page shows it, but no stage applies it: reverb is not heard.
// Safe without a device.
#pragma once
#include <cstdint>
#include <string>
#include <string_view>

inline constexpr int REVERB_PRESETS = 20;

// Gains are 0 to 65535; delays are frames at 22,050 Hz, negative.
struct ReverbPreset {
    uint16_t gains_c[2] = {8192, 8192};
    uint16_t gains_b[2] = {4096, 6144};
    int32_t delay_b = -2816;
    int32_t delay_a = -3960;
    uint16_t gains_a[2] = {};
    uint16_t extensions[2] = {};   // the second bytes of the numbers that gave gains_a
};

void aud_LoadReverb();                               // from disk; without the file the presets stay
void mix_LoadReverb(std::string_view text);          // a malformed text gives a line in the log
std::string mix_ReadReverb(std::string_view text);   // its work: the message for the first fault, or ""

int aud_SetReverbPreset(int index);   // any thread; gives it back
int aud_GetReverbPreset();
ReverbPreset mix_GetActiveReverb();   // the built-in values for an index that there is not
