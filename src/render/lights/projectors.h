// Projector targets: the pictures that projected lights throw, 512 x 512 each, for the first four of them. Without
// targets such a light throws a round spot. The game's own lamps are not projected. Whoever adds one that is creates
// the targets, says what stands between lamp and wall, and has them drawn before each view of the world.
// The game itself does not call light_CreateProjectorTargets, light_SetProjectorScene, light_RenderProjectorTargets and
// light_DrawProjectorTargets.
#pragma once
#include "render/lights/lights.h"

struct GTexture;

void light_CreateProjectorTargets();
void light_FreeProjectorTargets();              // also at a mission's end
void light_SetProjectorScene(void (*draw)());   // draws what stands in the way, seen from the lamp; null: nothing does
void light_RenderProjectorTargets();            // outside a scene
void light_RenderProjectorTarget(LightHandle light);
GTexture* light_GetProjectedPicture(int target);

// For tuning: all of them side by side, the colours over the alphas. Inside a scene.
void light_DrawProjectorTargets(int x, int y, int size);
