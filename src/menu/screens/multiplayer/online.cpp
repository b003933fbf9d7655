// QZ_MULTI_PLAYER: the online service. All that it shows comes from the service's web servers and takes the place of
// the window SKYHARBOR; the handlers here find their windows by name on whatever page is up.
#include "menu/online.h"
#include "core/text/keyvalue.h"
#include "core/text/names.h"
#include "game/settings/profile.h"
#include "game/settings/settings.h"
#include "game/settings/switches.h"
#include "menu/cache/caches.h"
#include "menu/frontend.h"
#include "menu/screens/multiplayer/multiplayer.h"
#include "menu/web/client.h"
#include "menu/widgets/buttons/check.h"
#include "net/session/lan.h"
#include "net/session/manager.h"
#include "vexa/keys.h"
#include "vexa/text/scramble.h"
#include <array>
#include <utility>

static constexpr ScreenWindows ONLINE{"QZ_MULTI_PLAYER"};
static constexpr ScreenWindows ON_SCREEN{""};   // the active one
static constexpr const char* REMEMBERED_LOGIN = "PERSISTENTREMEMBERLOGINDATA";
static constexpr size_t NAME_MOST = 31;

enum OnlineStep { ONLINE_IDLE, ONLINE_OPENS_START_PAGE };

static struct {
    OnlineStep step = ONLINE_IDLE;
    bool login_edited = false;    // by the player, since the form came up
    bool login_pressed = false;   // until the service has answered with its next page
    int shown_kills = 0;
} online;

// ---- The page ----

static void ClearPage() {
    mnu_Menu->RemoveWindow(ONLINE.screen, "SKYHARBOR");
    hostscr_Forget();
}

// The text goes into a page of our own, where it must not become mark-up.
static std::string AsPageText(std::string_view text) {
    std::string encoded;
    for (char c : text) {
        const bool isPlain = (name_Lower(c) >= 'a' && name_Lower(c) <= 'z') || (c >= '0' && c <= '9') || c == ' ';
        encoded += isPlain ? std::string(1, c) : "&#" + std::to_string(static_cast<unsigned char>(c)) + ";";
    }
    return encoded;
}

static void ShowErrorText(std::string_view text) {
    ClearPage();
    mnu_Menu->OpenPage("qz_error.mnx", {{"@ERROR_MSG@", AsPageText(text)}});
}

void qzscr_ShowError(std::string_view key) {
    online.step = ONLINE_IDLE;
    ShowErrorText(mnu_LookupString("menutxt.bin", key.empty() ? "CVUNKNOWN" : key));
}

bool qzscr_ShowSentAway(int messageCode) {
    constexpr std::string_view CODE_PLACE = "[[$]]";
    if (!mnu_Menu) return false;
    if (mnu_Menu->LoadScreenFile("mp.mnu", ONLINE.screen) != MENU_OK) return true;
    std::string text = mnu_LookupString("menutxt.bin", "ERR_PUNTEDFROMSKYHARBOR");
    if (const size_t at = text.find(CODE_PLACE); at != text.npos)
        text.replace(at, CODE_PLACE.size(), std::to_string(messageCode));
    online.step = ONLINE_IDLE;
    ShowErrorText(text);
    if (!mnu_Menu->IsActiveScreen(ONLINE.screen)) mnu_Menu->ActivateScreen(ONLINE.screen, PUSH_HISTORY);
    return true;
}

void qzscr_OpenStartPage() {
    if (mnu_Menu->LoadScreenFile("mp.mnu", ONLINE.screen) != MENU_OK) return;
    ClearPage();
    mnu_Menu->OpenPage("qz_startup.mnx");
    online.step = ONLINE_OPENS_START_PAGE;
    mnu_Menu->ActivateScreen(ONLINE.screen, PUSH_HISTORY);
}

// PENDING: the gateway and the lobby come first, and say where the start page is.
void qzscr_Tick() {
    if (online.step == ONLINE_IDLE) return lanscr_Tick();
    online.step = ONLINE_IDLE;
    const std::string& address = main_Switches.startPage;
    web_SetServiceHost(SERVICE_START_PAGE, address);
    if (address.empty() || mnu_Menu->OpenUrl(address) != MENU_OK) qzscr_ShowError("ERR_CANTOPENURL");
}

static void qzscr_OnBack(MenuEvent, const WindowEvent&, int) {
    online.step = ONLINE_IDLE;
    mnu_Menu->CancelRefresh();
    ClearPage();
    net_JoinTarget = {};
}

// ---- The login ----

static bool HasText(const char* window) {
    auto* found = ON_SCREEN.Find<_StaticWnd>(window);
    return found && !found->GetText().empty();
}

static void UpdateLoginButton() {
    for (const char* needed : {"NAME", "PASSWORD", "LOGIN", "STATIC_QZ_PASSWORD_HIDDEN"})
        if (!ON_SCREEN.Find(needed)) return;
    const bool hasPassword = HasText("PASSWORD") || ON_SCREEN.IsVisible("STATIC_QZ_PASSWORD_HIDDEN");
    ON_SCREEN.Enable("LOGIN", HasText("NAME") && hasPassword);
}

// The remembered password is never shown: the form sends it as it came. Only pages whose host gets the cookie see it.
static void FillRememberedLogin() {
    const std::string cookie = mnu_Menu->GetPageCookie(REMEMBERED_LOGIN).value_or("");
    std::string name, password;
    const std::string& key = cfg_Settings.rememberloginkey;
    if (VexaScramble::DecodePair(cookie, &name, &password, key.empty() ? VEXA_LOGIN_KEY : key.c_str()) != 0) return;
    ON_SCREEN.SetText("NAME", name.substr(0, NAME_MOST));
    if (online.login_pressed) {   // it did not let him in
        mnu_Menu->SetCookie(REMEMBERED_LOGIN, "");
    } else {
        ON_SCREEN.Show("STATIC_QZ_PASSWORD_HIDDEN", true);
        ON_SCREEN.SetText("REMEMBERLOGINDATA", cookie);
    }
}

// The login form has come.
static void qzscr_RestoreLogin(MenuEvent, const WindowEvent&, int) {
    if (cfg_Settings.rememberlogin) FillRememberedLogin();
    if (auto* box = ON_SCREEN.Find<_CheckWnd>("REMEMBER_LOGIN"))
        box->SetCheck(cfg_Settings.rememberlogin ? CHECK_ON : CHECK_OFF);
    UpdateLoginButton();
    online.login_edited = false;
}

// The page behind the login has come.
static void qzscr_SaveCookies(MenuEvent, const WindowEvent&, int) {
    mnu_Menu->SaveCookieFile(COOKIE_FILE);
    online.login_pressed = false;
}

static void qzscr_OnLoginFieldPressed(MenuEvent, const WindowEvent&, int) {
    if (std::exchange(online.login_edited, true)) return;
    ON_SCREEN.Show("STATIC_QZ_PASSWORD_HIDDEN", false);
    ON_SCREEN.SetText("REMEMBERLOGINDATA", "");
    UpdateLoginButton();
}

static void qzscr_OnLoginFieldKey(MenuEvent, const WindowEvent&, int) { UpdateLoginButton(); }

static void qzscr_OnRememberLogin(MenuEvent, const WindowEvent&, int) {
    if (auto* box = ON_SCREEN.Find<_CheckWnd>("REMEMBER_LOGIN"))
        cfg_Settings.rememberlogin = box->GetCheck() == CHECK_ON;
}

static void qzscr_OnLogin(MenuEvent, const WindowEvent&, int) { online.login_pressed = true; }

// What the form asks the service for.
static void qzscr_OnForgot(MenuEvent, const WindowEvent&, int what) {
    static constexpr const char* ASKED[] = {"ForgotName", "ForgotPassword", "ForgotBoth"};
    ON_SCREEN.SetText("ACTION", ASKED[what]);
}

static void qzscr_OnNewCharacterName(MenuEvent, const WindowEvent&, int) {
    auto* window = ON_SCREEN.Find<_StaticWnd>("NEWCHARACTERNAME");
    std::string name = window ? window->GetText() : "";
    if (std::erase_if(name, [](char c) { return !profile_MayStandInName(c); })) window->SetText(name);
}

// ---- The player's character there ----

void qzscr_ShowActiveCharacter() {
    if (!mnu_Menu) return;
    ON_SCREEN.SetText("MAIN_ACTIVE_NAME", FontCache_Plain(mnu_GetOnlineCookie("CHAR")));
    std::array<KvRecord, 100> records;
    KvList list{0, static_cast<int>(records.size()), records.data()};
    kv_Parse(mnu_GetOnlineCookie("CHARGLSVSSDATA"), &list);
    for (int i = 0; i < list.count; ++i) {
        const KvRecord& record = records[static_cast<size_t>(i)];
        if (!name_Same(record.game, "FQ") || !name_Same(record.name, "KILLS")) continue;
        ON_SCREEN.SetText("MAIN_ACTIVE_KILLS", std::to_string(record.value));
        // The games' restrictions look at them.
        if (std::exchange(online.shown_kills, record.value) != record.value) mnu_Menu->RefreshServerList();
    }
}

static void qzscr_OnGamesTab(MenuEvent, const WindowEvent&, int) { qzscr_ShowActiveCharacter(); }

// ---- The screen ----

void qzscr_Setup() {
    constexpr uint32_t HEAR_ALL = ~0u;
    ONLINE.On("BACK", HEAR_PRESS, qzscr_OnBack);
    ONLINE.On("ENABLE_BACK_BUTTON", HEAR_ALL, qzscr_RestoreLogin);
    ONLINE.On("ENABLE_HOME_TABS", HEAR_ALL, qzscr_SaveCookies);
    ONLINE.On("RADIO_TAB_GAMES", HEAR_PRESS, qzscr_OnGamesTab);
    for (const char* field : {"NAME", "PASSWORD", "STATIC_QZ_PASSWORD_HIDDEN"})
        ONLINE.On(field, HEAR_PRESS, qzscr_OnLoginFieldPressed);
    for (const char* field : {"NAME", "PASSWORD"}) ONLINE.On(field, HEAR_KEYS, qzscr_OnLoginFieldKey);
    ONLINE.On("REMEMBER_LOGIN", HEAR_PRESS, qzscr_OnRememberLogin);
    ONLINE.On("LOGIN", HEAR_PRESS, qzscr_OnLogin);
    ONLINE.On("SWITCH_BACK_BUTTON", HEAR_PRESS, qzscr_OnForgot, 2);
    ONLINE.On("FORGOT_NAME_BUTTON", HEAR_PRESS, qzscr_OnForgot, 0);
    ONLINE.On("FORGOT_PASSWORD_BUTTON", HEAR_PRESS, qzscr_OnForgot, 1);
    ONLINE.On("FORGOT_BOTH_BUTTON", HEAR_PRESS, qzscr_OnForgot, 2);
    ONLINE.On("NEWCHARACTERNAME", HEAR_KEYS, qzscr_OnNewCharacterName);
}

void qzscr_Refresh() {
    cfg_Settings.networkconnecttype = NET_ONLINE;
    for (const char* window : {"STATIC_GAME_LOCATION", "GAME_LOCATION", "STATIC_SERVER_LANONLY", "SERVER_LANONLY"})
        HostWindows::PAGE.Show(window, true);
    bink_ShowMenuVideo(VIDEO_HEADER);
    bink_ShowMenuVideo(VIDEO_FOOTER);
    bink_HideMenuVideo(VIDEO_MAIN);
}

void qzscr_Deactivate() { mnu_Menu->SaveCookieFile(COOKIE_FILE); }
