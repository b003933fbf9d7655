// Font handles: how the HUD, menus, consoles and debug pages draw text. A handle is a font and the scale to draw it at.
//
// Colours are full-intensity ARGB here. Positions are screen pixels, in the font_Print calls units of the virtual
// 1024 x 768 screen. An empty handle (its file is missing) draws nothing and measures 0. Inside the frame's scene.
// The game itself does not call font_SetClip, font_DrawTextScaled, font_DrawTextCentredScaled, font_PrintF,
// font_PrintFCentred, font_PrintFRight, font_FitText and font_DrawWrappedEx.
#pragma once
#include "gfx/text/font.h"
#include <string_view>

struct FontHandle {
    GFont* font = nullptr;
    float xScale = 0, yScale = 0;
};

enum FontOptions : uint32_t {
    FONT_DEPTH = 0x2,   // tested against what is drawn already
    FONT_TAGS_OFF = 0x100,
};

int font_InitHandle(FontHandle* handle);
bool font_Load(std::string_view fileName, FontHandle* handle, uint32_t scale);   // 16.16; false: an empty handle
int font_Free(FontHandle* handle);
void font_SetDepth(float z);
void font_SetTabWidth(const FontHandle& handle, int width);
inline void font_SetClip(int, int, int, int) {}   // text is not clipped; the screen tells its clip rectangle anyway

// Opaque, and with the colour's own alpha.
int font_DrawText(const FontHandle& handle, int x, int y, const char* text, uint32_t color, uint32_t options = 0);
int font_DrawTextCentred(const FontHandle& handle, int x, int y, const char* text, uint32_t color,
                         uint32_t options = 0);
int font_DrawTextRight(const FontHandle& handle, int x, int y, const char* text, uint32_t color, uint32_t options = 0);
int font_DrawTextAlpha(const FontHandle& handle, int x, int y, const char* text, uint32_t color, uint32_t options = 0);
int font_DrawTextCentredAlpha(const FontHandle& handle, int x, int y, const char* text, uint32_t color,
                              uint32_t options = 0);
int font_DrawTextRightAlpha(const FontHandle& handle, int x, int y, const char* text, uint32_t color,
                            uint32_t options = 0);
int font_DrawTextScaled(const FontHandle& handle, int x, int y, const char* text, uint32_t color, float xFactor,
                        float yFactor, uint32_t options = 0);
int font_DrawTextCentredScaled(const FontHandle& handle, int x, int y, const char* text, uint32_t color, float xFactor,
                               float yFactor, uint32_t options = 0);

// At a position of the virtual screen. The text is drawn as it is: no formatting.
int font_PrintF(const FontHandle& handle, int x, int y, const char* text, uint32_t color, uint32_t options = 0);
int font_PrintFCentred(const FontHandle& handle, int x, int y, const char* text, uint32_t color, uint32_t options = 0);
int font_PrintFRight(const FontHandle& handle, int x, int y, const char* text, uint32_t color, uint32_t options = 0);

int font_TextWidth(const char* text, const FontHandle& handle);
int font_CharHeight(uint8_t character, const FontHandle& handle);
int font_MeasureText(const char* text, const FontHandle& handle, int* width, int* height);   // the height

// How many lines the text needs, of which the first has `used` less space. Ends each line with a NUL in the text.
int font_FitText(const FontHandle& handle, char* text, int width, int used);

// Word-wrapped into a box. Alignment: 4 centred, 5 right, others left. Top equal to bottom: no limit.
// 0: all was drawn; else the number of the line to go on with in the next box, as `firstLine`.
int font_DrawWrapped(const char* text, const FontHandle& handle, int left, int top, int right, int bottom,
                     int alignment, uint32_t color, int firstLine);
// The same into the font's `target`, with the colour as it is and lines indented by the tab width.
int font_DrawWrappedEx(const char* text, GFont* font, int left, int top, int right, int bottom, int alignment,
                       uint32_t color, int firstLine, bool indentFirst, bool indentOthers);
