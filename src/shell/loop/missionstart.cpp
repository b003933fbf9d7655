#include "audio/game/profiles.h"
#include "audio/mission/mission.h"
#include "cine/cine.h"
#include "cine/editor/editor.h"
#include "combat/player/player.h"
#include "combat/rounds/rounds.h"
#include "combat/rules/score/gameinfo.h"
#include "combat/rules/spawn/spawnmarkers.h"
#include "combat/rules/spawn/spawnqueues.h"
#include "combat/rules/takeover/takeover.h"
#include "combat/weapons/ammo/ammodef.h"
#include "combat/weapons/defs/weapondef.h"
#include "combat/weapons/powerups/powerup.h"
#include "combat/weapons/slots/soldiers.h"
#include "combat/wounds/palms.h"
#include "core/bytes/scramble.h"
#include "core/files/files.h"
#include "core/log/log.h"
#include "core/math/random.h"
#include "game/game.h"
#include "game/input/input.h"
#include "game/input/recording.h"
#include "game/settings/profile.h"
#include "game/settings/switches.h"
#include "game/text/gametext.h"
#include "game/text/messages.h"
#include "gfx/image/image.h"
#include "hud/hud.h"
#include "hud/overlays/overlays.h"
#include "hud/overlays/tips.h"
#include "menu/ingame.h"
#include "missions/events.h"
#include "missions/events/airlift.h"
#include "missions/load/bms.h"
#include "missions/load/create.h"
#include "missions/load/markup.h"
#include "missions/save/history.h"
#include "missions/save/save.h"
#include "missions/wac/wac.h"
#include "net/client/client.h"
#include "net/client/joining/joining.h"
#include "net/session/session.h"
#include "render/faces/faces.h"
#include "render/lights/lights.h"
#include "render/manager/manager.h"
#include "render/models/graphics.h"
#include "render/optics/optics.h"
#include "render/visible/portals.h"
#include "render/visible/sets.h"
#include "server/senders.h"
#include "server/server.h"
#include "server/setup/setup.h"
#include "server/stats/records.h"
#include "shell/loop/gameloop.h"
#include "shell/loop/missionsky.h"
#include "shell/menus/menus.h"
#include "shell/start/graphics.h"
#include "vehicles/ai/effects.h"
#include "world/env/daytime.h"
#include "world/models/animmap.h"
#include "world/models/pose/attach.h"
#include "world/objects/dcb/life.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/mission/tables.h"
#include "world/objects/rules.h"
#include "world/objects/seats/places.h"
#include "world/sim/soldier/person.h"
#include "world/sim/tick/worldtick.h"
#include "world/terrain/data/description.h"
#include "world/terrain/terrain.h"
#include "worldrender/effects/marks/marks.h"
#include "worldrender/effects/rotorwash/rotorwash.h"
#include "worldrender/effects/shadows/shadows.h"
#include "worldrender/effects/trails/trails.h"
#include "worldrender/effects/weather/weather.h"
#include "worldrender/env/sky/celestial.h"
#include "worldrender/particles/particles.h"
#include "worldrender/terrain/draw/frame.h"
#include "worldrender/terrain/draw/pictures/detailcache.h"
#include "worldrender/terrain/draw/view.h"
#include <algorithm>

static constexpr int BLACK_FRAMES = 3;

// What the last mission left behind.
static void ResetSession(int restart) {
    int reason = game_ExitReason;   // the scripts' loader still reads it
    bool loads = restart && game_Session.saveLoadPending;
    game_ResetForNewGame();
    game_ExitReason = reason;
    game_Session.saveLoadPending = loads;
    game_TickCount = game_WorldTicks = game_StepTicks = 0;
    game_Flags &= ~(GAME_PAUSED | GAME_PAUSE_STEP | GAME_FROZEN);
    game_Session.timeLeft = game_Match.time_limit ? game_Match.time_limit * TICKS_PER_MINUTE : NO_TIME_LIMIT;
    game_Session.blackFrames = BLACK_FRAMES;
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

static bool LoadMissionFile() {
    const std::string& file = game_Start.missionFile;
    bool loaded = file_HasExtension(file, ".bms") ? mission_CheckBmsHeader(file, game_Start.looseFile) &&
                                                        mission_LoadBms(file, game_Start.looseFile)
                                                  : missionxml_Load(file, game_Start.looseFile) == 0;
    if (!loaded) main_AddMissionError(/*code=*/1, "Mission", file);
    DiskFirst beside(game_Start.looseFile);
    mission_ComputeStamp(file);   // saves of a loose one, and of one in mark-up, carry its own
    return loaded;
}

// --- A client's way: what the host reads from the mission's file comes from the server

static bool IsGuest() { return game_Rules.network_game && !game_Rules.host; }

// Number `step` of those below did not come to its end.
static bool GivesUp(StartResult result, int step) {
    if (result == START_GOES_ON) return false;
    bool again = result == START_GAME_OVER;   // the next mission is about to begin
    log_Problem("Mission loading aborted %d", again ? step : step + 1);
    if (!again && !game_ExitReason) game_ExitReason = EXIT_LEFT;
    gfx_Manager.FreeLoadingImage();
    state_SetNext(again ? &loop_State : &menus_PostMenu);
    return true;
}

// What is played, and by which rules.
static bool AskForMission() {
    game_ExitReason = EXIT_NONE;   // the last mission's
    return !GivesUp(client_DownloadMissionInfo(), 1) && !GivesUp(client_SendBackToSetup(), 1);
}

static bool AskForWorld() { return !GivesUp(client_SendWorldStateRequest(), 3); }

// --- The mission

static bool StartTerrain(int restart) {
    const MissionHeader& header = mission_Header;
    bool largeTiles = game_Video.terrain_texdetail >= 3;
    if (!polytrn_LoadDescription(header.terrain, header.environment, header.tileset, largeTiles)) {
        main_AddMissionError(/*code=*/1, "Polytrn", text_Format("%s or %s", header.terrain, header.environment));
        return false;
    }
    main_ApplyMissionEnvironment();
    // Half metres; the top bit says that there is a level at all.
    uint32_t level = (static_cast<uint32_t>(header.water_level) | 0xFFFF0000) << 15;
    int32_t water = header.map_flags & MAP_WATER ? static_cast<int32_t>(level) : 0;
    if (restart) {
        polytrn_Restart(water);
        polytrn_ClearDetailCacheAndScorches();
        light_Reset();
    } else {
        polytrn_Start(water, game_Start.missionFile, game_Rules.host);
        polytrn_BuildQuadTree();
        gfx_Manager.RedrawLoadingProgress();
    }
    return true;
}

static void SetUpWorld(int restart) {
    shadow_StartMission(game_Video.shadow_quality);   // the objects' set-up registers them, and makes their lights
    face_ResetInstances();
    if (!restart) light_ClearAll();   // a restart keeps the lights' materials
    attach_ForgetLights();
    ptl_SetWaterLevel(envState.waterLevel);
    if (evt_UsesAirlift()) airlift_EnableTypes();
    mission_LoadModels();
    palm_EnableSections();
    missionxml_PlaceObjects();
    mission_CountGroupMembers();
    itm_BindSounds();
    mission_SetupAllObjects();
    dcb_BuildInsertionPoints();
    for (PersonDcb& person : dcb_People())
        if (person.item_index) sim_AttachAnimation(&person);
    sim_StartMission();
}

// Before the mission, which names weapons. The same mission again has them already.
static void LoadWeapons(int restart) {
    animmap_Init();
    if (restart) return wpn_ResetAnimObjects();
    ammo_LoadFile("ammo.def");
    wpn_ResetTable();
    wpn_LoadDefFile("weapon.def");
    err_Log(text_Format("Weapon Table CRC: %x", wpn_ComputeTableCrc()));
}

// The mission's own picture, or the one that serves them all.
static void ShowLoadingScreen() {
    DiskFirst beside(game_Start.looseFile);
    GImageRecord picture;
    if (ImportPCXFromPff32(&picture, file_SetExtension(game_Start.missionFile, "pcx")) != 0)
        ImportPCXFromPff32(&picture, "mnurelod.pcx");
    gfx_Manager.SetLoadingImage(picture);
    gfx_Manager.DrawLoadingProgress(5);
}

static void LoadMissionTexts() {
    DiskFirst beside(game_Start.looseFile);
    text_LoadMissionTable(game_Start.missionFile);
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
    if (game_Session.saveLoadPending || game_Start.saveSlot || game_Rules.network_game) return;
    cine_Start(file_SetExtension(game_Start.missionFile, "cin"));
    cine_ResetTick();
    cine_Tick();
}

// Every step relies on those before it.
void Sniper_Start(int restart) {
    if (!restart) profile_ApplyToGame();
    net_ApplySessionRules();
    ResetSession(restart);
    if (!restart) save_TakeStartMission();
    client_BeginMission();
    if (IsGuest() && !AskForMission()) return;
    if (game_Rules.host) stats_SetServerState(STATS_LOADING);
    if (!restart) {
        ShowLoadingScreen();
        main_ApplyVideoOptions();
        modelgpm_UnloadAll(0);   // also asks anew what the device may do with models
    }
    if (!main_Switches.playback.empty()) rec_StartPlayback(main_Switches.playback);
    if (!main_Switches.matchHistory.empty()) sph_Open(main_Switches.matchHistory);
    if (rec_IsPlaying() || main_Switches.record) {   // the same world every time
        math_SeedRandom(1);
        math_SeedRandomB(1);
        math_SeedRandomC(1);
    }

    cine_Stop();
    gameinfo_Clear(&game_Info);
    snd_LoadBanks();
    snd_BeginMission();
    snd_ResolveProfileSounds();
    ptl_LoadAll(KEY_DEFINITIONS);
    ptl_CheckEffectNames();
    ptl_PrepareMission();
    LoadMissionTexts();   // actions and objects take their texts from it
    LoadWeapons(restart);
    gfx_Manager.DrawLoadingProgress(10);
    veh_LoadFireEffectIds();
    if (powerup_LoadFile("powerup.def") != 0) log_Problem("Unable to load powerup.def");
    rounds_Init();
    wpn_BuildZeroTables();   // with the drag table of the rounds
    optics_Init();
    airlift_Reset();
    rotorwash_Reset();

    if (!(IsGuest() ? client_BeginWorld() : LoadMissionFile()) || !StartTerrain(restart)) return Abort();
    if (IsGuest() && !AskForWorld()) return;
    snd_LoadMissionDialogue();
    gfx_Manager.DrawLoadingProgress(30);
    SetUpWorld(restart);
    if (IsGuest()) client_SettleWorld();
    gfx_Manager.DrawLoadingProgress(50);
    if (!main_MissionErrors().empty()) return Abort();

    if (game_Rules.host) StartServer();
    wpn_ResolveMissionRefs();
    snd_PreloadWeaponSounds();
    wpn_ArmSoldiers();
    if (!player_initPlayer(false)) return Abort();
    inp_SetMode(MODE_TROOP);
    powerup_BindAll();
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
    if (!main_MissionErrors().empty()) return Abort();   // without its pictures there is no ground to see
    gfx_Manager.FreeLoadingImage();
    snd_StartMissionMusic();
    if (game_Rules.host) evt_RunStartEvents();
    wac_LoadScripts();
    StartCinematic(restart);
    if (!restart) save_BeginStartSlot();
    save_ListSlots();
    save_ShowLoadStatus();

    game_ExitReason = EXIT_NONE;
    if (game_Rules.host) server_BeginMission();
    client_EnterGame();
    net_SettleLoopBack();   // the host's own player is in the game from the first tick on
    inp_BeginMission();
    if (main_Switches.record && !rec_IsPlaying()) rec_StartRecording();
    sph_DefinePeople();
}

void Sniper_Restart() {
    mainmenu_EndMission();
    cineed_EndMission();
    main_KeepMissionClock();
    if (game_Rules.host) evt_RunEndEvents();
    snd_Reset();
    rec_Close();
    Sniper_LeaveMission();
    ptl_RemoveAllEffects();
    gfx_Manager.ShowReloadScreen();
    Sniper_Start(1);
}
