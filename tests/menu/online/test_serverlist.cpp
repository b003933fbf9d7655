// The global server list and its table, without a server.
#include "menu/browser/globaltable.h"
#include "menu/core/heard.h"
#include "support/online/listdocument.h"
#include <gtest/gtest.h>

static std::string Describe(const ServerList& list) {
    std::string text;
    for (const std::string& field : list.fields) text += field + " ";
    for (const ServerRecord& server : list.servers) {
        text += "\n" + std::to_string(server.id);
        for (std::string_view value : server.values) text.append(" ").append(value);
        for (std::string_view player : server.players) text.append(" ").append(player);
    }
    return text + " " + std::to_string(list.total_players);
}

static std::string ReadAll(const std::string& document) {
    ServerList list;
    while (list.ReadNext(document) != LIST_WAITS) {
    }
    return Describe(list);
}

TEST(ServerList, IsTheSameInPiecesAndWhole) {
    const std::string document =
        ListDocument()
            .Servers({{.id = 1, .players = {"early"}}})
            .Begin()
            .Fields({"A", "B"})
            .Part("NEWS", Bytes(5))
            .Servers({{.id = 2, .values = {"x", ""}, .players = {"Vic", "Ann"}}, {3, 0, {"y", "z"}, {}}})
            .Begin(0x10001)
            .Servers({{.id = 4, .values = {"v", "w"}}})
            .End();
    const std::string whole = "A B \n2 x  Vic Ann\n3 y z\n4 v w 2";
    EXPECT_EQ(ReadAll(document + "SVRS"), whole);
    for (size_t cut = 0; cut < document.size(); ++cut) {
        ServerList list;
        for (const std::string& soFar : {document.substr(0, cut), document})
            while (list.ReadNext(soFar) != LIST_WAITS) {
            }
        ASSERT_EQ(Describe(list), whole) << cut;
    }
}

TEST(ServerList, BelievesNoCountAndNoText) {
    auto raw = [](const char* tag, const Bytes& body) {
        return ListDocument().Begin().Fields({"A"}).Part(tag, body).End();
    };
    EXPECT_EQ(ReadAll(raw("SVRS", {0xFF, 0xFF, 1, 0, 0, 0, 0, 0, 0, 0, 'x', 0, 0, 0, 2})), "A \n1 x 0");
    EXPECT_EQ(ReadAll(raw("SVRS", {1, 0, 1, 0, 0, 0, 0, 0, 0, 0, 'x', 0, 0xFF, 0xFF, 'p', 0})), "A  0");
    EXPECT_EQ(ReadAll(raw("FLDS", {9, 0, 'B', 0, 'C'})), "B  0");
    std::string endless = ListDocument().Begin().Text();
    EXPECT_EQ(ReadAll(endless + "SVRS\xFF\xFF\xFF\xFFhello"), " 0");   // its length and 8 would wrap
    const std::string whole = test_GameList(12);
    test_DamagedCopies({whole.begin(), whole.end()}, 200, 400, [](const Bytes& copy) {
        ReadAll({copy.begin(), copy.end()});
    });
}

TEST(ServerList, KeepsNoTextThatWouldTakeAFrameToMeasure) {
    const std::string endless(6 << 20, 'W'), restrictions(1600, 'K');
    ServerList list;
    const std::string document = ListDocument()
                                     .Begin()
                                     .Fields({"ServerName", "FQStatRestrictArrayString"})
                                     .Servers({{.id = 1, .values = {endless, restrictions}, .players = {endless}}})
                                     .End();
    while (list.ReadNext(document) != LIST_WAITS) {
    }
    ASSERT_EQ(list.servers.size(), 1u);
    EXPECT_EQ(list.servers[0].Value(0).size(), 255u);
    EXPECT_EQ(list.servers[0].Value(1), restrictions);   // it is evaluated, never shown
    EXPECT_EQ(list.servers[0].players[0].size(), 255u);
}

struct GameTables : MenuTest {};

TEST_F(GameTables, JoinNothingBehindAHiddenTab) {
    file_Replace("games.lst", test_GameList(3));
    const std::string table = test_Window("GLB_TABLE SERVERLIST", "GAMES", {0, 0, 300, 200},
                                          "<GLB_TABLE><COLUMN COUNT=1><HEADER COLUMN=0 FIELD=ServerName "
                                          "WIDTH=200>Game</HEADER></COLUMN></GLB_TABLE>");
    menu.Open("S", test_Window("PLAIN", "TAB", {0, 0, 300, 200}, table) +
                       test_Window("BUTTON", "JOIN", {}, Action("GLB_JOIN", "file://nowhere")));
    menu->LoadServerList("file://games.lst", /*ping=*/false);
    static_cast<_TableWnd*>(menu.Get("GAMES")->FindChild("GLB_TABLE"))->SelectRow(0);
    menu->AddHandler(OnMenu);
    menu.Get("JOIN")->FirePressed();
    EXPECT_EQ(Heard().size(), 1u);
    menu.Get("TAB")->Show(false);
    menu.Get("JOIN")->FirePressed();
    EXPECT_EQ(Heard(), Lines{});
}

TEST(Restrictions, SortBarAndName) {
    const struct {
        const char *restrictions, *category;
        int sort;
        bool barred, forBeginners;
        const char* campaign;
    } CASES[] = {
        {"", "", 500, false, false, ""},
        {"kills[-1,-1]", "", 500, false, false, "Unlimited Campaign"},
        {" KILLS [-1, 50]", "", 100, false, true, "Training Campaign"},
        {"KILLS[-1,20]", "", 999, true, false, "Training Campaign"},
        {"KILLS[30,-1]&WINS[5,-1]", "", 999, true, false, "Advanced Campaign"},
        {"KILLS[50,60]", "SEA", 500, false, false, ""},
        {"LOSSES[1,2]&KILLS[43,-1]", "LAND", 999, true, false, "Advanced Campaign"},
        {"KILLS[43", "", 500, false, false, ""},
    };
    for (const auto& row : CASES) {
        PlayerRecord player = glb_ReadPlayerRecord("1", "[QFX.LAND]KILLS=42&WINS=3");
        const RestrictionVerdict verdict = glb_CheckRestrictions(row.restrictions, row.category, &player);
        EXPECT_EQ(verdict.sort_key, row.sort) << row.restrictions;
        EXPECT_EQ(verdict.is_barred, row.barred) << row.restrictions;
        EXPECT_EQ(verdict.is_for_beginners, row.forBeginners) << row.restrictions;
        EXPECT_STREQ(verdict.campaign ? verdict.campaign : "", row.campaign) << row.restrictions;
    }
}
