// What a cinematic draws: the small second view of a cross-fade before the frame's scene, and texts, pictures and the
// cinema's bars over the finished one. The frame calls these; the first view is its own world, seen by the cinematic's
// camera.
#pragma once
#include "core/math/fixed.h"
#include "gfx/ghw/frame/draw2d.h"
#include "platform/gpu/gpu.h"

void cine_CreatePipTarget();   // the graphics modules' hooks
void cine_FreePipTarget();

void cine_DrawViews();     // before the scene
void cine_DrawOverlay();   // late in the scene

struct CineLetterbox {
    GhwRectF picture, top, bottom;   // pixels
};
CineLetterbox cine_ComputeLetterbox(const GpuRect& view);   // bars only where the view is higher than 16:9

// For the events.
uint32_t cine_Alpha(float alpha);                                // 0 to 1, as the top byte of a colour
GhwPoint cine_ToScreen(const GpuRect& view, float x, float y);   // from the virtual screen
void cine_DrawSecondView(float alpha);                           // over the picture
void cine_DrawCameraPreview(FixedVec from, FixedVec to, const FixedPose& camera);   // a line, and where it looks
