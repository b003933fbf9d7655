/*
 * Steps three separate 32-bit states with one shared function, so drawing from one stream leaves
 * the others where they were.
 */
#include "core/math/random.h"
#include <bit>

static struct { uint32_t a = 0x1234567, b = 0x2345678, c = 0x3456789; } streams;

static uint32_t Step(uint32_t& s) {
    // The final flip of bit 0 gets a zero state moving: seed 0 becomes 1.
    s = std::rotl(s + std::rotl(s, 11), 4) ^ 1;
    return s & 0xFFFF;
}

uint32_t math_Random() { return Step(streams.a); }
uint32_t math_RandomB() { return Step(streams.b); }
uint32_t math_RandomC() { return Step(streams.c); }
void math_SeedRandom(uint32_t seed) { streams.a = seed; }
void math_SeedRandomB(uint32_t seed) { streams.b = seed; }
void math_SeedRandomC(uint32_t seed) { streams.c = seed; }
uint32_t math_GetRandomStateA() { return streams.a; }
uint32_t math_GetRandomStateB() { return streams.b; }
