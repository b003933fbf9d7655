// The menu manager's life, its active screen, its history and its variables.
#include "menu/core/gamemenu.h"
#include "core/text/names.h"
#include "menu/cache/caches.h"
#include "menu/web/client.h"
#include <algorithm>

_GameMenu* mnu_Menu;

_GameMenu* mnu_CreateMenu(int screenWidth, int screenHeight, std::string_view serverListText, uint32_t flags) {
    mnu_DestroyMenu();
    if (flags & MENU_WRITE_LOG) mnu_OpenLog();
    mnu_ResetCaches();
    web_InitCache();
    mnu_Menu = new _GameMenu(screenWidth, screenHeight);
    mnu_Menu->flags = flags;
    mnu_Menu->server_list_text = serverListText;
    return mnu_Menu;
}

// The caches go last: the screens may still look up texts while they are told of the end.
void mnu_DestroyMenu() {
    if (!mnu_Menu) return;
    if (mnu_Menu->flags & MENU_WRITE_LOG) mnu_CloseLog();
    delete mnu_Menu;
    mnu_Menu = nullptr;
    mnu_DestroyCaches();
}

_GameMenu::_GameMenu(int screenWidth, int screenHeight) { SetScreenSize(screenWidth, screenHeight); }

_GameMenu::~_GameMenu() {
    CancelPings();
    UnloadAll();
}

void _GameMenu::UnloadAll() {
    ActivateScreen({}, PUSH_HISTORY);
    web_Shutdown();
    for (size_t i = screens_.size(); i-- > 0;) NotifyScreen(MENU_SCREEN_UNLOADED, *screens_[i]);
    _Window::FreeDestroyed();
    for (const auto& screen : screens_) screen->windows.clear();   // each still looks into every screen's hot keys
    screens_.clear();
    mnu_Windows = {};
}

void _GameMenu::SetScreenSize(int width, int height) {
    // Times the reciprocal, 1280 and 1920 pixels would lack their last column.
    scale_ = {static_cast<float>(width) / MENU_GRID_WIDTH, static_cast<float>(height) / MENU_GRID_HEIGHT};
    FontCache_SetScreen(scale_);
    for (const auto& screen : screens_)
        for (const auto& window : screen->windows) window->SetScale(scale_);
}

void _GameMenu::SetSoundVolume(int volume) { sound_volume_ = std::clamp(volume, 0, 255); }

// ---- Screens ----

GameMenuScreen* _GameMenu::FindScreen(std::string_view name) const {
    if (name.empty()) return nullptr;
    for (auto screen = screens_.rbegin(); screen != screens_.rend(); ++screen)
        if (name_Same((*screen)->name, name)) return screen->get();
    return nullptr;
}

const char* _GameMenu::GetActiveScreenName() const { return active_ ? active_->name.c_str() : nullptr; }

bool _GameMenu::IsActiveScreen(std::string_view screen) const { return active_ && name_Same(active_->name, screen); }

int _GameMenu::ActivateScreen(std::string_view screen, HistoryUse history) {
    GameMenuScreen* next = FindScreen(screen);
    bool closing = screen.empty() && active_;
    if (!next && !closing) return MENU_FAILED;

    _Window::ClearModal();
    mnu_Windows.cursor_image = 0;
    if (GameMenuScreen* previous = active_) {
        NotifyScreen(MENU_SCREEN_DEACTIVATED, *previous);
        if (next && history == PUSH_HISTORY) PushHistory(previous->name);
    }
    auto isVisit = [](const GameMenuScreen* each) {
        return each && (name_Same(each->name, ONLINE_SCREEN) || name_Same(each->name, HOST_SCREEN));
    };
    const bool endsVisit = isVisit(active_) && !isVisit(next);
    active_ = next;
    ResetInput();
    if (endsVisit) CancelPages();   // no page goes on while the player does something else
    if (next) NotifyScreen(MENU_SCREEN_ACTIVATED, *next);
    return MENU_OK;
}

// ---- Windows ----

_Window* _GameMenu::FindWindow(std::string_view screen, std::string_view window) const {
    const GameMenuScreen* searched = screen.empty() ? active_ : FindScreen(screen);
    if (!searched) return nullptr;
    for (const auto& top : searched->windows)
        if (_Window* found = top->FindChild(window)) return found;
    return nullptr;
}

void _GameMenu::RemoveWindow(std::string_view screen, std::string_view window) {
    GameMenuScreen* searched = screen.empty() ? active_ : FindScreen(screen);
    if (!searched) return;
    std::vector<_Window*> tops;   // a destroyed one stays valid until the update's end
    for (const auto& top : searched->windows)
        if (!screen.empty() || tops.empty()) tops.push_back(top.get());   // without a name only the first

    const std::string name(window);
    for (_Window* top : tops) {
        WindowEvent reported = screen.empty() ? top->AsEvent() : WindowEvent{top->FindChild(name), name};
        NotifyListeners(MENU_WINDOW_CHANGED, {reported, searched->name, {}, /*added=*/false});
        top->DestroyChild(name);
    }
}

void _GameMenu::ReleaseTopWindow(const _Window* window) {
    for (const auto& screen : screens_) {
        auto& windows = screen->windows;
        auto found = std::find_if(windows.begin(), windows.end(), [&](const auto& top) { return top.get() == window; });
        if (found == windows.end()) continue;
        (void)found->release();
        windows.erase(found);
    }
}

// ---- History ----

void _GameMenu::PushHistory(std::string_view screen) { history_.emplace_back(std::string(screen)); }

void _GameMenu::PopScreen(bool activate) {
    if (history_.empty() || !history_.back()) return;
    std::string screen = std::move(*history_.back());
    history_.pop_back();
    if (activate) ActivateScreen(screen, WITHOUT_HISTORY);
}

void _GameMenu::MarkHistory() {
    if (active_) PushHistory(active_->name);
    history_.emplace_back(std::nullopt);
}

void _GameMenu::ClearHistory(bool reactivate) {
    while (!history_.empty() && history_.back()) history_.pop_back();
    if (!reactivate || history_.empty()) return;
    history_.pop_back();
    PopScreen();
}

// ---- Page variables ----

const char* _GameMenu::GetVariable(std::string_view name, const PageOrigin& reader, PageOrigin* owner) const {
    auto found = std::ranges::find_if(variables_, [&](const PageVariable& variable) {
        return name_Same(variable.name, name) && reader.Shares(variable.owner);
    });
    if (found == variables_.end() || (found->is_private && reader.is_download)) return nullptr;
    if (owner) *owner = found->owner;
    return found->value.c_str();
}

void _GameMenu::SetVariable(std::string_view name, std::string_view value, const PageOrigin& owner, bool isPrivate) {
    PageVariable changed{std::string(name), std::string(value), owner, isPrivate};
    auto found = std::ranges::find_if(variables_, [&](const PageVariable& variable) {
        return name_Same(variable.name, name) && owner.Shares(variable.owner);
    });
    if (found != variables_.end())
        *found = std::move(changed);
    else
        variables_.push_back(std::move(changed));
}

void mnu_SetGlobalValue(_GameMenu* menu, const _Window& window, std::string_view name, std::string_view value) {
    if (menu) menu->SetVariable(name, value, window.GetOrigin(), /*isPrivate=*/!window.IsOpenToDownloads());
}

std::string _GameMenu::DebugLine() const {
    constexpr size_t LONGEST = 99;
    auto shown = [](std::string_view name) { return std::string(name.empty() ? "???" : name); };
    std::string_view screen = active_ ? std::string_view(active_->name) : "";
    std::string line = "menu:" + shown(IsActiveScreen(ONLINE_SCREEN) ? web_.template_address : screen);
    if (mnu_Windows.mouse_over) line += " mouseover:" + shown(mnu_Windows.mouse_over->GetName());
    if (mnu_Windows.capture) line += " capture:" + shown(mnu_Windows.capture->GetName());
    if (mnu_Windows.focus) line += " focus:" + shown(mnu_Windows.focus->GetName());
    return line.substr(0, LONGEST);
}
