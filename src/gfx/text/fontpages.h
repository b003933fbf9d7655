// The contents of a bitmap font: up to 16 pages of glyphs, and where each character lies on them.
// They come from FNT0 files or are drawn from a system font. Needs no graphics device: the content maker uses it too.
// The file's layout stands above the reader in fontpages.cpp.
// The game itself does not call font_WriteFNT0.
#pragma once
#include "core/bytes/bytes.h"
#include <array>
#include <cstdint>
#include <string_view>
#include <vector>

inline constexpr int FONT_PAGES = 16;
inline constexpr int FONT_PAGE_EDGE = 256;   // pixels
inline constexpr int FONT_FIRST = 32;        // characters 32 to 255, Windows-1252
inline constexpr int FONT_GLYPHS = 224;

// The glyph's cell in texture coordinates of its page.
struct GFontGlyph {
    int32_t page = 0;
    float left = 0, top = 0, right = 0, bottom = 0;
    bool operator==(const GFontGlyph&) const = default;
};

using FontPage = std::vector<uint32_t>;   // 256 x 256 pixels, 0xAARRGGBB, rows from the top

struct FontPages {
    std::vector<FontPage> pages;
    std::array<GFontGlyph, FONT_GLYPHS> glyphs{};
    int32_t spacingAdjust = 0;   // added to every character's advance, in pixels
    float scaleFactor = 1;       // 800 / the screen width that the font was made for
};

bool font_ReadFNT0(std::span<const uint8_t> file, FontPages* font);   // false leaves the font as it was
Bytes font_WriteFNT0(const FontPages& font);

enum GFontStyle : uint32_t {
    FONT_PLAIN = 0,
    FONT_BOLD = 0x1,
    FONT_ITALIC = 0x2,
    FONT_THICK = 0x4,
    FONT_BORDER = 0x8,         // a soft black edge around every glyph
    FONT_KEEP_PAGES = 0x100,   // GFont::SaveFNT0 needs it
};
// "Arial", "Courier New", "Times New Roman" and "Impact" are drawn with free fonts of the same widths or a like look.
// False: no such font on this machine.
bool font_Rasterise(std::string_view face, int pointSize, uint32_t style, FontPages* font);
