// What FNT0 files and the rasteriser give, without a device.
#include "gfx/text/fontpages.h"
#include "support/support.h"
#include <gtest/gtest.h>

// Rasterises fonts into pages, passes them through the FNT0 format and checks cells and single
// pixels. The edges of a glyph are fractions of a page, so they are multiplied by 256 wherever
// pixels are read. Glyph finds a character by its distance from FONT_FIRST, so a character below
// that must not be asked for. A character without a picture has a glyph equal to GFontGlyph().
static const GFontGlyph& Glyph(const FontPages& font, uint8_t c) {
    return font.glyphs[static_cast<size_t>(c - FONT_FIRST)];
}

TEST(FontPages, FilesComeBackAsTheyWere) {
    FontPages font, back;
    ASSERT_TRUE(font_Rasterise("Arial", 8, 0, &font));
    font.spacingAdjust = -5;
    Bytes file = font_WriteFNT0(font);
    // Each page takes 256 x 256 pixels of 4 bytes, 262144 in all, behind a fixed part of 4512
    // bytes.
    EXPECT_EQ(file.size(), 4512u + 262144 * font.pages.size());
    ASSERT_TRUE(font_ReadFNT0(file, &back));
    EXPECT_EQ(back.glyphs, font.glyphs);
    EXPECT_EQ(back.pages, font.pages);
    EXPECT_EQ(back.spacingAdjust, -5);
    EXPECT_EQ(back.scaleFactor, 1);
}

TEST(FontPages, WrongFilesAreRefused) {
    FontPages font;
    // Two pages let the count at offset 8 be wrong both ways: 3 promises more than the file holds
    // and is refused, while 1 leaves a page unread and is accepted.
    font.pages.resize(2, FontPage(FONT_PAGE_EDGE * FONT_PAGE_EDGE));
    const Bytes good = font_WriteFNT0(font);
    struct {
        size_t offset;
        uint8_t value;
        bool reads;
    } cases[] = {{0, 'X', false}, {4, 0, false}, {8, 0, false}, {8, 17, false},
                 {8, 3, false},   {8, 1, true},  {35, 9, true}};
    for (const auto& c : cases) {
        Bytes file = good;
        if (c.offset == 4) file[5] = 0;   // 800 has two bytes
        file[c.offset] = c.value;
        EXPECT_EQ(font_ReadFNT0(file, &font), c.reads) << c.offset << " " << int{c.value};
    }
    test_DamagedCopies(good, 100, 100,
                       [&](const Bytes& bad) { EXPECT_TRUE(!font_ReadFNT0(bad, &font) || bad.size() == good.size()); });

    ByteWriter wide;
    wide.Put(good);
    // The scale is 800 divided by this number, so 1600 gives 0.5.
    wide.Patch32(4, 1600);
    wide.Patch32(36, 0x7FC00000);   // a left edge that is no number
    ASSERT_TRUE(font_ReadFNT0(wide.Data(), &font));
    EXPECT_EQ(font.scaleFactor, 0.5f);
    EXPECT_EQ(font.glyphs[0].left, 0);
}

TEST(FontPages, CellsKeepToTheirPage) {
    for (uint32_t style : {FONT_PLAIN, FONT_ITALIC, FONT_THICK, FONT_BORDER}) {
        FontPages font;
        ASSERT_TRUE(font_Rasterise("Arial", 32, style, &font));
        EXPECT_GT(font.pages.size(), 1u);
        // The border decides before the slant, so a font with both would get -3.
        EXPECT_EQ(font.spacingAdjust, style & FONT_BORDER ? -3 : style & FONT_ITALIC ? -2 : 0);
        for (uint8_t none : {127, 128, 129, 255}) EXPECT_EQ(Glyph(font, none), GFontGlyph()) << int{none};
        for (size_t i = 0; i < FONT_GLYPHS; ++i) {
            const GFontGlyph& glyph = font.glyphs[i];
            EXPECT_LT(glyph.page, static_cast<int>(font.pages.size()));
            EXPECT_LE(glyph.right, 1);
            EXPECT_LE(glyph.bottom, 1);
            const GFontGlyph& before = font.glyphs[i ? i - 1 : 0];
            // The first glyph has none before it, and an empty one has a right edge of 0, so
            // neither is compared. Cells may only be expected side by side within one row of one
            // page.
            bool sameRow = i && glyph.page == before.page && glyph.top == before.top && glyph.right > 0;
            EXPECT_TRUE(!sameRow || glyph.left >= before.right) << i;
        }
    }
}

TEST(FontPages, StopAfterSixteenPages) {
    FontPages font;
    ASSERT_TRUE(font_Rasterise("Arial", 200, 0, &font));
    // Running out of pages is no failure. The letters that came first, such as A, are there, and
    // the later ones stay empty.
    EXPECT_EQ(font.pages.size(), 16u);
    EXPECT_GT(Glyph(font, 'A').right, 0);
    EXPECT_EQ(Glyph(font, 'z'), GFontGlyph());
}

// The menus are laid out for a narrow face. With its stand-in they open, too, but their texts are cut off.
TEST(FontPages, TheMenusFaceIsNarrow) {
    FontPages narrow, wide;
    ASSERT_TRUE(font_Rasterise("Impact", 22, 0, &narrow));
    ASSERT_TRUE(font_Rasterise("Arial", 22, 0, &wide));
    auto width = [](const GFontGlyph& glyph) { return glyph.right - glyph.left; };
    EXPECT_LT(width(Glyph(narrow, 'm')), 0.9f * width(Glyph(wide, 'm')));
}

// Upright stems and the feet of letters meet the page's pixels: an "I" has full rows from head to foot.
TEST(FontPages, LettersAreSharp) {
    FontPages font;
    ASSERT_TRUE(font_Rasterise("Arial", 22, FONT_BOLD, &font));
    const GFontGlyph& glyph = Glyph(font, 'I');
    int left = static_cast<int>(glyph.left * 256), right = static_cast<int>(glyph.right * 256);
    std::vector<uint32_t> rows;   // the most that a pixel of each row is covered
    for (int y = static_cast<int>(glyph.top * 256); y < static_cast<int>(glyph.bottom * 256); ++y) {
        uint32_t most = 0;
        for (int x = left; x < right; ++x) {
            uint32_t pixel = font.pages[0][static_cast<size_t>(y * 256 + x)];
            most = std::max(most, pixel >> 24);
            // The alpha is the coverage and the colour stays white, so a soft edge has no dark
            // fringe. Where nothing is covered the colour does not matter.
            EXPECT_TRUE(pixel >> 24 == 0 || (pixel & 0xFFFFFF) == 0xFFFFFF);
        }
        rows.push_back(most);
    }
    EXPECT_GE(std::count(rows.begin(), rows.end(), 0xFFu), 10);
    // A head or foot between two pixel rows would leave a row whose greatest coverage lies between
    // 0 and 0xFF.
    for (uint32_t most : rows) EXPECT_TRUE(most == 0 || most == 0xFF) << most;
}
