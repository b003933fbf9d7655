// The games of others: finding them on the LAN, and the client's connection to one of them. Admission follows it:
// net/client/admission.h. Game type, role and socket mode are set before.
// The game itself does not call net_GetSessionCount and net_FindSessionByName.
#pragma once
#include "net/session/joining/joininfo.h"
#include "vexa/np/enumerator.h"

using NetworkSession = VexaNPSession;
uint32_t net_FlagsOf(const NetworkSession& session);   // ServerFlags
int net_GameTypeOf(const NetworkSession& session);     // of the mission that it plays; -1: it does not say

int net_CreateClientConnection();   // in place of an older one. 0, or -1: no LAN or online game
// Begins to look. `host` is an address with or without a port, or empty for whoever hears a broadcast. In an online
// game without `lanSearch` it is the game of lobby_Link. -1: no connection, or no such host.
int net_JoinGame(bool lanSearch, std::string_view host = {});
void net_RefreshLanSearch();
void net_StopLanSearch();
void net_PurgeSessionList();

// Those that were found, are of the wanted kind of network, and still answer.
std::vector<const NetworkSession*> net_Sessions();
inline int net_GetSessionCount() { return static_cast<int>(net_Sessions().size()); }
const NetworkSession* net_FindSessionByName(std::string_view serverId);   // null: none

// Whom the "PreMenu" state joins: the command line or a menu says it. In an online game without an address it is the
// game of lobby_Link.
struct NetJoinTarget {
    std::string address = {};    // with or without a port; empty: the first game that answers
    std::string password = {};   // the game's, or that of a side
    int8_t side = -1;            // 0, 1, or -1 for either
    bool only_watches = false;
    std::string spectator_password = {};
};
extern NetJoinTarget net_JoinTarget;

int net_StartDirectJoin(const NetworkSession* session, std::string_view password, const NetJoinInfo& info);   // 0 or -1
int net_PollConnectResult();   // 1 while it connects, 0 connected, -1 refused or lost

// With every poll of the network: ends the connection to a server that has ended without a word.
void net_WatchServer();
