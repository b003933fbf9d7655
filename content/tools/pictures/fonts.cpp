// Bitmap fonts, drawn from the fonts of the machine that builds the content.
#include "gfx/text/fontpages.h"
#include "maker.h"
#include "platform/systemfont.h"
#include <algorithm>
#include <sstream>

// The rasteriser's rim is half transparent, which is too faint against a bright sky.
static void StrengthenRim(FontPages* font) {
    for (FontPage& page : font->pages)
        for (uint32_t& pixel : page) {
            uint32_t alpha = pixel >> 24, stronger = std::min(alpha * 9 / 4, 255u);
            uint32_t grey = alpha ? std::min((pixel & 255) * alpha * 4 / 3 / stronger, 255u) : 0;
            pixel = stronger << 24 | grey * 0x010101;
        }
}

// One pixel more all around, for fonts that are twice as fine.
static void WidenRim(FontPages* font) {
    constexpr int EDGE = FONT_PAGE_EDGE;
    for (FontPage& page : font->pages) {
        const FontPage before = page;
        for (int y = 1; y + 1 < EDGE; ++y)
            for (int x = 1; x + 1 < EDGE; ++x) {
                size_t at = static_cast<size_t>(y * EDGE + x);
                uint32_t own = before[at] >> 24, widest = own;
                for (size_t near : {at - EDGE, at - 1, at + 1, at + EDGE})
                    widest = std::max(widest, before[near] >> 24);
                if (widest) page[at] = widest << 24 | (before[at] & 255) * own / widest * 0x010101;
            }
    }
}

// Each glyph to three quarters of its width, for a screen of 16:9 that stretches it by a third more than in height.
static void Narrow(FontPages* font) {
    constexpr int EDGE = FONT_PAGE_EDGE;
    for (GFontGlyph& glyph : font->glyphs) {
        FontPage& page = font->pages[static_cast<size_t>(glyph.page)];
        const int left = static_cast<int>(glyph.left * EDGE), right = static_cast<int>(glyph.right * EDGE);
        const int top = static_cast<int>(glyph.top * EDGE), bottom = static_cast<int>(glyph.bottom * EDGE);
        const int width = (right - left) * 3 / 4;
        for (int y = top; y < bottom; ++y) {
            uint32_t* row = &page[static_cast<size_t>(y * EDGE + left)];
            // A third of a pixel at a time: each new one covers four of them. The letters are white, so alpha is all.
            for (int x = 0; x < width; ++x) {
                uint32_t alpha = 0;
                for (int third = 4 * x; third < 4 * x + 4; ++third) alpha += row[third / 3] >> 24;
                row[x] = alpha / 4 << 24 | 0xFFFFFF;
            }
            std::fill(row + width, row + (right - left), 0xFFFFFFu);
        }
        glyph.right = static_cast<float>(left + width) / EDGE;
    }
}

// Another file makes other fonts. Where a face has only a stand-in, nothing is kept: its own may be installed any day.
static void NoteFontFile(const std::string& face, bool bold) {
    constexpr char STAND_IN[] = "Arial";
    std::string drawn = sys_FindFontFile(face, bold, /*italic=*/false);
    if (drawn.empty()) return;
    make_Read({face, drawn});
    bool isOwn = face == STAND_IN || drawn != sys_FindFontFile(STAND_IN, bold, /*italic=*/false);
    if (!isOwn) make_NoteRead({face, face}, {0});   // no such file, so it has changed by the next time
}

void make_Fonts(const MakeSource& source, MakeContent* content) {
    int number = 0, screenWidth = 800;
    for (const std::string& line : make_ReadLines(source)) {
        ++number;
        std::istringstream words(line);
        std::string file, style, face;
        int size = 0;
        if (!(words >> file) || file[0] == ';') continue;
        if (file == "width") {
            if (!(words >> screenWidth) || screenWidth < 1) make_Fail(source, number, "a width is a number of pixels");
            continue;
        }
        words >> size >> style >> std::ws;
        std::getline(words, face);
        const bool edged = style.ends_with("+edge"), narrow = style.ends_with("+narrow");
        style = style.substr(0, style.find('+'));
        if (face.empty() || (style != "plain" && style != "bold"))
            make_Fail(source, number, "a font is written FILE SIZE plain|bold[+edge|+narrow] FACE");
        NoteFontFile(face, style == "bold");
        FontPages font;
        if (!font_Rasterise(face, size, (style == "bold" ? FONT_BOLD : FONT_PLAIN) | (edged ? FONT_BORDER : FONT_PLAIN),
                            &font))
            make_Fail(source, number, "no font file for %s; scripts/install.sh installs them", face.c_str());
        if (edged) StrengthenRim(&font);
        if (edged && screenWidth > 800) WidenRim(&font);
        if (narrow) Narrow(&font);
        font.scaleFactor = 800.0f / static_cast<float>(screenWidth);
        content->Add(source, file, font_WriteFNT0(font));
    }
}
