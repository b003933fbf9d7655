#include "menu/widgets/base/actions.h"
#include "core/text/names.h"
#include "menu/core/elements.h"
#include "menu/core/gamemenu.h"
#include "menu/ingame.h"
#include <algorithm>

// Their handlers need a running mission.
static constexpr std::string_view IN_GAME_SCREENS[] = {"INGAME", "CMAP", "WEAPON", "VEHICLE", "DEATH", "STAT"};

// The keywords stand in the order of their enums, which begin with "nothing".
WindowAction mnu_ReadAction(const MarkupNode& element) {
    const int kind = mnu_AttributeChoice(element, "TYPE",
                                         {"SCREEN", "WINDOW", "URL", "FORM_POST", "GLB_LOAD", "GLB_LOADANDPING",
                                          "GLB_FILTER", "GLB_FILTER_NUM", "GLB_PING", "GLB_JOIN", "TAB", "POP_SCREEN",
                                          "APPMSG", "LAN_SEARCH", "LAN_JOIN", "MNX"});
    const int change = mnu_AttributeChoice(element, "STATE", {"HIDE", "SHOW", "ENABLE", "DISABLE"});
    const int test = mnu_AttributeChoice(element, "TEST", {"LT", "LE", "EQ", "GE", "GT"});
    WindowAction action;
    action.kind = kind == NO_CHOICE ? DO_NOTHING : static_cast<WindowActionKind>(DO_SCREEN + kind);
    action.change = change == NO_CHOICE ? CHANGE_NOTHING : static_cast<WindowChange>(CHANGE_HIDE + change);
    action.test = test == NO_CHOICE ? TEST_LT : static_cast<FilterTest>(test);
    action.text = mnu_Text(element);
    action.file = mnu_Attribute(element, "FILE").value_or("");
    action.field = mnu_Attribute(element, "FIELD").value_or(mnu_Attribute(element, "SOURCE").value_or(""));
    action.target_form = mnu_AttributeNumber(element, "TARGET_FORM");
    action.external_browser = mnu_HasAttribute(element, "EXTERNAL_BROWSER");
    action.toggle = mnu_HasAttribute(element, "TOGGLE");
    return action;
}

static void LetGoOfInput() { mnu_Windows.focus = mnu_Windows.capture = mnu_Windows.mouse_over = nullptr; }

// Only the online service's pages command the program. False: with a line in the log.
static bool MayCommand(const _Window& pressed, const std::string& what) {
    if (pressed.GetOrigin().IsStranger()) mnu_ReportFault("a stranger's page may not " + what);
    return !pressed.GetOrigin().IsStranger();
}

static void OpenScreen(_GameMenu* menu, const _Window& pressed, const WindowAction& action) {
    if (action.file.empty() || action.text.empty())
        return mnu_ReportFault("a button's ACTION lacks the FILE or the name of the SCREEN that it opens");
    if (!MayCommand(pressed, "open the screen " + action.text) || !pressed.MayOpenFile(action.file)) return;
    const bool inGame = std::any_of(std::begin(IN_GAME_SCREENS), std::end(IN_GAME_SCREENS),
                                    [&](std::string_view screen) { return name_Same(screen, action.text); });
    if (inGame && !mainmenu_IsInGameMenuUp())
        return mnu_ReportFault("the screen " + action.text + " cannot be opened without a mission");
    if (!menu->CountOpening() || menu->LoadScreenFile(action.file, action.text) != MENU_OK) return;
    if (menu->ActivateScreen(action.text, PUSH_HISTORY) != MENU_OK)
        mnu_ReportFault("the menu page " + action.file + " has no screen " + action.text);
}

static void ChangeWindow(const _Window& pressed, _Window* window, const WindowAction& action) {
    if (!window) return;
    if (!pressed.GetOrigin().Shares(window->GetOrigin()))
        return mnu_ReportFault("a stranger's page may not change the window " + action.text);
    if (action.change == CHANGE_HIDE || action.change == CHANGE_SHOW)
        window->Show(action.toggle ? !window->IsVisible() : action.change == CHANGE_SHOW);
    if (action.change == CHANGE_ENABLE || action.change == CHANGE_DISABLE)
        window->Enable(action.toggle ? !window->IsEnabled() : action.change == CHANGE_ENABLE);
}

static void OpenAddress(_GameMenu* menu, const _Window& pressed, const WindowAction& action) {
    std::string address = action.text;
    PageOrigin origin = pressed.GetOrigin();
    if (!action.field.empty()) {
        const _Window* field = menu->FindWindow({}, action.field);
        if (!field || !field->GetValue()) return;
        if (!field->IsOpenTo(origin)) return mnu_ReportFault("a download may not read the window " + action.field);
        address = field->GetValue();
        if (field->IsDownloaded()) origin = field->GetOrigin();
    }
    if (!address.empty()) menu->OpenUrl(address, action.external_browser ? URL_IN_BROWSER : URL_IN_MENU, origin);
}

static void SendMessage(_GameMenu* menu, const _Window& pressed, const WindowAction& action) {
    if (!MayCommand(pressed, "send the message " + action.text)) return;
    const bool byPlayer = mnu_Windows.acted_on && mnu_Windows.acted_on->IsInside(&pressed);
    if (pressed.IsDownloaded() && !byPlayer)
        return mnu_ReportFault("a download may not send the message " + action.text + " by itself");
    menu->NotifyAppMessage(action.text);
}

static void Navigate(_Window* gopher, const WindowAction& action) {
    if (gopher)
        gopher->FireEvent(EVENT_GOPHER, GopherEvent{gopher->AsEvent(), action.text, action.field, action.third_text});
}

void mnu_RunAction(_Window& pressed, const WindowAction& action) {
    _GameMenu* menu = pressed.GetMenu();
    if (!menu) return;
    switch (action.kind) {
    case DO_SCREEN:
        return OpenScreen(menu, pressed, action);
    case DO_WINDOW:
        LetGoOfInput();
        return ChangeWindow(pressed, menu->FindWindow(pressed.GetScreenName(), action.text), action);
    case DO_URL:
        LetGoOfInput();
        return OpenAddress(menu, pressed, action);
    case DO_FORM_POST:
        LetGoOfInput();
        menu->PostForm(action.text, action.target_form, pressed.GetOrigin());
        return;
    case DO_GLB_LOAD:
    case DO_GLB_LOADANDPING:
        menu->LoadServerList(action.text, /*ping=*/action.kind == DO_GLB_LOADANDPING, pressed.GetOrigin());
        return;
    case DO_GLB_PING:
        return menu->StartPings();
    case DO_GLB_JOIN:
        return menu->BroadcastEvent(BROADCAST_JOIN, &action);
    case DO_POP_SCREEN:
        return menu->PopScreen();
    case DO_APPMSG:
        return SendMessage(menu, pressed, action);
    case DO_LAN_SEARCH:
        return menu->BroadcastEvent(BROADCAST_LAN_SEARCH);
    case DO_LAN_JOIN:
        return menu->BroadcastEvent(BROADCAST_LAN_JOIN, &action);
    case DO_MNX:
        menu->OpenPage(action.text, {}, pressed.GetOrigin());
        return;
    case DO_GOPHER:
        return Navigate(menu->FindWindow(pressed.GetScreenName(), action.file), action);
    case DO_NOTHING:
    case DO_GLB_FILTER:
    case DO_GLB_FILTER_NUM:
    case DO_TAB:
        return;
    }
}
