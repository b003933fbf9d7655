// What the lobby says:
//
// | Statement | with | |
// |---|---|---|
// | ServerStartVerify | | who is this? |
// | ServerVerifyResult | Success, SessIdString | |
// | ServerHostResult | Success, the verdict; ServerVarList | it lists the game, or does not |
// | ServerPlayerEnterResult | ConnectionId, Success, the verdict, AccessCodeList | whether a player may come in |
// | ServerStopHosting, ServerStopPlaying | the verdict | |
// | ServerPlayResult | Success, the verdict | |
// | ServerLeaveSkyharbor | the verdict | the player has to go |
// | ServerCommand | Cmd | commands.cpp |
// | ServerGLSVSSResults | GLSVSSResults | the record of the player's character |
//
// The verdict is MsgCode, MsgParam1 and MsgParam2. The service's own statistics have statements, too, which say nothing
// here. Names count in any letter case.
#include "core/log/log.h"
#include "core/system.h"
#include "core/text/format.h"
#include "game/game.h"
#include "lobby/client.h"
#include "lobby/errors.h"
#include "lobby/hosting.h"
#include "lobby/lobby.h"
#include "lobby/statements.h"
#include "menu/online.h"
#include "net/session/joining/joinqueue.h"
#include "net/session/manager.h"
#include "net/session/peers.h"
#include "server/admin/advertise.h"
#include "vexa/np/connection.h"
#include <algorithm>
#include <cstdlib>

// Text that does not start with a number counts as 0, so an empty Success means a refusal. A value
// beyond 32 bits keeps only its low ones: 4294967295 becomes -1.
static int Number(const VexaStatementObject& statement, const char* name) {
    return static_cast<int>(std::strtoll(statement.GetValue(name).c_str(), nullptr, 10));
}

static LobbyVerdict ReadVerdict(const VexaStatementObject& statement) {
    return {Number(statement, "MsgCode"), {Number(statement, "MsgParam1"), Number(statement, "MsgParam2")}};
}

// The verdict is stored before the state changes, so that whoever sees the menu state finds the
// reason for it already in place.
static void BackToMenus(const LobbyVerdict& verdict) {
    lobby_Client.verdict = verdict;
    QZUClientManager::SetState(LOBBY_MENUS);
    QZUClientManager::SetMode(LOBBY_MODE_MENUS);
}

// --- Who the player is

static void OnServerStartVerify(const VexaStatementObject&) {
    // The cookies are read again for each check, as they can have changed since the last one. The
    // session sent along is the one that lobby_Client holds, which OnServerVerifyResult keeps from
    // the lobby's last good answer.
    lobby_LoadCookies();
    LobbyStatement("ClientRequestVerifyResult")
        .Set("SessIdString", lobby_Client.session_id)
        .List("Cookie", lobby_Client.cookies)
        .Send();
}

// After a lost connection the game goes on, and the lobby has to learn of it again.
static void ResumeHosting() {
    LobbyClient& lobby = lobby_Client;
    // A count above 0 also tells OnServerHostResult later that this is a resumed game, whose
    // variables have to be sent in full. It is raised and stored before the request is made.
    ++lobby.reconnects;
    lobby.host_setup.SetInt(0, "ReconnectCounter", lobby.reconnects);
    QZUClientManager::RequestHost(/*currentlyHosting=*/true);
}

// Decides what follows a connection, new or restored. A refusal drops the connection and leaves
// neither a mode nor a state; a success goes on with whatever the mode says was under way.
static void OnServerVerifyResult(const VexaStatementObject& statement) {
    LobbyClient& lobby = lobby_Client;
    if (!Number(statement, "Success")) {
        QZUClientManager::DropConnection();
        QZUClientManager::SetMode(LOBBY_MODE_NONE);
        QZUClientManager::SetState(LOBBY_NONE);
        return;
    }
    lobby.session_id = statement.GetValue("SessIdString").substr(0, 127);
    QZUClientManager::SetState(LOBBY_MENUS);
    // The mode is asked and not the state, because the line before has just set the state to the
    // menus. The mode still tells what the program did before the connection was lost.
    if (lobby.mode == LOBBY_MODE_HOSTING)
        ResumeHosting();
    else if (lobby.mode == LOBBY_MODE_PLAYING)
        QZUClientManager::RequestPlay(/*currentlyPlaying=*/true);
    else
        QZUClientManager::SetMode(LOBBY_MODE_MENUS);
}

// --- Hosting

static void ReadServerVars(const VexaStatementObject& statement) {
    VexaVarManager& vars = lobby_Client.server_vars;
    // Each answer replaces the variables of the one before, so none of an earlier game's settings
    // linger.
    vars.Clear();
    for (const VexaStatementObject& list : statement.children) {
        bool isOurs = VexaStr::EqualNoCase(list.name, "ServerVarList") &&
                      VexaStr::EqualNoCase(list.GetValue("VarList"), "HostCommands");
        if (!isOurs) continue;
        for (const VexaStatementObject& variable : list.children) {
            // Names are cut to 63 characters, and a variable without a name is left out. The group
            // comes from VarFNum; the value is taken at its full length.
            std::string name = variable.GetValue("VarName").substr(0, 63);
            if (VexaStr::EqualNoCase(variable.name, "ServerVar") && !name.empty())
                vars.Set(Number(variable, "VarFNum"), name, variable.GetValue("VarValue"));
        }
    }
}

// An answer that comes after the player has given up changes nothing.
static void OnServerHostResult(const VexaStatementObject& statement) {
    LobbyClient& lobby = lobby_Client;
    if (lobby.state != LOBBY_ASKS_TO_HOST && lobby.state != LOBBY_HOSTING) return;
    // Read before Success is looked at, so the variables that come with a refusal are kept too.
    ReadServerVars(statement);
    if (!Number(statement, "Success")) return BackToMenus(ReadVerdict(statement));

    // These start as 0 and empty, which stand for "no ticket needed" and "no id".
    int needsTicket = 0;
    std::string id;
    lobby.server_vars.FindInt("HostRequiresJoinTicket", /*group=*/nullptr, &needsTicket);
    lobby.server_vars.Find("GSID", /*group=*/nullptr, &id);
    lobby.needs_join_ticket = needsTicket != 0;
    lobby_SetGameServerId(id);
    QZUClientManager::SetState(LOBBY_HOSTING);
    QZUClientManager::SetMode(LOBBY_MODE_HOSTING);
    // A first listing ends here. After a reconnect the lobby has to get the variables again:
    // marking each entry makes a list that is sent as CHANGED_ONLY carry them all.
    if (lobby.reconnects == 0) return;
    for (VexaVarManager* list : {&lobby_HostVars, &lobby_PlayerVars}) list->MarkAll(1);
    server_PublishInfo();   // all of it
}

static void OnServerStopHosting(const VexaStatementObject& statement) {
    // Has to be asked before BackToMenus, which moves the state and the mode away from hosting.
    bool wasListed = lobby_IsHosting();
    BackToMenus(ReadVerdict(statement));
    const LobbyVerdict& verdict = lobby_Client.verdict;
    lobby_Client.stop_reason = QZUClientManager::MsgCodeName(verdict.code);
    if (wasListed) log_Problem("The online service lists this game no more: %s", lobby_Client.stop_reason.c_str());
    // The line goes out only while there is a session protocol; the state and the stop reason
    // above are set either way.
    if (net_Manager.protocol)
        net_Manager.protocol->inOut.Write(
            text_Format("SKYHARBOR STOP HOSTING.  qzuservermsgcode=%d, qzuservermsgparam1=%d, qzuservermsgparam2=%d",
                        verdict.code, verdict.parameters[0], verdict.parameters[1]));
}

// The others are still in the queue's hands, or have gone.
static NetworkConnection* FindAskedPeer(int connectionId) {
    auto found = std::ranges::find(net_Peers(), connectionId, &NetworkConnection::connection_id);
    // The end is tested first, because `found` may not be followed there. `np` has to be set,
    // since a refusal writes its reason through it.
    bool waits = found != net_Peers().end() && found->np && found->state == JOIN_LOBBY_ASKED;
    return waits ? &*found : nullptr;
}

// Only a peer in JOIN_LOBBY_ASKED is touched. A success moves it on to JOIN_PROBING, so a second
// answer with the same id finds nobody and has no effect.
static void OnServerPlayerEnterResult(const VexaStatementObject& statement) {
    NetworkConnection* peer = FindAskedPeer(Number(statement, "ConnectionId"));
    if (!peer) return;
    if (Number(statement, "Success")) {
        net_SetPeerState(peer, JOIN_PROBING);
        net_SendBandwidthProbe(peer, 0);
        return;
    }
    // The reason has to be in place before the peer is disconnected, as the call below passes only
    // empty texts. The lobby's own code travels in number1.
    peer->np->SetDisconnectInfo({.side = VexaNPDisconnectInfo::HOST,
                                 .code = VexaNPDisconnectInfo::GAME,
                                 .number1 = ReadVerdict(statement).code,
                                 .text = "QZU:QZPENTERFAIL",
                                 .secondCode = PUNT_BY_LOBBY});
    net_DisconnectPeer(peer, "", PUNT_BY_LOBBY, "");   // for the reason that it has now
}

// --- Playing

static void OnServerPlayResult(const VexaStatementObject& statement) {
    LobbyClient& lobby = lobby_Client;
    // Both states count: a first request, and a game that already runs and was announced again
    // after a reconnect. In others the answer is ignored.
    if (lobby.state != LOBBY_ASKS_TO_PLAY && lobby.state != LOBBY_PLAYING) return;
    if (!Number(statement, "Success")) return BackToMenus(ReadVerdict(statement));
    QZUClientManager::SetState(LOBBY_PLAYING);
    QZUClientManager::SetMode(LOBBY_MODE_PLAYING);
}

static void OnServerStopPlaying(const VexaStatementObject& statement) {
    // The verdict is kept and the lobby is back in the menus before the reason for leaving the
    // game is set.
    BackToMenus(ReadVerdict(statement));
    game_ExitReason = EXIT_LOBBY_SENT_AWAY;
}

static void OnServerLeave(const VexaStatementObject& statement) {
    // The local copy keeps the code for the steps below, whatever dropping the connection does to
    // lobby_Client.
    LobbyVerdict verdict = lobby_Client.verdict = ReadVerdict(statement);
    QZUClientManager::DropConnection();
    QZUClientManager::SetMode(LOBBY_MODE_NONE);
    QZUClientManager::SetState(LOBBY_NONE);
    game_ExitReason = EXIT_LOBBY_SENT_AWAY;
    // If the menu can show this code to the player, the program stays open. Otherwise the reason
    // goes to the log and the program is asked to close.
    if (qzscr_ShowSentAway(verdict.code)) return;
    log_Problem("The online service has sent this program away: %s", QZUClientManager::MsgCodeName(verdict.code));
    sys_AskClose();
}

static void OnServerGLSVSSResults(const VexaStatementObject& statement) {
    // Without this parameter the record from before stays as it is; an empty one would replace it.
    if (!statement.FindParam("GLSVSSResults")) return;
    // Cut to 1023 characters. _GLBTableWnd::Fill looks up a cookie of this name to judge which
    // servers the player may enter.
    mnu_SetOnlineCookie("CHARGLSVSSDATA", statement.GetValue("GLSVSSResults").substr(0, 1023));
    qzscr_ShowActiveCharacter();
}

static void OnServerCommand(const VexaStatementObject& statement) {
    // The command is cut to 511 characters and passed as a view, which is good only for the length
    // of this call.
    lobby_RunHostCommand(std::string_view(statement.GetValue("Cmd")).substr(0, 511));
}

// --- The message

static constexpr struct {
    // Compared without regard to letter case. The names differ from each other, so a statement
    // reaches one handler at most.
    const char* name;
    void (*handler)(const VexaStatementObject& statement);
} STATEMENTS[] = {
    {"ServerStartVerify", OnServerStartVerify}, {"ServerVerifyResult", OnServerVerifyResult},
    {"ServerHostResult", OnServerHostResult},   {"ServerPlayerEnterResult", OnServerPlayerEnterResult},
    {"ServerStopHosting", OnServerStopHosting}, {"ServerPlayResult", OnServerPlayResult},
    {"ServerStopPlaying", OnServerStopPlaying}, {"ServerLeaveSkyharbor", OnServerLeave},
    {"ServerCommand", OnServerCommand},         {"ServerGLSVSSResults", OnServerGLSVSSResults},
};

void lobby_OnMessage(VexaNPConnection* from, ByteReader& body) {
    VexaStatement document;
    // Messages from a connection other than the current one are dropped, and so is a body that
    // cannot be decoded: none of its statements is handled. The others run in the order in which
    // they stand in the message.
    if (from != lobby_Client.connection || document.Decode(body.Take(body.Left())) != 0) return;
    for (const VexaStatementObject& statement : document.objects)
        for (const auto& row : STATEMENTS)
            if (VexaStr::EqualNoCase(statement.name, row.name)) row.handler(statement);
}
