// Statements: all that this program and the lobby say to each other once they are connected. Each is one message,
// number 0, with a tree of named objects (vexa/service/statement.h). For the lobby client's own files and for tests.
//
// | This program says | with |
// |---|---|
// | ClientConnected | |
// | ClientRequestVerifyResult | SessIdString; list Cookie |
// | ClientHostRequest | CurrentlyHosting, VarCheck; lists Cookie, HostSetup, Host, PlayerList |
// | ClientHostUpdate | lists Host, PlayerList: all, or what has changed |
// | ClientHostPlayerAdded | PlayerNumber, PlayerName, PlayerIpAndPort, PlayerPCID, PlayerTeam, PlayerType |
// | ClientHostPlayerRemoved | PlayerNumber |
// | ClientPlayerEnterRequest | ConnectionId, IpAddress, PortNumber, JoinTicket |
// | ClientStopHosting, ClientStopPlaying | |
// | ClientPlayRequest | CurrentlyPlaying; lists Cookie, PlaySetup |
// | ClientGLSVSSRequest | GLSVSSRequest; list Cookie |
//
// A list is an object "ClientVarList" with VarList, its name, and for each variable an object "ClientVar" with VarFNum,
// its group, VarName and VarValue. What the lobby says: replies.cpp.
#pragma once
#include "vexa/data/vars.h"
#include "vexa/np/protocol.h"
#include "vexa/service/statement.h"

VexaNPIdentity lobby_Identity();   // of the lobby's protocol: who speaks with it has the same
VexaNPParams lobby_Parameters();   // a host's replace a client's, so the lobby has these too

enum ListPart { CHANGED_ONLY, WHOLE_LIST };

class LobbyStatement {
public:
    explicit LobbyStatement(const char* name)
        : object_(VexaStatementObject::Create(&document_, /*parent=*/nullptr, name)) {}
    LobbyStatement& Set(const char* name, std::string_view value);
    LobbyStatement& Set(const char* name, int64_t value) { return Set(name, std::to_string(value)); }
    LobbyStatement& List(const char* name, const VexaVarManager& list, ListPart part = WHOLE_LIST);
    int Send();   // 0, or -1: there is no connection, or a value is too long

private:
    VexaStatement document_;
    VexaStatementObject* object_;
};

void lobby_LoadCookies();   // those of the menus, and what this machine's settings tell, into lobby_Client.cookies
void lobby_SetGameServerId(const std::string& id);

void lobby_OnMessage(VexaNPConnection* from, ByteReader& body);
std::string lobby_DescribeMessage(std::span<const uint8_t> body);   // for logs, without cookies and tickets
void lobby_RunHostCommand(std::string_view line);
