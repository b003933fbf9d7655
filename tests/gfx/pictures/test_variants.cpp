// Variants of pictures: other files beside them, alpha, and maps from heights.
#include "core/chunkfile.h"
#include "core/files/files.h"
#include "core/files/pff.h"
#include "gfx/ghw/ghw_fixture.h"
#include "gfx/variants/variants.h"
#include "platform/gpu/gpu_pixels.h"
#include "support/support.h"

// Writes small pictures with known values to disk, loads them through the gsys functions and
// compares the names and pixels of the resulting textures. The constructor closes the archives and
// starts the graphics layer, so each test begins with its own loose files. Textures are remembered
// by a name built from the file names, the kind of variant and a number, so a test that wants a
// new one must change one of these. Height maps are also computed directly from arrays, and stored
// maps are read from chunk files built in memory.
struct VariantTest : GhwTest {
    VariantTest() {
        pff_CloseAll();   // loose files are found
        Start();
    }

    // Greys by column, so that a pixel's value is known: 0, 16, 32 ...
    static void WritePcx(const char* name, int width) {
        GImageRecord8 image;
        AllocImage8(&image, width, width);
        // Entry n of the palette is the grey n, n, n, with the fourth byte zero, so an index is
        // also its brightness.
        for (int i = 0; i < 256 * 4; ++i) image.palette[i] = i % 4 < 3 ? static_cast<uint8_t>(i / 4) : 0;
        // Column 3 gets 3 * 16 = 0x30. Widths up to 16 are fine, as column 15 gives 240; beyond
        // that the byte would wrap around.
        for (int i = 0; i < width * width; ++i)
            image.pixels[static_cast<size_t>(i)] = static_cast<uint8_t>(i % width * 16);
        ExportPCX8(image, name);
    }
    static std::vector<uint32_t> Pixels(GTexture* texture) {
        // A missing texture gives an empty list, which must not be indexed; assert the texture
        // first where it may be null.
        if (!texture) return {};
        std::vector<uint32_t> out(static_cast<size_t>(texture->width * texture->height));
        Ghw::ReadTextureLevel(texture, out.data(), 0);
        return out;
    }
};

TEST_F(VariantTest, EachVariantIsMadeOnceUnderItsName) {
    WriteTga("look.tga", 4, 4, std::vector<uint32_t>(16, 0x40102030));
    GTex2D* first = gsys_LoadTexture("look.tga", 0, 0);
    ASSERT_TRUE(first);
    EXPECT_EQ(first->name, "look.tga:1");
    // The bytes of one pixel add up to 0xA0, and the sum expected is eight times that, 1280: half
    // of what all 16 pixels would give.
    EXPECT_EQ(first->checksum, 8u * (0x40 + 0x10 + 0x20 + 0x30));
    EXPECT_EQ(Pixels(first)[5], 0x40102030u);
    // Names are compared without regard to case, and a second request returns the same object.
    EXPECT_EQ(gsys_LoadTexture("LOOK.TGA", 0, 0), first);
    // Another number makes another variant; the name shows it plus one.
    EXPECT_EQ(gsys_LoadTexture("look.tga", 1, 0)->name, "look.tga:2");
    EXPECT_EQ(Pixels(gsys_LoadTexture("look.tga;2", 0, 0)).size(), 16u);   // what follows the extension is dropped
    EXPECT_FALSE(gsys_LoadTexture("none.tga", 0, 0));
    EXPECT_FALSE(gsys_LoadTexture("look.bmp", 0, 0));
}

TEST_F(VariantTest, ADdsStandsInForThePictureBesideIt) {
    WriteTga("pair.tga", 4, 4, std::vector<uint32_t>(16, 0xff000010));
    GpuPixels white = gpu_NewPixels(FMT_A8R8G8B8, 4, 4);
    std::fill(white.bytes.begin(), white.bytes.end(), uint8_t{0xff});
    file_Replace("pair.dds", gpu_WriteDds({FMT_A8R8G8B8, 4, 4, 1, {{white}}}));
    EXPECT_EQ(Pixels(gsys_LoadTextureWithAlpha("pair.tga", "", 0, 0))[0], 0xffffffffu);
    file_SetPreferDisk(true);   // an artist's own files count more
    // Asks for variant 1, so that the texture made above for variant 0 is not simply found again.
    EXPECT_EQ(Pixels(gsys_LoadTextureWithAlpha("pair.tga", "", 1, 0))[0], 0xff000010u);
    // The setting is global and would otherwise carry over into later tests.
    file_SetPreferDisk(false);
}

TEST_F(VariantTest, ColourBecomesAlphaAndAlphaBecomesGrey) {
    WritePcx("ramp.pcx", 16);
    WriteTga("mix.tga", 4, 4, std::vector<uint32_t>(16, 0x80000020));
    struct Case {
        GTex2D* texture;
        const char* name;
        uint32_t third;   // the pixel of column 3
    };
    // Column 3 of the ramp is grey 0x30. Made into alpha from colour it stays 0x30, and inverted
    // it is 0xff - 0x30 = 0xcf. Where a second picture supplies the alpha, or grey is made for a
    // picture without alpha of its own, it arrives as 0x2f, one less. In mix.tga the blue 0x20
    // becomes alpha, and the alpha 0x80 becomes grey.
    for (const Case& c : {Case{gsys_LoadTextureMask("ramp.pcx", 0, 0), "ramp.pcx:1", 0x30ffffff},
                          {gsys_LoadTextureAlphaFromColor("ramp.pcx", 0, 0), "ramp.pcx:CA:1", 0x30ffffff},
                          {gsys_LoadTextureAlphaFromColor("ramp.pcx", 1, INVERT_ALPHA), "ramp.pcx:CA:2", 0xcfffffff},
                          {gsys_LoadTextureAlphaFromColor("mix.tga", 0, 0), "mix.tga:CA:1", 0x20ffffff},
                          {gsys_LoadTextureWithAlpha("ramp.pcx", "ramp.pcx", 0, 0), "ramp.pcx/ramp.pcx:1", 0x2f303030},
                          {gsys_LoadTextureWithAlpha("ramp.pcx", "", 0, 0), "ramp.pcx/:1", 0xff303030},
                          {gsys_LoadTextureAC("ramp.pcx", "ramp.pcx", 0, 0), "ramp.pcx/ramp.pcx:AC:1", 0xff2f2f2f},
                          {gsys_LoadTextureAC("mix.tga", "", 0, 0), "mix.tga/:AC:1", 0xff808080}}) {
        ASSERT_TRUE(c.texture) << c.name;
        EXPECT_EQ(c.texture->name, c.name);
        EXPECT_EQ(Pixels(c.texture)[3], c.third) << c.name;
    }
    WritePcx("other.pcx", 8);   // an alpha picture of another size changes nothing
    EXPECT_EQ(Pixels(gsys_LoadTextureWithAlpha("ramp.pcx", "other.pcx", 0, 0))[3], 0xff303030u);
    // Here the pictures are 16 x 16 and 4 x 4, and no texture comes back, while the call above
    // still gave one.
    EXPECT_FALSE(gsys_LoadTextureAC("ramp.pcx", "mix.tga", 0, 0));
}

TEST_F(VariantTest, MapsFromHeights) {
    std::vector<uint32_t> ridge(16 * 16, 0x00000010);   // a wall of alpha 255 and blue 0x50 in column 8
    for (size_t y = 0; y < 16; ++y) ridge[y * 16 + 8] = 0xff000050;
    std::vector<uint32_t> normals = gsys_NormalMapOf(ridge.data(), 16, 16, 0.03125f);
    EXPECT_EQ(normals[0], 0x007f7fffu);         // flat
    // Red holds the x direction with 0x7f as its middle, so the two sides of the wall must fall on
    // opposite sides of that value.
    EXPECT_LT(normals[7] >> 16 & 255, 0x7fu);   // the ground before the wall leans back from it
    EXPECT_GT(normals[9] >> 16 & 255, 0x7fu);

    std::vector<uint32_t> horizon = gsys_HorizonMapOf(ridge.data(), 16, 16);
    // Sixteen slices of 4 x 4 texels, each edge a quarter of the source's. Slice 0 looks along x
    // and slice 4, a quarter turn on, along the wall.
    ASSERT_EQ(horizon.size(), 4u * 4 * 16);
    EXPECT_GT(horizon[1], horizon[0]);    // towards x: the nearer the wall, the higher
    EXPECT_EQ(horizon[4 * 16 + 0], 0u);   // along it: nothing in the way
    // A level picture has no horizon, however high it lies.
    for (uint32_t v : gsys_HorizonMapOf(std::vector<uint32_t>(64, 0x77000000).data(), 8, 8)) EXPECT_EQ(v, 0u);

    WriteTga("wall.tga", 16, 16, ridge);
    // The mask has two bits, and comparing with the whole mask demands both.
    EXPECT_EQ(gsys_LoadTextureB("wall.tga", 0, 0, 0.03125f)->flags & 0x1100000, 0x1100000u);
    // The normal comes from alpha, which is flat here, and the blue value 0x10 is kept in the top
    // byte.
    EXPECT_EQ(Pixels(gsys_LoadTextureBA("wall.tga", "", 0, 0, 0.015625f))[0], 0x107f7fffu);
    EXPECT_EQ(Pixels(gsys_LoadTextureAO("wall.tga", 0, 0))[8], 0xffffffffu);
    GTex3D* volume = gsys_LoadTextureHZ("wall.tga", 0, 0);
    ASSERT_TRUE(volume);
    EXPECT_EQ(volume->depth, 16);
    EXPECT_EQ(gsys_LoadTextureHZ("wall.tga", 0, 0), volume);
}

TEST_F(VariantTest, StoredMapsMustHoldWhatTheySay) {
    // A header of 28 bytes with the size at offset 12, then the texels. The number of texels is
    // separate from width and height, so that the two can contradict each other.
    auto file = [](uint32_t width, uint32_t height, size_t texels) {
        ByteWriter data;
        data.Zeros(12), data.U32(width), data.U32(height), data.Zeros(8), data.Zeros(texels * 4);
        ChunkFile chunks;
        chunks.SetType(ChunkId("TMAP"), 1);
        chunks.AddChild(nullptr, ChunkId("NQ8B"))->data.Set(data.Data().data(), static_cast<int>(data.Position()));
        return chunks.Write();
    };
    file_Replace("good.map", file(8, 4, 32));
    GTex2D* map = gsys_LoadNormalMap("good.map", 0);
    ASSERT_TRUE(map);
    EXPECT_EQ(map->name, "GOOD.MAP:NML");
    EXPECT_EQ(map->width, 8);
    ProblemLog problems;
    // 9 x 4 needs 36 texels where 32 are stored; a width of 0 holds nothing; and 0x80000000 * 2 is
    // 0 in 32 bits, so a plain product would look small enough.
    for (auto [width, height] : {std::pair{9u, 4u}, {0u, 4u}, {0x80000000u, 2u}}) {
        file_Replace("bad.map", file(width, height, 32));
        EXPECT_FALSE(gsys_LoadNormalMap("bad.map", 0));
    }
    EXPECT_FALSE(gsys_LoadOcclusionMap("good.map", 0));   // no such map in it
    EXPECT_FALSE(gsys_LoadHorizonMap("none.map", 0));
    // No result is checked, since a damaged copy may load or be refused; the point is that reading
    // it does no harm.
    test_DamagedCopies(file(8, 4, 32), 50, 300, [](const Bytes& copy) {
        file_Replace("damaged.map", copy);
        Ghw::FreeTexture(gsys_LoadNormalMap("damaged.map", 0));
    });
}
