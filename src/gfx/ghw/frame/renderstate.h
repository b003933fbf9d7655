// The render-state cache: materials and callers say what they want, ApplyRenderState sends what differs.
// Code that talks to the device itself calls ResetStateCache before it hands the device back to materials.
// The game itself does not call SetStencilMode and SetStateOverride.
#pragma once
#include <cstdint>

namespace Ghw {

int ApplyRenderState();
void ResetStateCache();
void SetZFunc(int function);    // GpuCompare
int SetStencilMode(int mode);   // 0 to 5, see the table in renderstate.cpp
int ApplyStencilMode();
int SetStateOverride(int index, int value);   // GhwOverride; -1 ends it
void SetFilterQuality(int quality);           // 1 bilinear, 2 trilinear, 3 and 4 anisotropic
void SendSharpness();                         // by that quality; for who has given the device another
void SetCullFlip(bool flip);                  // for mirrored views
void SendDefaultStates(bool afterReset);      // what a new device and a reset one start from

// Kept for what is drawn next.
void SetFogColor(uint32_t color);
void SetClearColor(uint32_t color);
void SetColor(uint32_t color);           // of 2D lines and quads
void SetTextureFactor(uint32_t color);   // reaches the device with the next material
void SetClearDepth(float depth);
void SetDrawDepth(float depth);     // of 2D lines and quads
void SetAlphaTest(int reference);   // more than this passes; negative: at most its absolute value

// 0 to 3 near fog, 4 to 7 far fog, 8 to 11 none; within each group the scene's colour, grey, black, white.
// -1: send everything with the next mode.
void SetFogMode(int mode);
void SetFogRange(float start, float end, bool linear);   // start equal to end: no visible fog
struct FogRange {
    float start, end;
};
FogRange GetFogRange();   // of the near fog

}   // namespace Ghw
