// The session: hosting a game and leaving it, and the steps that move its messages. A game for one player is hosted
// like any other, without a socket: their client and the server talk through the protocol's loop-back.
// The games of others: lan.h.
#pragma once
#include <cstdint>
#include <string>
#include <string_view>

struct NetJoinInfo;
struct NetSessionDesc;

inline constexpr char NET_NO_NAME[] = "???";

// From the chosen mission in game_Start and the current profile to a running host whose own player is connected. The
// caller then queues "Game Loop". False, with a line in the log: nothing runs.
bool net_StartSinglePlayer();
bool net_StartLanHost();                // as cfg_Settings describes the game
bool net_StartOnlineHost(int places);   // likewise, once the lobby lists it; for so many players

// Game type, role and socket mode are set before. 0; -1: an argument is missing; -2: it failed, with a line in the log.
int net_StartHost(const NetSessionDesc* session, const NetJoinInfo* info);
void net_ApplySessionRules();   // over game_Match and game_Start, whenever those were copied from settings and profile
void net_RepublishSession();    // when its name, a password, the game's type or a rule has changed
void net_StopSession();
void net_LeaveGame(int reason);   // an ExitReason; also ends the own server
void net_DisconnectClient(std::string_view text);
void net_WatchClientConnection();   // for the session's own files: a new one tells of its start and its end

// What a session advertises.
enum ServerFlag : uint32_t {
    SERVER_MAY_CHANGE_TEAM = 0x4,
    SERVER_PASSWORD = 0x8,
    SERVER_SIDE_B_PASSWORD = 0x10,
    SERVER_SIDE_A_PASSWORD = 0x20,
    SERVER_LAN = 0x100,
    SERVER_DIRECT = 0x200,
    SERVER_ONLINE = 0x400,
    SERVER_NOT_ONLINE = 0x800,
    SERVER_SPECTATORS = 0x2000,
    SERVER_SPECTATOR_PASSWORD = 0x4000,
    SERVER_PERMANENT_DEATH = 0x8000,
    SERVER_FREE_SNIPER_ZOOM = 0x10000,
};
uint32_t net_ComputeServerFlags();   // 0 outside network games

// Who joins has one password to give. Where a side has its own, the game's opens only the sides that have none.
bool net_HasSidePasswords();
std::string net_GetSidePassword(int team);   // "": it needs none, or the protocol has asked for the game's

std::string net_GetTicketPrefix();   // of the names in players' cookies (codecs/tickets.h); "": not online

bool net_IsClientConnected();
int net_GetConnectionId();       // of this program's client; 0 without a connection
int net_SecondsSinceConnect();   // since its server was last heard; 0 on the host

// A tick polls first. Each side then delivers early, which runs its handlers, and sends last.
void net_PollManager();
void net_PumpClientPhase1();
void net_PumpClientPhase2();
void net_PumpHostPhase1();
void net_PumpHostPhase2();

// Between ticks: lets the host and its own player say all that they have to, and answer it.
void net_SettleLoopBack();
