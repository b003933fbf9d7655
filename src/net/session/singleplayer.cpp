// The start of a game for one player: a session without a network, which he hosts and joins.
#include "combat/weapons/classes/charattr.h"
#include "core/log/log.h"
#include "game/game.h"
#include "game/gametypes.h"
#include "game/settings/profile.h"
#include "net/client/client.h"
#include "net/session/manager.h"
#include "net/session/session.h"
#include "server/server.h"

// They go into the session, not into the settings, which are written when the program ends.
static constexpr uint32_t SINGLE_PLAYER_RULES = 0x3A06;

static NetSessionDesc Description() {
    return {.name = "SINGLEPLAYERGAME",
            .host_text = cfg_Settings.internet_address,
            .max_players = 1,
            .spectators_allowed = false,
            .max_spectators = 0,
            .flags = static_cast<uint32_t>(cfg_Settings.mp_gametype),
            .options = SINGLE_PLAYER_RULES};
}

static NetJoinInfo JoinInfo() {
    NetJoinInfo info{.version_text = NET_VERSION_TEXT,
                     .country_code = net_Manager.country_code,
                     .expansion = game_Start.expansion,
                     .player_name = game_Start.playerName,
                     .packet_size = NET_PACKET_MOST};
    for (int side = 0; side < 2; ++side) {
        info.skins[side] = game_Start.combination[side];
        info.classes[side] = game_Start.characterClass[side];
        info.voices[side] = static_cast<int8_t>(game_Start.voice[side]);
    }
    return info;
}

bool net_StartSinglePlayer() {
    if (!profile_ApplySessionOptions()) {
        log_Problem("The game cannot be started: no player profile is chosen");
        return false;
    }
    net_StopSession();
    net_SetGameType(NET_NO_NETWORK);
    net_SetRole(ROLE_HOST);
    net_SetSocketMode(SOCKET_LOOP_BACK);
    profile_Save();

    game_Start.saveSlot = 0;
    game_Start.playerLimit = 1;
    game_Start.delayMultiplier = 1;
    game_Start.gameType = GAMETYPE_SINGLE;
    game_Start.missionsEnded = 0;
    server_Start();
    profile_ApplyToGame();

    NetSessionDesc session = Description();
    NetJoinInfo info = JoinInfo();
    if (net_StartHost(&session, &info) < 0) return false;
    game_ResetForNewGame();
    server_ResetSession();
    charattr_ApplyProfileSwitches();
    return true;
}
