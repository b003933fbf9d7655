/*
 * Sets up a small site on the nginx of TestWebServer: a login that redirects to the lobby, pages
 * from the source folder and a generated list of games. The base class starts the server first,
 * because the pages can need its address; then the constructor puts the files in.
 */
#include "support/online/site.h"
#include "support/online/listdocument.h"
#include "support/support.h"
#include "vexa/keys.h"
#include "vexa/text/scramble.h"

static constexpr std::string_view OWN_ADDRESS = "THIS_SITE";

// A redirect's cookies are not read: those of the page behind the login count.
static std::string Login() {
    // The pair is fixed, so the cookie does not depend on what the form said.
    const std::string remembered = VexaScramble::EncodePair(SITE_NAME, SITE_PASSWORD, VEXA_LOGIN_KEY);
    std::string lines;
    for (const std::string& cookie :
         {std::string("ExpBits=1"), std::string("CHAR=") + SITE_NAME, std::string("CHARGLSVSSDATA=[FQ]KILLS=42"),
          "PERSISTENTREMEMBERLOGINDATA=" + remembered})
        lines += "add_header Set-Cookie \"" + cookie + "; Path=/\" always;\n";
    return "location = /login { " + TestWebServer::TAKE_FORM +
           " }\nlocation = /form/login { return 302 /lobby.html; }\n" + "location = /lobby.html {\n" + lines + "}\n";
}

TestSite::TestSite(int games, const std::string& locations) : TestWebServer(Login() + locations) {
    for (const char* file :
         {"index.html", "login.mnx", "lobby.html", "lobby.mnx", "join.html", "games.html", "games.mnx", "locked.png"}) {
        const Bytes bytes = test_ReadSource(std::string("../tests/support/online/site/") + file);
        // The first THIS_SITE of a file is replaced. Url() ends in a slash, so the name follows
        // the mark directly: "THIS_SITElocked.png".
        std::string text(bytes.begin(), bytes.end());
        // Pictures have whole addresses.
        if (const size_t at = text.find(OWN_ADDRESS); at != text.npos) text.replace(at, OWN_ADDRESS.size(), Url());
        Put(file, text);
    }
    Put("games.lst", test_GameList(games));
}
