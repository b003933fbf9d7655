// The fonts of overlays, HUD and console. Loaded when the graphics device is there, and again when the screen's size
// changes. Without them texts draw nothing.
#pragma once
#include "gfx/text/fonthandle.h"

struct GameFonts {
    FontHandle plain, bold;     // 12, 14 or 16 points, by the screen's width
    FontHandle title, banner;   // 22 and 38 points
};
extern GameFonts text_Fonts;

void text_LoadFonts(int screenWidth);   // frees the old ones first
void text_FreeFonts();
