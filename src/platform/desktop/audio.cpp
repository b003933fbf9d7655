#include "platform/desktop/audio.h"
#include <SDL.h>
#include <algorithm>
#include <chrono>
#include <cstdlib>
#include <future>

static constexpr uint64_t RETRY_MS = 1000;
static constexpr int BLOCK = 1024;   // frames

static struct {
    SDL_AudioDeviceID device = 0;   // 0: none, or it was lost
    AudioOutput output = nullptr;   // null: closed
    int rate = 0, channels = 0;
    // While it is lost. SDL takes a tenth of a second for a try, which would be seen.
    std::future<SDL_AudioDeviceID> attempt;
    uint64_t next_try = 0, taken = 0;   // milliseconds
} sound;

static void Fill(void*, uint8_t* stream, int bytes) {
    sound.output(reinterpret_cast<int16_t*>(stream), bytes / (2 * sound.channels));
}

// It does not run yet. 0: there is none.
static SDL_AudioDeviceID OpenDevice() {
    if (!SDL_WasInit(SDL_INIT_AUDIO) && SDL_InitSubSystem(SDL_INIT_AUDIO) != 0) return 0;
    if (SDL_GetNumAudioDevices(/*iscapture=*/0) == 0) return 0;   // where ALSA would print a page of errors
    SDL_AudioSpec wanted{};
    wanted.freq = sound.rate;
    wanted.format = AUDIO_S16SYS;
    wanted.channels = static_cast<uint8_t>(sound.channels);
    wanted.samples = BLOCK;
    wanted.callback = Fill;
    return SDL_OpenAudioDevice(nullptr, 0, &wanted, nullptr, 0);
}

static bool Run(SDL_AudioDeviceID device) {
    sound.device = device;
    if (device) SDL_PauseAudioDevice(device, 0);
    return device;
}

bool audio_Open(int rate, int channels, AudioOutput output) {
    static const bool ended = std::atexit(audio_Close) == 0;   // the device must not call into what is gone
    audio_Close();
    if (!ended) return false;
    sound.output = output;
    sound.rate = rate;
    sound.channels = channels;
    if (Run(OpenDevice())) return true;
    sound.output = nullptr;
    return false;
}

static void CloseDevice() {
    if (sound.attempt.valid()) sound.device = sound.attempt.get();
    if (sound.device) SDL_CloseAudioDevice(sound.device);
    sound.device = 0;
}

void audio_Close() {
    CloseDevice();
    sound.output = nullptr;
}

// As many frames as the device would have asked for.
static void TakeInSilence(uint64_t now) {
    static int16_t nobody[BLOCK * 8];
    for (; sound.taken + 1000 * BLOCK / sound.rate <= now; sound.taken += 1000 * BLOCK / sound.rate)
        sound.output(nobody, BLOCK);
}

static SDL_AudioDeviceID OpenAnew() {
    SDL_QuitSubSystem(SDL_INIT_AUDIO);   // or it would ask a sound server that has gone
    return OpenDevice();
}

void audio_ReopenIfLost() {
    if (!sound.output || (sound.device && SDL_GetAudioDeviceStatus(sound.device) != SDL_AUDIO_STOPPED)) return;
    uint64_t now = SDL_GetTicks64();
    if (sound.device) {
        CloseDevice();
        sound.next_try = sound.taken = now;
    }
    if (!sound.attempt.valid() && now >= sound.next_try) {
        sound.attempt = std::async(std::launch::async, OpenAnew);
    } else if (sound.attempt.valid() && sound.attempt.wait_for(std::chrono::seconds(0)) == std::future_status::ready) {
        if (Run(sound.attempt.get())) return;
        sound.next_try = now + RETRY_MS;
    }
    sound.taken = std::max(sound.taken, now - std::min(now, RETRY_MS));   // after a pause not all of it at once
    TakeInSilence(now);
}
