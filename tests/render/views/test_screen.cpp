// The virtual screen: what is scaled and clipped where, and a look at single pixels of the page of ./check shots.
#include "gfx/ghw/ghw_fixture.h"
#include "render/screen/screen.h"
#include "render/screen/tints.h"
#include "render/views/screen_page.h"

TEST(Screen, ScalesRoundedBothWays) {
    struct {
        int width, height, x, y, screenX, screenY;
    } const cases[] = {
        {1280, 1024, 512, 384, 640, 512}, {1280, 1024, 1023, 767, 1279, 1023}, {1024, 768, 777, 333, 777, 333},
        {800, 600, 1, 1, 1, 1},           {800, 600, 1024, 768, 800, 600},     {640, 480, 0, 0, 0, 0},
    };
    for (const auto& c : cases) {
        RenderScreen screen{c.width, c.height};
        int x = c.x, y = c.y;
        EXPECT_EQ(scr_VirtualToScreen(screen, &x, &y), c.screenY);
        EXPECT_EQ(x, c.screenX);
        scr_ScreenToVirtual(screen, &x, &y);
        EXPECT_NEAR(x, c.x, 1);
        EXPECT_NEAR(y, c.y, 1);
    }
    int y = 768;
    EXPECT_EQ(scr_VirtualToScreen({800, 600}, nullptr, &y), 600);
    EXPECT_EQ(scr_VirtualToScreen({800, 600}, nullptr, nullptr), 0);
}

struct ScreenDrawing : GhwTest {
    RenderScreen screen{640, 480};
    ScreenDrawing() {
        math_Init();
        Start();
        scr_ResetClip(&screen);
    }
    // The corners of what was drawn last, and how many draws there were.
    std::vector<GhwVertex2D> Last() {
        if (gpu.draws.empty()) return {};
        const Bytes& bytes = gpu.draws.back().vertices;
        std::vector<GhwVertex2D> v(bytes.size() / sizeof(GhwVertex2D));
        std::memcpy(v.data(), bytes.data(), v.size() * sizeof v[0]);
        return v;
    }
};

TEST_F(ScreenDrawing, LinesAreClippedToTheirFrame) {
    screen.clipLeft = 100, screen.clipTop = 50, screen.clipRight = 199, screen.clipBottom = 149;
    struct {
        int x0, y0, x1, y1;
        bool drawn;
        int cx0, cy0, cx1, cy1;
    } const cases[] = {
        {110, 60, 120, 70, true, 110, 60, 120, 70},
        {0, 100, 300, 100, true, 100, 100, 199, 100},
        {150, 300, 150, 0, true, 150, 149, 150, 50},
        {50, 50, 150, 150, true, 100, 100, 149, 149},
        {0, 0, 90, 400, false},      // left of it
        {60, 49, 120, 20, false},    // above it
        {0, 100, 110, 10, false},    // past its corner
        {100, 50, 100, 50, false},   // a point
        {-2000000000, 100, 2000000000, 100, true, 100, 100, 199, 100},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << c.x0 << "," << c.y0 << " to " << c.x1 << "," << c.y1);
        gpu.Forget();
        scr_DrawLineAlpha(screen, c.x0, c.y0, c.x1, c.y1, 0x00123456, 0x80);
        ASSERT_EQ(gpu.draws.size(), c.drawn ? 1u : 0u);
        if (!c.drawn) continue;
        auto v = Last();
        EXPECT_EQ(v[0].x, c.cx0);
        EXPECT_EQ(v[0].y, c.cy0);
        EXPECT_EQ(v[1].x, c.cx1);
        EXPECT_EQ(v[1].y, c.cy1);
        EXPECT_EQ(v[0].diffuse, 0x80123456u);
    }
}

TEST_F(ScreenDrawing, VirtualLinesAreClippedBeforeTheyAreScaled) {
    scr_DrawLineVirtual(screen, -100, 100, 100, 100, 0xFF0000);
    auto v = Last();
    ASSERT_EQ(v.size(), 2u);
    EXPECT_EQ(v[0].x, 0);
    EXPECT_EQ(v[1].x, 63);
    EXPECT_EQ(v[0].y, 63);
    EXPECT_EQ(v[0].diffuse, 0xFFFF0000u);
    gpu.Forget();
    scr_DrawLineVirtual(screen, 1024, 0, 1200, 700, 0xFF0000);
    EXPECT_TRUE(gpu.draws.empty());
}

TEST_F(ScreenDrawing, SmallAndLargeRoundThings) {
    scr_DrawCircle(screen, {100, 100, 0, 0xFFFFFF, 0xFFFFFF});
    EXPECT_TRUE(gpu.draws.empty());
    // Four vertices for each corner, the first corner twice; three bands of two triangles a segment.
    struct {
        float radius;
        size_t segments;
    } const cases[] = {{0.1f, 4}, {6, 25}, {400, 95}};
    for (const auto& c : cases) {
        gpu.Forget();
        scr_DrawRing({320, 240, 0.5f, c.radius, 4, 0, 0xFFFFFFFF}, 0);
        ASSERT_EQ(gpu.draws.size(), 1u);
        EXPECT_EQ(gpu.draws[0].count, static_cast<int>(c.segments * 6));
    }
}

TEST_F(ScreenDrawing, DigitsBelowAHundredAreTwo) {
    constexpr int SEGMENTS[] = {6, 2, 5, 5, 4, 5, 6, 3, 7, 6};
    struct {
        int value, lines;
    } const cases[] = {{7, SEGMENTS[0] + SEGMENTS[7]},
                       {105, SEGMENTS[1] + SEGMENTS[0] + SEGMENTS[5]},
                       {-3, 2 * SEGMENTS[0]},
                       {123456, 3 * SEGMENTS[9]}};
    for (const auto& c : cases) {
        gpu.Forget();
        scr_DrawDigits(10, 10, 8, 16, c.value);
        EXPECT_EQ(gpu.draws.size(), static_cast<size_t>(c.lines)) << c.value;
    }
}

// Without depth, whatever lies there; and only the damage has its colour cut out by a picture.
TEST_F(ScreenDrawing, AnUnknownTintKeepsTheMaterial) {
    Ghw::SelectMaterial(Ghw::GetDefaultMaterial(MATERIAL_ADDED), 0);
    uint32_t source = gpu.states.render[RS_SRCBLEND], dest = gpu.states.render[RS_DESTBLEND];
    render_DrawScreenTint(0xFFFFFFFF, 4);
    EXPECT_EQ(gpu.states.render[RS_SRCBLEND], source);
    EXPECT_EQ(gpu.states.render[RS_DESTBLEND], dest);
    auto v = Last();
    ASSERT_EQ(v.size(), 4u);
    EXPECT_EQ(v[3].x, 640);
    EXPECT_EQ(v[3].y, 480);
    EXPECT_EQ(v[3].u0, 1);
}

// Colours that the page must have, at two sizes of the screen.
TEST(ScreenPicture, LooksTheSameAtEverySize) {
    for (auto [width, height] : {std::pair(1024, 768), std::pair(800, 600)}) {
        ScreenPage page(width, height);
        ASSERT_TRUE(page.layer.ok);
        Picture picture = page.Show();
        auto at = [&](int x, int y) {
            scr_VirtualToScreen(scr_Main, &x, &y);
            return picture.pixels[static_cast<size_t>(y * picture.width + x)] & 0xFFFFFF;
        };
        EXPECT_EQ(at(400, 140), 0x305878u);          // the filled circle
        EXPECT_EQ(at(520, 140), 0x303840u);          // the ring is empty
        EXPECT_EQ(at(520, 190) >> 8 & 255, 0xE0u);   // and green
        EXPECT_EQ(at(60, 283), 0x00FF00u);           // 35 percent: green up to there
        EXPECT_EQ(at(200, 283), 0x000000u);
        EXPECT_EQ(at(60, 313), 0xE0E000u);
        uint32_t dark = at(50, 470), shaded = at(770, 470), fade = at(490, 470);
        EXPECT_GT(dark & 255, 150u);   // the flash
        EXPECT_LT(shaded & 255, 0x18u);
        EXPECT_EQ(fade & 255, fade >> 15 & 254u);   // twice as much blue as red
    }
}
