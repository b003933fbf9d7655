// Starts a mission: the steps from the loading screen to the first tick, in their order.
#include "audio/game/profiles.h"
#include "audio/mission.h"
#include "cine/cine.h"
#include "cine/editor/editor.h"
#include "combat/player/player.h"
#include "combat/rounds/rounds.h"
#include "combat/rules/score/gameinfo.h"
#include "combat/weapons/availability.h"
#include "combat/weapons/defs/weapondef.h"
#include "combat/weapons/powerups/powerup.h"
#include "combat/weapons/slots/soldiers.h"
#include "core/bytes/scramble.h"
#include "core/files/files.h"
#include "core/log/log.h"
#include "core/math/random.h"
#include "core/text/format.h"
#include "game/game.h"
#include "game/role.h"
#include "game/settings/profile.h"
#include "game/settings/switches.h"
#include "game/text/gametext.h"
#include "game/text/messages.h"
#include "gfx/image/image.h"
#include "hud/hud.h"
#include "hud/overlays/overlays.h"
#include "hud/overlays/tips.h"
#include "input/input.h"
#include "input/recording.h"
#include "menu/ingame.h"
#include "menu/screens/screens.h"
#include "missions/events.h"
#include "missions/events/airlift.h"
#include "missions/history.h"
#include "missions/load/errors.h"
#include "missions/save/save.h"
#include "missions/wac/wac.h"
#include "net/client/client.h"
#include "net/client/joining/joining.h"
#include "net/session/session.h"
#include "render/manager/manager.h"
#include "render/models/graphics.h"
#include "render/optics/optics.h"
#include "render/visible/portals.h"
#include "render/visible/sets.h"
#include "server/rules/places/takeover.h"
#include "server/rules/spawn/spawnmarkers.h"
#include "server/rules/spawn/spawnqueues.h"
#include "server/senders.h"
#include "server/server.h"
#include "server/setup/setup.h"
#include "server/stats/records.h"
#include "shell/loop/gameloop.h"
#include "shell/loop/guest.h"
#include "shell/loop/missionload.h"
#include "shell/loop/missionsky.h"
#include "shell/menus/menus.h"
#include "shell/start/graphics.h"
#include "vehicles/ai/effects.h"
#include "world/env/daytime.h"
#include "world/objects/items/itemdef.h"
#include "world/sim/soldier/person.h"
#include "worldrender/effects/marks/marks.h"
#include "worldrender/effects/rotorwash/rotorwash.h"
#include "worldrender/effects/trails/trails.h"
#include "worldrender/effects/weather/weather.h"
#include "worldrender/env/sky/celestial.h"
#include "worldrender/particles/particles.h"
#include "worldrender/terrain/draw/frame.h"
#include <algorithm>

static constexpr int BLACK_FRAMES = 3;

// What the last mission left behind.
static void ResetSession(int restart) {
    int reason = game_ExitReason;   // the scripts' loader still reads it
    bool loads = restart && game_Session.save_load_pending;
    game_ResetForNewGame();
    game_ExitReason = reason;
    game_Session.save_load_pending = loads;
    game_TickCount = game_WorldTicks = game_StepTicks = 0;
    game_Flags &= ~(GAME_PAUSED | GAME_HELD | GAME_PAUSE_STEP | GAME_FROZEN);
    game_Session.time_left = game_GetTimeLimit();
    game_Session.black_frames = BLACK_FRAMES;
    main_ClearMissionErrors();
    hud_ClearMessages();
}

static void Abort() {
    std::vector<std::string> lines;
    for (const MissionError& error : main_MissionErrors())
        lines.push_back(text_Format("%s: %s is missing or damaged (%d)", error.module.c_str(),
                                    text_Printable(error.item).c_str(), error.code));
    for (const std::string& line : lines) log_Problem("%s", line.c_str());
    log_Problem("Mission loading aborted");
    gfx_Manager.ShowLoadingErrors("Mission loading aborted", lines);
    gfx_Manager.FreeLoadingImage();
    game_ExitReason = EXIT_LOAD_FAILED;
    state_SetNext(&menus_PostMenu);
}

// The mission's own picture, or the one that serves them all.
static void ShowLoadingScreen(const std::string& mission) {
    DiskFirst beside(game_Start.loose_file);
    GImageRecord picture;
    if (ImportPCXFromPff32(&picture, file_SetExtension(mission, "pcx")) != 0)
        ImportPCXFromPff32(&picture, "mnurelod.pcx");
    gfx_Manager.SetLoadingImage(picture);
    gfx_Manager.DrawLoadingProgress(5);
}

static void LoadMissionTexts() {
    DiskFirst beside(game_Start.loose_file);
    text_LoadMissionTable(game_Start.mission_file);
}

static void StartServer() {
    server_BuildDownloads();   // clients ask for them as soon as the network is heard
    server_PumpNetworkWhileLoading();
    game_ChooseWeapons();
    server_ResetSlotsForMission();
    server_ResetMissionLists();
    server_SetupMissionSlots();
    server_SendMissionInfo();
    takeover_Reset();
    spawnmarker_StartMission();
    spawnq_Build();
    gameinfo_Build(&game_Info);
}

// Who starts afresh sees the opening; who begins again, loads or joins others plays at once.
static void StartCinematic(int restart) {
    if (restart) return cine_EmptyHook();
    if (game_Session.save_load_pending || game_Start.save_slot || game_Role.network_game) return;
    cine_Start(file_SetExtension(game_Start.mission_file, "cin"));
    cine_ResetTick();
    cine_Tick();
}

// --- The steps. Each relies on those before it.

static void BeginRecordings() {
    if (!main_Switches.playback.empty()) rec_StartPlayback(main_Switches.playback);
    if (!main_Switches.matchHistory.empty()) sph_Open(main_Switches.matchHistory);
    if (!rec_IsPlaying() && !main_Switches.record) return;
    math_SeedRandom(1);   // the same world every time
    math_SeedRandomB(1);
    math_SeedRandomC(1);
}

static void LoadDefinitions(int restart) {
    snd_LoadBanks();
    snd_BeginMission();
    snd_ResolveProfileSounds();
    ptl_LoadAll(KEY_DEFINITIONS);
    ptl_CheckEffectNames();
    ptl_PrepareMission();
    LoadMissionTexts();   // actions and objects take their texts from it
    main_LoadWeapons(restart);
    gfx_Manager.DrawLoadingProgress(10);
    veh_LoadFireEffectIds();
    if (powerup_LoadFile("powerup.def") != 0) log_Problem("Unable to load powerup.def");
    rounds_Init();
    wpn_BuildZeroTables();   // with the drag table of the rounds
    optics_Init();
    airlift_Reset();
    rotorwash_Reset();
}

// Nobody gets up when a mission begins: their eyes are at once where the simulation would raise them to.
static void RaiseEyes(PersonDcb* person) {
    if (person->mounted_on) return;
    person->eye_offset.z = person->previous_eyes.z = person_GetEyeHeight(person_GetStance(*person));
}

static bool ArmPeople() {
    wpn_ResolveMissionRefs();
    snd_PreloadWeaponSounds();
    wpn_ArmSoldiers();
    if (!player_initPlayer(false)) return false;
    RaiseEyes(player_Local);
    inp_SetMode(MODE_TROOP);
    powerup_BindAll();
    return true;
}

static void StartScene(int restart) {
    weather_Reset();
    weather_RandomWind();   // no mission file holds one
    main_StartMissionClock();
    celestial_LoadModels();
    hud_SetDisplayFlags(main_Switches.noHud ? 0 : uint32_t{HUD_SHOW_ALL});
    hud_Init();
    overlay_ResetForMission();
    scar_StartMission();
    env_ResetTargets();
    env_StartMission();
    polytrn_SetStartLights();
    mrclippy_Reset(/*clearCounters=*/!restart);
    trail_Init();
    render_SetupPortals(true);
    render_OpenSetLog();
    if (!restart) main_LoadMissionGraphics();
}

static void StartEvents(int restart) {
    snd_StartMissionMusic();
    if (game_Role.host) evt_RunStartEvents();
    wac_LoadScripts();
    env_SettleWeather();
    StartCinematic(restart);
    if (!restart) save_BeginStartSlot();
    save_ListSlots();
    save_ShowLoadStatus();
}

static void EnterGame() {
    game_ExitReason = EXIT_NONE;
    if (game_Role.host) server_BeginMission();
    client_EnterGame();
    net_SettleLoopBack();                       // the host's own player is in the game from the first tick on
    if (guest_IsOne()) client_WaitForEntry();   // or they would look out of the mission's corner, under water
    inp_BeginMission();
    if (main_Switches.record && !rec_IsPlaying()) rec_StartRecording();
    sph_DefinePeople();
}

void Sniper_Start(int restart) {
    if (!restart) profile_ApplyToGame();
    net_ApplySessionRules();
    ResetSession(restart);
    if (!restart) save_TakeStartMission();
    client_BeginMission();
    cmap_BeginMission();
    if (guest_IsOne()) {
        ShowLoadingScreen(/*mission=*/"");   // the server may still be loading
        if (!guest_AskForMission()) return;
    }
    if (game_Role.host) stats_SetServerState(STATS_LOADING);
    if (!restart) {
        ShowLoadingScreen(game_Start.mission_file);
        main_ApplyVideoOptions();
        modelgpm_UnloadAll(0);   // also asks anew what the device may do with models
    }
    BeginRecordings();
    cine_Stop();
    gameinfo_Clear(&game_Info);

    LoadDefinitions(restart);
    if (!main_LoadMission() || !main_LoadTerrain(restart)) return Abort();
    if (guest_IsOne() && !guest_AskForWorld()) return;
    snd_LoadMissionDialogue();
    gfx_Manager.DrawLoadingProgress(30);
    main_SetUpWorld(restart);
    gfx_Manager.DrawLoadingProgress(50);
    if (!main_MissionErrors().empty()) return Abort();

    if (game_Role.host) StartServer();
    if (!ArmPeople()) return Abort();
    client_PumpWhileLoading();
    StartScene(restart);
    if (!main_MissionErrors().empty()) return Abort();   // without its pictures there is no ground to see
    StartEvents(restart);
    EnterGame();
    gfx_Manager.FreeLoadingImage();
}

void Sniper_Restart() {
    mainmenu_EndMission();
    cineed_EndMission();
    main_KeepMissionClock();
    if (game_Role.host) evt_RunEndEvents();
    snd_Reset();
    rec_Close();
    Sniper_LeaveMission();
    ptl_RemoveAllEffects();
    gfx_Manager.ShowReloadScreen();
    Sniper_Start(1);
}
