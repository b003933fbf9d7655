// Draws the particles, and keeps their pages and buffers in step with the device.
// A view draws them in two passes round the water's surface; the post effects draw those that distort.
#pragma once
#include "core/math/floatmath.h"
#include "worldrender/effects/halves.h"

enum ParticlePassBit : uint32_t {
    PTL_PASS_ALL = 0,   // but those that distort
    PTL_PASS_BELOW_WATER = 1,
    PTL_PASS_ABOVE_WATER = 2,
    PTL_PASS_DISTORT = 4,
};

void ptl_RestoreGfx();
void ptl_LoadGfx();

// 1, 1/2, 1/4 or 1/8: that share of the particles is drawn. They all live on regardless.
void ptl_SetDetailScale(float scale);
float ptl_GetDensityScale();   // of the setting "particle_density"

// The thermal view has materials of its own: it is drawn as a negative, which a post effect turns round.
void ptl_RenderPass(bool cameraBelow, WorldHalf half, bool thermal);
void ptl_DrawPass(uint32_t mask);   // ParticlePassBit; with the device's camera

// Since the last call, in all passes.
struct ParticleDrawCounts {
    int calls = 0, quads = 0;
};
ParticleDrawCounts ptl_TakeDrawCounts();

bool ptl_HasDistortEffects();
// The scene's copy is in texture slot 2; the matrix takes view space to its coordinates.
void ptl_DrawDistortPass(const Mat4& matrix);

void ptl_UnloadGfx();
void ptl_InvalidateGfx();
