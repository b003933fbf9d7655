#include "menu/screens/screens.h"
#include "audio/music/script/script.h"
#include "core/log/log.h"
#include "core/text/names.h"
#include "menu/widgets/text/static.h"
#include <algorithm>
#include <utility>

static constexpr int MUSIC_VAR_SCREEN = 2;

static constexpr struct ScreenRow {
    const char* name;
    void (*setup)();
    void (*refresh)();
    void (*deactivate)() = nullptr;
} SCREENS[] = {
    // PENDING: LAN_MULTI_PLAYER, QZ_MULTI_PLAYER, MULTI_PLAYER_HOST, WEAPON, ITEM_DATABASE, CMAP,
    // VEHICLE, STAT
    {"PLAYER_INFO", playerinfo_Setup, playerinfo_Refresh, playerinfo_Deactivate},
    {"SINGLE_PLAYER", spscr_Setup, spscr_Refresh},
    {"STARTUP", startup_Setup, startup_Refresh},
    {"OPTIONS", options_Setup, options_Refresh},
    {"INGAME", ingame_Setup, ingame_Refresh, ingame_Deactivate},
    {"DEATH", deathscr_Setup, deathscr_Refresh, deathscr_Deactivate},
};

// Handlers outlive their windows, so a page that is loaded again needs no second setup.
static bool isSetUp[std::size(SCREENS)];

static void RunScreenFunction(ListenerEvent event, std::string_view screen) {
    auto row = std::ranges::find_if(SCREENS, [&](const ScreenRow& each) { return name_Same(each.name, screen); });
    if (row == std::end(SCREENS)) return;
    bool& guard = isSetUp[row - SCREENS];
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

void mainmenu_OnMenuEvent(ListenerEvent event, const MenuEventData& data, int) {
    // PENDING: join links, failed pages, and the LAN's events
    if (event == MENU_APP_MESSAGE && name_Same(data.text, "UPDATE")) options_RunUpdate(EVENT_PRESSED, data, 0);
    if (event > MENU_SCREEN_DEACTIVATED) return;
    RunScreenFunction(event, data.screen);
    if (event == MENU_SCREEN_LOADED && !data.screen.empty())
        mnu_Menu->AddHandler(data.screen, {}, HEAR_PRESS, LogPress);
    if (event == MENU_SCREEN_DEACTIVATED) LogStep("left ", data.screen);
    if (event != MENU_SCREEN_ACTIVATED) return;
    LogStep("showing ", data.screen);
    Music_SetVar(MUSIC_VAR_SCREEN, mnu_Menu->GetMusicVar());
}

void postscr_Show(std::string_view why) {
    constexpr ScreenWindows POST_MENU{"POST_MENU"};
    POST_MENU.SetText("MESSAGE", why);
    mnu_Menu->ActivateScreen(POST_MENU.screen, PUSH_HISTORY);
}

// ---- Windows by name ----

void ScreenWindows::On(std::string_view window, uint32_t mask, WindowCallback handler, int key) const {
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

bool ScreenWindows::IsVisible(std::string_view window) const {
    _Window* found = Find(window);
    return found && found->IsVisible();
}
