// The four fonts of the game's own pictures: HUD, overlays, labels and consoles. Their size follows the screen's.
// Loaded after the graphics device and again after every change of the display mode.
#pragma once
#include "gfx/text/fonthandle.h"

struct GameFonts {
    FontHandle plain, bold, title, banner;
};
extern GameFonts text_Fonts;

// What texts and signs are drawn at on a screen of that size: 1 up to 1280 x 720, 3 at 3840 x 2160.
float text_ScaleFor(int screenWidth, int screenHeight);
// A font at that scale. Larger ones come from NAMEx2.fnt, which is twice as fine, where it exists.
bool text_LoadScaledFont(std::string_view name, FontHandle* handle, float scale);

void text_LoadFonts(int screenWidth, int screenHeight);   // the old ones are freed first
void text_FreeFonts();
