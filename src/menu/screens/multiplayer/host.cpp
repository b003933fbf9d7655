// MULTI_PLAYER_HOST: a player sets up a game, chooses its missions, and starts it.
#include "combat/weapons/availability.h"
#include "game/game.h"
#include "game/gametypes.h"
#include "game/settings/profile.h"
#include "hud/overlays/overlays.h"
#include "menu/frontend.h"
#include "menu/screens/multiplayer/multiplayer.h"
#include "menu/web/log.h"
#include "menu/widgets/lists/spinlist.h"
#include "menu/widgets/table/table.h"
#include "missions/missiontable.h"
#include "net/session/joining/errors.h"
#include "net/session/manager.h"
#include "net/session/session.h"
#include "server/cycle.h"
#include <algorithm>
#include <utility>

static constexpr ScreenWindows HOST = HostWindows::PAGE;

enum MissionColumn { COLUMN_TITLE, COLUMN_TYPE, COLUMN_SWITCHES_SIDES };

static constexpr int EVERY_TYPE = 255;   // a value of GAME_TYPE; the others are places in GAMETYPES

static struct {
    bool filled = false;       // the windows hold what the player has chosen
    int filter = EVERY_TYPE;   // of MISSION_LIST
} host;

// ---- Missions ----

static MissionEntry& Mission(int index) { return mission_Table[static_cast<size_t>(index)]; }

static const std::string& TitleOf(const MissionEntry& mission) {
    return mission.title.empty() ? mission.fileName : mission.title;
}

static int TypeIndex(const MissionEntry& mission) {
    return static_cast<int>(std::ranges::find(GAMETYPES, mission.gameType) - GAMETYPES);
}

static bool MaySwitchSides(const MissionEntry& mission) {
    return (mission.gameType & GAMETYPE_BIT_TEAMS) && !(mission.gameType & GAMETYPE_BIT_COOP);
}

static _ListWnd* Offered() { return HostWindows::Find<_ListWnd>("MISSION_LIST"); }
static _TableWnd* Chosen() { return HostWindows::Find<_TableWnd>("SELECTED_MISSIONS"); }

static bool CanStart() { return Chosen() && Chosen()->GetRowCount() > 0 && hostscr_HasClass(); }

static void UpdateStart() {
    HOST.Enable("START_GAME", CanStart());
    HOST.Show("HOST_HINT", !CanStart());
    HOST.SetTextByKey("HOST_HINT", hostscr_HasClass() ? "HOST_NEEDS_MISSION" : "HOST_NEEDS_CLASS");
}

static void ShowOffered() {
    _ListWnd* list = Offered();
    for (int i = 0; list && i < list->GetItemCount(); ++i) {
        const MissionEntry& mission = Mission(list->GetItemValue(i));
        bool fits = host.filter == EVERY_TYPE || host.filter == TypeIndex(mission);
        list->ShowItem(i, fits && !mission.selected);
    }
}

static void AddMission(int index) {
    MissionEntry& mission = Mission(index);
    int row = Chosen()->InsertRowValue(FontCache_Plain(TitleOf(mission)), index);
    Chosen()->SetCellText(row, game_GetGameTypeName(mission.gameType, /*form=*/1), COLUMN_TYPE);
    mission.switchSides = MaySwitchSides(mission);
    Chosen()->SetCellInt(row, mission.switchSides, COLUMN_SWITCHES_SIDES);
    mission.selected = true;
}

static void AddSelected() {
    if (!Offered() || !Chosen()) return;
    for (int i = 0; i < Offered()->GetItemCount(); ++i)
        if (Offered()->IsItemSelected(i)) AddMission(Offered()->GetItemValue(i));
}

static void RemoveSelected() {
    for (int row = Chosen() ? Chosen()->GetRowCount() : 0; row-- > 0;) {
        if (!Chosen()->IsRowSelected(row)) continue;
        Mission(Chosen()->GetRowData(row)).selected = false;
        Chosen()->DeleteRow(row);
    }
}

static void ShowMoved() {
    ShowOffered();
    for (int i = 0; Offered() && i < Offered()->GetItemCount(); ++i) Offered()->SelectItem(i, /*selected=*/false);
    UpdateStart();
}

static void hostscr_MoveMissions(MenuEvent, const WindowEvent&, int direction) {
    direction > 0 ? AddSelected() : RemoveSelected();
    ShowMoved();
}

static void ShowRules(int gameType) {
    std::string rules = overlay_GetRulesText(gameType, /*team=*/0);
    if (rules.empty())
        HOST.SetTextByKey("MISSION_RULES", gameType & GAMETYPE_BIT_COOP ? "RULES_COOP" : "RULES_FM");
    else
        HOST.SetText("MISSION_RULES", rules);
}

static void hostscr_OnMissionListEvent(MenuEvent event, const WindowEvent& data, int) {
    const auto& item = data.As<ListItemEvent>();
    ShowRules(Mission(item.value).gameType);
    if (event != EVENT_ITEM_ACTIVATED || !Chosen()) return;
    AddMission(item.value);   // selecting it would scroll the list away from under the pointer
    ShowMoved();
}

static void hostscr_OnSelectedMissionCell(MenuEvent event, const WindowEvent& data, int) {
    if (event != EVENT_CELL) return;
    const auto& cell = data.As<TableCellEvent>();
    if (cell.row < 0 || !mnu_IsLeftPress(cell.mouse_event)) return;
    MissionEntry& mission = Mission(Chosen()->GetRowData(cell.row));
    if (cell.column == COLUMN_SWITCHES_SIDES) {
        mission.switchSides = MaySwitchSides(mission) && !mission.switchSides;
        Chosen()->SetCellInt(cell.row, mission.switchSides, COLUMN_SWITCHES_SIDES);
        Chosen()->SelectRow(cell.row);
    } else if (cell.mouse_event == EVENT_LEFT_DOUBLE) {
        Chosen()->SelectRow(TABLE_ALL, /*on=*/false);
        Chosen()->SelectRow(cell.row);
        hostscr_MoveMissions(EVENT_PRESSED, data, -1);
    }
}

static void hostscr_OnGameType(MenuEvent, const WindowEvent& data, int) {
    host.filter = data.As<SpinEvent>().value;
    ShowOffered();
    if (Offered()) Offered()->ScrollTo(0);
    UpdateStart();
}

// ---- The start ----

static void FillCycle() {
    server_MissionCycleReset();
    for (int row = 0; row < Chosen()->GetRowCount(); ++row) server_MissionCycleAdd(Chosen()->GetRowData(row));
}

// Its page for hosts answers with a join link, and that starts the game.
static void AskServiceToHost() {
    mnu_Menu->SetCookie("PLoad", "");
    mnu_Menu->SetCookie("EXP", cfg_Settings.expansion);
    PageOrigin page;   // that has named it: the last one received may be a stranger's
    const char* variable = mnu_Menu->GetVariable("@HOST_URL@", PAGE_LOCAL, &page);
    if (!variable) return;
    const std::string address = variable;
    net_Log("HTTP hosting with \"%s\"", mnu_WithoutSecret(address).c_str());
    mnu_Menu->PopScreen();
    const bool opens = mnu_Menu->OpenUrl(address, URL_IN_MENU, page.is_download ? page : PAGE_DOWNLOADED) == MENU_OK;
    mnu_Menu->RemoveWindow(ONLINE_SCREEN, ONLINE_PLACE);
    mnu_Menu->OpenPage("qz_startup.mnx");   // until it answers
    hostscr_Forget();
    if (!opens) qzscr_ShowError("ERR_CANTOPENURL");
}

static void hostscr_OnStartGame(MenuEvent, const WindowEvent&, int) {
    if (mainmenu_Wish != WISH_NONE || !CanStart()) return;
    HOST.Hide(HOST_PLACE);
    FillCycle();
    hostscr_ReadSettings();
    if (cfg_Settings.networkconnecttype == NET_ONLINE) return AskServiceToHost();
    if (cfg_Settings.networkconnecttype != NET_LAN) return;
    cfg_SaveGameCfg();
    profile_Select(cfg_Settings.player_index);
    if (server_PlayFirstMission() && net_StartLanHost())
        mainmenu_Wish = WISH_PLAY;
    else
        postscr_Show(net_GetStartErrorText(), "HOST_FAILED");
}

bool hostscr_PrepareLinkGame(bool hosts) {
    if (hosts && !CanStart()) return false;
    if (host.filled) hostscr_ReadSettings();
    if (hosts)
        FillCycle();
    else
        game_ApplyWeaponAvailability(game_WeaponAvailability.data(), /*list=*/nullptr, {});
    cfg_SaveGameCfg();
    profile_Select(cfg_Settings.player_index);
    return true;
}

static void hostscr_OnBack(MenuEvent, const WindowEvent&, int) { hostscr_ReadSettings(); }

// ---- The screen ----

static void ListMissions() {
    if (Chosen()) Chosen()->DeleteRow(TABLE_ALL);
    if (Offered()) Offered()->DeleteItem(LIST_ALL);
    for (int i = 0; i < std::ssize(mission_Table); ++i) {
        Mission(i).selected = false;
        if (Offered() && Mission(i).gameType != GAMETYPE_SINGLE)
            Offered()->InsertItemValue(FontCache_Plain(TitleOf(Mission(i))), i);
    }
}

static void OfferTypes() {
    auto* types = HostWindows::Find<_SpinListWnd>("GAME_TYPE");
    for (int i = 0; types && i < types->GetItemCount(); ++i) {
        int index = types->GetItemValue(i);
        auto isOfType = [&](const MissionEntry& mission) { return TypeIndex(mission) == index; };
        types->SetItemEnabled(i, index == EVERY_TYPE || std::ranges::any_of(mission_Table, isOfType));
    }
    if (types) types->SelectValue(EVERY_TYPE);
    host.filter = EVERY_TYPE;
}

static void Fill() {
    host.filled = true;
    if (auto* general = HostWindows::Find<_RadioWnd>("RADIO_TAB_HOST_GENERAL")) general->SetChecked(true);
    hostscr_FillSettings();
    hostscr_FillWeaponList();
    hostscr_FillClassList();
    ListMissions();
    OfferTypes();
    ShowOffered();
    UpdateStart();
}

void hostscr_Forget() { host.filled = false; }

void hostscr_Setup() {
    hostscr_RegisterSettings();
    hostscr_RegisterItems(UpdateStart);
    HOST.On("START_GAME", HEAR_PRESS, hostscr_OnStartGame);
    HOST.On("GAME_TYPE", HEAR_SPIN, hostscr_OnGameType);
    HOST.On("MISSION_LIST", HEAR_ITEMS, hostscr_OnMissionListEvent);
    HOST.On("SELECTED_MISSIONS", HEAR_CELLS, hostscr_OnSelectedMissionCell);
    HOST.On("ADD_MISSIONS", HEAR_PRESS, hostscr_MoveMissions, 1);
    HOST.On("REMOVE_MISSIONS", HEAR_PRESS, hostscr_MoveMissions, -1);
    HOST.On("BACK", HEAR_PRESS, hostscr_OnBack);
    Fill();
}

void hostscr_Refresh() {
    if (!host.filled) Fill();   // the page itself is not loaded again
    bink_ShowMenuVideo(VIDEO_HEADER);
    bink_ShowMenuVideo(VIDEO_FOOTER);
    bink_HideMenuVideo(VIDEO_MAIN);
}
