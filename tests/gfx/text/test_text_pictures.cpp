// Text and tiled pictures as the real device draws them, pixel by pixel.
#include "gfx/text/text_scenes.h"
#include <gtest/gtest.h>
#include <set>

// The part of two colours that differs most.
static int Distance(uint32_t a, uint32_t b) {
    // Alpha is left out, so a picture and its source can differ there.
    int most = 0;
    for (int shift : {0, 8, 16})
        most = std::max(most, std::abs(static_cast<int>(a >> shift & 255) - static_cast<int>(b >> shift & 255)));
    return most;
}

TEST(TextPictures, GlyphsKeepTheirPixels) {
    RealGhw ghw;
    ASSERT_TRUE(ghw.ok);
    // The page is made after the device and so destroyed before it, which lets its fonts be freed
    // while the device still exists.
    struct : Page {
        Fonts fonts;
        void Draw() override { font_DrawText(fonts[Fonts::TITLE], 40, 30, "R", WHITE); }
    } page;
    Picture picture = page.Show(0xFF000000);
    Bytes file;
    FontPages font;
    ASSERT_TRUE(file_ReadAll(Fonts::FILES[Fonts::TITLE], &file) && font_ReadFNT0(file, &font));
    const GFontGlyph& glyph = font.glyphs['R' - FONT_FIRST];
    int left = static_cast<int>(glyph.left * 256), top = static_cast<int>(glyph.top * 256);
    int full = 0;
    for (int y = 0; y < static_cast<int>((glyph.bottom - glyph.top) * 256); ++y)
        for (int x = 0; x < static_cast<int>((glyph.right - glyph.left) * 256) - 1; ++x) {
            uint32_t texel = font.pages[0][static_cast<size_t>((top + y) * 256 + left + x)];
            // Over black, white text shows the texel's brightness times its alpha. Multiplying by
            // 0x010101 below puts that value into red, green and blue.
            uint32_t covered = (texel >> 24) * (texel & 255) / 255;   // its rim is black
            full += covered == 255;
            ASSERT_LE(
                Distance(picture.pixels[static_cast<size_t>((30 + y) * picture.width + 40 + x)], covered * 0x010101), 2)
                << x << "," << y;
        }
    // A glyph that is black throughout would match a black picture, so some texels must be fully
    // white.
    EXPECT_GT(full, 10);
}

TEST(TextPictures, TilesMeetWithoutASeam) {
    RealGhw ghw(TEXT_PAGE_WIDTH, TEXT_PAGE_HEIGHT);
    ASSERT_TRUE(ghw.ok);
    // The cap has to be in place before the page loads its picture, as the cutting is done then.
    // 800 by 600 needs 4 tiles across and 3 down, which makes the 12 expected below.
    Ghw::device.quirks.textureSizeCap = 256;
    test_UseContent();
    struct : Page {
        GImage* image = LoadPicture("mnurelod.pcx", 0x600);
        void Draw() override { Ghw::DrawImage(image, {0, 0, TEXT_PAGE_WIDTH, TEXT_PAGE_HEIGHT}, FULL); }
    } page;
    ASSERT_EQ(page.image->tilesAcross * page.image->tilesDown, 12);
    Picture picture = page.Show();
    GImageRecord source;
    // The source is read a second time to get its pixels whole. The picture fills the page at its
    // own size, so the same index means the same place in both.
    ASSERT_EQ(ImportPCXFromPff32(&source, "mnurelod.pcx"), 0);
    int most = 0;
    for (size_t i = 0; i < picture.pixels.size(); ++i)
        most = std::max(most, Distance(picture.pixels[i], source.pixels[i]));
    EXPECT_LE(most, 1);
}

TEST(TextPictures, AResetLosesNothing) {
    RealGhw ghw(TEXT_PAGE_WIDTH, TEXT_PAGE_HEIGHT);
    ASSERT_TRUE(ghw.ok);
    BriefingPage page;
    Picture before = page.Show();
    ASSERT_GT(std::set(before.pixels.begin(), before.pixels.end()).size(), 100u) << "it shows nothing";
    // The size stays the same and the page isn't built again, so its fonts and pictures have to
    // come through the change of mode by themselves.
    ASSERT_EQ(Ghw::ChangeMode(TEXT_PAGE_WIDTH, TEXT_PAGE_HEIGHT, true, CLASS_C32_D32, 0, false), 0);
    EXPECT_EQ(page.Show().pixels, before.pixels);
}
