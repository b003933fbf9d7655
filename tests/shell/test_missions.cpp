// The table of all missions, with those of expansions.
#include "core/files/files.h"
#include "core/files/pff.h"
#include "core/text/textres.h"
#include "game/game.h"
#include "game/gametypes.h"
#include "game/settings/expansions.h"
#include "game/text/gametext.h"
#include "missions/missiontable.h"
#include "support/places.h"
#include "support/support.h"
#include <filesystem>
#include <gtest/gtest.h>

namespace fs = std::filesystem;

class MissionTableTest : public testing::Test {
protected:
    void SetUp() override {
        pff_CloseAll();
        test_LinkContent();
        cfg_Settings = {};
    }
    void TearDown() override {
        for (const char* name : {"island.bms", "Aaa.bms", "hiscore.txt", "tarnwatch.pff"}) fs::remove(name);
        fs::remove_all("expansion");
        cfg_Settings = {};
        pff_CloseAll();
        game_Start = {};
    }
};

TEST_F(MissionTableTest, ListsEachMissionOnceWithItsTexts) {
    ASSERT_TRUE(exp_OpenArchives());
    mlist_Scan();
    int island = mlist_Find("ISLAND.bms");
    ASSERT_GE(island, 0);
    EXPECT_EQ(mlist_Find("island.npj"), -1);   // the same mission in its other form
    const MissionEntry& entry = mission_Table[static_cast<size_t>(island)];
    EXPECT_EQ(entry.title, "Tarn Island");
    EXPECT_EQ(entry.gameType, 0x10020);
    EXPECT_FALSE(entry.loose);

    Bytes mission;
    ASSERT_TRUE(file_ReadAll("island.bms", &mission));
    ASSERT_TRUE(file_Replace("island.bms", mission));   // an author's own copy serves first
    ASSERT_TRUE(file_Replace("Aaa.bms", "no mission"));
    ASSERT_TRUE(file_Replace("hiscore.txt", "island.bms 1200\r\nnowhere.bms 5\r\n"));
    size_t before = mission_Table.size();
    mlist_Scan();
    ASSERT_EQ(mission_Table.size(), before);
    island = mlist_Find("island.bms");
    EXPECT_TRUE(mission_Table[static_cast<size_t>(island)].loose);
    EXPECT_EQ(mission_Table[static_cast<size_t>(island)].highScore, 1200);
}

TEST_F(MissionTableTest, AnExpansionsFilesWinOverTheGames) {
    fs::create_directories("expansion/north");
    ASSERT_TRUE(file_Replace("expansion/north/north.pff", pff_Build({{"items.def", {'x'}}})));
    ASSERT_TRUE(file_Replace("expansion/north/info.txt", "The North\r\nSnow.\r\n"));
    auto list = exp_List();
    ASSERT_EQ(list.size(), 1u);
    EXPECT_EQ(list[0].name, "The North");
    EXPECT_EQ(list[0].description, "Snow.\n");

    exp_Choose("north");
    ASSERT_TRUE(exp_OpenArchives());
    EXPECT_EQ(file_GetSize("items.def"), 1);
    EXPECT_EQ(game_Start.expansion, "north");
    EXPECT_EQ(game_Facts.expansion_name, "The North");

    for (const char* wrong : {"../north", "gone"}) {
        ProblemLog problems;
        cfg_Settings.expansion = wrong;
        ASSERT_TRUE(exp_OpenArchives());
        EXPECT_GT(file_GetSize("items.def"), 1);
        EXPECT_EQ(cfg_Settings.expansion, "");
        EXPECT_TRUE(problems.Mentions("cannot be played"));
    }
}

TEST_F(MissionTableTest, EveryKindOfGameHasItsNameInTheTexts) {
    ASSERT_TRUE(exp_OpenArchives() && text_LoadTables());
    for (GameType type : GAMETYPES)
        EXPECT_GT(game_GetGameTypeName(type, 0).size(), game_GetGameTypeName(type, 1).size()) << type;
    EXPECT_EQ(game_GetGameTypeName(0x10001, 1), "TKOTH");
    EXPECT_EQ(game_GetGameTypeName(2, 0), "");
    text_FreeTables();
}
