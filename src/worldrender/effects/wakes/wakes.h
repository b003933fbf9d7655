// Wakes: rings that spread on the water, under a rotor for example. Owns up to 128, which live for 32 ticks each and
// are drawn by the water pass.
// Safe without a device.
#pragma once
#include "core/math/fixed.h"

struct WakeRing {
    bool in_use = false;
    Fixed x = 0, y = 0;
    int age = 0;           // ticks
    float intensity = 0;   // 0 to 1
    float alpha = 0;
};

inline constexpr int WAKE_RINGS = 128;
extern WakeRing wake_Rings[WAKE_RINGS];   // those in use come first

// On a grid of 2 m, so that the rings of one rotor lie on each other. Nothing when all are in use.
void wake_Add(Fixed x, Fixed y, float intensity);
WakeRing* wake_FindFree();   // null: none
void wake_Start(WakeRing* ring, Fixed x, Fixed y, float intensity);
void wake_Tick();   // once per world tick

void wake_LoadGfx();
void wake_RestoreGfx();   // makes the mesh; again after a device reset
void wake_DrawAll();
void wake_InvalidateGfx();
void wake_UnloadGfx();
