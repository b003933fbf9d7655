// The lobby client: this program's connection to the online service's lobby. It speaks a protocol of its own over the
// game's socket, so that the lobby sees the address at which the game is hosted: changing the socket mode ends it.
//
//     Connect           0, or a negative code with which all is stopped again (errors.h has the player's text)
//     WaitConnected     in every tick, until it is 0
//     FinishConnectWait
//     WaitValidated
//     FinishValidateWait
//
// Pump runs in every tick and in every loop that waits. Main thread only.
#pragma once
#include "vexa/data/vars.h"

struct VexaNPConnection;
class VexaNPProtocol;

enum LobbyState {
    LOBBY_NONE,
    LOBBY_JOINING,   // looks for the lobby and connects
    LOBBY_CONNECTED,
    LOBBY_VALIDATING,   // it checks who the player is
    LOBBY_MENUS,        // all is well; nothing is hosted or joined. These and the following are validated
    LOBBY_ASKS_TO_HOST,
    LOBBY_HOSTING,
    LOBBY_ASKS_TO_PLAY,
    LOBBY_PLAYING,
};

// What the player does there. A lost connection comes back by itself unless it is nothing.
enum LobbyMode { LOBBY_MODE_NONE, LOBBY_MODE_MENUS, LOBBY_MODE_HOSTING, LOBBY_MODE_PLAYING };

enum LobbyDrop { LOBBY_NOT_DROPPED, LOBBY_JOIN_TIMED_OUT, LOBBY_CONNECTION_FAILED };

// Why the lobby refused or ended something: errors.h names the codes.
struct LobbyVerdict {
    int code = 0, parameters[2] = {};
};

struct LobbyClient {
    VexaNPProtocol* protocol = nullptr;   // null: the client is not active
    VexaNPConnection* connection = nullptr;
    LobbyState state = LOBBY_NONE;
    uint32_t state_since = 0;   // milliseconds of the system
    LobbyMode mode = LOBBY_MODE_NONE;
    LobbyDrop drop = LOBBY_NOT_DROPPED;
    LobbyVerdict verdict;      // the last one
    std::string stop_reason;   // by which it ended the hosting: goes with net_GetLastErrorText

    VexaVarManager identity, cookies;
    VexaVarManager host_setup, play_setup;   // lobby_HostVars and lobby_PlayerVars go with the first
    VexaVarManager server_vars;              // that came with its consent to host

    std::string service_name = "???", web_domain = "???";   // of the lobby
    std::string user_id, session_id;
    std::string game_server_id;       // of the hosted game
    bool needs_join_ticket = false;   // it wants to be asked about each player of the hosted game
    int reconnects = 0;               // while this game was hosted

    uint32_t last_character_check = 0, next_character_request = 0;   // milliseconds of the system; 0: none is due
};
extern LobbyClient lobby_Client;

inline bool lobby_IsActive() { return lobby_Client.protocol; }
inline bool lobby_IsConnected() { return lobby_Client.state >= LOBBY_CONNECTED; }
inline bool lobby_IsValidated() { return lobby_Client.state >= LOBBY_MENUS; }
inline bool lobby_IsHosting() { return lobby_Client.state == LOBBY_HOSTING; }

namespace QZUClientManager {

void Init();   // net_Init and net_Shutdown call these two
void Shutdown();
void Stop();   // from one of its own handlers: as soon as the pump is over
void Pump();

bool IsLookingUpNames();   // of the lobbies; Connect would wait for them
int Connect();             // 0 also where there is nothing to do: no online game, no such lobby, or it is at it already
int WaitConnected();       // 1: go on waiting
int FinishConnectWait();
int WaitValidated();
int FinishValidateWait();
int ConnectAndJoin();   // all five, for a server

int SetState(LobbyState state);   // -1: not active
void SetMode(LobbyMode mode);
void DropConnection();

}   // namespace QZUClientManager
