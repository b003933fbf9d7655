// The water: one flat plane at envState.waterLevel, with waves painted anew every frame and a picture of what it
// mirrors. It has no mesh: rows of the screen are laid out from its horizon down, each as deep as the water is there.
//
// Each frame, when water is in sight: water_RenderReflection before the world is drawn, water_DrawPass between its
// far and its near half. The graphics modules call the hooks.
#pragma once
#include "core/math/fixed.h"

struct CameraFrustum;
struct GTexture;

void water_CreateTargets();   // device objects; its size follows the water quality
void water_FreeTargets();
void water_Load();   // textures, shaders and materials of a mission
void water_Free();

// Unless the last frame's surface was wholly hidden, and the camera has hardly moved since.
void water_RenderReflection(const CameraFrustum& camera);
// From above before the near half, from below after it; each draws only when the camera is on its side. The second
// pass adds what glitters; the post effects ask for it.
void water_DrawPass(bool fromBelow, bool highlights);
// For a small second view: with the mirror of the frame's camera, and without asking for one of its own.
void water_DrawSmall();

GTexture* water_GetColourTexture();   // the waves as light and shade; also dances over the ground under water
