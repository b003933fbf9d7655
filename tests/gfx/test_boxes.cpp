// Frames of texts and panels.
#include "core/files/pff.h"
#include "gfx/framedbox.h"
#include "gfx/ghw/frame/draw2d.h"
#include "gfx/ghw/ghw_fixture.h"
#include "support/support.h"
#include <cstring>

// Builds framed boxes from small plain pictures and checks where each piece is placed and which
// part of its texture it shows. The constructor writes the pictures before it starts the layer; a
// test then creates a box, builds its textures and calls Drawn, which turns the recorded draw
// calls back into rectangles. The boxes live in a table shared by all tests, so the destructor
// empties it.
struct BoxTest : GhwTest {
    BoxTest() {
        pff_CloseAll();
        WriteTga("frame.tga", 64, 64, std::vector<uint32_t>(64 * 64, 0xff102030));
        WriteTga("grain.tga", 8, 4, std::vector<uint32_t>(8 * 4, 0xff808080));
        WriteTga("mark.tga", 32, 16, std::vector<uint32_t>(32 * 16, 0xffffffff));
        Start();
    }
    ~BoxTest() override { box_FreeAll(); }

    struct Quad {
        GhwRectF place, texture, pattern;
    };
    std::vector<Quad> Drawn(const FramedBox* box, const BoxRect& rect, int tab, float scale) {
        // Earlier draw calls are dropped, so that the list holds this box alone and its order can
        // be relied on: the inside comes first.
        gpu.Forget();
        box_Draw(box, rect, tab, scale, 255);
        std::vector<Quad> quads;
        for (const GpuDraw& draw : gpu.draws) {
            GhwVertex2D v[4];
            EXPECT_EQ(draw.vertices.size(), sizeof v);
            std::memcpy(v, draw.vertices.data(), std::min(sizeof v, draw.vertices.size()));
            // Vertex 0 is the top left corner and vertex 3 the bottom right one, which is enough
            // to describe an upright rectangle.
            quads.push_back({{v[0].x, v[0].y, v[3].x, v[3].y},
                             {v[0].u0, v[0].v0, v[3].u0, v[3].v0},
                             {v[0].u1, v[0].v1, v[3].u1, v[3].v1}});
        }
        return quads;
    }
};

static void ExpectRect(const GhwRectF& r, float left, float top, float right, float bottom) {
    EXPECT_FLOAT_EQ(r.left, left);
    EXPECT_FLOAT_EQ(r.top, top);
    EXPECT_FLOAT_EQ(r.right, right);
    EXPECT_FLOAT_EQ(r.bottom, bottom);
}

TEST_F(BoxTest, TheFrameScalesAndItsInsideRepeats) {
    FramedBox* box = box_Create("stdbox");
    EXPECT_EQ(box_Find("STDBOX"), box);
    box_BuildTextures(box, "frame.tga", "grain.tga", "", false);
    std::vector<uint32_t> pixels(64 * 64);
    Ghw::ReadTextureLevel(box->border, pixels.data(), 0);
    // The tiles are 16 pixels wide; this one starts at column 48 of row 0. The pixels just left of
    // it and just below it must survive.
    EXPECT_EQ(pixels[48], 0u);   // the centre tile is cut out
    EXPECT_EQ(pixels[47], 0xff102030u);
    EXPECT_EQ(pixels[16 * 64 + 48], 0xff102030u);
    EXPECT_EQ(box->centre->width, 16);

    auto quads = Drawn(box, {100, 50, 400, 250}, 0, 2);
    ASSERT_EQ(quads.size(), 9u);
    // A corner is 32 pixels at this scale. The inside begins one corner in from the sides, 100 +
    // 32, and a corner and a half from top and bottom, 50 + 48.
    ExpectRect(quads[0].place, 132, 98, 368, 202);
    // The inside repeats every 16 pixels of the screen even at scale 2, so 236 pixels show it
    // 14.75 times.
    EXPECT_FLOAT_EQ(quads[0].texture.right - quads[0].texture.left, 236 / 16.0f);
    ExpectRect(quads[1].place, 100, 50, 132, 82);   // a corner of 16 pixels, twice as large
    ExpectRect(quads[1].texture, 0.5f / 64, 0.5f / 64, 16.5f / 64, 16.5f / 64);
    // The grain follows the position on the screen: x = 132 plus half a pixel, divided by the
    // grain's width of 8.
    EXPECT_FLOAT_EQ(quads[1].pattern.right, 132.5f / 8);
    // The lower corners are drawn at nine tenths of their height.
    ExpectRect(quads[6].place, 100, 218, 132, 218 + 0.9f * 32);

    auto withTab = Drawn(box, {100, 50, 400, 250}, 100, 1);
    // The tab adds two pieces. Its middle begins after the 16-pixel corner and is 100 wide, and
    // the rest of the top edge starts two corner widths beyond the tab's length.
    ASSERT_EQ(withTab.size(), 11u);
    ExpectRect(withTab[2].place, 116, 50, 216, 66);
    EXPECT_FLOAT_EQ(withTab[4].place.left, 100 + 100 + 2 * 16);
    EXPECT_FLOAT_EQ(withTab[4].texture.left, 16.5f / 64);
}

TEST_F(BoxTest, TheMonogramKeepsItsShape) {
    FramedBox* box = box_Create("box");
    box_BuildTextures(box, "frame.tga", "", "mark.tga", true);
    auto quads = Drawn(box, {0, 0, 232, 82}, 0, 1);   // 200 x 50 inside
    ASSERT_EQ(quads.size(), 10u);
    ExpectRect(quads[0].place, 16, 16, 216, 66);
    // The mark is 32 x 16, twice as wide as high. Limited by the height of 50 it becomes 100 wide
    // and is centred: 16 + (200 - 100) / 2 = 66.
    ExpectRect(quads[1].place, 66, 16, 166, 66);
    EXPECT_EQ(Drawn(box, {0, 0, 232, 82}, 0, 1).size(), 10u);
    box_BuildTextures(box, "none.tga", "", "mark.tga", true);
    // Without a border picture the whole box stays undrawn, the monogram too.
    EXPECT_TRUE(Drawn(box, {0, 0, 232, 82}, 0, 1).empty());
}

TEST_F(BoxTest, ThereAreEight) {
    ProblemLog problems;
    // Equal names are accepted; each call takes another place in the table.
    for (int i = 0; i < FRAMED_BOXES; ++i) EXPECT_TRUE(box_Create("box"));
    EXPECT_FALSE(box_Create("one more"));
    EXPECT_TRUE(problems.Mentions("one more"));
    // Box creation can return null, so building textures for null must be harmless.
    box_BuildTextures(nullptr, "frame.tga", "", "", true);
    box_FreeAll();
    EXPECT_FALSE(box_Find("box"));
}
