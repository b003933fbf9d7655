// Object lighting: how much light falls on an object, and which lamps.
#pragma once
#include "core/math/fixed.h"

struct DCB;

// Chooses the dynamic lights for what is submitted next; how much of the sun reaches the object, 0.25 to 1.
float render_SetObjectLighting(DCB* object);
// The same with a draw state of its own, to be popped: also the daylight that its room lets in. Submit flags.
uint32_t render_PushObjectState(DCB* object);
void render_ChooseLights(const DCB* object);   // only the dynamic ones, round the object
float render_GetSunVisibility(const DCB* object);

// What the environment sets the picture's brightness by: 0 to 255.
float render_GetExposureAt(const DCB* object, FixedVec point);
int render_GetViewExposure(const DCB* object);   // of what lies before the camera
