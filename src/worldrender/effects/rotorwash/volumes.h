// The table of rotor-wash volumes, shared by their life (rotorwash.cpp) and their pushes (pushes.cpp).
#pragma once
#include "worldrender/effects/rotorwash/rotorwash.h"
#include <span>

inline constexpr int WASH_VOLUMES = 127;
inline constexpr RotorWashHandle WASH_HANDLE_BIT = 0x8000;
inline constexpr uint16_t WASH_NO_OWNER = 0xFFFF;
inline constexpr Fixed WASH_CUSHION = 0x1C000;   // 1.75 m: so high above the ground the air turns outwards

struct RotorWash {
    RotorWashVolume volumes[WASH_VOLUMES];
    int used = 0;                   // slots that were ever taken
    RotorWashHandle emitting = 0;   // whose dust is being raised just now

    std::span<RotorWashVolume> Used() { return {volumes, static_cast<size_t>(used)}; }
    RotorWashHandle HandleOf(const RotorWashVolume& volume) const {
        return static_cast<RotorWashHandle>(&volume - volumes) | WASH_HANDLE_BIT;
    }
    RotorWashVolume* Find(RotorWashHandle handle) {   // null: none
        int index = handle & (WASH_HANDLE_BIT - 1);
        return handle && index < used && volumes[index].owner != WASH_NO_OWNER ? &volumes[index] : nullptr;
    }
};
extern RotorWash rotorwash_State;

inline FixedVec rotorwash_GetDownwash(const RotorWashVolume& volume) { return -math_GetFixedAxisZ(volume.matrix); }
Fixed rotorwash_GetSurface(FixedVec point);   // the height of the ground there, or of the water above it
