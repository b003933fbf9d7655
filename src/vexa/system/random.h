// The library's 16-bit generator: random ports, simulated loss, and the stream of the scrambler. Everyone who
// scrambles and unscrambles the same bytes steps it alike. Keys never come from it but from machine_RandomBytes.
#pragma once
#include "vexa/keys.h"
#include <cstdint>

struct VexaRand {
    uint32_t state = 0;
    uint32_t draws = 0;

    void Init(uint32_t seed) { *this = {seed, 0}; }
    uint32_t SeedFromTime();   // the seed
    uint32_t Next() {
        ++draws;
        return state = (state * VEXA_RAND_MULTIPLIER + 1) & 0xFFFF;
    }
    int Range(int low, int high);   // both may come; low, without a draw, when high is not above it
};
