// The web client against a real server: what is asked, what comes back, what is kept.
#include "core/files/files.h"
#include "core/text/format.h"
#include "fetched.h"
#include "menu/web/http/address.h"
#include "menu/web/utilities.h"
#include "platform/files/diskfile.h"
#include "support/online/scriptedserver.h"
#include "support/online/webserver.h"
#include <ctime>
#include <fstream>
#include <set>
#include <thread>

// Runs the web client against local servers and compares what the waiters were told with what the
// server was asked. Answers collect in one list as address and data, so their order counts too.
// Where a test uses TestWebServer, it sleeps in Wait until enough answers have come; with
// ScriptedServer it steps client and server in turn by hand. The last tests call the address and
// date functions directly and need no server.
struct WebClient : WebTest {
    // The count is the total since answers was last cleared, not the number still to come. The
    // loop gives up after 5000 rounds of at least 1 ms, and one answer too many fails as well as
    // one too few.
    void Wait(size_t count) {
        for (int i = 0; i < 5000 && answers.size() < count; ++i) {
            web_Update();
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        }
        EXPECT_EQ(answers.size(), count);
    }
    // Only the constructor of WebTest empties the cache directory, so files stored before this
    // call are still there after it.
    void StartAnew() {   // the next run of the program
        web_Shutdown();
        web_InitCache();
        answers.clear();
    }
};

// Cuts the part that changes from request to request: "GET /cookies?nocachefix=..." becomes "GET
// /cookies?". A line without it comes back whole, as find then gives npos.
static std::string WithoutNumber(const std::string& line) { return line.substr(0, line.find("nocachefix=")); }

TEST_F(WebClient, RequestsCookiesAndRedirects) {
    TestWebServer server("location = /login { " + TestWebServer::TAKE_FORM + " }" + R"(
        location = /form/login { add_header Set-Cookie "LOST=1"; return 302 /a%20b.html?x=1; }
        location = /cookies { add_header Set-Cookie "A=1; HttpOnly; Path=/"; add_header Set-Cookie "B=two words";
                              add_header X-Note "Set-Cookie: C=3"; return 200 set; })");
    server.Put("a b.html", "<TITLE>Welcome</TITLE>");
    // Cookies are kept only for the service's host, so it is named before the first answer brings
    // some.
    web_SetServiceHost(SERVICE_START_PAGE, server.Url());

    web_Fetch({}, server.Url("cookies"), Note(), 0);
    Wait(1);
    // The form goes to /login, not /deep/login, because a relative address starts at the site's
    // root. The query lost=1 is not sent.
    web_Post(server.Url("deep/page.html"), "login?lost=1", "USER=me&PASSWORD=secret", Note());
    Wait(2);
    web_Fetch("http://localhost:" + std::to_string(server.Port()), "/a b.html", Note(), 0);   // another host
    Wait(3);
    EXPECT_EQ(answers, (Lines{server.Url("cookies") + " set", server.Url("a%20b.html?x=1") + " <TITLE>Welcome</TITLE>",
                              text_Format("http://localhost:%d/a b.html <TITLE>Welcome</TITLE>", server.Port())}));
    // Three calls make four requests: the form is answered with a redirect, which the client
    // follows with a GET.
    const auto asked = server.Requests(4);
    ASSERT_EQ(asked.size(), 4u);
    EXPECT_EQ(WithoutNumber(asked[0].line), "GET /cookies?");
    EXPECT_EQ(asked[0].cookies, "");
    EXPECT_EQ(asked[1].line, "POST /login HTTP/1.0");
    EXPECT_EQ(asked[1].form, "USER=me&PASSWORD=secret");
    EXPECT_NE(asked[1].cookies.find("A=1;"), std::string::npos) << asked[1].cookies;
    EXPECT_NE(asked[1].cookies.find("B=two words;"), std::string::npos) << asked[1].cookies;
    // The number follows a query that is already there with &, and otherwise begins one with ?, as
    // in the last request.
    EXPECT_EQ(WithoutNumber(asked[2].line), "GET /a%20b.html?x=1&");
    // LOST=1 comes with the redirect itself and must not show up in the request that follows it.
    EXPECT_EQ(asked[2].cookies, asked[1].cookies);
    EXPECT_EQ(WithoutNumber(asked[3].line), "GET /a%20b.html?");
    EXPECT_EQ(asked[3].cookies, "");
}

// Each is new, and a page could name thousands.
TEST_F(WebClient, OneRunStoresOnlySoMuch) {
    constexpr int PICTURES = 12;
    ScriptedServer server;
    const ScriptedAnswer answer = test_WebPage(std::string(5 << 20, 'x'));
    server.onRequest = [&](std::string_view) { return answer; };
    for (int i = 0; i < PICTURES; ++i) web_Fetch({}, server.Url("/" + std::to_string(i)), Note(), FETCH_STORE);
    while (answers.size() < PICTURES) {
        web_Update();
        server.Tick();
    }
    uint64_t stored = 0;
    for (const auto& file : std::filesystem::directory_iterator("cache")) stored += file.file_size();
    // Six of the twelve pictures fit, as 6 * 5 MB = 30 MB. The sum is exact, so nothing else with
    // content may lie in the directory at this point.
    EXPECT_EQ(stored, 30u << 20);
    for (const std::string& line : answers) EXPECT_GT(line.size(), 5u << 20);   // those who asked got it all the same
    // Six pictures are not stored, but the log gets one line for the run and not one for each.
    EXPECT_EQ(problems.Lines().size(), 1u);
}

TEST_F(WebClient, APictureIsFetchedOnceARunAndAfterwardsOnlyWhenItHasChanged) {
    constexpr int64_t WRITTEN = 784111777;   // Sun, 06 Nov 1994 08:49:37
    TestWebServer server;
    server.Put("art.png", "old", WRITTEN);
    const std::string url = server.Url("art.png");
    web_Fetch({}, url, Note(), FETCH_STORE);
    // The name of a cache file leaves out the query, so this shares the entry of the first fetch
    // and causes no request of its own.
    web_Fetch({}, url + "?again", Note(), FETCH_STORE);
    Wait(2);
    web_Fetch({}, url, Note(), FETCH_STORE);
    EXPECT_EQ(answers, (Lines{url + " old", url + " old", url + " old"}));

    StartAnew();
    web_Fetch({}, url, Note(), FETCH_STORE);
    Wait(1);
    EXPECT_EQ(answers, Lines{url + " old"});
    // One request for the three fetches of the first run, and one for the second run, which only
    // asks whether the picture has changed.
    const auto asked = server.Requests(2);
    ASSERT_EQ(asked.size(), 2u);
    EXPECT_EQ(asked[0].modified_since, "");
    EXPECT_EQ(asked[1].modified_since, "Sun, 06 Nov 1994 08:49:37 GMT");
    EXPECT_EQ(asked[1].status, 304);

    // The later date is what makes the server send the picture again instead of answering 304.
    server.Put("art.png", "new", WRITTEN + 60);
    StartAnew();
    web_Fetch({}, url, Note(), FETCH_STORE);
    Wait(1);
    EXPECT_EQ(answers, Lines{url + " new"});
}

TEST_F(WebClient, TheCacheIsCutToOneMegabyteOldestFirst) {
    // Three such files make 900000 bytes and fit into 1048576; a fourth would make 1200000.
    const std::string body(300000, 'x');
    for (const char* name : {"old", "older", "new", "newer", "unknown"})
        std::ofstream("cache/" + std::string(name)) << body;
    // The number behind a name is its age, and the highest goes first: older with 9 is deleted,
    // old with 8 stays. The file unknown is not listed and goes too, while gone has no file and
    // loses its line, as does the rubbish.
    std::ofstream("cache/mru.txt")
        << "cache\\old 8\ncache\\older 9\ncache\\new 2\ncache\\gone 1\ncache\\newer 1\nrubbish";
    // Between them these two calls raise the age of what is kept by one, so old goes from 8 to 9.
    web_InitCache();
    web_Shutdown();
    Lines kept;
    for (const DiskEntry& file : disk_List("cache\\*")) kept.push_back(file.name);
    EXPECT_EQ(kept, (Lines{"mru.txt", "new", "newer", "old"}));
    std::ifstream index("cache/mru.txt");
    EXPECT_EQ(std::string(std::istreambuf_iterator<char>(index), {}), "cache\\old 9\ncache\\new 3\ncache\\newer 2\n");
}

// Waiters fetch, post and cancel while the queue and the cache's entry are being walked.
TEST_F(WebClient, WaitersMayChangeWhatIsUnderWay) {
    ScriptedServer server;
    for (const char* path : {"/a", "/b", "/c"}) server.answers[path] = test_WebPage(path);
    const std::string a = server.Url("/a"), b = server.Url("/b");
    web_Fetch(
        {}, a,
        [&](std::string_view address, const std::string* data) {
            Note()(address, data);
            // Cancels the address whose answer is being handed out at this moment. The second
            // waiter for it and the one for b must then hear nothing.
            web_CancelFetches({}, a);
            web_CancelFetches({}, b);
            web_Fetch({}, server.Url("/c"), Note(), FETCH_EXCLUSIVE);
        },
        0);
    web_Fetch({}, a, Note(), 0);   // cancelled by the first
    web_Fetch({}, b, Note(), 0);
    web_Fetch({}, a + "?other", Note(), 0);   // shares nothing: it is not stored
    for (int i = 0; i < 6; ++i) {
        web_Update();
        server.Tick();
    }
    EXPECT_EQ(answers, (Lines{a + " /a", a + "?other /a", server.Url("/c") + " /c"}));
    EXPECT_EQ(server.requests.size(), 4u);
}

TEST_F(WebClient, ACancelEndsAChainOfRedirects) {
    ScriptedServer server;
    server.answers["/a"] = {"HTTP/1.0 302 Found\r\nLocation: b\r\n\r\n"};
    web_Fetch({}, server.Url("/a"), Note(), 0);
    auto run = [&] {
        for (int i = 0; i < 4; ++i) {
            web_Update();
            server.Tick();
        }
    };
    run();
    // The second request shows that the client has followed the redirect to /b and is waiting
    // there.
    ASSERT_EQ(server.requests.size(), 2u);
    // The transfer is cancelled by the address first asked for, although it is now busy with
    // another.
    web_CancelFetches({}, server.Url("/a"));
    server.answers["/b"] = test_WebPage("late");
    run();
    EXPECT_EQ(answers, Lines{});
}

TEST_F(WebClient, AFormThatFillsTheLineIsSentInPieces) {
    ScriptedServer server;
    server.answers["/form"] = test_WebPage("thanks");
    // A socket takes no more at once than its buffer holds, so 8 MB need many ticks, and the
    // client must remember how far it has come.
    const std::string form = "TEXT=" + std::string(8 << 20, 'x');
    web_Post({}, server.Url("/form"), form, Note());
    for (int i = 0; i < 1000 && answers.empty(); ++i) {
        web_Update();
        server.Tick();
    }
    EXPECT_EQ(answers, Lines{server.Url("/form") + " thanks"});
    ASSERT_EQ(server.requests.size(), 1u);
    // Compares the whole form, so a piece lost, doubled or out of order would show.
    EXPECT_TRUE(server.requests[0].ends_with("\r\n\r\n" + form));
}

TEST_F(WebClient, ReadsAnswersOfOldServersAndTellsTheProgress) {
    ScriptedServer server;
    // Lines may end in a bare line feed, and Location means nothing with status 200, so this is a
    // page and no redirect.
    server.answers["/lines"] = {"HTTP/1.0 200 OK\nContent-Location: /x\nLocation: /y\n\nbody"};
    server.answers["/bare"] = {"no head"};
    server.answers["/empty"] = {"HTTP/1.0 200 OK\r\nContent-Length: -5\r\n\r\n"};
    // At 21 bytes a tick the first tick brings the 19 bytes of the head and "ab", the second the
    // rest. With FETCH_PROGRESS the waiter therefore hears "ab" and then "abcdef".
    server.answers["/slow"] = {"HTTP/1.0 200 OK\r\n\r\nabcdef", false, 21};
    for (const char* path : {"/lines", "/bare", "/empty", "/slow"}) {
        web_Fetch({}, server.Url(path), Note(), FETCH_PROGRESS);
        for (int i = 0; i < 6; ++i) {
            web_Update();
            server.Tick();
        }
    }
    for (std::string& answer : answers) answer.erase(0, server.Url("").size());
    EXPECT_EQ(answers, (Lines{"/lines body", "/bare no head", "/empty ", "/slow ab", "/slow abcdef"}));
}

TEST_F(WebClient, RefusesWhatIsNoWebAddressAndNoFileOfTheGame) {
    std::ofstream("page.mnx") << "text";
    DiskFirst diskFirst;
    // The file is handed over within web_Fetch itself, as no web_Update runs before the check.
    EXPECT_EQ(web_Fetch("http://127.0.0.1/", "file://page.mnx", Note(), 0), 0);
    EXPECT_EQ(answers, Lines{"file://page.mnx text"});
    // Among these are schemes that merely begin like http, an empty host, a line break that would
    // add a header line, a relative address without a base, and paths that leave the game's
    // directory or reach into the cache.
    for (const char* address :
         {"https://127.0.0.1/", "httpx://127.0.0.1/", "http:///x", "http://127.0.0.1/a\r\nCookie: b", "page.mnx",
          "file:///etc/passwd", "file://../page.mnx", "file://cache\\x", "file:page.mnx", "file://missing.mnx"}) {
        const size_t lines = problems.Lines().size();
        EXPECT_NE(web_Fetch({}, address, Note(), FETCH_STORE), 0) << address;
        EXPECT_EQ(problems.Lines().size(), lines + 1) << address;
    }
    // A refusal is told by the return value alone; the waiter is not called.
    EXPECT_EQ(answers.size(), 1u);
}

// ---- Addresses and dates ----

TEST(WebAddress, ResolvesAgainstTheSitesRoot) {
    const std::string base = "http://h:81/a/b.mnu;p?q=2#f";
    EXPECT_EQ(web_ResolveUrl(base, "c.mnu"), "http://h:81/c.mnu");
    EXPECT_EQ(web_ResolveUrl(base, "/d;z?y#w"), "http://h:81/d;z?y");
    // A bare query replaces the old one and keeps the path with its ;p.
    EXPECT_EQ(web_ResolveUrl(base, "?x=1"), "http://h:81/a/b.mnu;p?x=1");
    EXPECT_EQ(web_ResolveUrl(base, "//other:5/e"), "http://other:5/e");
    EXPECT_EQ(web_ResolveUrl(base, "//other"), "http://other/");
    EXPECT_EQ(web_ResolveUrl(base, "ftp://x/y"), "ftp://x/y");
    EXPECT_EQ(web_ResolveUrl(base, ""), base);
    EXPECT_EQ(web_ResolveUrl("", "c.mnu"), "c.mnu");
    EXPECT_EQ(web_ResolveUrl("file://a.mnu", "c.mnu"), "file://c.mnu");
    // Unlike web addresses, those of files resolve within their directory. The slash in the query
    // must not be taken for the end of it.
    EXPECT_EQ(web_ResolveUrl("file://news/a.mnu?x=1/2", "c.mnu"), "file://news/c.mnu");
    EXPECT_EQ(web_CacheFileName("http://h/", "../a b.png?x=.."), "cache\\http===h_.._a_b.png");
    // A percent sign without two hex digits behind it stays as it is, even at the very end.
    EXPECT_EQ(web_UrlDecode("%41%2f%2F%4%zz%-1%"), "A//%4%zz%-1%");
}

// Or whoever owns one of these could put their page into the cache as another's.
TEST(WebAddress, NoTwoSitesShareAFileInTheCache) {
    std::set<std::string> files;
    const Lines addresses = {"http://play.online-games.com/a", "http://play.online/games.com/a",
                             "http://play.online_games.com/a", "http://play.online:80/a",
                             "http://play.online/80/a",        "http://play.online.80/a"};
    for (const std::string& address : addresses) files.insert(web_CacheFileName({}, address));
    // The set swallows equal names, so the sizes match only if no two addresses share a file.
    EXPECT_EQ(files.size(), addresses.size());
    for (const std::string& file : files) EXPECT_EQ(file.find("http___"), file.npos);   // as older versions wrote them
}

TEST(WebAddress, ReadsTheThreeDatesOfHttp) {
    for (const char* date :
         {"Sun, 06 Nov 1994 08:49:37 GMT", "Sunday, 06-Nov-94 08:49:37 GMT", "Sun Nov  6 08:49:37 1994"})
        EXPECT_EQ(web_ParseHttpDate(date), 784111777) << date;
    EXPECT_EQ(web_ParseHttpDate("Thu, 29 Feb 2024 23:59:59 GMT"), 1709251199);
    EXPECT_EQ(web_FormatHttpDate(1709251199), "Thu, 29 Feb 2024 23:59:59 GMT");
    // Years of two digits fall into two centuries: 27 is read as 2027, while 94 above is 1994.
    EXPECT_EQ(web_ParseHttpDate("Friday, 01-Jan-27 00:00:00 GMT"), 1798761600);
    // Rubbish may give some date or other, but none earlier than a day before 1970.
    for (const char* rubbish : {"", "Mon", "a b c d e f g", "Sun, 99999999999 Xyz -5 99999:99999:99999 GMT"})
        EXPECT_GE(web_ParseHttpDate(rubbish), -86400) << rubbish;
}
