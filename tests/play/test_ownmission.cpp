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

TEST(OwnMission, OfThePageIsBuiltAndWon) {
    fs::path sources = "page/content", made = "page/made";
    fs::remove_all("page");
    fs::create_directories(sources / "world/morning");
    fs::create_directory_symlink(test_SourcePath("content/terrain"), sources / "terrain");
    for (const char* file : {"items.def", "ammo.def", "island.npj"})
        fs::copy_file(test_SourcePath(std::string("content/world/") + file), sources / "world" / file);
    ASSERT_EQ(WriteFilesOfPage(sources / "world/morning"), 7);
    std::string command = test_BuildPath("makecontent") + " " + sources.string() + " " + made.string();
    ASSERT_EQ(std::system(command.c_str()), 0);

    ASSERT_TRUE(pff_Open(0, (made / "tarnwatch.pff").string()));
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

}   // namespace
