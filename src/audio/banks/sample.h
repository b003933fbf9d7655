// Samples: signed mono PCM in one block of the tagged heap, as the mixer reads it. The loader converts "AUD1" files
// and RIFF WAVE files (8 bits, 16 bits, IMA ADPCM), packed as "BFC1" or not.
// Safe without a device.
// The game itself does not call aud_ReadSample.
#pragma once
#include <cstdint>
#include <span>
#include <string_view>

inline constexpr uint32_t SAMPLE_MAGIC = 0x31445541;        // "AUD1"
inline constexpr int SAMPLE_GUARD_BYTES = 8;                // behind the data, for the mixer's taps
inline constexpr uint32_t SAMPLE_FRAMES_MOST = 3'999'999;   // the mixer's position has 22 bits of whole frames

// The data and the guard bytes follow it.
struct AudioSample {
    uint32_t magic = SAMPLE_MAGIC;
    uint32_t frames = 0;
    uint32_t rate_step = 0;         // its rate as a share of 44,100 Hz, 16.16
    uint8_t bytes_per_sample = 2;   // 1 or 2
    uint8_t shift = 0;              // it plays so many bits softer

    uint8_t* Data() { return reinterpret_cast<uint8_t*>(this + 1); }
    const uint8_t* Data() const { return reinterpret_cast<const uint8_t*>(this + 1); }
};

constexpr uint32_t aud_RateStep(uint32_t hertz) { return static_cast<uint32_t>((hertz * 65536ull + 22050) / 44100); }

// Null: it cannot be had, and `fault` says why in a few words. Reports nothing itself.
AudioSample* aud_LoadSample(std::string_view name, const char** fault = nullptr);
AudioSample* aud_ReadSample(std::span<const uint8_t> file, const char** fault = nullptr);   // from a file's bytes

// Stops the channels that still play it, so that the mixer never reads freed memory. Null is ignored.
std::nullptr_t aud_FreeSample(AudioSample* sample);
