#include "gfx/text/gamefonts.h"
#include "core/log/log.h"

GameFonts text_Fonts;

void text_FreeFonts() {
    for (FontHandle* font : {&text_Fonts.plain, &text_Fonts.bold, &text_Fonts.title, &text_Fonts.banner})
        font_Free(font);
}

void text_LoadFonts(int screenWidth) {
    constexpr uint32_t UNSCALED = 0x10000;
    text_FreeFonts();
    int points = screenWidth <= 640 ? 12 : screenWidth <= 800 ? 14 : 16;
    font_Load(text_Format("Arial%i.fnt", points), &text_Fonts.plain, UNSCALED);
    font_Load(text_Format("Arial%ib.fnt", points), &text_Fonts.bold, UNSCALED);
    font_Load("Impac22b.fnt", &text_Fonts.title, UNSCALED);
    font_Load("Impac38b.fnt", &text_Fonts.banner, UNSCALED);
}
