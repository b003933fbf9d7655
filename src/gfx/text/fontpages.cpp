#include "gfx/text/fontpages.h"
#include <algorithm>

// | offset | bytes   | FNT0 file                                       |
// | 0      | 4       | "FNT0"                                          |
// | 4      | 4       | screen width that the font was made for, not 0  |
// | 8      | 4       | pages, 1 to 16                                  |
// | 12     | 4       | spacing adjust, signed                          |
// | 16     | 16      | zero                                            |
// | 32     | 224x20  | glyphs: page, then left, top, right, bottom     |
// | 4512   | 262144  | each page: 256 rows of 256 times 0xAARRGGBB     |
static constexpr uint32_t MAGIC = 0x30544E46;
static constexpr size_t PAGE_PIXELS = FONT_PAGE_EDGE * FONT_PAGE_EDGE;

// Places outside the page, and what is no number, would be read from elsewhere later.
static float Coordinate(ByteReader& in) {
    float c = in.F32();
    return c >= 0 ? std::min(c, 1.0f) : 0;
}

bool font_ReadFNT0(std::span<const uint8_t> file, FontPages* font) {
    ByteReader in(file);
    uint32_t magic = in.U32(), designWidth = in.U32(), pageCount = in.U32();
    if (magic != MAGIC || designWidth == 0 || pageCount < 1 || pageCount > FONT_PAGES) return false;
    FontPages read;
    read.scaleFactor = 800.0f / static_cast<float>(designWidth);
    read.spacingAdjust = in.I32();
    in.Skip(16);
    for (GFontGlyph& glyph : read.glyphs) {
        glyph.page = in.I32();
        for (float* c : {&glyph.left, &glyph.top, &glyph.right, &glyph.bottom}) *c = Coordinate(in);
    }
    if (!in.Fits(pageCount, PAGE_PIXELS * 4)) return false;
    read.pages.resize(pageCount, FontPage(PAGE_PIXELS));
    for (FontPage& page : read.pages)
        for (uint32_t& pixel : page) pixel = in.U32();
    *font = std::move(read);
    return true;
}

Bytes font_WriteFNT0(const FontPages& font) {
    ByteWriter out;
    out.U32(MAGIC);
    out.U32(static_cast<uint32_t>(800 / font.scaleFactor + 0.5f));
    out.U32(static_cast<uint32_t>(font.pages.size()));
    out.I32(font.spacingAdjust);
    out.Zeros(16);
    for (const GFontGlyph& glyph : font.glyphs) {
        out.I32(glyph.page);
        for (float c : {glyph.left, glyph.top, glyph.right, glyph.bottom}) out.F32(c);
    }
    for (const FontPage& page : font.pages)
        for (uint32_t pixel : page) out.U32(pixel);
    return out.Release();
}
