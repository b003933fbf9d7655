// The handle of a live particle effect, as objects, weapons and rounds keep it. Effects end by themselves, so a handle
// can outlive its effect: the generation tells it from the record's next user, and a stale handle does nothing.
// Safe without a device.
#pragma once
#include <cstdint>

struct EffectHandle {
    uint32_t index : 10 = 0;        // into the pool of effects
    uint32_t generation : 22 = 0;   // 0: none
    // Not "none". Whether the effect still lives is ptl_IsEffectLive.
    explicit operator bool() const { return generation != 0; }
    bool operator==(const EffectHandle&) const = default;
};
