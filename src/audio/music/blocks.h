// The music's block queue: turns a stereo block into two mono samples and queues them on the two music channels.
// Owns a ring of eight pairs, so at most seven may wait behind the one that plays. Music is always 22,050 Hz.
#pragma once
#include <cstdint>
#include <span>

inline constexpr int MUSIC_RATE = 22050;
inline constexpr int MUSIC_BLOCKS_WAITING = 7;

// An ADPCM block is four parts. A part has a header for each side (the first sample, the step index, a spare byte),
// then for each side in turn a word of eight codes. The right side comes first.
inline constexpr int ADPCM_PART_BYTES = 1024, ADPCM_PART_FRAMES = 1017;
inline constexpr int ADPCM_BLOCK_BYTES = 4 * ADPCM_PART_BYTES, ADPCM_BLOCK_FRAMES = 4 * ADPCM_PART_FRAMES;
// A frame of 8 bits is two unsigned bytes, the left side first.
inline constexpr int PCM8_BLOCK_FRAMES = 2048, PCM8_FEWEST_FRAMES = 4;

int aud_SetMusicVolume(uint32_t volume);   // of the blocks that follow; gives it back, at most 255

// False: too few or too many frames, or the source is too short for them, and nothing was queued.
bool mix_QueueAdpcmStereo(int frames, std::span<const uint8_t> source);
bool mix_QueuePcm8Stereo(std::span<const uint8_t> source, int leftShift, int rightShift);

int mix_QueueDepth();   // blocks that wait
void mix_StopMusic();
