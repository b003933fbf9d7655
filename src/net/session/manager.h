// The network manager: the one record of the session layer. It owns the protocol that carries the game, with its socket
// and the client's connection, and knows what this program is in the game. net_Init at start-up, net_Shutdown at exit;
// between them the game type, the role and the socket mode say what it does. Hosting and leaving: session.h.
#pragma once
#include "net/session/joining/joininfo.h"
#include "vexa/np/records.h"

class VexaNPManager;
class VexaNPProtocol;
class VexaPingManager;

inline constexpr uint32_t NET_BUILD_NUMBER = 0x01070109;
inline constexpr char NET_VERSION_TEXT[] = "1.7.1.9";

enum NetGameType { NET_NO_NETWORK, NET_ONLINE, NET_LAN, NET_DIRECT };
enum NetRole { ROLE_NONE, ROLE_SERVER, ROLE_CLIENT, ROLE_HOST };   // the last is both
enum SocketMode {
    SOCKET_NONE,
    SOCKET_LOOP_BACK,
    SOCKET_SERVER,
    SOCKET_CLIENT,
    SOCKET_HOST
};   // the last three have one

// The session that this program hosts.
struct NetSessionDesc {
    enum Flag : uint32_t { SIDE_PASSWORDS = 0x10000 };
    std::string name = "Game Name";
    std::string password, side_passwords[2];
    std::string host_text;   // an address; nobody connects by it
    int max_players = 1;
    bool spectators_allowed = true;
    int max_spectators = 20;
    uint32_t flags = 0;     // the GameType; games with sides have SIDE_PASSWORDS
    uint32_t options = 0;   // MatchRuleBits
};

// The messages of the last data packet that the client got, for the diagnostics page.
struct NetPacketRecord {
    static constexpr size_t MOST = 100;
    struct Message {
        int id;
        size_t size;
    };
    std::vector<Message> messages;
    size_t size = 0;
};

struct NetworkManager {
    NetGameType game_type = NET_NO_NETWORK;
    NetRole role = ROLE_NONE;
    SocketMode socket_mode = SOCKET_NONE;
    bool hosting = false;

    VexaNPManager* manager = nullptr;
    VexaNPProtocol* protocol = nullptr;
    VexaNPConnection* client = nullptr;   // to the server, which may be this program
    VexaPingManager* pings = nullptr;     // net_GetPingManager

    std::string country_code;   // of this installation
    NetSessionDesc session;
    NetJoinInfo join_info;
    int32_t connection_id = 0;   // that the server gave the client; 0: none
    int32_t app_id = 0;
    int peers_connected = 0;   // since hosting began
    VexaNPDisconnectInfo last_disconnect;
    NetPacketRecord packet;
};
extern NetworkManager net_Manager;

int net_Init();   // 0, or -1 with a line in the log
void net_Shutdown();

// 0, or -1 for a number that names none. The first two set game_Role.
int net_SetRole(int role);
int net_SetGameType(int type);
int net_SetSocketMode(int mode);   // also -1 when no port is free

void net_ResetSessionDesc();
void net_ResetJoinInfo();
int net_GetPacketSize();   // as the settings allow it, in bytes
void net_ApplyPacketSize();
int net_GenerateAppId();
inline int net_GetAppId() { return net_Manager.app_id; }

int net_GetProtocolModeFlags(int* bandwidthClass = nullptr);   // ticks from one packet to the next
VexaPingManager* net_GetPingManager();                         // made when it is first asked for: it opens a socket
int net_SendRawDatagram(uint32_t address, int port, std::span<const uint8_t> data);

[[gnu::format(printf, 1, 2)]] void net_Log(const char* format, ...);   // into "_connectlog.txt", while that is on
bool net_CloseLog(const char* side);                                   // once a connection stands; false: it was off
