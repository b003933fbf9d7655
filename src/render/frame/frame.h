// One in-game frame: chooses the view from what the player does (own eyes, scope, binoculars, from outside), draws the
// world, lays effects, HUD and menus over it and presents it. The game loop's draw handler calls it once a frame.
#pragma once

struct CameraFrustum;
extern CameraFrustum render_Camera;   // of the view that is drawn; the HUD puts its marks by it

void render_DrawFrame();

// Its viewport and camera to the device. With a scale, for targets of another shape than the picture.
void render_SendCamera();
void render_SendCamera(float scaleY);
