// Pixel formats, image files, and the device that only records.
#include "platform/gpu/gpu_pixels.h"
#include "support/gpu/gpu_recorder.h"
#include "support/support.h"
#include <cstring>
#include <fstream>
#include <gtest/gtest.h>

// Reads four bytes at row y, column x, so it suits only formats of 4 bytes per pixel; the tests
// convert to FMT_A8R8G8B8 first. Rows are stepped by pitch, not width. On a little-endian machine
// the bytes 10 20 30 40 come out as 0x40302010, blue lowest and alpha on top.
static uint32_t Pixel(const GpuPixels& p, int x, int y) {
    uint32_t v = 0;
    std::memcpy(&v, p.bytes.data() + y * p.pitch + x * 4, 4);
    return v;
}

// Each case is a single pixel, its bytes in memory order. For FMT_A4R4G4B4, f0 80 is the word
// 0x80f0: alpha 8 widens to 0x88, green f to 0xff, red and blue stay 0. Half floats work alike:
// 0x3800 is 0.5, and 127.5 rounds up to 0x80.
TEST(GpuPixels, ConvertsEachFormatToFullColour) {
    struct {
        GpuFormat format;
        std::vector<uint8_t> bytes;
        uint32_t argb;
    } cases[] = {
        {FMT_A8R8G8B8, {0x10, 0x20, 0x30, 0x40}, 0x40302010},
        {FMT_X8R8G8B8, {0x10, 0x20, 0x30, 0x40}, 0xff302010},
        {FMT_R5G6B5, {0x00, 0xf8}, 0xffff0000},
        {FMT_A1R5G5B5, {0x1f, 0x00}, 0x000000ff},
        {FMT_A4R4G4B4, {0xf0, 0x80}, 0x8800ff00},
        {FMT_A8, {0x77}, 0x77000000},   // colour reads 0
        {FMT_L8, {0x55}, 0xff555555},
        {FMT_A8L8, {0x55, 0x66}, 0x66555555},
        {FMT_G16R16, {0xff, 0xff, 0x00, 0x00}, 0xffff00ff},   // missing blue reads 1
        {FMT_R16F, {0x00, 0x38}, 0xff80ffff},                 // 0.5
        {FMT_R32F, {0x00, 0x00, 0x00, 0x3f}, 0xff80ffff},
        {FMT_R32F, {0x00, 0x00, 0xc0, 0x7f}, 0xff00ffff},   // no number
        {FMT_A16B16G16R16F, {0x00, 0x3c, 0x00, 0x00, 0x00, 0x38, 0x00, 0x3c}, 0xffff0080},
    };
    for (const auto& c : cases) {
        GpuPixels one = gpu_WrapPixels(c.format, 1, 1, c.bytes.data());
        EXPECT_EQ(Pixel(gpu_ConvertPixels(one, FMT_A8R8G8B8), 0, 0), c.argb) << c.format;
    }
}

TEST(GpuPixels, DxtKeepsFlatColoursAndSharpAlpha) {
    GpuPixels p = gpu_NewPixels(FMT_A8R8G8B8, 6, 5);   // no multiple of a block
    // Byte 2 of each pixel is red. i steps by 4, so i % 8 is 0 for even pixels and 4 for odd ones,
    // and alpha flips between 0 and 0xff from one pixel to the next. Both pixels checked below lie
    // in row 4, inside a block that the picture only partly fills.
    for (size_t i = 0; i < p.bytes.size(); i += 4) p.bytes[i + 2] = 0xff, p.bytes[i + 3] = i % 8 ? 0xff : 0x00;
    GpuPixels back = gpu_ConvertPixels(gpu_ConvertPixels(p, FMT_DXT5), FMT_A8R8G8B8);
    EXPECT_EQ(Pixel(back, 1, 4), 0xffff0000u);
    EXPECT_EQ(Pixel(back, 2, 4), 0x00ff0000u);
}

TEST(GpuPixels, HalvingAveragesFourPixelsAndStopsAtOne) {
    // Rows are 0 100 10 20 and 200 100 30 40. The left square sums to 400 and gives 100, the right
    // one sums to 100 and gives 25.
    uint8_t grey[8] = {0, 100, 10, 20, 200, 100, 30, 40};
    GpuPixels half = gpu_HalvePixels(gpu_WrapPixels(FMT_L8, 4, 2, grey));
    EXPECT_EQ(half.bytes, (Bytes{100, 25}));
    half = gpu_HalvePixels(half);
    EXPECT_EQ(half.width * half.height, 1);
    // A 1x1 picture halves to itself, so a loop over levels has to stop by size.
    EXPECT_EQ(gpu_HalvePixels(half).bytes, half.bytes);
}

TEST(GpuRecorder, CountsCallsAndKeepsWhatADrawUsed) {
    GpuRecorder gpu;
    std::shared_ptr<GpuDevice> device;
    ASSERT_EQ(gpu_Open()->CreateDevice(0, false, {.width = 640, .height = 480}, &device), GPU_OK);
    device->SetRenderState(RS_ZFUNC, CMP_ALWAYS);
    EXPECT_EQ(gpu.Count("SetRenderState", {RS_ZFUNC, CMP_ALWAYS}), 1);

    GpuBufferRef buffer;
    ASSERT_EQ(device->CreateVertexBuffer(64, USAGE_DYNAMIC, &buffer), GPU_OK);
    void* data = nullptr;
    // This lock stays open until Unlock, so the next call is refused even though its range 0 to 8
    // does not overlap.
    ASSERT_EQ(buffer->Lock(8, 8, LOCK_NOOVERWRITE, &data), GPU_OK);
    EXPECT_EQ(buffer->Lock(0, 8, 0, &data), GPU_BAD_CALL);   // one at a time
    ASSERT_EQ(buffer->Lock(60, 8, 0, &data), GPU_BAD_CALL);
    buffer->Unlock();
    device->SetStreamSource(buffer, 0, 8);
    // One line takes two vertices of stride 8, so the recorder keeps 16 bytes of the 64 in the
    // buffer.
    device->DrawPrimitive(PT_LINELIST, 1, 1);
    ASSERT_EQ(gpu.draws.size(), 1u);
    EXPECT_EQ(gpu.draws[0].vertices.size(), 16u);

    // Puts the device in the state that asks for a reset. The buffer is still held during Reset
    // and is the one counted as left; afterwards the device reports GPU_OK and the target has the
    // new width.
    gpu.health = GPU_NOT_RESET;
    device->Reset({.width = 320, .height = 200});
    EXPECT_EQ(gpu.leftAtReset, 1);
    EXPECT_EQ(device->TestCooperativeLevel(), GPU_OK);
    EXPECT_EQ(device->GetRenderTarget().Width(), 320);
}

// Pictures as another program writes them.
static Bytes Convert(const std::string& arguments, const std::string& name) {
    // Needs ImageMagick's convert on the path and writes into the working directory. ASSERT_EQ
    // can't be used in a function that returns a value, so a failed run goes on and may return
    // empty bytes.
    EXPECT_EQ(std::system(("convert " + arguments + " " + name).c_str()), 0);
    // Cuts a prefix such as PNG24: off the name. Without a colon, find gives npos, and npos + 1
    // wraps to 0, which keeps the whole name.
    std::ifstream file(name.substr(name.find(':') + 1), std::ios::binary);
    return Bytes(std::istreambuf_iterator<char>(file), {});
}

TEST(GpuImageFiles, ReadsWhatOtherProgramsWriteAndRefusesDamage) {
    // The blue square covers x and y 0 to 3, exactly one DXT block, so no block mixes two colours.
    // Pixel (1,1) is blue and (9,6) is background; a picture read upside down would fail at (1,1).
    std::string picture = "-size 16x8 xc:'rgb(200,100,50)' -fill blue -draw 'rectangle 0,0 3,3'";
    struct {
        const char *options, *name;
        int levels;
    } cases[] = {
        {"", "a.png", 1},
        {"-alpha off", "PNG24:b.png", 1},
        {"-alpha off -define png:exclude-chunks=all", "PNG48:c.png", 1},   // 16 bits, and no word of their gamma
        {"-compress none -orient TopLeft", "a.tga", 1},
        {"-compress rle -flip -orient BottomLeft", "b.tga", 1},
        {"-alpha off -type truecolor", "BMP3:a.bmp", 1},
        {"-define dds:compression=dxt1 -define dds:mipmaps=4", "a.dds", 5},
        {"-alpha on -define dds:compression=dxt5 -define dds:mipmaps=0", "b.dds", 1},
        {"-define dds:compression=none -define dds:mipmaps=0", "c.dds", 1},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        Bytes file = Convert(picture + " " + c.options, c.name);
        GpuImageFile image;
        ASSERT_TRUE(gpu_ReadImageFile(file, &image));
        ASSERT_EQ(image.width, 16);
        ASSERT_EQ(image.height, 8);
        EXPECT_EQ(image.faces[0].size(), static_cast<size_t>(c.levels));
        GpuPixels p = gpu_ConvertPixels(image.faces[0][0], FMT_A8R8G8B8);
        EXPECT_EQ(Pixel(p, 1, 1), 0xff0000ffu);
        // Compares one channel at a time, as >> binds tighter than &. In five bits, 200 becomes 24
        // of 31 and returns as about 197, within the 5 allowed.
        for (int shift : {0, 8, 16})   // DXT keeps five or six bits
            EXPECT_NEAR(Pixel(p, 9, 6) >> shift & 255, 0xffc86432u >> shift & 255, 5);

        size_t pixels = 0;   // some writers add a footer that nobody needs
        for (const GpuPixels& level : image.faces[0]) pixels += level.bytes.size();
        // Tries every shorter prefix of the file, from empty up to one byte less than the whole.
        for (size_t size = 0; size < file.size(); ++size) {
            GpuImageFile cut;
            bool read = gpu_ReadImageFile({file.data(), size}, &cut);
            // A DDS file has 128 bytes of magic and header before its pixels, so reading must
            // succeed exactly from that sum on. The dxt1 case has levels of 64, 16, 8, 8 and 8
            // bytes, which makes 232.
            if (std::string(c.name).ends_with("dds")) {
                EXPECT_EQ(read, size >= 128 + pixels) << size;
            } else if (read) {   // only what follows the pixels may be missing
                EXPECT_EQ(cut.faces[0][0].bytes, image.faces[0][0].bytes) << size;
            }
        }
        // The result is ignored because a damaged copy may still be readable; the reader only has
        // to return.
        test_DamagedCopies(file, 0, 500, [](const Bytes& damaged) {
            GpuImageFile any;
            gpu_ReadImageFile(damaged, &any);
        });
    }
}

TEST(GpuImageFiles, CubeWithLevelsSurvivesDds) {
    GpuImageFile cube{FMT_A8L8, 4, 4, 1, std::vector<std::vector<GpuPixels>>(6)};
    for (size_t f = 0; f < 6; ++f)
        for (int edge : {4, 2, 1}) {
            cube.faces[f].push_back(gpu_NewPixels(FMT_A8L8, edge, edge));
            // Marks each picture with its own value: face 2 at edge 4 holds 24. Edges stay below
            // 10, so no two marks are equal and swapped faces show up.
            cube.faces[f].back().bytes[0] = static_cast<uint8_t>(f * 10 + static_cast<size_t>(edge));
        }
    GpuImageFile back;
    ASSERT_TRUE(gpu_ReadImageFile(gpu_WriteDds(cube), &back));
    ASSERT_EQ(back.faces.size(), 6u);
    for (size_t f = 0; f < 6; ++f)
        for (size_t l = 0; l < 3; ++l) EXPECT_EQ(back.faces[f][l].bytes, cube.faces[f][l].bytes);
}

TEST(GpuImageFiles, EveryWrittenKindReadsBackTheSame) {
    // All colours are opaque, so the test also holds for a kind that drops alpha. The first has
    // three different channels, which exposes swapped red and blue.
    uint32_t argb[6] = {0xff102030, 0xffff0000, 0xff00ff00, 0xff0000ff, 0xffffffff, 0xff000000};
    for (int kind : {FILE_BMP, FILE_TGA, FILE_PNG, FILE_DDS}) {
        GpuImageFile back;
        ASSERT_TRUE(gpu_ReadImageFile(gpu_WritePicture(gpu_WrapPixels(FMT_A8R8G8B8, 3, 2, argb), kind), &back)) << kind;
        GpuPixels p = gpu_ConvertPixels(back.faces[0][0], FMT_A8R8G8B8);
        // Index 4 is x 1, y 1, so the second row is checked too and a wrong row order or pitch
        // shows.
        for (int i = 0; i < 6; ++i) EXPECT_EQ(Pixel(p, i % 3, i / 3), argb[i]) << kind;
    }
}
