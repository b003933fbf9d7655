// Commands that the service gives a program which hosts a game: a word, an argument and a text. Those for one player
// end in how they are named: "PuntPlayerByName Vic".
#include "server/admin/console/commands.h"
#include "combat/player/hands/select.h"
#include "core/text/format.h"
#include "core/text/names.h"
#include "game/game.h"
#include "game/role.h"
#include "lobby/client.h"
#include "lobby/hosting.h"
#include "lobby/lobby.h"
#include "net/client/handlers/handlers.h"
#include "net/messages/combat.h"
#include "net/messages/talk.h"
#include "net/session/manager.h"
#include "net/session/send.h"
#include "net/session/session.h"
#include "server/admin/advertise.h"
#include "server/rules/gameover.h"
#include "server/rules/teams.h"
#include "server/senders.h"
#include "server/server.h"
#include "server/slots/loadout.h"
#include "server/slots/slots.h"
#include "vexa/text/address.h"
#include "world/env/daytime.h"
#include "world/objects/dcb/persondcb.h"
#include "world/objects/dcb/pools.h"
#include <algorithm>
#include <cstdlib>

struct HostCommand {
    std::string word, argument, text;
    bool has_argument = false;
    int Number() const { return static_cast<int>(std::strtol(argument.c_str(), nullptr, 10)); }
};

// --- To one player

static void Punt(ServerPlayerSlot* slot, const HostCommand& command) {
    static constexpr int PUNTED_BY_LOBBY = 39;
    if (slot->isHostSlot)
        QZUClientManager::StopHosting();
    else
        slot->Disconnect("", PUNTED_BY_LOBBY, command.word);
}

static void TextToPlayer(ServerPlayerSlot* slot, const HostCommand& command) {
    server_SendText(slot, CHANNEL_LOBBY, command.text);
}
static void EchoToPlayer(ServerPlayerSlot* slot, const HostCommand& command) {
    server_SendText(slot, CHANNEL_LOG, command.text);
}

static void Kill(ServerPlayerSlot* slot, const HostCommand&) { admin_KillPlayer(slot->player); }

static void ChangeTeam(ServerPlayerSlot* slot, const HostCommand&) {
    int team = slot->player->team;
    if (team != 1 && team != 2) return;
    server_SetPlayerTeam(slot->player, 3 - team);
    server_SendText(slot, CHANNEL_LOBBY, "Changing team....");
}

// A guest counts their rounds themselves, so they are told.
static void Reload(ServerPlayerSlot* slot, const HostCommand&) {
    if (slot->isHostSlot) return player_ResetAmmo(slot->player);
    server_RearmSlot(slot);
    server_SendLoadout(slot);
}
static void Disarm(ServerPlayerSlot* slot, const HostCommand&) {
    player_EmptyClips(slot->player);
    const ReloadMessage told{{.object = dcb_HandleOf(slot->player), .value = ReloadMessage::DISARMED}};
    if (!slot->isHostSlot) net_Send(ToSlot(slot), told);
}

enum Needs { ANY_SLOT, ANY_SLOT_AND_TEXT, IN_GAME };
static constexpr struct {
    const char* name;
    Needs needs;
    void (*run)(ServerPlayerSlot* slot, const HostCommand& command);
} PLAYER_COMMANDS[] = {
    {"PuntPlayer", ANY_SLOT, Punt},
    {"TextChatPlayer", ANY_SLOT_AND_TEXT, TextToPlayer},
    {"CmdEchoPlayer", ANY_SLOT_AND_TEXT, EchoToPlayer},
    {"KillPlayer", IN_GAME, Kill},
    {"ChangeTeam", IN_GAME, ChangeTeam},
    {"SwapTeam", IN_GAME, ChangeTeam},
    {"ReloadPlayer", IN_GAME, Reload},
    {"DisarmPlayer", IN_GAME, Disarm},
};

static ServerPlayerSlot* FindSlot(const std::string& selector, const HostCommand& command) {
    if (name_Same(selector, "ByIndex")) return server_GetSlot(command.Number());
    if (name_Same(selector, "ByName")) return server_FindSlotByNameOrNumber(command.argument);
    if (name_Same(selector, "ByPCID")) return server_FindSlotByAccount(command.argument);
    uint32_t address = 0;
    int port = 0;
    bool isPlace = name_Same(selector, "ByIpAndPort") &&
                   VexaNet::ParseHostPort(command.argument, /*lookUp=*/false, &address, &port) == 0;
    return isPlace ? server_FindSlotByAddress(address, port) : nullptr;
}

static bool RunForPlayer(const HostCommand& command) {
    for (const auto& row : PLAYER_COMMANDS) {
        if (!name_Begins(command.word, row.name)) continue;
        ServerPlayerSlot* slot =
            command.has_argument ? FindSlot(command.word.substr(std::string_view(row.name).size()), command) : nullptr;
        bool fits = slot && slot->inUse && (row.needs != IN_GAME || (slot->IsInGame() && slot->player)) &&
                    (row.needs != ANY_SLOT_AND_TEXT || !command.text.empty());
        if (fits) row.run(slot, command);
        return true;
    }
    return false;
}

// --- To the whole game

static void TextToAll(const HostCommand& command) {
    if (command.argument.empty()) return;
    net_Send(TO_PLAYERS, TextMessage{.channel = CHANNEL_LOBBY, .text = command.argument});
    if (!game_Role.client) client_ShowChannelMessage(NOBODY, CHANNEL_LOBBY, command.argument);
}

static void EndMission(const HostCommand& command) {
    static constexpr const char* TEAMS[] = {"Green", "Blue", "Red", "Yellow", "Violet"};
    static constexpr int END_FRAMES = 10 * TICKS_PER_SECOND;
    int winner = std::clamp(command.Number(), 0, 4);
    for (int team = 0; team < 5; ++team)
        if (name_Same(command.argument, TEAMS[team])) winner = team;
    server_GameOver(winner);
    server_State.end_countdown = END_FRAMES;
}

static void Earthquake(const HostCommand& command) {
    static constexpr int USUAL = 30, MOST = 40, TICKS_EACH = 6;
    envState.tremorTicks = (command.has_argument ? std::clamp(command.Number(), 0, MOST) : USUAL) * TICKS_EACH;
}

static void Lightning(const HostCommand&) {
    envState.nearStrikeTicks = 16;
    net_Send(TO_PLAYERS, ClientCommandMessage{{"SETFLASH1 16"}});
}

// "1830" is half past six.
static void TimeOfDay(const HostCommand& command) {
    static constexpr int MINUTE = 0x44400, NOON = 1200;
    int value = command.has_argument ? command.Number() : NOON;
    if (value < 0 || value > 2399) value = NOON;
    int minutes = value / 100 * 60 + value % 100;
    env_SetTimeOfDay(minutes / 60 * CLOCK_HOUR + minutes % 60 * MINUTE);
}

static void SetText(const char* key, const char* variable, std::string MatchRules::*running, const std::string& text) {
    if (!cfg_SetValue(key, '"' + text_Quotable(text) + '"', CfgLife::KEPT)) return;
    if (running) game_Match.*running = cfg_Settings.*running;
    for (VexaVarManager* list : {&lobby_Client.host_setup, &lobby_HostVars}) list->Set(0, variable, text);
    net_RepublishSession();
    server_PublishInfo();
    cfg_SaveGameCfg();
}

static void SetServerName(const HostCommand& command) {
    SetText("game_name", "ServerName", &MatchRules::game_name, command.argument.substr(0, 31));
}
static void SetServerMsg(const HostCommand& command) {
    SetText("servermsg", "Msg", /*running=*/nullptr, command.argument.substr(0, 127));
}

static void SetMPReset(const HostCommand& command) {
    if (cfg_SetValue("mpreset", std::to_string(command.Number()), CfgLife::KEPT)) cfg_SaveGameCfg();
}

static constexpr struct {
    const char* name;
    bool needs_argument;
    void (*run)(const HostCommand& command);
} GAME_COMMANDS[] = {
    {"TextChatServer", true, TextToAll}, {"Cycle", false, EndMission},           {"EndMission", false, EndMission},
    {"GameOver", false, EndMission},     {"Earthquake", false, Earthquake},      {"Lightning", false, Lightning},
    {"TimeOfDay", false, TimeOfDay},     {"SetServerName", true, SetServerName}, {"SetServerMsg", true, SetServerMsg},
    {"SetMPReset", true, SetMPReset},
};

void lobby_RunHostCommand(std::string_view line) {
    if (!game_Role.host || !net_Manager.hosting) return;
    std::vector<std::string> words = VexaStr::Tokenize(line);
    if (words.empty()) return;
    words.resize(std::max<size_t>(words.size(), 3));
    HostCommand command{words[0], words[1], words[2], !words[1].empty()};
    if (RunForPlayer(command)) return;
    for (const auto& row : GAME_COMMANDS)
        if (name_Same(command.word, row.name) && (command.has_argument || !row.needs_argument)) row.run(command);
}
