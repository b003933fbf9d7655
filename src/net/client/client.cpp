#include "net/client/client.h"
#include "combat/player/aim/goals.h"
#include "combat/player/hands/select.h"
#include "combat/player/hands/zoom.h"
#include "combat/player/input/controls.h"
#include "combat/player/player.h"
#include "combat/rules/score/scoretable.h"
#include "combat/rules/spectator.h"
#include "game/game.h"
#include "game/role.h"
#include "game/settings/profile.h"
#include "hud/hud.h"
#include "net/client/admission.h"
#include "net/client/players.h"
#include "net/client/requests.h"
#include "net/client/talk/calls.h"
#include "net/client/talk/console.h"
#include "net/client/world/takeovers.h"
#include "net/codecs/replication.h"
#include "net/messages/combat.h"
#include "net/messages/joining.h"
#include "net/messages/mission.h"
#include "net/session/manager.h"
#include "net/session/quality.h"
#include "net/session/send.h"
#include "net/session/session.h"
#include "platform/system/timer.h"
#include "server/server.h"
#include "server/setup/setup.h"
#include "server/slots/slots.h"
#include "vexa/np/connection.h"
#include "world/terrain/terrain.h"

ClientState client_State;

// Ticks
static constexpr uint32_t CLOCK_REPORT_PERIOD = 8 * TICKS_PER_MINUTE;
static constexpr int QUALITY_PERIOD = 311, ROSTER_PERIOD = 63;

static constexpr size_t PLAYER_STATE_MOST = 1024;   // bytes

// --- Life

void client_InitGameOverStats() {
    if (client_State.spectator) spectator_SetAllowed(false);
    client_State = {};
    client_Admission = {};
    net_ResetJoinInfo();
    client_Players = {};
    client_ResetConsole();
}

bool net_TargetingSuspended() { return game_Role.host ? server_State.cease_fire : client_State.cease_fire; }

void client_Cleanup() {
    client_State.spawn_groups = {};
    client_ForgetPlayerObjects();
}

// What a remote client is told when it is admitted.
static void LookAtOwnServer() {
    const ServerPlayerSlot* slot = server_GetHostSlot();
    if (!slot) return;
    client_State.slot = slot->number;
    client_State.slot_count = static_cast<int>(server_Slots().size());
    client_State.classes = server_AllowedClasses();
    if (const ScoreTable* table = score_GetTable()) {
        client_State.fanfare_low = table->fanfare_low;
        client_State.fanfare_high = table->fanfare_high;
    }
    if (std::ssize(client_Players.entries) != client_State.slot_count) client_CreatePlayerList(client_State.slot_count);
}

void client_BeginMission() {
    static_cast<ClientMission&>(client_State) = {};
    client_ForgetPlayerObjects();
    takeover_ResetStatus();
    net_ResetNetIcon();
    net_ResetQualityMeter();
    if (game_Role.host) LookAtOwnServer();
}

int client_PickClass(int wanted) { return loadout_PickClass(client_State.classes, wanted); }

void client_SendChosenLoadout(int team, int characterClass) {
    characterClass = client_PickClass(characterClass);
    const LoadoutRecord* chosen = profile_CurrentLoadout();
    if (chosen && characterClass >= FIRST_CLASS) {
        const LoadoutSide& side = chosen->side[team == 2 || team == 4];
        auto index = static_cast<size_t>(characterClass - FIRST_CLASS);
        if (index < side.texts.size() && !side.texts[index].empty()) game_Start.loadout = side.texts[index];
    }
    client_SendLoadout(team, characterClass, game_Start.loadout, player_State.selected);
}

void client_EnterGame() {
    if (!player_Local) return;
    if (game_Role.network_game) client_SendChosenLoadout(player_Local->team, player_Local->character_class);
    EnterRequest request{.mission = game_Start.mission_file, .build = NET_BUILD_NUMBER};
    polytrn_GetMapCrcs(&request.height_crc, &request.colour_crc);
    net_SendToServer(std::move(request));
    if (game_Session.save_load_pending && !game_Role.network_game) client_SendRequest48();
}

void client_ResetLocalState() {
    LocalPlayer& p = player_State;
    p.asked = p.saved = nullptr;
    p.trigger_again = p.throw_asked = false;
    p.throw_start = p.flash = p.hurt = p.fade = 0;
    player_ClearControls();
    if (player_Local && !player_Weapon()) player_SetCurrentSlot(p.selected);
    player_ResetZoom();
    hud_Reset();
    player_Goals.selected = nullptr;
    player_UpdateNearestGoal();
    client_State.waiting_for_spawn = client_State.revived = false;
    client_State.last_notice.clear();
    client_State.own_spawn_point = nullptr;
}

// --- The tick

static bool IsRemote() { return game_Role.network_game && !game_Role.host; }

static void CountFireClock() {
    ClientState& c = client_State;
    if (!c.net_tick || ++c.net_tick - c.net_tick_reported <= CLOCK_REPORT_PERIOD) return;
    c.net_tick_reported = c.net_tick;
    net_SendToServer(FireClockRequest{{c.net_tick}});
}

static void ReportQuality() {
    if (++client_State.quality_ticks < QUALITY_PERIOD) return;
    client_State.quality_ticks = 0;
    if (game_Role.network_game) net_SendToServer(QualityRequest{static_cast<uint8_t>(net_Quality.level)});
}

static void CountDownRoster() {
    if (++client_State.roster_ticks < ROSTER_PERIOD) return;
    client_State.roster_ticks = 0;
    for (ClientPlayerEntry* entry : client_Players.roster) {
        if (!entry->in_use || !entry->object || !entry->countdown) continue;
        bool isBack = !(entry->object->flags & DCB_DEAD);
        entry->countdown = isBack ? 0 : entry->countdown - 1;
    }
    client_AgeRideCalls();
}

static void RunDisplays() {
    takeover_TickStatus();
    if (int& notice = client_State.spectator_notice) --notice;
}

static void SendOwnState() {
    net_SendToServer(PingRequest{{time_TickMs(), /*wants_echo=*/true}});
    if (!player_Local || !player_Local->health || (player_Local->flags & DCB_DEAD)) return;
    PlayerStateRequest request;
    if (net_EncodeClientState(player_Local, &request.record, PLAYER_STATE_MOST, SYNC_PLAYER_STATE) == 0)
        net_SendToServer(std::move(request));
}

void client_Tick() {
    bool runs = !game_IsPaused();
    if (runs) player_UpdateFrame();
    CountFireClock();
    if (IsRemote()) client_WorsenLine(client_Console.upstream_level);
    if (IsRemote() && net_SecondsSinceConnect() > 2) net_ReportNetProblem(PROBLEM_RECEIVING);
    net_PumpClientPhase1();
    ReportQuality();
    client_SayNext();
    if (runs) {
        CountDownRoster();
        RunDisplays();
    }
    if (!net_Manager.client) return;
    if (IsRemote() && game_Session.game_over && !client_State.shows_results) game_ExitReason = EXIT_RESTART;
    if (net_Manager.client->SendHoldoff()) return;
    if (runs && player_Local) player_ApplyInputBits();
    if (IsRemote() && !client_State.waiting_for_spawn && !game_Session.game_over) SendOwnState();
    net_PumpClientPhase2();
}
