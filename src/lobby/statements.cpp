/*
 * Builds the statements that go to the lobby, gathers what they carry, and makes messages readable
 * for logs. A LobbyStatement grows a tree below one named object through chained Set and List
 * calls; Send encodes the tree and hands it to the connection in lobby_Client. Cookies are
 * collected there beforehand, within size limits. For a log, a message is decoded into a tree of
 * its own, in which secrets are blanked before it becomes one line.
 */
#include "lobby/statements.h"
#include "core/log/log.h"
#include "core/text/format.h"
#include "game/settings/settings.h"
#include "lobby/client.h"
#include "lobby/lobby.h"
#include "menu/online.h"
#include "net/session/manager.h"
#include "platform/system/machine.h"
#include "vexa/np/connection.h"
#include <algorithm>

// --- Building

LobbyStatement& LobbyStatement::Set(const char* name, std::string_view value) {
    VexaStatementParam::Create(&document_, object_, name, value);
    return *this;
}

LobbyStatement& LobbyStatement::List(const char* name, const VexaVarManager& list, ListPart part) {
    // With nothing changed the list is left out altogether, rather than sent empty.
    if (part == CHANGED_ONLY && !list.Changed()) return *this;
    VexaStatementObject* own = VexaStatementObject::Create(&document_, object_, "ClientVarList");
    VexaStatementParam::Create(&document_, own, "VarList", name);
    for (const VexaVarEntry& entry : list.Entries()) {
        if (part == CHANGED_ONLY && !entry.mark) continue;
        VexaStatementObject* variable = VexaStatementObject::Create(&document_, own, "ClientVar");
        VexaStatementParam::Create(&document_, variable, "VarFNum", std::to_string(entry.group));
        VexaStatementParam::Create(&document_, variable, "VarName", entry.name);
        VexaStatementParam::Create(&document_, variable, "VarValue", entry.value);
    }
    return *this;
}

int LobbyStatement::Send() {
    VexaNPConnection* connection = lobby_Client.connection;
    if (!connection) return -1;
    VexaBuf buffer(8192, "QZUClientSendTemp");
    // Any code but 0 means that nothing is sent. The log gets the statement's name and the code,
    // not the values, which can be secret.
    if (int code = document_.Encode(&buffer)) {
        log_Problem("%s cannot be sent to the online service [%d]", object_ ? object_->name.c_str() : "?", code);
        return -1;
    }
    return connection->SendMessage(0, buffer.Used());
}

// --- Cookies

void lobby_LoadCookies() {
    static constexpr size_t ALL_MOST = 65536;
    VexaVarManager& cookies = lobby_Client.cookies;
    cookies.Clear();
    size_t size = 0;
    for (const auto& [name, value] : mnu_GetOnlineCookies("*")) {
        // A cookie costs its name, its value and 2 more: a name of 4 with a value of 10 counts as
        // 16. One that does not fit is skipped and logged, and a shorter one after it can still go
        // in.
        bool fits = std::max(name.size(), value.size()) <= STATEMENT_VALUE_MOST &&
                    size + name.size() + value.size() + 2 <= ALL_MOST;
        if (fits) {
            size += name.size() + value.size() + 2;
            cookies.Set(0, name, value);
        } else {
            log_Problem("The online service does not get the cookie %s: it is too long", text_Printable(name).c_str());
        }
    }
    if (!cfg_Settings.mpextractextendedmetricinformation) return;
    cookies.Set(0, "CountryName", machine_CountryName());
    cookies.Set(0, "Language", machine_LanguageName());
    cookies.SetInt(0, "TimeZoneBias", machine_TimeZoneBias());
}

void lobby_SetGameServerId(const std::string& id) {
    lobby_Client.game_server_id = id.substr(0, 127);
    // A running session gets a copy at once; without one, only lobby_Client keeps the id.
    if (net_Manager.protocol) net_Manager.protocol->session.texts[0] = lobby_Client.game_server_id;
}

// --- For logs

static bool IsAny(const std::string& name, std::initializer_list<const char*> names) {
    return std::ranges::any_of(names, [&](const char* each) { return VexaStr::EqualNoCase(name, each); });
}

static void HideSecrets(VexaStatementObject* object, bool isCookie) {
    // Once a list is named Cookie, the mark is handed down to its variables, whose VarValue is
    // then hidden whatever their names are. Elsewhere a VarValue is hidden only beside the two
    // names below.
    isCookie = isCookie || VexaStr::EqualNoCase(object->GetValue("VarList"), "Cookie");
    bool isSecret = isCookie || IsAny(object->GetValue("VarName"), {"PCIDKey", "AccessCodeList"});
    for (VexaStatementParam& param : object->params)
        if (IsAny(param.name, {"JoinTicket", "PlayerTicket", "SessIdString", "AccessCodeList"}) ||
            (isSecret && IsAny(param.name, {"VarValue"})))
            param.value = "*";
    for (VexaStatementObject& child : object->children) HideSecrets(&child, isCookie);
}

std::string lobby_DescribeMessage(std::span<const uint8_t> body) {
    VexaStatement document;
    if (document.Decode(body) != 0) return "StatementManager BufferToObjects error!";
    // Has to come before the dump. It changes the decoded tree and not the message itself.
    for (VexaStatementObject& object : document.objects) HideSecrets(&object, /*isCookie=*/false);
    VexaBuf text;
    document.DumpToBuffer(&text);
    std::string line(text.Text());
    VexaStr::ReplaceAll(&line, "\r\n", "; ");
    return line;
}
