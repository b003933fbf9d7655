/*
 * Keeps the fonts of the text slots and hands them out scaled to the width of the view.
 * cine_LoadFont fills a slot once and does nothing without a device; cine_GetFont loads nothing,
 * so a slot must be loaded before its handle has a font.
 */
#include "cine/fonts.h"
#include "cine/events/texts.h"
#include "gfx/ghw/device/device.h"
#include "gfx/text/gamefonts.h"

struct FontSlot {
    const char* face = "";
    int height = 0;
    uint32_t style = 0;
    FontHandle handle;
};
static FontSlot slots[CINE_FONTS] = {{"Courier New", 20, 9}};

static FontSlot& SlotOf(int slot) { return slots[slot >= 0 && slot < CINE_FONTS ? slot : 0]; }

void cine_LoadFont(int slot, bool systemFontToo) {
    FontSlot& s = SlotOf(slot);
    if (s.handle.font || !Ghw::GetDevice()) return;
    if (font_Load("couri20b.fnt", &s.handle, FIXED_ONE) || !systemFontToo) return;
    s.handle = {Ghw::CreateFont(), 1, 1};
    s.handle.font->CreateFromSystemFont(s.face, s.height, s.style);
}

void cine_FreeFont(int slot) {
    if (SlotOf(slot).handle.font) font_Free(&SlotOf(slot).handle);
}

void cine_FreeFonts() {
    for (int slot = 0; slot < CINE_FONTS; ++slot) cine_FreeFont(slot);
}

FontHandle cine_GetFont(int font, int viewWidth) {
    if (font == CINE_FONT_HUD) return text_Fonts.plain;
    if (font == CINE_FONT_CONSOLE) return text_Fonts.title;
    if (font == CINE_FONT_CONSOLE_LARGE) return text_Fonts.banner;
    // The layout is 640 wide: a view of 1280 doubles the size, in height too.
    float scale = static_cast<float>(viewWidth) / 640;
    return {SlotOf(font).handle.font, scale, scale};
}
