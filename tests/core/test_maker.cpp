// The content maker, run as the build runs it.
#include "core/files/files.h"
#include "core/files/pff.h"
#include "core/text/textres.h"
#include "support/places.h"
#include <cstdio>
#include <filesystem>
#include <gtest/gtest.h>
#include <sys/wait.h>

namespace {

// Runs the built makecontent tool on a small tree under made/ and checks the archive it writes or
// the one complaint it prints. Make merges the tool's error stream into its output and hands back
// the exit status, so a test can compare the whole message. The tests share the made/ folder, so
// they remove the faulty sources they leave in it.
std::string Make(int* status) {
    std::string output;
    std::FILE* pipe = popen((test_BuiltCommand("makecontent") + " made made/out 2>&1").c_str(), "r");
    // An int keeps EOF apart from a byte of 0xFF.
    for (int c; (c = std::fgetc(pipe)) != EOF;) output.push_back(static_cast<char>(c));
    *status = WEXITSTATUS(pclose(pipe));
    return output;
}

TEST(Maker, PacksPlainFilesAndNamesWhatIsWrong) {
    int status;
    std::filesystem::create_directories("made/text");
    std::filesystem::create_directories("made/defs");
    file_Replace("made/defs/items.def", "one\ntwo\r\n");
    file_Replace("made/defs/raw.bin", "one\n");
    file_Replace("made/text/a.txt", "[S]\nL caf\xC3\xA9\n");
    EXPECT_EQ(Make(&status), "");
    EXPECT_EQ(status, 0);
    ASSERT_TRUE(pff_Open(0, "made/out/tarnwatch.pff"));
    // The source has 9 bytes; only the lone LF gains a CR, the existing CR LF is not doubled.
    EXPECT_EQ(file_GetSize("items.def"), 10);   // with CR LF
    EXPECT_EQ(file_GetSize("raw.bin"), 4);
    TextResource* table = txt_LoadResource("a.bin");
    // The text source a.txt is packed as a.bin, with the UTF-8 pair C3 A9 turned into the single
    // byte E9.
    EXPECT_STREQ(txt_FindLabel(table, "S", "L"), "caf\xE9");
    txt_FreeResource(table);
    pff_CloseAll();
    // Must be gone before the faulty runs, or the check below that they make no output would prove
    // nothing.
    std::filesystem::remove_all("made/out");

    file_Replace("made/text/a.txt", "; comment\nL text\n");
    EXPECT_EQ(Make(&status), "content/text/a.txt:2: a text stands before the first [Section]\n");
    EXPECT_EQ(status, 1);
    file_Replace("made/text/a.txt", "[S]\nL text\n\nL again\n");
    EXPECT_EQ(Make(&status), "content/text/a.txt:4: L stands twice\n");
    file_Replace("made/text/a.txt", "[S]\nL caf\xC3\xA9 \xE6\xB0\xB4\n");
    EXPECT_EQ(Make(&status), "content/text/a.txt:2: a character is not in the game's code page\n");
    std::filesystem::remove("made/text/a.txt");
    file_Replace("made/Items.def", "again");
    // Folder and case do not tell packed names apart, so both files would become items.def.
    EXPECT_EQ(Make(&status), "content/defs/items.def: \"items.def\" is made by Items.def too\n");
    EXPECT_FALSE(std::filesystem::exists("made/out"));
    std::filesystem::remove("made/Items.def");
}

TEST(Maker, NamesTheLineOfAFaultyModel) {
    // A missing end is reported at the line that opened the block. In the last case the wall
    // stands at x = 2 and the room reaches 1.8, which leaves 0.20.
    static constexpr struct {
        const char *source, *problem;
    } FAULTS[] = {{"model a.3di\n", "1: \"model\" has no end"},
                  {"let wide 1\nmodel a.3di\npart one\nbox wide 1 hihg\nend\nend\n", "4: \"hihg\" is not a number"},
                  {"model a.3di\npart one\nball 1 2\nend\nend\n", "3: \"ball\" needs more numbers"},
                  {"model a.3di\nend\nend\n", "3: an \"end\" too many"},
                  {"model a.3di\npart outside\nwall 2 -2 0  2 2 0  2.5 0.1\nend\nend\n"
                   "part inside\nroom -1 -1 0  1.8 1 2\nend\nend\n",
                   "7: the room ends 0.20 m before the outside of a wall; 0.25 is the least"}};
    int status;
    std::filesystem::create_directories("made/models");
    for (auto [source, problem] : FAULTS) {
        file_Replace("made/models/a.model", source);
        EXPECT_EQ(Make(&status), std::string("content/models/a.model:") + problem + "\n");
        EXPECT_EQ(status, 1);
    }
    std::filesystem::remove_all("made/models");
}

}   // namespace
