// How the game's code gets to hear of the menus: handlers, bound to windows by name, and listeners.
#include "core/text/names.h"
#include "menu/core/gamemenu.h"
#include <algorithm>

void _GameMenu::Bind(const MenuHandlerReg& handler) {
    for (const auto& screen : screens_) {
        if (!handler.screen.empty() && !name_Same(screen->name, handler.screen)) continue;
        for (const auto& top : screen->windows) {
            if (handler.window.empty())
                top->AddHandlerTree(handler.mask, handler.callback, handler.key);
            else if (_Window* window = top->FindChild(handler.window))
                window->AddHandler(handler.mask, handler.callback, handler.key);
        }
    }
}

void _GameMenu::BindHandlers() {
    for (const auto& screen : screens_)
        for (const auto& top : screen->windows) top->ClearHandlersTree();
    for (const MenuHandlerReg& handler : handlers_) Bind(handler);
    masks_changed_ = false;
    listeners_busy_ = false;
}

void _GameMenu::AddHandler(std::string_view screen, std::string_view window, uint32_t mask, WindowCallback callback,
                           int key) {
    for (MenuHandlerReg& known : handlers_) {
        bool sameWindow = name_Same(known.screen, screen) && name_Same(known.window, window);
        if (!sameWindow || known.callback != callback || known.key != key) continue;
        masks_changed_ |= known.mask != mask;
        known.mask = mask;
        return;
    }
    handlers_.push_back({std::string(screen), std::string(window), mask, callback, key});
    // The others would come out as they are, and a screen registers a hundred in a row.
    if (masks_changed_)
        BindHandlers();
    else
        Bind(handlers_.back());
    listeners_busy_ = false;
}

void _GameMenu::AddHandler(ListenerCallback listener, int key) {
    const MenuListener added{listener, key};
    if (std::find(listeners_.begin(), listeners_.end(), added) != listeners_.end()) return;
    listeners_.insert(listeners_.begin(), added);
    BindHandlers();
}

void _GameMenu::NotifyListeners(ListenerEvent event, const MenuEventData& data) {
    if (listeners_busy_) return;
    listeners_busy_ = true;
    for (const MenuListener& listener : std::vector(listeners_)) listener.callback(event, data, listener.key);
    listeners_busy_ = false;
}

void _GameMenu::NotifyScreen(ListenerEvent event, const GameMenuScreen& screen) {
    NotifyListeners(event, {{}, screen.name, {}});
}

void _GameMenu::NotifyAppMessage(std::string_view message) { NotifyListeners(MENU_APP_MESSAGE, {{}, {}, message}); }

void _GameMenu::AddLanGame(const MenuLanGame& game) {
    lan_games_.push_back(game);
    BroadcastEvent(BROADCAST_LAN_LIST_CHANGED);
}

void _GameMenu::ClearLanGames() {
    lan_games_.clear();
    BroadcastEvent(BROADCAST_LAN_LIST_CHANGED);
}

void _GameMenu::BroadcastEvent(MenuBroadcast event, const WindowAction* action) {
    const GameMenuScreen* screen = active_;
    const BroadcastData data{this, action};
    for (size_t i = 0; screen && i < screen->windows.size(); ++i) screen->windows[i]->OnEvent(event, data);
}
