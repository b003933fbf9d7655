#include "server/server.h"
#include "combat/weapons/classes/charattr.h"
#include "core/system.h"
#include "core/text/format.h"
#include "game/game.h"
#include "game/gametypes.h"
#include "game/role.h"
#include "game/settings/profile.h"
#include "game/text/gametext.h"
#include "lobby/client.h"
#include "lobby/lobby.h"
#include "net/messages/joining.h"
#include "net/session/peers.h"
#include "net/session/send.h"
#include "net/session/session.h"
#include "platform/system/machine.h"
#include "platform/system/timer.h"
#include "server/admin/advertise.h"
#include "server/admin/bans.h"
#include "server/checks/punts.h"
#include "server/fire/shots.h"
#include "server/map/markers.h"
#include "server/rules/missionscore.h"
#include "server/rules/places/bays.h"
#include "server/rules/places/capture.h"
#include "server/rules/places/flags.h"
#include "server/rules/places/service.h"
#include "server/rules/places/takeover.h"
#include "server/rules/places/zones.h"
#include "server/rules/presence.h"
#include "server/rules/spawn/spawnqueues.h"
#include "server/rules/teams.h"
#include "server/slots/admission.h"
#include "server/slots/admit.h"
#include "server/slots/slots.h"
#include "server/stats/records.h"
#include "server/stats/reports.h"
#include "server/stats/serverlog.h"
#include "world/objects/mission/tables.h"
#include <utility>

ServerState server_State;

// --- The session

static void FillHostSlot(ServerPlayerSlot* slot) {
    slot->inUse = slot->isHostSlot = true;
    slot->updateMode = game_Role.client ? UPDATE_HOST_PLAYS : UPDATE_HOST_ONLY;
    slot->clientLevel = 3;
    slot->team = 1;
    server_SetSlotName(slot, text_GetGameString("Server", "STRSRV19"));
    if (game_Role.client && profile_Current()) slot->request3Value = profile_Current()->noAutoMedic;
}

void server_Start() {
    server_Cleanup();
    server_State = {};
    server_State.start_tick = time_TickMs();
    server_State.number = static_cast<int32_t>(100000 + machine_Random32() % 900000);
    server_ClearPunts();
    server_HostKeys.Reset();
    server_LoadIpBans();
    if (!game_Role.host) return;
    server_InitSlotTable(std::clamp(game_Start.player_limit, 1, PLAYERS_MOST) + !game_Role.client);
    FillHostSlot(server_GetHostSlot());
}

void server_ResetSession() {
    server_State.frame = 1;
    lpool_Free(&server_State.squads);
    if (!game_Role.host) return;
    stats_ResetRecord(&stats_Server);
    stats_ResetRecord(&stats_Mission);
}

void server_Cleanup() {
    server_FlushLog();
    spawnq_Free();   // they point at slots
    takeover_Reset();
    server_ClearMarkers();
    server_ResetSlotTable();
}

void server_PumpNetworkWhileLoading() {
    if (!game_Role.network_game) return;   // the own player does not time out, and has nothing to say yet
    net_PollManager();
    net_PumpHostPhase1();
    net_PumpHostPhase2();
    QZUClientManager::Pump();
    sys_PumpMessages();
}

// --- Mission start

void server_ResetSlotsForMission() {
    for (ServerPlayerSlot& slot : server_Slots()) {
        slot.replication = {};
        slot.framesAlive = slot.scoreTick = slot.carrySeconds = slot.lastStat28 = 0;
        slot.mapOffset = slot.updateCounter = 0;
        int team = std::exchange(slot.rememberedTeam, 0);
        if (!slot.isSpectator || !team) continue;
        slot.isSpectator = false;
        slot.spectatorView = false;
        server_SetSlotTeam(&slot, team);
    }
}

void server_ResetMissionLists() {
    static_cast<ServerMission&>(server_State) = {};
    if (game_Role.network_game) server_State.start_countdown = game_Match.startdelay;
    server_ResetVehicleLimits();
    server_ClearFiredRounds();
    server_ClearMarkers();
    server_ResetTeamRecords();
    server_ResetService();
    server_Zones.Rebuild();
    server_ListZoneObjects();
    server_ListGoals();
    server_ListFlags();
    stats_StartMission();
    charattr_ApplyProfileSwitches();
}

// The mission before may have had more of them: four become two, and all become one.
static void MergeSides() {
    bool oneSide = !gametype_HasSides(game_Start.game_type);
    int sides = oneSide ? 1 : server_CountSides();
    for (ServerPlayerSlot& slot : server_Slots())
        if (slot.inUse && slot.team > sides) server_SetSlotTeam(&slot, oneSide ? 1 : slot.team - 2);
}

void server_SetupMissionSlots() {
    MergeSides();
    server_BalanceSides();
    server_PartFireTeams();
    for (ServerPlayerSlot& slot : server_Slots()) {
        if (!slot.inUse) continue;
        server_RenewName(&slot);
        slot.loadoutBlock = slot.isHostSlot ? game_Start.loadout : "";   // guests choose anew, by its rules
        stats_Reset(&slot.stats);
        server_CreatePlayerObject(&slot);
    }
    server_State.join_steps = true;
}

void server_BeginMission() {
    server_LogEvent("Mission " + game_Start.mission_file + " begins: " + text_Printable(mission_Header.name));
    stats_SetServerState(server_State.start_countdown ? STATS_WAITING : STATS_PLAYING);
    if (!std::exchange(server_State.has_reported, true)) stats_SendIdReport();
    for (VexaVarManager* list : {&lobby_HostVars, &lobby_PlayerVars})
        list->MarkAll(1);   // the lobby hears it all again
    server_PublishInfo();
}

// --- Mission end

// Where the host itself goes, its guests have no next mission to wait for: they read that it has gone.
static bool IsLastMission() { return sys_CloseAsked() || game_ExitReason == EXIT_LEFT; }

// Their weapons name the mission's definitions and objects.
static void LeaveMission(ServerPlayerSlot* slot) {
    if (slot->state > SLOT_WAITING) {
        if (slot->isHostSlot || !IsLastMission()) net_Send(ToSlot(slot), BackToJoiningMessage{});
        net_SetPeerState(slot->connection, JOIN_ADMITTED);
        server_ChangeSlotState(slot, SLOT_WAITING);
    }
    slot->player = nullptr;
    wpn_ClearSlots(slot->weapons.data(), /*owner=*/nullptr);
    slot->waits = {};
    slot->fireClock = {};
    slot->medicRequested = slot->respawnInPlace = slot->hasDropped = false;
    slot->deadSeconds = slot->breathCounter = slot->zoneBits = 0;
    slot->vote = NO_SLOT;   // the players' page forgets it, too
    std::ranges::fill(slot->zoneCounters, 0);
    slot->setupStep = slot->worldStep = slot->worldCursor = 0;
    stats_Init(&slot->stats);
}

void server_ClearMissionState() {
    server_State.join_steps = false;
    for (ServerPlayerSlot& slot : server_Slots()) slot.inUse ? LeaveMission(&slot) : server_ClearSlot(&slot);
    server_ResetTeamRecords();
    server_ClearMarkers();
    server_Zones.Reset();
}
