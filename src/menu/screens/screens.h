// The game's screens: what gives the windows of a page their meaning. Pages and code meet by names only, and a window
// that a page lacks is passed over.
//
// Each screen has a row in screens.cpp. Setup runs once its page is loaded and registers its handlers, Refresh fills
// it whenever it comes up, Deactivate runs when it goes.
#pragma once
#include "menu/core/gamemenu.h"

void mainmenu_OnMenuEvent(ListenerEvent event, const MenuEventData& data, int key);

void startup_Setup();
void startup_Refresh();

void spscr_Setup();
void spscr_Refresh();

void options_Setup();
void options_Refresh();
void options_QueryResolution();   // every tick of a menu: the new display mode's trial, and the capture of a key
void options_RunUpdate(MenuEvent event, const WindowEvent& data, int key);

void playerinfo_Setup();
void playerinfo_Refresh();
void playerinfo_Deactivate();
void playerinfo_TickPreview();   // every tick of the front end

void itemdb_Setup();
void itemdb_Refresh();
void itemdb_Deactivate();

void weaponscr_Setup();
void weaponscr_Refresh();
void weaponscr_Tick();   // while any menu is up over a mission
void weaponscr_EndMission();

void lanscr_Setup();
void lanscr_Refresh();
void lanscr_Deactivate();
void lanscr_StartSearch();
void lanscr_Join(std::string_view address);
void lanscr_AskName(void (*then)());   // opens the screen for who has none yet; `then` follows whatever they answer
void lanscr_Tick();

void qzscr_Setup();
void qzscr_Refresh();
void qzscr_Deactivate();
void qzscr_OpenStartPage();
void qzscr_ShowError(std::string_view key);      // of "menutxt.bin", in place of what the online screen shows
void qzscr_FollowLink(std::string_view title);   // these three: what its pages ask for
void qzscr_Restart();
void qzscr_OnGameChosen(int serverId);
void qzscr_Tick();   // every tick of the front end, for lanscr_Tick too

void hostscr_Setup();
void hostscr_Refresh();
void hostscr_Forget();   // what was chosen: the next time it begins with the settings again

void mainmenu_WordLeaving(const struct ScreenWindows& screen);   // the question before a mission is left

void ingame_Setup();
void ingame_Refresh();
void ingame_Deactivate();
void ingame_Tick();           // while any menu is up over a mission
void ingame_LeaveOptions();   // back into the mission

void deathscr_Setup();
void deathscr_Refresh();
void deathscr_Deactivate();
void deathscr_Tick();   // while any menu is up over a mission
bool deathscr_CoversView();
bool deathscr_Says(std::string_view line);   // at its top, where it covers the view

void vehiclescr_Setup();
void vehiclescr_Refresh();
void vehiclescr_Tick();   // while any menu is up over a mission

void statscr_Setup();
void statscr_Refresh();
void statscr_Deactivate();
void statscr_Tick();   // likewise

void cmap_Setup();
void cmap_Refresh();
void cmap_Tick();           // while any menu is up over a mission
void cmap_BeginMission();   // nothing that the player has done on the last one's map stays

// Over the active screen, to which it leads back. The heading is a key of the menus' texts.
void postscr_Show(std::string_view why, std::string_view heading = "MISSION_OVER");

class _ListWnd;

// The windows of one screen, by name.
struct ScreenWindows {
    const char* screen;

    template <typename Class = _Window> Class* Find(std::string_view window) const {
        return mnu_Menu ? mnu_Menu->Find<Class>(screen, window) : nullptr;
    }
    _ListWnd* FindList(std::string_view window) const;   // a combo box's, too
    void On(std::string_view window, uint32_t mask, WindowCallback handler, int key = 0) const;
    void Show(std::string_view window, bool visible = true) const;
    void Hide(std::string_view window) const { Show(window, /*visible=*/false); }
    void Enable(std::string_view window, bool enabled = true) const;
    void Disable(std::string_view window) const { Enable(window, /*enabled=*/false); }
    void SetText(std::string_view window, std::string_view text) const;
    void SetTextByKey(std::string_view window, std::string_view key) const;   // of the page's string table
    bool IsVisible(std::string_view window) const;
};
