#include "net/session/joining/errors.h"
#include "core/text/format.h"
#include "game/text/gametext.h"
#include "lobby/client.h"
#include "net/session/manager.h"
#include "vexa/np/connection.h"

static constexpr int FAILURE_OF_THE_GAME = 14;

// Codes and the texts of "gameerr.bin" for them.
struct CodeTable {
    const char *section, *prefix;
    int first, last;
    uint32_t missing;        // bit n: no text for first + n
    const char* otherwise;   // in "MP Errors"
};
static constexpr CodeTable CONNECT_CODES = {"MPNetConnectCodes", "NCC", 1, 16, 1 << 13, "ERR2"};
static constexpr CodeTable GAME_CONNECT_CODES = {"MPGameConnectCodes", "GCC", 1, 5, 0, "ERR3"};
static constexpr CodeTable DISCONNECT_CODES = {"MPNetDisconnectCodes", "NDC", 1, 11, 1 << 1, "ERR4"};
static constexpr CodeTable GAME_DISCONNECT_CODES = {"MPGameDisconnectCodes", "GDC", 0, 48, 0, "ERR5"};

static std::string Look(const char* section, const std::string& key) {
    const char* text = text_GetErrorString(section, key);
    return *text ? text : text_Format("??%s:%s??", section, key.c_str());
}

static std::string Describe(const CodeTable& table, int code, const std::string& detail) {
    int place = code - table.first;
    bool known = place >= 0 && code <= table.last && !(place < 32 && (table.missing >> place & 1));
    std::string text =
        known ? Look(table.section, text_Format("%s%03d", table.prefix, code)) : Look("MP Errors", table.otherwise);
    static constexpr std::string_view MARK = "[[$]]";
    for (size_t at = 0; (at = text.find(MARK, at)) != text.npos; at += detail.size())
        text.replace(at, MARK.size(), detail);
    text.resize(text.find_last_not_of(' ') + 1);   // before a detail that is missing
    return text;
}

// The server's checks give their reason as a number: "t6".
static std::string Detail(const std::string& text) {
    const char* reason = text_GetErrorString("PuntReasons", text);
    return *reason ? reason : text_Printable(text);
}

std::string net_GetStartErrorText() {
    bool noPort = net_Manager.manager && !net_Manager.manager->Socket();
    return text_GetGameString("Hosting", noPort ? "NOPORT" : "FAILED");
}

std::string net_DescribeRefusal(int failure, int number, const std::string& reason) {
    bool byGame = failure == FAILURE_OF_THE_GAME;
    return byGame ? Describe(GAME_CONNECT_CODES, number, text_Printable(reason))
                  : Describe(CONNECT_CODES, failure, text_Printable(reason));
}

std::string net_DescribeDisconnect(int code, const std::string& reason) {
    return Describe(GAME_DISCONNECT_CODES, code, Detail(reason));
}

static std::string ReasonOfConnection() {
    const VexaNPConnection* client = net_Manager.client;
    if (!client) return Look("MP Errors", "ERR1");
    if (client->failure) return net_DescribeRefusal(client->failure, client->failureNumber, client->failureText);
    const VexaNPDisconnectInfo& why = client->why;
    if (why.code == VexaNPDisconnectInfo::GAME) return net_DescribeDisconnect(why.secondCode, why.text);
    return why.code ? Describe(DISCONNECT_CODES, why.code, Detail(why.text)) : "";
}

std::string net_GetLastErrorText() {
    std::string text = ReasonOfConnection();
    const std::string& lobby = lobby_Client.stop_reason;   // why the online service ended the game
    if (lobby.empty()) return text;
    return (text.empty() ? Look("MP Errors", "UNSPECIFIED") : text) + " " + lobby;
}
