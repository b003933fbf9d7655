// The category browser in front of the list of games.
#include "support/online/listdocument.h"
#include "visitor.h"
#include <gtest/gtest.h>

// Checks that the category pages count and filter the same games as the list behind them. The
// constructor opens the games page and waits for 200 games, so each test begins with the
// categories up and the list complete. Count works out the expected numbers from the server
// records themselves, and the tests compare them with the texts of the windows and the rows the
// table shows. Categories narrow the choice step by step, and the back button widens it again.
struct Categories : testing::Test {
    Categories() {
        main_Switches.startPage = site.Url("games.html");
        visitor.Click("QZ_MULTI_PLAYER");
        EXPECT_TRUE(visitor.Sees("ALL_GAMES"));
        EXPECT_TRUE(HasGames(200));
    }
    bool HasGames(size_t count) {
        bool came = visitor.Until([&] { return mnu_Menu->GetServerList().servers.size() == count; });
        visitor.Tick(3);
        return came;
    }
    // "players/places" of the games with that many places and players.
    static std::string Count(int leastPlaces, int mostPlaces, int leastPlayers) {
        const ServerList& list = mnu_Menu->GetServerList();
        int players = 0, places = 0;
        for (const ServerRecord& server : list.servers) {
            const int has = std::atoi(std::string(server.Value(list.FindField("Players"))).c_str());
            const int most = std::atoi(std::string(server.Value(list.FindField("MaxPlayers"))).c_str());
            // All three limits are inclusive: Count(0, 16, 8) takes a game with 8 of 16 places
            // filled.
            if (most < leastPlaces || most > mostPlaces || has < leastPlayers) continue;
            players += has;
            places += most;
        }
        return std::to_string(players) + "/" + std::to_string(places);
    }
    std::string Text(const char* window) { return visitor.Find(window)->GetValue(); }
    std::vector<int> ShownGames() {
        std::vector<int> rows;
        const _TableWnd* table = visitor.Table("SERVERS");
        for (int row = 0; row < table->GetRowCount(); ++row)
            if (table->IsRowShown(row)) rows.push_back(row);
        return rows;
    }

    // The site is declared first because the visitor is built from it; it is also destroyed last.
    TestSite site;
    Visitor visitor{site};
};

TEST_F(Categories, LeadToTheGamesOfTheWholeWayAndBack) {
    const std::string all = Count(0, 999, 0);
    // Count gives players before the slash and places after it: "37/320" makes "37 play" here and
    // "320 places in all" below.
    EXPECT_EQ(Text("ALL_GAMES"), "Every game: " + all.substr(0, all.find('/')) + " play");
    EXPECT_EQ(Text("PLACES"), all.substr(all.find('/') + 1) + " places in all");
    EXPECT_FALSE(visitor.Find("GOPHER_BACK_NAV")->IsVisible());
    EXPECT_FALSE(visitor.Find("SERVERS")->IsVisible());
    EXPECT_EQ(ShownGames().size(), 200u);   // counting leaves no filter behind

    visitor.Click("SMALL");
    EXPECT_FALSE(visitor.Find("ALL_GAMES")->AcceptsInput());
    // The number beside BUSY must respect both steps, at most 16 places from SMALL and at least 8
    // players of its own.
    EXPECT_EQ(Text("BUSY"), "At least 8: " + Count(0, 16, 8));
    visitor.Click("BUSY");
    ASSERT_TRUE(visitor.Find("SERVERS")->IsVisible());
    const _TableWnd* table = visitor.Table("SERVERS");
    for (int row = 0; row < table->GetRowCount(); ++row) {
        const int players = std::atoi(std::string(table->GetCellText(row, 3)).c_str());
        const int places = std::atoi(std::string(table->GetCellText(row, 4)).c_str());
        EXPECT_EQ(table->IsRowShown(row), places <= 16 && players >= 8) << players << "/" << places;
    }

    visitor.Click("GOPHER_BACK_NAV");
    EXPECT_TRUE(visitor.Find("BUSY")->AcceptsInput());
    EXPECT_FALSE(visitor.Find("SERVERS")->IsVisible());
    visitor.Click("GOPHER_BACK_NAV");
    EXPECT_TRUE(visitor.Find("ALL_GAMES")->AcceptsInput());
    EXPECT_FALSE(visitor.Find("GOPHER_BACK_NAV")->IsVisible());
    visitor.Click("ALL_GAMES");
    EXPECT_EQ(ShownGames().size(), 200u);
}

TEST_F(Categories, CountsFollowANewList) {
    // The same name now serves 10 games, so a text still counting the first 200 would show.
    site.Put("games.lst", test_GameList(10));
    visitor.Click("RELOAD");
    ASSERT_TRUE(HasGames(10));
    const std::string all = Count(0, 999, 0);
    EXPECT_EQ(Text("ALL_GAMES"), "Every game: " + all.substr(0, all.find('/')) + " play");
}
