// The particles' own random numbers. What is only seen must not draw from the world's streams.
#pragma once
#include <cstdint>

class ParticleChance {
public:
    int Next() {   // 0 to 32767
        state_ = state_ * 1664525 + 1013904223;
        return static_cast<int>(state_ >> 17);
    }
    float Share() { return static_cast<float>(Next() >> 5) / 1023; }   // 0 to 1, both included
    float Sign() { return Next() & 0x4000 ? 1.0f : -1.0f; }
    int Below(int count) { return Next() * count >> 15; }
    float Around(float middle, float spread) { return middle + (2 * Share() - 1) * spread; }
    float Between(float from, float to) { return from + Share() * (to - from); }

private:
    uint32_t state_ = 1;
};
