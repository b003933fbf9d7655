// Pictures cut into tiles, on a recorded device.
#include "core/files/files.h"
#include "gfx/ghw/ghw_fixture.h"
#include "gfx/image/tiledimage.h"
#include "support/support.h"
#include <cstring>

// Cuts pictures into textures no larger than the device allows and checks the tiles, the texels in
// them and the draw calls they cause. A test gets its image from Begin, which sets the limit and
// starts the layer, then fills it through one of the Init or Load methods and draws. Draw calls
// pile up in gpu.draws until gpu.Forget, so a test that counts them calls that first. LastDraw
// looks at the newest one and needs at least one to be there.
struct TiledImageTest : GhwTest {
    // A device that takes textures of up to this size.
    GImage* Begin(int limit) {
        // Set before Start, so that the layer comes up on a device that already has these limits.
        gpu.caps.maxTextureWidth = gpu.caps.maxTextureHeight = limit;
        EXPECT_EQ(Start(), 0);
        return Ghw::CreateImage();
    }
    std::vector<GhwVertex2D> LastDraw() const {
        const GpuDraw& draw = gpu.draws.back();
        std::vector<GhwVertex2D> vertices(draw.vertices.size() / sizeof(GhwVertex2D));
        // The device keeps vertices as plain bytes, so they are copied out instead of being read
        // through a cast pointer.
        std::memcpy(vertices.data(), draw.vertices.data(), vertices.size() * sizeof(GhwVertex2D));
        return vertices;
    }
};

static std::vector<uint32_t> Numbered(int width, int height) {
    std::vector<uint32_t> pixels(static_cast<size_t>(width) * static_cast<size_t>(height));
    // A pixel's colour is its own index, so a tile cut from the wrong place shows up as a wrong
    // number.
    for (size_t i = 0; i < pixels.size(); ++i) pixels[i] = 0xFF000000u | static_cast<uint32_t>(i);
    return pixels;
}

static uint32_t TexelOf(const GImageTile& tile, int x, int y) {
    // Sized by the whole texture, not by the used part, because the read fills the complete level.
    // Each call reads it afresh.
    std::vector<uint32_t> texels(static_cast<size_t>(tile.width * tile.height));
    Ghw::ReadTextureLevel(tile.texture, texels.data(), 0);
    return texels[static_cast<size_t>(y * tile.width + x)];
}

TEST_F(TiledImageTest, TilesCoverThePicture) {
    struct {
        int width, height, limit, across, down, tileWidth, lastWidth, lastHeight;
    } cases[] = {
        {300, 200, 256, 2, 1, 256, 44, 200},
        {1024, 768, 2048, 1, 1, 1024, 1024, 768},
        {1024, 768, 256, 4, 3, 256, 256, 256},
        {1, 3, 256, 1, 1, 1, 1, 3},
    };
    for (const auto& c : cases) {
        GImage* image = Begin(c.limit);
        auto pixels = Numbered(c.width, c.height);
        ASSERT_EQ(image->Init(pixels.data(), c.width, c.height, 0x600, TEX_ONE_LEVEL), 0);
        EXPECT_EQ(image->tilesAcross, c.across);
        EXPECT_EQ(image->tilesDown, c.down);
        // Tiles are stored row by row, so this is the bottom right one. At 300 pixels and a limit
        // of 256 it uses 300 - 256 = 44 columns of a texture that is still 256 wide.
        const GImageTile& last = image->tiles[c.across * c.down - 1];
        EXPECT_EQ(last.width, c.tileWidth);
        EXPECT_EQ(last.usedWidth, c.lastWidth);
        EXPECT_EQ(last.usedHeight, c.lastHeight);
        EXPECT_EQ(TexelOf(last, c.lastWidth - 1, c.lastHeight - 1), pixels.back());
        // Where a tile is not full, the first column past the picture must be zero. The comparison
        // comes first so that no texel outside the texture is asked for.
        EXPECT_TRUE(last.usedWidth == last.width || TexelOf(last, last.usedWidth, 0) == 0);

        gpu.Forget();
        // Twice as wide and equally high, so the tiles have to be stretched together and the last
        // corner must land exactly on the edge of the rectangle.
        ASSERT_EQ(image->Draw({10, 20, 10 + 2 * c.width, 20 + c.height}, 0xFF7F7F7F), 0);
        EXPECT_EQ(gpu.draws.size(), static_cast<size_t>(c.across * c.down));
        EXPECT_FLOAT_EQ(LastDraw()[3].x, static_cast<float>(10 + 2 * c.width));
        EXPECT_FLOAT_EQ(LastDraw()[3].y, static_cast<float>(20 + c.height));
        Ghw::FreeImage(image);
        // The next case starts the layer again with another limit, so it is taken down completely
        // here.
        Ghw::Shutdown();
        Ghw::Close();
    }
}

TEST_F(TiledImageTest, ATooLargePictureIsRefused) {
    ProblemLog problems;
    GImage* image = Begin(16);
    auto pixels = Numbered(16 * 33, 16);
    // With tiles of 16 pixels, 32 in a row are accepted and 33, or 528 pixels, are not. The failed
    // Init also ends the picture that the first one made: the image is invalid and does not draw.
    EXPECT_EQ(image->Init(pixels.data(), 16 * 32, 16, 0x600, 0), 0);
    EXPECT_EQ(image->Init(pixels.data(), 16 * 33, 16, 0x600, 0), -1);
    EXPECT_EQ(image->IsValid(), -1);
    EXPECT_EQ(image->Draw({0, 0, 10, 10}, 0), -1);
    EXPECT_TRUE(problems.Mentions("528 x 16"));
}

TEST_F(TiledImageTest, AFilledImageShowsItsNewPicture) {
    GImage* image = Begin(256);
    uint32_t palette[256] = {0xFF112233, 0xFF445566};
    uint8_t first[4] = {0, 0, 0, 0}, second[4] = {1, 0, 0, 0};
    ASSERT_EQ(image->InitPalettized(first, palette, 2, 2, 0x600, 0), 0);
    // The same image is filled again without being freed. Only the first index differs, so texel 0
    // must change from the first palette entry to the second.
    ASSERT_EQ(image->InitPalettized(second, palette, 2, 2, 0x600, 0), 0);
    EXPECT_EQ(TexelOf(image->tiles[0], 0, 0), 0xFF445566);
}

TEST_F(TiledImageTest, FramesOfAStrip) {
    GImage* image = Begin(512);
    auto pixels = Numbered(64, 512);
    ASSERT_EQ(image->InitFrames(pixels.data(), 64, 512, 32, 0x600, 0), 0);
    // 512 / 32 gives the frames 0 to 15. The last value, multiplied by the frame height, would not
    // fit an int, so it has to be refused before such a product is used.
    for (int outside : {-1, 16, 1 << 30}) EXPECT_EQ(image->DrawFrame({0, 0, 32, 32}, 0, outside), GHW_BAD_ARGUMENT);
    ASSERT_EQ(image->DrawFrame({0, 0, 32, 32}, 0, 15), 0);
    auto v = LastDraw();
    // Frame 15 covers the rows 480 to 512, and both ends are moved by half a texel.
    EXPECT_FLOAT_EQ(v[0].v0, 480.5f / 512);
    EXPECT_FLOAT_EQ(v[3].v0, 512.5f / 512);
    EXPECT_FLOAT_EQ(v[3].x, 32);

    GhwQuad quad = {{0, 0}, {100, 0}, {100, 100}, {0, 100}};
    Ghw::SetClipBounds(0, 0, 50, 200);
    gpu.Forget();
    ASSERT_EQ(image->DrawQuadFrame(quad, 0, 1), 0);
    ASSERT_EQ(gpu.draws.size(), 2u);
    // Frame 1 ends at row 64. Clipping must not let any vertex reach into the frame below it.
    for (const GhwVertex2D& vertex : LastDraw()) EXPECT_LE(vertex.v0, 64.5f / 512);
    float right = 0;
    // Goes through the indices, so that only vertices that are really drawn count towards the
    // right edge.
    for (uint16_t index : gpu.draws[0].indices) {
        GhwVertex2D vertex;
        std::memcpy(&vertex, &gpu.draws[0].vertices[index * sizeof vertex], sizeof vertex);
        right = std::max(right, vertex.x);
    }
    EXPECT_EQ(right, 50);
    // The quad ends at x = 100, wholly left of these bounds: nothing is drawn, yet that is no
    // error.
    Ghw::SetClipBounds(200, 0, 300, 200);
    gpu.Forget();
    EXPECT_EQ(image->DrawQuadFrame(quad, 0, 1), 0);
    EXPECT_TRUE(gpu.draws.empty());
}

TEST_F(TiledImageTest, TgaFilesFromDisk) {
    test_UseContent();
    Bytes file;
    ASSERT_TRUE(file_ReadAll("emblem.tga", &file));
    ASSERT_TRUE(file_Replace("Emblem.TGA", file));
    ASSERT_TRUE(file_Replace("emblem.v2.tga", file));
    ASSERT_TRUE(file_Replace("emblem.txt", file));
    GImage* image = Begin(256);
    // The content is the same as in the other copies, so it is the extension that gets it refused.
    // The dots in "./emblem.v2.tga" must not confuse that check.
    EXPECT_EQ(image->LoadTGA("emblem.txt", 0x600), -1);
    EXPECT_EQ(image->LoadTGA("none.tga", 0x600), -1);
    EXPECT_EQ(image->LoadTGA("./emblem.v2.tga", 0x600), 0);
    ASSERT_EQ(image->LoadTGAFrames("emblem.tga", 64, 0x600), 0);
    EXPECT_EQ(image->width, 128);
    EXPECT_EQ(image->frameHeight, 64);
    EXPECT_EQ(TexelOf(image->tiles[0], 0, 0) >> 24, 0u);
    EXPECT_EQ(TexelOf(image->tiles[0], 64, 64) >> 24, 255u);
}

TEST_F(TiledImageTest, EveryImageIsReportedAndFreed) {
    GImage* image = Begin(256);
    // An image without a picture cannot be named yet.
    EXPECT_EQ(image->SetName("too early"), -1);
    uint32_t pixel = 0;
    image->Init(&pixel, 1, 1, 0x600, 0);
    image->SetName("a name of twenty chr");
    // Reading the log here discards what came before, so the search below sees only the report of
    // the destruction.
    NewLog();
    // Not kept on purpose: an image enters itself in the list of objects, and DestroyAllObjects
    // has to free it even though it was never filled.
    new GImage;
    Ghw::DestroyAllObjects();
    // The name has 20 characters, of which the report keeps the first 15.
    EXPECT_NE(NewLog().find("1x1  0  a name of twent\n"), std::string::npos);
    EXPECT_EQ(Ghw::CountObjects(KIND_IMAGE), 0);
}
