// One in-game frame: chooses the view from what the player does (own eyes, scope, binoculars, from outside), draws the
// world, lays effects, HUD and menus over it and presents it. The game loop's draw handler calls it once a frame.
#pragma once

struct CameraFrustum;
extern CameraFrustum render_Camera;   // of the view that is drawn; the HUD puts its marks by it

// What the frame asks of the shell, which fills it at start-up.
struct FrameServices {
    void (*offer_death_menu)(bool wanted) = [](bool) {};   // in every frame
    void (*draw_menu)() = [] {};                           // if one is up
    void (*capture)() = [] {};                             // the picture is whole, and not yet shown
    bool (*is_filming)() = [] { return false; };
    void (*slow_draw)() = [] {};   // this frame's time does not count
};
extern FrameServices render_Services;

void render_DrawFrame();

// Its viewport and camera to the device. With a scale, for targets of another shape than the picture.
void render_SendCamera();
void render_SendCamera(float scaleY);
