// The content's maker turns a picture of heights and a mask into a terrain that the game reads.
#include "core/files/pff.h"
#include "gfx/image/image.h"
#include "support/places.h"
#include "world/terrain/data/polydata.h"
#include "world/terrain/ground.h"
#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>
#include <png.h>

// Writes two small grey pictures and a text that names them, runs the maker on their folder as a
// program of its own, then opens the archive it made and checks the heights and the plants in it.
static constexpr int EDGE = 64;

// The function gives grey from 0 to 1, which becomes 0 to 65535. A failed ASSERT leaves only this
// helper, not the test that called it.
template <class F> static void WriteGreys(const char* name, F grey) {
    std::vector<uint16_t> pixels;
    for (int row = 0; row < EDGE; ++row)
        for (int column = 0; column < EDGE; ++column)
            pixels.push_back(static_cast<uint16_t>(65535 * grey(column, row)));
    png_image image{};
    image.version = PNG_IMAGE_VERSION;
    image.width = image.height = EDGE;
    image.format = PNG_FORMAT_LINEAR_Y;
    ASSERT_TRUE(png_image_write_to_file(&image, name, 0, pixels.data(), 0, nullptr));
}

TEST(DrawnIsland, HeightsAndMasksBecomeATerrain) {
    std::filesystem::create_directories("drawn/terrain");
    // The unnamed stream closes at the end of the statement, so the text is on disk before the
    // maker runs.
    std::ofstream("drawn/terrain/rise.island") << "sea 10\nheights rise.map.png -10 54\nmask wood north.map.png\n";
    WriteGreys("drawn/terrain/rise.map.png", [](int column, int) { return static_cast<float>(column) / EDGE; });
    WriteGreys("drawn/terrain/north.map.png", [](int, int row) { return row < EDGE / 2 ? 1.0f : 0.0f; });
    ASSERT_EQ(std::system((test_BuiltCommand("maker") + " drawn made").c_str()), 0);
    ASSERT_TRUE(pff_OpenCurrent("made/tarnwatch.pff"));

    ground_Clear();
    polytrn.heights.resize(GROUND_SIDE * GROUND_SIDE);
    ASSERT_TRUE(lod_LoadPolyData("rise.pdt"));
    // Heights are in 1/256 m. Column 512 is the picture's column 32, grey 0.5: -10 + 0.5 * 64 is
    // 22, and the sea's 10 makes 32, which is 512 / 16.
    for (int column : {200, 512, 800})   // a metre higher every 16 m to the east
        EXPECT_NEAR(polytrn.heights[300 * GROUND_SIDE + column] / 256.0, column / 16.0, 0.1) << column;

    GImageRecord8 plants;
    ASSERT_EQ(ImportPCXFromPff(&plants, "rise_p.pcx"), 0);
    // Counts the pixels of value 3 in a hundred rows, first under the white half of the mask, then
    // under the black.
    auto ferns = [&plants](int firstRow) {
        auto* from = plants.pixels.get() + firstRow * plants.width;
        return std::count(from, from + 100 * plants.width, 3);
    };
    EXPECT_GT(ferns(100), 20000) << "the wood";
    EXPECT_EQ(ferns(300), 0);
    FreeImage8(&plants);
    pff_CloseCurrent();
    lod_FreeStream();
    ground_Clear();
}
