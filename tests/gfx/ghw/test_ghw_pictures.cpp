// What the graphics layer really draws, pixel by pixel, on the real device.
#include "gfx/ghw/ghw_scenes.h"
#include "gfx/ghw/machine/speed.h"
#include <gtest/gtest.h>
#include <set>

namespace {

// Draws pages on a real device and compares the pixels that come back: chosen points of the 2D
// page against known colours, and whole pages before and after a mode change or a speed test. Each
// test sets up its own RealGhw and stops at once if that fails. A page object outlives the mode
// change, so Refill has to run before it is shown again.
TEST(GhwPictures, LinesRectanglesAndTexturesLieOnExactPixels) {
    RealGhw layer;
    ASSERT_TRUE(layer.ok);
    Page2D page;
    Picture p = page.Show(0xff303840);
    // Rows lie one after the other without padding. The expected colours have an empty top byte
    // although the page is cleared with 0xff303840.
    auto at = [&](int x, int y) { return p.pixels[static_cast<size_t>(y * p.width + x)]; };
    constexpr uint32_t BACK = 0x303840, RED = 0xff6040, GREY = 0xe0e0e0, YELLOW = 0xffff00;
    struct {
        int x, y;
        uint32_t color;
    } cases[] = {
        {19, 50, BACK},    {20, 50, RED},       {21, 50, BACK},      {22, 50, GREY},
        {23, 50, BACK},                                                                 // lines two pixels apart
        {20, 19, BACK},    {20, 20, RED},       {20, 99, RED},       {20, 100, BACK},   // without their last pixel
        {160, 20, YELLOW}, {260, 20, YELLOW},   {260, 100, YELLOW},  {160, 100, YELLOW},
        {161, 21, BACK},   {169, 60, BACK},     {170, 60, 0xc03030}, {179, 60, 0xc03030},
        {180, 60, BACK},   // a rectangle of ten pixels
        {175, 29, BACK},   {175, 30, 0xc03030}, {175, 89, 0xc03030}, {175, 90, BACK},
    };
    for (auto& c : cases) EXPECT_EQ(at(c.x, c.y), c.color) << c.x << "," << c.y;
    // Even sums are dark, odd ones white: (0,0) is 0x202020, (1,0) is white. The assertion ends
    // the test at the first wrong texel instead of reporting up to 4096.
    for (int y = 0; y < 64; ++y)
        for (int x = 0; x < 64; ++x)
            ASSERT_EQ(at(290 + x, 20 + y), (x + y) % 2 ? 0xffffffu : 0x202020u) << x << "," << y;
}

template <class P> void ExpectTheSameAfterAReset(const char* name) {
    RealGhw layer;
    ASSERT_TRUE(layer.ok);
    P page;
    Picture before = page.Show();
    // Two blank pictures would be equal as well, so more than ten different colours are required
    // first.
    ASSERT_GT(std::set(before.pixels.begin(), before.pixels.end()).size(), 10u) << name << " shows nothing";
    // A page that differs between two plain calls would make the comparison after the reset
    // worthless.
    EXPECT_EQ(page.Show().pixels, before.pixels) << name << " changes by itself";
    ASSERT_EQ(Ghw::ChangeMode(PAGE_WIDTH, PAGE_HEIGHT, true, CLASS_C32_D32, 0, false), 0);
    page.Refill();
    Picture after = page.Show();
    // A count gives a short message; comparing the vectors directly could print their contents.
    size_t different = 0;
    for (size_t i = 0; i < before.pixels.size(); ++i) different += before.pixels[i] != after.pixels[i];
    EXPECT_EQ(different, 0u) << name;
}

TEST(GhwPictures, TheSpeedTestDrawsAndLeavesNothingBehind) {
    RealGhw layer;
    ASSERT_TRUE(layer.ok);
    Page2D page;
    Picture before = page.Show(0xff303840);
    ASSERT_TRUE(Ghw::SpeedTest().Draw(4, /*milliseconds=*/10'000));
    EXPECT_EQ(page.Show(0xff303840).pixels, before.pixels);
}

TEST(GhwPictures, AResetLosesNothing) {
    ExpectTheSameAfterAReset<Page2D>("2D");
    ExpectTheSameAfterAReset<PageBlends>("blends");
    ExpectTheSameAfterAReset<PageFormats>("formats");
    ExpectTheSameAfterAReset<PageInPage>("picture in picture");
    ExpectTheSameAfterAReset<PageCube>("cube");
}

}   // namespace
