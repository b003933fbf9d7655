// Draws a system font's characters onto the pages of a bitmap font: on a sheet of four times the size, which is then
// reduced, so that glyphs keep soft edges at any style. Cells start at multiples of four and lie on whole pixels of
// the page.
#include "gfx/text/fontpages.h"
#include "platform/files/textcode.h"
#include "platform/systemfont.h"
#include <algorithm>
#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_OUTLINE_H

static constexpr int REDUCTION = 4;
static constexpr int SHEET_EDGE = FONT_PAGE_EDGE * REDUCTION;

// Coverage in the low byte, as the grey of white text; the border styles use alpha too.
using Sheet = std::vector<uint32_t>;

namespace {

class SystemFont {
public:
    SystemFont(const std::string& path, int emHeight) {
        if (path.empty() || FT_Init_FreeType(&library_) != 0) return;
        if (FT_New_Face(library_, path.c_str(), 0, &face_) != 0) return;
        // Hinted at the size of the page, so that stems and heights meet its pixels, then drawn four times as large.
        FT_Set_Char_Size(face_, 0, emHeight * 64 / REDUCTION, 72, 72);
        for (int c = FONT_FIRST; c < 255; ++c) {
            if (!Load(c)) continue;
            FT_BBox box;
            FT_Outline_Get_CBox(&face_->glyph->outline, &box);
            above_ = std::max(above_, RowsOf(box.yMax));
            below_ = std::max(below_, RowsOf(-box.yMin));
        }
    }
    ~SystemFont() {
        if (face_) FT_Done_Face(face_);
        if (library_) FT_Done_FreeType(library_);
    }
    SystemFont(const SystemFont&) = delete;
    SystemFont& operator=(const SystemFont&) = delete;

    explicit operator bool() const { return face_ != nullptr; }
    // From the top of the highest character to the bottom of the lowest.
    int Height() const { return (above_ + below_) * REDUCTION; }
    int Width(int character) {
        return Load(character) ? static_cast<int>((face_->glyph->advance.x * REDUCTION + 32) / 64) : 0;
    }

    void Draw(int character, Sheet* sheet, int left, int top) {
        if (!Load(character)) return;
        FT_Matrix larger{REDUCTION << 16, 0, 0, REDUCTION << 16};
        FT_Outline_Transform(&face_->glyph->outline, &larger);
        if (FT_Render_Glyph(face_->glyph, FT_RENDER_MODE_NORMAL) != 0) return;
        const FT_Bitmap& bitmap = face_->glyph->bitmap;
        left += face_->glyph->bitmap_left;
        top += above_ * REDUCTION - face_->glyph->bitmap_top;
        for (int y = 0; y < static_cast<int>(bitmap.rows); ++y)
            for (int x = 0; x < static_cast<int>(bitmap.width); ++x) {
                if (left + x < 0 || left + x >= SHEET_EDGE || top + y < 0 || top + y >= SHEET_EDGE) continue;
                uint32_t& pixel = (*sheet)[static_cast<size_t>((top + y) * SHEET_EDGE + left + x)];
                pixel = std::max(pixel, bitmap.buffer[y * bitmap.pitch + x] * 0x010101u);
            }
    }

private:
    static int RowsOf(FT_Pos length) { return static_cast<int>((length + 32) / 64); }   // less than half of one is lost
    bool Load(int character) {   // false: the font has no such character
        FT_UInt glyph = FT_Get_Char_Index(face_, text_AnsiToUnicode(static_cast<uint8_t>(character)));
        return glyph != 0 && FT_Load_Glyph(face_, glyph, FT_LOAD_TARGET_LIGHT) == 0;
    }
    FT_Library library_ = nullptr;
    FT_Face face_ = nullptr;
    int above_ = 0, below_ = 0;   // rows of the page above and below the baseline
};

// Sizes on the sheet: of a glyph's cell, and from one cell to the next.
struct Cell {
    int width, height, stepX, stepY;
    int inset;   // of the drawn character in its cell
};

}   // namespace

static int RoundDownToFour(int length) { return length & ~3; }

static Cell CellOf(int textWidth, int textHeight, int pointSize, uint32_t style) {
    Cell cell{RoundDownToFour(textWidth + 7), textHeight, 0, 0, 4};
    cell.stepX = cell.width + 12;
    cell.stepY = cell.height + 8;
    if (style & FONT_ITALIC) {
        cell.stepX += RoundDownToFour(2 * pointSize / 4);
        cell.width += RoundDownToFour(2 * pointSize / 8);
    }
    if (style & FONT_THICK) {
        cell.stepX += 8;
        cell.stepY += 8;
        cell.width += 4;
        cell.height += 4;
    }
    if (style & FONT_BORDER) {
        cell.stepX += 16;
        cell.width += 12;
        cell.stepY += 8;
        cell.height += 8;
        cell.inset = 12;
    }
    return cell;
}

// Every block of 2 x 2 that is covered by a whole pixel's worth becomes full.
static void Dilate(Sheet* sheet, int passes) {
    while (passes-- > 0) {
        Sheet before = *sheet;
        for (size_t y = 0; y + 1 < SHEET_EDGE; ++y)
            for (size_t x = 0; x + 1 < SHEET_EDGE; ++x) {
                size_t at = y * SHEET_EDGE + x;
                uint32_t sum = 0;
                for (size_t p : {at, at + 1, at + SHEET_EDGE, at + SHEET_EDGE + 1}) sum += before[p] & 0xFF;
                if (sum < 255) continue;
                for (size_t p : {at, at + 1, at + SHEET_EDGE, at + SHEET_EDGE + 1}) (*sheet)[p] = 0xFFFFFFFF;
            }
    }
}

static void HalveCoverage(Sheet* sheet, size_t half) {
    for (size_t y = 0; y < half; ++y)
        for (size_t x = 0; x < half; ++x) {
            const uint32_t* in = &(*sheet)[y * 4 * half + x * 2];
            uint32_t grey = 0, alpha = 0;
            for (uint32_t pixel : {in[0], in[1], in[2 * half], in[2 * half + 1]}) {
                grey += pixel & 0xFF;
                alpha += pixel >> 24;
            }
            (*sheet)[y * half + x] = grey / 4 * 0x010101 | (alpha & ~3u) << 22;   // never ahead of what is read
        }
}

static FontPage FinishPage(Sheet sheet, uint32_t style) {
    if (style & FONT_THICK) Dilate(&sheet, 2);
    if (style & FONT_BORDER) {
        Sheet grown = sheet;
        Dilate(&grown, 4);
        for (size_t i = 0; i < sheet.size(); ++i)
            sheet[i] =
                sheet[i] & 0xFFFFFF ? (sheet[i] & 0xFFFFFF) | (grown[i] & 0xFF000000) : grown[i] >> 1 & 0x7F000000;
    } else {
        for (uint32_t& pixel : sheet) pixel = pixel << 24 | 0xFFFFFF;
    }
    HalveCoverage(&sheet, SHEET_EDGE / 2);
    HalveCoverage(&sheet, SHEET_EDGE / 4);
    sheet.resize(FONT_PAGE_EDGE * FONT_PAGE_EDGE);
    for (uint32_t& pixel : sheet) {
        uint32_t alpha = pixel >> 24, grey = pixel & 0xFF;
        if (alpha) grey = std::min(255u, grey * 255 / alpha);   // it was mixed with the black around the glyph
        pixel = alpha << 24 | grey * 0x010101;
    }
    sheet.shrink_to_fit();
    return sheet;
}

bool font_Rasterise(std::string_view face, int pointSize, uint32_t style, FontPages* font) {
    SystemFont system(sys_FindFontFile(face, style & FONT_BOLD, style & FONT_ITALIC), (2 * pointSize * 96 + 36) / 72);
    if (!system || pointSize <= 0) return false;
    *font = {};
    if (style & FONT_BORDER) font->spacingAdjust -= 3;
    if (style & FONT_ITALIC) font->spacingAdjust -= 2 * pointSize / 32;

    const Sheet empty(SHEET_EDGE * SHEET_EDGE);
    Sheet sheet = empty;
    int x = 0, y = 0;
    for (int c = FONT_FIRST; c <= 254; ++c) {
        if (c >= 127 && c <= 129) continue;
        Cell cell = CellOf(system.Width(c), system.Height(), pointSize, style);
        if (x + cell.stepX > SHEET_EDGE) {
            x = 0;
            y += cell.stepY;
        }
        if (y + cell.stepY > SHEET_EDGE) {
            if (font->pages.size() + 1 == FONT_PAGES) break;   // what is left stays without a glyph
            font->pages.push_back(FinishPage(std::move(sheet), style));
            sheet = empty;
            x = y = 0;
        }
        system.Draw(c, &sheet, x + cell.inset, y);
        auto part = [](int length) { return static_cast<float>(std::min(length, SHEET_EDGE)) / SHEET_EDGE; };
        font->glyphs[static_cast<size_t>(c - FONT_FIRST)] = {static_cast<int32_t>(font->pages.size()), part(x), part(y),
                                                             part(x + cell.width), part(y + cell.height)};
        x += cell.stepX;
    }
    font->pages.push_back(FinishPage(std::move(sheet), style));
    return true;
}
