// Text on a recorded device: where every glyph goes, and how texts are wrapped.
#include "core/files/files.h"
#include "gfx/ghw/frame/draw2d.h"
#include "gfx/ghw/ghw_fixture.h"
#include "gfx/text/fonthandle.h"
#include "support/support.h"
#include <cstring>

using Pens = std::vector<float>;

// Each test starts the recorded device, loads one small font built in memory and then reads back
// the draws that the device was given, so the expected numbers follow from the glyph size alone.
// The helpers below read everything recorded since the last gpu.Forget(), which is why a loop over
// cases calls it before each case.
struct TextTest : GhwTest {
    GFont* font = nullptr;

    void SetUp() override {
        ASSERT_EQ(Start(), 0);
        font = Ghw::CreateFont();
        ASSERT_EQ(font->LoadFNT0(FontFile()), 0);
        // SetUp ends with an empty record, so a count such as gpu.draws.size() holds just what the
        // test itself draws.
        gpu.Forget();
    }
    void TearDown() override { Ghw::FreeFont(font); }

    // Every character is 8 texels wide and 12 high, and moves the pen by 7. Lower-case letters are on a second page.
    static Bytes FontFile() {
        FontPages pages;
        pages.pages.resize(2, FontPage(FONT_PAGE_EDGE * FONT_PAGE_EDGE, 0xFFFFFFFF));
        pages.pages[1].assign(FONT_PAGE_EDGE * FONT_PAGE_EDGE, 0x80804020);
        // The glyphs share the top left corner of their page. As a step is 7 but a glyph is 8
        // wide, n characters take 7 * (n - 1) + 8: 15 for two and 29 for four.
        pages.glyphs.fill({0, 0, 0, 8 / 256.0f, 12 / 256.0f});
        for (size_t c = 'a'; c <= 'z'; ++c) pages.glyphs[c - FONT_FIRST].page = 1;
        return font_WriteFNT0(pages);
    }

    std::vector<GhwVertex2D> Vertices(uint32_t type) const {
        std::vector<GhwVertex2D> all;
        for (const GpuDraw& draw : gpu.draws) {
            if (draw.type != type) continue;
            // A draw counts primitives, not vertices: a line has 2 and a triangle 3, so 128
            // triangles give 384 vertices.
            size_t count = static_cast<size_t>(draw.count) * (type == PT_LINELIST ? 2 : 3), first = all.size();
            all.resize(first + count);
            std::memcpy(&all[first], draw.vertices.data(), count * sizeof(GhwVertex2D));
        }
        return all;
    }
    // The left edge of each glyph, as the pen that it was drawn at.
    Pens DrawnAt() const {
        Pens pens;
        auto vertices = Vertices(PT_TRIANGLELIST);
        // A glyph is two triangles, so a new one begins at every sixth vertex. Its left edge lies
        // half a pixel before the pen, and 99.5 means a pen at 100. The pens come in the order of
        // drawing, which is not that of the text once both pages are used.
        for (size_t i = 0; i < vertices.size(); i += 6) pens.push_back(vertices[i].x + 0.5f);
        return pens;
    }
    // "3@50 2@62": glyphs in each line and its y.
    std::string DrawnLines() const {
        std::map<int, int> lines;
        auto vertices = Vertices(PT_TRIANGLELIST);
        // Vertex 1 of the six is the top left corner, where vertex 0 is the bottom left. The map
        // sorts the lines by y, whatever order they were drawn in.
        for (size_t i = 1; i < vertices.size(); i += 6) ++lines[static_cast<int>(vertices[i].y + 0.5f)];
        std::string text;
        for (auto [y, count] : lines)
            text += (text.empty() ? "" : " ") + std::to_string(count) + "@" + std::to_string(y);
        return text;
    }
};

// The left, right and top edges move by half a pixel, 100 to 99.5 and 50 to 49.5, but the bottom
// stays at 50 + 12 = 62. The quad is then 12.5 high and reaches 12.5 texels down the page, so a
// texel still fills one pixel.
TEST_F(TextTest, GlyphsMeetThePixels) {
    ASSERT_EQ(font->DrawText(100, 50, 0x80112233, "AB", 1, 1, 0, 0.25f), 0);
    auto v = Vertices(PT_TRIANGLELIST);
    ASSERT_EQ(v.size(), 12u);
    EXPECT_EQ(v[0].x, 99.5f);
    EXPECT_EQ(v[2].x, 107.5f);
    EXPECT_EQ(v[1].y, 49.5f);
    EXPECT_EQ(v[0].y, 62.0f);
    EXPECT_EQ(v[0].v0, 12.5f / 256);
    EXPECT_EQ(v[2].u0, 8 / 256.0f);
    EXPECT_EQ(v[0].z, 0.25f);
    EXPECT_EQ(v[0].diffuse, 0x80112233);
    EXPECT_EQ(v[6].x, 106.5f);
}

TEST_F(TextTest, TagsTabsAndAlignmentMoveThePen) {
    // Centred, "AB" starts at 100 - 7.5, and its second glyph is expected at 100 instead of 99.5.
    // An unclosed tag is drawn as text, a backslash turns the < after it into a character, and an
    // unknown tag vanishes. A tab goes to a stop counted from the start of the text, and the T tag
    // overrides the font's width; at width 0 the tab is drawn like a character. The last text is
    // in two pieces because \x01B would be read as one escape.
    struct {
        const char* text;
        int tabWidth;
        uint32_t flags;
        Pens pens;
    } cases[] = {
        {"AB", 0, 0, {100, 107}},
        {"AB", 0, TEXT_CENTRED, {92.5f, 100}},   // 15 wide
        {"AB", 0, TEXT_RIGHT, {85, 92}},
        {"<B", 0, 0, {100, 107}},
        {"\\<B>A", 0, 0, {100, 107, 114, 121}},
        {"<U><X>A", 0, 0, {100}},
        {"<U>A", 0, TEXT_TAGS_OFF, {100, 107, 114, 121}},
        {"<U>A", 0, TEXT_TAGS_OFF | TEXT_RIGHT, {71, 78, 85, 92}},
        {"A\tB", 32, 0, {100, 132}},
        {"<T 40>A\tB", 32, 0, {100, 140}},
        {"A\tB", 0, 0, {100, 107, 114}},
        {"A\r\n\n\x7F\x01"
         "B",
         0,
         0,
         {100, 100}},
    };
    for (const auto& c : cases) {
        gpu.Forget();
        font->SetTabWidth(c.tabWidth);
        font->DrawText(100, 50, 0, c.text, 1, 1, c.flags, 0);
        EXPECT_EQ(DrawnAt(), c.pens) << c.text << " " << c.flags;
    }
}

TEST_F(TextTest, TagsChangeTheColour) {
    // A colour tag makes the text opaque, and so does CO, which brings back the red, green and
    // blue of the call but not its alpha. 000000 leaves the colour of the call alone, alpha
    // included. CH lightens each part, 40 to 5F, and a minus before C changes nothing.
    struct {
        const char* text;
        uint32_t color, drawn;
    } cases[] = {
        {"A", 0x80402010, 0x80402010},           {"<C 0a0B0c>A", 0x80402010, 0xFF0A0B0C},
        {"<c 000000>A", 0x80402010, 0x80402010}, {"<C 123456><CO>A", 0x80402010, 0xFF402010},
        {"<ch>A", 0x80402010, 0xFF5F3F1F},       {"<-C 123456>A", 0x80402010, 0xFF123456},
    };
    for (const auto& c : cases) {
        gpu.Forget();
        font->DrawText(0, 0, c.color, c.text, 1, 1, 0, 0);
        EXPECT_EQ(Vertices(PT_TRIANGLELIST).at(0).diffuse, c.drawn) << c.text;
    }
}

TEST_F(TextTest, StylesCarryOnThroughAState) {
    GFontTagState state;
    state.color = state.baseColor = 0xFF102030;
    // The state's colour wins over the 0x12345678 of the call.
    font->DrawTextTagged(0, 0, 0x12345678, "<BU>A<-U>A", 0, 0, &state);
    EXPECT_TRUE(state.bold && !state.underline);
    // Bold draws a glyph twice, one pixel apart, so the two letters give four pens.
    EXPECT_EQ(DrawnAt(), (Pens{0, 1, 7, 8}));
    EXPECT_EQ(Vertices(PT_TRIANGLELIST)[0].diffuse, 0xFF102030);
    gpu.Forget();
    // The state is still bold from the first call: the first A is doubled, and the one after the
    // closing tag is not.
    font->DrawTextTagged(0, 0, 0, "A<-B>A", 0, 0, &state);
    EXPECT_EQ(DrawnAt(), (Pens{0, 1, 7}));
    gpu.Forget();
    font->DrawText(0, 0, 0, "A", 1, 1, TEXT_ITALIC, 0);
    auto v = Vertices(PT_TRIANGLELIST);
    // Italics push the top edge to the right by two eighths of the height, 3.125 pixels here.
    EXPECT_EQ(v[1].x - v[0].x, 2 * 12.5f / 8);
}

TEST_F(TextTest, UnderlinesAndCaretsAreLines) {
    // An underlined glyph has one line, or two if it is bold, as each of its copies gets one. The
    // caret is the index of a character and -1 means none. It needs a glyph to stand under: index
    // 2 of "AB" is past the end, and index 1 of "A<B>" is a tag.
    struct {
        const char* text;
        uint32_t flags;
        int caret;
        size_t lines;
    } cases[] = {
        {"AB", 0, -1, 0},  {"AB", TEXT_UNDERLINED, -1, 2}, {"<BU>A", 0, -1, 2}, {"AB", 0, 1, 1}, {"AB", 0, 2, 0},
        {"A<B>", 0, 1, 0},
    };
    for (const auto& c : cases) {
        gpu.Forget();
        font->DrawText(10, 20, 0x8040C010, c.text, 1, 1, c.flags, 0, nullptr, c.caret);
        auto lines = Vertices(PT_LINELIST);
        ASSERT_EQ(lines.size(), 2 * c.lines) << c.text << " " << c.caret;
        if (lines.empty()) continue;
        // Each part is doubled and stops at FF, so 40 becomes 80, C0 becomes FF and 10 becomes 20.
        // Alpha stays 80.
        EXPECT_EQ(lines[0].diffuse, 0x8080FF20);   // no texture doubles it
        EXPECT_EQ(lines[0].y, 31.0f);
        EXPECT_EQ(lines[1].x - lines[0].x, 8);
    }
}

TEST_F(TextTest, GlyphsAreDrawnInBatchesOfAPage) {
    // A batch holds 64 glyphs: 70 make one draw of 128 triangles and one of 12 for the six left
    // over.
    font->DrawText(0, 0, 0, std::string(70, 'A').c_str(), 1, 1, 0, 0);
    ASSERT_EQ(gpu.draws.size(), 2u);
    EXPECT_EQ(gpu.draws[0].count, 128);
    EXPECT_EQ(gpu.draws[1].count, 12);

    gpu.Forget();
    font->DrawText(0, 0, 0, "<C 112233>AbC", 1, 1, 0, 0);
    // The glyphs are sorted by page. A and C go out first, at 0 and 14, then b from the second
    // page at 7, which still has the colour of the tag.
    EXPECT_EQ(DrawnAt(), (Pens{0, 14, 7}));
    ASSERT_EQ(gpu.draws.size(), 2u);
    EXPECT_EQ(Vertices(PT_TRIANGLELIST)[12].diffuse, 0xFF112233);
    EXPECT_EQ(gpu.Count("SetTexture", {0, 1}), 2);

    gpu.Forget();
    font->DrawText(0, 0, 0, std::string(1000, 'A').c_str(), 1, 1, 0, 0);
    EXPECT_EQ(DrawnAt().size(), 1000u);
}

TEST_F(TextTest, Measures) {
    // The width is that of the longest line. Each line break adds a line, even at the end of the
    // text, and an empty text is one line high. Tags take no room, and the T tag doesn't change a
    // measured tab: 32 + 8 is 40 with or without it.
    struct {
        const char* text;
        int tabWidth;
        int width, height;
    } cases[] = {
        {"", 0, 0, 12},       {"AB", 0, 15, 12},          {"AB\nA\n", 0, 15, 36},
        {"A\tB", 32, 40, 12}, {"<T 99>A\tB", 32, 40, 12}, {"<B>A\\<", 0, 15, 12},
    };
    for (const auto& c : cases) {
        int width, height;
        font->SetTabWidth(c.tabWidth);
        ASSERT_EQ(font->MeasureTextUnit(c.text, &width, &height), 0);
        EXPECT_EQ(width, c.width) << c.text;
        EXPECT_EQ(height, c.height) << c.text;
    }
    int width = 5, height;
    EXPECT_EQ(font->MeasureText(nullptr, &width, &height, 1, 1), -1);
    // A failed call leaves the caller's width as it was.
    EXPECT_EQ(width, 5);
    font->MeasureText("AB", &width, &height, 2, 3);
    EXPECT_EQ(width, 30);
    EXPECT_EQ(height, 36);
    EXPECT_EQ(font->GetCharSize('\n', &width, &height), -1);
    EXPECT_EQ(font->GetCharSize('A', &width, &height), 0);
    // This is the step to the next glyph, not the 8 texels of the picture.
    EXPECT_EQ(width, 7);
    EXPECT_EQ(font->GetGlyphGap(), 0);
}

TEST_F(TextTest, FontsForWiderScreensAreDrawnSmaller) {
    Bytes file = FontFile();
    // The screen width that the font was made for is stored here, low byte first.
    file[4] = 1600 & 0xFF, file[5] = 1600 >> 8;
    ASSERT_EQ(font->LoadFNT0(file), 0);
    gpu.Forget();
    font->DrawText(100, 0, 0, "AAAA", 1, 1, TEXT_CENTRED, 0);
    Pens pens = DrawnAt();
    EXPECT_EQ(pens[0], 100 - 29 / 4.0f);   // half of 29 texels, at half their size
    EXPECT_EQ(Vertices(PT_TRIANGLELIST)[2].x - Vertices(PT_TRIANGLELIST)[0].x, 4);
}

TEST_F(TextTest, IntoMemoryIsCutAtTheEdges) {
    font->DrawTextToBuffer(0, 0, 0xFFFFFF, "A", 0);   // no target, no pixels: nothing
    // SetUp loaded the font without this flag, so it is set first and the font loaded again.
    font->keepPixels = true;
    ASSERT_EQ(font->LoadFNT0(FontFile()), 0);
    std::vector<uint32_t> pixels(20 * 20, 0x00102030);
    // The target is 18 by 16 with rows 20 apart, which leaves two columns and four rows of the
    // buffer outside it to show a write past the edge.
    font->target = {pixels.data(), 18, 16, 20};
    for (float x : {-100.0f, -4.0f, 14.0f, 100.0f})
        for (float y : {-100.0f, -5.0f, 10.0f, 100.0f}) font->DrawTextToBuffer(x, y, 0xFFFFFF, "<BU>A", 0);
    EXPECT_EQ(pixels[18], 0x00102030u);
    EXPECT_EQ(pixels[16 * 20], 0x00102030u);
    EXPECT_NE(pixels[0], 0x00102030u);
    EXPECT_NE(pixels[15 * 20 + 17], 0x00102030u);

    std::fill(pixels.begin(), pixels.end(), 0x00102030);
    font->DrawTextToBuffer(2, 1, 0xFF80FF40, "a", 0);   // page 1: 0x80804020
    // The texel is multiplied by the text colour and mixed half and half with the background, as
    // its alpha is 0x80. Red gives 40 and green 47. Blue loses its low bits before the mix, not
    // after, and gives 28. The order of the shifts matters, since the comparison is exact.
    uint32_t red = (0x80 * 0x80 * 0x80 + 0x10 * 0x80 * 256) >> 16,
             green = (0x40 * 0xFF * 0x80 + 0x20 * 0x80 * 256) >> 16;
    uint32_t blue = ((0x20 * 0x40 >> 8) * 0x80 + 0x30 * 0x80) >> 8;
    EXPECT_EQ(pixels[1 * 20 + 2], red << 16 | green << 8 | blue);
    EXPECT_EQ(pixels[0 * 20 + 2], 0x00102030u);
    EXPECT_EQ(pixels[1 * 20 + 10], 0x00102030u);
}

TEST_F(TextTest, HandlesHalveTheColour) {
    ASSERT_TRUE(file_Replace("test.fnt", FontFile()));
    FontHandle handle;
    // The scale is in fixed point, where 0x8000 is a half.
    ASSERT_TRUE(font_Load("test.fnt", &handle, 0x8000));
    EXPECT_EQ(handle.xScale, 0.5f);
    font_DrawText(handle, 0, 0, "A", 0x80FFFFFF);
    font_DrawTextRightAlpha(handle, 0, 0, "A", 0x80C0FFFF);
    font_PrintF(handle, 512, 384, "A", 0);
    auto v = Vertices(PT_TRIANGLELIST);
    ASSERT_EQ(v.size(), 18u);
    // The plain call drops the alpha of its colour and draws opaque, while the Alpha call keeps
    // 0x80. Both halve the parts: FF to 7F, C0 to 60.
    EXPECT_EQ(v[0].diffuse, 0xFF7F7F7F);
    EXPECT_EQ(v[6].diffuse, 0x80607F7F);
    EXPECT_EQ(v[13].x, 319.5f);
    EXPECT_EQ(v[13].y, 239.5f);
    // Half of 15 is 7.5, and the fraction is dropped.
    EXPECT_EQ(font_TextWidth("AB", handle), 7);
    EXPECT_EQ(font_CharHeight('A', handle), 6);
    font_Free(&handle);

    EXPECT_FALSE(font_Load("missing.fnt", &handle, 0x8000));
    EXPECT_EQ(handle.xScale, 1);
    int width, height;
    // After a failed load the handle has no font, and each call on it must return 0 instead of
    // using one.
    EXPECT_EQ(font_DrawText(handle, 0, 0, "A", 0), 0);
    EXPECT_EQ(font_TextWidth("A", handle) + font_CharHeight('A', handle), 0);
    EXPECT_EQ(font_MeasureText("A", handle, &width, &height), 0);
    EXPECT_EQ(font_DrawWrapped("A", handle, 0, 0, 40, 0, 0, 0, 0), 0);
}

TEST_F(TextTest, WrapsIntoABox) {
    // Five characters are 36 wide and fit into 40, six are 43 and don't. A bottom of 0 sets no
    // limit. With 30 there is room for two lines, and the result 2 is the line to go on from,
    // where 0 means that the text is finished. firstLine skips lines and starts the next at the
    // top. An empty line is half as high, so B lands at 12 + 6 = 18. A tag is no place to break:
    // "AAAA<C 112233>BBB" is cut after five letters.
    struct {
        const char* text;
        int bottom, firstLine;
        int result;
        const char* lines;
    } cases[] = {
        {"AAA BBB CCC", 0, 0, 0, "3@0 3@12 3@24"},
        {"AAA BBB CCC", 0, 2, 0, "3@0"},
        {"AAA BBB CCC DDD", 30, 0, 2, "3@0 3@12"},
        {"AAAAAAAAAAAA", 0, 0, 0, "5@0 5@12 2@24"},
        {"AAAAA BB", 0, 0, 0, "5@0 2@12"},
        {"A\r\n\r\nB", 0, 0, 0, "1@0 1@18"},
        {"A\nB", 0, 0, 0, "1@0 1@12"},
        {"AAA <C 112233>BBB", 0, 0, 0, "3@0 3@12"},
        {"AAAA<C 112233>BBB", 0, 0, 0, "5@0 2@12"},
        {"", 0, 0, 0, ""},
    };
    FontHandle handle{font, 1, 1};
    for (const auto& c : cases) {
        gpu.Forget();
        EXPECT_EQ(font_DrawWrapped(c.text, handle, 0, 0, 40, c.bottom, 0, 0xFFFFFFFF, c.firstLine), c.result) << c.text;
        EXPECT_EQ(DrawnLines(), c.lines) << c.text;
    }
    EXPECT_EQ(font_DrawWrapped("A", handle, 0, 0, 5, 12, 0, 0xFFFFFFFF, 0), 0);   // wider than its box, yet all of it
    gpu.Forget();
    // Flag 4 centres each line by itself, (40 - 22) / 2 = 9 and (40 - 15) / 2 = 12.5. Flag 5 puts
    // B at 40 - 8 = 32.
    font_DrawWrapped("AAA BB", handle, 0, 0, 40, 0, 4, 0xFFFFFFFF, 0);
    font_DrawWrapped("B", handle, 0, 0, 40, 0, 5, 0xFFFFFFFF, 0);
    EXPECT_EQ(DrawnAt(), (Pens{9, 16, 23, 12.5f, 20, 32}));
}

TEST_F(TextTest, WrapsIntoMemoryWithIndents) {
    font->keepPixels = true;
    ASSERT_EQ(font->LoadFNT0(FontFile()), 0);
    font->SetTabWidth(10);
    std::vector<uint32_t> pixels(60 * 60);
    font->target = {pixels.data(), 60, 60, 60};
    // A paragraph's first line is indented by 10, the tab width set above, and a line made by
    // wrapping is not. AAA is at 0, BBB at 12, the empty line takes 6, and CC covers the rows from
    // 30 to 41.
    EXPECT_EQ(font_DrawWrappedEx("AAA BBB\r\rCC", font, 0, 0, 40, 0, 0, 0xFFFFFFFF, 0, true, false), 0);
    auto leftOfRow = [&](int y) {
        // A row without a drawn pixel gives 60, the width of the buffer.
        return std::find_if(&pixels[y * 60], &pixels[y * 60 + 60], [](uint32_t p) { return p; }) - &pixels[y * 60];
    };
    EXPECT_EQ(leftOfRow(6), 10);
    EXPECT_EQ(leftOfRow(20), 0);
    EXPECT_EQ(leftOfRow(36), 10);   // after an empty line of half the height
    EXPECT_EQ(leftOfRow(50), 60);
}

TEST_F(TextTest, FitsTextByCuttingIt) {
    FontHandle handle{font, 1, 1};
    // The texts are arrays because font_FitText shortens them in place. "AAA BBB" needs two lines
    // in 30 and keeps its first. A word without a break and an empty text count as one line, and a
    // handle without a font gives 0.
    char text[] = "AAA BBB", one[] = "AAAAAAAAA", empty[] = "";
    EXPECT_EQ(font_FitText(handle, text, 30, 0), 2);
    EXPECT_EQ(std::string(text), "AAA");
    EXPECT_EQ(font_FitText(handle, one, 30, 0), 1);
    EXPECT_EQ(font_FitText(handle, empty, 0, 0), 1);
    EXPECT_EQ(font_FitText({}, one, 30, 0), 0);
}
