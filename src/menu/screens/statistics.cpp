// STAT: everybody's results once a network game is over. The game's own commands run on while it is up.
#include "combat/rules/score/scoretable.h"
#include "core/text/format.h"
#include "game/game.h"
#include "game/role.h"
#include "game/text/gametext.h"
#include "hud/overlays/panels/panels.h"
#include "input/input.h"
#include "menu/ingame.h"
#include "menu/screens/screens.h"
#include "menu/widgets/table/table.h"
#include "net/client/client.h"
#include "net/client/players.h"
#include <algorithm>
#include <functional>
#include <tuple>

static constexpr ScreenWindows STAT{"STAT"};
// The order matters: the index is the tab number that ShowTeam gets, 0 for everybody, 1 for team 2
// and 2 for team 1.
static constexpr const char* TABS[] = {"RADIO_TAB_OVERALL", "RADIO_TAB_REDTEAM", "RADIO_TAB_BLUETEAM"};   // keys

// The i-th statistic shown stands in column 2 + i, behind name and squad.
static constexpr int COLUMN_NAME = 0, COLUMN_SQUAD = 1, FIRST_STATISTIC = 2;
static constexpr int NAME_WIDTH = 150;
static constexpr uint32_t BLUE = 0xFF00577F, RED = 0xFF7F0000;   // half range

using Player = GameOverReport::Player;

// Whether the last fill found any players. statscr_Tick tries again as long as it is false.
static bool filled = false;

// ---- Values ----

static bool IsField(int field) { return field >= FIELD_SUICIDES && field < SCORE_FIELDS; }

static std::string ValueText(int field, int value) {
    constexpr int NO_VALUE = -1;
    if (!IsField(field)) return "??";
    if (field == FIELD_SECONDS_IN_ZONE) return text_Format("%2i:%02i", value / 60, value % 60);
    return value == NO_VALUE && field != FIELD_EXPERIENCE_POINTS ? "-" : std::to_string(value);
}

static std::string HeaderText(int field) {
    if (!IsField(field)) return text_Format("Unk entry %d", field);   // of a newer host
    static constexpr struct {
        int field, text;
    } MOVED[] = {{FIELD_ASSISTS, 33}, {FIELD_ENEMY_SNIPER_KILLS, 27}, {FIELD_LFP_TAKEOVERS, 34}};
    // A field listed in MOVED takes its text number from there, so FIELD_ASSISTS reads the text
    // ending in 33. The others use their own number with at least two digits, 7 as 07.
    auto moved = std::ranges::find(MOVED, field, [](const auto& row) { return row.field; });
    std::string key = text_Format("STROVER_STATFIELDSMALL%02d", moved == std::end(MOVED) ? field : moved->text);
    // If the text is missing, the heading shows the key itself behind an exclamation mark.
    return text_GetGameStringOr("Overlays", key, ("!" + key).c_str());
}

// ---- The table ----

static std::vector<size_t> ShownColumns(const GameOverReport& report) {
    // Holds positions in report.columns, not field numbers, because each player's values are
    // indexed by the same positions.
    std::vector<size_t> shown;
    for (size_t i = 0; i < report.columns.size(); ++i)
        if (report.columns[i].kind) shown.push_back(i);
    return shown;
}

static void SetColumns(_TableWnd* table, const GameOverReport& report, const std::vector<size_t>& shown) {
    int count = FIRST_STATISTIC + static_cast<int>(shown.size());
    // The name has its fixed width and the other columns share the rest: a table 750 wide with 4
    // statistics has 6 columns, and (750 - 150) / 5 gives 120 each. There are at least two
    // columns, so the divisor is never zero.
    int width = (table->GetRect().Width() - NAME_WIDTH) / (count - 1);
    table->SetColumnCount(count);
    table->SetColumn(COLUMN_NAME, SORT_ALPHABETIC, NAME_WIDTH, table->LookUpText("NAME"), JUSTIFY_LEFT);
    table->SetColumn(COLUMN_SQUAD, SORT_ALPHABETIC, width, table->LookUpText("SQUAD"));
    for (size_t i = 0; i < shown.size(); ++i) {
        int field = report.columns[shown[i]].field;
        // Sorted by the number in the cell's data, since as text "10" would come before "9".
        table->SetColumn(FIRST_STATISTIC + static_cast<int>(i), SORT_BY_DATA, width, HeaderText(field));
    }
}

static void AddPlayer(_TableWnd* table, const GameOverReport& report, const std::vector<size_t>& shown,
                      const Player& player) {
    // The row carries the team as its value, which ShowTeam reads back to filter.
    int row = table->InsertRowValue(FontCache_Plain(player.name), player.team);
    table->SetCellText(row, player.squad_tag.empty() ? "-" : FontCache_Plain(player.squad_tag), COLUMN_SQUAD);
    // The squad column sorts by its text, which leaves its data free for the player's slot.
    // statscr_FillResults finds the local player's row by it.
    table->SetCellData(row, COLUMN_SQUAD, player.slot);
    for (size_t i = 0; i < shown.size(); ++i) {
        int column = FIRST_STATISTIC + static_cast<int>(i), value = player.values[shown[i]];
        table->SetCellText(row, ValueText(report.columns[shown[i]].field, value), column);
        table->SetCellData(row, column, value);   // a click on the heading sorts by it
    }
    // Team 1 is blue and team 2 red, as in ShowTeam. Higher teams keep the table's own colour, and
    // team 0 was already left out by statscr_FillResults.
    if (player.team <= 2) table->SetRowColor(row, /*on=*/true, player.team == 1 ? BLUE : RED);
}

// Columns in which nobody has anything are left out, so none of them could tell who was best. Where everybody plays for
// themselves the winner stands on top, whatever others earned beside.
static std::vector<Player> Ranked(const GameOverReport& report) {
    // A copy is sorted, so the report keeps its own order.
    std::vector<Player> players = report.players;
    bool sides = game_IsTeamGame();
    std::ranges::stable_sort(players, std::greater(), [sides](const Player& p) {
        // The highest tuple comes first. Deaths are negated so that fewer rank higher: -3 is
        // greater than -5. Players equal in all four keep the order of the report, as the sort is
        // stable.
        return std::tuple(sides ? p.points : p.result, sides ? p.result : p.points, p.kills, -p.deaths);
    });
    return players;
}

static void statscr_FillResults() {
    auto* table = STAT.Find<_TableWnd>("RESULTLIST");
    const GameOverReport& report = client_Players.report;
    // Set before the table is looked at, so a page without one is not filled anew on every tick.
    filled = !report.players.empty();
    if (!table) return;
    table->DeleteRow(TABLE_ALL);
    std::vector<size_t> shown = ShownColumns(report);
    SetColumns(table, report, shown);
    for (const Player& player : Ranked(report))
        if (player.team) AddPlayer(table, report, shown, player);
    for (int row = 0; row < table->GetRowCount(); ++row)
        if (table->GetCell(row, COLUMN_SQUAD)->value == net_LocalSlotNumber()) table->SelectRow(row);
}

// ---- The player's clicks ----

static void ShowTeam(int tab) {
    auto* table = STAT.Find<_TableWnd>("RESULTLIST");
    // The test of the table is part of the loop's condition, so without one nothing happens.
    for (int row = 0; table && row < table->GetRowCount(); ++row) {
        int team = table->GetRowData(row);
        table->SetRowVisible(row, tab == 0 || (tab == 1 && team == 2) || (tab == 2 && team == 1));
    }
}

static void statscr_OnTeamTab(MenuEvent, const WindowEvent&, int tab) { ShowTeam(tab); }

static void statscr_OnConfirmLeave(MenuEvent, const WindowEvent&, int) {
    mainmenu_RequestCloseInGameMenu();
    inp_ExecuteCommand(ACTION_LEAVE);
}

// ---- The screen ----

void statscr_Setup() {
    for (int tab = 0; tab < std::ssize(TABS); ++tab) STAT.On(TABS[tab], HEAR_PRESS, statscr_OnTeamTab, tab);
    STAT.On("CONFIRM_YES", HEAR_PRESS, statscr_OnConfirmLeave);
}

void statscr_Refresh() {
    mainmenu_WordLeaving(STAT);
    statscr_FillResults();
    for (const char* tab : TABS) STAT.Show(tab, game_IsTeamGame());
    // The rows were just filled and no team is filtered out yet, so the tab for everybody has to
    // be the checked one.
    if (auto* overall = STAT.Find<_RadioWnd>(TABS[0])) overall->SetChecked(true);
    STAT.Hide("CONFIRM");
    // Lets the game's input through beside the menu. statscr_Deactivate takes it back, so the two
    // must stay a pair.
    mainmenu_SetGameInputWhileMenu(1);
}

// Who has won, how the sides stood, and what comes next.
static void ShowOutcome() {
    std::vector<ResultLine> lines = overlay_GetResultLines();
    STAT.SetText("WINNER", lines[0].text);
    STAT.SetText("SIDES", overlay_GetSidesText());
    // An empty text leaves NEXT_GAME with what it showed before.
    if (std::string next = overlay_GetNextGameText(); !next.empty()) STAT.SetText("NEXT_GAME", next);
}

void statscr_Deactivate() { mainmenu_SetGameInputWhileMenu(0); }

// The report comes in pieces, and a slow line may need longer than the results are shown. The player may have chosen a
// side by then.
void statscr_Tick() {
    if (!mainmenu_IsInGameMenu("STAT")) return;
    // Renewed on every tick while the screen is up, whereas the table is filled only until it has
    // players.
    ShowOutcome();
    if (filled || client_Players.report.players.empty()) return;
    statscr_FillResults();
    // The new rows know nothing of the tab chosen meanwhile, so its filter is applied again.
    for (int tab = 0; tab < std::ssize(TABS); ++tab)
        if (const auto* radio = STAT.Find<_RadioWnd>(TABS[tab]); radio && radio->IsChecked()) ShowTeam(tab);
}
