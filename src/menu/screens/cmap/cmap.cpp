/*
 * Ties the command map's tabs, buttons and chat to what they do, and keeps its lists up to date
 * while it is on show. cmap_Setup connects the handlers, cmap_Refresh brings the map tab up and
 * fills the screen, and cmap_Tick then updates both player lists and decides which tabs can be
 * used. Maps, orders and player lists have their own functions, which are called from here;
 * cmap_BeginMission clears what they would otherwise carry from one mission into the next.
 */
#include "menu/screens/cmap/cmap.h"
#include "game/role.h"
#include "game/text/messages.h"
#include "hud/overlays/overlays.h"
#include "hud/toolkit/draw.h"
#include "input/console/console.h"
#include "menu/ingame.h"
#include "menu/widgets/buttons/radio.h"
#include "menu/widgets/text/edit.h"
#include "net/client/client.h"
#include "net/client/fireteams.h"
#include "net/client/players.h"
#include <algorithm>

// The place in this list is the number of the code that OnGoCode gets, 0 for UNIFORM to 5 for
// ZULU, the same order as in mainmenu_AnnounceGoCode.
static constexpr const char* GO_CODES[] = {"GOCODE_UNIFORM", "GOCODE_VICTOR", "GOCODE_WHISKEY",
                                           "GOCODE_XRAY",    "GOCODE_YANKEE", "GOCODE_ZULU"};

// ---- The tabs ----

static void OnMapTab(MenuEvent, const WindowEvent&, int) { cmap_UseMap("MAP"); }

static void OnOrdersTab(MenuEvent, const WindowEvent&, int) {
    cmap_UseMap("ORDERS_MAP");
    // Filled anew at each press of the tab, as followers and waypoints may have changed since.
    cmap_FillOrderLists();
}

static void OnTabWithoutMap(MenuEvent, const WindowEvent&, int) { cmap_UseMap(nullptr); }

// Who plays alone has no team, and who watches takes no part in one.
static void EnableTabs() {
    bool together = game_Role.network_game, takesPart = together && !client_State.spectator;
    bool leads = takesPart && std::ranges::any_of(client_Players.entries, cmap_Follows);
    CMAP.Enable("RADIO_TAB_ORDERS", leads);
    CMAP.Enable("RADIO_TAB_TEAM", takesPart);
    CMAP.Enable("RADIO_TAB_PLAYERS", together);
    CMAP.Enable("RADIO_TAB_RULES", takesPart);
    for (const char* button : GO_CODES) CMAP.Enable(button, !client_State.spectator);
}

// ---- What the player says ----

static void OnGoCode(MenuEvent, const WindowEvent&, int code) {
    client_SendGoCode(code);
    // With flags 0 neither the line nor the voice of the player's own code is held back.
    mainmenu_AnnounceGoCode(client_State.slot, code, /*flags=*/0);
}

enum ChatTarget { CHAT_TO_TEAM, CHAT_TO_ALL };

static void OnChat(MenuEvent, const WindowEvent&, int target) {
    auto* edit = CMAP.Find<_EditWnd>("CHAT_TEXT");
    if (!edit) return;
    std::string line = edit->GetText().substr(0, LINE_MOST);
    edit->ClearText();
    target == CHAT_TO_TEAM ? inp_SendTeamChatLine(line) : inp_SendChatLine(line);
}

// What the HUD shows in its two logs, the newest at the bottom.
static void DrawMessages(MenuEvent, const WindowEvent& data, int) {
    std::vector<const MessageLine*> lines;
    for (const MessageLog* log : {&hud_ChatLog, &hud_SystemLog})
        for (const MessageLine& line : log->lines)
            if (line.life > 0) lines.push_back(&line);
    // Most life left comes first and so ends up lowest; lines with equal life keep their order,
    // chat before system.
    std::ranges::stable_sort(lines, std::greater(), &MessageLine::life);

    MenuRect space = data.window->GetScreenRect();
    MenuTextStyle style = data.window->GetTextStyle(STATE_DEFAULT);
    for (const MessageLine* line : lines) {
        int rows = FontCache_CountLines(line->text, style, {space.Width(), 0}).total;
        space.bottom -= rows * FontCache_LineHeight(style.font);
        // A message is drawn whole or not at all: with 20 pixels left, two rows of 12 need 24, so
        // this one and the rest are left out.
        if (space.bottom < space.top) return;
        style.color = hud_HalfBright(line->colour);
        FontCache_DrawTextWrapped(line->text, style, {{space.left, space.bottom}, {space.Width(), 0}});
    }
}

// ---- The screen ----

static void OnClose(MenuEvent, const WindowEvent&, int) { mainmenu_RequestCloseInGameMenu(); }

void cmap_Setup() {
    cmap_SetupMaps();
    cmap_SetupOrders();
    cmap_SetupPlayers();
    CMAP.On("OK", HEAR_PRESS, OnClose);
    CMAP.On("RADIO_TAB_MAP", HEAR_PRESS, OnMapTab);
    CMAP.On("RADIO_TAB_ORDERS", HEAR_PRESS, OnOrdersTab);
    for (const char* tab : {"RADIO_TAB_TEAM", "RADIO_TAB_PLAYERS", "RADIO_TAB_RULES"})
        CMAP.On(tab, HEAR_PRESS, OnTabWithoutMap);
    for (int code = 0; code < std::ssize(GO_CODES); ++code) CMAP.On(GO_CODES[code], HEAR_PRESS, OnGoCode, code);
    CMAP.On("CHAT_MSGS", HEAR_DRAW, DrawMessages);
    CMAP.On("CHAT_TEAM", HEAR_PRESS, OnChat, CHAT_TO_TEAM);
    CMAP.On("CHAT_ALL", HEAR_PRESS, OnChat, CHAT_TO_ALL);
}

void cmap_Refresh() {
    if (auto* tab = CMAP.Find<_RadioWnd>("RADIO_TAB_MAP")) tab->SetChecked(true);
    cmap_UseMap("MAP");   // the tab does so only when another one was up
    cmap_RefreshMaps();
    CMAP.SetText("RULELIST", overlay_GetServerInfoText());
    cmap_Tick();
}

void cmap_Tick() {
    // Called in the ticks of whichever menu is up over the mission, so another screen has to be
    // passed over here.
    if (!mnu_Menu->IsActiveScreen(CMAP.screen)) return;
    cmap_UpdateTeamList();
    cmap_UpdatePlayerList();
    EnableTabs();
}

void cmap_BeginMission() {
    cmap_ResetMap();
    cmap_ClearOrders();
    cmap_ForgetVote();
}
