#include "shell/menus/menus.h"
#include "combat/weapons/classes/charattr.h"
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
#include "shell/missions/missiontable.h"
#include <algorithm>

static constexpr const char* STARTER_MISSION = "island.bms";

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
    ChooseMission();
    profile_ApplySessionOptions();
    game_ResetForNewGame();
    charattr_ApplyProfileSwitches();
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
