// The results after a network game, as its end brings them up.
#include "combat/rules/score/scoretable.h"
#include "core/input/keyboard.h"
#include "game/game.h"
#include "input/console/prompt.h"
#include "menu/ingame.h"
#include "menu/widgets/table/table.h"
#include "net/client/players.h"
#include "platform/system/timer.h"
#include "server/rules/gameover.h"
#include "support/program.h"
#include <algorithm>
#include <gtest/gtest.h>

// Checks the table of results, first with a made-up report put into client_Players and then after
// a hosted game that really ends. Report() supplies four players, and Rows() turns the open table
// into text, one line for each shown row, with "|" between cells and "*" after a selected row. The
// page reads the report and game_Start.game_type, so a test sets these before opening it, or fills
// the report later to see it arrive.
static GameOverReport Report() {
    GameOverReport report;
    report.columns = {{FIELD_SECONDS_IN_ZONE, 1}, {FIELD_DEATHS, 0}, {FIELD_SHOTS_PER_KILL, 1}};
    auto add = [&](int slot, const char* name, int team, std::vector<int> values) {
        // The members are initialised in this order, so values[0] is read before the vector is
        // moved away.
        report.players.push_back(
            {.slot = slot, .name = name, .team = team, .points = values[0], .values = std::move(values)});
    };
    add(0, "Late", 1, {125, 3, -1});
    add(1, "<B>First", 2, {725, 1, 7});
    add(2, "Watcher", 0, {900, 0, 0});
    add(3, "Last", 2, {0, 1, 2});
    report.players[1].squad_tag = "OWL";
    return report;
}

// Needs the STAT screen to be loaded, since the table is used without a check for null.
static std::string Rows() {
    auto* table = mnu_Menu->Find<_TableWnd>("STAT", "RESULTLIST");
    std::string rows;
    for (int row = 0; row < table->GetRowCount(); ++row) {
        if (!table->IsRowShown(row)) continue;
        for (int column = 0; column < table->GetColumnCount(); ++column)
            rows += std::string(column ? "|" : "") + std::string(table->GetCellText(row, column));
        rows += table->IsRowSelected(row) ? "*\n" : "\n";
    }
    return rows;
}

TEST(Statistics, RankByTheirValuesAndByTeam) {
    MenuProgram program;
    program.ChooseMission();
    mainmenu_CloseInGameMenu();
    client_Players.report = Report();
    game_Start.game_type = 0x10000;
    ASSERT_TRUE(mainmenu_OpenInGameMenu("stat.mnu", "STAT"));
    // The deaths, marked 0 in the report, have no column, and the player of team 0 has no row
    // despite the highest value. 725 seconds read 12:05, and -1 becomes "-". The backslash keeps
    // "<B>" in a name from acting as markup.
    EXPECT_EQ(Rows(), "\\<B>First|OWL|12:05|7\nLate|-| 2:05|-*\nLast|-| 0:00|2\n");
    auto* table = program.Find<_TableWnd>("RESULTLIST");
    MenuRect heading = table->GetScreenRect();
    program.Click({heading.right - 60, heading.top + 5});   // the last column, most first
    // By the last column the order is 7, 2 and then the missing value, which ranks below any
    // number.
    EXPECT_EQ(Rows(), "\\<B>First|OWL|12:05|7\nLast|-| 0:00|2\nLate|-| 2:05|-*\n");
    program.Click("RADIO_TAB_BLUETEAM");
    EXPECT_EQ(Rows(), "Late|-| 2:05|-*\n");
    program.Click("RADIO_TAB_REDTEAM");
    EXPECT_EQ(Rows(), "\\<B>First|OWL|12:05|7\nLast|-| 0:00|2\n");
    mainmenu_CloseInGameMenu();

    game_Start.game_type = 0;
    ASSERT_TRUE(mainmenu_OpenInGameMenu("stat.mnu", "STAT"));
    EXPECT_FALSE(program.Find("RADIO_TAB_OVERALL")->IsVisible());
    mainmenu_CloseInGameMenu();
    game_Start.game_type = 0x10000;
    ASSERT_TRUE(mainmenu_OpenInGameMenu("stat.mnu", "STAT"));
    EXPECT_TRUE(program.Find("RADIO_TAB_OVERALL")->IsVisible());
    EXPECT_EQ(std::ranges::count(Rows(), '\n'), 3);
    mainmenu_CloseInGameMenu();

    client_Players.report = {};   // it is still on its way
    ASSERT_TRUE(mainmenu_OpenInGameMenu("stat.mnu", "STAT"));
    // The tab is chosen while the table is still empty, and must also hold for the rows that
    // arrive later.
    program.Click("RADIO_TAB_BLUETEAM");
    client_Players.report = Report();
    program.Tick();
    EXPECT_EQ(Rows(), "Late|-| 2:05|-*\n");
}

TEST(Statistics, ComeAfterTheGameAndLeadOut) {
    MenuProgram program(640, 480);
    program.StayOnThisMachine();
    program.Click("OPEN_LAN");
    program.Click("LAN_HOSTGAME");
    program.Click("RADIO_TAB_HOST_MISSIONS");
    program.Click(program.InRow("MISSION_LIST", 0));
    program.Click("ADD_MISSIONS");
    program.Click("START_GAME");
    program.Tick(70);
    server_GameOver(1);
    // Sleeps between ticks because the end of the game takes real time. 3000 rounds of 5 ms give
    // it at least 15 seconds before the test fails.
    for (int i = 0; i < 3000 && program.Screen() != "STAT"; ++i) {
        program.Tick();
        time_Sleep(5);
    }
    ASSERT_EQ(program.Screen(), "STAT");
    EXPECT_EQ(std::ranges::count(Rows(), '*'), 1);

    program.Tick(2);
    program.Key('T');   // there is time to talk
    ASSERT_TRUE(prompt_IsOpen());
    program.Key(KEY_ESCAPE);
    EXPECT_FALSE(prompt_IsOpen());
    EXPECT_FALSE(program.Find("CONFIRM")->IsVisible());
    // With the prompt closed, this Escape brings up the question whether to leave, which the one
    // before must not have done.
    program.Key(KEY_ESCAPE);
    program.Click("CONFIRM_YES");
    program.Tick(3);
    EXPECT_EQ(program.Screen(), "MULTI_PLAYER_HOST");
}
