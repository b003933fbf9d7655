#include "shell/menus/menus.h"
#include "core/log/log.h"
#include "core/system/system.h"
#include "game/game.h"
#include "game/settings/switches.h"
#include "game/text/gametext.h"
#include "gfx/ghw/device/device.h"
#include "net/session/session.h"
#include "render/manager/manager.h"
#include "render/manager/modules.h"
#include "shell/loop/gameloop.h"
#include "shell/missions/missiontable.h"
#include <algorithm>

static constexpr const char* STARTER_MISSION = "island.bms";

static bool hostingFailed = false;

// An author's own mission beside the program comes before the starter mission.
static void ChooseMission() {
    auto own = std::ranges::find_if(mission_Table, &MissionEntry::loose);
    game_Start.looseFile = own != mission_Table.end();
    game_Start.missionFile = game_Start.looseFile ? own->fileName : STARTER_MISSION;
}

static int MainMenuTick() {
    sys_PumpMessages();
    if (state_IsNextQueued() || sys_CloseAsked()) return 1;
    // PENDING: the menu engine. Without it a mission begins at once, and who leaves it leaves the program.
    if (game_ExitReason != EXIT_NONE) {
        state_SetNext(nullptr);
        return 1;
    }
    if (hostingFailed) return 0;   // it has said why
    ChooseMission();
    hostingFailed = !net_StartSinglePlayer();
    if (hostingFailed) return 0;
    state_SetNext(&loop_State);
    return 1;
}

static void EnterMainMenu() {
    hostingFailed = false;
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
    net_LeaveGame(game_ExitReason);
    state_SetNext(&menus_MainMenu);
    return 1;
}
ProgramState menus_PostMenu = {"Post Menu", nullptr, PostMenuTick};

void bink_ShowMenuVideo(int) {}   // PENDING: menu videos
void bink_HideMenuVideo(int) {}
