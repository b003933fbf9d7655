// Pictures that another program wrote, read back pixel by pixel, whole and damaged.
#include "core/files/bfc.h"
#include "core/files/files.h"
#include "gfx/image/image.h"
#include "support/support.h"
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <fstream>
#include <gtest/gtest.h>

// Writes a small picture as raw bytes, has the convert command turn it into TGA, PCX or DDS, and
// checks that the readers give back the same pixels. SourcePixel and BlockPixel are the reference:
// they produce both the raw file and the expected values, so a change to either moves both sides
// together. WriteSource has to run before Convert, because the two meet only in source.rgba in the
// working folder; Damage then takes the converted bytes. Other tests build files by hand or with
// the exporters, and the last three check record fields, shrinking and drawing without a file.
static constexpr int WIDTH = 9, HEIGHT = 5;   // odd, so that lines have padding

// Runs, single pixels and every channel; without `colours` it fits a palette.
static uint32_t SourcePixel(int x, int y, bool colours = true) {
    // Rows 0 and 4 are one colour from end to end, which gives the run-length coders long runs.
    if (y % 4 == 0) return 0xFFE0C8FF;
    auto red = static_cast<uint32_t>(x * 28), green = static_cast<uint32_t>(y * 50);
    // The masks leave at most eight reds and three greens, so with the plain rows there are 25
    // colours, well within a palette of 256.
    if (!colours) return 0xFF000000 | (red & 0xE0) << 16 | (green & 0xC0) << 8;
    // For x = 3, y = 1: red is 84 (0x54), green 50 (0x32), alpha 205 (0xCD) and blue 0x54 ^ 0x32 =
    // 0x66, so the pixel is 0xCD543266.
    return (255 - green) << 24 | red << 16 | green << 8 | ((red ^ green) & 0xFF);
}

template <typename Pixel> static void WriteSource(int width, int height, Pixel pixel) {
    ByteWriter out;
    // Pixels are held as 0xAARRGGBB, while an rgba: file wants the bytes red, green, blue, alpha;
    // hence the order of the shifts.
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
            for (int shift : {16, 8, 0, 24}) out.U8(pixel(x, y) >> shift);
    ASSERT_TRUE(file_Replace("source.rgba", out.Data()));
}

static void WriteSource(bool colours) {
    WriteSource(WIDTH, HEIGHT, [&](int x, int y) { return SourcePixel(x, y, colours); });
}

static Bytes Convert(const std::string& options, const std::string& path, const char* size = "9x5") {
    // Raw input has no header, so size and depth must be given here and must match what
    // WriteSource last wrote.
    std::string command = std::string("convert -size ") + size + " -depth 8 rgba:source.rgba " + options + " " + path;
    EXPECT_EQ(std::system(command.c_str()), 0) << command;
    Bytes file;
    EXPECT_TRUE(file_ReadDiskAll(path, &file)) << path;
    return file;
}

// `alpha` is ORed into the expected pixel: 0 demands the alpha of the source, 0xFF000000 demands
// an opaque picture whatever the source had.
static void ExpectSource(const GImageRecord& image, bool colours, uint32_t alpha, std::string_view what) {
    ASSERT_EQ(image.width, WIDTH) << what;
    ASSERT_EQ(image.height, HEIGHT) << what;
    for (int y = 0, at = 0; y < HEIGHT; ++y)
        for (int x = 0; x < WIDTH; ++x, ++at)
            ASSERT_EQ(image.pixels[static_cast<size_t>(at)], SourcePixel(x, y, colours) | alpha)
                << what << " " << x << "," << y;
}

// Cut off before `essential` bytes the file is refused; with changed bytes it loads or not, without harm.
template <typename Import> static void Damage(const Bytes& good, size_t essential, const char* path, Import import) {
    ProblemLog problems;
    test_DamagedCopies(good, static_cast<int>(good.size()), 200, [&](const Bytes& bad) {
        std::remove(path);   // file_Replace, and writing over a file, would wait for the disk
        // The stream is a temporary, so it is flushed and closed at the end of this statement,
        // before the import opens the file.
        std::ofstream(path, std::ios::binary).write(reinterpret_cast<const char*>(bad.data()), std::ssize(bad));
        GImageRecord image;
        int result = import(&image, path);
        // A copy shorter than `essential` must fail. A copy of full length with changed bytes may
        // do either, since a changed colour is still a valid picture.
        EXPECT_TRUE(result != 0 || bad.size() >= essential) << path << " cut to " << bad.size();
        // Success and pixels go together: a failed import must not leave a half-filled picture in
        // the record.
        EXPECT_EQ(result == 0, image.pixels != nullptr);
    });
    EXPECT_TRUE(problems.Mentions("damaged"));
}

TEST(Images, ReadTgaFilesOfAnotherProgram) {
    WriteSource(true);
    struct {
        const char* options;
        uint32_t alpha;
    } cases[] = {
        {"-compress none", 0},
        {"-compress rle", 0},
        {"-alpha off -compress none", 0xFF000000},
        {"-alpha off -compress rle", 0xFF000000},
    };
    for (const auto& c : cases) {
        // Convert writes the rows as they come, whatever the header says of their order.
        Bytes file = Convert(std::string("-flip -orient BottomLeft ") + c.options, "picture.tga");
        GImageRecord image;
        ASSERT_EQ(ImportTGAFromPff32(&image, "picture.tga"), 0) << c.options;
        EXPECT_EQ(image.name, "picture");
        ExpectSource(image, true, c.alpha, c.options);
        int bits = 0;
        // The same record is loaded a second time here, so the reader also has to cope with one
        // that already holds a picture.
        ASSERT_EQ(ReadTGAFile(&image, "picture.tga", &bits), 0) << c.options;
        // The cases with "-alpha off" are stored as 24 bits and get their alpha from the reader;
        // the others carry it as a fourth byte.
        EXPECT_EQ(bits, c.alpha ? 24 : 32);
        ExpectSource(image, true, c.alpha, c.options);
        // Passing the full size as essential means that losing even the last byte must be an
        // error.
        Damage(file, file.size(), "damaged.tga", ImportTGAFromPff32);
    }
}

TEST(Images, TgaRowsFromTheTopAreFlippedOnlyByTheTextureReader) {
    WriteSource(true);
    Bytes file = Convert("-compress none", "top.tga");
    // Byte 17 is the descriptor in the TGA header, and its bit 0x20 says that the first row stored
    // is the top one.
    file[17] |= 0x20;
    ASSERT_TRUE(file_Replace("top.tga", file));
    GImageRecord texture, shown;
    int bits;
    ASSERT_EQ(ImportTGAFromPff32(&texture, "top.tga"), 0);
    ASSERT_EQ(ReadTGAFile(&shown, "top.tga", &bits), 0);
    EXPECT_EQ(texture.pixels[3], SourcePixel(3, HEIGHT - 1));
    EXPECT_EQ(shown.pixels[3], SourcePixel(3, 0));
}

TEST(Images, TgaKinds) {
    // Builds a 2 x 2 TGA: the 18 bytes of header, a two-byte id that the reader must skip, then
    // `data`, which starts with the colour map if there is one.
    auto tga = [](int type, int mapLength, int mapBits, int bits, const Bytes& data) {
        ByteWriter out;
        for (int byte : {2, type == 1 ? 1 : 0, type}) out.U8(static_cast<uint32_t>(byte));
        out.U16(0);
        out.U16(static_cast<uint32_t>(mapLength));
        out.U8(static_cast<uint32_t>(mapBits));
        out.Zeros(4);
        out.U16(2);
        out.U16(2);
        out.U8(static_cast<uint32_t>(bits));
        out.U8(0);
        out.Put("id", 2);
        out.Put(data);
        return out.Release();
    };
    // Colours are stored blue first, so the map bytes 1, 2, 3 become 0xFF030201. The indices 0, 1,
    // 1, 9 fill the bottom row and then the top one; 9 lies outside the map of two and gives
    // opaque black. In the run, 0xFF stands for 128 pixels, of which only the four that fit are
    // taken. The last two kinds load without an error but leave the pixels zero.
    struct {
        const char* what;
        Bytes file;
        std::vector<uint32_t> pixels;   // the file's first row is the bottom one
    } cases[] = {
        {"indices", tga(1, 2, 24, 8, {1, 2, 3, 4, 5, 6, 0, 1, 1, 9}), {0xFF060504, 0xFF000000, 0xFF030201, 0xFF060504}},
        {"grey", tga(3, 0, 0, 8, {1, 2, 3, 4}), {0xFF030303, 0xFF040404, 0xFF010101, 0xFF020202}},
        {"a run past the end", tga(10, 0, 0, 24, {0xFF, 7, 8, 9}), std::vector<uint32_t>(4, 0xFF090807)},
        {"16-bit grey", tga(3, 0, 0, 16, Bytes(8, 1)), {0, 0, 0, 0}},
        {"an unknown type", tga(9, 0, 0, 8, Bytes(8, 1)), {0, 0, 0, 0}},
    };
    for (const auto& c : cases) {
        ASSERT_TRUE(file_Replace("kind.tga", c.file));
        GImageRecord image;
        ASSERT_EQ(ImportTGAFromPff32(&image, "kind.tga"), 0) << c.what;
        EXPECT_EQ(std::vector<uint32_t>(image.pixels.get(), image.pixels.get() + 4), c.pixels) << c.what;
    }
}

TEST(Images, ReadPcxFilesOfAnotherProgram) {
    for (bool colours : {true, false}) {
        WriteSource(colours);
        Bytes file = Convert(colours ? "-alpha off -type TrueColor" : "-alpha off -type Palette", "picture.pcx");
        GImageRecord image;
        ASSERT_EQ(ImportPCXFromPff32(&image, "picture.pcx"), 0);
        ExpectSource(image, colours, 0xFF000000, colours ? "24 bits" : "8 bits");
        Damage(file, file.size(), "damaged.pcx", ImportPCXFromPff32);

        GImageRecord8 indexed;
        // The reader for indexed pictures takes only the palette file and reports the 24-bit one
        // as the wrong kind.
        EXPECT_EQ(ImportPCXFromDisk(&indexed, "picture.pcx"), colours ? IMAGE_WRONG_KIND : 0);
        // The record still holds the picture from above; reading only the information must fill in
        // the counts and drop those pixels.
        EXPECT_EQ(ReadPCXInfoFromDisk(&image, "picture.pcx"), 0);
        EXPECT_EQ(image.pixelCount, WIDTH * HEIGHT);
        EXPECT_FALSE(image.pixels);
    }
}

TEST(Images, PcxFilesComeBackAsTheyWere) {
    GImageRecord image;
    ASSERT_TRUE(AllocImage32(&image, 5, 3));
    // The largest value, 14 * 14 * 70001 = 13720196, stays below 2^24, so it never runs into the
    // alpha byte.
    for (int i = 0; i < 15; ++i)
        image.pixels[static_cast<size_t>(i)] = 0xFF000000 | static_cast<uint32_t>(i * i * 70001);
    ASSERT_EQ(ExportPCX32(image, "colour.pcx"), 0);
    GImageRecord back;
    ASSERT_EQ(ImportPCXFromDisk32(&back, "colour.pcx"), 0);
    EXPECT_TRUE(std::equal(&image.pixels[0], &image.pixels[0] + 15, &back.pixels[0]));

    GImageRecord8 indexed, indexedBack;
    ASSERT_TRUE(AllocImage8(&indexed, 5, 3));
    // From i = 12 the values are 204 and above. PCX takes a byte with both top bits set for a run
    // count, so the exporter has to write these as runs even when they stand alone.
    for (int i = 0; i < 15; ++i) indexed.pixels[static_cast<size_t>(i)] = static_cast<uint8_t>(i * 17);
    for (int i = 0; i < 1024; ++i) indexed.palette[i] = i % 4 == 3 ? 0 : static_cast<uint8_t>(i * 7);
    ASSERT_EQ(ExportPCX8(indexed, "indexed.pcx"), 0);
    ASSERT_EQ(ImportPCXFromDisk(&indexedBack, "indexed.pcx"), 0);
    EXPECT_TRUE(std::equal(&indexed.pixels[0], &indexed.pixels[0] + ImageDataSize8(indexed), &indexedBack.pixels[0]));
    EXPECT_EQ(indexedBack.flags, IMAGE_USES_INDEX_0);
    // This reader keeps the extension in the name, unlike ImportTGAFromPff32, which made "picture"
    // of picture.tga.
    EXPECT_EQ(indexedBack.name, "indexed.pcx");

    EXPECT_EQ(ExportPCX32(image, "no/such/folder.pcx"), IMAGE_NO_FILE);
    EXPECT_EQ(ExportPCX32({}, "none.pcx"), IMAGE_NO_PIXELS);
    // A missing file must leave the record as it was, so the pixels read before are still there.
    EXPECT_EQ(ImportPCXFromPff32(&back, "missing.pcx"), IMAGE_NO_FILE);
    EXPECT_TRUE(back.pixels);
}

TEST(Images, PcxRunsEndAfter63BytesAndWithTheLine) {
    GImageRecord8 image;
    ASSERT_TRUE(AllocImage8(&image, 66, 2));
    std::fill_n(&image.pixels[0], 64, uint8_t{200});
    image.pixels[64] = 100;
    image.pixels[65] = image.pixels[66] = 7;
    ASSERT_EQ(ExportPCX8(image, "runs.pcx"), 0);
    Bytes file;
    ASSERT_TRUE(file_ReadDiskAll("runs.pcx", &file));
    // Between the 128 bytes of header and the 769 of the palette with its marker: 64 times 200 is
    // a run of 63 and a run of one, which 200 needs because it is above 0xBF. The 100 and the 7
    // stand bare. The next 7 belongs to the second line and must not join the first. Then 65 zeros
    // make runs of 63 and 2.
    EXPECT_EQ(Bytes(file.begin() + 128, file.end() - 769), (Bytes{0xFF, 200, 0xC1, 200, 100, 7, 7, 0xFF, 0, 0xC2, 0}));
}

TEST(Images, WidePcxPicturesAreRefused) {
    ProblemLog problems;
    GImageRecord image;
    // The limit is the reader's alone: the export accepts both widths, and 2048 is the last one
    // that can be read back.
    for (int width : {2048, 2049}) {
        ASSERT_TRUE(AllocImage32(&image, width, 1));
        ASSERT_EQ(ExportPCX32(image, "wide.pcx"), 0);
        EXPECT_EQ(ImportPCXFromPff32(&image, "wide.pcx"), width == 2048 ? 0 : IMAGE_NO_PIXELS);
    }
    EXPECT_TRUE(problems.Mentions("2048 pixels wide"));
}

// Each block of 4 x 4 pixels has one colour that DXT keeps exactly.
static uint32_t BlockPixel(int x, int y) {
    // Indexed by block, two to a row: pixel (5, 2) is in block 1 and (4, 4) in block 3. It holds
    // for pictures of 8 x 8 at most.
    constexpr uint32_t COLOURS[] = {0xFFFF0000, 0x8800FF00, 0xFFFFFFFF, 0xFF0000FF};
    return COLOURS[x / 4 + y / 4 * 2];
}

// What no other program here writes: the same blocks with alpha bits before each of them.
static Bytes AsDxt3(const Bytes& dxt1) {
    constexpr std::ptrdiff_t HEADER = 128, BLOCK = 8;
    Bytes file(dxt1.begin(), dxt1.begin() + HEADER);
    // Bytes 84 to 87 of a DDS header hold the four letters DXT1; only the last of them has to
    // change.
    file[87] = '3';
    // Ends only on an exact match, so the data after the header must be a multiple of 8 bytes. The
    // blocks of the smaller mipmaps are converted along with the rest.
    for (auto block = dxt1.begin() + HEADER; block != dxt1.end(); block += BLOCK) {
        // DXT3 has four bits of alpha for each pixel, 16 pixels in 8 bytes. The value 8 widens to
        // 0x88, which is the alpha expected below.
        file.insert(file.end(), 8, 0x88);
        file.insert(file.end(), block, block + BLOCK);
    }
    return file;
}

TEST(Images, ReadDdsFilesOfAnotherProgram) {
    constexpr int EDGE = 8;
    struct {
        std::string compression;
        uint32_t alpha;   // of every pixel; 0: its own
    } cases[] = {{"dxt1", 0xFF}, {"dxt3", 0x88}, {"dxt5", 0}, {"none", 0}};
    for (const auto& c : cases) {
        bool dxt3 = c.compression == "dxt3";
        auto expected = [&](int x, int y) {
            return c.alpha ? (BlockPixel(x, y) & 0xFFFFFF) | c.alpha << 24 : BlockPixel(x, y);
        };
        // The DXT3 file starts out as DXT1, which has no room for an alpha of 0x88, so its source
        // is written opaque and AsDxt3 adds the alpha.
        WriteSource(EDGE, EDGE, [&](int x, int y) { return expected(x, y) | (dxt3 ? 0xFF000000 : 0); });
        std::string options = "-define dds:mipmaps=3 -define dds:compression=" + (dxt3 ? "dxt1" : c.compression);
        Bytes file = Convert(options, "picture.dds", "8x8");
        if (dxt3) file = AsDxt3(file);

        for (bool packed : {false, true}) {
            ASSERT_TRUE(file_Replace("picture.dds", packed ? bfc_Pack(file) : file));
            GImageRecord whole, image;
            ASSERT_EQ(ImportDDSFromPff32(&whole, "picture.dds"), 0);
            // Taken whole, the "pixels" are the bytes of the unpacked file and pixelCount is their
            // number, for a packed file as well.
            ASSERT_EQ(whole.pixelCount, static_cast<int>(file.size()));
            EXPECT_EQ(std::memcmp(whole.pixels.get(), file.data(), file.size()), 0);
            ASSERT_EQ(DecompressDDSFromPff32(&image, "picture.dds"), 0) << c.compression;
            ASSERT_EQ(image.pixelCount, EDGE * EDGE);
            for (int i = 0; i < image.pixelCount; ++i)
                ASSERT_EQ(image.pixels[static_cast<size_t>(i)], expected(i % EDGE, i / EDGE))
                    << c.compression << " " << i;
        }
        Damage(file, file.size(), "damaged.dds", DecompressDDSFromPff32);
    }
}

TEST(Images, DdsFilesTakenWholeMustBeThereAndUnpack) {
    ProblemLog problems;
    size_t before = mem_GetUsed();
    Bytes packed = bfc_Pack(Bytes(1000, 7));
    GImageRecord image;
    EXPECT_EQ(ImportDDSFromPff32(&image, "missing.dds"), IMAGE_NO_FILE);
    // An empty file, and a packed one that lost its last five bytes: both exist, so the error is a
    // different one from that of a missing file.
    for (const Bytes& bad : {Bytes(), Bytes(packed.begin(), packed.end() - 5)}) {
        ASSERT_TRUE(file_Replace("bad.dds", bad));
        EXPECT_EQ(ImportDDSFromPff32(&image, "bad.dds"), IMAGE_NO_PIXELS) << bad.size();
        EXPECT_FALSE(image.pixels);
    }
    EXPECT_TRUE(problems.Mentions("bad.dds: damaged"));
    // The refused files must not leave any counted memory behind.
    EXPECT_EQ(mem_GetUsed(), before);
}

TEST(Images, FinishedRecordsKnowTheirNameAndEdges) {
    GImageRecord image;
    image.width = 64;
    image.height = 32;
    // The folders and extensions go, and the name is cut to eight characters.
    FinishImage32(&image, "menu\\pictures\\ninechars.big.tga");
    EXPECT_EQ(image.name, "ninechar");
    EXPECT_EQ(image.log2Width, 6);
    EXPECT_EQ(image.xMask, 63);
    EXPECT_EQ(image.yMask, 31);
    EXPECT_EQ(image.flags, IMAGE_POWER_OF_TWO);
    // Cleared by hand, so that the check below shows whether the second call sets the flag for a
    // width of 48. The logarithm is rounded up: 32 is too small for 48, so it is 6.
    image.flags = 0;
    image.width = 48;
    FinishImage32(&image, "a");
    EXPECT_EQ(image.log2Width, 6);
    EXPECT_EQ(image.flags, 0);
}

TEST(Images, ShrinkingAveragesFourPixelsOfEachBox) {
    GImageRecord image;
    ASSERT_TRUE(AllocImage32(&image, 640, 480));
    for (uint32_t i = 0; i < 640 * 480; ++i) image.pixels[i] = i * 2654435761u;
    // Each target pixel covers a box of 5 x 5. The four samples are at columns 0 and 2 of rows 0
    // and 2, and 1280 is the start of row 2. They are read first because resampling replaces the
    // pixels.
    uint32_t corner[4] = {image.pixels[0], image.pixels[2], image.pixels[1280], image.pixels[1282]};
    ResampleImage32(&image, 128, 96);
    EXPECT_EQ(image.pixelCount, 128 * 96);
    for (int shift : {0, 8, 16, 24}) {
        uint32_t sum = 0;
        for (uint32_t pixel : corner) sum += pixel >> shift & 0xFF;
        EXPECT_EQ(image.pixels[0] >> shift & 0xFF, sum / 4);
    }
}

TEST(Images, AreCutAtTheEdgesOfTheTarget) {
    GImageRecord image;
    ASSERT_TRUE(AllocImage32(&image, 3, 3));
    for (uint32_t i = 0; i < 9; ++i) image.pixels[i] = i + 1;
    uint32_t pixels[4 * 3] = {};
    // The target is 3 x 3 with 4 pixels from row to row, so the fourth column must stay zero.
    PixelTarget target{pixels, 3, 3, 4};
    BlitImage32(image, target, -1, -2);
    BlitImage32(image, target, 2, 1);
    BlitImage32(image, target, 5, 5);
    // The first call leaves the source's bottom row from column 1, which is 8 and 9; the second
    // leaves its left column, 1 and 4, at the right edge; the third misses entirely.
    EXPECT_EQ(std::vector<uint32_t>(pixels, pixels + 12), (std::vector<uint32_t>{8, 9, 0, 0, 0, 0, 1, 0, 0, 0, 4, 0}));
}
