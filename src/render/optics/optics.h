// Optics: what the local player looks through. Scopes, sights and binoculars narrow the view and lay a mask over the
// frame.
// Goggles and night scopes show a picture of their own: the world is drawn into a target, turned green, and what is
// bright in it leaves a trail that fades over several frames.
//
//     render_IsViewingThroughOptics   while the frame decides its view
//     optics_Prepare...               night vision: before the frame's scene
//     optics_Draw...                  in the scene, after the world or in its place
#pragma once
#include "core/math/fixed.h"

// Also sets the environment's field of view, which sights narrow: ask anew each time.
bool render_IsViewingThroughOptics();
bool render_IsThermalSightRaised();

// The pictures of night vision. `changed`: it has just been switched, old trails go.
void optics_PrepareNight(const FixedPose& view, bool changed, bool weapon);   // through goggles or binoculars
void optics_PrepareScopeNight(const FixedPose& view, bool changed);
void optics_PrepareSightNight(const FixedPose& view, bool changed);

void optics_DrawNightVision(bool withScale);   // the picture over the whole screen; the scale shows the gain
void optics_DrawScopePicture();                // in a circle, bent by the lens
void optics_DrawScopeOverlay(bool reticle);    // the mask round a scope; the reticle when the weapon has none
void optics_DrawBinocularOverlay();

void optics_Init();            // at mission start, before the targets; follows what the device can do
void optics_CreateTargets();   // the graphics modules' hooks
void optics_DestroyTargets();
void optics_LoadMedia();
void optics_FreeMedia();
