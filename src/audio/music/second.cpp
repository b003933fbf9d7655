// The second streamer: see music.h. No script fades it, so its fade level is always 1.0.
#include "audio/music/blocks.h"
#include "audio/music/music.h"
#include "audio/music/stream.h"
#include "audio/output.h"
#include <algorithm>

static constexpr uint32_t LAST_FORMAT = 2;

static struct {
    MusicStream stream;
    uint32_t volume = 0;   // 0 to 255
} second;

bool music_OpenSecond(std::string_view bankFile, int volume) {
    music_CloseSecond();
    if (!aud_IsRunning() || !stream_Open(&second.stream, bankFile)) return false;
    if (second.stream.format > LAST_FORMAT) stream_Close(&second.stream);
    second.volume = static_cast<uint32_t>(std::clamp(volume, 0, 255));
    return second.stream.file;
}

int music_JumpToEntry(uint32_t number) {
    if (second.stream.file && number >= second.stream.segments.size()) return 0;
    stream_Select(&second.stream, number);
    return 1;
}

void music_PumpSecond() {
    for (int steps = 0; steps < MUSIC_BLOCKS_WAITING; ++steps) {
        if (second.stream.bytes_left <= 0 || mix_QueueDepth() >= MUSIC_BLOCKS_WAITING) return;
        aud_SetMusicVolume(second.volume);
        stream_QueueBlock(&second.stream);
    }
}

void music_CloseSecond() {
    if (second.stream.file) mix_StopMusic();
    stream_Close(&second.stream);
}
