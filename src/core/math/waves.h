// Periodic values from a phase: what flickers, pulses and sways is driven by these tables.
#pragma once
#include <cstdint>

enum WaveChannel {
    WAVE_SQUARE = 1,
    WAVE_SINE,
    WAVE_TRIANGLE,
    WAVE_SAW_UP,
    WAVE_SAW_DOWN,
    WAVE_NOISE,   // new on every call
    WAVE_SMOOTH_NOISE,
    WAVE_HALF_SINE,
    WAVE_SHORT_PULSE,      // half a sine over the first quarter
    WAVE_ENVELOPED_SINE,   // seven cycles that swell and fade
};

// Phase: a period is 0x10000. Only the low four bits of the channel count. 0 to 65280.
int wave_Sample(int channel, uint32_t phase);
