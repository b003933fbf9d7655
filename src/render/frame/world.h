// The 3D world of one view, drawn in two halves about the water: first what lies on the far side of its surface, then
// the water, then the near side, so that everything seen through the surface is there before it.
// Called by the frame, the inset scope, optics, snapshots and cinematics, inside a scene with camera and fog set.
#pragma once
#include "core/math/floatmath.h"
#include <functional>

struct CameraFrustum;

// What the player's surroundings switch off (a cellar has no sky).
enum RenderFlag { RENDER_NO_TERRAIN = 0x2, RENDER_NO_SKY = 0x4, RENDER_NO_WATER = 0x8 };
extern int render_Flags;

// Of the view that is being drawn; the object drawing reads it.
struct WorldView {
    float waterHeight = 0;   // metres; 0: no water
    bool aboveWater = true;
    bool reflection = false;   // the water's mirror picture: objects show nothing below the surface
    Mat4 waterMatrix{};        // a point's height as a texture coordinate, 0.5 at the surface
    float detailScale = 1;     // on an object's radius in pixels, before its level of detail is chosen
};
extern WorldView render_View;

void render_SetDetailScale(const CameraFrustum& camera);
void render_SetupLighting(bool thermal);
// Ground and sky are there before, or `backdrop` draws them: after buildings and objects, which hide much of them.
void render_DrawWorld(CameraFrustum* camera, bool mainView, bool thermal, const std::function<void()>& backdrop = {});
// For a picture of a few dozen pixels: without what would be smaller than one of them.
void render_DrawSmallWorld(CameraFrustum* camera);
void render_DrawReflectedWorld(bool cameraBelow);   // for the water, after render_BuildReflectionSets
void render_DrawUnderwaterTint(uint32_t color, int alpha, bool mainView);
