// _LanWnd (TYPE LAN_LIST): the games on the LAN that the menu manager holds, sorted by name, with a button that joins
// the chosen one (element JOIN_BUTTON) and one that searches (SEARCH_BUTTON).
// What the player wants goes to the menu's listeners, as MENU_LAN_JOIN and MENU_LAN_SEARCH.
#pragma once
#include "menu/widgets/lists/list.h"

class _LanWnd : public _ListWnd {
public:
    int ApplyAttributes(const MarkupNode& element) override;
    void OnCommand(const _Window& source, MenuEvent event, const WindowEvent& data) override;
    void OnEvent(MenuBroadcast event, const BroadcastData& data) override;

protected:
    void CreateParts() override;

private:
    void ListGames();
    void Join();   // nothing without a selection: each change of the list clears it
    void Search();

    _ButtonWnd join_, search_;
};
