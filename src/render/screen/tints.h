// Colours over the whole picture (a hit's flash, blood, a glare), darkened rectangles, and the labels that hang over
// marked objects. Drawn by the frame after the world.
#pragma once
#include <cstdint>

struct CameraFrustum;

enum TintMode {
    TINT_MULTIPLY = 0,
    TINT_GLARE = 1,
    TINT_BLEND = 2,
    TINT_VIGNETTE = 3
};                                                      // others: the current material
void render_DrawScreenTint(uint32_t color, int mode);   // 0xAARRGGBB
void render_CoverView(uint32_t color, float depth);     // with the current material; 0 is nearest
void render_DrawScreenQuad(int left, int top, int right, int bottom, uint32_t color);   // multiplies the picture

void render_LoadVignette();   // with the graphics modules
void render_FreeVignette();

// One line up from each labelled object of the waypoint pool, and its name.
void render_DrawObjectLabels(const CameraFrustum& camera);
