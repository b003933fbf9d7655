// The login form of the online service's page: its button waits until the form is filled, and the login that the player
// wants remembered is filled in.
#include "game/settings/settings.h"
#include "menu/screens/multiplayer/multiplayer.h"
#include "menu/widgets/buttons/check.h"
#include "menu/widgets/text/edit.h"
#include "vexa/keys.h"
#include "vexa/text/scramble.h"
#include <utility>

static constexpr const char* REMEMBERED_LOGIN = "PERSISTENTREMEMBERLOGINDATA";
static constexpr size_t NAME_MOST = 31;

static struct {
    bool edited = false;   // by the player, since the form came up
    bool sent = false;     // until the service has answered with its next page
} form;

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
static void FillRememberedLogin(const PageOrigin& page) {
    const std::string cookie = mnu_Menu->GetCookie(REMEMBERED_LOGIN, page).value_or("");
    std::string name, password;
    const std::string& key = cfg_Settings.rememberloginkey;
    if (VexaScramble::DecodePair(cookie, &name, &password, key.empty() ? VEXA_LOGIN_KEY : key.c_str()) != 0) return;
    ON_SCREEN.SetText("NAME", name.substr(0, NAME_MOST));
    if (form.sent) {   // it did not let them in
        mnu_Menu->SetCookie(REMEMBERED_LOGIN, "");
    } else {
        ON_SCREEN.Show("STATIC_QZ_PASSWORD_HIDDEN");
        ON_SCREEN.SetText("REMEMBERLOGINDATA", cookie);
    }
}

// The login form has come.
static void qzscr_RestoreLogin(MenuEvent, const WindowEvent& data, int) {
    if (cfg_Settings.rememberlogin) FillRememberedLogin(data.window->GetOrigin());
    if (auto* box = ON_SCREEN.Find<_CheckWnd>("REMEMBER_LOGIN"))
        box->SetCheck(cfg_Settings.rememberlogin ? CHECK_ON : CHECK_OFF);
    UpdateLoginButton();
    form.edited = false;
}

// The page behind the login has come.
static void qzscr_SaveCookies(MenuEvent, const WindowEvent&, int) {
    mnu_Menu->SaveCookieFile(COOKIE_FILE);
    form.sent = false;
}

static void qzscr_OnLoginFieldPressed(MenuEvent, const WindowEvent&, int) {
    if (std::exchange(form.edited, true)) return;
    ON_SCREEN.Hide("STATIC_QZ_PASSWORD_HIDDEN");
    ON_SCREEN.SetText("REMEMBERLOGINDATA", "");
    UpdateLoginButton();
}

static void qzscr_OnLoginFieldKey(MenuEvent, const WindowEvent&, int) { UpdateLoginButton(); }

static void qzscr_OnRememberLogin(MenuEvent, const WindowEvent& data, int) {
    if (data.window->GetOrigin().IsStranger()) return;   // nor does their page have the login forgotten
    if (auto* box = ON_SCREEN.Find<_CheckWnd>("REMEMBER_LOGIN"))
        cfg_Settings.rememberlogin = box->GetCheck() == CHECK_ON;
}

static void qzscr_OnLogin(MenuEvent, const WindowEvent& data, int) {
    form.sent = !data.window->GetOrigin().IsStranger();
}

enum ForgottenLogin { FORGOT_NAME, FORGOT_PASSWORD, FORGOT_BOTH };

// What the form asks the service for.
static void qzscr_OnForgot(MenuEvent, const WindowEvent&, int what) {
    static constexpr const char* ASKED[] = {"ForgotName", "ForgotPassword", "ForgotBoth"};
    ON_SCREEN.SetText("ACTION", ASKED[what]);
}

void qzscr_KeepLogin() { form.sent = false; }

void qzscr_SetupLogin() {
    constexpr uint32_t HEAR_ALL = ~0u;
    ONLINE.On("ENABLE_BACK_BUTTON", HEAR_ALL, qzscr_RestoreLogin);
    ONLINE.On("ENABLE_HOME_TABS", HEAR_ALL, qzscr_SaveCookies);
    for (const char* field : {"NAME", "PASSWORD", "STATIC_QZ_PASSWORD_HIDDEN"})
        ONLINE.On(field, HEAR_PRESS, qzscr_OnLoginFieldPressed);
    for (const char* field : {"NAME", "PASSWORD"}) ONLINE.On(field, HEAR_KEYS, qzscr_OnLoginFieldKey);
    ONLINE.On("REMEMBER_LOGIN", HEAR_PRESS, qzscr_OnRememberLogin);
    ONLINE.On("LOGIN", HEAR_PRESS, qzscr_OnLogin);
    ONLINE.On("SWITCH_BACK_BUTTON", HEAR_PRESS, qzscr_OnForgot, FORGOT_BOTH);
    ONLINE.On("FORGOT_NAME_BUTTON", HEAR_PRESS, qzscr_OnForgot, FORGOT_NAME);
    ONLINE.On("FORGOT_PASSWORD_BUTTON", HEAR_PRESS, qzscr_OnForgot, FORGOT_PASSWORD);
    ONLINE.On("FORGOT_BOTH_BUTTON", HEAR_PRESS, qzscr_OnForgot, FORGOT_BOTH);
}
