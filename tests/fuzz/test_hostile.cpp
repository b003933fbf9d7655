// Inputs made by hand: a few bytes that ask for gigabytes or minutes, or that hold what no later step can take.
#include "core/files/bfc.h"
#include "core/files/files.h"
#include "fuzz/readers.h"
#include "fuzz/seeds.h"
#include "gfx/image/image.h"
#include "missions/load/markup.h"
#include "platform/gpu/gpu_pixels.h"
#include "support/game.h"
#include "support/support.h"
#include "vexa/traffic/transfer.h"
#include "world/env/environment.h"
#include "world/models/files/bones.h"
#include "world/models/files/read3di.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/items/itemfile.h"
#include <algorithm>
#include <cmath>
#include <gtest/gtest.h>
#include <sys/resource.h>
#include <zlib.h>

namespace {

class Hostile : public testing::Test {
protected:
    // Runs before the body of each test, which needs the rows and the content in place.
    Hostile() { fuzz_SetUp(); }
};

// Overwrites without growing: the patch must end within the bytes. The copy leaves the caller's
// bytes as they were.
Bytes Patched(Bytes bytes, size_t at, const Bytes& with) {
    std::ranges::copy(with, bytes.begin() + static_cast<ptrdiff_t>(at));
    return bytes;
}

std::string Repeated(std::string_view text, int times) {
    std::string all;
    for (int i = 0; i < times; ++i) all += text;
    return all;
}

// Width and height stand at 18 and 22, lowest byte first, so a second byte of 64 means 64 * 256 =
// 16384 and one of 32 means 8192. The pixels remain those of the small picture.
Bytes HugeBmp(uint8_t edgeIn256) {
    return Patched(seed_Picture(FILE_BMP), 18, {0, edgeIn256, 0, 0, 0, edgeIn256, 0, 0});
}

Bytes HugePng(uint8_t edgeIn256) {
    // PNG stores the highest byte first, so here it is the third byte of each edge that counts
    // 256s.
    Bytes png = Patched(seed_Picture(FILE_PNG), 16, {0, 0, edgeIn256, 0, 0, 0, edgeIn256, 0});
    // The check sum covers the chunk's type and its 13 bytes of data, 17 from offset 12, and
    // stands behind them at 29. Without a new one the file could be refused for its sum and never
    // for its size.
    uLong crc = crc32(0, png.data() + 12, 17);
    return Patched(png, 29, {uint8_t(crc >> 24), uint8_t(crc >> 16), uint8_t(crc >> 8), uint8_t(crc)});
}

// 16384 x 16384 in runs of 128, which pack to a few kilobytes.
Bytes HugeGreyTga() {
    Bytes tga = {0, 0, 11, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 64, 0, 64, 8, 0};
    // A run takes two bytes, 0xFF for 128 pixels and then their grey, so the whole picture is 4 MB
    // before packing.
    tga.resize(tga.size() + 16384 * 16384 / 128 * 2, 0xFF);
    return bfc_Pack(tga);
}

// Each chunk fills the whole store: 16 groups of 65,535 heights of no bits.
Bytes ManyHeightChunks() {
    ByteWriter file;
    file.Zeros(160);
    // A chunk of 48 bytes asks for 16 * 65,535 = 1,048,560 heights, and 10,000 of them make a file
    // of less than half a megabyte.
    for (int i = 0; i < 10000; ++i) {
        file.Put("CDEP", 4);
        file.U16(16);
        file.U16(0xFFFF);
        file.Zeros(40);
    }
    return file.Release();
}

// Spoils a good animation between reading and writing, so that the file is sound in all but the
// one value.
Bytes AnimationWithNaN(void (*spoil)(BoneAnimation*)) {
    BoneAnimation animation;
    bonefile_Read(seed_Content("failsafe.bad"), &animation);
    spoil(&animation);
    return bonefile_Write(animation);
}

// Linux gives the peak in kilobytes. It never falls, so a difference shows only what goes beyond
// the highest use so far.
long PeakMegabytes() {
    rusage usage;
    getrusage(RUSAGE_SELF, &usage);
    return usage.ru_maxrss / 1024;
}

TEST_F(Hostile, FilesAreRefusedWithOneLineAndLittleMemory) {
    const struct {
        const char *what, *row;
        Bytes bytes;
        size_t lines = 1;
    } cases[] = {
        {"a BMP beyond the largest edge", "bmp", HugeBmp(64)},
        {"a BMP without its pixels", "bmp", HugeBmp(32)},
        {"a PNG beyond the largest edge", "png", HugePng(64)},
        {"a PNG without its pixels", "png", HugePng(32)},
        {"a packed grey TGA", "texturetga", HugeGreyTga()},
        {"a TGA of 65535 x 65535", "tga", Patched(seed_Picture(FILE_TGA), 12, {255, 255, 255, 255})},
        {"an uncompressed PCX", "pcx", Patched(seed_Content("island.pcx"), 2, {0})},
        {"heights ten thousand times", "terraindata", ManyHeightChunks()},
        {"two million elements", "markup", markup_Unpack(seed_PackedMission(Repeated("<a>", 2000000)))},
        {"two million attributes", "markup", seed_Text("<a" + Repeated(" b", 2000000) + ">")},
        // The loader of animations has the line.
        {"a NaN in a bone", "animation", AnimationWithNaN([](auto* a) { a->bones[0].rest.m[1][1] = NAN; }), 0},
        {"a NaN in the motion", "animation", AnimationWithNaN([](auto* a) { a->motion.assign(1, {.x = NAN}); }), 0},
    };
    for (const auto& c : cases) {
        // The row must exist under that name; the result of the search is used unchecked.
        const FuzzRow& row = *std::ranges::find(fuzz_Rows(), std::string_view(c.row), &FuzzRow::name);
        ProblemLog problems;
        // All cases were built before the loop, so the memory for making them is already in this
        // peak.
        long before = PeakMegabytes();
        EXPECT_FALSE(fuzz_Run(row, c.bytes)) << c.what;
        EXPECT_EQ(problems.Lines().size(), c.lines) << c.what;
        EXPECT_LT(PeakMegabytes() - before, 150) << c.what;
    }
}

TEST_F(Hostile, APcxHeaderTooLargeToCountIsRefused) {
    // The largest x and y of 65533 make edges of 65534, and their product, 4,294,705,156, is
    // beyond a signed 32-bit number.
    Bytes file =
        Patched(Patched(seed_Content("island.pcx"), 4, {0, 0, 0, 0, 0xFD, 0xFF, 0xFD, 0xFF}), 65, {0, 0xFE, 0xFF});
    fuzz_WriteFile("huge.pcx", file);
    ProblemLog problems;
    GImageRecord image;
    EXPECT_NE(ReadPCXInfoFromDisk(&image, "huge.pcx"), 0);
    EXPECT_EQ(problems.Lines().size(), 1u);
}

TEST_F(Hostile, APeerCanBeginOnlySoManyTransfers) {
    enum { BEGIN = 0, READY = 4 };
    VexaNPTransfers transfers;
    size_t taken = 0;
    // Counts the answers that accept a transfer; the true behind the comma tells the sender that
    // the answer went out.
    transfers.send = [&](std::span<const uint8_t> answer) { return taken += answer[0] == READY, true; };
    // Every id that 16 bits can hold begins once and none is ever finished, so each accepted
    // transfer stays open and counts against the limit.
    for (uint32_t id = 0; id <= 0xFFFF; ++id) {
        ByteWriter begin;
        begin.U8(BEGIN);
        begin.U16(id);
        begin.Zeros(10);
        transfers.OnTransferMessage(ByteReader(begin.Data()));
    }
    EXPECT_EQ(taken, NP_INCOMING_TRANSFERS_MOST);
    EXPECT_EQ(transfers.Count(), taken);
}

TEST_F(Hostile, EightyThousandItemsLoad) {
    std::string text;
    // The ids run from 1 to 65535 and then begin again at 1, so item 65535 repeats the first id.
    for (int i = 0; i < 80000; ++i) text += "begin \"x\"\nid " + std::to_string(i % 0xFFFF + 1) + "\nend\n";
    itm_Reset();
    itm_ParseText(text, "many.def");
    // The list stops at 65536 entries although 80,000 were given. Id 0xFFFF belongs to item 65534
    // and is found at 65535, one further, as place 0 is not an item of the text; 0 is also the
    // answer for an unknown id.
    EXPECT_EQ(itm_Defs.size(), 0x10000u);
    EXPECT_EQ(itm_FindById(0xFFFF), 0xFFFF);
    itm_Reset();
    EXPECT_EQ(itm_FindById(0xFFFF), 0);
}

TEST_F(Hostile, APartWithoutAParentHangsOnTheRoot) {
    Bytes file = seed_Content("body.3di");
    size_t list = std::string_view(reinterpret_cast<char*>(file.data()), file.size()).find("ROBJ");
    constexpr size_t SECOND_PARENT = 8 + 8 + 52 + 8;   // the chunk's head, the list's, one record, two counts
    GpmModel good, model;
    ASSERT_TRUE(modelgpm_Read3DI("body.3di", &good));
    // One record of 52 bytes behind the second parent lies the third, that of subObjects[2]; four
    // bytes of 255 make it -1.
    fuzz_WriteFile("orphan.3di", Patched(file, list + SECOND_PARENT + 52, {255, 255, 255, 255}));
    // The changed file lies on the disk, while the content comes from an archive.
    file_SetPreferDisk(true);
    ASSERT_TRUE(modelgpm_Read3DI("orphan.3di", &model));
    file_SetPreferDisk(false);
    // Shows that the part hangs on another bone in the sound file, or the next line would prove
    // nothing.
    EXPECT_GT(good.levels[0].subObjects[2].bone, 0);
    EXPECT_EQ(model.levels[0].subObjects[2].bone, 0);
}

// The sanitizers are the check: the water's fog divides by the distance.
TEST_F(Hostile, AFogDistanceOfZeroIsDrawn) {
    Bytes file = seed_Content("tarn.env");
    std::string text(file.begin(), file.end());
    // Stepping over the nine letters of the key puts the 0 before the old value and lets the
    // search go on behind the key, so it ends.
    for (size_t at = 0; (at = text.find("fog_level", at)) != text.npos;) text.insert(at += 9, " 0 ");
    ASSERT_GT(text.size(), file.size());
    fuzz_WriteFile("fog.pff", pff_Build({{"tarn.env", seed_Text(text)}}));
    pff_OpenCurrent("fog.pff");
    {
        PlayedGame game("island.bms", 640, 480);
        ASSERT_TRUE(game.ok);
        game.Play(2);
        game.Draw();
    }
    pff_CloseAll();
}

}   // namespace
