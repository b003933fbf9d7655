// The server's tick. Its frames are the game loop's ticks, but for those of a pause.
#include "combat/rules/score/scoring.h"
#include "core/log/assert.h"
#include "game/game.h"
#include "game/role.h"
#include "game/state.h"
#include "missions/events.h"
#include "missions/wac/wac.h"
#include "net/messages/joining.h"
#include "net/messages/talk.h"
#include "net/session/joining/joinqueue.h"
#include "net/session/peers.h"
#include "net/session/quality.h"
#include "net/session/send.h"
#include "net/session/session.h"
#include "platform/system/timer.h"
#include "server/admin/advertise.h"
#include "server/checks/checks.h"
#include "server/checks/punts.h"
#include "server/fire/shots.h"
#include "server/life/death.h"
#include "server/life/respawn.h"
#include "server/map/mapupdate.h"
#include "server/map/markers.h"
#include "server/rules/gameover.h"
#include "server/rules/places/capture.h"
#include "server/rules/places/flags.h"
#include "server/rules/places/service.h"
#include "server/rules/places/takeover.h"
#include "server/rules/places/zones.h"
#include "server/rules/presence.h"
#include "server/rules/spawn/spawnmarkers.h"
#include "server/rules/spawn/spawnqueues.h"
#include "server/rules/teamkills.h"
#include "server/rules/teams.h"
#include "server/senders.h"
#include "server/server.h"
#include "server/slots/admission.h"
#include "server/slots/enter.h"
#include "server/slots/loadout.h"
#include "server/slots/playerlist.h"
#include "server/slots/slots.h"
#include "server/stats/records.h"
#include "server/stats/serverlog.h"
#include "server/updates/ranking.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/mission/tables.h"

// Frames
static constexpr int LOUD_SHOT_SWEEP = 12 * TICKS_PER_SECOND;
static constexpr int STATE_PERIOD = 5 * TICKS_PER_SECOND, SCOREBOARD_PERIOD = STATE_PERIOD + 1;
static constexpr int PUBLISH_PERIOD = 30 * TICKS_PER_SECOND;
static constexpr int ZONE_NOTICE_AFTER = 20 * TICKS_PER_SECOND;

static constexpr int IDLE_SECONDS_MOST = 360;   // dead, or choosing where to begin

static bool IsDue(int period) { return server_State.frame % period == 0; }
static bool IsPlaying() { return !server_State.start_countdown && !game_Session.game_over; }

// --- Every frame

static void MeasureLoad() {
    const FrameStatistics& frames = state_FrameStatistics();
    server_State.frame_rate = static_cast<uint8_t>(std::min(frames.rate, 255));
    server_State.load = static_cast<uint8_t>(std::min(frames.load, 255));
}

static void ForgetLoudShots() {
    for (DCB& person : dcb_People()) person.flags &= ~DCB_LOUD_SHOT;
    for (DCB& thing : dcb_Moving()) thing.flags &= ~DCB_LOUD_SHOT;
}

static void SendZoneNotice(ServerPlayerSlot* slot) {
    slot->entryFlags &= static_cast<uint8_t>(~ENTRY_OWES_ZONE_NOTICE);
    int attack = server_Zones.FirstTakeableZone(slot->team);
    int defend = server_Zones.FirstTakeableZone(server_GetOpponent(slot->team));
    if (attack) net_Send(ToSlot(slot), CannedMessage{CANNED_NEXT_ZONE, attack, defend == attack ? 0 : defend});
}

static void server_SlotChecksTick() {
    for (ServerPlayerSlot& slot : server_Slots()) {
        if (!slot.IsInGame() || slot.checksExempt || !slot.player) continue;
        if (int32_t& protection = slot.player->invulnerable; IsPlaying())
            protection = game_Role.network_game ? protection - (protection > 0) : 0;
        if (--slot.mapTimer < 0) {
            slot.mapTimer = MAP_UPDATE_FRAMES - 1;
            server_SendMapUpdate(&slot);
        }
        if ((slot.entryFlags & ENTRY_OWES_ZONE_NOTICE) && slot.framesAlive >= ZONE_NOTICE_AFTER) SendZoneNotice(&slot);
        if (game_Role.network_game) server_TickSlotChecks(&slot);
    }
}

static void RunMission() {
    wac_UpdateGroups();
    if (server_State.start_countdown || (game_Flags & GAME_PAUSE_STEP)) return;
    wac_Tick();
    if (IsDue(SPAWN_MARKER_TICKS)) spawnmarker_Tick();
    if (IsDue(BREATH_STEP_FRAMES)) server_BreathTick();
    mission_CountGroupsAlive();
    evt_Tick();
}

static void SamplePlayers() {
    for (ServerPlayerSlot& slot : server_Slots()) {
        if (!slot.IsInGame() || !slot.player) continue;
        slot.framesAlive += !(slot.player->flags & DCB_HIDDEN);
        score_AddEvent(game_Start.game_type, slot.player, SCORE_SAMPLE);
    }
}

static void StepSlots() {
    if (game_Role.network_game) server_BeginUpdates();
    for (ServerPlayerSlot& slot : server_Slots()) {
        if (!slot.inUse) {
            slot.framesFree += slot.framesFree < INT32_MAX;
            continue;
        }
        if (slot.pingTimer > 0) --slot.pingTimer;
        if (net_IsPeerClosing(slot.connection)) continue;
        server_JoinStep(&slot);
        if (!game_Role.network_game || !slot.IsInGame() || slot.pingTimer) continue;
        slot.pingTimer = TICKS_PER_SECOND;
        net_Send(ToSlot(&slot), PingMessage{{time_TickMs(), /*wants_echo=*/true}});
    }
}

// --- Once a second

static void PuntIfIdle(ServerPlayerSlot* slot) {
    if (!game_Role.network_game || slot->isSpectator || slot->checksExempt) return;
    bool choosing = slot->entryFlags & ENTRY_CHOOSING;
    if (choosing && time_TickMs() - slot->enterTick > IDLE_SECONDS_MOST * 1000) LogPuntEvent(slot, PUNT_NEVER_SPAWNED);
    if (slot->deadSeconds > IDLE_SECONDS_MOST && !game_Match.mp_permanent_death) LogPuntEvent(slot, PUNT_DEAD_TOO_LONG);
}

static void CountDownWaits() {
    server_State.player_count = 0;
    for (ServerPlayerSlot& slot : server_Slots()) {
        if (!slot.inUse) continue;
        SlotWaits& waits = slot.waits;
        bool couldBeSaved = waits.medic;
        for (int32_t* wait :
             {&waits.armory, &waits.respawn, &waits.spawn_point, &waits.medic, &waits.voice, &waits.radio})
            *wait = std::max(*wait - 1, 0);
        if (!slot.IsInGame() || !slot.player) continue;
        bool dead = slot.player->flags & DCB_DEAD;
        server_State.player_count += !(slot.player->flags & DCB_HIDDEN) || (slot.noPunt && slot.spectatorView);
        slot.deadSeconds = dead ? slot.deadSeconds + 1 : 0;
        bool hopeEnds = dead && !waits.medic && (couldBeSaved || slot.deadSeconds == 1);
        if (hopeEnds && game_Match.mp_permanent_death) server_AnnounceLoss(slot);
        if (dead || (slot.entryFlags & ENTRY_CHOOSING)) server_SendSpawnGroups(&slot);
        PuntIfIdle(&slot);
    }
}

static void CountDownToStart() {
    if (!server_State.start_countdown || --server_State.start_countdown) return;
    stats_SetServerState(STATS_PLAYING);
    for (ServerPlayerSlot& slot : server_Slots())
        if (slot.IsInGame()) stats_SetPlayerState(&slot, STATS_PLAYING);
}

static void TellOfPlayers() {
    if (!IsPlaying()) return;
    if (game_Role.network_game) stats_SamplePresence();
    server_SendChangedEntries();
}

static void RunSecond() {
    // Whoever comes and goes, also while the results show
    net_CheckLobbyPendingPeers();
    net_DropSilentPeers();
    net_AdmitQueuedPeers();
    CountDownToStart();
    if (game_Session.game_over) return;
    TellOfPlayers();

    // The match: who stands where, what that is worth to their side, and whether it decides the game
    server_ScorePresence();
    server_TickTeamRecords();
    server_CheckWinConditions();
    server_TeamKillCheck();
    server_SendNextFlagState();

    // Places: who comes back there, who takes them, what they repair
    spawnq_TickAll();
    server_CaptureTick();
    server_FarpTick();
    server_SyncZoneTeams();
    takeover_ClaimByPresence();
    takeover_Tick();

    // Each player: what they wait for, and what they carry
    CountDownWaits();
    server_UpdateCarriedWeights();
}

static void SendPeriodicMessages() {
    if (IsDue(STATE_PERIOD)) {
        net_Send(TO_PLAYERS, QualityMessage{static_cast<uint8_t>(net_Quality.level)});
        net_Send(TO_REMOTE_PLAYERS, QualityReportMessage{});
        net_PuntDuplicatePcIds();
        for (const ServerPlayerSlot& slot : server_Slots())
            if ((slot.flags2 & SLOT_WANTS_STATISTICS) && game_Role.network_game) server_SendStatistics(slot);
    }
    if (IsDue(TICKS_PER_SECOND)) server_SendChangedScores();
    if (IsDue(TICKS_PER_SECOND) && game_IsTeamGame()) server_SendWoundedEntries();
}

void server_Tick() {
    ASSERT(game_Role.host);
    if (game_IsPaused()) {
        net_PumpHostPhase1();
        net_PumpHostPhase2();
        return;
    }
    MeasureLoad();
    if (IsDue(LOUD_SHOT_SWEEP)) ForgetLoudShots();
    server_SlotChecksTick();
    server_FireHeldUp();
    net_PumpHostPhase1();
    RunMission();
    if (IsDue(SCOREBOARD_PERIOD)) {
        server_SendScoreboard();
        server_SendDefinitionChecks();
    }
    if (IsDue(PUBLISH_PERIOD) && game_Role.network_game) {
        server_FlushLog();   // whoever reads it while the server runs finds the last minute, too
        server_HostKeys.Add();
        server_PublishInfo();
    }
    SamplePlayers();
    if (IsPlaying()) server_FlagTick();
    server_TickEndCountdown();
    if (IsDue(TICKS_PER_SECOND)) RunSecond();
    SendPeriodicMessages();
    StepSlots();
    net_PumpHostPhase2();
    ++server_State.frame;
    server_TickMarkers();
}
