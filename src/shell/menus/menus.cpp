#include "shell/menus/menus.h"
#include "core/log/log.h"
#include "core/system/system.h"
#include "game/game.h"
#include "game/settings/profile.h"
#include "game/settings/switches.h"
#include "game/text/gametext.h"
#include "gfx/ghw/device/device.h"
#include "render/manager/manager.h"
#include "render/manager/modules.h"
#include "shell/loop/gameloop.h"

static constexpr const char* STARTER_MISSION = "island.bms";

static int MainMenuTick() {
    sys_PumpMessages();
    if (state_IsNextQueued() || sys_CloseAsked()) return 1;
    // PENDING: the menu engine. Without it the starter mission begins at once, and who leaves it leaves the program.
    if (game_ExitReason != EXIT_NONE) {
        state_SetNext(nullptr);
        return 1;
    }
    game_Start.missionFile = STARTER_MISSION;
    profile_ApplySessionOptions();
    game_ResetForNewGame();
    state_SetNext(&loop_State);
    return 1;
}

static void EnterMainMenu() {
    if (!Ghw::GetDevice()) return;
    Ghw::SetResetCallbacks(gfxmgr_PreResetMenu, gfxmgr_PostResetMenu);
    gfx_Manager.GetRecommendedOptions(&cfg_RecommendedVideo);
}
ProgramState menus_MainMenu = {"MainMenu", EnterMainMenu, MainMenuTick};

static int PreMenuTick() {
    sys_PumpMessages();
    // PENDING: hosting and the join sequence. Nothing queues this state until then.
    state_SetNext(&menus_MainMenu);
    return 1;
}
ProgramState menus_PreMenu = {"PreMenu", nullptr, PreMenuTick};

static int PostMenuTick() {
    sys_PumpMessages();
    if (game_ExitReason == EXIT_PLAYBACK_ENDED) main_Switches.playback.clear();
    // PENDING: a page that says why, and a host's next mission by server_MissionCycleNext
    const char* why = text_GetGameString("ExitReasons", text_Format("REASON%02i", game_ExitReason));
    if (*why) log_Info("%s", why);
    state_SetNext(&menus_MainMenu);
    return 1;
}
ProgramState menus_PostMenu = {"Post Menu", nullptr, PostMenuTick};

void bink_ShowMenuVideo(int) {}   // PENDING: menu videos
void bink_HideMenuVideo(int) {}
