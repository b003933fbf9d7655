// The menus' font cache, and the text that is measured and drawn with it. Handles count from 1 and outlive a flush;
// with handle 0 a text measures nothing and is not drawn. Places and sizes are grid units unless a scale is given.
//
// A text may hold the fonts' tags ("<B>") and backslashes. MENU_TEXT_PLAIN shows it as it is, as edit boxes must.
// FontCache_Plain is for what strangers have written, in a window that knows tags.
#pragma once
#include "menu/core/grid.h"
#include <cstdint>
#include <string>
#include <string_view>

enum MenuTextFlags : uint32_t {
    MENU_TEXT_PLAIN = 0x100,
    MENU_TEXT_ALPHA = 0x10000,            // the colour's alpha counts; without it the text is opaque
    MENU_TEXT_STOP_AT_HEIGHT = 0x40000,   // wrapped text: no line that would pass the height
};
inline constexpr int NO_CARET = -1;

// Half range: white is FF7F7F7F.
struct MenuTextColors {
    uint32_t foreground[WINDOW_STATES] = {};   // by WindowState
    uint32_t background[WINDOW_STATES] = {};   // pages name them; nothing is drawn with them

    uint32_t Of(WindowState state) const { return foreground[state == STATE_NONE ? STATE_DEFAULT : state]; }
};

struct MenuFont {
    int handle = 0;
    MenuTextColors colors;
};

// How a text is drawn: see _Window::GetTextStyle.
struct MenuTextStyle {
    int font = 0;
    uint32_t color = 0;
    MenuScale scale;
    uint32_t flags = 0;   // MenuTextFlags
};

// Reads the name with the extension "fnt". 0, with one line in the log the first time, when it is missing or damaged.
int FontCache_Load(std::string_view name);
bool FontCache_Ensure(int handle);   // reads it again after a flush, as all below do first. False: there is none

// Of the menus. On screens wider than 16:9 the letters keep the shape that they have there; the grid is stretched.
void FontCache_SetScreen(MenuScale scale);

std::string FontCache_Plain(std::string_view text);

MenuSize FontCache_MeasureText(std::string_view text, int handle, uint32_t flags = 0, MenuScale scale = {});
int FontCache_LineHeight(int handle);   // of "W"
// The longest beginning that is narrower than the width. It never ends inside a tag or on an escaping backslash.
std::string_view FontCache_CutText(std::string_view text, int handle, int width, uint32_t flags = 0);

void FontCache_DrawText(std::string_view text, const MenuTextStyle& style, MenuPoint at);
// `at` is the text's left end, middle or right end. The character at the caret's index is underlined.
void FontCache_DrawTextInRect(std::string_view text, const MenuTextStyle& style, MenuPoint at,
                              MenuJustify justify = JUSTIFY_LEFT, int caret = NO_CARET);

// Lines break at line ends, and after the last blank that fits. A width or height of 0 is no limit.
struct MenuTextBox {
    MenuPoint at;
    MenuSize size;
    MenuJustify justify = JUSTIFY_LEFT;   // of each line, on at.x
    int first_line = 0;
    int caret = NO_CARET;   // an index into the text
};
void FontCache_DrawTextWrapped(std::string_view text, const MenuTextStyle& style, const MenuTextBox& box);
struct MenuLineCount {
    int fitting = 0, total = 0;
};
MenuLineCount FontCache_CountLines(std::string_view text, const MenuTextStyle& style, MenuSize size);

void FontCache_Flush();
void FontCache_Destroy();
