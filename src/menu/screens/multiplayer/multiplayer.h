// The screens for games with others, on one page ("mp.mnu"): LAN_MULTI_PLAYER finds and joins a game, MULTI_PLAYER_HOST
// sets one up. QZ_MULTI_PLAYER shows the online service. What a host chooses is cfg_Settings, into which the host
// screen's windows are read when they leave it or start.
#pragma once
#include "menu/screens/screens.h"

// ---- MULTI_PLAYER_HOST: host.cpp has the missions and the start ----

class HostWindows {
public:
    static constexpr ScreenWindows PAGE{"MULTI_PLAYER_HOST"};

    // Only the page's own: a download in HOSTMNX must be shown no password.
    template <typename Class> static Class* Find(std::string_view window) {
        auto* found = PAGE.Find<Class>(window);
        return found && !found->IsDownloaded() ? found : nullptr;
    }
};

bool hostscr_PrepareLinkGame(bool hosts);   // that the online service starts. False: no mission is chosen to host

void hostscr_FillSettings();   // hostsettings.cpp
void hostscr_ReadSettings();
void hostscr_RegisterSettings();

void hostscr_FillWeaponList();   // hostitems.cpp: who may play, and with what
void hostscr_FillClassList();
void hostscr_RegisterItems(void (*onClassesChanged)());
bool hostscr_HasClass();   // that somebody may play

// ---- QZ_MULTI_PLAYER: online.cpp has the way to the online service, and what its pages ask for ----

inline constexpr ScreenWindows ONLINE{"QZ_MULTI_PLAYER"};
inline constexpr ScreenWindows ON_SCREEN{""};   // whichever is active

void qzscr_SetupLogin();   // login.cpp: the form on the service's page
void qzscr_KeepLogin();    // an error has come in place of an answer: what is remembered may be right
