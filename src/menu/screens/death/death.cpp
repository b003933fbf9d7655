/*
 * Lets a player who is dead or has yet to come in pick a place and then brings them in. Clicks on
 * the list, clicks elsewhere and the jump key all end in ComeIn, which either queues the respawn
 * or remembers the place until its wait is over. deathscr_Refresh must run at each opening, as it
 * resets that choice and the guards against input left over from the fight. deathscr_Tick then
 * does the work: it waits out the fall, shows the page, renews the texts and reads the key. Most
 * functions rely on player_Local, which the entry points check first.
 */
#include "menu/screens/death/death.h"
#include "combat/player/input/commands.h"
#include "core/input/mouse.h"
#include "game/game.h"
#include "game/gametypes.h"
#include "game/role.h"
#include "hud/overlays/blips.h"
#include "hud/overlays/overlays.h"
#include "input/console/prompt.h"
#include "input/input.h"
#include "menu/ingame.h"
#include "menu/widgets/lists/list.h"
#include "net/client/client.h"
#include "net/client/fireteams.h"
#include "world/objects/dcb/persondcb.h"
#include <algorithm>
#include <utility>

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

// ---- Coming in ----

static int chosen = NO_SPAWN_POINT;   // while they still have to wait
static bool keyIsDown = false;
static bool takesClicks = false;

// The starting point, 0, waits for the respawn time alone, any other place for the longer of the
// two. With respawn 5 and spawn_point 12, place 0 gives 5 and place 2 gives 12.
static int WaitFor(int place) {
    const ClientWaits& waits = client_State.waits;
    return place ? std::max(waits.respawn, waits.spawn_point) : waits.respawn;
}

int deathscr_SecondsToReturn() { return chosen == NO_SPAWN_POINT ? 0 : WaitFor(chosen); }

// Who is brought back by the last click of the fight has not read the page, and no medic could reach them.
static void AwaitCalm() {
    // A latch: one calm tick is enough, and takesClicks then stays true until the next
    // deathscr_Refresh. It holds back the jump key as well, since ComeIn tests it for both.
    bool fires = player_HasJustDied() || mouse_Buttons() & BUTTON_LEFT;
    takesClicks |= client_State.choosing_insertion || !fires;
}

static void ComeIn(int place) {
    if (place == NO_SPAWN_POINT || !takesClicks) return;
    // A later choice replaces an earlier one. When there is no wait, chosen is emptied before the
    // respawn is queued, so GoOnWaiting does not ask a second time.
    chosen = WaitFor(place) ? place : NO_SPAWN_POINT;
    if (chosen == NO_SPAWN_POINT) inp_QueueAction(ACTION_RESPAWN, place);
}

static void OnSpawnPoint(MenuEvent, const WindowEvent& data, int) { ComeIn(data.As<ListItemEvent>().value); }

// Any click will do where there is nothing to choose, but for those that mean something else.
static void OnClick(MenuEvent, const WindowEvent& data, int) {
    static constexpr const char* WITH_MEANING[] = {"HIDDEN_BACK", "CONFIRM", "SWAP_TEAMS", "ABORT"};
    static constexpr const char* SCROLLED[] = {"SPAWNPOINTS_LIST", "BRIEFING"};
    const _Window* clicked = data.window;
    if (!player_Local || !clicked || !DEATH.IsVisible("DEATH_SHROUD")) return;
    for (const char* name : WITH_MEANING)
        if (clicked->IsInside(DEATH.Find(name))) return;
    // Only what lies inside these windows is left out, such as a part used for scrolling; a click
    // on the window itself goes on.
    for (const char* name : SCROLLED)
        if (const _Window* window = DEATH.Find(name); clicked != window && clicked->IsInside(window)) return;
    // With several places only a click on the map can choose here, as the list reports its own
    // lines through OnSpawnPoint. With a single place any other click will do, unless it ended a
    // drag of the map.
    std::vector<int> places = deathscr_IsDeadForGood() ? std::vector{0} : deathscr_ListPlaces();
    bool onMap = clicked == DEATH.Find("MAP");
    if (places.size() != 1)
        ComeIn(onMap ? deathscr_ClickedOnMap() : NO_SPAWN_POINT);
    else if (!onMap || !deathscr_WasMapDragged())
        ComeIn(places[0]);
}

// The jump key takes the marked line.
static void ReadKey() {
    bool types = prompt_IsOpen();   // blanks, too
    // While the prompt is open the key counts as held, so one that is still down when it closes is
    // not a new press. Only the change from up to down goes further.
    bool was = std::exchange(keyIsDown, types || inp_IsActionHeld(ACTION_JUMP));
    if (types || was || !keyIsDown || DEATH.IsVisible("CONFIRM")) return;
    const auto* list = DEATH.Find<_ListWnd>("SPAWNPOINTS_LIST");
    // A hidden list, or a marked line that is no place, leads to the starting point.
    int marked = list && list->IsVisible() ? list->GetSelectedValue() : NO_SPAWN_POINT;
    ComeIn(marked == NO_SPAWN_POINT ? 0 : marked);
}

static void GoOnWaiting() {
    // Called every tick: when the wait has run out, ComeIn queues the respawn and empties chosen,
    // which makes this happen once.
    if (chosen != NO_SPAWN_POINT && !WaitFor(chosen)) ComeIn(chosen);
}

void deathscr_Setup() {
    DEATH.On("MAP", HEAR_DRAW | HEAR_MOUSE, deathscr_OnMap);
    DEATH.On("CONFIRM_YES", HEAR_PRESS, OnLeave);
    DEATH.On("CONFIRM_NO", HEAR_PRESS, OnGameInput, /*key=*/1);
    DEATH.On("SWAP_TEAMS", HEAR_PRESS, OnSwapTeams);
    DEATH.On("SPAWNPOINTS_LIST", HEAR_ITEMS, OnSpawnPoint);
    DEATH.On("HIDDEN_BACK", HEAR_PRESS, OnGameInput, /*key=*/0);
    DEATH.On("", HEAR_PRESS, OnClick);
}

bool deathscr_IsDeadForGood() {
    return game_Role.network_game && game_Match.mp_permanent_death && (player_Local->flags & DCB_DEAD);
}

static bool MaySwapTeams() {
    bool hasSides = game_IsTeamGame() && !(game_Start.game_type & GAMETYPE_BIT_COOP);
    bool allowed = game_Role.network_game && (game_Match.mpattrib & RULE_MAY_CHANGE_TEAM);
    return allowed && hasSides && player_Local->team && !deathscr_IsDeadForGood();
}

// The rules name the other side.
static int briefedTeam;
// Remembers the team it was written for, so that deathscr_Tick writes it anew only after a change
// of sides.
static void ShowBriefing() {
    briefedTeam = player_Local->team;
    std::string rules;
    overlay_AppendRulesText(&rules, /*extended=*/true);
    // Drops the line breaks at the start. If there is nothing else, find_first_not_of gives npos,
    // and the min turns that into an empty text where substr would throw.
    DEATH.SetText("BRIEFING", std::string_view(rules).substr(std::min(rules.find_first_not_of("\r\n"), rules.size())));
}

void deathscr_Refresh() {
    if (!player_Local) return;
    chosen = NO_SPAWN_POINT;
    keyIsDown = true;   // a key that is still down from the fight is no choice
    takesClicks = client_State.choosing_insertion;
    mainmenu_SetGameInputWhileMenu(1);
    // UpdateForOneLife does not touch the medic lines or the list, so they have to go here.
    // STATIC_INSTRUCTIONS2_MSG comes back as soon as it has something to say.
    if (deathscr_IsDeadForGood())
        for (const char* window : {"STATIC_MEDIC_MSG1", "STATIC_CALLMEDIC_MSG", "STATIC_INSTRUCTIONS2_MSG",
                                   "STATIC_LIST_TITLE", "SPAWNPOINTS_LIST"})
            DEATH.Hide(window);
    mainmenu_WordLeaving(DEATH);
    DEATH.Hide("CONFIRM");   // they may have been brought back while it asked
    // Who has yet to come in looks out of the mission's corner, under water: they see none of it.
    DEATH.Show("DEATH_SHROUD", client_State.choosing_insertion);
    deathscr_FitMap();
    DEATH.Show("SWAP_TEAMS", MaySwapTeams());
    ShowBriefing();
    if (client_State.choosing_insertion) deathscr_UpdateTexts();
}

void deathscr_Deactivate() { mainmenu_SetGameInputWhileMenu(0); }

bool deathscr_CoversView() { return mainmenu_IsInGameMenu(DEATH.screen) && DEATH.IsVisible("DEATH_SHROUD"); }

void deathscr_Tick() {
    if (!player_Local || !mainmenu_IsInGameMenu(DEATH.screen)) return;
    // Who has just died first sees the fall. AwaitCalm is not reached until then, so clicks and
    // keys choose nothing in the meantime.
    if (!client_State.choosing_insertion && game_TickCount - player_Local->death_tick <= FALL_VIEW_TICKS) return;
    DEATH.Show("DEATH_SHROUD");
    // The texts are renewed in every tick but one in 64: tick 127 renews them, tick 128 does not.
    if (game_TickCount % TEXTS_REST_EVERY_TICKS) deathscr_UpdateTexts();
    if (player_Local->team != briefedTeam) ShowBriefing();
    // This comes before the key is read, so that a press in the first calm tick already counts.
    AwaitCalm();
    ReadKey();
    GoOnWaiting();
}
