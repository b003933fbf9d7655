#include "platform/desktop/audio.h"
#include <SDL.h>
#include <algorithm>
#include <atomic>
#include <chrono>
#include <cstdlib>
#include <future>
#include <string_view>

static constexpr uint64_t RETRY_MS = 1000, SILENT_MS = 3000;
static constexpr int BLOCK = 1024;   // frames

static struct {
    SDL_AudioDeviceID device = 0;   // 0: none, or it was lost
    AudioOutput output = nullptr;   // null: closed
    int rate = 0, channels = 0;
    std::atomic<uint64_t> asked = 0;   // when the device last wanted frames, in milliseconds
    // While it is lost. SDL takes a tenth of a second for a try, which would be seen.
    std::future<SDL_AudioDeviceID> attempt;
    uint64_t next_try = 0, taken = 0;   // milliseconds
} sound;

static void Fill(void*, uint8_t* stream, int bytes) {
    sound.asked = SDL_GetTicks64();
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
    sound.asked = SDL_GetTicks64();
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

// Newer systems have SDL 3 behind SDL 2's functions, whose patch numbers begin at 50.
static bool HasSdl3() {
    SDL_version version;
    SDL_GetVersion(&version);
    return version.patch >= 50;
}

// SDL 2 stops it. SDL 3 moves it to another device, and when there is none it goes on unheard, also when the sound
// server is back. The end of PipeWire it does not notice at all; with others a device that wants nothing could not be
// closed.
static bool IsLost() {
    if (SDL_GetAudioDeviceStatus(sound.device) == SDL_AUDIO_STOPPED) return true;
    if (!HasSdl3()) return false;
    bool asksNoMore = SDL_GetTicks64() > sound.asked + SILENT_MS;
    return SDL_GetNumAudioDevices(/*iscapture=*/0) == 0 ||
           (asksNoMore && SDL_GetCurrentAudioDriver() == std::string_view("pipewire"));
}

void audio_ReopenIfLost() {
    if (!sound.output || (sound.device && !IsLost())) return;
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
