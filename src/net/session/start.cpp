// The starts of a session: a game for one player is one without a network, which they host and join.
#include "combat/weapons/classes/charattr.h"
#include "core/log/log.h"
#include "game/game.h"
#include "game/gametypes.h"
#include "game/settings/profile.h"
#include "lobby/gate.h"
#include "net/client/client.h"
#include "net/session/manager.h"
#include "net/session/session.h"
#include "server/server.h"

// They go into the session, not into the settings, which are written when the program ends.
static constexpr uint32_t SINGLE_PLAYER_RULES = 0x3A06;

static NetSessionDesc SinglePlayerSession() {
    return {.name = "SINGLEPLAYERGAME",
            .host_text = cfg_Settings.internet_address,
            .spectators_allowed = false,
            .max_spectators = 0,
            .flags = static_cast<uint32_t>(cfg_Settings.mp_gametype),
            .options = SINGLE_PLAYER_RULES};
}

static NetSessionDesc HostedSession() {
    return {.name = cfg_Settings.game_name,
            .password = cfg_Settings.mphostgamepassword,
            .side_passwords = {cfg_Settings.mphostsidepassworda, cfg_Settings.mphostsidepasswordb},
            .spectators_allowed = cfg_Settings.mpnumspectatorsmax != 0,
            .max_spectators = cfg_Settings.mpnumspectatorsmax,
            .flags = static_cast<uint32_t>(game_Start.game_type),
            .options = cfg_GetHostedRules()};
}

NetJoinInfo net_DescribePlayer() {
    NetJoinInfo info{.version_text = NET_VERSION_TEXT,
                     .country_code = net_Manager.country_code,
                     .expansion = game_Start.expansion,
                     .player_name = game_Start.player_name,
                     .packet_size = net_GetPacketSize()};
    for (int side = 0; side < 2; ++side) {
        info.skins[side] = game_Start.combination[side];
        info.classes[side] = game_Start.character_class[side];
        info.voices[side] = static_cast<int8_t>(game_Start.voice[side]);
    }
    return info;
}

struct SessionKind {
    NetGameType type;
    NetRole role;
    SocketMode socket;
    int players, gameType;
};

// Every step relies on those before it.
static bool Start(const SessionKind& kind, NetSessionDesc (*describe)()) {
    if (!profile_ApplySessionOptions()) {
        log_Problem("The game cannot be started: no player profile is chosen");
        return false;
    }
    net_StopSession();
    net_SetGameType(kind.type);
    net_SetRole(kind.role);
    net_SetSocketMode(kind.socket);
    profile_Save();

    game_Start.save_slot = 0;
    game_Start.player_limit = kind.players;
    game_Start.game_type = kind.gameType;
    server_Start();
    profile_ApplyToGame();

    NetSessionDesc session = describe();
    session.max_players = kind.players;
    NetJoinInfo info = net_DescribePlayer();
    if (net_StartHost(&session, &info) < 0) return false;
    game_ResetForNewGame();
    server_ResetSession();
    charattr_ApplyProfileSwitches();
    return true;
}

bool net_StartSinglePlayer() {
    return Start({NET_NO_NETWORK, ROLE_HOST, SOCKET_LOOP_BACK, 1, GAMETYPE_SINGLE}, SinglePlayerSession);
}

bool net_StartLanHost() {
    bool plays = !cfg_Settings.dedicated;
    return Start({NET_LAN, plays ? ROLE_HOST : ROLE_SERVER, plays ? SOCKET_HOST : SOCKET_SERVER,
                  cfg_Settings.mpmaxplayers, game_Start.game_type},
                 HostedSession);
}

// The lobby has accepted the game at the address of the socket that is open.
bool net_StartOnlineHost(int places) {
    if (!QZUClientManager::HasGateInfo()) {
        log_Problem("The game cannot be hosted online: the service has named no lobby");
        return false;
    }
    return Start(
        {NET_ONLINE, cfg_Settings.dedicated ? ROLE_SERVER : ROLE_HOST, SOCKET_HOST, places, game_Start.game_type},
        HostedSession);
}
