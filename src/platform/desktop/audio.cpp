#include "platform/desktop/audio.h"
#include <SDL.h>
#include <cstdlib>

static struct {
    SDL_AudioDeviceID device = 0;
    AudioOutput output = nullptr;
    int channels = 0;
} sound;

static void Fill(void*, uint8_t* stream, int bytes) {
    sound.output(reinterpret_cast<int16_t*>(stream), bytes / (2 * sound.channels));
}

bool audio_Open(int rate, int channels, AudioOutput output) {
    static const bool ended = std::atexit(audio_Close) == 0;   // the device must not call into what is gone
    audio_Close();
    if (!ended) return false;
    if (!SDL_WasInit(SDL_INIT_AUDIO) && SDL_InitSubSystem(SDL_INIT_AUDIO) != 0) return false;
    if (SDL_GetNumAudioDevices(/*iscapture=*/0) == 0) return false;   // where ALSA would print a page of errors
    SDL_AudioSpec wanted{};
    wanted.freq = rate;
    wanted.format = AUDIO_S16SYS;
    wanted.channels = static_cast<uint8_t>(channels);
    wanted.samples = 1024;
    wanted.callback = Fill;
    sound.output = output;
    sound.channels = channels;
    sound.device = SDL_OpenAudioDevice(nullptr, 0, &wanted, nullptr, 0);
    if (!sound.device) return false;
    SDL_PauseAudioDevice(sound.device, 0);
    return true;
}

void audio_Close() {
    if (sound.device) SDL_CloseAudioDevice(sound.device);
    sound.device = 0;
}
