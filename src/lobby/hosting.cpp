#include "lobby/hosting.h"
#include "core/input/keyboard.h"
#include "core/system.h"
#include "core/text/format.h"
#include "game/game.h"
#include "game/settings/settings.h"
#include "lobby/client.h"
#include "lobby/errors.h"
#include "lobby/gate.h"
#include "lobby/lobby.h"
#include "lobby/statements.h"
#include "net/codecs/tickets.h"
#include "net/session/manager.h"
#include "net/session/peers.h"
#include "net/session/session.h"
#include "platform/system/timer.h"
#include "server/slots/slots.h"
#include "vexa/np/connection.h"
#include "vexa/text/address.h"
#include "world/objects/dcb/persondcb.h"
#include <algorithm>

// --- Variables

void QZUClientManager::SetHostVar(VexaVarManager* list, int group, std::string_view name, std::string_view text) {
    list->Set(group, name, text);
}

void QZUClientManager::SetHostVarInt(VexaVarManager* list, int group, std::string_view name, int number) {
    list->SetInt(group, name, number);
}

void QZUClientManager::BuildHostSetup() {
    LobbyClient& lobby = lobby_Client;
    const GameSettings& cfg = cfg_Settings;
    lobby.reconnects = 0;
    lobby.needs_join_ticket = false;
    for (VexaVarManager* list : {&lobby.host_setup, &lobby_HostVars, &lobby_PlayerVars}) list->Clear();
    auto set = [&](const char* name, const std::string& value) {
        for (VexaVarManager* list : {&lobby.host_setup, &lobby_HostVars}) list->Set(0, name, value);
    };
    set("LobbyName", lobby_Gate.lobby_name);
    set("ServerName", cfg.game_name);
    set("Msg", cfg.servermsg);
    set("MaxPlayers", std::to_string(std::clamp(cfg.mpmaxplayers, 1, PLAYERS_MOST)));
    lobby.host_setup.SetInt(0, "Password", !cfg.mphostgamepassword.empty());
    lobby.host_setup.SetInt(0, "Dedicated", cfg.dedicated != 0);
    set("AppId", std::to_string(net_GenerateAppId()));
    set("AccessCodeList", cfg.mpaccesscodelist);
    set("PLoad", "");
    set("Exp", game_Start.expansion);
    set("LAN", std::to_string(cfg.mpskyharborhostlanonly));
    lobby.host_setup.SetInt(0, "ReconnectCounter", 0);
    lobby_LoadCookies();
}

static void FillPlaySetup() {
    VexaVarManager& setup = lobby_Client.play_setup;
    const LobbyLink& link = lobby_Link;
    setup.Clear();
    setup.Set(0, "ServerName", link.server_name);
    setup.Set(0, "IpAddress", VexaNet::AddrToText(link.address));
    setup.SetInt(0, "PortNumber", link.port);
    setup.SetInt(0, "AppId", link.app_id);
    setup.SetInt(0, "Lan", link.lan);
    lobby_LoadCookies();
}

// --- Asking

// From the menus into the state of the request. 1: it may go out.
static int BeginRequest(LobbyState request) {
    LobbyClient& lobby = lobby_Client;
    if (lobby.state == request) return 0;
    if (lobby.state != LOBBY_MENUS) return -1;
    lobby.verdict = {};
    lobby.stop_reason.clear();
    return QZUClientManager::SetState(request) == 0 ? 1 : -1;
}

static int FinishRequest(int sent) {
    if (sent != 0) QZUClientManager::SetState(LOBBY_MENUS);
    return sent;
}

int QZUClientManager::RequestHost(bool currentlyHosting) {
    if (int begun = BeginRequest(LOBBY_ASKS_TO_HOST); begun != 1) return begun;
    return FinishRequest(LobbyStatement("ClientHostRequest")
                             .Set("CurrentlyHosting", currentlyHosting)
                             .Set("VarCheck", 1)
                             .List("Cookie", lobby_Client.cookies)
                             .List("HostSetup", lobby_Client.host_setup)
                             .List("Host", lobby_HostVars)
                             .List("PlayerList", lobby_PlayerVars)
                             .Send());
}

int QZUClientManager::RequestPlay(bool currentlyPlaying) {
    if (int begun = BeginRequest(LOBBY_ASKS_TO_PLAY); begun != 1) return begun;
    return FinishRequest(LobbyStatement("ClientPlayRequest")
                             .Set("CurrentlyPlaying", currentlyPlaying)
                             .List("Cookie", lobby_Client.cookies)
                             .List("PlaySetup", lobby_Client.play_setup)
                             .Send());
}

static int StopWhat(LobbyState request, LobbyState state, LobbyMode mode, const char* statement) {
    LobbyClient& lobby = lobby_Client;
    int result = 0;
    if (lobby.state == request || lobby.state == state) {
        QZUClientManager::SetState(LOBBY_MENUS);
        result = LobbyStatement(statement).Send();
    }
    if (lobby.mode != mode) return result;
    QZUClientManager::SetMode(LOBBY_MODE_MENUS);
    return 1;
}

int QZUClientManager::StopHosting() {
    return StopWhat(LOBBY_ASKS_TO_HOST, LOBBY_HOSTING, LOBBY_MODE_HOSTING, "ClientStopHosting");
}

int QZUClientManager::StopPlaying() {
    return StopWhat(LOBBY_ASKS_TO_PLAY, LOBBY_PLAYING, LOBBY_MODE_PLAYING, "ClientStopPlaying");
}

// --- While the game is hosted

int QZUClientManager::UpdateHost(bool all) {
    bool changed = lobby_HostVars.Changed() || lobby_PlayerVars.Changed();
    if (!lobby_IsHosting() || (!all && !changed)) return 0;
    ListPart part = all ? WHOLE_LIST : CHANGED_ONLY;
    int result = LobbyStatement("ClientHostUpdate")
                     .List("Host", lobby_HostVars, part)
                     .List("PlayerList", lobby_PlayerVars, part)
                     .Send();
    for (VexaVarManager* list : {&lobby_HostVars, &lobby_PlayerVars}) list->MarkAll(0);
    return result;
}

int QZUClientManager::HostPlayerAdded(const ServerPlayerSlot* slot) {
    if (!lobby_IsHosting()) return 0;
    const NetworkConnection* peer = slot->connection;
    const PersonDcb* player = slot->player;
    return LobbyStatement("ClientHostPlayerAdded")
        .Set("PlayerNumber", slot->number)
        .Set("PlayerName", slot->name)
        .Set("PlayerIpAndPort", peer ? VexaNet::AddrPortToText(peer->address, peer->port) : "")
        .Set("PlayerPCID", peer ? peer->info.pc_id : "")
        .Set("PlayerTeam", player ? player->team : slot->team)
        .Set("PlayerType", player ? player->character_class : slot->playerClass)
        .Send();
}

int QZUClientManager::HostPlayerRemoved(const ServerPlayerSlot* slot) {
    if (!lobby_IsHosting()) return 0;
    return LobbyStatement("ClientHostPlayerRemoved").Set("PlayerNumber", slot->number).Send();
}

int QZUClientManager::SendPlayerEnterRequest(const NetworkConnection* peer) {
    static constexpr size_t TICKET_MOST = 512;
    std::string ticket;
    const std::string prefix = net_GetTicketPrefix();
    if (!prefix.empty()) net_FindBlobValue(peer->cookie, net_ConcatKeyName(prefix, "JOINTICKET"), &ticket, TICKET_MOST);
    return LobbyStatement("ClientPlayerEnterRequest")
        .Set("ConnectionId", peer->connection_id)
        .Set("IpAddress", peer->address)
        .Set("PortNumber", peer->port)
        .Set("JoinTicket", ticket)
        .Send();
}

// --- From the service's pages into the game

static constexpr uint32_t ANSWER_LIMIT_MS = 60000;

enum Escape { IGNORES_ESCAPE, ENDS_ON_ESCAPE };
enum WaitEnd { ANSWERED, GIVEN_UP, TIMED_OUT };

// While the lobby thinks about it. The menus stand still: a page of theirs has led here.
static WaitEnd WaitForAnswer(LobbyState request, Escape escape) {
    static constexpr int PAUSE_MS = 10;
    key_FlushEvents();
    for (uint32_t start = time_TickMs(); lobby_Client.state == request; time_Sleep(PAUSE_MS)) {
        QZUClientManager::Pump();
        if (sys_PumpMessages() || sys_CloseAsked()) return GIVEN_UP;
        if (escape == ENDS_ON_ESCAPE && key_Code(key_GetEvent()) == KEY_ESCAPE) return GIVEN_UP;
        if (time_TickMs() - start > ANSWER_LIMIT_MS) return TIMED_OUT;
    }
    return ANSWERED;
}

int QZUClientManager::WaitForHostResult() {
    WaitEnd end = WaitForAnswer(LOBBY_ASKS_TO_HOST, IGNORES_ESCAPE);
    if (end == TIMED_OUT) net_Log("QZU HOSTING FAILED...TIMEOUT WAITING FOR REPLY FROM SKYHARBOR!!!");
    if (end != ANSWERED) StopHosting();
    return end == ANSWERED ? 0 : -1;
}

static int Fail(std::string* errorKey, const std::string& key, const std::string& why) {
    net_Log("QZU %s", why.c_str());
    *errorKey = key;
    return -1;
}

static int StartHosting(std::string* errorKey) {
    net_Log("QZU ATTEMPTING TO START HOSTING");
    if (!QZUClientManager::HasGateInfo()) return Fail(errorKey, "QZEC50", "HOSTING FAILED...GATEINFO NOT OK!!!");
    QZUClientManager::BuildHostSetup();
    if (QZUClientManager::RequestHost(/*currentlyHosting=*/false) != 0)
        return Fail(errorKey, "QZEC51", "HOSTING FAILED...StartHostingSession failed!!!");
    if (QZUClientManager::WaitForHostResult() != 0) return Fail(errorKey, "QZEC52", "HOSTING TIMEOUT!!!");
    if (!lobby_IsHosting())
        return Fail(errorKey, lobby_HostErrorKey(lobby_Client.verdict.code),
                    "HOSTING FAILED...WE'RE NOT IN HOSTING STATE!!!");
    net_Log("QZU HOSTING STARTED!  YIPPEE");
    return 0;
}

static int StartPlaying(std::string* errorKey) {
    net_Log("QZU ATTEMPTING TO START PLAYING");
    FillPlaySetup();
    if (QZUClientManager::RequestPlay(/*currentlyPlaying=*/false) != 0)
        return Fail(errorKey, "QZEC59", "STARTPLAYING failed!");
    WaitEnd end = WaitForAnswer(LOBBY_ASKS_TO_PLAY, ENDS_ON_ESCAPE);
    if (end == GIVEN_UP) net_Log("QZU STARTPLAYING user pressed escape!!!");
    if (end == TIMED_OUT) net_Log("QZU STARTPLAYING timout!!!");
    if (end != ANSWERED) QZUClientManager::StopPlaying();
    if (lobby_Client.state == LOBBY_PLAYING) return 0;
    const char* otherwise = end == TIMED_OUT ? "QZEC02" : end == GIVEN_UP ? "QZEC03" : "QZEC01";
    return Fail(errorKey, lobby_PlayErrorKey(lobby_Client.verdict.code, otherwise),
                text_Format("STARTPLAYING failed.  Not in playing state[%d]!!!", lobby_Client.state));
}

int QZUClientManager::StartHostingOrPlaying(bool hosts, std::string* errorKey) {
    net_Log("QZU START HOSTING OR PLAYING.");
    *errorKey = "QZEC01";
    if (!lobby_IsActive()) {
        net_Log("QZU NOT SET UP!!!");
        return 0;
    }
    if (!lobby_IsValidated())
        return Fail(errorKey, "QZEC49", text_Format("NOT CORRECT STATE[%d]!!!", lobby_Client.state));
    if (int failed = hosts ? StartHosting(errorKey) : StartPlaying(errorKey)) return failed;
    net_Log("QZU MOVING ON TO HOSTING OR PLAYING...");
    return 0;
}
