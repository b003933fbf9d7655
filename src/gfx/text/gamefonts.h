// The four fonts of the game's own pictures: HUD, overlays, labels and consoles. Their size follows the screen's width.
// Loaded after the graphics device and again after every change of the display mode.
#pragma once
#include "gfx/text/fonthandle.h"

struct GameFonts {
    FontHandle plain, bold, title, banner;
};
extern GameFonts text_Fonts;

void text_LoadFonts(int screenWidth);   // the old ones are freed first
void text_FreeFonts();
