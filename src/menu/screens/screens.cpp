/*
 * Passes the menu system's events on to the screens by name, and gives the screens' code access to
 * their windows by name. mainmenu_OnMenuEvent first serves the requests meant for one screen's
 * code. Then, for events up to MENU_SCREEN_DEACTIVATED, it looks up the screen's row in SCREENS
 * and calls the matching function. isSetUp remembers between these calls which rows have run their
 * setup since they were last unloaded. ScreenWindows looks a window up by name at each call and
 * keeps no pointer to it.
 */
#include "menu/screens/screens.h"
#include "audio/music/script/script.h"
#include "core/log/log.h"
#include "core/text/format.h"
#include "core/text/names.h"
#include "game/role.h"
#include "menu/widgets/lists/combo.h"
#include <algorithm>
#include <utility>

static constexpr int MUSIC_VAR_SCREEN = 2;

static constexpr struct ScreenRow {
    const char* name;
    void (*setup)();
    void (*refresh)();
    // May stay null, which RunScreenFunction tests for. Setup and refresh are called without a
    // test, so every row needs both.
    void (*deactivate)() = nullptr;
} SCREENS[] = {
    {"PLAYER_INFO", playerinfo_Setup, playerinfo_Refresh, playerinfo_Deactivate},
    {"LAN_MULTI_PLAYER", lanscr_Setup, lanscr_Refresh, lanscr_Deactivate},
    {"QZ_MULTI_PLAYER", qzscr_Setup, qzscr_Refresh, qzscr_Deactivate},
    {"MULTI_PLAYER_HOST", hostscr_Setup, hostscr_Refresh},
    {"SINGLE_PLAYER", spscr_Setup, spscr_Refresh},
    {"STARTUP", startup_Setup, startup_Refresh},
    {"ITEM_DATABASE", itemdb_Setup, itemdb_Refresh, itemdb_Deactivate},
    {"OPTIONS", options_Setup, options_Refresh},
    {"INGAME", ingame_Setup, ingame_Refresh, ingame_Deactivate},
    {"VEHICLE", vehiclescr_Setup, vehiclescr_Refresh},
    {"WEAPON", weaponscr_Setup, weaponscr_Refresh},
    {"STAT", statscr_Setup, statscr_Refresh, statscr_Deactivate},
    {"CMAP", cmap_Setup, cmap_Refresh},
    {"DEATH", deathscr_Setup, deathscr_Refresh, deathscr_Deactivate},
};

// Handlers outlive their windows, so a page that is loaded again needs no second setup.
static bool isSetUp[std::size(SCREENS)];

static void RunScreenFunction(ListenerEvent event, std::string_view screen) {
    // A screen without a row ends here unnoticed. The row's distance from the start of SCREENS is
    // also its place in isSetUp.
    auto row = std::ranges::find_if(SCREENS, [&](const ScreenRow& each) { return name_Same(each.name, screen); });
    if (row == std::end(SCREENS)) return;
    bool& guard = isSetUp[row - SCREENS];
    // The exchange reads and sets the guard in one go, so a second loading without an unloading in
    // between does not run setup again. Unloading clears the guard, and the next loading runs it
    // once more.
    if (event == MENU_SCREEN_LOADED && !std::exchange(guard, true)) row->setup();
    if (event == MENU_SCREEN_UNLOADED) guard = false;
    if (event == MENU_SCREEN_ACTIVATED) row->refresh();
    if (event == MENU_SCREEN_DEACTIVATED && row->deactivate) row->deactivate();
}

// The error log follows the player's way through the menus; tests/play/menus.sh waits for these lines.
static void LogStep(const char* what, std::string_view name) { err_Log("Menu: " + (what + text_Printable(name))); }

static void LogPress(MenuEvent, const WindowEvent& data, int) {
    if (!data.name.empty()) LogStep("pressed ", data.name);
}

// The online service's part of the host screen comes and goes.
static void OnWindowChanged(const MenuEventData& data) {
    if (!name_Same(data.screen, HOST_SCREEN) || !name_Same(data.name, HOST_PLACE)) return;
    // This goes past isSetUp, so hostscr_Setup can run several times while its page stays loaded
    // and has to bear that.
    data.added ? hostscr_Setup() : hostscr_Forget();
}

void mainmenu_OnMenuEvent(ListenerEvent event, const MenuEventData& data, int) {
    if (event == MENU_JOIN_LINK) qzscr_FollowLink(data.text);
    if (event == MENU_RESTART_ONLINE) qzscr_Restart();
    if (event == MENU_PAGE_FAILED) qzscr_ShowError("ERR_CANTOPENURL");
    if (event == MENU_JOIN_CHOSEN) qzscr_OnGameChosen(data.number);
    if (event == MENU_APP_MESSAGE && name_Same(data.text, "UPDATE")) options_RunUpdate(EVENT_PRESSED, data, 0);
    if (event == MENU_LAN_SEARCH) lanscr_StartSearch();
    if (event == MENU_LAN_JOIN) lanscr_Join(data.text);
    if (event == MENU_WINDOW_CHANGED) OnWindowChanged(data);
    // Relies on the order of ListenerEvent: whatever is declared after MENU_SCREEN_DEACTIVATED
    // stops here, and whatever comes before it goes on to RunScreenFunction.
    if (event > MENU_SCREEN_DEACTIVATED) return;
    RunScreenFunction(event, data.screen);
    if (event == MENU_SCREEN_LOADED && !data.screen.empty())
        mnu_Menu->AddHandler(data.screen, {}, HEAR_PRESS, LogPress);
    if (event == MENU_SCREEN_DEACTIVATED) LogStep("left ", data.screen);
    if (event != MENU_SCREEN_ACTIVATED) return;
    LogStep("showing ", data.screen);
    Music_SetVar(MUSIC_VAR_SCREEN, mnu_Menu->GetMusicVar());
}

// The heading is looked up as a key, but `why` is shown as it stands, so callers pass a finished
// text.
void postscr_Show(std::string_view why, std::string_view heading) {
    constexpr ScreenWindows POST_MENU{"POST_MENU"};
    POST_MENU.SetTextByKey("HEADING", heading);
    POST_MENU.SetText("MESSAGE", why);
    mnu_Menu->ActivateScreen(POST_MENU.screen, PUSH_HISTORY);
}

void mainmenu_WordLeaving(const ScreenWindows& screen) {
    // The host flag counts only in a network game. A host there gets LEAVE_AS_HOST_WARNING under
    // LEAVE_GAME_QUESTION, and outside a network game both texts are the plain ones.
    const char* warning = !game_Role.network_game ? "LEAVE_WARNING"
                          : game_Role.host        ? "LEAVE_AS_HOST_WARNING"
                                                  : "LEAVE_GAME_WARNING";
    screen.SetTextByKey("LEAVE_QUESTION", game_Role.network_game ? "LEAVE_GAME_QUESTION" : "LEAVE_QUESTION");
    screen.SetTextByKey("LEAVE_WARNING", warning);
}

// ---- Windows by name ----

_ListWnd* ScreenWindows::FindList(std::string_view window) const {
    // The combo box is tried first, and what is returned then is the list inside it, which belongs
    // to the box. Null when the name fits neither kind.
    auto* combo = Find<_ComboWnd>(window);
    return combo ? &combo->GetList() : Find<_ListWnd>(window);
}

void ScreenWindows::On(std::string_view window, uint32_t mask, WindowCallback handler, int key) const {
    // Unlike Find, this does not test mnu_Menu, so the menu must exist before a screen registers
    // its handlers. The key comes back to the handler as its last argument.
    mnu_Menu->AddHandler(screen, window, mask, handler, key);
}

void ScreenWindows::Show(std::string_view window, bool visible) const {
    if (_Window* found = Find(window)) found->Show(visible);
}

void ScreenWindows::Enable(std::string_view window, bool enabled) const {
    if (_Window* found = Find(window)) found->Enable(enabled);
}

void ScreenWindows::SetText(std::string_view window, std::string_view text) const {
    if (auto* found = Find<_StaticWnd>(window)) found->SetText(text);
}

void ScreenWindows::SetTextByKey(std::string_view window, std::string_view key) const {
    if (auto* found = Find<_StaticWnd>(window)) found->SetText(key, TEXT_FROM_TABLE);
}

bool ScreenWindows::IsVisible(std::string_view window) const {
    _Window* found = Find(window);
    // A missing window counts as hidden, which spscr_OnAccept relies on for CA_MISSION_LIST.
    return found && found->IsVisible();
}
