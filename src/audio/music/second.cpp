// The second streamer: see music.h.
#include "audio/music/blocks.h"
#include "audio/music/music.h"
#include "audio/music/stream.h"
#include "audio/output.h"
#include "core/math/fixed.h"
#include <algorithm>

static constexpr uint32_t LAST_FORMAT = 2;

static struct {
    MusicStream stream;
    Fixed volume = 0, level = FIXED_ONE, target = FIXED_ONE;   // up to 1.0
    Fixed level_step = 0;                                      // with each block
} second;

bool music_OpenSecond(std::string_view bankFile, int volume) {
    music_CloseSecond();
    Music_Halt();
    if (!aud_IsRunning() || !stream_Open(&second.stream, bankFile)) return false;
    if (second.stream.format > LAST_FORMAT) music_CloseSecond();
    second.volume = std::clamp(volume, 0, 255) << 8;
    return second.stream.file;
}

bool music_IsSecondOpen() { return second.stream.file; }

bool music_SelectInSecond(uint32_t number) {
    if (number >= second.stream.segments.size()) return false;
    stream_Select(&second.stream, number);
    int64_t blocks = second.stream.bytes_left > 0 ? second.stream.segment.bytes / second.stream.segment.block_bytes : 0;
    second.level_step = static_cast<Fixed>((second.target - second.level) / std::max<int64_t>(blocks, 1));
    return true;
}

void music_FadeSecond(Fixed target) { second.target = std::clamp(target, 0, FIXED_ONE); }

void music_PumpSecond() {
    for (int steps = 0; steps < MUSIC_BLOCKS_WAITING; ++steps) {
        if (second.stream.bytes_left <= 0 || mix_QueueDepth() >= MUSIC_BLOCKS_WAITING) return;
        aud_SetMusicVolume(static_cast<uint32_t>((second.volume >> 4) * (second.level >> 4) >> 16));
        stream_QueueBlock(&second.stream);
        second.level = std::clamp(second.level + second.level_step, 0, FIXED_ONE);
    }
}

void music_CloseSecond() {
    if (second.stream.file) mix_StopMusic();
    stream_Close(&second.stream);
    second = {};
}
