// The game's archives, and the order in which files are searched.
#include "core/files/bfc.h"
#include "core/files/files.h"
#include "core/files/pff.h"
#include "core/memory.h"
#include "support/support.h"
#include <cstring>
#include <filesystem>
#include <gtest/gtest.h>

namespace {

Bytes AsBytes(std::string_view text) { return {text.begin(), text.end()}; }

std::string Read(std::string_view name) {
    Bytes data;
    return file_ReadAll(name, &data) ? std::string(data.begin(), data.end()) : "missing";
}

struct Files : testing::Test {
    Files() { Reset(); }
    ~Files() override { Reset(); }
    static void Reset() {
        pff_CloseAll();
        file_ClearSearchFolders();
        file_SetPreferDisk(false);
    }
};

TEST_F(Files, SearchOrder) {
    std::filesystem::create_directories("Maps/Sub");
    file_Replace("one.txt", "plain");
    file_Replace("maps\\sub\\one.TXT", "folder");
    EXPECT_EQ(Read("ONE.txt"), "plain");
    file_AddSearchFolder("MAPS\\SUB");
    EXPECT_EQ(Read("one.txt"), "folder");

    file_Replace("slot.pff", pff_Build({{"One.txt", AsBytes("slot")}, {"deep/two.txt", AsBytes("two")}}));
    file_Replace("current.pff", pff_Build({{"one.txt", AsBytes("current")}}));
    ASSERT_TRUE(pff_Open(3, "SLOT.pff"));
    EXPECT_EQ(Read("one.txt"), "slot");   // no disk file is looked at once an archive is open
    EXPECT_EQ(Read("Deep\\Two.txt"), "two");
    ASSERT_TRUE(pff_OpenCurrent("current.pff"));
    EXPECT_EQ(Read("one.txt"), "current");
    EXPECT_FALSE(file_SetPreferDisk(true));
    EXPECT_EQ(Read("one.txt"), "folder");
    EXPECT_EQ(Read("deep/two.txt"), "two");
    EXPECT_TRUE(file_SetPreferDisk(false));
    EXPECT_EQ(file_GetSize("missing"), -1);
    EXPECT_FALSE(file_ExistsAny(""));
}

TEST_F(Files, TheCurrentFileIsReadInPieces) {
    file_Replace("six.txt", "012345");
    file_Replace("x.pff",
                 pff_Build({{"before", AsBytes("abc")}, {"six.txt", AsBytes("012345")}, {"after", AsBytes("xyz")}}));
    for (bool archived : {false, true}) {
        ASSERT_TRUE(!archived || pff_Open(0, "x.pff"));
        char buffer[16] = "";
        ASSERT_GE(file_Open("six.txt"), 0);
        EXPECT_EQ(file_Read(buffer, 2), 2);
        EXPECT_EQ(file_Seek(1, 1), 3);
        EXPECT_EQ(file_Read(buffer, 16), 3);
        EXPECT_EQ(std::string(buffer, 3), "345");
        EXPECT_EQ(file_Seek(-1, 2), 5);
        EXPECT_EQ(file_Seek(-7, 2), -1);
        EXPECT_EQ(file_Seek(100, 0), 100);
        EXPECT_EQ(file_Read(buffer, 1), 0);
        file_Seek(0, 0);
        file_Close();
        EXPECT_EQ(file_Read(buffer, 1), archived ? 1 : 0);
        EXPECT_EQ(file_ReadAt("six.txt", buffer, 4, 9), 2);
        EXPECT_EQ(file_ReadAt("six.txt", buffer, -4, 9), 0);
        EXPECT_EQ(file_LoadInto("six.txt", nullptr), 6);

        auto* block = static_cast<char*>(file_Load("six.txt"));
        EXPECT_STREQ(block, "012345");
        mem_Free(block);
    }
    pff_CloseAll();
    char last[1];
    EXPECT_EQ(file_Read(last, 1), 1);   // the archive is closed, the file is not
    EXPECT_EQ(file_Load("missing"), nullptr);
    EXPECT_EQ(file_Open("missing"), -1);
}

TEST_F(Files, ACutOrDamagedArchiveIsRefusedWithOneLine) {
    Bytes good = pff_Build({{"a", AsBytes("first")}, {"b.txt", {}}, {"c", Bytes(300, 'c')}});
    ProblemLog problems;
    file_Replace("cut.pff", std::span(good).first(good.size() - 20));
    EXPECT_FALSE(pff_Open(0, "cut.pff"));
    EXPECT_EQ(problems.Lines(), std::vector<std::string>{"cut.pff is cut off"});
    EXPECT_EQ(pff_GetArchive(0), nullptr);
    EXPECT_FALSE(pff_Open(PFF_SLOTS, "cut.pff"));

    test_DamagedCopies(good, 100, 500, [](const Bytes& file) {
        file_Replace("damaged.pff", file);
        if (!pff_Open(0, "damaged.pff")) return;
        for (const PffEntry& entry : pff_GetArchive(0)->entries) {
            Bytes data;
            file_ReadAll(entry.name, &data);
            EXPECT_LE(data.size(), file.size());
        }
    });
}

TEST_F(Files, AnArchiveHoldsTheSameDataOnce) {
    Bytes picture(3000, 'p'), archive = pff_Build({{"one.pcx", picture}, {"other.txt", {}}, {"two.pcx", picture}});
    EXPECT_LT(archive.size(), 2 * picture.size());
    file_Replace("slot.pff", archive);
    ASSERT_TRUE(pff_Open(0, "slot.pff"));
    for (const char* name : {"one.pcx", "two.pcx"}) {
        Bytes data;
        EXPECT_TRUE(file_ReadAll(name, &data));
        EXPECT_EQ(data, picture);
    }
}

TEST_F(Files, AnArchiveNeedsNamesThatFitAndDiffer) {
    ProblemLog problems;
    EXPECT_TRUE(pff_Build({{"same.txt", {}}, {"Same.TXT", {}}}).empty());
    EXPECT_TRUE(problems.Mentions("Same.TXT: this name stands twice"));
    EXPECT_TRUE(pff_Build({{"twenty_characters.xx", {}}}).empty());
    EXPECT_FALSE(pff_Build({{"nineteen_letters.xx", {}}}).empty());
}

TEST_F(Files, Names) {
    struct {
        const char *name, *result;
    } cases[] = {{"truck.x", "truck.aip"},       {"truck", "truck.aip"},       {"a.b/truck", "a.b/truck.aip"},
                 {"..\\truck", "..\\truck.aip"}, {"v1.5/a.b.c", "v1.5/a.aip"}, {"", ".aip"}};
    for (auto& c : cases) EXPECT_EQ(file_SetExtension(c.name, "aip"), c.result) << c.name;
    EXPECT_TRUE(file_HasExtension("a.b\\Mission.NPZ", ".npz"));
    EXPECT_FALSE(file_HasExtension("a.npz/mission", ".npz"));
    EXPECT_FALSE(file_HasExtension("mission.npz.old", ".npz"));
    EXPECT_TRUE(file_IsBareName("mission 1.npz"));
    for (const char* name : {"", ".", "..", "../x", "a\\b", "c:x", "x..y"}) EXPECT_FALSE(file_IsBareName(name)) << name;
    EXPECT_TRUE(file_StaysInside("expansion\\more/shot.wav"));
    for (const char* path : {"", "/etc/x", "\\x", "a/../../x", "a\\..", "c:\\x", "a//x"})
        EXPECT_FALSE(file_StaysInside(path)) << path;
}

TEST_F(Files, TextFilesAndNewFiles) {
    int out = file_OpenText("score.ini", 2), other = file_OpenText("other.ini", 2);
    ASSERT_GE(out, 0);
    EXPECT_NE(out, other);
    file_WriteLine(out, "one");
    file_WriteLine(out, "");
    file_Close(out);
    file_Close(other);
    EXPECT_EQ(Read("score.ini"), "one\r\n\r\n");
    int in = file_OpenText("Score.INI", 1);
    std::string line;
    EXPECT_TRUE(file_ReadLine(in, &line) && line == "one");
    EXPECT_TRUE(file_ReadLine(in, &line) && line.empty());
    EXPECT_FALSE(file_ReadLine(in, &line));
    file_Close(in);
    EXPECT_FALSE(file_ReadLine(in, &line));
    EXPECT_EQ(file_OpenText("missing.ini", 1), -1);

    EXPECT_TRUE(file_Replace("run.sph", "a"));
    EXPECT_TRUE(file_IsPlainFile("run.sph"));
    EXPECT_FALSE(file_IsPlainFile("."));
    EXPECT_FALSE(file_Replace("no/such/folder", "x"));
}

TEST(Bfc, UnpacksWhatItPacked) {
    Bytes text(5000, 'm'), data = bfc_Pack(text);
    EXPECT_LT(data.size(), 100u);
    ASSERT_TRUE(bfc_Unpack(&data));
    EXPECT_EQ(data, text);
    data = AsBytes("BFC1");   // shorter than a header: a text like any other
    EXPECT_TRUE(bfc_Unpack(&data));
    EXPECT_EQ(data.size(), 4u);
}

TEST(Bfc, BelievesNoSize) {
    Bytes text(5000, 'm');
    struct {
        uint32_t stated;
        bool good;
    } cases[] = {{6000, true}, {4999, false}, {0, false}, {BFC_MOST, false}, {0xFFFFFFFF, false}};
    for (auto& c : cases) {
        Bytes data = bfc_Pack(text);
        for (size_t i = 0; i < 4; ++i) data[4 + i] = static_cast<uint8_t>(c.stated >> (8 * i));
        Bytes copy = data;
        EXPECT_EQ(bfc_Unpack(&copy), c.good) << c.stated;
        EXPECT_EQ(copy.size(), c.good ? text.size() : 0);

        void* block = mem_Alloc(data.size(), 4, 0, "test");
        std::memcpy(block, data.data(), data.size());
        int size = -1;
        void* out = DeCompressBFC(block, static_cast<int>(data.size()), &size);
        EXPECT_EQ(out != nullptr, c.good);
        EXPECT_EQ(size, c.good ? 5000 : 0);
        mem_Free(out);
    }
    test_DamagedCopies(bfc_Pack(text), 50, 300, [](Bytes data) { bfc_Unpack(&data); });
}

}   // namespace
