// The overlays' panels. The frame calls overlay_DrawInfo before the in-game menus and overlay_DrawGame after them;
// those two choose among the others, some of which the server's screen shows too.
#pragma once
#include "hud/toolkit/draw.h"

// dispatch.cpp
void overlay_DrawInfo();
void overlay_DrawGame();
void overlay_DrawFrameRate();
void overlay_DrawQuitConfirm();
void overlay_DrawDisconnected();

// talk.cpp
void overlay_DrawPrompt(int x, int y);
void overlay_DrawConsolePrompt(int row);
void overlay_DrawHistoryPanel();
void overlay_DrawConsolePanel();
void overlay_DrawServerChat(int x, int y);
void overlay_DrawRadioMenu();
void overlay_DrawEmoteMenu();

// pages.cpp
std::string overlay_GetServerPageText(int page);
void overlay_DrawServerInfo();
void overlay_DrawBriefing();
void overlay_DrawObjectives(int x, int y);
void overlay_DrawSaveSlots();
void overlay_DrawPageFooter(int page, int pages);   // counted from 1

// keyhelp.cpp
void overlay_DrawKeyHelp();

// results.cpp
void overlay_DrawScorePanel();
void overlay_DrawEndOfGame();
struct ResultLine {
    int y;
    std::string text;
};
// The end of a network game, with the fonts' tags: an expansion's texts may have some.
std::vector<ResultLine> overlay_GetResultLines();   // the first names the winner
std::string overlay_GetSidesText();                 // how two sides ended: "Tarnwatch  3 : 1  Rebels"
std::string overlay_GetNextGameText();              // and when it begins; empty: the host has not said
void overlay_DrawResults();
void overlay_DrawClassRoster();   // beside the weapon menu

// killlist.cpp
void overlay_DrawKillList();

// serverpages.cpp
void client_DrawOverlays();

// tipsbox.cpp
void mrclippy_LoadGraphics();
void mrclippy_FreeGraphics();
void mrclippy_Draw(bool overMap);
