// The mixer: turns the channels into interleaved 16-bit frames, on the device's thread.
//
// Each channel steps through its sample, averages four taps, and is added with its gains to eight speaker lanes and
// four effect sends. A moving average of 256 frames then splits every lane: the speakers get the high bands, and the
// low band of the low-frequency lane alone. So bass has no direction, and all output is 128 frames late. The sends
// reach no output.
// Safe without a device.
#pragma once
#include "audio/mixer/channels.h"
#include <cstddef>

void mix_Init(int rate);   // for the speakers of the pan table; silences every channel. Rate 0 counts as 22,050
// Who listens, by the key of their own sounds. While the radio or a dialogue speaks to them, everything else is up to
// 6 dB softer, and their own gun 3 dB; a quarter of a second later it is as before. Null, as after mix_Init: never.
void mix_SetListener(AudioKey listener);
size_t mix_Render(void* destination, size_t bytes);   // as many whole frames as fit; the bytes written

// How loud the radio channel is, 0 to 1023: its speaker nods to the smooth one. Any thread, like the peaks.
int mix_GetVoiceLevel();
int mix_GetSmoothVoiceLevel();

// The greatest low band of late, 0 to 32767: of the eight speaker lanes, then of the four sends.
inline constexpr int PEAK_LANES = 12;
int mix_GetLanePeak(int lane);
