// The online service's pages, as a small site for tests: index.html with the login form, /login which lets everybody in
// and leads to lobby.html, that page's list of games, join.html, which only shows the list again, and games.html, which
// has it by categories. The sources are in tests/support/online/site/. `./check site` serves it until it is ended, for
// "./play /STARTPAGE address".
#pragma once
#include "support/online/webserver.h"

class TestSite : public TestWebServer {
public:
    explicit TestSite(int games = 200, const std::string& locations = "");   // lines of nginx's "server { }"
};

inline constexpr const char* SITE_NAME = "Vic";   // whom its cookie remembers, whoever has logged in
inline constexpr const char* SITE_PASSWORD = "rosebud";
