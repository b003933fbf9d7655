// GFont: a bitmap font on the graphics device, and text drawn with it. Most callers draw through the font handles of
// fonthandle.h; menus and the cinematic player hold a GFont of their own.
//
// Text is Windows-1252 with tags: <B> <U> <I> bold, underlined, italic, <-B> off again; <C rrggbb> a colour, <CO> the
// text's own colour, <CH> that colour highlighted; <T n> tab stops every n pixels. A backslash takes the next character
// as it is. Colours are half range: 0x7f is full intensity.
// A device reset leaves fonts as they are.
// The game itself calls only LoadFNT0, CreateFromSystemFont, ReleasePages, SetTabWidth, GetCharSize, MeasureText,
// MeasureTextUnit, DrawText, ParseTag, MakePages, CreateFont, FreeFont and LoadFontFNT0, and does not read
// `rasterHeight`.
#pragma once
#include "gfx/ghw/resource/object.h"
#include "gfx/image/image.h"
#include "gfx/text/fontpages.h"
#include <string>

struct GMaterial;
struct GTex2D;

// What tags change. Hand the same one to several calls to carry bold, colour and the rest from text to text.
struct GFontTagState {
    bool bold = false, underline = false, italic = false;
    bool tagsOff = false;
    uint32_t color = 0;
    uint32_t baseColor = 0;   // what <CO> and <CH> go back to
    int32_t tabWidth = 0;
};

enum GFontDrawFlags : uint32_t {
    TEXT_CENTRED = 0x1,   // each line, on x
    TEXT_RIGHT = 0x2,     // each line ends at x
    TEXT_DEPTH_TEST = 0x4,
    TEXT_BOLD = 0x10,   // what the text starts with ...
    TEXT_ITALIC = 0x20,
    TEXT_UNDERLINED = 0x40,   // ... up to here
    TEXT_TAGS_OFF = 0x100,
};

struct GFont : GObject {
    GFont();
    ~GFont();

    // Filling; what was there goes.
    int LoadFNT0(std::span<const uint8_t> file);   // 0 or -1
    int LoadFNT0File(std::string_view path);       // from disk
    int SaveFNT0(std::string_view path) const;     // -1 without FONT_KEEP_PAGES
    int CreateFromSystemFont(std::string_view faceName, int pointSize, uint32_t fontStyle);   // 0 or 0x80004005
    int ReleasePages();
    int SetTabWidth(int width);   // 0: a tab is a space
    static int SetTabWidthC(GFont* font, int width) { return font->SetTabWidth(width); }
    static int CreateFromSystemFontC(GFont* font, std::string_view faceName, int pointSize, uint32_t fontStyle) {
        return font->CreateFromSystemFont(faceName, pointSize, fontStyle);
    }
    // Each pixel of a square becomes its low byte in all four, with `bits` set. Returns the square's end.
    static uint32_t* ExpandGrey(uint32_t* pixels, int edge, uint32_t bits);
    int GetPageCount() const { return pageCount; }
    GTex2D* GetPageTexture(int page) const { return page >= 0 && page < pageCount ? texture[page] : nullptr; }

    // Measuring, in pixels. All return 0 or -1.
    int GetCharSize(uint8_t character, int* width, int* height) const;
    int MeasureText(const char* text, int* width, int* height, float xScale, float yScale,
                    const GFontTagState* state = nullptr) const;
    int MeasureTextUnit(const char* text, int* width, int* height, const GFontTagState* state = nullptr) const {
        return MeasureText(text, width, height, 1, 1, state);
    }
    int GetGlyphGap() const;   // between a character and the next, as a caret needs it

    // Drawing. With a state its colour counts, and it is left as the text ends. The caret is a line under the
    // character of that number; -1: none. -1 without a device.
    int DrawText(float x, float y, uint32_t color, const char* text, float xScale, float yScale, uint32_t flags,
                 float z, GFontTagState* state = nullptr, int caret = -1);
    int DrawTextTagged(float x, float y, uint32_t color, const char* text, uint32_t flags, float z,
                       GFontTagState* state) {
        return DrawText(x, y, color, text, 1, 1, flags, z, state);
    }
    // Into `target`, unscaled; needs `keepPixels` before loading.
    int DrawTextToBuffer(float x, float y, uint32_t color, const char* text, uint32_t flags,
                         GFontTagState* state = nullptr);
    void BlitGlyph(int x, int y, uint32_t color, const GFontGlyph& glyph);

    static bool ParseTag(const char* text, int* position, GFontTagState* state);

    std::string face;           // of a system font
    int32_t rasterHeight = 0;   // twice its point size
    uint32_t style = 0;         // GFontStyle
    FontPages data;             // the pages themselves only when they are kept
    int32_t pageCount = 0;
    GTex2D* texture[FONT_PAGES] = {};
    GMaterial* material[FONT_PAGES] = {};
    int32_t tabWidth = 0;
    bool keepPixels = false;
    PixelTarget target{};   // what DrawTextToBuffer draws into
    GFont* next = nullptr;

private:
    void MakePages(FontPages pages, bool keep);
};

namespace Ghw {

GFont* CreateFont();
int FreeFont(GFont* font);
int ReleaseFontPages(GFont* font);
int LoadFontFNT0(GFont* font, std::span<const uint8_t> file);

inline int GetFontCharSize(const GFont* font, uint8_t character, int* width, int* height) {
    return font->GetCharSize(character, width, height);
}
inline int MeasureFontText(const GFont* font, const char* text, int* width, int* height, float xScale = 1,
                           float yScale = 1, const GFontTagState* tags = nullptr) {
    return font->MeasureText(text, width, height, xScale, yScale, tags);
}
inline int DrawFontText(GFont* font, float x, float y, uint32_t color, const char* text, float xScale, float yScale,
                        uint32_t flags, int caret) {
    return font->DrawText(x, y, color, text, xScale, yScale, flags, 0, /*state=*/nullptr, caret);
}
inline int DrawFontTextAtDepth(GFont* font, float x, float y, uint32_t color, const char* text, float xScale,
                               float yScale, uint32_t flags, float z) {
    return font->DrawText(x, y, color, text, xScale, yScale, flags, z);
}
inline int MeasureFontTextUnitState(const GFont* font, const char* text, int* width, int* height,
                                    const GFontTagState* tags) {
    return font->MeasureTextUnit(text, width, height, tags);
}
inline int DrawFontTextPlain(GFont* font, float x, float y, uint32_t color, const char* text, uint32_t flags,
                             float z = 0.5f) {
    return font->DrawText(x, y, color, text, 1, 1, flags, z);
}

}   // namespace Ghw
