// Who sets and gets cookies, which survive, and what the log may know of them.
#include "fetched.h"
#include "menu/core/gamemenu.h"
#include "menu/web/cookies.h"
#include "net/client/handlers/handlers.h"
#include "net/messages/mission.h"
#include "support/menu.h"
#include "support/online/scriptedserver.h"
#include <fstream>

// Checks which hosts may set and get cookies, how cookies replace each other, what a saved file
// brings back and what the log shows. PAGE is the page of the service and OTHER a foreign site.
// Most checks set cookies as a server's header would and compare the complete header lines the
// client would send, so a cookie too many fails like one too few. Cookies are tied to the
// service's host, which is why the fixture names it first and a test does so again after a
// restart.
static const std::string PAGE = "http://www.example.org/page", OTHER = "http://other.org/";

struct WebCookies : WebTest {
    WebCookies() { web_SetServiceHost(SERVICE_START_PAGE, PAGE); }
    // Text that cannot be parsed sets nothing, and a test sees that only by the missing cookie.
    static void Set(const char* host, const char* text) {
        if (auto cookie = web_ParseCookieAttributes(text)) web_ParseSetCookie(host, *cookie);
    }
    static std::string Sent(std::string_view host) { return web_CookieHeaderForUrl(host); }
    // A missing cookie reads as "none", which keeps it apart from one whose value is empty.
    static std::string Get(std::string_view page, std::string_view name) {
        return web_GetCookie(page, name).value_or("none");
    }
};

TEST_F(WebCookies, AreReadByTheirAttributes) {
    auto read = [](const char* text) {
        const auto c = web_ParseCookieAttributes(text);
        return c ? c->name + "|" + c->value + "|" + c->expires + "|" + c->path + "|" + c->domain +
                       (c->secure ? "|s" : "")
                 : "";
    };
    // Reading ends with the first line, so neither B nor its domain counts. Attribute names are
    // matched in either case, and HttpOnly is passed over.
    EXPECT_EQ(read("A=1; HttpOnly; Path=/x; SECURE\r\nB=2; domain=d"), "A|1||/x||s");
    // Only the first 29 characters of the expiry date are kept.
    EXPECT_EQ(read("A=;expires=Wednesday, 09-Nov-2099 23:12:40 GMT; Domain=.d\nPath=/"),
              "A||Wednesday, 09-Nov-2099 23:12:||.d");
    EXPECT_EQ(read("A=b=c"), "A|b=c|||");
    // Path and Domain without a value spoil the whole cookie, whereas SECURE and HttpOnly above
    // need none.
    for (const char* faulty : {"", "A", "=1", "A;B=1", "A=1; Path", "A=1; Domain; Path=/", "\r\nA=1"})
        EXPECT_EQ(read(faulty), "") << faulty;
}

TEST_F(WebCookies, GoOnlyToTheServicesHosts) {
    Set("www.example.org", "A=1");
    Set("other.org", "EVIL=1");
    // Refused, because so far no cookie reaches beyond the service's own host. The same host
    // succeeds with LIST further down.
    Set("lists.example.org", "EARLY=1");
    Set("www.example.org", "FOREIGN=1; Domain=other.org");
    Set("www.example.org", "BROAD=1; Domain=org");
    EXPECT_EQ(Sent("WWW.example.org"), "Cookie: A=1;\r\n");
    EXPECT_EQ(Sent("lists.example.org"), "");

    Set("www.example.org", "ALL=2; Domain=example.org");
    Set("lists.example.org", "LIST=3");
    web_SetCookie("OWN", "4");
    EXPECT_EQ(Sent("www.example.org"), "Cookie: A=1;\r\nCookie: ALL=2;\r\nCookie: OWN=4;\r\n");
    EXPECT_EQ(Sent("lists.example.org"), "Cookie: ALL=2;\r\nCookie: LIST=3;\r\nCookie: OWN=4;\r\n");
    // The second name ends in the same letters but has no dot before them, and the last only
    // begins with the domain.
    for (const char* host : {"other.org", "notexample.org", "", "example.org.evil.com"})
        EXPECT_EQ(Sent(host), "") << host;
    EXPECT_EQ(Get(OTHER, "A"), "none");
    EXPECT_EQ(Get("http://lists.example.org/", "A"), "none");
    // An empty page stands for the page of the service.
    EXPECT_EQ(Get("", "A"), "1");

    web_SetServiceHost(SERVICE_START_PAGE, OTHER);   // another service
    EXPECT_EQ(Sent("www.example.org"), "");
    // The program's own cookies belong to whichever service is set, so OWN moves along while those
    // from the old hosts stay behind.
    EXPECT_EQ(Sent("other.org"), "Cookie: OWN=4;\r\n");
    EXPECT_EQ(Get("", "A"), "none");
}

TEST_F(WebCookies, AnAddressHasNoDomainAbove) {
    web_SetServiceHost(SERVICE_WEB_DOMAIN, "http://127.0.0.1:81/");
    // As text, 0.0.1 is the end of the address, but taken as a domain it would also cover 9.0.0.1.
    // Only the full address is accepted.
    Set("127.0.0.1", "A=1; Domain=0.0.1");
    Set("127.0.0.1", "B=1; Domain=127.0.0.1");
    EXPECT_EQ(Sent("127.0.0.1"), "Cookie: B=1;\r\n");
    EXPECT_EQ(Sent("9.0.0.1"), "");
}

TEST_F(WebCookies, AreReplacedByNameAndPath) {
    Set("www.example.org", "A=1; Path=/");
    // Replaces A: names match in either case, a missing path counts as /, and the first spelling
    // stays.
    Set("www.example.org", "a=2");
    Set("www.example.org", "B=1; Path=/x");
    Set("www.example.org", "B=2; Path=/y");
    // A value with a line break would add a line to the request's head, so the cookie is refused
    // altogether.
    web_SetCookie("C", "x\r\nEVIL: 1");
    EXPECT_EQ(Sent("www.example.org"), "Cookie: A=2;\r\nCookie: B=1;\r\nCookie: B=2;\r\n");
    // Without a path the change reaches both cookies named B. An empty value is stored and sent
    // and does not delete them.
    web_SetCookie("B", "");
    EXPECT_EQ(Sent("www.example.org"), "Cookie: A=2;\r\nCookie: B=;\r\nCookie: B=;\r\n");
    web_SetCookie("HUGE", std::string(100000, 'x'));
    EXPECT_EQ(Get("", "HUGE"), "none");
    EXPECT_TRUE(problems.Mentions("HUGE"));
}

TEST_F(WebCookies, OnlyPersistentOnesSurviveAndALoginOnlyWhenItIsWanted) {
    Set("www.example.org", "PersistentA=one1; Path=/p; Domain=example.org; Secure");
    Set("www.example.org", "SESSION=1");
    Set("www.example.org", "PERSISTENTREMEMBERLOGINDATA=abc");
    web_SetCookie("PERSISTENTEXPRESSLOGINDATA", "def");
    // The order matters: the second round starts with the logins the first one saved, so their
    // absence shows that they were left out on purpose.
    for (bool remember : {true, false}) {
        ByteWriter file;
        web_SavePersistentCookies(file, remember);
        const std::string text(file.Data().begin(), file.Data().end());
        // The names cannot be read as plain text in the saved file.
        EXPECT_EQ(text.find("PERSISTENT"), text.npos);
        web_Shutdown();
        web_InitCache();
        web_SetServiceHost(SERVICE_START_PAGE, PAGE);
        ByteReader in(file.Data());
        EXPECT_EQ(web_LoadPersistentCookies(in), 0);
        EXPECT_EQ(Get(PAGE, "PERSISTENTA"), "one1");
        EXPECT_EQ(Get("http://example.org/", "PERSISTENTA"), "one1");
        EXPECT_EQ(Get(PAGE, "SESSION"), "none");
        EXPECT_EQ(Get(PAGE, "PERSISTENTREMEMBERLOGINDATA"), remember ? "abc" : "none");
        EXPECT_EQ(Get(PAGE, "PERSISTENTEXPRESSLOGINDATA"), remember ? "def" : "none");
        // Damaged files may load anything or nothing, but must not bring the program down. Each
        // copy starts without the cookies of the one before.
        test_DamagedCopies(file.Data(), 50, 50, [](const Bytes& bytes) {
            ByteReader damaged(bytes);
            web_LoadPersistentCookies(damaged);
            web_FreeCookies();
        });
        // The cookies were freed above, so the good file is loaded again for the next round.
        web_SetServiceHost(SERVICE_START_PAGE, PAGE);
        ByteReader again(file.Data());
        web_LoadPersistentCookies(again);
    }
}

// Message 46 of a game's server, which may be anybody's.
TEST(GameServers, SetOnlyCookiesOfTheirOwn) {
    TestMenu menu;
    web_SetServiceHost(SERVICE_START_PAGE, PAGE);
    web_ParseSetCookie("www.example.org", {.name = "LOGIN", .value = "mine"});
    // LOGIN belongs to the site and keeps its value, and the next two and the one with a line
    // break are refused. SCORE was set by a game's server, so a game's server may change it again.
    for (const char* name : {"LOGIN", "JunctionCode", "PersistentX", "SCORE", "SCORE", "A\nB"})
        client_OnMenuVariable({name, std::string("theirs of ") + name});
    client_OnMenuVariable({"SCORE", "12"});
    EXPECT_EQ(web_CookieHeaderForUrl("www.example.org"), "Cookie: LOGIN=mine;\r\nCookie: SCORE=12;\r\n");
}

// The characters of the dumps, one line after the other.
static std::string ReadLog() {
    std::ifstream file("_mnulib2.txt");
    std::string text, line;
    while (std::getline(file, line)) {
        if (line.empty()) continue;   // one stands before each line of a dump
        // Takes what stands between "\t[" and the last character: "0A\t[abc]" has the mark at 2
        // and gives the 3 characters from 4 on, "abc". Pieces are joined without a break, so a
        // word split over two lines is still found.
        const size_t dump = line.find("\t[");
        text += dump == line.npos ? line + "\n" : line.substr(dump + 2, line.size() - dump - 3);
    }
    return text;
}

TEST_F(WebCookies, TheLogHasEveryRequestButNoValueOfFormsAndCookies) {
    mnu_Log("lost");
    mnu_OpenLog();
    ScriptedServer server;
    web_SetServiceHost(SERVICE_START_PAGE, server.Url());
    server.answers["/login"] = test_WebPage("<INPUT NAME=KEY VALUE=\"hidden1\"><input value=hidden2>text{}",
                                            "Set-Cookie: SESSION=hidden3; Path=/\r\n");
    // The semicolon checks that the value is masked to its end and not just up to there.
    web_SetCookie("OWN", "hidden6;hidden7");
    // The second round is needed because only then does the client send back the SESSION cookie of
    // the first answer.
    for (int i = 0; i < 2; ++i) {
        web_Post(server.Url(), "login", "USER=hidden4&PASSWORD=hidden5", Note());
        for (int ticks = 0; ticks < 4; ++ticks) {
            web_Update();
            server.Tick();
        }
    }
    mnu_CloseLog();
    EXPECT_EQ(answers.size(), 2u);
    const std::string log = ReadLog();
    // Every secret in this test begins with "hidden", so one search covers them all.
    EXPECT_EQ(log.find("hidden"), log.npos) << log;
    for (const char* part :
         {"Version: 2.0.0.1", "SENT DATA", "POST /login HTTP/1.0", "USER=*&PASSWORD=*", "Cookie: SESSION=*",
          "Cookie: OWN=*", "FOUND MIME HEADER", "Set-Cookie: SESSION=*; Path=/", "SET-COOKIE:SESSION=*",
          "<INPUT NAME=KEY VALUE=\"*\"><input value=*>text..", "SOCKET CLOSED BY CLIENT"})
        EXPECT_NE(log.find(part), log.npos) << part << "\n" << log;
}
