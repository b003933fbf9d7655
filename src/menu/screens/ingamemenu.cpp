// INGAME: what Escape opens over a mission. A game without a network stands still while it is up.
// PENDING: the options in OPTIONS_WRAPPER
#include "audio/mission/mission.h"
#include "core/input/keyboard.h"
#include "game/game.h"
#include "game/input/input.h"
#include "game/input/recording.h"
#include "menu/ingame.h"
#include "menu/screens/screens.h"
#include "world/objects/rules.h"

static constexpr ScreenWindows INGAME{"INGAME"};

static bool abortAsked = false;

// A playback opens no menus: it learns from the recording when the world stood still.
static void SetPaused(bool paused) {
    if (game_Rules.network_game || paused == game_IsPaused()) return;
    game_Flags ^= GAME_PAUSED;
    if (game_ExitReason != EXIT_NONE) return;
    if (!paused) rec_WriteAction({ACTION_MENU, game_TickCount});   // clears the controls there, as closing does here
    rec_WriteAction({ACTION_PAUSE, game_TickCount});
}

static void OnRestart(MenuEvent, const WindowEvent&, int) {
    if (game_Rules.network_game) return;
    mainmenu_RequestCloseInGameMenu();
    inp_ExecuteCommand(ACTION_RESPAWN);
    SetPaused(false);
    game_ExitReason = EXIT_RESTART;
}

static void OnAbort(MenuEvent, const WindowEvent&, int) { abortAsked = true; }

static void OnConfirm(MenuEvent, const WindowEvent&, int) {
    if (!abortAsked) return;
    mainmenu_RequestCloseInGameMenu();
    inp_ExecuteCommand(ACTION_LEAVE);
}

static void OnBack(MenuEvent, const WindowEvent&, int) {
    mainmenu_RequestCloseInGameMenu();
    SetPaused(false);
}

void ingame_Setup() {
    INGAME.On("RESTART", HEAR_PRESS, OnRestart);
    INGAME.On("ABORT", HEAR_PRESS, OnAbort);
    INGAME.On("CONFIRM_YES", HEAR_PRESS, OnConfirm);
    INGAME.On("HIDDEN_BACK", HEAR_PRESS, OnBack);
    abortAsked = false;
}

void ingame_Refresh() {
    INGAME.Show("CONFIRM", false);   // the last mission may have ended while it asked
    INGAME.Show("OPTIONS_WRAPPER", false);
    INGAME.Show("MAIN_WRAPPER", true);
    INGAME.Enable("RESTART", !game_Rules.network_game);
    if (game_Rules.network_game) return;
    SetPaused(true);
    key_FlushEvents();
    snd_StopAll();
}

void ingame_Deactivate() { SetPaused(false); }
