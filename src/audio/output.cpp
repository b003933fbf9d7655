#include "audio/output.h"
#include "audio/mixer/channels.h"
#include "audio/mixer/mixer.h"
#include "audio/mixer/reverb.h"
#include "audio/mixer/speakers.h"
#include "core/log/log.h"
#include "core/system.h"
#include "platform/desktop/audio.h"
#include <algorithm>
#include <utility>

static constexpr int DEFAULT_RATE = 22050;
static constexpr int LOW_OUTPUT = 3;

static bool running;

void aud_RestartWithoutDevice(const AudioSettings& settings) {
    audio_Close();
    aud_BuildPanTable(settings.speaker_mode);
    running = aud_PanTable.outputs != 0;
    if (!running) return;
    mix_Init(settings.rate);
    aud_LoadReverb();
}

void aud_Restart(const AudioSettings& settings) {
    aud_RestartWithoutDevice(settings);
    if (!running) return;
    running = audio_Open(settings.rate > 0 ? settings.rate : DEFAULT_RATE, aud_GetDeviceOutputs(), aud_FillBuffer);
    if (!running) log_Info("No sound device could be opened; the game runs without sound");
}

void aud_Shutdown() {
    aud_StopAll();
    audio_Close();
    running = false;
}

bool aud_IsRunning() { return running; }

// The device's own five have a low-frequency speaker and no centre, so ours go into its six.
int aud_GetDeviceOutputs() { return aud_PanTable.outputs == 5 ? 6 : aud_PanTable.outputs; }

// In place, and so from the last sample to the first.
static void AddSilentLowOutput(int16_t* samples, int frames) {
    const int16_t* from = samples + frames * 5;
    for (int i = frames * 6 - 1; i >= 0; --i) samples[i] = i % 6 == LOW_OUTPUT ? 0 : *--from;
}

// The device has the back centre before the back pair.
static void MoveBackCentreForward(int16_t* samples, int frames) {
    for (int16_t* frame = samples; frame < samples + frames * 7; frame += 7)
        std::rotate(frame + 4, frame + 6, frame + 7);
}

// Sound that broke off would click.
static void Fade(int16_t* samples, int frames, bool in) {
    const int outputs = aud_GetDeviceOutputs();
    for (int i = 0; i < frames * outputs; ++i) {
        int frame = i / outputs;
        samples[i] = static_cast<int16_t>(samples[i] * (in ? frame : frames - 1 - frame) / frames);
    }
}

static bool wasAwake = true;   // at the last buffer; only its thread reads this

void aud_FillBuffer(int16_t* samples, int frames) {
    bool awake = sys_IsAwake(), changes = std::exchange(wasAwake, awake) != awake;
    if (!awake && !changes) {
        std::fill_n(samples, frames * aud_GetDeviceOutputs(), 0);
        return;
    }
    int outputs = aud_PanTable.outputs;
    mix_Render(samples, static_cast<size_t>(frames * outputs) * sizeof *samples);
    if (outputs == 5) AddSilentLowOutput(samples, frames);
    if (outputs == 7) MoveBackCentreForward(samples, frames);
    if (changes) Fade(samples, frames, /*in=*/awake);
}
