/*
 * Answers HTTP requests with the service's pages and hands the game its orders in page titles. The
 * constructor hooks Answer into the scripted server, and Tick lets that server work. Who is asking
 * is told by the cookies that the login sets, so no session is kept here. The list of games and
 * the join links are made anew from the service's visitors for each request, and so follow the
 * lobby at once.
 */
#include "support/online/servicepages.h"
#include "core/text/format.h"
#include "support/online/listdocument.h"
#include "support/support.h"
#include <algorithm>
#include <cstdlib>

// The callback keeps `this`, and the pages keep the service: the object has to stay where it is,
// and the service has to outlive it.
ServicePages::ServicePages(TestService* service) : service_(service) {
    server_.onRequest = [this](std::string_view request) { return Answer(request); };
    const std::string address = server_.Url("");
    service->start_page = address + "/index.html";
    service->web_domain = address.substr(address.find("//") + 2);
}

static std::string File(const char* name) {
    const Bytes bytes = test_ReadSource(std::string("../tests/support/online/site/") + name);
    return {bytes.begin(), bytes.end()};
}

// The template is for those whose program does not follow the title.
static std::string Title(const std::string& text) {
    return "<HTML><HEAD><TITLE>" + text + "</TITLE></HEAD><WL3_TEMPLATE FILE=\"/login.mnx\"></HTML>";
}

// One header line for each cookie, since a Set-Cookie line carries one.
static std::string SetCookies(const std::vector<std::pair<std::string, std::string>>& cookies) {
    std::string lines;
    for (const auto& [name, value] : cookies) lines += "Set-Cookie: " + name + "=" + value + "; Path=/\r\n";
    return lines;
}

// "NAME=Vic&PASSWORD=..." and "NAME=Vic; ...": what stands behind the name, up to the separator.
static std::string ValueOf(std::string_view text, std::string_view name, char separator) {
    // "NAME" in "NAME=Vic&PASSWORD=x": the hit at 0 puts the value at 5, up to the separator at 8.
    // A hit inside a longer name is passed over: "CHAR" in "CHARGLSVSSDATA=" has no '=' behind it.
    for (size_t at = 0; (at = text.find(name, at)) != text.npos; ++at) {
        const bool begins = at == 0 || text[at - 1] == separator || text[at - 1] == ' ';
        const size_t value = at + name.size() + 1;
        if (!begins || value > text.size() || text[value - 1] != '=') continue;
        // The '\r' ends the last cookie of the header line. If neither mark is found, the length
        // is more than what is left, and `substr` stops at the end.
        return std::string(text.substr(value, std::min(text.find(separator, value), text.find('\r', value)) - value));
    }
    return {};
}

// Both keys are there even without a cookie, with empty values, so that `at` does not throw in
// Answer and Join.
static ServiceVars CookiesOf(std::string_view request) {
    const size_t line = request.find("Cookie: ");
    const std::string_view cookies = line == request.npos ? "" : request.substr(line + 8);
    return {{"CHAR", ValueOf(cookies, "CHAR", ';')}, {"PCID", ValueOf(cookies, "PCID", ';')}};
}

// A redirect's cookies would not be read: the answer is the next page.
ScriptedAnswer ServicePages::LogIn(std::string_view form) const {
    // The password is not looked at. An empty name gives an empty CHAR cookie, and Answer then
    // shows the login again.
    const std::string name = ValueOf(form, "NAME", '&');
    return test_WebPage(
        File("games.html"),
        SetCookies(
            {{"CHAR", name}, {"PCID", "account-" + name}, {"ExpBits", "1"}, {"CHARGLSVSSDATA", "[FQ]KILLS=42"}}));
}

std::string ServicePages::ListGames() const {
    // These come from the visitor's game; the three names added below get fixed values. Names and
    // values have to stay in the same order: VER1 is "3", Expbits "1", ServerFlags "0".
    static const std::vector<std::string> FIELDS = {"ServerName", "GameType", "MissionName", "Players", "MaxPlayers"};
    std::vector<std::string> fields = FIELDS;
    for (const char* own : {"VER1", "Expbits", "ServerFlags"}) fields.push_back(own);
    std::vector<ListedServer> games;
    for (ServiceVisitor& visitor : service_->visitors) {
        if (!visitor.hosts) continue;
        ListedServer& game = games.emplace_back();
        game.id = visitor.connection->id;
        game.address = visitor.connection->address;
        for (const std::string& field : FIELDS) game.values.push_back(visitor.game[field]);
        for (const char* own : {"3", "1", "0"}) game.values.push_back(own);
        for (auto& [slot, player] : visitor.players) game.players.push_back(player["PlayerName"]);
    }
    return ListDocument().Begin().Fields(fields).Servers(games).End();
}

// The id is the connection's, the same that ListGames writes into the list. A game that has ended
// since then is not found.
ScriptedAnswer ServicePages::Join(int id, const ServiceVars& cookies) const {
    for (ServiceVisitor& game : service_->visitors) {
        if (!game.hosts || game.connection->id != id) continue;
        const std::string link =
            text_Format("[NK=%s&APPID=%s&LAN=0]", game.Place().c_str(), game.game["AppId"].c_str());
        return test_WebPage(Title(join_title.empty() ? link : join_title),
                            SetCookies(TestService::MakeTickets(&game, cookies.at("CHAR"), cookies.at("PCID"))));
    }
    return test_WebPage(File("games.html"));   // it is over
}

ScriptedAnswer ServicePages::Answer(std::string_view request) {
    // "GET /join.html?id=3 HTTP/1.0" gives the path "/join.html". What follows the '?' is "id=3
    // HTTP/1.0", of which ValueOf takes "3 HTTP/1.0", and atoi stops at the space.
    const std::string_view target = request.substr(request.find(' ') + 1);
    const std::string_view path = target.substr(0, target.find_first_of(" ?"));
    const ServiceVars cookies = CookiesOf(request);
    const bool isKnown = !cookies.at("CHAR").empty();
    // Comes before the question of who it is, since whoever logs in has no cookie yet. The form
    // begins behind the blank line that ends the headers.
    if (path == "/login") return LogIn(request.substr(request.find("\r\n\r\n") + 4));
    if (path == "/login.mnx" || path == "/games.mnx") return test_WebPage(File(std::string(path.substr(1)).c_str()));
    // From here on a CHAR cookie is needed; without one, whatever is asked for turns into the
    // login page.
    if (!isKnown) return test_WebPage(File("index.html"));
    if (path == "/games.lst") return test_WebPage(ListGames());
    if (path == "/host.html") return test_WebPage(Title("[HOSTKEY=harbour]"));
    if (path == "/join.html")
        return Join(std::atoi(ValueOf(target.substr(path.size() + 1), "id", '&').c_str()), cookies);
    return test_WebPage(File("games.html"));
}
