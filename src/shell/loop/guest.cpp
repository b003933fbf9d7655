#include "shell/loop/guest.h"
#include "core/log/log.h"
#include "game/game.h"
#include "net/client/joining/joining.h"
#include "render/manager/manager.h"
#include "shell/loop/gameloop.h"
#include "shell/menus/menus.h"

enum FailedStep { STEP_SETUP = 1, STEP_WORLD = 3 };   // as the log counts them; one more when they leave for good

static bool GoesOn(StartResult result, FailedStep step) {
    if (result == START_GOES_ON) return true;
    bool again = result == START_GAME_OVER;   // the next mission is about to begin
    log_Problem("Mission loading aborted %d", again ? step : step + 1);
    if (!again && !game_ExitReason) game_ExitReason = EXIT_LEFT;
    gfx_Manager.FreeLoadingImage();
    state_SetNext(again ? &loop_State : &menus_PostMenu);
    return false;
}

bool guest_AskForMission() {
    game_ExitReason = EXIT_NONE;   // the last mission's
    return GoesOn(client_DownloadMissionInfo(), STEP_SETUP) && GoesOn(client_SendBackToSetup(), STEP_SETUP);
}

bool guest_AskForWorld() { return GoesOn(client_SendWorldStateRequest(), STEP_WORLD); }
