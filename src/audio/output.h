// Sound output: opens the device and feeds it from the mixer. The way of a sound, folder by folder:
//
//   sources/ voices/   engines, steps, speech and radio ask ...
//   game/              ... the sound layer, which knows the listener, for a set of ...
//   banks/             ... a bank, whose layers choose samples and start them on ...
//   mixer/             ... the channels, which the device's thread mixes.
//   music/             streams blocks from disk to two of the channels, as a script chooses.
//   mission/           what the game loop calls.
// Safe without a device.
#pragma once
#include <cstdint>

struct AudioSettings {
    int speaker_mode = 2;   // 2 and 3 stereo, 4 to 8 so many speakers
    int rate = 44100;       // frames a second; 0 counts as 22,050
};

// Closes the device, sets the mixer up anew, which silences every channel, and opens the device. With an unknown
// speaker mode or without a device the game goes on in silence.
void aud_Restart(const AudioSettings& settings);
// The same for who takes the frames themselves, with mix_Render.
void aud_RestartWithoutDevice(const AudioSettings& settings);
void aud_Shutdown();
bool aud_IsRunning();

// What the device's thread calls. Without the focus it fades into silence, and the channels wait.
void aud_FillBuffer(int16_t* samples, int frames);
int aud_GetDeviceOutputs();   // samples in each of its frames
