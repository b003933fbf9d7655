// SINGLE_PLAYER: lists the missions for one player, shows the briefing of the highlighted one, and starts it.
#include "game/game.h"
#include "game/gametypes.h"
#include "game/settings/profile.h"
#include "menu/cache/images.h"
#include "menu/frontend.h"
#include "menu/screens/screens.h"
#include "menu/widgets/lists/list.h"
#include "menu/widgets/lists/spinlist.h"
#include "missions/campaign.h"
#include "missions/missiontable.h"
#include "net/session/session.h"
#include "platform/desktop/input.h"
#include "server/cycle.h"
#include <algorithm>

static constexpr ScreenWindows SINGLE_PLAYER{"SINGLE_PLAYER"};

static int chosen = -1;   // in mission_Table

// Null for -1 and for an index beyond the table, so callers test the pointer and not `chosen`.
// With five missions the indices 0 to 4 pass.
static const MissionEntry* ChosenMission() {
    return chosen >= 0 && chosen < std::ssize(mission_Table) ? &mission_Table[chosen] : nullptr;
}

static void Choose(int index) {
    server_MissionCycleReset();   // of the last game that was hosted
    chosen = index;
}

// Everything the start depends on is written first: the file in game_Start, the campaign in the
// profile, then the settings. The wish to play is set only if net_StartSinglePlayer succeeds.
static void spscr_StartMission() {
    const MissionEntry* mission = ChosenMission();
    // While an earlier wish is still pending, a second activation changes nothing.
    if (!mission || mainmenu_Wish != WISH_NONE) return;
    game_Start.mission_file = mission->fileName;
    game_Start.loose_file = mission->loose;
    if (PlayerProfile* profile = profile_Current()) profile->campaign = mission->campaign;
    cfg_SaveGameCfg();
    if (net_StartSinglePlayer()) mainmenu_Wish = WISH_PLAY;
}

// An index without a mission still replaces `chosen`, but the briefing and the button stay as they
// were.
static void Highlight(int index) {
    Choose(index);
    const MissionEntry* mission = ChosenMission();
    if (!mission) return;
    SINGLE_PLAYER.SetText("BRIEFING", mission->briefing);
    SINGLE_PLAYER.Enable("ACCEPT");
}

static void spscr_OnMissionList(MenuEvent event, const WindowEvent& data, int) {
    // The highlight comes first because spscr_StartMission reads `chosen`, not the event.
    Highlight(data.As<ListItemEvent>().value);
    if (event == EVENT_ITEM_ACTIVATED) spscr_StartMission();
}

static void spscr_OnAccept(MenuEvent, const WindowEvent&, int) {
    // With CA_MISSION_LIST in sight the mission already chosen is started. Otherwise the selected
    // row of IA_LIST decides, and if that list is missing or hidden too, nothing starts.
    if (!SINGLE_PLAYER.IsVisible("CA_MISSION_LIST")) {
        auto* list = SINGLE_PLAYER.Find<_ListWnd>("IA_LIST");
        if (!list || !list->IsVisible()) return;
        Choose(list->GetSelectedValue());
    }
    spscr_StartMission();
}

// ---- The list ----

static _ListWnd* Missions() { return SINGLE_PLAYER.Find<_ListWnd>("IA_LIST"); }

static bool IsWon(int index) {
    return campaign_IsWon(profile_Store.current, mission_Table[static_cast<size_t>(index)].fileName);
}

// Missions() is not tested here, nor in FindItem and ChooseForThem. spscr_Refresh calls them only
// once it has found the list.
static void List(bool ofCampaign) {
    for (int index = 0; index < std::ssize(mission_Table); ++index) {
        const MissionEntry& mission = mission_Table[index];
        if (mission.gameType != GAMETYPE_SINGLE || campaign_Has(mission) != ofCampaign) continue;
        const std::string& title = mission.title.empty() ? mission.fileName : mission.title;
        // The item's value is the mission's index in mission_Table, and FindItem, DrawTicks and
        // the handlers read it back from there. A star marks a loose file.
        Missions()->InsertItemValue((mission.loose ? "*" : "") + title, index);
    }
}

// The first item whose mission is such a one; -1: none.
static int FindItem(bool (*is)(int index)) {
    for (int item = 0; item < Missions()->GetItemCount(); ++item)
        if (is(Missions()->GetItemValue(item))) return item;
    return -1;
}

static bool IsNextInCampaign(int index) { return campaign_Has(mission_Table[index]) && !IsWon(index); }

static bool WasJustLostOrLeft(int index) {
    constexpr int PLAYERS_SIDE = 1;
    const MissionEntry& mission = mission_Table[index];
    // The name alone does not settle it: a loose file and one that is not loose could share it, so
    // both must match what was last started.
    return mission.fileName == game_Start.mission_file && mission.loose == game_Start.loose_file &&
           game_Session.winner != PLAYERS_SIDE;
}

// What they have not done with yet, or else what comes next.
static void ChooseForThem() {
    // The text speaks of the next campaign mission, while the selection prefers the one last lost
    // or left. If item 4 was just lost and item 2 is the first campaign mission not won, the text
    // names item 2 and item 4 is highlighted.
    int next = FindItem(IsNextInCampaign), last = FindItem(WasJustLostOrLeft);
    std::string text = mlist_GetText("Menu", next < 0 ? "CAMPAIGN_WON" : "CAMPAIGN_NEXT");
    if (next >= 0) text += " " + mission_Table[Missions()->GetItemValue(next)].title;
    SINGLE_PLAYER.SetText("CAMPAIGN_NEXT", text);
    int item = last >= 0 ? last : next;
    // With nothing to propose, ACCEPT stays disabled as spscr_Refresh left it, until the player
    // picks an item.
    if (item < 0) return;
    Missions()->SelectItem(item);
    Highlight(Missions()->GetItemValue(item));
}

// At the right end of each row that is in sight.
static void DrawTicks(MenuEvent, const WindowEvent&, int) {
    static constexpr int SIZE = 16, INDENT = 34;
    const int tick = ImageCache_Load("tick.png", IMAGE_FROM_FILE, DRAW_STANDARD_TRANSPARENT);
    const MenuRect all = Missions()->GetScreenRect();
    // The rows share the height evenly: 200 pixels and 10 rows make 20 each, so the tick of row 3
    // starts 62 below the top, 60 for the rows above and 2 to centre it. The max avoids a division
    // by zero when there are no rows.
    const int rows = Missions()->GetRowCount(), height = all.Height() / std::max(rows, 1);
    for (int row = 0; row < rows; ++row) {
        const int item = Missions()->GetFirstRow() + row;
        // The list can have more rows in sight than items, so rows beyond the last item are passed
        // over.
        if (item >= Missions()->GetItemCount() || !IsWon(Missions()->GetItemValue(item))) continue;
        const int left = all.right - INDENT, top = all.top + row * height + (height - SIZE) / 2;
        ImageCache_Draw(tick, {left, top, left + SIZE, top + SIZE}, mnu_Menu->GetScale());
    }
}

// By the arrow keys.
static void spscr_OnStep(MenuEvent, const WindowEvent&, int direction) {
    if (!Missions()) return;
    // The direction is the key given in spscr_Setup: -1 for the window above, 1 for the one below.
    Missions()->StepSelection(direction);
    Missions()->ChooseSelected();
}

// ---- The difficulty ----

static void ShowDifficulty(int difficulty) {
    if (auto* choice = SINGLE_PLAYER.Find<_SpinListWnd>("DIFFICULTY")) choice->SelectValue(difficulty);
    // The number becomes part of the key, so difficulty 2 needs a text DIFFICULTY_HELP_2 in the
    // table.
    SINGLE_PLAYER.SetTextByKey("DIFFICULTY_HELP", "DIFFICULTY_HELP_" + std::to_string(difficulty));
}

// The profile keeps it; the next mission takes it from there.
static void spscr_OnDifficulty(MenuEvent, const WindowEvent& data, int) {
    PlayerProfile* profile = profile_Current();
    if (!profile) return;
    // Keeps the stored value between 0 and 2, so a 5 becomes 2. ShowDifficulty then shows what was
    // stored and not what came in.
    profile->difficulty = std::clamp(data.As<SpinEvent>().value, 0, 2);
    ShowDifficulty(profile->difficulty);
}

// A page can name no arrow keys. They press two windows that nobody sees, for the list, and the difficulty's arrows.
static void RegisterArrowKeys() {
    static constexpr struct {
        int key;
        const char* window;
    } KEYS[] = {{KEY_UP, "MISSION_ABOVE"},
                {KEY_DOWN, "MISSION_BELOW"},
                {KEY_LEFT, "SPINLISTWND_DOWN"},
                {KEY_RIGHT, "SPINLISTWND_UP"}};
    for (const auto& row : KEYS)
        if (_Window* window = SINGLE_PLAYER.Find(row.window)) window->RegisterHotKey(row.key, HOTKEY_VIRTUAL);
}

void spscr_Setup() {
    SINGLE_PLAYER.On("IA_LIST", HEAR_ITEMS, spscr_OnMissionList);
    SINGLE_PLAYER.On("IA_LIST", HEAR_DRAW, DrawTicks);
    SINGLE_PLAYER.On("MISSION_ABOVE", HEAR_PRESS, spscr_OnStep, /*key=*/-1);
    SINGLE_PLAYER.On("MISSION_BELOW", HEAR_PRESS, spscr_OnStep, /*key=*/1);
    SINGLE_PLAYER.On("DIFFICULTY", HEAR_SPIN, spscr_OnDifficulty);
    SINGLE_PLAYER.On("ACCEPT", HEAR_PRESS, spscr_OnAccept);
    SINGLE_PLAYER.Disable("ACCEPT");
}

void spscr_Refresh() {
    RegisterArrowKeys();   // for the windows of a page that was loaded again, too
    // Comes before the list is filled, since List and IsWon ask the campaign about each mission.
    campaign_Load();
    SINGLE_PLAYER.Disable("ACCEPT");
    SINGLE_PLAYER.SetText("BRIEFING", "");
    if (Missions()) {
        // The list is emptied first, or each return to this screen would add all missions once
        // more. The two passes then enter the campaign's missions before the others.
        Missions()->DeleteItem(LIST_ALL);
        List(/*ofCampaign=*/true);
        List(/*ofCampaign=*/false);
        ChooseForThem();
    }
    // Stands outside the test for the list, so a page without one still shows the difficulty.
    if (const PlayerProfile* profile = profile_Current()) ShowDifficulty(profile->difficulty);
    bink_ShowMenuVideo(VIDEO_HEADER);
    bink_ShowMenuVideo(VIDEO_FOOTER);
    bink_HideMenuVideo(VIDEO_MAIN);
}
