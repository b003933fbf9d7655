/*
 * Carries out the commands that keys and the console give. command_Run offers each one to the text
 * prompt, then to SwitchPanel for what lies over the picture, then to its own switch, and returns
 * whether anyone knew it. Many commands only flip a flag in game_Session or game_Options; others
 * call into another part of the game or send the server a request. A command that is known but not
 * allowed at the moment does nothing and still counts as handled.
 */
#include "input/commands.h"
#include "audio/game/sound.h"
#include "cine/editor/editor.h"
#include "combat/player/aim/goals.h"
#include "combat/rules/spectator.h"
#include "core/text/format.h"
#include "game/game.h"
#include "game/gametypes.h"
#include "game/role.h"
#include "game/text/colours.h"
#include "game/text/gametext.h"
#include "game/text/messages.h"
#include "hud/debug/dbginfo.h"
#include "hud/hud.h"
#include "hud/overlays/overlays.h"
#include "hud/overlays/radio.h"
#include "hud/overlays/tips.h"
#include "hud/serverscreen/serverscreen.h"
#include "input/console/prompt.h"
#include "input/input.h"
#include "menu/ingame.h"
#include "net/client/client.h"
#include "net/client/requests.h"
#include "net/client/talk/calls.h"
#include "net/messages/players.h"
#include "net/session/send.h"
#include "render/frame/screenshot.h"
#include "render/queue/queue.h"
#include "server/admin/advertise.h"
#include "server/admin/bans.h"
#include "server/checks/punts.h"
#include "server/rules/gameover.h"
#include "server/rules/missionscore.h"
#include "server/server.h"
#include "server/slots/slots.h"
#include "server/talk/talk.h"
#include "worldrender/particles/particles.h"
#include <algorithm>
#include <utility>

static void Toggle(bool& on) { on = !on; }

// One of the digit menus, the other one closes. Who watches has neither.
static void ToggleMenu(bool& menu, bool& other) {
    // For a spectator the result is false whatever it was before, so a menu still open from
    // playing closes as well.
    menu = !menu && !client_State.spectator;
    other = false;
}

static void Say(const char* key) { hud_AddChatMessage(text_GetGameString("Misc", key), -1, LOG_TICKS); }

// Escape: what lies on top goes first, then the menu comes.
static void Cancel() {
    if (prompt_IsOpen()) return prompt_Close();   // by a button of the mouse: it takes the keys itself
    // One press closes one panel, and the order of this list decides which. With the radio menu
    // and the briefing both open, the first press takes the radio menu and the second the
    // briefing.
    for (bool* panel :
         {&game_Session.emote_menu, &game_Session.radio_menu, &game_Session.quit_confirm, &game_Session.history_panel,
          &game_Session.kill_list, &game_Session.score_panel, &game_Session.info_pages, &game_Session.briefing})
        if (*panel) {
            *panel = false;
            return;
        }
    // These are numbers in which 0 means closed. The exchange closes the panel and tells in one
    // step whether it was open, so the loop stops at the first that was.
    for (int* panel : {&game_Session.key_help_page, &game_Session.objectives, &game_Options.map_view})
        if (std::exchange(*panel, 0)) return;
    if (mrclippy_IsShowing()) return mrclippy_Dismiss();
    // With the menu already up there is nothing left to do; going on would clear the controls and
    // open it a second time.
    if (mainmenu_IsInGameMenuUp()) return;
    inp_ClearControls();   // they stand still, where the game goes on under the menu
    mainmenu_OpenInGameMenu("game.mnu", "INGAME");
}

static void Leave(ExitReason reason) {
    snd_Play2D(snd_Named.pu_exit_confirm);
    // Only the reason is noted here; nothing is taken down yet.
    game_ExitReason = reason;
}

// The host's switches, which do nothing in a game for one player.
static void RunHostCommand(int command, int value) {
    // The refusal is silent, and command_Run reports the command as handled all the same. `value`
    // is a slot's number for the ban and the delay for ACTION_NETWORK_DELAY; the other commands
    // ignore it.
    if (!game_Role.host || !game_Role.network_game) return;
    switch (command) {
    case ACTION_LAST_GAME:
        // Flipped before the message is chosen, so the text names the new state.
        Toggle(server_State.last_game);
        Say(server_State.last_game ? "STRMISC_LASTGAME_ON" : "STRMISC_LASTGAME_OFF");
        break;
    case ACTION_PUNT_COUNTERS:
        server_ShowPuntCounters();
        break;
    case ACTION_BAN_PLAYER:
        server_BanSlot(server_GetSlot(value));
        break;
    case ACTION_LOCK_SERVER:
        Toggle(server_State.locked);
        Say(server_State.locked ? "STRMISC_LOCKED" : "STRMISC_UNLOCKED");
        // Comes after the flip, once the flag has its new value.
        server_PublishInfo();
        break;
    case ACTION_PLAYER_PANEL:
        server_TogglePlayerPanel();
        break;
    case ACTION_END_GAME:
        server_EndGameCommand();
        break;
    case ACTION_PUBLISH_PLAYERS:
        server_RepublishInfo();
        break;
    case ACTION_NETWORK_DELAY:
        server_SetNetworkDelay(value);
        break;
    }
}

static void TogglePause() {
    if (!game_Role.network_game) game_Flags ^= GAME_PAUSED;
}

// For authors and developers: "debug_switch N" in the console. Others in a match would be cheated.
static void TurnDebugSwitch(int number) {
    // Each row refers to the word that holds its bit, so switches from game_Flags and
    // game_DebugFlags can stand in one table. The row's place is the number to type, so a new row
    // belongs at the end if the old numbers are to stay.
    static constexpr struct {
        const char* name;
        uint32_t& flags;
        uint32_t bit;
    } SWITCHES[] = {{"player and script stand still", game_Flags, GAME_FROZEN},
                    {"computer soldiers ignore players", game_DebugFlags, DEBUG_IGNORE_PLAYERS},
                    {"collision view", game_DebugFlags, DEBUG_SHOW_COLLISION},
                    {"no scars", game_DebugFlags, DEBUG_NO_SCARS},
                    {"sight is traced through models", game_DebugFlags, DEBUG_TRACE_MODELS},
                    {"names of loaded samples", game_DebugFlags, DEBUG_PRINT_SAMPLES},
                    {"no lines of text on the display", game_Flags, GAME_NO_HUD_TEXT},
                    {"the player is the flag carrier", game_Flags, GAME_SINGLE_CARRIER}};
    // Numbers start at 1, and 0 or anything beyond the last row is ignored. 3 reaches row 2, the
    // collision view.
    if (game_Role.network_game || number < 1 || number > std::ssize(SWITCHES)) return;
    const auto& chosen = SWITCHES[number - 1];
    // Only this row's bit changes. The message is made afterwards and so shows the new state:
    // typing 3 twice prints "on" and then "off".
    chosen.flags ^= chosen.bit;
    hud_AddChatMessage(text_Format("%s: %s", chosen.name, chosen.flags & chosen.bit ? "on" : "off"), -1, LOG_TICKS);
}

static void TurnPage(int step) {
    // Paging up stops at page 1, since 0 would mean closed: 1 - 1 = 0 is raised to 1 again. A
    // closed help stays closed.
    if (game_Session.key_help_page) game_Session.key_help_page = std::max(game_Session.key_help_page + step, 1);
    // The tests are independent of each other, so when several panels are open one key press turns
    // them all.
    if (game_Session.info_pages || game_Session.briefing) overlay_PageStep(step);
    dbginfo_Scroll(step);
    if (game_Session.kill_list) overlay_TurnKillList(step);
}

// A tap of its key opens or closes the list; who holds it down only looks for as long. A typed command has no key.
static void SwitchKillList(int kind) {
    static constexpr int TAP_TICKS = 20;
    static struct {
        bool down = false;
        int opened = 0;   // tick
    } key;
    // Pressed at tick 100 and released at 110, the list stays as the press left it; released at
    // 130 it closes, as 30 ticks are no tap. The exchange runs only for a release and forgets the
    // press, so that it is answered once.
    if (kind == INPUT_RELEASED && std::exchange(key.down, false)) {
        if (game_TickCount - key.opened >= TAP_TICKS) game_Session.kill_list = false;
        return;
    }
    // Reached by a press, and by a release that no press came before, which then toggles by
    // itself. `down` stays false in that case, so no later release is measured against it.
    key = {kind != INPUT_RELEASED, game_TickCount};
    Toggle(game_Session.kill_list);
    overlay_TurnKillList(0);
}

// What lies over the picture.
static bool SwitchPanel(int command, int kind) {
    // The result says whether the command belongs here, not whether it did anything: the score
    // panel in a network game changes nothing and still gives true.
    switch (command) {
    case ACTION_RADIO:
        ToggleMenu(game_Session.radio_menu, game_Session.emote_menu);
        break;
    case ACTION_EMOTES:
        ToggleMenu(game_Session.emote_menu, game_Session.radio_menu);
        break;
    case ACTION_KILL_LIST:
        SwitchKillList(kind);
        break;
    case ACTION_HISTORY:
        Toggle(game_Session.history_panel);
        break;
    case ACTION_SCORE_PANEL:
        if (!game_Role.network_game) Toggle(game_Session.score_panel);
        break;
    case ACTION_INFO_PAGES:
        Toggle(game_Session.info_pages);
        overlay_PageStep(0);
        break;
    case ACTION_BRIEFING:
        Toggle(game_Session.briefing);
        overlay_PageStep(0);
        break;
    case ACTION_OBJECTIVES:
        // Flips between 0 and 255. Cancel sets it to 0, from where the next flip opens it again.
        if (gametype_IsCoop(game_Start.game_type)) game_Session.objectives ^= 255;   // no others have any
        break;
    case ACTION_KEY_HELP:
        // Opens at the first page, whichever was shown last.
        game_Session.key_help_page = game_Session.key_help_page ? 0 : 1;
        break;
    default:
        return false;
    }
    return true;
}

bool command_Run(int command, int value, int b, int c) {
    // The order matters: whatever the prompt or a panel takes does not reach the switch below. `b`
    // has two uses, the kind of key event for panels and a plain argument for the debug page.
    if (command_OpenPrompt(command) || SwitchPanel(command, /*kind=*/b)) return true;
    switch (command) {
    case ACTION_MENU:
        Cancel();
        break;
    case ACTION_LEAVE:
        Leave(EXIT_LEFT);
        break;
    case ACTION_GAME_ENDED:
        Leave(EXIT_GAME_OVER);
        break;
    case ACTION_ASK_TO_LEAVE:
        Toggle(game_Session.quit_confirm);
        break;
    case ACTION_RESPAWN:
        client_SendRespawn(/*insertionPoint=*/value);
        break;
    case ACTION_PAUSE:
        TogglePause();
        break;

    case ACTION_SCREENSHOT:
        loop_AskScreenshot();
        break;
    case ACTION_FILM:
        loop_ToggleFilm();
        break;

    case ACTION_PAGE_UP:
        TurnPage(-1);
        break;
    case ACTION_PAGE_DOWN:
        TurnPage(1);
        break;
    case ACTION_DEBUG_PAGE:
        dbginfo_ShowPage(value, b, c);
        break;
    case ACTION_DEBUG_SWITCH:
        TurnDebugSwitch(value);
        break;
    case ACTION_TEXT_SCREEN:
        Toggle(game_Session.text_screen);
        break;
    case ACTION_CINE_EDITOR:
        cineed_ToggleEditor();
        break;
    case ACTION_FRAME_RATE:
        game_Session.display_flags ^= DISPLAY_FRAME_RATE;
        break;

    case ACTION_FRIENDLY_TAGS:
        // Goes through 0, 1, 2, 3 and back to 0.
        game_Options.friendly_tags = (game_Options.friendly_tags + 1) % 4;
        break;
    case ACTION_TEXT_COLOUR:
        // Wraps at the table's own size, so the index stays within it when colours are added or
        // removed.
        game_Session.text_colour = (game_Session.text_colour + 1) % static_cast<int>(std::size(COLOUR_HUD_TEXTS));
        break;
    case ACTION_VERBOSE:
        Toggle(game_Session.verbose);
        Say(game_Session.verbose ? "STRMISC_VERBOSE_ON" : "STRMISC_VERBOSE_OFF");
        break;
    case ACTION_COMMAND_MAP:
        // The same command closes the map when it is up.
        if (mainmenu_IsInGameMenu("CMAP"))
            mainmenu_RequestCloseInGameMenu();
        else if (game_Role.client)   // who only serves has nobody on it
            mainmenu_OpenInGameMenu("cmap.mnu", "CMAP");
        break;

    // RunHostCommand has a switch of its own, so a new host command must be entered in both.
    // Missing here, it would come back as unknown; missing there, it would be accepted and do
    // nothing.
    case ACTION_LAST_GAME:
    case ACTION_PUNT_COUNTERS:
    case ACTION_BAN_PLAYER:
    case ACTION_LOCK_SERVER:
    case ACTION_PLAYER_PANEL:
    case ACTION_END_GAME:
    case ACTION_NETWORK_DELAY:
    case ACTION_PUBLISH_PLAYERS:
        RunHostCommand(command, value);
        break;
    case ACTION_CHASE_VIEW:
        Toggle(game_Session.outside_view);
        break;
    case ACTION_SHOW_PARTICLES:
        ptl_ToggleVisible();
        break;
    case ACTION_SKINNED_PATH:
        RenderQueue::StepPaths();
        break;

    case ACTION_SPECTATOR_MODE:
        // Without permission nothing happens, but the command counts as known.
        if (spectator_State.allowed) spectator_CycleMode(1);
        break;
    case ACTION_SPECTATOR_NEXT:
    case ACTION_SPECTATOR_PREVIOUS:
        // Both directions share one call, with 1 for the next and -1 for the previous.
        if (spectator_State.allowed) spectator_ShowNext(command == ACTION_SPECTATOR_NEXT ? 1 : -1);
        break;
    case ACTION_CAMERA_LEFT:
    case ACTION_CAMERA_RIGHT:
    case ACTION_CAMERA_UP:
    case ACTION_CAMERA_DOWN:
    case ACTION_CAMERA_FORWARD:
    case ACTION_CAMERA_BACK:
        // The command itself is handed on, and it carries the direction.
        spectator_MoveCamera(command);
        break;

    case ACTION_NEXT_WAYPOINT:
        // Goals can be changed only while the waypoints are shown.
        if (hud_GetWaypointsShown()) player_CycleGoal(1);
        break;
    case ACTION_MEDIC:
        client_CallMedic();
        break;
    case ACTION_GIVE_UP:   // who is stuck somewhere; alone they load a saved game
        if (game_Role.network_game) net_SendToServer(SuicideRequest{});
        break;
    case ACTION_SYSTEM_A:
        net_SendToServer(SystemRequestA{{value}});
        break;
    case ACTION_SYSTEM_B:
        net_SendToServer(SystemRequestB{{value}});
        break;

    default:
        // Reached only by commands that neither the prompt, the panels nor this switch know.
        return false;
    }
    return true;
}
