/*
 * Keeps one shared set of four fonts fitted to the screen: the width picks the point size of two
 * of them, width and height together the scale of all, and loading again frees the old set first.
 */
#include "gfx/text/gamefonts.h"
#include "core/text/format.h"
#include <algorithm>

GameFonts text_Fonts;

void text_FreeFonts() {
    for (FontHandle* font : {&text_Fonts.plain, &text_Fonts.bold, &text_Fonts.title, &text_Fonts.banner})
        font_Free(font);
}

float text_ScaleFor(int screenWidth, int screenHeight) {
    float width = static_cast<float>(screenWidth), height = static_cast<float>(screenHeight);
    // The side that grew less decides: 1920 x 1200 gives min(1.5, 1.67) = 1.5.
    return std::max(std::min(width / 1280, height / 720), 1.0f);
}

bool text_LoadScaledFont(std::string_view name, FontHandle* handle, float scale) {
    auto fixed = static_cast<uint32_t>(scale * 0x10000);
    std::string fine = std::string(name.substr(0, name.rfind('.'))) + "x2.fnt";
    // At scale 1.5, Arial16.fnt is looked for as Arial16x2.fnt; failing that, the ordinary file is
    // loaded at the same 98304.
    return (scale > 1 && font_Load(fine, handle, fixed)) || font_Load(name, handle, fixed);
}

void text_LoadFonts(int screenWidth, int screenHeight) {
    text_FreeFonts();
    int points = screenWidth <= 640 ? 12 : screenWidth <= 800 ? 14 : 16;
    float scale = text_ScaleFor(screenWidth, screenHeight);
    text_LoadScaledFont(text_Format("Arial%i.fnt", points), &text_Fonts.plain, scale);
    text_LoadScaledFont(text_Format("Arial%ib.fnt", points), &text_Fonts.bold, scale);
    text_LoadScaledFont("Impac22b.fnt", &text_Fonts.title, scale);
    text_LoadScaledFont("Impac38b.fnt", &text_Fonts.banner, scale);
}
