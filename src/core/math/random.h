// Three independent random streams of 16-bit values (0 to 65535).
// A serves effects and whatever only one machine decides; B is seeded alike on every machine of a game;
// C serves what must not disturb the other two.
// The game itself does not call math_GetRandomStateA.
#pragma once
#include <cstdint>

uint32_t math_Random();
uint32_t math_RandomB();
uint32_t math_RandomC();
void math_SeedRandom(uint32_t seed);
void math_SeedRandomB(uint32_t seed);
void math_SeedRandomC(uint32_t seed);
uint32_t math_GetRandomStateA();
uint32_t math_GetRandomStateB();   // for code that steps the stream itself
