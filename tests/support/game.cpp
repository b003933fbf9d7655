#include "game/game.h"
#include "cine/cine.h"
#include "combat/player/player.h"
#include "core/math/random.h"
#include "game/actions/actions.h"
#include "game/gametypes.h"
#include "game/role.h"
#include "game/settings/profile.h"
#include "game/settings/settings.h"
#include "game/settings/switches.h"
#include "game/state.h"
#include "gfx/ghw/frame/scene.h"
#include "gfx/system/gsys.h"
#include "input/input.h"
#include "missions/missiontable.h"
#include "net/client/client.h"
#include "net/session/manager.h"
#include "net/session/session.h"
#include "platform/system/machine.h"
#include "render/lights/lights.h"
#include "server/server.h"
#include "server/slots/slots.h"
#include "shell/loop/gameloop.h"
#include "shell/start/startup.h"
#include "support/game.h"
#include "support/places.h"
#include "support/window.h"
#include "world/env/daytime.h"
#include "world/objects/dcb/pools.h"
#include "world/sim/collide/parts.h"
#include "world/sim/collide/traces.h"
#include "world/sim/soldier/person.h"
#include <filesystem>

// A mission of a network game is hosted on this machine alone. Game type 8 has no missions of its own.
static bool HostMatch(int gameType) {
    profile_ApplySessionOptions();
    net_SetGameType(NET_LAN);
    net_SetRole(ROLE_HOST);
    cfg_Settings.mpipaddressstring = "127.0.0.1";
    if (net_SetSocketMode(SOCKET_HOST) != 0) return false;
    game_Start.game_type = cfg_Settings.mp_gametype == GAMETYPE_FM ? GAMETYPE_FM : gameType;
    game_Start.player_limit = cfg_Settings.mpmaxplayers;
    server_Start();
    profile_ApplyToGame();
    NetSessionDesc session{.name = "Match",
                           .max_players = game_Start.player_limit,
                           .flags = static_cast<uint32_t>(game_Start.game_type),
                           .options = static_cast<uint32_t>(cfg_Settings.mpattrib)};
    NetJoinInfo info{.version_text = NET_VERSION_TEXT, .player_name = "Host", .classes = {8, 8}};
    if (net_StartHost(&session, &info) < 0) return false;
    game_ResetForNewGame();
    server_ResetSession();
    return true;
}

static bool Host(const std::string& mission) {
    int index = mlist_Find(mission);
    int type = index < 0 ? GAMETYPE_SINGLE : mission_Table[static_cast<size_t>(index)].gameType;
    return type == GAMETYPE_SINGLE ? net_StartSinglePlayer() : HostMatch(type);
}

PlayedGame::PlayedGame(const std::string& mission, int width, int height, bool firstStart, const GameSettings& settings,
                       Opening opening)
    : opening_(opening) {
    test_LinkContent();
    game_DebugFlags |= DEBUG_IGNORE_PLAYERS;
    main_Switches = {};
    main_Switches.windowed = true;
    game_Facts.physical_mb = machine_PhysicalMB();   // the first settings go by it
    if (width) test_OpenWindow();
    cfg_Settings = settings;
    if (width) {
        cfg_Settings.video_width = width;
        cfg_Settings.video_height = height;
    }
    cfg_SaveGameCfg();   // the start reads it again
    if (firstStart) std::filesystem::remove("game.cfg");
    main_OpenModules();
    game_Start.mission_file = mission;
    if (Host(mission)) Start();
}

void PlayedGame::Start() {
    for (auto seed : {math_SeedRandom, math_SeedRandomB, math_SeedRandomC}) seed(1);
    Sniper_Start(0);
    player = player_Local;
    ok = player != nullptr;
    game_Session.black_frames = 0;
    if (ok) SkipChoice();
    if (opening_ == WITHOUT_OPENING) cine_Stop();
}

// A mission with spawn points begins with a choice, for which there is no menu here (see program.h): the player
// begins where the mission has put them, as in one without.
void PlayedGame::SkipChoice() {
    ServerPlayerSlot* slot = server_FindSlotByDcb(player_Local);
    if (!slot || !(slot->entryFlags & ENTRY_CHOOSING)) return;
    slot->entryFlags &= static_cast<uint8_t>(~ENTRY_CHOOSING);
    client_State.choosing_insertion = false;
    player_Local->flags &= ~DCB_HIDDEN;
}

void PlayedGame::Restart() {
    Sniper_Clear();
    Start();
}

void PlayedGame::EndTruce() { game_DebugFlags &= ~DEBUG_IGNORE_PLAYERS; }

PlayedGame::~PlayedGame() {
    EndTruce();
    Sniper_Clear();
    net_LeaveGame(EXIT_LEFT);
    main_CloseModules();
    game_Role = {};                 // for tests that have a world and no session
    state_Run(nullptr);             // drops a queued change of state, which would end every tick of the next game
    gsys_SetColorScale(0x404040);   // the last frame's exposure is nothing to the next test
    light_SetColorScale(0x404040);
}

void PlayedGame::Play(int ticks, std::initializer_list<int> commands) {
    // Some actions, as the trigger, are told when their key goes down and up, the others in every tick between.
    auto tellsRelease = [](int command) { return inp_GetAction(command).flags & AF_RELEASE; };
    for (int i = 0; i < ticks; ++i) {
        for (int command : commands)
            if (!tellsRelease(command) || i == 0) inp_QueueAction(command, 0, tellsRelease(command) ? INPUT_KEY : 0);
        Sniper_Tick();
        if (player_Local) SkipChoice();   // after a restart
    }
    for (int command : commands)
        if (tellsRelease(command)) inp_QueueAction(command, 0, INPUT_RELEASED);
}

void PlayedGame::Press(int command) { Play(1, {command}); }

bool PlayedGame::TakeRifle(const std::string& weapon) {
    auto inHand = [&] { return player_Weapon() && player_Weapon()->name == weapon; };
    for (int i = 0; i < 8 && !inHand(); ++i) Press(ACTION_WEAPONS + 3), Play(80);
    return inHand();
}

bool PlayedGame::Aim(const std::string& weapon) {
    if (!TakeRifle(weapon)) return false;
    if (!player_State.zoomed) Press(ACTION_TOGGLE_SCOPE), Play(40);
    return player_State.zoomed;
}

static Angle ToAngle(float degrees) { return static_cast<Angle>(static_cast<int64_t>(degrees * 11930464.7)); }

static void Settle(PersonDcb* player) {
    player->flags &= ~DCB_AIRBORNE;
    sim_UpdateSupport(player);
    sim_ResetMotionState(player);
}

void PlayedGame::Place(float x, float y, float headingDegrees, float pitchDegrees) {
    player->pose = {{math_ToFixed(x), math_ToFixed(y), 100 << 16}, ToAngle(headingDegrees), ToAngle(pitchDegrees), 0};
    Settle(player);
}

void PlayedGame::PlaceAt(int buildingSsn, float ahead, float left, float turnDegrees, float pitchDegrees) {
    DCB* building = FindStatic(buildingSsn);
    if (!building) return;
    FixedVec offset{math_ToFixed(ahead), math_ToFixed(left), FIXED_ONE}, at;
    geo_RotatePoint(sim_GetObjectMatrix(building), offset, &at);
    player->pose = {building->pose.position + at, building->pose.yaw + ToAngle(turnDegrees), ToAngle(pitchDegrees), 0};
    Settle(player);
}

DCB* PlayedGame::FindStatic(int ssn) {
    for (StaticDcb& object : dcb_Static())
        if (object.item_index && object.ssn == ssn) return &object;
    return nullptr;
}

void PlayedGame::SetHour(float hour) {
    env_SetClock(static_cast<int32_t>(hour * CLOCK_HOUR));
    Play(40);
}

Picture PlayedGame::Draw() {
    for (int i = 0; i < 3; ++i) Sniper_Draw();
    GpuRect all;
    Ghw::GetViewportRect(&all);
    Picture picture(all.right, all.bottom);
    Ghw::ReadBackBuffer(&all, picture.pixels.data(), static_cast<int>(picture.pixels.size()), 1);
    return picture;
}

const GameSettings& test_FirstSettings() {
    static const GameSettings settings = [] {
        PlayedGame game("island.bms", 1280, 720, /*firstStart=*/true);
        GameSettings chosen = cfg_Settings;
        chosen.video_width = 1280, chosen.video_height = 720;
        return chosen;
    }();
    return settings;
}
