#include "audio/music/blocks.h"
#include "audio/banks/adpcm.h"
#include "audio/banks/sample.h"
#include "audio/mixer/channels.h"
#include "core/bytes/bytes.h"
#include "core/log/assert.h"

namespace {

enum Side { LEFT, RIGHT, SIDES };
constexpr int RING_PAIRS = MUSIC_BLOCKS_WAITING + 1;
constexpr int BLOCK_DATA_BYTES = 8192;

struct Block {
    AudioSample header{.rate_step = aud_RateStep(MUSIC_RATE)};
    int16_t words[(BLOCK_DATA_BYTES + SAMPLE_GUARD_BYTES) / 2] = {};

    int8_t* Bytes() { return reinterpret_cast<int8_t*>(words); }
};

// The blocks are the mixer's too: only under the AudioLock.
Block ring[RING_PAIRS][SIDES];
uint32_t ringCounter;
uint8_t musicVolume = 255;

Block* NextPair() {
    ASSERT(mix_QueueDepth() < MUSIC_BLOCKS_WAITING);
    return ring[++ringCounter % RING_PAIRS];
}

// The taps of a block's last frame reach the sample behind it. That is its own last one again, until the next block
// is there: then it is that one's first, and the seam cannot be heard.
template <typename Value> void Join(Block* block, Block* before) {
    auto values = [](Block* of) { return reinterpret_cast<Value*>(of->words); };
    Value* end = values(block) + block->header.frames;
    std::fill_n(end, 4, end[-1]);
    if (before->header.bytes_per_sample != sizeof(Value)) return;
    constexpr int MOST = (1 << (8 * sizeof(Value) - 1)) - 1;
    int64_t first = (int64_t{values(block)[0]} << std::min<int>(before->header.shift, 15)) >>
                    std::min<int>(block->header.shift, 15);
    values(before)[before->header.frames] = static_cast<Value>(std::clamp<int64_t>(first, -MOST - 1, MOST));
}

template <typename Value> void Queue(Block* pair, int frames) {
    Block* before = ring[(ringCounter - 1) % RING_PAIRS];
    for (int side : {LEFT, RIGHT}) {
        pair[side].header.frames = static_cast<uint32_t>(frames);
        pair[side].header.bytes_per_sample = sizeof(Value);
        Join<Value>(&pair[side], &before[side]);
        uint8_t direction = side == LEFT ? DIRECTION_LEFT : DIRECTION_RIGHT;
        aud_QueueOnChannel(
            CHANNEL_MUSIC_LEFT + side,
            {.sample = &pair[side].header, .volume = musicVolume, .low_volume = musicVolume, .direction = direction});
    }
}

void DecodePart(ByteReader part, Block* pair, int at) {
    AdpcmState states[SIDES];
    for (int side : {RIGHT, LEFT}) {
        states[side] = {part.I16(), std::min<int>(part.U8(), ADPCM_LAST_INDEX)};
        part.Skip(1);
        pair[side].words[at] = static_cast<int16_t>(states[side].predictor);
    }
    for (++at; part.Left(); at += 8)
        for (int side : {RIGHT, LEFT}) {
            uint32_t codes = part.U32();
            for (int i = 0; i < 8; ++i, codes >>= 4)
                pair[side].words[at + i] = mix_DecodeAdpcm(codes & 15, &states[side]);
        }
}

}   // namespace

int aud_SetMusicVolume(uint32_t volume) { return musicVolume = static_cast<uint8_t>(std::min(volume, 255u)); }

bool mix_QueueAdpcmStereo(int frames, std::span<const uint8_t> source) {
    Block* pair = NextPair();
    if (frames < 1 || frames > ADPCM_BLOCK_FRAMES) return false;
    int parts = (frames + ADPCM_PART_FRAMES - 1) / ADPCM_PART_FRAMES;
    ByteReader block(source);
    if (!block.Fits(static_cast<uint64_t>(parts), ADPCM_PART_BYTES)) return false;

    AudioLock lock;
    for (int part = 0; part < parts; ++part) DecodePart(block.Part(ADPCM_PART_BYTES), pair, part * ADPCM_PART_FRAMES);
    pair[LEFT].header.shift = pair[RIGHT].header.shift = 0;
    Queue<int16_t>(pair, frames);
    return true;
}

bool mix_QueuePcm8Stereo(std::span<const uint8_t> source, int leftShift, int rightShift) {
    Block* pair = NextPair();
    size_t frames = source.size() / SIDES;
    if (frames < PCM8_FEWEST_FRAMES || frames > PCM8_BLOCK_FRAMES) return false;

    AudioLock lock;
    for (size_t i = 0; i < frames * SIDES; ++i)
        pair[i % SIDES].Bytes()[i / SIDES] = static_cast<int8_t>(source[i] - 128);
    pair[LEFT].header.shift = static_cast<uint8_t>(leftShift);
    pair[RIGHT].header.shift = static_cast<uint8_t>(rightShift);
    Queue<int8_t>(pair, static_cast<int>(frames));
    return true;
}

int mix_QueueDepth() { return aud_CountQueued(CHANNEL_MUSIC_LEFT); }

void mix_StopMusic() {
    AudioLock lock;
    aud_StopChannel(CHANNEL_MUSIC_LEFT);
    aud_StopChannel(CHANNEL_MUSIC_RIGHT);
}
