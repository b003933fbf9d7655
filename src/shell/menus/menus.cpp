#include "shell/menus/menus.h"
#include "core/log/log.h"
#include "core/system.h"
#include "core/text/format.h"
#include "game/game.h"
#include "game/role.h"
#include "game/settings/switches.h"
#include "game/text/gametext.h"
#include "gfx/ghw/device/device.h"
#include "input/recording.h"
#include "lobby/client.h"
#include "menu/errors.h"
#include "menu/frontend.h"
#include "menu/screens/options/options.h"
#include "menu/screens/screens.h"
#include "missions/load/errors.h"
#include "missions/missiontable.h"
#include "net/session/joining/errors.h"
#include "net/session/manager.h"
#include "net/session/session.h"
#include "platform/gpu/gpu.h"
#include "render/manager/manager.h"
#include "render/manager/modules.h"
#include "server/admin/console/console.h"
#include "server/cycle.h"
#include "shell/loop/gameloop.h"
#include "shell/start/startup.h"
#include <utility>

// For the player to read, once the menus are back
static struct {
    std::string why;
    const char* heading;
} notice;

void menus_TellWhy(const std::string& why, const char* heading) { notice = {why, heading}; }

// ---- "MainMenu" ----

static bool introIsDue = false;
static void (*afterName)() = nullptr;
void menus_PlayIntro() { introIsDue = true; }
void menus_AskName(void (*then)()) { afterName = then; }

// A full screen halves its rate by itself (main_OpenGraphics); a window has to wait. The front end and a server have
// nothing new to show between two ticks.
static void LockFrameRate(bool inFrontEnd) {
    constexpr int HALF_RATE = 30, TICK_RATE = 63;   // frames a second
    if (main_Switches.force30 && main_Switches.windowed) return state_LockFrameRate(HALF_RATE);
    state_LockFrameRate(inFrontEnd || main_Switches.serveOnly ? TICK_RATE : 0);
}

// The recording names its mission.
static void StartPlayback() {
    rec_ReadHeader(main_Switches.playback);
    bool readable = rec_IsPlaying();
    rec_Close();
    int index = mlist_Find(game_Start.mission_file);
    game_Start.loose_file = index >= 0 && mission_Table[index].loose;
    if (readable && net_StartSinglePlayer())
        mainmenu_Wish = WISH_PLAY;
    else
        main_Switches.playback.clear();
}

static void ShowNotice() {
    if (!notice.why.empty()) postscr_Show(std::exchange(notice.why, {}), notice.heading);
}

static void OpenMenus() {
    if (!mainmenu_OpenFrontEnd()) main_FatalError("The program's menus are missing or damaged: main.mnu");
    ShowNotice();
    if (!main_Switches.playback.empty()) StartPlayback();
    if (afterName) lanscr_AskName(std::exchange(afterName, nullptr));
}

static void mainmenu_Enter() {
    if (Ghw::GetDevice()) {
        Ghw::SetResetCallbacks(gfxmgr_PreResetMenu, gfxmgr_PostResetMenu);
        gfx_Manager.GetRecommendedOptions(&cfg_RecommendedVideo);
    }
    LockFrameRate(/*inFrontEnd=*/true);
    bool watches = main_Switches.playback.empty() && !main_Switches.serveOnly;
    if (!std::exchange(introIsDue, false) || !watches || !intro_Begin()) OpenMenus();
}

// The front end begins anew, with the pages, texts and missions of the expansion that was chosen.
static void mainmenu_ReloadAll() {
    menumusic_Stop();
    QZUClientManager::Stop();   // what the lobby has told the menus comes only with a new connection
    mnu_Menu->SaveCookieFile(COOKIE_FILE);
    mainmenu_DestroyFrontEnd();
    main_ReloadData();
    OpenMenus();
}

static int mainmenu_Tick() {
    sys_PumpMessages();
    if (state_IsNextQueued() || sys_CloseAsked()) return 1;
    if (!mnu_Menu) {   // the intro comes before there are menus
        if (intro_IsPlaying()) return 0;
        intro_End();
        OpenMenus();
    }
    admin_Console.Poll();
    QZUClientManager::Pump();
    qzscr_Tick();
    mnu_Menu->Update();
    ShowNotice();   // what they were asked for a name for may have failed
    options_QueryResolution();
    playerinfo_TickPreview();
    if (options_Mode == OPTIONS_IDLE && std::exchange(mainmenu_ExpansionChanged, false)) mainmenu_ReloadAll();
    if (mainmenu_Wish == WISH_NONE) return 0;
    state_SetNext(mainmenu_Wish == WISH_PLAY ? &loop_State : mainmenu_Wish == WISH_JOIN ? &menus_PreMenu : nullptr);
    return 1;
}

static void mainmenu_Draw() { mnu_Menu ? mainmenu_DrawFrontEnd() : intro_Draw(); }

static void mainmenu_Leave() {
    if (mnu_Menu)
        mainmenu_LeaveFrontEnd();
    else
        intro_End();
    LockFrameRate(/*inFrontEnd=*/false);
}

ProgramState menus_MainMenu = {"MainMenu", mainmenu_Enter, mainmenu_Tick, mainmenu_Draw, mainmenu_Leave};

// ---- "Post Menu" ----

static const char* ReasonText(int reason) {
    return text_GetGameString("ExitReasons", text_Format("REASON%02i", reason));
}

// Nothing for one who has left by themselves.
static std::string DescribeExit() {
    bool lost = !game_Role.host && net_Manager.last_disconnect.valid;   // the server's own reason, or the line's
    std::string why = lost ? net_GetLastErrorText() : ReasonText(game_ExitReason);
    bool disconnected = game_ExitReason >= EXIT_DISCONNECTED && game_ExitReason < EXIT_LOAD_FAILED;
    if (why.empty() && disconnected) why = ReasonText(EXIT_DISCONNECTED);
    if (!why.empty()) log_Info("%s", why.c_str());
    if (game_ExitReason == EXIT_LOAD_FAILED)
        for (const MissionError& error : main_MissionErrors())
            why += text_Format("\n%s: %s", error.module.c_str(), text_Printable(error.item).c_str());
    return why;
}

static int postmenu_Tick() {
    sys_PumpMessages();
    main_Switches.playback.clear();   // it is played once, however it has ended
    bool failed = game_ExitReason == EXIT_LOAD_FAILED;
    bool hostGoesOn = game_Role.host && game_Role.network_game && (failed || game_ExitReason == EXIT_GAME_OVER);
    if (hostGoesOn && failed) server_DropCurrentMission();
    if (hostGoesOn && server_PlayNextMission()) {
        state_SetNext(&loop_State);
        return 1;
    }
    menus_TellWhy(DescribeExit(), "MISSION_OVER");
    net_LeaveGame(game_ExitReason);
    bool ends = main_Switches.serveOnly && !gpu_Window();   // nobody could use the menus
    state_SetNext(ends ? nullptr : &menus_MainMenu);
    return 1;
}
ProgramState menus_PostMenu = {"Post Menu", nullptr, postmenu_Tick};
