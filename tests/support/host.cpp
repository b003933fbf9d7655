/*
 * Stands up a host, its server and its own client in one process, so that a test can enter a
 * mission and pass ticks by hand. The constructor must have run before Enter, Tick or a
 * MessageTrace, since the trace hooks into the protocol that net_Manager holds.
 */
#include "support/host.h"
#include "combat/player/player.h"
#include "game/game.h"
#include "net/client/client.h"
#include "net/session/manager.h"
#include "net/session/session.h"
#include "server/server.h"
#include "vexa/np/protocol.h"

TestHost::TestHost(int players) {
    net_Init();
    net_SetRole(ROLE_HOST);
    game_Start.player_limit = players;
    server_Start();
    NetSessionDesc session{.max_players = players, .options = static_cast<uint32_t>(game_Match.mpattrib)};
    NetJoinInfo info{.player_name = "Tester", .classes = {game_Start.character_class[0]}};
    net_StartHost(&session, &info);
    game_ResetForNewGame();
}

TestHost::~TestHost() {
    player_State.slots = nullptr;
    net_LeaveGame(EXIT_LEFT);
    net_Shutdown();
    game_Start.player_limit = 1;
    game_Role = {};
    game_ResetForNewGame();
}

bool TestHost::Enter() {
    server_ClearMissionState();
    client_BeginMission();
    server_ResetSlotsForMission();
    server_ResetMissionLists();
    server_SetupMissionSlots();
    // A player that cannot be set up ends the entry here, before the client asks to enter.
    if (!player_initPlayer(false)) return false;
    client_EnterGame();
    net_SettleLoopBack();
    return client_State.entered;
}

void TestHost::Tick() {
    net_PollManager();
    client_Tick();
    server_Tick();
}

MessageTrace::MessageTrace() {
    auto note = [this](char way) {
        return [this, way](VexaNPConnection*, uint8_t id, VexaNPEvents::Datagram) {
            text += (text.empty() ? "" : " ") + std::string(1, way) + std::to_string(id);
        };
    };
    net_Manager.protocol->hostEvents.onMessage = note('r');
    net_Manager.protocol->clientEvents.onMessage = note('m');
}

// Both callbacks keep a pointer to this trace, so they go before it does. The protocol is null if
// the host was torn down first.
MessageTrace::~MessageTrace() {
    if (net_Manager.protocol)
        net_Manager.protocol->hostEvents.onMessage = net_Manager.protocol->clientEvents.onMessage = {};
}
