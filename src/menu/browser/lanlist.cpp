#include "menu/browser/lanlist.h"
#include "menu/core/elements.h"
#include "menu/core/gamemenu.h"

int _LanWnd::ApplyAttributes(const MarkupNode& element) {
    int result = _ListWnd::ApplyAttributes(element);
    for (const MarkupNode& child : mnu_Children(element)) {
        if (mnu_Is(child, "JOIN_BUTTON")) join_.ApplyAsPart(child, this);
        if (mnu_Is(child, "SEARCH_BUTTON")) search_.ApplyAsPart(child, this);
    }
    return result;
}

void _LanWnd::CreateParts() {
    _ListWnd::CreateParts();
    join_.CreateAsPart("LANJOIN", this);
    join_.Enable(false);
    search_.CreateAsPart("LANSEARCH", this);
}

void _LanWnd::ListGames() {
    DeleteItem(LIST_ALL);
    const std::vector<MenuLanGame>& games = GetMenu()->GetLanGames();
    for (size_t i = 0; i < games.size(); ++i) InsertItemValue(games[i].text, static_cast<int>(i));
    Sort(LIST_SORT_TEXT, /*ascending=*/true);
}

void _LanWnd::Join() {
    const std::vector<MenuLanGame>& games = GetMenu()->GetLanGames();
    auto chosen = static_cast<size_t>(GetSelectedValue());
    if (CountSelected() > 0 && chosen < games.size())
        GetMenu()->NotifyListeners(MENU_LAN_JOIN, {AsEvent(), {}, std::string(games[chosen].address)});
}

void _LanWnd::Search() { GetMenu()->NotifyListeners(MENU_LAN_SEARCH, {AsEvent(), {}, {}}); }

void _LanWnd::OnCommand(const _Window& source, MenuEvent event, const WindowEvent& data) {
    if (&source == this && event == EVENT_ITEM_SELECTED) join_.Enable(true);
    if (&source == this && event == EVENT_ITEM_ACTIVATED) Join();
    if (&source == &join_ && event == EVENT_PRESSED) Join();
    if (&source == &search_ && event == EVENT_PRESSED) Search();
    _ListWnd::OnCommand(source, event, data);
}

void _LanWnd::OnEvent(MenuBroadcast event, const BroadcastData& data) {
    if (event == BROADCAST_LAN_LIST_CHANGED) ListGames();
    if (event == BROADCAST_LAN_JOIN) Join();
    if (event == BROADCAST_LAN_SEARCH) Search();
    _ListWnd::OnEvent(event, data);
}
