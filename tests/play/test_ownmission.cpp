// The mission that docs/missions.md makes, word for word: it builds, and can be won.
#include "core/files/files.h"
#include "core/files/pff.h"
#include "game/game.h"
#include "support/missions/walkthrough.h"
#include "support/places.h"
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>
#include <regex>

namespace fs = std::filesystem;

namespace {

// A block of the page goes into the file that the line above it names. Returns how many there are.
int WriteFilesOfPage(const fs::path& folder) {
    std::ifstream page(test_SourcePath("docs/missions.md"));
    std::string line, above;
    int count = 0;
    while (std::getline(page, line)) {
        std::smatch name;
        if (line != "```") {
            if (!line.empty()) above = line;
        } else if (std::regex_search(above, name, std::regex("morning\\.\\w+"))) {
            std::ofstream file(folder / name.str());
            while (std::getline(page, line) && line != "```") file << line << '\n';
            ++count;
        }
    }
    return count;
}

const fs::path SOURCES = "page/content", MADE = "page/made";

// What a mission on the island needs.
void StartSources() {
    fs::remove_all("page");
    fs::create_directories(SOURCES / "world/morning");
    fs::create_directory_symlink(test_SourcePath("content/terrain"), SOURCES / "terrain");
    for (const char* file : {"items.def", "ammo.def", "island.npj"})
        fs::copy_file(test_SourcePath(std::string("content/world/") + file), SOURCES / "world" / file);
}

int Make(const std::string& log) {
    std::string command = test_BuildPath("makecontent") + " " + SOURCES.string() + " " + MADE.string() + log;
    return std::system(command.c_str());
}

TEST(OwnMission, OfThePageIsBuiltAndWon) {
    StartSources();
    ASSERT_EQ(WriteFilesOfPage(SOURCES / "world/morning"), 7);
    ASSERT_EQ(Make(""), 0);

    ASSERT_TRUE(pff_Open(0, (MADE / "tarnwatch.pff").string()));
    for (const char* file : {"morning.bms", "morning.bin", "morning.wac", "morning.cin", "morning.end"}) {
        Bytes data;
        ASSERT_TRUE(file_ReadAll(file, &data)) << file;
        file_Replace(file, data);
    }
    pff_CloseAll();

    game_Start.loose_file = true;
    {
        PlayedGame game("morning.bms", /*width=*/0);
        ASSERT_TRUE(game.ok);
        game.EndTruce();
        Walker walker(&game);
        walker.invincible = true;
        Walk walk = walker.Run({{.deed = Deed::SHOOT, .number = 20},
                                {.deed = Deed::SHOOT, .number = 21},
                                {.deed = Deed::WAIT, .message = "Now to the well"},
                                {.deed = Deed::GO, .x = -33, .y = -22},
                                {.deed = Deed::OVER}});
        EXPECT_EQ(walk.failed, "");
        EXPECT_TRUE(test_CameInOrder(walk.messages, {"The west end is yours", "The well is yours"}));
    }
    game_Start.loose_file = false;
    for (const char* extension : {"bms", "bin", "wac", "cin", "end"}) fs::remove(std::string("morning.") + extension);
}

// Or grass would grow in its rooms.
TEST(OwnMission, AHouseThatStandsTooLowIsNamed) {
    StartSources();
    fs::create_directories(SOURCES / "models");
    fs::copy_file(test_SourcePath("content/models/village.model"), SOURCES / "models/village.model");
    std::ofstream(SOURCES / "world/low.npj")
        << "<KELP_PROJECT>\n<TERRAIN><TERRAIN_FILE>tarn.trn</TERRAIN_FILE>"
           "<ENVIRONMENT_FILE>tarn.env</ENVIRONMENT_FILE></TERRAIN>\n"
           "<STATIC><ID>7</ID><TYPE_ID>2102</TYPE_ID><POSITION><X>103</X><Z>-130</Z><THETA>215</THETA></POSITION>"
           "</STATIC>\n</KELP_PROJECT>\n";
    EXPECT_NE(Make(" >page/log 2>&1"), 0);
    std::string line;
    std::getline(std::ifstream("page/log") >> std::ws, line);
    EXPECT_EQ(line,
              "content/world/low.npj: the ground reaches 0.07 m into a room of 7 (Boat shed): raise it by a <Y>, or "
              "move it");
}

}   // namespace
