// Statements: all that this program and the lobby say to each other once they are connected. Each is one message with a
// tree of named objects (vexa/service/statement.h). For the lobby client's own files.
#pragma once
#include "vexa/np/protocol.h"
#include "vexa/service/statement.h"

enum ListPart { CHANGED_ONLY, WHOLE_LIST };

// Adds "ClientVarList" to a statement; a list without a change adds nothing unless it is asked for whole.
int lobby_EncodeVarList(VexaStatement* document, VexaStatementObject* object, const VexaVarManager& list,
                        std::string_view name, ListPart part);
int lobby_Send(VexaStatement* document);   // 0, or -1: not connected, or it cannot be encoded
void lobby_LoadCookies();   // those of the menus, and of this machine's country, into lobby_Client.cookies

void lobby_OnMessage(VexaNPConnection* from, ByteReader& body);
std::string lobby_DescribeMessage(std::span<const uint8_t> body);   // for logs, without cookies and tickets
void lobby_RunHostCommand(std::string_view line);
