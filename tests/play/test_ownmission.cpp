// The missions that docs/missions.md makes, word for word: they build, and can be won.
#include "core/files/files.h"
#include "core/files/pff.h"
#include "core/text/textres.h"
#include "game/game.h"
#include "game/role.h"
#include "support/missions/walkthrough.h"
#include "support/places.h"
#include "world/objects/dcb/pools.h"
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>
#include <map>
#include <regex>

namespace fs = std::filesystem;

namespace {

enum class For { ONE, SEVERAL };

// Only the first occurrence is changed. A failed ASSERT leaves just this function, so the caller
// goes on with the text as it was, in a test that has already failed.
void Replace(std::string* text, std::string_view what, std::string_view by) {
    size_t at = text->find(what);
    ASSERT_NE(at, text->npos) << what;
    text->replace(at, what.size(), by);
}

// A block of the page goes into the file that the line above it names, or joins what is there already.
std::map<std::string, std::string> FilesOfPage(For players) {
    std::ifstream page(test_SourcePath("docs/missions.md"));
    std::map<std::string, std::string> files;
    std::string line, above;
    while (std::getline(page, line)) {
        std::smatch name;
        if (line != "```") {
            // Blank lines are passed over, so one may stand between the line that names a file and
            // its block.
            if (!line.empty()) above = line;
            continue;
        }
        std::string block;
        while (std::getline(page, line) && line != "```") block += line + '\n';
        // The block has been read to its closing fence before it is dropped here; otherwise that
        // fence would be taken for the opening of the next block.
        if (!std::regex_search(above, name, std::regex("morning\\.\\w+"))) continue;
        if (above.find("For several") != above.npos && players == For::ONE) continue;
        std::string& file = files[name.str()];
        // The first block for the project is the whole file, and later ones slip in before its
        // closing tag. Later blocks of the plan go in front of what is there, and those of other
        // files behind it.
        if (name.str() == "morning.npj" && !file.empty())
            Replace(&file, "</KELP_PROJECT>", block + "</KELP_PROJECT>");
        else
            file = name.str() == "morning.plan" ? block + file : file + block;
    }
    if (players == For::SEVERAL) {
        // The page describes the mission for one player; these two changes turn it into the one
        // for several.
        Replace(&files["morning.npj"], "SINGLE", "COOP");
        Replace(&files["morning.plan"], "and player is in square", "and arrived = 1");
    }
    return files;
}

const fs::path SOURCES = "page/content", MADE = "page/made";

// What a mission on the island needs.
void StartSources() {
    // What an earlier test left would make the link and the copies below throw. Removing the tree
    // deletes the link to the terrain, not the terrain it leads to.
    fs::remove_all("page");
    fs::create_directories(SOURCES / "world/morning");
    fs::create_directory_symlink(test_SourcePath("content/terrain"), SOURCES / "terrain");
    for (const char* file : {"items.def", "ammo.def", "island.npj"})
        fs::copy_file(test_SourcePath(std::string("content/world/") + file), SOURCES / "world" / file);
}

// The log text goes onto the command line as it is, so it has to bring its own leading space and
// may redirect the output. The result is 0 only if the tool succeeded.
int Make(const std::string& log) {
    std::string command = test_BuiltCommand("makecontent") + " " + SOURCES.string() + " " + MADE.string() + log;
    return std::system(command.c_str());
}

// The number must belong to an object of the mission, as the result of the search is used
// unchecked.
FixedVec PlaceOf(int ssn) { return dcb_FindBySsn(ssn)->pose.position; }

class OwnMission : public testing::TestWithParam<For> {};
INSTANTIATE_TEST_SUITE_P(OfThePage, OwnMission, testing::Values(For::ONE, For::SEVERAL));

TEST_P(OwnMission, IsBuiltAndWon) {
    StartSources();
    auto files = FilesOfPage(GetParam());
    ASSERT_EQ(files.size(), 7u);
    // Each stream is a temporary that closes at the end of its statement, so the files are
    // complete before Make starts the tool.
    for (const auto& [name, text] : files) std::ofstream(SOURCES / "world/morning" / name) << text;
    ASSERT_EQ(Make(""), 0);

    ASSERT_TRUE(pff_Open(0, (MADE / "tarnwatch.pff").string()));
    // The files are taken out of the built pack and written beside the program; the pack is then
    // closed, and the mission starts as a loose one.
    for (const char* file : {"morning.bms", "morning.bin", "morning.wac", "morning.cin", "morning.end"}) {
        Bytes data;
        ASSERT_TRUE(file_ReadAll(file, &data)) << file;
        file_Replace(file, data);
    }
    pff_CloseAll();

    game_Start.loose_file = true;
    {
        // The inner block ends the game before the files it was started from are removed.
        PlayedGame game("morning.bms", /*width=*/0);
        ASSERT_TRUE(game.ok);
        EXPECT_EQ(game_Role.network_game, GetParam() == For::SEVERAL);
        game.EndTruce();
        // Taken before the walk, to be measured against afterwards: by then the guard has to be
        // more than 5 m away and the lorry more than 20 m.
        FixedVec guard = PlaceOf(22), lorry = PlaceOf(30);
        Walker walker(&game);
        walker.invincible = true;
        Walk walk = walker.Run({{.deed = Deed::SHOOT, .number = 20},
                                {.deed = Deed::SHOOT, .number = 21},
                                {.deed = Deed::WAIT, .message = "Now to the well"},
                                {.deed = Deed::GO, .x = -33, .y = -22},
                                {.deed = Deed::OVER}});
        EXPECT_EQ(walk.failed, "");
        EXPECT_TRUE(test_CameInOrder(walk.messages, {"The west end is yours", "The well is yours"}));
        EXPECT_GT(math_Length(PlaceOf(22) - guard), 5 * FIXED_ONE);
        EXPECT_GT(math_Length(PlaceOf(30) - lorry), 20 * FIXED_ONE);
    }
    // This setting is global and would reach the next test.
    game_Start.loose_file = false;
    for (const char* extension : {"bms", "bin", "wac", "cin", "end"}) fs::remove(std::string("morning.") + extension);
}

// For a mission beside the program, which the game reads as it is but for them.
TEST(OwnTexts, OneFileOfThemIsMadeAlone) {
    std::ofstream("lone.txt") << "[info]\ntitle  Alone\n";
    // Given a single file and a directory, rather than the two directories that Make passes, the
    // tool turns lone.txt into lone.bin.
    ASSERT_EQ(std::system((test_BuiltCommand("makecontent") + " lone.txt .").c_str()), 0);
    TextResource* texts = txt_LoadResource("lone.bin");
    ASSERT_TRUE(texts);
    EXPECT_STREQ(txt_FindLabel(texts, "info", "title"), "Alone");
    txt_FreeResource(texts);
    for (const char* file : {"lone.txt", "lone.bin"}) fs::remove(file);
}

// Or grass would grow in its rooms.
TEST(OwnHouses, AHouseThatStandsTooLowIsNamed) {
    StartSources();
    fs::create_directories(SOURCES / "models");
    fs::copy_file(test_SourcePath("content/models/village.model"), SOURCES / "models/village.model");
    // The shed has no <Y>, so its height is left to the tool, and the message expected below
    // proposes adding one.
    std::ofstream(SOURCES / "world/low.npj")
        << "<KELP_PROJECT>\n<TERRAIN><TERRAIN_FILE>tarn.trn</TERRAIN_FILE>"
           "<ENVIRONMENT_FILE>tarn.env</ENVIRONMENT_FILE></TERRAIN>\n"
           "<STATIC><ID>7</ID><TYPE_ID>2102</TYPE_ID><POSITION><X>103</X><Z>-130</Z><THETA>215</THETA></POSITION>"
           "</STATIC>\n</KELP_PROJECT>\n";
    // StartSources has made the directory "page", without which the shell could not open the log.
    EXPECT_NE(Make(" >page/log 2>&1"), 0);
    std::string line;
    // Leading blank space is skipped, so the first line with anything in it is the one compared.
    std::getline(std::ifstream("page/log") >> std::ws, line);
    EXPECT_EQ(line,
              "content/world/low.npj: the ground reaches 0.07 m into a room of 7 (Boat shed): raise it by a <Y>, or "
              "move it");
}

}   // namespace
