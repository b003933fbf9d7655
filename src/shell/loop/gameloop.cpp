#include "shell/loop/gameloop.h"
#include "audio/game/listener.h"
#include "audio/game/sound.h"
#include "audio/mission.h"
#include "audio/music/music.h"
#include "audio/sources/bodies.h"
#include "audio/voices/voices.h"
#include "cine/cine.h"
#include "cine/editor/editor.h"
#include "combat/player/feedback.h"
#include "combat/player/player.h"
#include "combat/weapons/ammo/ammodef.h"
#include "combat/weapons/powerups/powerup.h"
#include "combat/weapons/states/states.h"
#include "core/files/files.h"
#include "core/system.h"
#include "game/game.h"
#include "game/role.h"
#include "game/text/gametext.h"
#include "game/text/messages.h"
#include "hud/overlays/tips.h"
#include "hud/serverscreen/serverscreen.h"
#include "hud/toolkit/textures.h"
#include "input/commands.h"
#include "input/input.h"
#include "input/recording.h"
#include "lobby/client.h"
#include "menu/ingame.h"
#include "missions/events.h"
#include "missions/events/dialogue.h"
#include "missions/history.h"
#include "missions/wac/wac.h"
#include "net/client/client.h"
#include "net/client/players.h"
#include "net/session/quality.h"
#include "net/session/session.h"
#include "platform/system/machine.h"
#include "render/faces/faces.h"
#include "render/frame/frame.h"
#include "render/lights/lights.h"
#include "render/manager/manager.h"
#include "server/admin/console/console.h"
#include "server/rules/places/takeover.h"
#include "server/rules/spawn/spawnmarkers.h"
#include "server/rules/spawn/spawnqueues.h"
#include "server/server.h"
#include "shell/loop/missionsky.h"
#include "shell/menus/menus.h"
#include "shell/start/graphics.h"
#include "world/env/daytime.h"
#include "world/models/animmap.h"
#include "world/models/models.h"
#include "world/objects/avatars.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/mission/tables.h"
#include "world/sim/soldier/surroundings.h"
#include "world/sim/view/camera.h"
#include "world/sim/worldtick.h"
#include "world/terrain/terrain.h"
#include "worldrender/effects/marks/marks.h"
#include "worldrender/effects/shadows/shadows.h"
#include "worldrender/effects/trails/trails.h"
#include "worldrender/effects/weather/weather.h"
#include "worldrender/env/sky/celestial.h"
#include "worldrender/particles/particles.h"
#include "worldrender/terrain/draw/view.h"

ProgramState loop_State = {"Game Loop", [] { Sniper_Start(0); }, Sniper_Tick, Sniper_Draw, Sniper_Clear};

// What a won mission leaves to the next one.
static void KeepMissionFlags() {
    if (!game_Role.network_game && game_Session.winner == 1) game_Start.carry_flags = game_Session.mission_flags;
}

// A zone may lead from one mission into the next.
static void EnterNextMission() {
    const char* next = player_Surroundings.nextMission;
    if (!*next || game_Role.network_game || game_Session.game_over || game_ExitReason) return;
    game_Start.mission_file = next;
    game_Start.loose_file =
        game_Start.loose_file && file_Exists(next);   // an author's own may lead to one of the game's
    game_ExitReason = EXIT_RESTART_KEEPING_SCRIPTS;
}

// A guest has no world without its server: they go at once, and read why.
static int FindExitReason() {
    if (rec_HasEnded()) return EXIT_PLAYBACK_ENDED;
    bool alone = game_Session.disconnected && (!game_Role.host || game_Session.game_over);
    return alone ? EXIT_DISCONNECTED : EXIT_NONE;
}

static int EndTick() {
    if (!game_ExitReason) game_ExitReason = FindExitReason();
    switch (game_ExitReason) {
    case EXIT_NONE:
        return 0;
    case EXIT_RESTART_KEEPING_SCRIPTS:   // into another mission, with all that is its own
        KeepMissionFlags();
        state_SetNext(&loop_State);
        return 1;
    case EXIT_RESTART:
        if (game_Role.network_game) {
            state_SetNext(&loop_State);
            return 1;
        }
        KeepMissionFlags();
        Sniper_Restart();
        return 0;
    default:
        KeepMissionFlags();
        state_SetNext(&menus_PostMenu);
        return 1;
    }
}

static void CountTick() {
    ++game_TickCount;
    if (game_IsPaused()) return;
    ++game_WorldTicks;
    if (!(game_Flags & GAME_PAUSE_STEP)) ++game_StepTicks;
    bool playing = !server_State.start_countdown && !game_Session.game_over;
    if (playing && game_Session.time_left > 0) --game_Session.time_left;
}

// A line waits until a frame has shown its beginning. Not where nothing is drawn, nor where the same input has to give
// the same mission.
static void TickDialogue() {
    if (game_IsPaused()) return;
    GameSession& session = game_Session;
    session.undrawn_ticks = session.frame_drawn ? 0 : session.undrawn_ticks + 1;
    bool isDrawn = session.undrawn_ticks < TICKS_PER_SECOND && !rec_IsRecording() && !rec_IsPlaying();
    dlgmgr_Tick(session.frame_drawn || !isDrawn);
    session.frame_drawn = false;
}

static int Tick() {
    sys_PumpMessages();
    inp_ReadMouse();
    if (state_IsNextQueued() || sys_CloseAsked()) return 1;

    net_PollManager();
    QZUClientManager::Pump();
    admin_Console.Poll();
    if (game_TickCount % TICKS_PER_SECOND == 0) {
        net_UpdateQuality();
        net_SetNetIconLevel(net_Quality.level);
    }
    if (game_Role.network_game) net_FadeNetIcon();
    TickDialogue();
    if (mainmenu_IsInGameMenuUp())
        mainmenu_TickInGameMenu();
    else if (cineed_IsOpen())
        cineed_Tick();
    else
        inp_Tick();
    command_HoldForPlayer();
    client_Tick();
    snd_TickDelayed();
    snd_TickCooldowns();
    snd_PlayerMoveSound(player_Local, /*set=*/nullptr);
    if (game_Role.host) server_Tick();
    snd_TickMemory();

    if (!game_IsPaused()) {
        sim_WorldTick();
        snd_TickBodies();
        EnterNextMission();
    }
    trail_Tick();
    mrclippy_Tick();
    cam_TickChase();
    env_Tick();
    sim_FrameFraction = FIXED_ONE;   // the camera at the tick's end, wherever the last frame lay
    cam_UpdateView();
    snd_TickListener(cine_IsPlaying() ? cine_GetCameraPose() : cam_View.pose);
    if (!game_IsPaused()) wpn_TickAll();
    ptl_Tick();
    light_Tick();
    hud_TickMessages();
    sph_Tick(game_TickCount);

    CountTick();
    return EndTick();
}

// A cinematic that is being skipped runs all its ticks, many to a frame that shows nothing.
int Sniper_Tick() {
    int ended = Tick();
    for (int i = 0; i < TICKS_PER_SECOND && !ended && cine_IsFastForward() && !game_IsPaused(); ++i) ended = Tick();
    return ended;
}

void Sniper_Draw() {
    if (!game_Role.client) return server_DrawScreen();
    if (cine_IsFastForward() && !game_IsPaused()) return state_SetSlowDraw();
    sim_FrameFraction = game_IsPaused() ? FIXED_ONE : state_TickFraction();
    cam_UpdateView();
    snd_UpdateFrame();
    player_UpdateFeedback();
    render_DrawFrame();
    game_Session.frame_drawn = true;
}

// What is still on its way through the loop-back names objects of this mission, so it arrives while they are there.
void Sniper_LeaveMission() {
    server_ClearMissionState();
    takeover_Free();
    spawnmarker_Clear();
    spawnq_Free();
    net_SettleLoopBack();
    client_ForgetPlayerObjects();
}

void Sniper_Clear() {
    mainmenu_EndMission();
    cineed_EndMission();
    main_KeepMissionClock();
    inp_EndMission();
    if (rec_IsPlaying()) game_ExitReason = EXIT_PLAYBACK_ENDED;
    rec_Close();
    if (game_Role.host) evt_RunEndEvents();
    player_SaveSlots();
    Sniper_LeaveMission();
    cine_Stop();
    wac_Reset();
    sph_Close();
    Music_Stop();
    snd_ClearMission();
    snd_UnloadBanks();
    trail_FreeBuffers();
    weather_Clear();
    hud_FreeFont();
    env_OnMissionEnd();
    scar_EndMission();
    celestial_Reset();
    hud_ResetTextures();
    ptl_RemoveAllEffects();
    // Nothing can be kept for a server's next mission: main_FreeMissionGraphics ends every texture and material, and
    // with it what the modules made of them.
    gfx_Manager.UnloadModules(/*keep=*/false);
    gfx_Manager.InvalidateModules();
    gfx_Manager.DestroyModules();
    sim_EndMission();
    powerup_FreeAll();
    wpn_ResetTable();
    ammo_FreeAll();
    animmap_Shutdown();
    shadow_StartMission(0);   // nobody is left who throws one
    mission_Reset();
    evt_Reset();
    itm_DisableAll();
    avatar_Table.ClearBindings();
    face_ResetInstances();
    modelgpm_FreeAll();
    main_FreeMissionGraphics();
    polytrn_FreeQuadTree();
    polytrn_Free();
    text_FreeMissionTable();
    player_Local = nullptr;
    player_State.slots = nullptr;   // the server's, which go with the session
    cam_View = {};
    game_Flags &= ~(GAME_PAUSED | GAME_HELD | GAME_PAUSE_STEP);
    machine_ReturnFreeMemory();   // missions go on for weeks, on a server and for those who stay on it
}
