// Overlays: the panels that lie over the world and the HUD, and the messages of a mission. Input actions switch the
// panels (game_Session); this header is what the game tells them, panels/ is what draws them.
// Safe without a device.
// The game itself does not call overlay_GetHudBox.
#pragma once
#include "hud/feed.h"
#include <string>
#include <string_view>

struct DCB;

inline constexpr uint32_t DISPLAY_FRAME_RATE = 0x400;   // of game_Session.display_flags

void overlay_ResetForMission();   // at mission start

// Into the system log. A network game's server also sends key and value, for each client to look up in its language.
void overlay_PostSystemMessage(std::string_view text, int value, std::string_view key);
// One of the mission's eight win or lose directives, counted from 1; others are ignored. A server sends it on.
void overlay_AnnounceDirective(int index, bool isWin, bool active, int flag);

void overlay_SetFailureText(std::string_view text);   // why the mission failed; 1023 characters, as is the next
const std::string& overlay_GetFailureText();
void overlay_SetDirectiveText(std::string_view text, bool won);   // the mission's result
std::string overlay_GetWinText();                                 // "": it has none, or not that of a victory

// Turns the information pages or the briefing; 0 goes back to the first page.
void overlay_PageStep(int step);
void overlay_TurnKillList(int step);   // 0 likewise
inline constexpr int SERVER_PAGES = 4;
int overlay_CountServerPages();   // without those that would be empty at the end
struct OverlayPages {
    static constexpr int MOST = 10;
    int index = 0;
    int scroll[MOST] = {};   // the line of the text that each begins with; 0: there is no such page
};
extern OverlayPages overlay_Pages;

// Of the end of a network game; each happens once.
struct OverlayEndOfGame {
    bool results_ready = false, stats_opened = false;
};
extern OverlayEndOfGame overlay_EndOfGame;

void overlay_GetHudBox(int element, int* x, int* y);   // always 0, 0: the logs have their places in "hudpos.def"
int overlay_GetZoneDepth(const DCB* object);           // in a neutral zone: 0 at its rim or outside, 100 in its middle

// --- Texts that the menus show too

const char* overlay_GetWinConditionText(int gameType);   // "" for an unknown type
std::string overlay_FormatEndCondition(int code, int value);
std::string overlay_GetRulesText(int gameType, int team);        // how to win it; "" for co-operative games
void overlay_AppendRulesText(std::string* out, bool extended);   // of the running game, and its briefing
std::string overlay_GetBriefingText(bool extended);
std::string overlay_GetServerInfoText();   // the server, what ends the game, its rules and its points; "" when unknown

int overlay_CountSaves();   // of this mission and profile that can be read
std::string overlay_FormatSlotInfo(const std::optional<SaveSlotInfo>& save, int slot);   // "" when that one cannot
std::string overlay_FormatCurrentSlotInfo(int slot);
