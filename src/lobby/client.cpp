#include "lobby/client.h"
#include "game/settings/settings.h"
#include "lobby/gate.h"
#include "lobby/hosting.h"
#include "lobby/lobby.h"
#include "lobby/statements.h"
#include "net/session/manager.h"
#include "platform/system/timer.h"
#include "vexa/np/connection.h"
#include "vexa/np/enumerator.h"
#include <memory>
#include <utility>

LobbyClient lobby_Client;

// `Stop` destroys the protocol, which must not happen under its own handlers.
static bool isPumping = false, stopsAfterPump = false;

// --- States

int QZUClientManager::SetState(LobbyState state) {
    LobbyClient& lobby = lobby_Client;
    if (!lobby.protocol) return -1;
    if (state == lobby.state) return 0;
    LobbyState before = std::exchange(lobby.state, state);
    uint32_t now = lobby.state_since = time_TickMs();
    if (state != LOBBY_MENUS || lobby_Gate.character_request.empty()) return 0;
    int wait = before == LOBBY_PLAYING ? lobby_Gate.character_delay : lobby_Gate.character_interval;
    if (wait > 0) lobby.next_character_request = std::max(now + static_cast<uint32_t>(wait), 1u);
    return 0;
}

void QZUClientManager::SetMode(LobbyMode mode) {
    if (!lobby_Client.protocol) return;
    lobby_Client.mode = mode;
    lobby_Client.connection->reconnect.on = mode != LOBBY_MODE_NONE;
}

void QZUClientManager::DropConnection() {
    VexaNPConnection* connection = lobby_Client.connection;
    if (!connection) return;
    if (lobby_Client.state == LOBBY_JOINING) SetState(LOBBY_NONE);
    connection->Disconnect();
    if (connection->state == NP_CONNECTING) connection->SetState(NP_ENUMERATING);
    connection->enumerator->Stop();
    connection->enumerator->PurgeSessions();
}

// --- Life

void QZUClientManager::Init() {
    Shutdown();
    lobby_Client.state_since = time_TickMs();
}

void QZUClientManager::Shutdown() {
    Stop();
    StopGateQuery();
    std::destroy_at(&lobby_Client);   // its lists cannot be assigned
    std::construct_at(&lobby_Client);
    for (VexaVarManager* list : {&lobby_HostVars, &lobby_PlayerVars}) list->Clear();
}

void QZUClientManager::Stop() {
    LobbyClient& lobby = lobby_Client;
    if (isPumping) {
        stopsAfterPump = true;
        return;
    }
    if (!lobby.protocol) return;
    lobby.connection->reconnect.on = false;
    lobby.connection->Disconnect();   // its end is noted while all is still there
    VexaNPConnection::Destroy(&lobby.connection);
    VexaNPProtocol::Destroy(&lobby.protocol);
    lobby.drop = LOBBY_NOT_DROPPED;
    lobby.verdict = {};
    lobby.state = LOBBY_NONE;
    lobby.state_since = time_TickMs();
    lobby.mode = LOBBY_MODE_NONE;
    lobby.needs_join_ticket = false;
    lobby.stop_reason.clear();
}

// --- The pump

static void AskForCharacter() {
    static constexpr uint32_t CHECK_INTERVAL_MS = 1000;
    LobbyClient& lobby = lobby_Client;
    uint32_t now = time_TickMs();
    if (lobby.state != LOBBY_MENUS || now - lobby.last_character_check <= CHECK_INTERVAL_MS) return;
    lobby.last_character_check = now;
    bool due = lobby.next_character_request && static_cast<int32_t>(now - lobby.next_character_request) >= 0;
    if (!due || lobby_Gate.character_request.empty()) return;
    int interval = lobby_Gate.character_interval;
    lobby.next_character_request = interval > 0 ? std::max(now + static_cast<uint32_t>(interval), 1u) : 0;
    lobby_LoadCookies();
    LobbyStatement("ClientGLSVSSRequest")
        .Set("GLSVSSRequest", lobby_Gate.character_request)
        .List("Cookie", lobby.cookies)
        .Send();
}

static void Step() {
    static constexpr uint32_t JOIN_LIMIT_MS = 20000;
    static constexpr int BUDGET_MS = 250;
    LobbyClient& lobby = lobby_Client;
    net_Manager.manager->Process(NP_RECEIVE, BUDGET_MS);
    lobby.protocol->Process(NP_EVERYTHING & ~NP_RECEIVE);
    if (stopsAfterPump) return;

    if (lobby.connection->state == NP_FAILED && lobby.mode == LOBBY_MODE_NONE) {
        lobby.connection->SetState(NP_ENUMERATING);
        QZUClientManager::DropConnection();
        lobby.drop = LOBBY_CONNECTION_FAILED;
    }
    if (lobby.connection->state == NP_CONNECTED && lobby.state == LOBBY_CONNECTED) {
        QZUClientManager::SetState(LOBBY_VALIDATING);
        LobbyStatement("ClientConnected").Send();
    }
    bool waitedLong = time_TickMs() - lobby.state_since > JOIN_LIMIT_MS;
    if (lobby.state == LOBBY_JOINING && lobby.mode == LOBBY_MODE_NONE && waitedLong) {
        QZUClientManager::DropConnection();
        lobby.drop = LOBBY_JOIN_TIMED_OUT;
    }
    AskForCharacter();
}

void QZUClientManager::Pump() {
    if (!lobby_Client.protocol || !net_Manager.manager || isPumping) return;
    isPumping = true;
    Step();
    isPumping = false;
    if (std::exchange(stopsAfterPump, false)) Stop();
}
