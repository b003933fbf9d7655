#include "menu/screens/death/death.h"
#include "game/game.h"
#include "game/gametypes.h"
#include "game/input/input.h"
#include "hud/overlays/blips.h"
#include "hud/overlays/overlays.h"
#include "menu/ingame.h"
#include "net/client/client.h"
#include "net/client/teams/fireteams.h"
#include "world/objects/dcb/persondcb.h"
#include "world/objects/rules.h"

static constexpr int SHROUD_DELAY_TICKS = 240;   // in which he sees himself fall
static constexpr int TEXTS_REST_EVERY_TICKS = 64;
static constexpr int MARKERS_OUTLIVED_TICKS = 18600;

static void OnLeave(MenuEvent, const WindowEvent&, int) {
    mainmenu_RequestCloseInGameMenu();
    inp_ExecuteCommand(ACTION_LEAVE);
}

static void OnGameInput(MenuEvent, const WindowEvent&, int on) { mainmenu_SetGameInputWhileMenu(on); }

static void OnSwapTeams(MenuEvent, const WindowEvent&, int) {
    client_SendTeamChange();
    blip_Age(MARKERS_OUTLIVED_TICKS);
}

// A second click counts too: the first may have come while he still had to wait.
static void OnSpawnPoint(MenuEvent, const WindowEvent& data, int) {
    int point = data.As<ListItemEvent>().value;
    if (point != NO_SPAWN_POINT) inp_QueueAction(ACTION_RESPAWN, point);
}

void deathscr_Setup() {
    DEATH.On("MAP", HEAR_DRAW | HEAR_MOUSE, deathscr_OnMap);
    DEATH.On("CONFIRM_YES", HEAR_PRESS, OnLeave);
    DEATH.On("CONFIRM_NO", HEAR_PRESS, OnGameInput, /*key=*/1);
    DEATH.On("SWAP_TEAMS", HEAR_PRESS, OnSwapTeams);
    DEATH.On("SPAWNPOINTS_LIST", HEAR_ITEMS, OnSpawnPoint);
    DEATH.On("HIDDEN_BACK", HEAR_PRESS, OnGameInput, /*key=*/0);
}

bool deathscr_IsDeadForGood() {
    return game_Rules.network_game && game_Match.mp_permanent_death && (player_Local->flags & DCB_DEAD);
}

static bool MaySwapTeams() {
    bool hasSides = game_IsTeamGame() && !(game_Start.gameType & GAMETYPE_BIT_COOP);
    bool allowed = game_Rules.network_game && (game_Match.mpattrib & RULE_MAY_CHANGE_TEAM);
    return allowed && hasSides && player_Local->team && !deathscr_IsDeadForGood();
}

// The rules name the other side.
static int briefedTeam;
static void ShowBriefing() {
    briefedTeam = player_Local->team;
    std::string rules;
    overlay_AppendRulesText(&rules, /*extended=*/true);
    DEATH.SetText("BRIEFING", std::string_view(rules).substr(std::min(rules.find_first_not_of("\r\n"), rules.size())));
}

void deathscr_Refresh() {
    if (!player_Local) return;
    mainmenu_SetGameInputWhileMenu(1);
    if (deathscr_IsDeadForGood())
        for (const char* window : {"STATIC_MEDIC_MSG1", "STATIC_CALLMEDIC_MSG", "STATIC_INSTRUCTIONS2_MSG",
                                   "STATIC_LIST_TITLE", "SPAWNPOINTS_LIST"})
            DEATH.Show(window, false);
    mainmenu_WordLeaving(DEATH);
    DEATH.Show("CONFIRM", false);   // he may have been brought back while it asked
    // Who has yet to come in looks out of the mission's corner, under water: he sees none of it.
    DEATH.Show("DEATH_SHROUD", client_State.choosing_insertion);
    deathscr_FitMap();
    DEATH.Show("SWAP_TEAMS", MaySwapTeams());
    ShowBriefing();
    if (client_State.choosing_insertion) deathscr_UpdateTexts();
}

void deathscr_Deactivate() { mainmenu_SetGameInputWhileMenu(0); }

void deathscr_Tick() {
    if (!player_Local || !mainmenu_IsInGameMenu(DEATH.screen)) return;
    if (!client_State.choosing_insertion && game_TickCount - player_Local->death_tick <= SHROUD_DELAY_TICKS) return;
    DEATH.Show("DEATH_SHROUD", true);
    if (game_TickCount % TEXTS_REST_EVERY_TICKS) deathscr_UpdateTexts();
    if (player_Local->team != briefedTeam) ShowBriefing();
}
