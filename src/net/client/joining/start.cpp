// The steps of a client's mission start, and how they wait for each.
#include "core/input/keyboard.h"
#include "core/system.h"
#include "game/game.h"
#include "game/role.h"
#include "lobby/client.h"
#include "missions/events.h"
#include "missions/load/markup.h"
#include "missions/wac/wac.h"
#include "net/client/client.h"
#include "net/client/joining/joining.h"
#include "net/client/joining/objects.h"
#include "net/client/joining/state.h"
#include "net/session/send.h"
#include "net/session/session.h"
#include "platform/system/timer.h"
#include "render/manager/manager.h"

ClientSetup client_Setup;

// --- Waiting

static void Pump() {
    // Messages are handled in here, and their handlers set what WaitFor looks at. Without it no
    // wait would see its answer.
    net_PollManager();
    net_PumpClientPhase1();
    net_PumpClientPhase2();
    QZUClientManager::Pump();
}

void client_PumpWhileLoading() {
    // Without a network game, or as its host, there is no server that could give them up.
    if (!game_Role.network_game || game_Role.host) return;
    sys_PumpMessages();
    Pump();
}

// Until the answer is there. Requests are reliable, so nothing is asked twice.
static StartResult WaitFor(const auto& isThere) {
    static constexpr int ROUND_MS = 4;
    // Asked before the first sleep, so an answer that is already there costs no time. If several
    // reasons to stop hold at once, the end of the game goes first, then leaving, then a lost
    // connection.
    while (!isThere()) {
        if (game_Session.game_over) return START_GAME_OVER;
        if (sys_CloseAsked() || key_IsDown(KEY_ESCAPE)) return START_LEFT;
        if (game_ExitReason || !net_IsClientConnected()) return START_MISSION_ENDS;
        time_Sleep(ROUND_MS);
        gfx_Manager.RedrawLoadingProgress();   // and the window's messages
        Pump();
    }
    return START_GOES_ON;
}

// --- The steps

StartResult client_DownloadMissionInfo() {
    // Empties what an earlier start left. It must come before the requests, or it would wipe their
    // answers.
    client_Setup = {};
    net_SendToServer(ConnectionIdRequest{net_GetConnectionId()});
    net_SendToServer(MissionStartRequest{});
    net_SendToServer(ServerInfoPieceRequest{});
    // START_GOES_ON is 0, so this returns only when the wait was broken off.
    if (StartResult result = WaitFor([] { return client_Setup.server_info.complete; })) return result;
    net_SendToServer(MissionStartRequest{});
    net_SendToServer(SessionRecordPieceRequest{});
    return WaitFor([] { return client_Setup.session_record.complete; });
}

StartResult client_SendBackToSetup() {
    // Cleared before the request, so that the marks of an earlier set-up do not end this wait or
    // pass for its header.
    client_Setup.setup_done = client_Setup.has_header = false;
    net_SendToServer(SetupRequest{});
    return WaitFor([] { return client_Setup.setup_done; });
}

bool client_BeginWorld() {
    if (!client_Setup.has_header) return false;
    missionxml_Reset();
    wac_InitGroups();
    mission_Reset();
    evt_Reset();   // those of a mission that they hosted before
    mission_Header = client_Setup.header;
    return true;
}

StartResult client_SendWorldStateRequest() {
    client_State.waiting_for_spawn = true;
    // A stamp from an earlier world would end the wait at once.
    client_Setup.world_ended = 0;
    client_Setup.locations = 0;
    client_Setup.takes_world = true;
    net_SendToServer(WorldRequest{});
    StartResult result = WaitFor([] { return client_Setup.world_ended != 0; });
    // Closed however the wait ended, so that late tables make no objects. The links are put in
    // order even after a broken wait, when places may have stayed empty.
    client_Setup.takes_world = false;
    client_LinkObjects();
    return result;
}

// What ends it otherwise, the game's first tick deals with.
void client_WaitForEntry() {
    WaitFor([] { return client_State.entered; });
}
