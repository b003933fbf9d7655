// What happens between the window's opening and its closing.
#include "audio/game/profiles.h"
#include "audio/mission.h"
#include "audio/music/music.h"
#include "audio/output.h"
#include "combat/rules/score/scoretable.h"
#include "combat/weapons/classes/charattr.h"
#include "core/files/pff.h"
#include "core/input/joystick.h"
#include "core/log/log.h"
#include "core/math/fixed.h"
#include "core/memory.h"
#include "core/text/format.h"
#include "game/actions/actions.h"
#include "game/game.h"
#include "game/settings/expansions.h"
#include "game/settings/profile.h"
#include "game/settings/switches.h"
#include "game/state.h"
#include "game/text/gametext.h"
#include "lobby/client.h"
#include "lobby/errors.h"
#include "lobby/gate.h"
#include "lobby/hosting.h"
#include "lobby/lobby.h"
#include "menu/errors.h"
#include "menu/frontend.h"
#include "missions/missiontable.h"
#include "net/client/client.h"
#include "net/session/joining/errors.h"
#include "net/session/joining/lan.h"
#include "net/session/manager.h"
#include "net/session/session.h"
#include "platform/files/diskfile.h"
#include "platform/gpu/gpu.h"
#include "render/manager/manager.h"
#include "server/admin/bans.h"
#include "server/admin/console/console.h"
#include "server/admin/wordfilter.h"
#include "server/cycle.h"
#include "server/rules/teams.h"
#include "server/server.h"
#include "server/stats/serverlog.h"
#include "shell/loop/gameloop.h"
#include "shell/menus/menus.h"
#include "shell/start/graphics.h"
#include "shell/start/startup.h"
#include "world/objects/avatars.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/items/itemfile.h"
#include "worldrender/particles/particles.h"
#include <cstdlib>

// These two have what comes out of the archives, except what missions load.
static void LoadTextsAndProfiles() {
    if (!exp_OpenArchives())
        main_FatalError("tarnwatch.pff is missing or damaged. It belongs into the folder that the program starts in.");
    server_LoadWordFilter();
    if (!text_LoadTables()) main_FatalError("The program's texts are missing: gametext.bin");
    server_LoadTeamNames();
    inp_ResetActions();
    avatar_Table.Load("Avatars.def");
    profile_Load();
}

static void LoadDefinitions() {
    snd_InitProfiles();
    snd_LoadProfiles("SndProf.def");
    if (!itm_LoadFile("items.def")) main_FatalError("The program's items are missing: items.def");
    itm_LoadAddOns();
    mlist_Scan();
}

// Every step relies on those before it.
static void main_Init(bool firstStart) {
    math_Init();
    joy_Select(main_Switches.serveOnly ? -1 : 0);
    if (net_Init() != 0) main_FatalError("The network layer cannot be started.");
    net_Manager.country_code = main_ReadCountryCode();
    server_Start();
    client_InitGameOverStats();
    LoadTextsAndProfiles();
    // A server and a test run without a window.
    if (gpu_Window() && !main_OpenGraphics(firstStart)) {
        main_CloseInHaste();
        std::exit(EXIT_FAILURE);
    }
    if (gpu_Window() && !main_Switches.serveOnly) aud_Restart({cfg_Settings.audio_channels, cfg_Settings.audio_rate});
    QZUClientManager::LoadGateTag();
    LoadDefinitions();
}

void main_ReloadData() {
    text_FreeTables();
    snd_UnloadBanks();
    itm_Reset();
    LoadTextsAndProfiles();
    LoadDefinitions();
    charattr_Load();
    score_Reload();
    gfx_Manager.ReloadEffects();
}

static void main_ExitCleanup() {
    admin_Console.Shutdown();
    mainmenu_DestroyFrontEnd();
    Music_Stop();
    aud_Shutdown();
    snd_UnloadBanks();
    snd_FreeProfiles();
    ptl_Shutdown();
    ffb_Reset();
    main_CloseGraphics();
    net_Shutdown();
    server_SaveIpBans();
    banlist_FreeAll();
    charattr_Free();
    score_Free();
    text_FreeTables();
    pff_CloseAll();
}

// After the host file, which may name its port.
static void main_OpenConsole() {
    admin_Console.LoadConfig("admin.cfg");
    if (cfg_Settings.remote_admin_port) admin_Console.Listen(cfg_Settings.remote_admin_port);
}

void main_OpenModules() {
    mem_Init();
    game_ResetForNewGame();
    bool firstStart = !cfg_LoadGameCfg();
    // "game.cfg" holds which screen was the last, the LAN's or the online service's. Who names a game on the command
    // line means the network, unless their host file says otherwise.
    if (main_Switches.join || !main_HostFile.missions.empty())
        cfg_SetValue("networkconnecttype", std::to_string(NET_LAN), CfgLife::THIS_RUN);
    if (!main_HostFile.missions.empty()) host_ApplyFile(main_HostFile);
    if (main_Switches.serveOnly) cfg_SetValue("dedicated", "1", CfgLife::THIS_RUN);
    state_SetServerPace(main_Switches.serveOnly);
    if (main_Switches.serveOnly) server_EnableLog(true);   // a player beside a server leaves its log alone
    score_Create();
    dcb_CreatePools();
    main_Init(firstStart);
    charattr_Load();
    main_OpenConsole();
}

static bool FailOnline(const std::string& why) {
    log_Problem("The game cannot be hosted online: %s", why.c_str());
    QZUClientManager::Stop();
    return false;
}

// With "networkconnecttype 1". The lobby lists the game before it begins.
static bool main_AnnounceOnline() {
    net_SetGameType(NET_ONLINE);
    net_SetRole(cfg_Settings.dedicated ? ROLE_SERVER : ROLE_HOST);
    if (net_SetSocketMode(SOCKET_HOST) != 0) return FailOnline("no port is free");
    const QZUClientGateManager& gate = lobby_GateManager;
    if (QZUClientManager::RunGateQuery() != 0 || !QZUClientManager::HasGateInfo())
        return FailOnline(text_Format("no online service answers at %s:%d", gate.host.c_str(), gate.port));
    if (int code = QZUClientManager::ConnectAndJoin())
        return FailOnline(text_Format("its lobby does not let this program in [%d]", code));
    if (!lobby_Gate.has_udp_lobby) return true;
    QZUClientManager::BuildHostSetup();
    bool answered =
        QZUClientManager::RequestHost(/*currentlyHosting=*/false) == 0 && QZUClientManager::WaitForHostResult() == 0;
    if (lobby_IsHosting()) return true;
    return FailOnline(answered ? QZUClientManager::MsgCodeName(lobby_Client.verdict.code)
                               : "its lobby does not answer");
}

// The host file's missions become the cycle, which begins with the first one. False: the log says why, and so do the
// menus.
static bool main_HostFromFile() {
    server_MissionCycleReset();
    for (const std::string& name : main_HostFile.missions) {
        if (server_MissionCycleAdd(mlist_Find(name))) continue;
        log_Problem("There is no mission %s to host", text_Printable(name).c_str());
        menus_TellWhy(main_ExpandPlaceholders(text_GetGameString("Hosting", "NOMISSION"), text_Printable(name)),
                      "HOST_FAILED");
        return false;
    }
    bool online = cfg_Settings.networkconnecttype == NET_ONLINE;
    bool listed = !online || main_AnnounceOnline();
    bool starts = listed && server_PlayFirstMission() &&
                  (online ? net_StartOnlineHost(cfg_Settings.mpmaxplayers) : net_StartLanHost());
    if (!starts)
        menus_TellWhy(listed ? net_GetStartErrorText() : text_GetGameString("Hosting", "UNLISTED"), "HOST_FAILED");
    return starts;
}

void main_CloseModules() {
    main_ExitCleanup();
    disk_Delete("activesrvr.txt");
    dcb_FreePools();
    mem_Shutdown();
}

static bool HasMenus() { return gpu_Window() && !main_Switches.serveOnly; }

// The menus over a mission are the front end's. Its first screen ends any session, so this comes before hosting.
static void main_PrepareMenus() {
    if (HasMenus() && mainmenu_OpenFrontEnd()) mainmenu_LeaveFrontEnd();
}

// What waited for the player's name
static void main_JoinNamed() { mainmenu_Wish = WISH_JOIN; }
static void main_HostNamed() {
    if (main_HostFromFile()) mainmenu_Wish = WISH_PLAY;
}

// Friends must tell each other apart. The online service knows its players.
static bool main_NeedsName(bool hosts) {
    bool plays = hosts ? !cfg_Settings.dedicated && cfg_Settings.networkconnecttype == NET_LAN : main_Switches.join;
    return plays && HasMenus() && profile_Current() && profile_Current()->noName;
}

int main_Run() {
    main_OpenModules();
    // Who names a game on the command line sees nothing before it.
    bool hosts = !main_HostFile.missions.empty();
    hosts || main_Switches.join ? main_PrepareMenus() : menus_PlayIntro();
    net_JoinTarget = {.address = main_Switches.joinAddress, .password = main_Switches.joinPassword};
    ProgramState* first = &menus_MainMenu;
    if (main_NeedsName(hosts))
        menus_AskName(hosts ? main_HostNamed : main_JoinNamed);
    else if (hosts)
        first = main_HostFromFile() ? &loop_State : HasMenus() ? &menus_MainMenu : nullptr;
    else if (main_Switches.join)
        first = &menus_PreMenu;
    if (first) state_Run(first);
    profile_Save();
    cfg_SaveGameCfg();
    main_CloseModules();
    bool failed = !first || (main_Switches.serveOnly && game_ExitReason == EXIT_LOAD_FAILED);
    return failed ? EXIT_FAILURE : EXIT_SUCCESS;
}
