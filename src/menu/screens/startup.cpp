// STARTUP: the first screen.
#include "game/settings/profile.h"
#include "game/settings/settings.h"
#include "menu/frontend.h"
#include "menu/screens/screens.h"
#include "net/session/manager.h"

static constexpr ScreenWindows STARTUP{"STARTUP"};

static void OnExit(MenuEvent, const WindowEvent&, int) {
    profile_Save();
    cfg_SaveGameCfg();
    mainmenu_ReleaseInput();
    // Set last, when the profile and the settings are saved and the input is released. It only
    // records the wish; nothing here ends the program.
    mainmenu_Wish = WISH_EXIT;
}

void startup_Setup() {
    STARTUP.On("EXIT", HEAR_PRESS, OnExit);
    STARTUP.On("UPDATE", HEAR_PRESS, options_RunUpdate);
    // The lambda only drops the arguments of a handler, as qzscr_OpenStartPage takes none.
    STARTUP.On("QZ_MULTI_PLAYER", HEAR_PRESS, [](MenuEvent, const WindowEvent&, int) { qzscr_OpenStartPage(); });
}

void startup_Refresh() {
    // Whoever comes here has left the online service, too.
    net_SetRole(ROLE_NONE);
    // Done at every refresh, so a return from any kind of network game starts again without one.
    net_SetGameType(NET_NO_NETWORK);
    net_SetSocketMode(SOCKET_NONE);
    STARTUP.SetText("VERSION", NET_VERSION_TEXT);
    bink_HideMenuVideo(VIDEO_HEADER);
    bink_HideMenuVideo(VIDEO_FOOTER);
    bink_ShowMenuVideo(VIDEO_MAIN);
}
