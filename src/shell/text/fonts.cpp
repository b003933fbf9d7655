/*
 * Fills text_Fonts, two faces from the system and two from font files, and frees them again.
 * Loading frees first, so it can be repeated for a new screen width.
 */
#include "shell/text/fonts.h"
#include "core/math/fixed.h"

GameFonts text_Fonts;

static FontHandle SystemFont(int points, uint32_t style) {
    GFont* font = Ghw::CreateFont();
    if (font && font->CreateFromSystemFont("Arial", points, style) == 0) return {font, 1, 1};
    if (font) Ghw::FreeFont(font);
    return {};
}

void text_LoadFonts(int screenWidth) {
    text_FreeFonts();
    // 640 gives 12 points, 800 gives 14, 1024 gives 16.
    int points = screenWidth <= 640 ? 12 : screenWidth <= 800 ? 14 : 16;
    text_Fonts.plain = SystemFont(points, FONT_PLAIN);
    text_Fonts.bold = SystemFont(points, FONT_BOLD);
    font_Load("Impac22b.fnt", &text_Fonts.title, FIXED_ONE);
    font_Load("Impac38b.fnt", &text_Fonts.banner, FIXED_ONE);
}

void text_FreeFonts() {
    for (FontHandle* font : {&text_Fonts.plain, &text_Fonts.bold, &text_Fonts.title, &text_Fonts.banner})
        font_Free(font);
    text_Fonts = {};
}
