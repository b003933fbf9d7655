// INGAME: what Escape opens over a mission, with the options that may change in one. A game without a network stands
// still while it is up.
#include "audio/mission.h"
#include "core/input/keyboard.h"
#include "game/game.h"
#include "game/role.h"
#include "game/settings/profile.h"
#include "gfx/ghw/device/device.h"
#include "hud/overlays/tips.h"
#include "hud/toolkit/textures.h"
#include "input/input.h"
#include "input/recording.h"
#include "menu/cache/caches.h"
#include "menu/ingame.h"
#include "menu/screens/options/options.h"
#include "menu/widgets/buttons/radio.h"
#include "net/client/admission.h"

static constexpr ScreenWindows INGAME{"INGAME"};

static bool abortAsked = false;

// A playback opens no menus: it learns from the recording when the world stood still.
static void SetPaused(bool paused) {
    if (game_Role.network_game || paused == ((game_Flags & GAME_PAUSED) != 0)) return;
    game_Flags ^= GAME_PAUSED;
    if (game_ExitReason != EXIT_NONE) return;
    if (!paused) rec_WriteAction({ACTION_MENU, game_TickCount});   // clears the controls there, as closing does here
    rec_WriteAction({ACTION_PAUSE, game_TickCount});
}

static void OnRestart(MenuEvent, const WindowEvent&, int) {
    if (game_Role.network_game) return;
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

// ---- Options ----

static void ShowOptions(bool shown) {
    INGAME.Show("OPTIONS_WRAPPER", shown);
    INGAME.Show("MAIN_WRAPPER", !shown);
}

static void OnCancelOptions(MenuEvent, const WindowEvent&, int) {
    options_Restore();
    options_RefreshPage(INGAME);
    ShowOptions(false);
}

// The mission runs on copies of what is stored.
static void ApplyToMission() {
    game_Video.object_polydetail = cfg_Settings.object_polydetail;
    game_Video.particle_density = cfg_Settings.particle_density;
    profile_ApplyOptions();
    client_SendClientSetting();
    if (Ghw::GetDevice()) hud_ReloadCrosshair();
}

static void OnAcceptOptions(MenuEvent, const WindowEvent&, int) {
    options_Store();
    ApplyToMission();
    options_SaveAndLeave();
}

void ingame_LeaveOptions() {
    ShowOptions(false);
    mainmenu_RequestCloseInGameMenu();
    SetPaused(false);
}

// ---- The screen ----

void ingame_Setup() {
    INGAME.On("RESTART", HEAR_PRESS, OnRestart);
    INGAME.On("ABORT", HEAR_PRESS, OnAbort);
    INGAME.On("CONFIRM_YES", HEAR_PRESS, OnConfirm);
    INGAME.On("HIDDEN_BACK", HEAR_PRESS, OnBack);
    options_SetUpPage(INGAME);
    INGAME.On("OPT_ACCEPT", HEAR_PRESS, OnAcceptOptions);
    INGAME.On("OPT_CANCEL", HEAR_PRESS, OnCancelOptions);
    abortAsked = false;
}

// Of what can be done, and this menu has no button for. An empty key: nothing.
static void ShowHelp(const char* window, const char* key) {
    INGAME.SetText(window, *key ? mrclippy_ExpandText(mnu_LookupString("menutxt.bin", key)) : "");
}

void ingame_Refresh() {
    INGAME.Hide("CONFIRM");   // the last mission may have ended while it asked
    ShowOptions(false);
    if (auto* video = INGAME.Find<_RadioWnd>("RADIO_TAB_VIDEO")) video->SetChecked(true);
    options_RefreshPage(INGAME);
    INGAME.Enable("RESTART", !game_Role.network_game);
    INGAME.SetTextByKey("INGAME_TITLE", !game_Role.network_game     ? "PAUSED"
                                        : game_Session.disconnected ? "GAME_IS_LOST"
                                                                    : "GAME_GOES_ON");
    INGAME.SetTextByKey("ABORT", game_Role.network_game ? "LEAVE_GAME" : "ABORT");
    ShowHelp("GAME_HELP", game_Role.network_game ? "GAME_HELP" : "GAME_HELP_ALONE");
    ShowHelp("GAME_HELP_HOST", game_Role.network_game && game_Role.host ? "GAME_HELP_HOST" : "");
    mainmenu_WordLeaving(INGAME);
    if (game_Role.network_game) return;
    SetPaused(true);
    key_FlushEvents();
    snd_StopAll();
}

void ingame_Deactivate() { SetPaused(false); }

static bool IsKeyOf(int command, uint32_t event) {
    const InputAction& action = inp_GetAction(command);
    for (int i = 0; i < 2; ++i)
        if (action.key[i] && key_Code(event) == action.key[i] &&
            (!action.modifier[i] || key_IsDown(action.modifier[i])))
            return true;
    return false;
}

// The keys that save and load do so from here, too: the menu gives way to their question.
void ingame_Tick() {
    if (game_Role.network_game || !mainmenu_IsInGameMenu("INGAME") || !INGAME.IsVisible("MAIN_WRAPPER")) return;
    while (uint32_t event = key_GetEvent())
        for (int command : {ACTION_SAVE, ACTION_LOAD}) {
            if (!IsKeyOf(command, event)) continue;
            mainmenu_CloseInGameMenu();
            inp_ExecuteCommand(command);
            return;
        }
}
