// IMA ADPCM: four bits for a sample. The difference is the exact product, not the standard's sum of shifts, so an
// encoder must run this same step to know where the decoder stands.
#pragma once
#include <algorithm>
#include <cstdint>

inline constexpr int ADPCM_LAST_INDEX = 88;
inline constexpr int16_t ADPCM_STEPS[ADPCM_LAST_INDEX + 1] = {
    7,    8,     9,     10,    11,    12,    13,    14,    16,    17,    19,    21,    23,    25,   28,
    31,   34,    37,    41,    45,    50,    55,    60,    66,    73,    80,    88,    97,    107,  118,
    130,  143,   157,   173,   190,   209,   230,   253,   279,   307,   337,   371,   408,   449,  494,
    544,  598,   658,   724,   796,   876,   963,   1060,  1166,  1282,  1411,  1552,  1707,  1878, 2066,
    2272, 2499,  2749,  3024,  3327,  3660,  4026,  4428,  4871,  5358,  5894,  6484,  7132,  7845, 8630,
    9493, 10442, 11487, 12635, 13899, 15289, 16818, 18500, 20350, 22385, 24623, 27086, 29794, 32767};
inline constexpr int8_t ADPCM_INDEX_CHANGES[8] = {-1, -1, -1, -1, 2, 4, 6, 8};
inline constexpr int ADPCM_NEGATIVE = 8;   // of a code; its low three bits are the magnitude

struct AdpcmState {
    int predictor = 0;   // the last sample
    int index = 0;       // into ADPCM_STEPS
};

inline int16_t mix_DecodeAdpcm(int code, AdpcmState* state) {
    int magnitude = code & 7;
    int eighths = (2 * magnitude + 1) * ADPCM_STEPS[state->index];
    state->index = std::clamp(state->index + ADPCM_INDEX_CHANGES[magnitude], 0, ADPCM_LAST_INDEX);
    state->predictor =
        std::clamp(state->predictor + ((code & ADPCM_NEGATIVE ? -eighths : eighths) >> 3), -32768, 32767);
    return static_cast<int16_t>(state->predictor);
}
