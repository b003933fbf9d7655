// Peers: the host's record of each connection, its own player's among them, with how far it has come in joining.
// A record lives from the protocol's "peer added" to its "peer removed"; it points to its player slot, and back.
#pragma once
#include "core/bytes/bytes.h"
#include "net/session/gate.h"
#include "net/session/joining/joininfo.h"
#include "net/session/rates.h"
#include <list>

struct ServerPlayerSlot;
class VexaNPProtocol;

enum JoinState {
    JOIN_NONE,   // also the host's own player until they enter
    JOIN_CONNECTED,
    JOIN_PASSWORD,
    JOIN_LOBBY_PENDING,
    JOIN_LOBBY_ASKED,
    JOIN_PROBING = 6,
    JOIN_QUEUED,
    JOIN_ADMITTED,   // they have a slot, or the mission is changing
    JOIN_SETUP,
    JOIN_IN_GAME,
    JOIN_AFTER_GAME,
};
enum JoinGroup { PEERS_JOINING, PEERS_QUEUED, PEERS_PLAYING };

// Why the game ends a connection; the client looks the number up in "MPGameDisconnectCodes".
enum DisconnectCode { PUNT_BANNED = 33, PUNT_VOTED_OFF = 40, PUNT_NO_LOBBY = 42, PUNT_BY_LOBBY = 44 };

inline constexpr char WHY_FULL[] = "FULL";   // with PUNT_BANNED: who gives way to a newcomer reads that

struct NetworkConnection {
    VexaNPConnection* np = nullptr;
    int32_t connection_id = 0;   // both ends know it; the player's object carries it
    uint32_t address = 0;        // 0: this program's own player
    int port = 0;
    NetJoinInfo info;
    bool spectator = false;
    ServerPlayerSlot* slot = nullptr;   // null until they are admitted
    int32_t squad_id = 0;               // of the lobby
    std::string squad_name, squad_tag;

    JoinState state = JOIN_NONE;
    uint32_t state_since = 0;   // milliseconds of the system
    uint32_t queued_ms = 0, setup_ms = 0, in_game_ms = 0, after_game_ms = 0;
    uint32_t closing_since = 0;   // milliseconds of the system
    RequestAccount requests;

    // --- joining
    Bytes cookie;             // of the player's profile, in online games: names and values
    bool duplicate = false;   // another connection with their account came later
    int bandwidth_class = 0;
    uint16_t probe_value = 0;
    NetRateSampler rates;
    uint32_t queue_number = 0;         // rises towards the queue's end; 0: they are not in it
    uint32_t queue_message_time = 0;   // milliseconds of the system; 0: they were told no place yet

    bool IsLocal() const { return address == 0; }
};

std::list<NetworkConnection>& net_Peers();                            // in the order in which they came
NetworkConnection* net_GetPeer(const VexaNPConnection* connection);   // null: no peer of this host
int net_CountPeers(JoinGroup group);
NetworkConnection* net_FindWhoBlocks(uint32_t newcomer);   // the server to a newcomer from that address; null: nobody

// All of these accept null.
void net_SetPeerState(NetworkConnection* peer, JoinState state);
int net_DisconnectPeer(NetworkConnection* peer, std::string_view text, int code, std::string_view reason);
bool net_IsPeerClosing(const NetworkConnection* peer);
void net_SetPeerCookie(NetworkConnection* peer, std::span<const uint8_t> blob);

void net_AttachLocalSlot(int slot);   // to the host's own connection, if there is one
void net_InstallHostCallbacks(VexaNPProtocol* protocol);
