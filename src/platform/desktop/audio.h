// The sound device: it asks for 16-bit frames, from a thread of its own.
#pragma once
#include <cstdint>

// Fills `frames` frames of interleaved samples. Must not wait for the main thread.
using AudioOutput = void (*)(int16_t* samples, int frames);

// Opens the default device, closing the one before. The system converts when the device wants another rate or
// fewer speakers. Order of the speakers: 2 front left, right; 4 front, back; 5 front, low frequency, back; 6 front,
// centre, low frequency, back; 7 front, centre, low frequency, back centre, sides; 8 front, centre, low frequency,
// back, sides.
bool audio_Open(int rate, int channels, AudioOutput output);
void audio_Close();   // waits for a running call

// For each tick: opens a device that was lost anew (a headset was pulled out, the sound server restarted), once a
// second until that works. Meanwhile it asks for the frames itself, so that speech ends in its time.
void audio_ReopenIfLost();
